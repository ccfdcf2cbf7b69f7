/// Walks along a route (navigation/spline.h), as far as his clips carry him. At waypoints he may wait, fire triggers and
/// play clips. At the end of a route that does not come back he raises "event_arrived".
///
///     state_patrol round_a delay anim 1 navigate wharf
#pragma once
#include "base/containers/hashname.h"
#include "base/maths/maths.h"
#include "npcs/ai/state.h"

class WAYPOINT;
class WAYPOINT_SPLINE;

class AI_STATE_PATROL : public AI_STATE
{
public:
    static AI_STATE_CONFIG ReadConfig(INIFILE_LINE_DATA* line);

    using AI_STATE::AI_STATE;
    AI_STATE_ID GetId() const override { return AI_STATE_ID::PATROL; }
    void Enter(const AI_STATE_CONFIG& config) override;
    void Update(float seconds, const AI_STATE_CONFIG& config) override;
    void Exit() override;

    void WarpToWaypoint(int32_t index);
    bool WarpToWaypointNamed(HASHNAME name);

private:
    struct WORDS {
        HASHNAME route;
        uint32_t flags;
        int32_t animSlot;  ///< -1: none.
        int32_t moveClip;
        HASHNAME nodes;
        HASHNAME start;
    };
    static_assert(sizeof(WORDS) == 24);

    /// What he still waits for at a waypoint.
    struct WAITING {
        bool delay, triggers, group, clips;
        bool IsOver() const { return !delay && !triggers && !group && !clips; }
    };

    int32_t FindWaypoint(HASHNAME name) const;
    /// These return false when a trigger has sent him elsewhere: nothing may follow then.
    bool SetSegment(int32_t index, float carry);
    bool NextSegment();
    bool FireTriggers(const WAYPOINT& waypoint);

    bool Wait(float seconds);
    void CheckWaits(const WAYPOINT& waypoint, float seconds);
    bool PlayClips(const WAYPOINT& waypoint);
    void FightForGroup();

    bool WalkToRoute(const WORDS& words, float seconds);
    bool PlayMoveAnimation(const WORDS& words);
    void Advance();
    void PlaceOnRoute();
    void TurnTo(float heading);

    const WAYPOINT_SPLINE* m_route = nullptr;
    uint32_t m_flags = 0;
    int32_t m_animSlot = -1;
    int32_t m_segment = 0;
    float m_along = 0, m_length = 0;  ///< The share of the segment, and its straight length.
    WAITING m_waiting{};
    float m_delay = 0;
    int32_t m_clip = 0;      ///< How many clips he has played here; -1: not begun.
    VEC3 m_last = {};        ///< Where the route had him,
    bool m_isMoving = false;  ///< if he was there.
    float m_barred = 0;      ///< Seconds without a way to his route.
    bool m_isTurning = false, m_isWalkingThere = false, m_isFinished = false;
};
