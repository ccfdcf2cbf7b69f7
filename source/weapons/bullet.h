/// Shots in flight. Guns start them; each frame they move on through the cells, until they hit somebody or the first
/// wall. All are of one pool, so nothing is allocated while a level runs. Life cycle: LevelOpen, Update once a frame,
/// LevelClose. Main thread.
#pragma once
#include <cstdint>

#include "base/maths/maths.h"

class CELLENTITY;
class FURNITURE;
class GunWeapon;
struct PARTICLE_EFFECT;

enum BULLET_FLAG : uint32_t {
    BULLET_STREAK = 1,     ///< It is seen as it flies, and leaves a trail.
    BULLET_QUIET = 2,      ///< Neither dust nor sound where it hits a wall.
    BULLET_NO_MUZZLE = 4,  ///< No flash.
    BULLET_PLAYER = 0x10,
    BULLET_FIXED_GUN = 0x20,  ///< Of a gun on a mount. The player's says itself where the shot begins.
    BULLET_SNIPER = 0x80,
    BULLET_SILENCED = 0x100,
};

struct BULLET_START {
    CELLENTITY* shooter;
    VEC3 target;
    float velocity;
    uint32_t flags;  ///< BULLET_FLAG
};

class BULLET
{
public:
    static void LevelOpen(int32_t count);
    static void LevelClose();
    static void Update(float seconds);

    /// Null: the shooter is in no cell, or, with a log line, too many fly already.
    static BULLET* Start(const GunWeapon& gun, const FURNITURE& handModel, const BULLET_START& start);

    static float GetClock();  ///< Seconds since the last shot.
    /// Of three sizes, 0 to 2.
    static PARTICLE_EFFECT* GetBloodEffect(int32_t size);
    static PARTICLE_EFFECT* GetHeadBloodEffect(int32_t size);
    static PARTICLE_EFFECT* GetLimbBloodEffect(int32_t size);
};
