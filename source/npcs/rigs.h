/// Bodies that go limp. There are four rigs; who gets none plays a clip as he dies. Life cycle: LevelOpen, Update once
/// a frame, LevelClose. Main thread.
#pragma once
#include "base/maths/maths.h"

class ANIM;
class CELLENTITY;
class ENTITY;
struct Projectile;

enum CRIB_STATE : int32_t { CRIB_IDLE, CRIB_ANIMATION, CRIB_RAGDOLL };
enum CRIB_REQUEST : int32_t { CRIB_NORMAL, CRIB_PRIORITY, CRIB_NEVER };

/// A character's claim to a rig. Keep it as long as he lies there.
struct CRIB_HANDLE {
    CRIB_STATE state = CRIB_IDLE;
    CRIB_STATE fall = CRIB_IDLE;  ///< How he fell; stays when he lies still.
    ANIM* character = nullptr;
    int32_t slot = -1;
    float timer = 0;  ///< Seconds until the rig is released.
    bool hasLanded = false;
    VEC3 centre = {};
};

namespace Cribs {
void LevelOpen();
void LevelClose();
void Update(float seconds);

struct FALL {
    int32_t clip;  ///< Index of the animation, if there is no rig.
    VEC3 velocity = {};
    CRIB_REQUEST request = CRIB_NORMAL;
};
void Activate(CRIB_HANDLE& handle, CELLENTITY& owner, ANIM* character, const FALL& fall);
void StartDeathAnimation(CRIB_HANDLE& handle, ANIM* character, int32_t clip);
void Release(CRIB_HANDLE& handle);
void ForgetOwner(const ENTITY& owner);

/// Pushes what lies near a line. Directions need no length.
struct PUSH {
    VEC3 point, direction;
};
void ApplyImpulse(CRIB_HANDLE& handle, const PUSH& push, float strength, float velocity);
void ApplyHitImpulse(CRIB_HANDLE& handle, const PUSH& push, const Projectile& projectile, float scale);
void ApplyHitImpulseDir(CRIB_HANDLE& handle, const PUSH& push, const Projectile& projectile, const VEC3& flight,
                        float velocity, float scale);
void ApplyExplosion(const VEC3& centre, float radius, float strength);
}  // namespace Cribs
