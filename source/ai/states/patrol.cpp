#include "ai/states/patrol.h"

#include <algorithm>
#include <cmath>

#include "ai/states/words.h"
#include "animation/anim.h"
#include "animation/database.h"
#include "base/maths/random.h"
#include "collision/segmentcollider.h"
#include "navigation/node.h"
#include "navigation/spline.h"
#include "navigation/waypoint.h"
#include "npcs/npc.h"
#include "scripts/trigger.h"
#include "skeletons/skeleton.h"
#include "world/heading.h"
#include "world/iterate.h"

constexpr ANIM_PLAY CALMLY = {.flags = ANIM_PLAY_RESTART | ANIM_PLAY_UNLESS_PLAYING, .blendSeconds = 0.35f};
constexpr float SHORTEST_STAY = 0.6f, LONGEST_STAY = 1.5f;  ///< Of a delay, where he does as he likes.
constexpr float PASSING = 0.3f;  ///< Of a gait: then one leg carries him, and the other one passes it.

enum PATROL_WORD : uint32_t {
    RUNS = 1,
    TRIGGERS = 2,
    WAITS_FOR_GROUP = 4,
    DELAYS = 8,
    PLAYS_CLIPS = 0x10,
    HAS_MOVE_CLIP = 0x20,
    PLAYS_ANY = 0x40,
    CANNOT_FALL = 0x80,
    NAVIGATES = 0x100,
    PICKS_UP_HEALTH = 0x100000,  ///< Nothing does it.
    STARTS_AT = 0x200000
};
constexpr INIFILE_ENUM KEYWORDS[] = {
    {"run", RUNS},           {"trigger", TRIGGERS},        {"group", WAITS_FOR_GROUP},   {"delay", DELAYS},
    {"anim", PLAYS_CLIPS},   {"moveanim", HAS_MOVE_CLIP},  {"random", PLAYS_ANY},        {"cannot_fall", CANNOT_FALL},
    {"navigate", NAVIGATES}, {"pickuphealth", PICKS_UP_HEALTH}, {"start", STARTS_AT},    {}};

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
        if (takesValue && !value)
            break;
        its.flags |= flag;
        if (flag == PLAYS_CLIPS) {
            its.animSlot = static_cast<int32_t>(INIFILE_readNumber(value)) - 1;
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
        if (m_npc.IsDying() || m_npc.brain.GetChangeCount() != changes)
            return false;
    }
    return m_npc.GetHeading() == heading;
}

AI_STATE_PATROL::WAITING AI_STATE_PATROL::FindWaiting(const WAYPOINT& waypoint) const
{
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
    m_along = m_length > 0 ? carry / GetLengthHere() : 1;
    m_delay = waypoint.delay * (m_flags & PLAYS_ANY ? RAND_getFloat(SHORTEST_STAY, LONGEST_STAY) : 1);
    m_clip = -1;
    m_waiting = FindWaiting(waypoint);
    if (!m_waiting.IsOver() && m_length > 0)
        m_along = 0;  // he stands at the waypoint itself
    return !(m_flags & TRIGGERS) || FireTriggers(waypoint);
}

static bool isTooNear(const VEC3& a, const VEC3& b)
{
    constexpr float ELBOW_ROOM = 1.1f;
    return std::hypot(a.x - b.x, a.y - b.y) < ELBOW_ROOM;
}

/// He will stop there, or stops there now.
bool AI_STATE_PATROL::GoesTo(const VEC3& place) const
{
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
    CELLENTITY_ITERATE people(m_npc.cell, ITERATE_TYPE | ITERATE_NEIGHBOURS, CELLENTITY_NPC);
    while (CELLENTITY* entity = people.Next()) {
        auto& other = static_cast<NPC&>(*entity);
        if (&other == &m_npc || !other.IsActive())
            continue;
        const AI_STATE_PATROL* const its = other.brain.GetPatrol();
        for (int32_t i = 0; i < route.GetWaypointCount(); ++i) {
            const WAYPOINT& stop = route.GetWaypoint(i);
            if (!FindWaiting(stop).IsOver() && (isTooNear(other.GetPosition(), stop.position) || (its && its->GoesTo(stop.position))))
                return true;
        }
    }
    return false;
}

