// Which route comes next, and where he leaves this one for it.
#include <cmath>
#include <utility>

#include "ai/states/patrol_local.h"
#include "base/maths/random.h"
#include "collision/segmentcollider.h"
#include "navigation/spline.h"
#include "navigation/waypoint.h"
#include "npcs/npc.h"
#include "scripts/trigger.h"
#include "world/iterate.h"

// Heights are left out, so two places right above each other count as near.
static bool isTooNear(const VEC3& a, const VEC3& b)
{
    constexpr float ELBOW_ROOM = 1.1f;
    return std::hypot(a.x - b.x, a.y - b.y) < ELBOW_ROOM;
}

/// He will stop there, or stops there now.
bool AI_STATE_PATROL::GoesTo(const VEC3& place) const
{
    // Of his route just the waypoints from his segment on count, of the next one all; a null route
    // has none. His own flags decide where he stops, not those of whoever asks.
    const auto stopsThere = [&](const WAYPOINT_SPLINE* route, int32_t from) {
        for (int32_t i = from; route && i < route->GetWaypointCount(); ++i)
            if (!FindWaiting(route->GetWaypoint(i)).IsOver() && isTooNear(route->GetWaypoint(i).position, place))
                return true;
        return false;
    };
    return stopsThere(m_route, m_segment) || stopsThere(m_next, 0);
}

/// Where he would stop somebody else stands, or will.
bool AI_STATE_PATROL::IsTaken(const WAYPOINT_SPLINE& route) const
{
    // Only people in his cell and its neighbours are asked; somebody farther off does not make a
    // route taken.
    CELLENTITY_ITERATE people(m_npc.cell, ITERATE_TYPE | ITERATE_NEIGHBOURS, CELLENTITY_NPC);
    while (CELLENTITY* entity = people.Next()) {
        auto& other = static_cast<NPC&>(*entity);
        if (&other == &m_npc || !other.IsActive())
            continue;
        const AI_STATE_PATROL* const its = other.brain.GetPatrol();
        for (int32_t i = 0; i < route.GetWaypointCount(); ++i) {
            const WAYPOINT& stop = route.GetWaypoint(i);
            if (!FindWaiting(stop).IsOver() &&
                (isTooNear(other.GetPosition(), stop.position) || (its && its->GoesTo(stop.position))))
                return true;
        }
    }
    return false;
}

enum class ERRAND { ALWAYS, TO_DO, DONE };

// The first waypoint with `isOnce` whose first trigger exists decides for the whole route; without
// one it can be walked at all times.
static ERRAND getErrand(const WAYPOINT_SPLINE& route)
{
    for (int32_t i = 0; i < route.GetWaypointCount(); ++i) {
        const WAYPOINT& stop = route.GetWaypoint(i);
        const TRIGGER* const trigger =
            stop.isOnce && stop.GetTripTriggerCount() > 0 ? TRIGGER::Find(stop.GetTripTrigger(0)) : nullptr;
        if (trigger)
            return trigger->HasFired() ? ERRAND::DONE : ERRAND::TO_DO;
    }
    return ERRAND::ALWAYS;
}

/// One by chance, to where nobody is; before that what is to be done once, in its order. Null: none begins here.
const WAYPOINT_SPLINE* AI_STATE_PATROL::ChooseNext(const WAYPOINT& end) const
{
    const std::span<const uint32_t> names = end.GetNextRoutes();
    const WAYPOINT_SPLINE* any = nullptr;
    const auto isPossible = [&](uint32_t name, ERRAND errand) {
        const WAYPOINT_SPLINE* const route = WAYPOINT_SPLINE::Find(HASHNAME(name));
        if (!route || route->GetWaypointCount() == 0 || getErrand(*route) != errand)
            return false;
        const bool isFree = !IsTaken(*route);
        // `any` keeps the first possible route even if it is taken, until a free one replaces it.
        // So he gets null only when no route may be walked, not when all are taken.
        any = isFree || !any ? route : any;
        return isFree;
    };
    for (const uint32_t name : names)
        if (isPossible(name, ERRAND::TO_DO))
            return any;
    // Starts at a random place and goes round: with 3 names and a first of 7, the order is 1, 2,
    // 0. Without names the loop does not run, so there is no remainder by 0.
    for (size_t i = 0, first = RAND_getInt(); i < names.size(); ++i)
        if (isPossible(names[(first + i) % names.size()], ERRAND::ALWAYS))
            return any;
    return any;
}

