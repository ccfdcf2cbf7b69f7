// Smooth curves through the keys of a clip, feet that stay where they stand, and the checks of what comes out.
#include <algorithm>
#include <cmath>

#include "base/maths/angles.h"
#include "tools/builder/clips.h"
#include "tools/builder/curve.h"

namespace {

// ---- Poses in the world ---------------------------------------------------------------------------------------------

class MOTION
{
public:
    // The curves of all channels must be there before LayFeet reads heels and foot turns from
    // them. They gain 0 in a cycle, because GetWay adds the way later; the curves of the feet hold
    // it already. The clip must outlive this object.
    explicit MOTION(const BUILD_CLIP& clip) : m_clip(clip), m_cycle(clip.loops ? clip.frames : 0)
    {
        for (size_t channel = 0; channel < POSE_CHANNELS; ++channel) {
            std::vector<CURVE_POINT> points;
            for (const BUILD_CLIP::KEY& key : clip.keys)
                points.push_back({key.frame, key.pose.values[channel]});
            m_curves.emplace_back(std::move(points), m_cycle, 0.0f);
        }
        for (size_t side = 0; side < 2; ++side)
            LayFeet(side);
    }

    // Needs at least one key, which CLIP_build makes sure of. The hips get the way added, but the
    // heels don't, as the laid feet are in the world already.
    PERSON_POSE GetPose(float frame) const
    {
        PERSON_POSE pose = m_clip.keys.front().pose;
        for (size_t channel = 0; channel < POSE_CHANNELS; ++channel)
            pose.values[channel] = m_curves[channel].Get(frame);
        pose.SetVector(POSE_HIPS_PLACE, pose.GetVector(POSE_HIPS_PLACE) + GetWay(frame));
        for (size_t side = 0; side < 2; ++side)
            for (size_t axis = 0; axis < 3; ++axis)
                pose.values[GetHeel(side) + axis] = m_feet[side][axis].Get(frame);
        for (size_t side = 0; side < 2; ++side) {
            float* const heel = pose.values.data() + GetHeel(side);
            heel[2] = std::max(heel[2], GetLowestHeel(heel));
        }
        Breathe(pose, frame);
        return pose;
    }

    static size_t GetHeel(size_t side) { return POSE_LEFT + side * POSE_SIDE_CHANNELS + POSE_HEEL; }
    /// Where neither heel nor ball is under the floor.
    static float GetLowestHeel(const float* heel)
    {
        // If the ball comes out 0.06 lower than the heel, the heel must be at 0.06 or higher. With
        // raised toes the result is 0: then the heel is the lower end.
        const MTX sole = PERSON_turnFoot(heel[POSE_FOOT_TURN - POSE_HEEL], 0);
        return std::max(0.0f, -sole.m[1][2] * PERSON_BALL.y);
    }

private:
    // Goes on behind the end, as stands across the end of a loop need: 1.5 metres in 30 frames are
    // 0.5 at frame 10 and 1.8 at frame 36.
    VEC3 GetWay(float frame) const { return m_clip.travel * (frame / m_clip.frames); }
    VEC3 GetHeelKey(size_t side, float frame) const
    {
        const size_t heel = GetHeel(side);
        return VEC3{m_curves[heel].Get(frame), m_curves[heel + 1].Get(frame), m_curves[heel + 2].Get(frame)} +
               GetWay(frame);
    }
    /// From the heel to the ball of a foot that stands. Raised toes leave the heel where it is.
    VEC3 GetBall(size_t side, float frame, float stands) const
    {
        const size_t turn = POSE_LEFT + side * POSE_SIDE_CHANNELS + POSE_FOOT_TURN;
        const float toesDown = std::max(m_curves[turn].Get(frame), 0.0f);
        // The heading is that of the start of the stand, so a curve that still turns the foot
        // doesn't swing the heel round the ball.
        return MTX_getRow(PERSON_turnFoot(toesDown, m_curves[turn + 1].Get(stands)), 1) * PERSON_BALL.y;
    }

