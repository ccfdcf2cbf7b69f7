/*
 * Corrects both legs each frame, so that a foot on the floor keeps its place in the world. Update
 * takes each ankle from the animated skeleton, and Move decides whether that foot stands, steps or
 * flies; the outcome is an offset and a turn against the animated pose. From these come the goals
 * for the ankles, the drop of the hips in anim.sway and, last, the bent legs. Each frame builds on
 * the one before it: the seen ends hold a standing foot, and sway.z is read back as the drop so
 * far.
 */
#include "animation/feet.h"

#include <algorithm>
#include <cmath>

#include "animation/anim.h"
#include "base/maths/angles.h"
#include "render/drawing/drawing.h"
#include "render/models/models.h"
#include "skeletons/skeleton.h"

namespace {

constexpr struct { int32_t thigh, shin, foot; } LEGS[] = {
    {ANIM_BONE_SKEL_LEFT_THIGH, ANIM_BONE_SKEL_LEFT_SHIN, ANIM_BONE_SKEL_LEFT_FOOT},
    {ANIM_BONE_SKEL_RIGHT_THIGH, ANIM_BONE_SKEL_RIGHT_SHIN, ANIM_BONE_SKEL_RIGHT_FOOT},
};

VEC3 turnLeft(const VEC3& v, float degrees)
{
    const float sine = std::sin(degrees * TO_RADIANS), cosine = std::cos(degrees * TO_RADIANS);
    return {v.x * cosine - v.y * sine, v.x * sine + v.y * cosine, v.z};
}

float getTurn(float from, float to)
{
    // The remainder lies between -180 and 180, so it is the short way round: from 350 to 10 gives
    // 20, not -340.
    return std::remainder(to - from, 360.0f);
}

float ease(float share)
{
    // Its slope is 0 at both ends, so a step starts and lands softly: 0.25 gives 0.16, 0.5 gives
    // 0.5.
    return share * share * (3 - 2 * share);
}

/// By the smallest turn that brings one direction to the other.
void turnAxes(MTX& matrix, const VEC3& from, const VEC3& to)
{
    VEC3 a, b;
    VEC3_normalise(&from, &a);
    VEC3_normalise(&to, &b);
    const VEC3 axis = cross(a, b);
    // Rotates by cross products alone, without finding an angle. For opposite directions 1 + dot
    // is 0, and the floor of 0.01 prevents the division by zero.
    const float share = 1 / std::max(1 + dot(a, b), 0.01f);
    for (int i = 0; i < 3; ++i) {
        const VEC3 row = MTX_getRow(matrix, i), way = cross(axis, row), turned = row + way + cross(axis, way) * share;
        matrix.m[i][0] = turned.x, matrix.m[i][1] = turned.y, matrix.m[i][2] = turned.z;
    }
}

void turnFoot(MTX& foot, float left)
{
    for (int row = 0; row < 3; ++row) {
        const VEC3 axis = turnLeft(MTX_getRow(foot, row), left);
        foot.m[row][0] = axis.x, foot.m[row][1] = axis.y, foot.m[row][2] = axis.z;
    }
}

/// Brings the ankle there; the knee goes on pointing where it did, or along with the foot.
void bendLeg(anm_Skeleton& skeleton, int side, const VEC3& ankle, float footTurn)
{
    constexpr float STRAIGHT = 0.999f, FRONT = 0.03f;
    MTX &thigh = *skeleton.GetBoneMatrixPtr(LEGS[side].thigh), &shin = *skeleton.GetBoneMatrixPtr(LEGS[side].shin),
        &foot = *skeleton.GetBoneMatrixPtr(LEGS[side].foot);
    const VEC3 hip = MTX_getRow(thigh, 3), knee = MTX_getRow(shin, 3), oldAnkle = MTX_getRow(foot, 3);
    const VEC3 upper = knee - hip, lower = oldAnkle - knee, old = oldAnkle - hip;
    const float a = VEC3_length(&upper), b = VEC3_length(&lower);
    VEC3 way = ankle - hip, oldWay;
    VEC3_normalise(&old, &oldWay);
    // Normalises way in place and keeps its length. Two bones span only distances between |a - b|
    // and a + b; the margins keep the triangle from collapsing, so a goal out of reach is
    // approached but not met.
    const float distance = std::clamp(VEC3_normalise(&way, &way), std::fabs(a - b) + 0.01f, (a + b) * STRAIGHT);

    // The knee's direction is the part of the thigh that stands off the line from hip to ankle. In
    // a straight leg that part vanishes, and the small share of the thigh's own axis still gives a
    // direction.
    VEC3 bend = upper - oldWay * dot(upper, oldWay) - MTX_getRow(thigh, 1) * FRONT;
    bend = turnLeft(bend, footTurn / 2);
    // Has to be square to the new line, or the two lengths below would not add up to the thigh's.
    bend -= way * dot(bend, way);
    VEC3_normalise(&bend, &bend);
    // Law of cosines: how far along the line the knee lies. With a = b = 0.45 and a distance of
    // 0.8 it is 0.4, and the knee stands off by the root of 0.2025 - 0.16, about 0.21.
    const float along = (a * a - b * b + distance * distance) / (2 * distance);
    const VEC3 newKnee = hip + way * along + bend * std::sqrt(std::max(a * a - along * along, 0.0f));
    const VEC3 newAnkle = hip + way * distance;
    turnAxes(thigh, upper, newKnee - hip);
    turnAxes(shin, lower, newAnkle - newKnee);
    MTX_setPosition(&shin, newKnee);
    MTX_setPosition(&foot, newAnkle);
}

/// How far the hips must sink for a leg to reach there.
float getMissing(anm_Skeleton& skeleton, int side, const VEC3& ankle)
{
    constexpr float LONGEST = 0.996f;
    const VEC3 hip = MTX_getRow(*skeleton.GetBoneMatrixPtr(LEGS[side].thigh), 3),
               knee = MTX_getRow(*skeleton.GetBoneMatrixPtr(LEGS[side].shin), 3),
               foot = MTX_getRow(*skeleton.GetBoneMatrixPtr(LEGS[side].foot), 3);
    const float length = (std::sqrt(VEC3_distanceSq(&hip, &knee)) + std::sqrt(VEC3_distanceSq(&knee, &foot))) * LONGEST;
    const float aside = std::hypot(ankle.x - hip.x, ankle.y - hip.y);
    // A leg of 0.9 whose goal is 0.3 aside reaches 0.849 down; a goal 0.87 below the hip leaves
    // 0.021 missing. A negative result is slack. If the goal is too far aside, no sinking would
    // help, hence 0.
    return aside < length ? hip.z - ankle.z - std::sqrt(length * length - aside * aside) : 0;
}

}  // namespace

