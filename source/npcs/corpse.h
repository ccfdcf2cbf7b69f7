/// Who has died. A corpse takes over the character's figure and falls, limp or by a clip; it can be shot, burns,
/// floats, and may speak once more (retort.h). There are at most 16: the oldest goes. Main thread; opened by the
/// loading thread.
#pragma once
#include "base/containers/hashname.h"
#include "npcs/rigs.h"
#include "world/entity.h"

class PARTICLESYS;

enum class KILL : int32_t { BULLET, BULLET_HEAD, SNIPER, SNIPER_HEAD, MELEE, UNARMED, STEALTH };
enum class CORPSE_VOICE : int32_t { MALE, FEMALE, NONE };

/// Whoever dies fills it: corpses know nothing of people.
struct DEATH {
    static constexpr int32_t NO_CLIP = -1;

    HASHNAME name;
    ANIM* animation = nullptr;  ///< The corpse owns it from now on.
    CELL* cell = nullptr;
    float floorHeight = 0;
    int32_t side = 0;  ///< Affiliation: 2 to 5 are the player's enemies.
    KILL kill = KILL::BULLET;
    bool countsForKillRack = false;  ///< The player did it.
    CORPSE_VOICE voice = CORPSE_VOICE::MALE;
    HASHNAME speechGroup;
    CRIB_REQUEST request = CRIB_NORMAL;  ///< CRIB_NEVER: he may speak once more and be finished.
    int32_t clip = NO_CLIP;              ///< His own way to die.
    bool isLow = false;                  ///< He crouched.
    bool isInWater = false;
};

class CORPSE : public CELLENTITY
{
public:
    static void LevelOpen();
    static void LevelClose();
    static CORPSE* Create(const DEATH& death);  ///< Null: nothing is left of him.
    static void DeleteAll();
    static int32_t GetCount();  ///< Of all that died in the level.
    static float GetKillRack();
    static void SetKillRack(float value);

    using CELLENTITY::CELLENTITY;
    void SetOnFire(PARTICLESYS* fire);  ///< Takes over the fire of who burned; null: it gets its own.

    CRIB_HANDLE rig;
};