    /// While it stands, a foot turns about its heel, or about its ball once the heel is lifted. In between it goes
    /// smoothly from one place to the next.
    void LayFeet(size_t side)
    {
        std::vector<CURVE_POINT> points[3];
        const auto add = [&](float frame, const VEC3& place) {
            const float values[] = {place.x, place.y, place.z};
            for (size_t axis = 0; axis < 3; ++axis)
                points[axis].push_back({frame, values[axis]});
        };
        for (const BUILD_CLIP::STAND& stand : m_clip.stands) {
            if (stand.side != side)
                continue;
            // The ball is found once, where the foot comes down, and put on the floor. The heel of
            // each frame is worked out backwards from it: a flat foot keeps its spot, and with
            // toes down the heel rises.
            VEC3 ball = GetHeelKey(side, stand.from) + GetBall(side, stand.from, stand.from);
            ball.z = 0;
            for (float frame = stand.from; frame <= stand.to; ++frame)
                add(frame, ball - GetBall(side, frame, stand.from));
        }
        for (const BUILD_CLIP::KEY& key : m_clip.keys)
            if (!IsStanding(side, key.frame))
                add(key.frame, GetHeelKey(side, key.frame));
        // Without a pose in between, the foot would slide to its next stand. For stands that end
        // at 40 and begin at 52, one point at frame 46 lies halfway between both places and 5 cm
        // higher.
        for (const BUILD_CLIP::STAND& stand : m_clip.stands)
            if (const float next = GetNextStand(stand); stand.side == side && next > stand.to)
                add((stand.to + next) / 2, (GetHeelKey(side, stand.to) + GetHeelKey(side, next)) * 0.5f + RISE);
        // With 30 frames and 1.5 metres along an axis, a point at frame 32 with the value 2.0
        // becomes frame 2 with 0.5: the same footprint, one round earlier.
        const float rises[] = {m_clip.travel.x, m_clip.travel.y, m_clip.travel.z};
        for (size_t axis = 0; axis < 3; ++axis) {
            // What lies behind the end of a loop belongs to its start.
            for (CURVE_POINT& point : points[axis])
                if (m_cycle > 0 && point.frame >= m_cycle)
                    point = {point.frame - m_cycle, point.value - rises[axis]};
            std::ranges::stable_sort(points[axis], {}, &CURVE_POINT::frame);
            m_feet[side].emplace_back(std::move(points[axis]), m_cycle, rises[axis]);
        }
    }
    /// Where the foot comes down again, if no pose lies in between that lifts it; 0: nowhere.
    float GetNextStand(const BUILD_CLIP::STAND& stand) const
    {
        // Needs the keys in rising order. Only the first key behind the stand counts, and the next
        // stand must begin exactly there: with a key at 46, stands that end at 40 and begin at 52
        // give 0.
        const auto key = std::ranges::upper_bound(m_clip.keys, stand.to, {}, &BUILD_CLIP::KEY::frame);
        if (key == m_clip.keys.end())
            return 0;
        const auto isNext = [&](const auto& other) { return other.side == stand.side && other.from == key->frame; };
        return std::ranges::any_of(m_clip.stands, isNext) ? key->frame : 0;
    }
    bool IsStanding(size_t side, float frame) const
    {
        return std::ranges::any_of(m_clip.stands, [&](const BUILD_CLIP::STAND& stand) {
            const auto covers = [&](float moment) { return moment >= stand.from && moment <= stand.to; };
            // In a loop of 30 frames, a stand from 25 to 35 also covers frame 3, as 33.
            return stand.side == side && (covers(frame) || (m_cycle > 0 && covers(frame + m_cycle)));
        });
    }

    /// The chest rises, and the shoulders with it.
    void Breathe(PERSON_POSE& pose, float frame) const
    {
        if (m_clip.breaths <= 0)
            return;
        // With 2 breaths in 30 frames, frame 6 has the phase 0.4, where the cosine is -1 and the
        // breath is full. At phase 1 it is 0 again, so a whole number of breaths closes a loop.
        const float phase = std::fmod(frame / m_clip.frames * m_clip.breaths, 1.0f);
        constexpr float IN = 0.4f;  // the way out is longer
        const float breath = 0.5f - 0.5f * std::cos(MATH_PI * (phase < IN ? phase / IN : 1 + (phase - IN) / (1 - IN)));
        pose.values[POSE_CHEST] -= 1.2f * breath;
        for (size_t side = 0; side < 2; ++side)
            pose.values[POSE_LEFT + side * POSE_SIDE_CHANNELS + POSE_SHOULDER] += 0.5f * breath;
    }