void ANIM_FEET::Reset(ANIM& anim)
{
    anim.sway = {};
    // Makes the next Move drop offset, turn and step of both feet and begin from the animated
    // pose.
    m_hasSeen = false;
}

bool ANIM_FEET::IsLeftNext() const
{
    // With both in the air it is the one that has done less of its step: 0.3 on the left against
    // 0.7 on the right gives true.
    if (m_feet[0].step >= 0 || m_feet[1].step >= 0)
        return m_feet[0].step >= 0 && (m_feet[1].step < 0 || m_feet[0].step < m_feet[1].step);
    return std::fabs(m_feet[0].turn) > std::fabs(m_feet[1].turn);
}

// ---- One foot -------------------------------------------------------------------------------------------------------

ANIM_FEET::SOLE ANIM_FEET::FindSole(const MTX& ankle)
{
    constexpr float BEHIND = 0.05f, BELOW = 0.085f, LENGTH = 0.215f;
    const VEC3 heel = MTX_getRow(ankle, 3) + MTX_getRow(ankle, 1) * BEHIND - MTX_getRow(ankle, 2) * BELOW;
    const VEC3 back = MTX_getRow(ankle, 1) * LENGTH;
    return {{heel, heel - back}, std::atan2(back.y, back.x) * TO_DEGREES};
}

/// Where a point of the foot is seen.
VEC3 ANIM_FEET::Place(const FOOT& foot, const SOLE& sole, const VEC3& point)
{
    // The ball is the pivot, so its place depends on the offset alone; StartStep and Step rely on
    // that.
    return sole.ends[BALL] + turnLeft(point - sole.ends[BALL], foot.turn) + foot.offset;
}

/// Stays where it is. On its ball alone it turns with the body.
void ANIM_FEET::Stand(FOOT& foot, const SOLE& sole)
{
    constexpr float FLAT = 0.02f;
    const VEC3 back = foot.seen[HEEL] - foot.seen[BALL];
    const bool isFlat = std::fabs(sole.ends[HEEL].z - sole.ends[BALL].z) < FLAT;
    // Keeps the heading that was last seen: seen at 30 with the animation now at 50, the turn
    // becomes -20.
    if (isFlat)
        foot.turn = getTurn(sole.heading, std::atan2(back.y, back.x) * TO_DEGREES);
    // The end that bears the weight is held. The turn must be settled before the offset, because
    // Place uses it.
    const END lowest = isFlat || sole.ends[BALL].z < sole.ends[HEEL].z ? BALL : HEEL;
    foot.offset += foot.seen[lowest] - Place(foot, sole, sole.ends[lowest]);
    foot.offset.z = 0;
}

