/// Bodies that go limp. There are four rigs, of which the machine's detail level allows one or two; who gets none plays
/// a clip as he dies. Life cycle: LevelOpen, Update once a frame, LevelClose. Main thread.
///
///     Cribs::Activate(m_rig, *this, *m_animation, {.clip = 24, .floorHeight = height});
///     ...
///     if (m_rig.state == CRIB_IDLE) ...   // he lies still
///     Cribs::Release(m_rig);              // before the owner goes
#pragma once
#include "base/maths/maths.h"

class ANIM;
class CELLENTITY;
struct Projectile;

enum CRIB_STATE : int32_t { CRIB_IDLE, CRIB_ANIMATION, CRIB_RAGDOLL };
enum CRIB_REQUEST : int32_t {
    CRIB_NORMAL,
    CRIB_PRIORITY,  ///< Also a rig that is kept in reserve.
    CRIB_NEVER
};

/// A character's claim to a rig. Keep it as long as he lies there.
struct CRIB_HANDLE {
    CRIB_STATE state = CRIB_IDLE;
    CRIB_STATE fall = CRIB_IDLE;  ///< How he fell; stays when he lies still.
    ANIM* character = nullptr;
    int32_t slot = -1;
    float timer = 0;  ///< Seconds until the rig is released.
    VEC3 centre = {};
};

namespace Cribs {
void LevelOpen();
void LevelClose();
void Update(float seconds);

struct FALL {
    static constexpr int32_t IS_LIMP = -1;  ///< He has fallen before. Without a rig he stays as he is.
    int32_t clip;  ///< Index of the animation, if there is no rig.
    VEC3 velocity = {};
    CRIB_REQUEST request = CRIB_NORMAL;
    float floorHeight = 0;  ///< He is heard when he gets there.
};
void Activate(CRIB_HANDLE& handle, CELLENTITY& owner, ANIM& character, const FALL& fall);
void StartDeathAnimation(CRIB_HANDLE& handle, ANIM& character, int32_t clip);
void Release(CRIB_HANDLE& handle);
void ForgetOwner(const CELLENTITY& owner);  ///< Who goes without a release.

/// Pushes the limb that is nearest to a line, if one is near. Directions need no length.
struct PUSH {
    VEC3 point, direction;
};
void ApplyImpulse(const CRIB_HANDLE& handle, const PUSH& push, float strength, float velocity);
void ApplyHitImpulse(const CRIB_HANDLE& handle, const PUSH& push, const Projectile& projectile, float scale);
/// The limb is pushed in one direction, and all of him flies in the other.
void ApplyHitImpulseDir(const CRIB_HANDLE& handle, const PUSH& push, const Projectile& projectile, const VEC3& flight,
                        float velocity, float scale);
void ApplyExplosion(const VEC3& centre, float radius, float strength);
/// Whether a segment passes close by a limb. `point` is the limb's middle.
bool HitTest(const CRIB_HANDLE& handle, const VEC3& start, const VEC3& end, VEC3* point);
void ApplyShot(CRIB_HANDLE& handle, const PUSH& shot, const Projectile& projectile);  ///< To whom HitTest has found.
}  // namespace Cribs
