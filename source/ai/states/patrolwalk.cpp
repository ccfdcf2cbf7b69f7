// How he walks: his clips carry him along the curve, and he makes room for others.
#include <algorithm>
#include <cmath>
#include <utility>

#include "ai/states/patrol_local.h"
#include "animation/database.h"
#include "collision/segmentcollider.h"
#include "navigation/node.h"
#include "navigation/spline.h"
#include "navigation/waypoint.h"
#include "npcs/npc.h"
#include "skeletons/skeleton.h"
#include "world/heading.h"
#include "world/iterate.h"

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
    constexpr float PASSING = 0.3f;  // of a gait: one leg carries him, and the other one passes it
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
    } while (m_route->GetPositionOnSegment(m_segment, std::min(along, 1.0f), &there) && getDistance(there) < SOON &&
             along < 1);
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
    if (!m_route->GetPositionOnSegment(m_segment, from, &here) ||
        !m_route->GetPositionOnSegment(m_segment, from + NEAR, &next))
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

/// False when he is there.
bool AI_STATE_PATROL::WalkToRound(const WORDS& words, float seconds)
{
    const VEC3& place = m_route->GetWaypoint(m_segment).position;
    if (m_npc.brain.MoveTo(words.nodes, place, false))
        return NAVNODE::SetExists(words.nodes) && WaitsForWay(place, seconds);
    const VEC3& step = m_npc.GetAnim()->GetRootStep();
    m_walked += std::hypot(step.x, step.y);
    PlayMove(words);
    return true;
}
