/// What one sees and hears of a shot, apart from its flight: flash and case at the gun; dust, hole and sound where it
/// hits. For bullets.
#pragma once
#include "render/immediate/immediate.h"
#include "scenery/decals.h"
#include "world/entity.h"

class COLLISMATERIAL;
class WeaponSpec;
struct PARTICLE_EFFECT;
struct VQ_Texture;

/// While a level opens: effects that it does not ask for then cannot be shown later.
void SHOTS_levelOpen();

enum SHOT_BLOOD : int32_t { SHOT_BODY_BLOOD = 0, SHOT_HEAD_BLOOD = 3, SHOT_LIMB_BLOOD = 6 };
PARTICLE_EFFECT* SHOTS_getBlood(SHOT_BLOOD kind, int32_t size);

struct SHOT_MUZZLE {
    CELL* cell;
    VEC3 muzzle;             ///< Of the gun.
    VEC3 effect;             ///< Where the light is, and the case leaves.
    VEC3 origin, direction;  ///< Of the flight.
    const WeaponSpec* gun;
    bool isFixed;
};
void SHOTS_showMuzzle(const SHOT_MUZZLE& place);
void SHOTS_ejectCase(const VEC3& place, const VEC3& direction);  ///< To the right of the shot.

struct SHOT_IMPACT {
    VEC3 point, normal;
    DECAL_LIST* marks;               ///< Of the wall's cell. Null: of an entity.
    CELLENTITY* entity;              ///< Null: a wall.
    const COLLISMATERIAL* material;  ///< Null: nothing is seen.
    bool isQuiet;                    ///< Only its mark.
};
void SHOTS_showImpact(const SHOT_IMPACT& impact);

constexpr uint32_t SHOT_STREAK_VERTICES = 6;
/// Of a bullet at this point, which has flown so far.
void SHOTS_makeStreak(const VEC3& head, const VEC3& direction, float distance, VQ_IMMEDIATE_VERTEX* vertices);
/// A list of soft triangles in the world; the caller ends it. False: there is no room.
bool SHOTS_beginTriangles(VQ_Texture* texture, uint32_t vertices);