/// He stops there, or something happens.
bool AI_STATE_PATROL::HoldsUp(const WAYPOINT& waypoint) const
{
    return !FindWaiting(waypoint).IsOver() || waypoint.GetTripTriggerCount() > 0;
}

constexpr int32_t SAMPLES = WAYPOINT_SPLINE::SAMPLES_PER_SEGMENT;

static float getDistance(const WAYPOINT_SPLINE& route, int32_t sample, const VEC3& place)
{
    // 0 for a sample that the route does not have, so getLength adds nothing past the end.
    VEC3 here;
    return route.GetPoint(sample, &here) ? std::hypot(here.x - place.x, here.y - place.y) : 0;
}

static float getLength(const WAYPOINT_SPLINE& route, int32_t from, int32_t to)
{
    float length = 0;
    VEC3 here;
    for (int32_t sample = from; sample < to && route.GetPoint(sample, &here); ++sample)
        length += getDistance(route, sample + 1, here);
    return length;
}

static int32_t findNearestSample(const WAYPOINT_SPLINE& route, int32_t end, const VEC3& place)
{
    int32_t nearest = 0;
    for (int32_t sample = 1; sample < end; ++sample)
        if (getDistance(route, sample, place) < getDistance(route, nearest, place))
            nearest = sample;
    return nearest;
}

/// Behind his last stop he makes up his mind.
void AI_STATE_PATROL::PlanAhead()
{
    const int32_t last = m_route->GetWaypointCount() - 1;
    for (int32_t i = m_segment; i <= last; ++i)
        if (HoldsUp(m_route->GetWaypoint(i)))
            return;
    m_next = ChooseNext(m_route->GetWaypoint(last));
    // Beyond the last sample, so that TakeShortcut does not act unless FindShortcut sets an
    // earlier one.
    m_leaveAt = (last + 1) * SAMPLES;
    if (m_next)
        FindShortcut();
}

/// Where the next route leads back past him, he need not walk to its beginning.
void AI_STATE_PATROL::FindShortcut()
{
    constexpr float REACH = 1.2f, WORTH_IT = 1, ROOM = 2.5f;
    const int32_t end = (m_route->GetWaypointCount() - 1) * SAMPLES;
    // He may join no later than at the first waypoint that holds him up, or he would miss it.
    int32_t stop = 0;
    while (stop < m_next->GetWaypointCount() - 1 && !HoldsUp(m_next->GetWaypoint(stop)))
        ++stop;
    VEC3 here;
    for (int32_t leave = m_segment * SAMPLES; leave < end && m_route->GetPoint(leave, &here); ++leave) {
        const int32_t join = findNearestSample(*m_next, stop * SAMPLES, here);
        const float aside = getDistance(*m_next, join, here);
        // With 3 m left here, 4 m of the next route passed over and 1 m aside, 3 + 4 - 1 = 6 m are
        // saved.
        const float saved = getLength(*m_route, leave, end) + getLength(*m_next, 0, join) - aside;
        // Stepping aside 1 m needs 2.5 m of the new route before its stop, to come back onto it.
        // The first sample that fits is taken, not the best.
        if (aside > REACH || saved < WORTH_IT || getLength(*m_next, join, stop * SAMPLES) < ROOM * aside)
            continue;
        m_leaveAt = leave;
        m_joinAt = join;
        return;
    }
}

/// Once he is there. He walks beside the new route first, where he is.
void AI_STATE_PATROL::TakeShortcut()
{
    if (!m_next || (static_cast<float>(m_segment) + m_along) * SAMPLES < static_cast<float>(m_leaveAt))
        return;
    VEC3 place;
    if (!m_next->GetPoint(m_joinAt, &place) ||
        COLLIS_isWallBetween(m_last, place + VEC3{0, 0, m_npc.GetHipHeight()}, m_npc.cell, SEEN_BY_ALL))
    {
        // Behind a wall he drops the shortcut, not the route: m_next stays, and NextSegment takes
        // it from its beginning.
        m_leaveAt = m_route->GetWaypointCount() * SAMPLES;
        return;
    }
    m_route = std::exchange(m_next, nullptr);
    SetSegment(m_joinAt / SAMPLES, 0);
    m_along = static_cast<float>(m_joinAt % SAMPLES) / SAMPLES;
    // The way from the joining point to where he was, so that he does not jump sideways onto the
    // new route.
    m_aside = {m_last.x - place.x, m_last.y - place.y, 0};
}