    static constexpr VEC3 RISE = {0, 0, 0.05f};  ///< Of a foot that steps.
    const BUILD_CLIP& m_clip;
    const float m_cycle;  ///< 0: it doesn't loop.
    std::vector<CURVE> m_curves;
    std::vector<CURVE> m_feet[2];
};

/// Keys in neighbouring frames are a cut, as between the parts of the clips with weapons.
bool isCut(const BUILD_CLIP& clip, size_t frame)
{
    const auto isKey = [&](size_t moment) {
        return std::ranges::find(clip.keys, static_cast<float>(moment), &BUILD_CLIP::KEY::frame) != clip.keys.end();
    };
    return isKey(frame - 1) && isKey(frame);
}

// ---- Hands ----------------------------------------------------------------------------------------------------------

/// A free hand trails its arm.
void trailHand(const BUILD_CLIP& clip, std::vector<CLIP_MOMENT>& moments, size_t side)
{
    constexpr size_t DELAY = 2;
    constexpr float SHARE = 0.7f;
    const int32_t hand = side ? ANIM_BONE_SKEL_RIGHT_HAND : ANIM_BONE_SKEL_LEFT_HAND;
    const int32_t forearm = side ? ANIM_BONE_SKEL_RIGHT_FOREARM : ANIM_BONE_SKEL_LEFT_FOREARM;
    const size_t count = moments.size();
    for (size_t i = 0; i < count; ++i) {
        const float* const own = moments[i].pose.values.data() + POSE_LEFT + side * POSE_SIDE_CHANNELS;
        // A loop has one moment more than frames, and the last has the pose of the first, so a
        // round is count - 1: of 31 moments, the first looks back to 28 and the second to 29.
        size_t earlier = i >= DELAY ? i - DELAY : clip.loops ? (i + count - 1 - DELAY) % count : 0;
        // Looks back no further than a cut: with one at 13, moment 14 takes the forearm of 13 and
        // not of 12.
        for (size_t cut = i; cut > 0 && cut + DELAY > i; --cut)
            if (isCut(clip, cut))
                earlier = std::max(earlier, cut);
        QUAT now, before;
        QUAT_fromMatrix(&now, &moments[i].stance.turns[hand]);
        QUAT_fromMatrix(&before, &moments[earlier].stance.turns[forearm]);
        // The weight is 0.7 if the hand neither points nor holds, 0.35 if one of these is 0.5, and
        // 0 once they add up to 1.
        QUAT_slerp(&before, &now, &now, SHARE * std::max(1 - own[POSE_HAND_POINTS] - own[POSE_HOLDS], 0.0f));
        QUAT_normalise(&now);
        QUAT_toMatrix(&now, &moments[i].stance.turns[hand]);
    }
}

// ---- Checks ---------------------------------------------------------------------------------------------------------

/// How far a turn goes, in degrees.
float getAngle(const QUAT& a, const QUAT& b)
{
    // A quaternion and its negative are the same turn, so the sign is dropped and the result lies
    // between 0 and 180. The limit of 1 keeps rounding from making acos return NaN.
    const float cosine = std::fabs(a.x * b.x + a.y * b.y + a.z * b.z + a.w * b.w);
    return 2 * std::acos(std::min(cosine, 1.0f)) * TO_DEGREES;
}

bool fail(const BUILD_CLIP& clip, size_t frame, const char* part, const char* does, float number, const char* unit)
{
    return BUILD_fail("The clip \"%s\", frame %zu: %s %s %.0f %s.", clip.name.c_str(), frame, part, does, number, unit);
}

bool checkReach(const BUILD_CLIP& clip, size_t frame, const POSE_MISS& miss)
{
    constexpr float TOLERANCE = 0.01f;
    return miss.distance <= TOLERANCE || fail(clip, frame, miss.part, "misses its place by", miss.distance * 100, "cm");
}

// Looks at the keys as they were read, because GetPose lifts the heels and the moments would hide
// a sunken foot. Up to 1 cm is let through.
bool checkSoles(const BUILD_CLIP& clip)
{
    constexpr float TOLERANCE = 0.01f;
    for (const BUILD_CLIP::KEY& key : clip.keys) {
        for (size_t side = 0; side < 2; ++side) {
            const float* const heel = key.pose.values.data() + MOTION::GetHeel(side);
            const float depth = MOTION::GetLowestHeel(heel) - heel[2];
            if (depth > TOLERANCE)
                return fail(clip, static_cast<size_t>(key.frame), side ? "The right sole" : "The left sole",
                            "lies under the floor by", depth * 100, "cm");
        }
    }
    return true;
}

/// How far joints bend from where the arms are level and all else is straight. Elbows and knees cannot go further.
bool checkJoints(const BUILD_CLIP& clip, const BUILD_ANIMATION& animation)
{
    constexpr struct {
        int32_t bone;
        float most;
    } JOINTS[] = {
        {ANIM_BONE_SKEL_SPINE, 55},       {ANIM_BONE_SKEL_UPPER_SPINE, 55},  {ANIM_BONE_SKEL_NECK, 45},
        {ANIM_BONE_SKEL_HEAD, 55},        {ANIM_BONE_SKEL_LEFT_FOOT, 95},    {ANIM_BONE_SKEL_RIGHT_FOOT, 95},
        {ANIM_BONE_SKEL_LEFT_THIGH, 155}, {ANIM_BONE_SKEL_RIGHT_THIGH, 155},
    };
    for (const ANIMATION_BONE& bone : animation.bones) {
        const auto joint = std::ranges::find(JOINTS, bone.bone, [](const auto& row) { return row.bone; });
        for (size_t i = 0; i < bone.turns.size() && joint != std::end(JOINTS); ++i) {
            const float angle = getAngle(bone.turns[i].rotation, {0, 0, 0, 1});
            if (angle > joint->most)
                return fail(clip, i, PERSON_getName(bone.bone), "is bent by", angle, "degrees, which no joint bears");
        }
    }
    return true;
}

// At 30 frames a second, 42 degrees a frame are 1260 a second. Blows and cuts may be faster.
bool checkTurns(const BUILD_CLIP& clip, const BUILD_ANIMATION& animation)
{
    constexpr float LARGEST = 42;
    for (const ANIMATION_BONE& bone : animation.bones) {
        for (size_t i = 1; i < bone.turns.size() && !clip.isBlow; ++i) {
            const float angle = getAngle(bone.turns[i - 1].rotation, bone.turns[i].rotation);
            if (angle > LARGEST && !isCut(clip, i))
                return fail(clip, i, PERSON_getName(bone.bone), "turns at once by", angle, "degrees");
        }
    }
    return true;
}

}  // namespace

