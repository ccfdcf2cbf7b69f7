/// What somebody sees, and where he believes his enemy to be.
///
/// Looking costs casts through the level, so one man looks in each frame, in turn.
#pragma once
#include <cfloat>

#include "base/containers/hashname.h"
#include "world/entity.h"

class NPC;

/// Who waits for his turn keeps a ticket: 0 at first. One gets his turn in each frame, and stands at the end then.
class AI_TURN_QUEUE
{
public:
    bool TakeTurn(uint32_t& ticket);

private:
    uint32_t m_next = 1, m_current = ~0u, m_lowestWaiting = 0;
    int32_t m_frame = 0;
};

enum AI_SIGHT : uint32_t {
    SEES_PLAYER = 1,
    SEES_PLAYER_ARMED = 2,
    SEES_NPC = 4,  ///< A hostile one.
    SEES_NPC_ARMED = 8,
    SEES_CORPSE = 0x10,
    SEES_ENEMY = SEES_PLAYER | SEES_NPC
};

struct AI_VISION {
    static constexpr float FARTHEST = 1000000;

    uint32_t current = 0, previous = 0, ever = 0;  ///< AI_SIGHT
    uint32_t ticket = 0;
    float playerDistance = FLT_MAX;  ///< From eye to eye, squared, whether he sees him or not.
    HASHNAME nearestNpc;             ///< Of those whom he sees. 0: nobody.
    float npcDistance = FARTHEST;    ///< Squared.
};

struct AI_TARGET {
    static constexpr float FORGOTTEN = 99999;

    bool IsKnown() const { return age < FORGOTTEN; }
    bool IsSeen() const { return IsKnown() && !isHeard; }

    VEC3 position = {};
    float squaredDistance = 0;  ///< When it was set.
    float age = FORGOTTEN;      ///< Seconds since it was seen or heard.
    bool isHeard = false, isPlayer = false;
    bool wasKnown = false;  ///< There has been one.
    int32_t priority = 0;
};

/// For states that fight: whether to look at once where the enemy must be, because he is so near.
struct AI_TARGET_RECHECK {
    bool isArmed = false;
    float seconds = 0;
};
