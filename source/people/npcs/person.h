/// What somebody is: his section of "entities.ini" says it, completed by his AI files (npcinit.h), and scripts change it.
/// Who is copied by a generator is copied whole.
#pragma once
#include "npcs/ai/aifile.h"
#include "npcs/corpse.h"

enum class CRITTER : int32_t { NONE, DOG, ALLIGATOR };

struct NPC_PERSON {
    AI_FILE_INIT traits;  ///< His health is the most that he can have.
    HASHNAME model, speechGroup;
    HASHNAME navNodes;       ///< The set of nodes that he uses.
    float reactionTime = 0;  ///< Seconds until he may fire.
    float accuracy = 0, memoryTimeout = 4, helmetSeparation = 0;
    int32_t droppedRounds = -1;  ///< In the weapon that he leaves; -1: as it comes.
    CRITTER critter = CRITTER::NONE;
    int32_t isFemale = false, isInvestigator = false, prefersRunning = false, seesEnemyAlways = false;
    int32_t isAlwaysOn = false;  ///< Updated wherever he is.
    int32_t isCrouched = false;  ///< When he begins.
    int32_t castsShadow = true;
    int32_t isFloater = false, standsOnFurniture = false;
    int32_t cannotFall = false;  ///< Nor does he look for a floor.

    // ---- Scripts switch these ----
    int32_t takesDamage = false, isMuted = false;
    int32_t isHeld = false;  ///< He does not move himself.
    int32_t ignoresFlinches = false;

    struct DEATH_WAY {
        enum HEAD : int32_t { VULNERABLE, NEVER, WITHOUT_HELMET };
        int32_t clip = DEATH::NO_CLIP;  ///< His own.
        VEC3 push = {};                 ///< Of length 1, or 0: as the shot pushes.
        float strength = 0;
        HEAD head = VULNERABLE;  ///< To shots.
        int32_t alwaysFallsLimp = false, speaksOnce = false;
        bool leavesNothing = false, burns = false;
        bool killsPlayer = false;
        KILL kill = KILL::BULLET;
        bool isByPlayer = false;
    } death;
};