enum class ERRAND { ALWAYS, TO_DO, DONE };

static ERRAND getErrand(const WAYPOINT_SPLINE& route)
{
    for (int32_t i = 0; i < route.GetWaypointCount(); ++i) {
        const WAYPOINT& stop = route.GetWaypoint(i);
        const TRIGGER* const trigger = stop.isOnce && stop.GetTripTriggerCount() > 0 ? TRIGGER::Find(stop.GetTripTrigger(0)) : nullptr;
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
        any = isFree || !any ? route : any;
        return isFree;
    };
    for (const uint32_t name : names)
        if (isPossible(name, ERRAND::TO_DO))
            return any;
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

/// Behind his last stop he makes up his mind. Where the next route leads back past him, he need not walk to its beginning.
void AI_STATE_PATROL::PlanAhead()
{
    constexpr float REACH = 1.2f, WORTH_IT = 1, ROOM = 2.5f;
    const int32_t last = m_route->GetWaypointCount() - 1;
    for (int32_t i = m_segment; i <= last; ++i)
        if (HoldsUp(m_route->GetWaypoint(i)))
            return;
    m_next = ChooseNext(m_route->GetWaypoint(last));
    m_leaveAt = (last + 1) * SAMPLES;
    if (!m_next)
        return;
    int32_t stop = 0;
    while (stop < m_next->GetWaypointCount() - 1 && !HoldsUp(m_next->GetWaypoint(stop)))
        ++stop;
    VEC3 here;
    for (int32_t leave = m_segment * SAMPLES; leave < last * SAMPLES && m_route->GetPoint(leave, &here); ++leave) {
        int32_t join = 0;
        for (int32_t sample = 1; sample < stop * SAMPLES; ++sample)
            if (getDistance(*m_next, sample, here) < getDistance(*m_next, join, here))
                join = sample;
        const float aside = getDistance(*m_next, join, here);
        const float saved = getLength(*m_route, leave, last * SAMPLES) + getLength(*m_next, 0, join) - aside;
        if (aside > REACH || saved < WORTH_IT || getLength(*m_next, join, stop * SAMPLES) < ROOM * aside)
            continue;
        m_leaveAt = leave;
        m_joinAt = join;
        return;
    }
}

/// He walks beside it first, where he is.
void AI_STATE_PATROL::TakeShortcut()
{
    VEC3 place;
    if (!m_next->GetPoint(m_joinAt, &place) || COLLIS_isWallBetween(m_last, place + VEC3{0, 0, m_npc.GetHipHeight()}, m_npc.cell, SEEN_BY_ALL)) {
        m_leaveAt = m_route->GetWaypointCount() * SAMPLES;
        return;
    }
    m_route = std::exchange(m_next, nullptr);
    SetSegment(m_joinAt / SAMPLES, 0);
    m_along = static_cast<float>(m_joinAt % SAMPLES) / SAMPLES;
    m_aside = {m_last.x - place.x, m_last.y - place.y, 0};
}

bool AI_STATE_PATROL::NextSegment()
{
    const int32_t last = m_route->GetWaypointCount() - 1;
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
    const ENTITY_GROUP* const group = m_waiting.group ? ENTITY_GROUP::FindByHash(waypoint.npcGroup, false) : nullptr;
    if (group && group->GetMemberCount() == 0)
        m_waiting.group = m_waiting.delay = false;
    if (m_waiting.triggers) {
        bool haveFired = true;
        for (int32_t i = 0; i < waypoint.GetWaitTriggerCount(); ++i) {
            const TRIGGER* const trigger = TRIGGER::Find(waypoint.GetWaitTrigger(i));
            haveFired = haveFired && (!trigger || trigger->HasFired());
        }
        if (haveFired)
            m_waiting.triggers = m_waiting.delay = false;
    }
    if (waypoint.delay > 0 && (m_delay -= seconds) <= 0)
        m_waiting.delay = m_waiting.triggers = m_waiting.group = false;
}

/// False when all have been played. Who plays any of them goes on with that while he has time.
bool AI_STATE_PATROL::PlayClips(const WAYPOINT& waypoint)
{
    const int32_t count = waypoint.GetAnimCount(m_animSlot);
    const bool hasBegun = m_clip >= 0;
    if (hasBegun && !m_npc.GetAnim()->IsFinished())
        return true;
    const bool playsAny = m_flags & PLAYS_ANY;
    if (m_clip >= count && !(playsAny && m_waiting.delay))
        return false;
    constexpr float TURNED = 35;
    if (!hasBegun && m_npc.brain.IsAtEase() && std::fabs(m_npc.GetAnim()->turnLag) > TURNED) {
        m_npc.PlayAnimation(m_npc.GetAnimation(NPC_ACTION::PAUSE), CALMLY);
        return true;
    }
    const int32_t clip = playsAny ? static_cast<int32_t>(RAND_getInt() % static_cast<uint32_t>(count)) : std::max(m_clip, 0);
    m_npc.PlayAnimation(waypoint.GetAnim(m_animSlot, clip), CALMLY);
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
        brain.FireAt(brain.GetAimPoint());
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
    m_npc.stance.isCrouched = false;
    if (m_waiting.group)
        FightForGroup();
    else if (!m_waiting.IsOver())
        m_npc.Play(NPC_ACTION::STAND);
    return !m_waiting.IsOver();
}

// ---- Walking --------------------------------------------------------------------------------------------------------

/// False at the end of the route.
bool AI_STATE_PATROL::PlayMove(const WORDS& words)
{
    constexpr float IN_WATER = 0.75f, SLOWS_DOWN = 0.7f, LEAST_SPEED = 0.7f, FIRST_SPEED = 0.4f;
    constexpr float RIGHT_LIFTS = 0.13f, LEFT_LIFTS = 0.63f, START_BLEND = 0.25f;
    if (m_isFinished) {
        m_npc.Play(NPC_ACTION::STAND);
        return false;
    }
    const int32_t own = m_npc.GetAnimation(m_flags & RUNS ? NPC_ACTION::RUN : NPC_ACTION::WALK);
    const int32_t clip = words.moveClip >= 0 ? words.moveClip : own;
    const ANIM_DB_ENTRY* const entry = ANIM_DB_getEntry(clip);
    ANIM& anim = *m_npc.GetAnim();
    if (!entry || !entry->file)
        return true;
    if (!anim.IsPlayingAnim(clip)) {
        ANIM_PLAY how = CALMLY;
        how.blendSeconds = START_BLEND;
        how.startFrame = (m_npc.feet.IsLeftNext() ? LEFT_LIFTS : RIGHT_LIFTS) * entry->file->GetLength();
        m_npc.PlayAnimation(clip, how);
        m_walked = 0;
    } else if (anim.IsFinished() && !(entry->flags & ANIM_DB_LOOP)) {
        m_npc.PlayAnimation(clip);
    }
    const float way = std::min(GetWayToStop(), SLOWS_DOWN) / SLOWS_DOWN, start = std::min(m_walked / SLOWS_DOWN, 1.0f);
    const float share = std::min(way, FIRST_SPEED + (1 - FIRST_SPEED) * start);
    const float wading = m_npc.movement.isInWater ? IN_WATER : 1;
    anim.SetSpeed(entry->speed * (LEAST_SPEED + (1 - LEAST_SPEED) * share) * wading);
    return true;
}

/// Metres that are left of a segment.
float AI_STATE_PATROL::GetWay(int32_t segment, float from) const
{
    constexpr int PARTS = 6;
    float way = 0;
    VEC3 here, next;
    m_route->GetPositionOnSegment(segment, from, &here);
    for (int i = 1; i <= PARTS; ++i, here = next) {
        m_route->GetPositionOnSegment(segment, from + (1 - from) * static_cast<float>(i) / PARTS, &next);
        way += std::hypot(next.x - here.x, next.y - here.y);
    }
    return way;
}

/// Metres to where he will stop, if that is near.
float AI_STATE_PATROL::GetWayToStop() const
{
    constexpr float NEAR = 2.2f, FAR = 100;
    const int32_t last = m_route->GetWaypointCount() - 1;
    float way = GetWay(m_segment, m_along);
    for (int32_t next = m_segment + 1; way < NEAR; way += GetWay(next++, 0)) {
        if (m_route->IsLooped() && next >= last)
            next = 0;
        if (next >= last || !FindWaiting(m_route->GetWaypoint(next)).IsOver())
            return way;
    }
    return FAR;
}

/// His first step is short, and before a stop they get shorter and shorter. There they fit so that he comes to it with his
/// feet side by side.
float AI_STATE_PATROL::FitStride(float step) const
{
    constexpr float FIRST_STEP = 0.6f, FIRST = 0.75f, SLOWS_DOWN = 1.3f, LAST = 0.45f;
    if (m_walked < FIRST_STEP)
        return FIRST + (1 - FIRST) * m_walked / FIRST_STEP;
    constexpr float FAR = 2.2f, NEAR = 0.1f, SHORTEST = 0.75f, LONGEST = 1.05f, MORE = 0.3f;  // a leg has no more to give
    const ANIM& anim = *m_npc.GetAnim();
    const float way = GetWayToStop(), frames = anim.GetRate() * anm_System::Instance()->frameTime;
    const float share = LAST + (1 - LAST) * std::min(way / SLOWS_DOWN, 1.0f);
    const ANIM_DB_ENTRY* const entry = ANIM_DB_getEntry(anim.base.GetCurrent());
    if (way > FAR || way < NEAR || !(step > 0) || !(frames > 0) || anim.base.GetNext() >= 0 || !entry || !entry->file)
        return share;
    const float half = entry->file->GetLength() / 2, stride = step / frames * half;
    const float first = std::fmod(PASSING * 2 + 2 - anim.GetFrame() / half, 1.0f);  // share of a stride
    const float left = (std::max(way - SLOWS_DOWN, 0.0f) + std::log(share / LAST) * SLOWS_DOWN / (1 - LAST)) / stride;
    const float strides = first + std::max(std::ceil(left - first - MORE), 0.0f);
    return share * std::clamp(left / strides, SHORTEST, LONGEST);
}

/// Before he sets out he turns to where his way soon leads, and leaves out a small bend on the spot.
void AI_STATE_PATROL::FaceWay()
{
    constexpr float SHARP = 55, ALONG = 20, SOON = 1, BEND = 0.2f, STEP = 0.03f;
    VEC3 here, there, next;
    if (!m_route->GetPositionOnSegment(m_segment, m_along, &here))
        return;
    const auto getDistance = [&](const VEC3& place) { return std::hypot(place.x - here.x, place.y - here.y); };
    float along = m_along;
    do {
        along += STEP;
    } while (m_route->GetPositionOnSegment(m_segment, std::min(along, 1.0f), &there) && getDistance(there) < SOON && along < 1);
    const float heading = ANGLE_wrap(ANGLE_headingFromVector(here.x - there.x, here.y - there.y));
    const float shown = ANGLE_wrap(m_npc.GetHeading() + m_npc.GetAnim()->turnLag);
    m_route->GetPositionOnSegment(m_segment, m_along, &there);
    for (along = m_along; getDistance(there) < BEND && along < 1; along += STEP, there = next) {
        m_route->GetPositionOnSegment(m_segment, std::min(along + STEP, 1.0f), &next);
        if (ANGLE_difference(heading, ANGLE_headingFromVector(there.x - next.x, there.y - next.y)) >= ALONG)
            continue;
        if (along == m_along)
            break;
        m_along = along + STEP;                                           // past the bend's tip
        m_npc.GetAnim()->SwayBy({here.x - next.x, here.y - next.y, 0});  // his body comes after
        m_npc.PlaceAt(next);
        m_last = m_npc.GetPosition();
        break;
    }
    if (ANGLE_difference(heading, shown) >= SHARP)
        m_npc.SetHeading(heading);
}

/// Where his way turns sharply he stands still and turns; after a clip as that left him, with what he holds.
bool AI_STATE_PATROL::TurnsOnSpot()
{
    constexpr float SHARP = 55, ENOUGH = 34;
    const float left = std::fabs(m_npc.GetAnim()->turnLag);
    m_turnsOnSpot = m_npc.critter == CRITTER::NONE && !m_npc.stance.isFighting && !(m_flags & RUNS) &&
                    left > (m_turnsOnSpot ? ENOUGH : SHARP);
    if (!m_turnsOnSpot)
        return false;
    if (!m_npc.GetAnim()->IsFinished())
        m_npc.PlayAnimation(m_npc.GetAnimation(NPC_ACTION::PAUSE), CALMLY);
    if (m_isMoving)
        m_npc.StandAt(m_last - VEC3{0, 0, m_npc.GetHipHeight()});
    return true;
}

/// Metres of the curve for the whole of `m_along`, at the pace that it has here: between waypoints near to each other and
/// far ones it changes.
float AI_STATE_PATROL::GetLengthHere() const
{
    constexpr float NEAR = 0.02f, LEAST = 0.25f;
    const float from = std::clamp(m_along, 0.0f, 1 - NEAR);
    VEC3 here, next;
    if (!m_route->GetPositionOnSegment(m_segment, from, &here) || !m_route->GetPositionOnSegment(m_segment, from + NEAR, &next))
        return m_length;
    return std::max(std::hypot(next.x - here.x, next.y - here.y) / NEAR, m_length * LEAST);
}

/// His clip says how far he has come.
void AI_STATE_PATROL::Advance()
{
    constexpr float JUMP = 1;
    const VEC3 position = m_npc.GetPosition();
    if (!std::exchange(m_isMoving, true))
        m_last = position;
    if (std::hypot(position.x - m_last.x, position.y - m_last.y) > JUMP)
        m_npc.collider.Reset();
    const VEC3& step = m_npc.GetAnim()->GetRootStep();
    if (m_npc.movement.touchesPerson)  // pushed aside, he goes on from there
        m_aside += {position.x - m_last.x - step.x, position.y - m_last.y - step.y, 0};
    const float length = std::hypot(step.x, step.y);
    m_npc.feet.stride = FitStride(length);
    const float way = length * m_npc.feet.stride;
    if (!m_isTurning && m_length > 0)
        m_along += way / GetLengthHere();
    m_walked += way;
    m_isTurning = false;
}

/// Critters turn slowly, and stop for it.
void AI_STATE_PATROL::TurnTo(float heading)
{
    constexpr float RATE = 20, STRAIGHT = 4;
    if (m_npc.critter == CRITTER::NONE)
        return m_npc.SetHeading(heading);
    m_npc.SetHeading(ANGLE_turnTowards(ANGLE_WAY::SHORTER, m_npc.GetHeading(), heading, RATE));
    m_isTurning = ANGLE_difference(m_npc.GetHeading(), heading) > STRAIGHT;
}

/// Where several waypoints lie in one place: from the one before them to the one behind them.
void AI_STATE_PATROL::FaceStop()
{
    VEC3 here, from, to;
    if (!m_route->GetSegmentStart(m_segment, &here) || !m_route->GetSegmentStart(std::max(m_segment - 1, 0), &from))
        return;
    for (int32_t i = m_segment + 1; i < m_route->GetWaypointCount() && m_route->GetSegmentStart(i, &to); ++i)
        if (to.x != here.x || to.y != here.y)
            return TurnTo(ANGLE_wrap(ANGLE_headingFromVector(from.x - to.x, from.y - to.y)));
}

/// For whoever comes or stands in his way he steps aside, to the right if both would do, and not where he will stop himself.
/// He does not walk through between two who talk.
void AI_STATE_PATROL::StepAside(VEC3& place, float seconds)
{
    constexpr float AHEAD = 3, BEHIND = -0.4f, ROOM = 0.9f, RIGHT = 0.3f, CHEST = 0.8f, BODY = 0.4f;
    constexpr float SPEED = 0.8f, NEAR_STOP = 0.5f, MOST = 1.7f, LEAST = 0.01f;
    const VEC3 ahead = ANGLE_getFacing(m_npc.GetHeading()), right = {ahead.y, -ahead.x, 0};
    float toLeft = 0, toRight = 0;
    const auto avoid = [&](const VEC3& other) {
        const VEC3 way = other - place;
        const float along = dot(way, ahead), across = dot(way, right);
        if (along < BEHIND || along > AHEAD || std::fabs(across) > ROOM)
            return;
        toLeft = std::max(toLeft, ROOM - across);
        toRight = std::max(toRight, ROOM + across);
    };
    CELLENTITY_ITERATE people(m_npc.cell, ITERATE_TYPE | ITERATE_NEIGHBOURS, CELLENTITY_NPC);
    while (const CELLENTITY* entity = people.Next()) {
        const auto& other = static_cast<const NPC&>(*entity);
        if (&other == &m_npc || !other.IsActive())
            continue;
        avoid(other.GetPosition());
        if (const NPC* const partner = other.brain.GetPartner())
            avoid((other.GetPosition() + partner->GetPosition()) * 0.5f);
    }
    float wanted = toRight <= toLeft + RIGHT ? toRight : -toLeft;
    const VEC3 chest = place + VEC3{0, 0, CHEST}, beside = chest + right * (wanted + std::copysign(BODY, wanted));
    if (wanted != 0 && COLLIS_isWallBetween(chest, beside, m_npc.cell, SEEN_BY_ALL))
        wanted = 0;
    VEC3 change = right * wanted - m_aside;
    const float way = VEC3_normalise(&change, &change), length = VEC3_length(&m_aside);
    m_aside += change * std::min(way, SPEED * seconds);
    m_aside = m_aside * std::min(std::min(NEAR_STOP * GetWayToStop(), MOST) / std::max(length, LEAST), 1.0f);
    place += m_aside;
}

void AI_STATE_PATROL::PlaceOnRoute(float seconds)
{
    constexpr float AHEAD = 0.01f;
    VEC3 place, next;
    if (!m_route->GetPositionOnSegment(m_segment, m_along, &place))
        return;
    VEC3 his = place;
    StepAside(his, seconds);
    m_npc.PlaceAt(his);
    m_last = m_npc.GetPosition();
    if (m_length == 0)
        return FaceStop();
    if (m_along < 1 - AHEAD && m_route->GetPositionOnSegment(m_segment, m_along + AHEAD, &next))
        TurnTo(ANGLE_wrap(ANGLE_headingFromVector(place.x - next.x, place.y - next.y)));
}

/// Others can close the way there for a moment; the last bit, for which there is no node, he walks straight. He gives in
/// after some seconds, and begins there.
bool AI_STATE_PATROL::WaitsForWay(const VEC3& place, float seconds)
{
    constexpr float NEAR = 2.5f, PATIENCE = 5;
    const VEC3 way = place - m_npc.GetPosition();
    const bool isNear = std::hypot(way.x, way.y) < NEAR;
    m_barred += seconds;
    if (m_barred >= PATIENCE || (isNear && m_npc.FaceAndPlay(place, NPC_ACTION::WALK))) {
        m_barred = 0;
        return false;
    }
    if (!isNear)
        m_npc.Play(NPC_ACTION::STAND);
    return true;
}

void AI_STATE_PATROL::Update(float seconds, const AI_STATE_CONFIG& config)
{
    const WORDS* const words = config.Get<WORDS>();
    if (!words || m_npc.brain.isBusy || !m_route || m_route->GetWaypointCount() == 0)
        return;
    m_segment = std::min(m_segment, m_route->GetWaypointCount() - 1);  // the editor may have taken some away
    if (m_isWalkingThere) {
        const VEC3& place = m_route->GetWaypoint(m_segment).position;
        if (!m_npc.brain.MoveTo(words->nodes, place, false)) {
            const VEC3& step = m_npc.GetAnim()->GetRootStep();
            m_walked += std::hypot(step.x, step.y);
            PlayMove(*words);
            return;
        }
        if (NAVNODE::SetExists(words->nodes) && WaitsForWay(place, seconds))
            return;
        m_isWalkingThere = false;
    }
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
    if (m_next && (static_cast<float>(m_segment) + m_along) * SAMPLES >= static_cast<float>(m_leaveAt))
        TakeShortcut();
    if (m_along < 1 || NextSegment())
        PlaceOnRoute(seconds);
}