/// In the air it comes back to its way.
void ANIM_FEET::Fly(FOOT& foot, float seconds)
{
    constexpr float RATE = 9;
    // Exponential decay, so the result doesn't depend on the frame rate: after 0.1 seconds 41
    // percent is left, in one frame or in five.
    const float rest = std::exp(-RATE * seconds);
    foot.offset *= rest;
    foot.turn *= rest;
}

/// No leg reaches further; in a stride it is stretched already. Who stands draws his foot in by and by.
void ANIM_FEET::Slide(FOOT& foot, float seconds) const
{
    constexpr float FARTHEST = 0.3f, IN_STRIDE = 0.14f, MOST_TURN = 90, DRAWS_IN = 10;
    const float distance = std::hypot(foot.offset.x, foot.offset.y), most = m_walks ? IN_STRIDE : FARTHEST;
    // Walking, the excess goes at once. Standing, a share of it goes each frame: at 0.4 and 0.05
    // seconds half of the excess is taken, which leaves 0.35.
    if (distance > most)
        foot.offset *= 1 - (1 - most / distance) * (m_walks ? 1 : std::min(DRAWS_IN * seconds, 1.0f));
    foot.turn = std::clamp(foot.turn, -MOST_TURN, MOST_TURN);
}

/// When it stands too far from where the body has it, or will have it at the end of its turn.
void ANIM_FEET::StartStep(FOOT& foot, const SOLE& sole, const ANIM& anim)
{
    constexpr float FARTHEST = 0.09f, MOST_TURN = 16, AHEAD = 80;
    const float left = std::clamp(anim.turnLag, -AHEAD, AHEAD);  // what he still turns
    // The part of the foot's turn that the body will still catch up with. With 50 left to turn, a
    // foot at 30 fits wholly, while one at -20 fits with 0 and is 20 off, enough for a step.
    const float fits = std::clamp(foot.turn, std::min(left, 0.0f), std::max(left, 0.0f));
    const VEC3 body = anim.GetPosition(), way = sole.ends[BALL] - body;
    const VEC3 miss = sole.ends[BALL] + foot.offset - (body + turnLeft(way, fits));
    if (std::fabs(foot.turn - fits) < MOST_TURN && std::hypot(miss.x, miss.y) < FARTHEST)
        return;
    foot.step = 0;
    foot.from = sole.ends[BALL] + foot.offset;
    foot.to = body + turnLeft(way, left);
    foot.fromTurn = sole.heading + foot.turn;
    // Adds the short way to the start, so that the blend never swings round the long way: from 170
    // to -170 it runs to 190.
    foot.toTurn = foot.fromTurn + getTurn(foot.fromTurn, sole.heading + left);
}

void ANIM_FEET::Step(FOOT& foot, const SOLE& sole, float seconds)
{
    constexpr float DURATION = 0.32f, HEIGHT = 0.05f;
    foot.step = std::min(foot.step + seconds / DURATION, 1.0f);
    const float share = ease(foot.step);
    // Start and goal are fixed in the world, but the offset counts from the animated ball, which
    // moves, so it is worked out anew each frame.
    foot.offset = foot.from + (foot.to - foot.from) * share - sole.ends[BALL];
    foot.offset.z = HEIGHT * std::sin(foot.step * MATH_PI);
    foot.turn = getTurn(sole.heading, foot.fromTurn + (foot.toTurn - foot.fromTurn) * share);
    if (foot.step >= 1)
        foot.step = -1;
}

void ANIM_FEET::Move(int side, const SOLE& sole, const ANIM& anim, float seconds)
{
    constexpr float LOW = 0.01f, NEARLY_DOWN = 0.6f, NEARLY_THERE = 0.004f;
    FOOT& foot = m_feet[side];
    if (!m_hasSeen) {
        foot = {};
        std::ranges::copy(sole.ends, foot.seen);
    }
    // Its offset is kept, height included, and Fly lets it fade instead of letting the foot jump.
    if (m_walks && foot.step >= 0)
        foot.step = -1, foot.stands = false;  // it goes on as the first step of his walk
    const float floor = anim.GetPosition().z - anim.GetHipHeight();
    const bool isLanding = foot.offset.z > NEARLY_THERE;  // a step that his walk has cut short
    if (foot.step >= 0) {
        Step(foot, sole, seconds);
    } else if (!isLanding && std::min(sole.ends[HEEL].z, sole.ends[BALL].z) - floor < LOW) {
        if (foot.stands)
            Stand(foot, sole);
        // Set only after the test above: in the frame of touching down the foot isn't held yet,
        // and from the next one on Stand has a place on the floor to keep.
        foot.stands = true;
        Slide(foot, seconds);
        const float other = m_feet[1 - side].step;
        // The other foot must be down or past 0.6 of its step, so that both don't lift off
        // together.
        if (!m_walks && (other < 0 || other > NEARLY_DOWN))
            StartStep(foot, sole, anim);
    } else {
        foot.stands = false;
        Fly(foot, seconds);
    }
    // Comes last, since Stand compares with these ends in the next frame.
    for (const END end : {HEEL, BALL})
        foot.seen[end] = Place(foot, sole, sole.ends[end]);
}

