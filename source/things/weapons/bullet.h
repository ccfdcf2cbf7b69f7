/// Shots in flight. Guns start them; each frame they move on through the cells, until they hit somebody or the first
/// wall, from which they may fly off again. All are of one pool, so nothing is allocated while a level runs.
/// Life cycle: LevelOpen, Update once a frame, LevelClose. Main thread.
#pragma once
#include "world/entity.h"
#include "world/hit.h"

class GunSpec;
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
    const CELLENTITY* shooter;
    VEC3 muzzle, target;
    float velocity;
    uint32_t flags;                       ///< BULLET_FLAG
    const CELLENTITY* ignored = nullptr;  ///< It flies through this.
};

namespace BULLET {
void LevelOpen(int32_t count);
void LevelClose();
void Update(float seconds);

/// False: the shooter is in no cell, or, with a log line, too many fly already.
bool Start(const GunSpec& gun, const BULLET_START& start);
/// Where the shots of the gun begin that the player stands behind, and where their cases leave it. In each frame.
void SetFixedGun(const VEC3& origin, const VEC3& ejection);

float GetClock();  ///< Seconds since the last shot.
SHOOTER_CLASS ShooterClass(const CELLENTITY& entity);
/// Of three sizes, 0 to 2.
PARTICLE_EFFECT* GetBloodEffect(int32_t size);
PARTICLE_EFFECT* GetHeadBloodEffect(int32_t size);
PARTICLE_EFFECT* GetLimbBloodEffect(int32_t size);
}  // namespace BULLET
