// Waypoints, and what he does at them.
#include <algorithm>
#include <cmath>
#include <utility>

#include "ai/states/patrol_local.h"
#include "ai/states/words.h"
#include "animation/database.h"
#include "base/maths/random.h"
#include "navigation/node.h"
#include "navigation/spline.h"
#include "navigation/waypoint.h"
#include "npcs/npc.h"
#include "scripts/trigger.h"

// Factors for a waypoint's delay when his words have `random`: 10 seconds become 6 to 15.
constexpr float SHORTEST_STAY = 0.6f, LONGEST_STAY = 1.5f;  ///< Of a delay, where he does as he likes.
constexpr INIFILE_ENUM KEYWORDS[] = {
    {"run", RUNS},           {"trigger", TRIGGERS},        {"group", WAITS_FOR_GROUP},   {"delay", DELAYS},
    {"anim", PLAYS_CLIPS},   {"moveanim", HAS_MOVE_CLIP},  {"random", PLAYS_ANY},        {"cannot_fall", CANNOT_FALL},
    {"navigate", NAVIGATES}, {"pickuphealth", PICKS_UP_HEALTH}, {"start", STARTS_AT},    {}};

// The route's name must come first; without it the config stays empty, and Update then does
// nothing. `round_a delay anim 1 navigate wharf` gives the route round_a, the flags 8 + 0x10 +
// 0x100 = 0x118, animSlot 0 and the nodes wharf.
AI_STATE_CONFIG AI_STATE_PATROL::ReadConfig(INIFILE_LINE_DATA* line)
{
    WORDS its = {.route = {}, .flags = 0, .animSlot = -1, .moveClip = -1, .nodes = {}, .start = {}};
    AI_WORDS words(line);
    const char* const route = words.Next();
    if (!route)
        return {};
    its.route = HASHNAME(route);
    while (words.Next()) {
        const uint32_t flag = words.FindFlag(KEYWORDS);
        const bool takesValue = flag & (PLAYS_CLIPS | HAS_MOVE_CLIP | NAVIGATES | STARTS_AT);
        const char* const value = takesValue ? words.TakeValue() : nullptr;
        // A word whose value is missing ends the reading before its flag is set, so a set flag has
        // had its value.
        if (takesValue && !value)
            break;
        its.flags |= flag;
        if (flag == PLAYS_CLIPS) {
            its.animSlot = static_cast<int32_t>(INIFILE_readNumber(value)) - 1;
            // After a wrong number PLAYS_CLIPS stays set, but FindWaiting sees the -1 and does not
            // wait for clips.
            if (its.animSlot < 0 || its.animSlot >= WAYPOINT::ANIM_SLOTS) {
                words.Report("anim takes a number from 1 to 5");
                its.animSlot = -1;
            }
        } else if (flag == HAS_MOVE_CLIP) {
            its.moveClip = ANIM_DB_findLabel(value);
        } else if (flag == NAVIGATES) {
            its.nodes = HASHNAME(value);
        } else if (flag == STARTS_AT) {
            its.start = HASHNAME(value);
        }
    }
    return AI_STATE_CONFIG::Make(its);
}

// ---- Beginning and end ----------------------------------------------------------------------------------------------

void AI_STATE_PATROL::Enter(const AI_STATE_CONFIG& config)
{
    const WORDS* const words = config.Get<WORDS>();
    m_route = words ? WAYPOINT_SPLINE::Find(words->route) : nullptr;
    m_isFinished = m_isTurning = m_isMoving = m_isWalkingThere = false;
    m_aside = {};
    m_next = nullptr;
    if (!m_route)
        m_npc.StopWalking();
    if (!words)
        return;
    m_flags = words->flags;
    m_animSlot = words->animSlot;
    m_npc.movement.keepsHeight = m_flags & CANNOT_FALL;
    // Without a start he begins at waypoint 0; a name the route does not have gives -1, and he is
    // then not moved.
    const int32_t start = words->start ? FindWaypoint(words->start) : 0;
    m_isWalkingThere = m_flags & NAVIGATES && !words->start;
    if (!m_route)
        return;
    if (m_isWalkingThere || start < 0)
        SetSegment(0, 0);
    else
        WarpToWaypoint(start);
}

void AI_STATE_PATROL::Exit()
{
    // Enter may have set this for `cannot_fall`; it must not outlast the patrol.
    m_npc.movement.keepsHeight = false;
}

/// -1: the route has no such waypoint.
int32_t AI_STATE_PATROL::FindWaypoint(HASHNAME name) const
{
    for (int32_t i = 0; m_route && i < m_route->GetWaypointCount(); ++i)
        if (m_route->GetWaypoint(i).GetNameHash() == name)
            return i;
    return -1;
}