std::vector<CLIP_MOMENT> CLIP_getMoments(const PERSON_BONES& bones, const BUILD_CLIP& clip)
{
    const MOTION motion(clip);
    std::vector<CLIP_MOMENT> moments;
    // 30 frames give the moments 0 to 29, but 0 to 30 in a loop. trailHand counts on this
    // additional one.
    const float last = clip.frames - (clip.loops ? 0 : 1);
    for (float frame = 0; frame <= last; ++frame) {
        CLIP_MOMENT& moment = moments.emplace_back(CLIP_MOMENT{motion.GetPose(frame), {}, {}});
        moment.miss = PERSON_solve(bones, moment.pose, moment.stance);
    }
    for (size_t side = 0; side < 2; ++side)
        trailHand(clip, moments, side);
    return moments;
}

/// A foot is heard when it comes down.
static void addSteps(const BUILD_CLIP& clip, std::vector<ANIMATION_EVENT>& events)
{
    // A foot that stands through a whole loop, or from the start of a clip that doesn't loop,
    // doesn't come down and makes no step.
    for (const BUILD_CLIP::STAND& stand : clip.stands)
        if (clip.loops ? stand.to - stand.from < clip.frames : stand.from > 0)
            events.push_back({std::fmod(stand.from, clip.frames), stand.side ? 2u : 1u});
}

// The animation is filled while the moments are checked, so after false it may hold part of a clip
// and must not be used.
bool CLIP_build(const PERSON_BONES& bones, const BUILD_CLIP& clip, BUILD_ANIMATION& animation)
{
    if (clip.keys.empty())
        return BUILD_fail("The clip \"%s\" has no pose.", clip.name.c_str());
    const std::vector<CLIP_MOMENT> moments = CLIP_getMoments(bones, clip);
    animation = {.length = clip.frames, .events = clip.events, .reference = clip.travel};
    for (const int32_t bone : PERSON_ORDER) {
        // The parent is an index into animation.bones, which has the order of PERSON_ORDER. If the
        // search ends without a find, the bone gets -1.
        const auto parent = std::ranges::find(PERSON_ORDER, PERSON_getParent(bone)) - PERSON_ORDER;
        animation.bones.push_back(
            {.bone = bone, .parent = parent == PERSON_BONE_COUNT ? -1 : static_cast<int32_t>(parent)});
    }
    for (size_t frame = 0; frame < moments.size(); ++frame) {
        const CLIP_MOMENT& moment = moments[frame];
        if (!checkReach(clip, frame, moment.miss))
            return false;
        const auto time = static_cast<float>(frame);
        // The places of the hips go to the first bone, so PERSON_ORDER has to begin with the hips.
        // A loop of 30 frames gets 31 moves but 30 turns: at its end the hips have travelled on,
        // while the pose is that of the start.
        animation.bones.front().moves.push_back({time, moment.stance.joints[ANIM_BONE_SKEL_HIPS]});
        for (ANIMATION_BONE& bone : animation.bones)
            if (time < clip.frames)
                bone.turns.push_back({time, PERSON_getTurn(moment.stance, bone.bone)});
    }
    addSteps(clip, animation.events);
    std::ranges::stable_sort(animation.events, {}, &ANIMATION_EVENT::frame);
    return checkSoles(clip) && checkJoints(clip, animation) && checkTurns(clip, animation);
}
