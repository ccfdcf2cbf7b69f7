/// Walks along a route (navigation/spline.h), as far as his clips carry him. At waypoints he may wait, fire triggers and
/// play clips. At the end of a route that does not come back he goes on along one of those that its last waypoint names as
/// "next", to where nobody else is; if there are none, he raises "event_arrived". What has a waypoint with "once = on" comes
/// first, and is done when that has fired its trigger.
///
///     state_patrol round_a delay anim 1 navigate wharf
#pragma once
#include "ai/state.h"
#include "base/containers/hashname.h"
#include "base/maths/maths.h"

class WAYPOINT;
class WAYPOINT_SPLINE;

class AI_STATE_PATROL : public AI_STATE
{
public:
    static AI_STATE_CONFIG ReadConfig(INIFILE_LINE_DATA* line);

    using AI_STATE::AI_STATE;
    void Enter(const AI_STATE_CONFIG& config) override;
    void Update(float seconds, const AI_STATE_CONFIG& config) override;
    void Exit() override;

    void WarpToWaypoint(int32_t index);
    void WarpToWaypointNamed(HASHNAME name);
    bool IsBusy() const { return m_waiting.clips && !m_waiting.delay; }  ///< With what he does only once at a waypoint.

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
    WAITING FindWaiting(const WAYPOINT& waypoint) const;
    /// These return false when a trigger has sent him elsewhere: nothing may follow then.
    bool SetSegment(int32_t index, float carry);
    bool NextSegment();
    const WAYPOINT_SPLINE* ChooseNext(const WAYPOINT& end) const;
    bool IsTaken(const WAYPOINT_SPLINE& route) const;
    bool GoesTo(const VEC3& place) const;
    bool HoldsUp(const WAYPOINT& waypoint) const;
    void PlanAhead();
    void FindShortcut();
    void TakeShortcut();
    bool FireTriggers(const WAYPOINT& waypoint);

    bool Wait(float seconds);
    void CheckWaits(const WAYPOINT& waypoint, float seconds);
    bool PlayClips(const WAYPOINT& waypoint);
    void FightForGroup();
    bool PlayMove(const WORDS& words);
    float GetLengthHere() const;
    float GetWay(int32_t segment, float from) const;
    float GetWayToStop() const;
    float FitStride(float step) const;
    void FaceWay();
    bool WalkToRound(const WORDS& words, float seconds);
    bool WaitsForWay(const VEC3& place, float seconds);
    bool TurnsOnSpot();
    void Advance();
    void StepAside(VEC3& place, float seconds);
    void PlaceOnRoute(float seconds);
    void FaceStop();
    void TurnTo(float heading);

    const WAYPOINT_SPLINE* m_route = nullptr;
    const WAYPOINT_SPLINE* m_next = nullptr;  ///< Known once nothing holds him up on the rest of his route.
    int32_t m_leaveAt = 0, m_joinAt = 0;      ///< The samples where he leaves the one early for the other.
    uint32_t m_flags = 0;
    int32_t m_animSlot = -1;
    int32_t m_segment = 0;
    float m_along = 0, m_length = 0;  ///< The share of the segment, and its length.
    WAITING m_waiting{};
    float m_delay = 0;
    int32_t m_clip = 0;  ///< How many clips he has played here; -1: not begun.
    VEC3 m_last = {};
    float m_walked = 100;  ///< Metres, since he set out.
    VEC3 m_aside = {};     ///< From his route to where he walks.
    float m_barred = 0;    ///< Seconds without a way to his round.
    bool m_isMoving = false;  ///< `m_last` counts.
    bool m_isTurning = false, m_isWalkingThere = false, m_isFinished = false, m_turnsOnSpot = false;
};