void AI_STATE_PATROL::WarpToWaypoint(int32_t index)
{
    if (!m_route || m_route->GetWaypointCount() == 0)
        return;
    // FireTriggers compares this count: if one of its triggers warps him, it stops there, and the
    // interrupted walk does not go on from the old place.
    m_npc.brain.CountChange();
    m_isWalkingThere = m_isMoving = false;
    m_next = nullptr;
    const VEC3 place = m_route->GetWaypoint(std::clamp(index, 0, m_route->GetWaypointCount() - 1)).position;
    m_npc.MoveTo(place + VEC3{0, 0, m_npc.GetHipHeight()});
    SetSegment(index, 0);
}

void AI_STATE_PATROL::WarpToWaypointNamed(HASHNAME name)
{
    const int32_t index = FindWaypoint(name);
    if (index >= 0)
        WarpToWaypoint(index);
}

// ---- Segments -------------------------------------------------------------------------------------------------------

/// They may kill him, send him elsewhere, or turn him.
bool AI_STATE_PATROL::FireTriggers(const WAYPOINT& waypoint)
{
    const uint32_t changes = m_npc.brain.GetChangeCount();
    const float heading = m_npc.GetHeading();
    for (int32_t i = 0; i < waypoint.GetTripTriggerCount(); ++i) {
        TRIGGER* const trigger = TRIGGER::Find(waypoint.GetTripTrigger(i));
        if (!trigger)
            continue;
        trigger->Fire();
        trigger->ClearFired();
        // Tested after each trigger, as the next one must not fire for a man who is dying or has
        // been sent elsewhere.
        if (m_npc.IsDying() || m_npc.brain.GetChangeCount() != changes)
            return false;
    }
    // A trigger that turned him counts as well: on false, Update leaves him as he is in this frame
    // instead of placing him on the route.
    return m_npc.GetHeading() == heading;
}

AI_STATE_PATROL::WAITING AI_STATE_PATROL::FindWaiting(const WAYPOINT& waypoint) const
{
    // Each wait needs both the word in his line and something at the waypoint: a delay of 5
    // seconds does not stop a man without `delay`.
    return {.delay = m_flags & DELAYS && waypoint.delay > 0,
            .triggers = m_flags & TRIGGERS && waypoint.GetWaitTriggerCount() > 0,
            .group = m_flags & WAITS_FOR_GROUP && waypoint.npcGroup,
            .clips = m_flags & PLAYS_CLIPS && m_animSlot >= 0 && waypoint.GetAnimCount(m_animSlot) > 0};
}

/// He has come to a waypoint, and is `carry` metres past it.
bool AI_STATE_PATROL::SetSegment(int32_t index, float carry)
{
    m_segment = std::clamp(index, 0, m_route->GetWaypointCount() - 1);
    const WAYPOINT& waypoint = m_route->GetWaypoint(m_segment);
    VEC3 from = {}, to = {};
    m_route->GetSegmentStart(m_segment, &from);
    m_route->GetSegmentStart(m_segment + 1, &to);
    const VEC3 way = to - from;
    m_length = VEC3_length(&way);
    m_along = 0;
    // From metres to a share: 0.5 m past the waypoint on 4 m is 0.125. Without a length he is at
    // the end at once, which avoids a division by 0 and lets Update move on.
    m_along = m_length > 0 ? carry / GetLengthHere() : 1;
    m_delay = waypoint.delay * (m_flags & PLAYS_ANY ? RAND_getFloat(SHORTEST_STAY, LONGEST_STAY) : 1);
    m_clip = -1;
    m_waiting = FindWaiting(waypoint);
    if (!m_waiting.IsOver() && m_length > 0)
        m_along = 0;  // he stands at the waypoint itself
    // The triggers come last, since one may warp him and so set another segment; whatever was
    // written here after that would spoil it.
    return !(m_flags & TRIGGERS) || FireTriggers(waypoint);
}


bool AI_STATE_PATROL::NextSegment()
{
    const int32_t last = m_route->GetWaypointCount() - 1;
    // A loop passes over its last waypoint: of 5, segment 3 is followed by 4 % 4 = 0. What he
    // walked too far goes along: a share of 1.25 on 4 m carries 1 m.
    if (m_route->IsLooped())
        return SetSegment((m_segment + 1) % last, (m_along - 1) * GetLengthHere());
    if (m_segment + 1 < last) {
        if (!SetSegment(m_segment + 1, (m_along - 1) * GetLengthHere()))
            return false;
        if (!m_next)
            PlanAhead();
        return true;
    }
    if (!SetSegment(last, 0))
        return false;
    // PlanAhead chooses nothing while a waypoint ahead holds him up; then the choice falls here.
    const WAYPOINT_SPLINE* const next = m_next ? m_next : ChooseNext(m_route->GetWaypoint(last));
    if (next) {
        m_route = next;
        m_next = nullptr;
        return SetSegment(0, 0);
    }
    m_isFinished = true;
    m_npc.brain.RaiseEvent(AI_EVENT_ID::ARRIVED);
    m_npc.Play(NPC_ACTION::STAND);
    return true;
}