// ---- Both -----------------------------------------------------------------------------------------------------------

void ANIM_FEET::FollowStride(const ANIM& anim, float seconds)
{
    constexpr float RATE = 8;
    const VEC3 way = anim.GetRootWay();
    // Without any movement the last direction stays, which avoids dividing by zero.
    if (const float length = std::hypot(way.x, way.y); length > 0)
        m_ahead = {way.x / length, way.y / length, 0};
    // Takes the owner's value and puts 1 back, so he must set it in each frame in which it
    // differs. The smoothing hides sudden changes.
    m_stride += (std::exchange(stride, 1.0f) - m_stride) * std::min(RATE * seconds, 1.0f);
}

void ANIM_FEET::Shorten(MTX& ankle, const VEC3& body) const
{
    const float ahead = dot(MTX_getRow(ankle, 3) - body, m_ahead);
    // Only the part along the walk shrinks: an ankle 0.3 ahead at a stride of 0.5 moves back by
    // 0.15.
    MTX_setPosition(&ankle, MTX_getRow(ankle, 3) - m_ahead * (ahead * (1 - m_stride)));
}

void ANIM_FEET::Update(ANIM& anim, float seconds)
{
    constexpr float RISE = 0.3f, DEEPEST = 0.045f, STARTS = 0.25f, STOPS = 0.8f, SAME = 0.001f, SHORT_RISE = 0.07f;
    anm_Skeleton* const skeleton = anim.GetSkeleton();
    // Written this way round it also turns away NaN; the speed below divides by seconds.
    if (!skeleton || !(seconds > 0))
        return;
    const MTX& place = anim.model.GetRenderModel()->link.local;
    // Who slows down for a stop brings up his other foot at once.
    const float speed = std::hypot(anim.GetRootStep().x, anim.GetRootStep().y) / seconds;
    // The threshold depends on the trend: 0.5 counts as walking while he gets faster and as
    // standing while he slows down. It needs the old m_speed, so that is replaced afterwards.
    m_walks = speed > (speed < m_speed ? STOPS : STARTS);
    m_speed = speed;
    FollowStride(anim, seconds);
    const float sunk = -anim.sway.z;
    float missing = (m_stride - 1) * SHORT_RISE;  // short steps need less bent knees
    VEC3 ankles[2];
    for (int side = 0; side < 2; ++side) {
        MTX ankle;
        MTX_mul(skeleton->GetBoneMatrixPtr(LEGS[side].foot), &place, &ankle);
        ankle.m[3][2] += sunk;
        Shorten(ankle, MTX_getRow(place, 3) + anim.sway);
        const SOLE sole = FindSole(ankle);
        Move(side, sole, anim, seconds);
        ankles[side] = anim.GetOwnWay(Place(m_feet[side], sole, MTX_getRow(ankle, 3)) - MTX_getRow(place, 3));
        // The legs are measured from hips that have sunk already, so that drop is added to get the
        // whole: 0.01 missing after 0.02 makes 0.03.
        if (m_feet[side].stands)
            missing = std::max(missing, getMissing(*skeleton, side, ankles[side]) * anim.scale + sunk);
    }
    m_hasSeen = true;
    // The hips sink at once but rise by at most 0.3 a second: from 0.03, with nothing missing, a
    // frame of 0.02 seconds leaves 0.024.
    anim.sway.z = -std::min(std::max(missing, sunk - RISE * seconds), DEEPEST);
    for (int side = 0; side < 2; ++side) {
        const FOOT& foot = m_feet[side];
        // Nothing to correct: the animated pose stays exactly as it is.
        if (foot.turn == 0 && foot.offset.x == 0 && foot.offset.y == 0 && sunk == 0 && std::fabs(m_stride - 1) < SAME)
            continue;
        bendLeg(*skeleton, side, ankles[side], foot.turn);
        turnFoot(*skeleton->GetBoneMatrixPtr(LEGS[side].foot), foot.turn);
    }
}