// ---- Waiting --------------------------------------------------------------------------------------------------------

void AI_STATE_PATROL::CheckWaits(const WAYPOINT& waypoint, float seconds)
{
    // The waits end one another: an empty group ends the delay too, but not the triggers. A group
    // that is not found ends nothing.
    const ENTITY_GROUP* const group = m_waiting.group ? ENTITY_GROUP::FindByHash(waypoint.npcGroup, false) : nullptr;
    if (group && group->GetMemberCount() == 0)
        m_waiting.group = m_waiting.delay = false;
    if (m_waiting.triggers) {
        bool haveFired = true;
        for (int32_t i = 0; i < waypoint.GetWaitTriggerCount(); ++i) {
            const TRIGGER* const trigger = TRIGGER::Find(waypoint.GetWaitTrigger(i));
            // A trigger that does not exist counts as fired and does not hold him up.
            haveFired = haveFired && (!trigger || trigger->HasFired());
        }
        if (haveFired)
            m_waiting.triggers = m_waiting.delay = false;
    }
    // The time runs even without the word `delay`: it limits the wait for triggers and group as
    // well. With a delay of 0 these have no limit.
    if (waypoint.delay > 0 && (m_delay -= seconds) <= 0)
        m_waiting.delay = m_waiting.triggers = m_waiting.group = false;
}

/// False when all have been played. Who plays any of them goes on with that while he has time.
bool AI_STATE_PATROL::PlayClips(const WAYPOINT& waypoint)
{
    const int32_t count = waypoint.GetAnimCount(m_animSlot);
    const bool hasBegun = m_clip >= 0;
    // Before the first clip, the animation still running is another one, so its end is not
    // awaited.
    if (hasBegun && !m_npc.GetAnim()->IsFinished())
        return true;
    const bool playsAny = m_flags & PLAYS_ANY;
    if (m_clip >= count && !(playsAny && m_waiting.delay))
        return false;
    const int32_t clip = playsAny ? static_cast<int32_t>(RAND_getInt() % static_cast<uint32_t>(count)) : std::max(m_clip, 0);
    m_npc.PlayAnimation(waypoint.GetAnim(m_animSlot, clip), CALMLY);
    // In order, 3 clips take m_clip from -1 to 1, 2 and 3, and then it is over. With `random` it
    // is at the count after one clip, so that only a running delay brings another.
    m_clip = playsAny ? count : clip + 1;
    return true;
}

/// He holds the place until the others are through.
void AI_STATE_PATROL::FightForGroup()
{
    AI& brain = m_npc.brain;
    m_npc.stance.isCrouched = true;
    m_npc.Play(NPC_ACTION::STAND);
    if (!brain.target.IsSeen())
        return;
    const AI_SHOOTING::DECISION decision = brain.shooting.Decide(m_npc);
    if (decision == AI_SHOOTING::FIRE)
        brain.FireAt(brain.target.position);
    if (decision == AI_SHOOTING::RELOAD)
        brain.StartReload();
}

/// False when he may go on.
bool AI_STATE_PATROL::Wait(float seconds)
{
    const WAYPOINT& waypoint = m_route->GetWaypoint(m_segment);
    CheckWaits(waypoint, seconds);
    m_npc.StandAt(waypoint.position);
    if (m_waiting.clips && PlayClips(waypoint))
        return true;
    m_waiting.clips = false;
    // He gets up in case the group's wait has just ended; FightForGroup crouches him again if it
    // goes on.
    m_npc.stance.isCrouched = false;
    if (m_waiting.group)
        FightForGroup();
    else if (!m_waiting.IsOver())
        m_npc.Play(NPC_ACTION::STAND);
    return !m_waiting.IsOver();
}

void AI_STATE_PATROL::Update(float seconds, const AI_STATE_CONFIG& config)
{
    const WORDS* const words = config.Get<WORDS>();
    if (!words || m_npc.brain.isBusy || !m_route || m_route->GetWaypointCount() == 0)
        return;
    m_segment = std::min(m_segment, m_route->GetWaypointCount() - 1);  // the editor may have taken some away
    m_isWalkingThere = m_isWalkingThere && WalkToRound(*words, seconds);
    if (m_isWalkingThere)
        return;
    if (m_npc.critter != CRITTER::NONE && m_npc.brain.CritterAmbush(seconds))
        return;
    if (!m_waiting.IsOver()) {
        if (Wait(seconds))
            return;
        if (m_length == 0 && !m_isFinished) {  // something else to do in the same place
            NextSegment();
            return;
        }
        FaceWay();
    }
    if (TurnsOnSpot() || !PlayMove(*words))
        return;
    Advance();
    TakeShortcut();
    // Below 1 he is still on the segment. When NextSegment returns false a trigger has moved or
    // turned him, and PlaceOnRoute would undo that.
    if (m_along < 1 || NextSegment())
        PlaceOnRoute(seconds);
}
