/*
 * Turns the lines of a key pose into channels, plain floats, and works out from these where the
 * bones lie and how they are turned. Read and Add fill the channels; Finish then brings wrists
 * that were given from the floor into the chest's frame and faces the whole pose, so it has to run
 * before a pose is mirrored or solved. PERSON_solve hands the pose to SOLVER, which fills the
 * stance from the trunk outwards, each step building on joints and turns that earlier ones left
 * there. Vectors are rows: in a product of turns the left one acts first.
 */
#include "tools/builder/pose.h"

#include <algorithm>
#include <cmath>
#include <utility>

#include "base/maths/angles.h"

namespace {

constexpr float HAND_TOLERANCE = 0.03f;  ///< Nobody sees it, as with a foot on the floor.

// ---- Rotations ------------------------------------------------------------------------------------------------------

/// Leans forward, to the left, and is turned to the left.
MTX makeTurn(const VEC3& degrees)
{
    MTX turn;
    MTX_fromEuler(&turn, degrees.x * TO_RADIANS, degrees.y * TO_RADIANS, degrees.z * TO_RADIANS);
    return turn;
}

// The rows are where the bone's own x, y and z axes end up.
MTX makeTurn(const VEC3& x, const VEC3& y, const VEC3& z)
{
    return {{{x.x, x.y, x.z, 0}, {y.x, y.y, y.z, 0}, {z.x, z.y, z.z, 0}, {0, 0, 0, 1}}};
}

MTX operator*(const MTX& a, const MTX& b)
{
    MTX result;
    MTX_mul(&a, &b, &result);
    return result;
}

VEC3 operator*(const VEC3& v, const MTX& turn)
{
    return MTX_getRow(turn, 0) * v.x + MTX_getRow(turn, 1) * v.y + MTX_getRow(turn, 2) * v.z;
}

// The transpose undoes a matrix only while its rows have length 1 and stand square to one another,
// so this is for pure turns.
MTX invert(const MTX& turn)
{
    MTX inverse;
    MTX_transpose3x3(&turn, &inverse);
    return inverse;
}

// Goes through quaternions, so that what lies between two turns is a turn again. A share of 0
// gives `from`, 1 gives `to`.
MTX mix(const MTX& from, const MTX& to, float share)
{
    QUAT a, b;
    QUAT_fromMatrix(&a, &from);
    QUAT_fromMatrix(&b, &to);
    QUAT_slerp(&b, &a, &a, share);
    QUAT_normalise(&a);
    MTX mixed;
    QUAT_toMatrix(&a, &mixed);
    return mixed;
}

VEC3 normalise(const VEC3& v)
{
    VEC3 unit;
    VEC3_normalise(&v, &unit);
    return unit;
}

/// The part of a vector that stands square to a direction.
VEC3 getSquare(const VEC3& v, const VEC3& direction)
{
    // What runs along the direction is taken off and the rest brought to length 1. A vector
    // parallel to the direction would leave nothing to do that with.
    return normalise(v - direction * dot(v, direction));
}

// ---- What a line says -----------------------------------------------------------------------------------------------

/// For a side, "left_" or "right_" stands before the word. `mirrored` are the values that change their sign when left
/// and right are exchanged.
struct LINE {
    const char* word;
    // `channel` counts from the start of the trunk or of a side's block. Up to `count` numbers are
    // read; fewer than `needed` make the line a bad one.
    size_t channel, count, needed;
    // Bit 0 is the first value. For the hips, 0b110001 marks the place across, the lean to the
    // left and the turn to the left.
    uint32_t mirrored;
};
constexpr LINE TRUNK_LINES[] = {
    {"hips", POSE_HIPS_PLACE, 6, 3, 0b110001},
    {"chest", POSE_CHEST, 3, 1, 0b110},
    {"head", POSE_HEAD, 3, 1, 0b110},
};
// Knees count outwards on their own side, and makeHandTurn gives the third value of "points" its
// sign, so neither changes when the sides are exchanged.
constexpr LINE SIDE_LINES[] = {
    {"foot", POSE_HEEL, 5, 3, 0b10001}, {"knee", POSE_KNEE, 1, 1, 0},         {"hand", POSE_WRIST, 3, 3, 0b1},
    {"elbow", POSE_ELBOW, 1, 1, 0},     {"shoulder", POSE_SHOULDER, 2, 1, 0}, {"points", POSE_HAND, 3, 2, 0b10},
    {"holds", POSE_HOLD, 2, 2, 0},
};
constexpr const char* SIDES[] = {"left_", "right_"};

size_t getSide(size_t side)
{
    // The trunk takes 13 channels and a side 19, so the left block begins at 13 and the right one
    // at 32.
    return POSE_LEFT + side * POSE_SIDE_CHANNELS;
}

}  // namespace

PERSON_POSE::PERSON_POSE(const PERSON_BONES& bones)
{
    constexpr float BENT_KNEES = 0.004f;
    SetVector(POSE_HIPS_PLACE, bones.joints[ANIM_BONE_SKEL_HIPS] - VEC3{0, 0, BENT_KNEES});
    constexpr int32_t LIMBS[][4] = {
        {ANIM_BONE_SKEL_LEFT_FOOT, ANIM_BONE_SKEL_LEFT_ARM, ANIM_BONE_SKEL_LEFT_FOREARM, ANIM_BONE_SKEL_LEFT_HAND},
        {ANIM_BONE_SKEL_RIGHT_FOOT, ANIM_BONE_SKEL_RIGHT_ARM, ANIM_BONE_SKEL_RIGHT_FOREARM, ANIM_BONE_SKEL_RIGHT_HAND},
    };
    for (size_t side = 0; side < 2; ++side) {
        const auto& [foot, arm, forearm, hand] = LIMBS[side];
        const float outwards = side ? -1 : 1, reach = bones.GetLength(arm, forearm) + bones.GetLength(forearm, hand);
        // GetAnkle goes 5 cm ahead from the heel, so this puts the ankles at y = 0.
        SetVector(getSide(side) + POSE_HEEL, {bones.joints[foot].x, 0.05f, 0});
        // Wrists are kept against the chest. It isn't turned yet, so taking off the place of its
        // joint is enough, and m_isWristRead stays false.
        SetVector(getSide(side) + POSE_WRIST, bones.joints[arm] + VEC3{outwards * 0.07f, -0.05f, -0.97f * reach} -
                                                  bones.joints[ANIM_BONE_SKEL_UPPER_SPINE]);
    }
}

void PERSON_POSE::SetVector(size_t channel, const VEC3& vector)
{
    values[channel] = vector.x;
    values[channel + 1] = vector.y;
    values[channel + 2] = vector.z;
}

bool PERSON_POSE::Read(const std::string& keyword, std::istringstream& line)
{
    // Numbers go straight into the channels, and those left out keep what they had: "chest 2"
    // changes the lean forward alone. A line that is refused may already have changed some.
    const auto read = [&](const LINE& known, size_t first) {
        size_t count = 0;
        for (float value; count < known.count && line >> value; ++count)
            values[first + known.channel + count] = value;
        // A line that ends early leaves the stream in a failed state, which must be cleared before
        // white space can be skipped. Whatever then remains, such as a number too many, refuses
        // the line.
        return count >= known.needed && (line.clear(), line >> std::ws).eof();
    };
    // Only noted here, because the other lines of the pose are written as if it faced -y, whether
    // they come before or after. Finish does the turning.
    if (keyword == "faces")
        return static_cast<bool>(line >> m_faces);
    for (const LINE& known : TRUNK_LINES)
        if (keyword == known.word)
            return read(known, 0);
    for (size_t side = 0; side < 2; ++side) {
        const size_t first = getSide(side);
        if (keyword == std::string(SIDES[side]) + "limp") {
            // Only the weights go to 0; the angles and distances stay in their channels without
            // effect.
            values[first + POSE_HAND_POINTS] = values[first + POSE_HOLDS] = 0;
            return true;
        }
        for (const LINE& known : SIDE_LINES) {
            if (keyword != std::string(SIDES[side]) + known.word)
                continue;
            // Never reset here, so that later lines for the same side don't lose the note for
            // Finish.
            m_isWristRead[side] |= known.channel == POSE_WRIST;
            if (known.channel == POSE_HAND)
                values[first + POSE_HAND_POINTS] = 1;
            if (known.channel == POSE_HOLD)
                values[first + POSE_HOLDS] = 1;
            return read(known, first);
        }
    }
    return false;
}

bool PERSON_POSE::Add(const std::string& keyword, std::istringstream& line)
{
    // A copy with all channels at 0 reads the line, so numbers left out add nothing, and a bad
    // line leaves this pose as it was. The copy's note about a wrist is dropped with it: the
    // offset counts in the frame in which the wrist is stored at the time.
    PERSON_POSE added = *this;
    added.values = {};
    if (!added.Read(keyword, line))
        return false;
    for (size_t channel = 0; channel < POSE_CHANNELS; ++channel)
        values[channel] += added.values[channel];
    return true;
}

PERSON_POSE PERSON_POSE::GetMirrored() const
{
    // Exchanges the two blocks, then changes signs: a left foot at 0.09 -0.34 becomes a right one
    // at -0.09 -0.34. Only channels are mirrored, so the pose must be finished; noted wrists and a
    // pending "faces" would be copied as they are.
    PERSON_POSE mirrored = *this;
    std::swap_ranges(mirrored.values.begin() + POSE_LEFT, mirrored.values.begin() + getSide(1),
                     mirrored.values.begin() + getSide(1));
    const auto change = [&](const LINE& line, size_t first) {
        for (size_t i = 0; i < line.count; ++i)
            if (line.mirrored >> i & 1)
                mirrored.values[first + line.channel + i] *= -1;
    };
    for (const LINE& line : TRUNK_LINES)
        change(line, 0);
    // No line of the tables covers this channel.
    mirrored.values[POSE_FACES] *= -1;
    for (size_t side = 0; side < 2; ++side)
        for (const LINE& line : SIDE_LINES)
            change(line, getSide(side));
    return mirrored;
}

// Copies from the wrist to the end of a side's block; heel, foot and knee come before that and
// stay. As wrists are stored against the chest, the arms move along with the chest of this pose.
void PERSON_POSE::TakeArms(const PERSON_POSE& other, bool left, bool right)
{
    for (size_t side = 0; side < 2; ++side) {
        const auto from = other.values.begin() + getSide(side);
        if (side ? right : left)
            std::copy(from + POSE_WRIST, from + POSE_SIDE_CHANNELS, values.begin() + getSide(side) + POSE_WRIST);
    }
}

// ---- The bones ------------------------------------------------------------------------------------------------------

namespace {

// Keeps references only, so bones, pose and stance must outlive it. A bone can be placed only when
// the joint and the turn of its parent are known, which sets the order of all calls.
class SOLVER
{
public:
    SOLVER(const PERSON_BONES& bones, const PERSON_POSE& pose, PERSON_STANCE& stance)
        : m_bones(bones), m_pose(pose), m_stance(stance)
    {
        MTX_identity(&stance.turns[ANIM_BONE_SKEL_ROOT]);
        stance.joints[ANIM_BONE_SKEL_ROOT] = {};
    }

    void BendTrunk()
    {
        const MTX hips = makeTurn(m_pose.GetVector(POSE_HIPS_TURN));
        // Half the bend goes to each spine bone. With a chest turned by 10 degrees, the lower one
        // is turned by 5 against the hips and the upper one by the whole 10.
        const MTX half = mix(makeTurn({}), makeTurn(m_pose.GetVector(POSE_CHEST)), 0.5f);
        m_stance.joints[ANIM_BONE_SKEL_HIPS] = m_pose.GetVector(POSE_HIPS_PLACE);
        m_stance.turns[ANIM_BONE_SKEL_HIPS] = hips;
        Set(ANIM_BONE_SKEL_SPINE, half * hips);
        Set(ANIM_BONE_SKEL_UPPER_SPINE, half * half * hips);
        // Built on the way the person faces and not on the chest, so the look stays put when the
        // trunk bends. The neck goes 40% of the way from chest to head.
        const MTX head = makeTurn(m_pose.GetVector(POSE_HEAD)) * GetFacing();
        Set(ANIM_BONE_SKEL_NECK, mix(GetChest(), head, 0.4f));
        Set(ANIM_BONE_SKEL_HEAD, head);
    }

    /// Knees that are a little bent look tired: who stands nearly straight stands up. But who leans on a table
    /// would take his hands off it.
    void StandUp()
    {
        constexpr float SHARE = 0.9f, RANGE = 0.035f;
        float missing = 1, upright = 0;
        for (const size_t side : {0, 1}) {
            const LEG& leg = LEGS[side];
            // Placed for measuring only. MoveLeg places the thigh again, after the hips have
            // risen.
            Place(leg.thigh);
            const VEC3 way = m_stance.joints[leg.thigh] - GetAnkle(side);
            const float length = VEC3_length(&way), whole = GetWholeLength(leg.thigh, leg.shin, leg.foot);
            // The leg with the least slack decides. As the trunk rises by at most 90% of that,
            // neither leg is pulled beyond its length.
            if (whole - length < missing) {
                missing = std::max(whole - length, 0.0f);
                upright = std::max(way.z / length * GetSole(side).m[2][2], 0.0f);
            }
        }
        const float near = missing / RANGE, chest = std::max(GetChest().m[2][2], 0.0f);
        // Fades out smoothly, so that no knee snaps straight in the middle of a movement. Upright,
        // a slack of 1 cm gives a rise of about 8 mm, but one of 7 cm only about 1 mm. The eighth
        // power does the same for leaning: a chest 30 degrees off leaves 0.87 to the 8th, about a
        // third.
        const VEC3 rise = {0, 0, missing * SHARE * std::exp(-near * near) * std::pow(upright * chest, 8.0f)};
        for (const int32_t bone : {ANIM_BONE_SKEL_HIPS, ANIM_BONE_SKEL_SPINE, ANIM_BONE_SKEL_UPPER_SPINE,
                                   ANIM_BONE_SKEL_NECK, ANIM_BONE_SKEL_HEAD})
            m_stance.joints[bone] += rise;
    }

    void MoveArm(size_t side)
    {
        const ARM arm = side ? ARM{ANIM_BONE_SKEL_RIGHT_SHOULDER, ANIM_BONE_SKEL_RIGHT_ARM,
                                   ANIM_BONE_SKEL_RIGHT_FOREARM, ANIM_BONE_SKEL_RIGHT_HAND, -1}
                             : ARM{ANIM_BONE_SKEL_LEFT_SHOULDER, ANIM_BONE_SKEL_LEFT_ARM, ANIM_BONE_SKEL_LEFT_FOREARM,
                                   ANIM_BONE_SKEL_LEFT_HAND, 1};
        const size_t first = getSide(side);
        const float points = m_pose.values[first + POSE_HAND_POINTS], holds = m_pose.values[first + POSE_HOLDS];
        // The reverse of what Finish does. The joint has already been lifted by StandUp, so hands
        // rise with the chest.
        VEC3 wrist = m_pose.GetVector(first + POSE_WRIST) * GetChest() + m_stance.joints[ANIM_BONE_SKEL_UPPER_SPINE];
        MTX turn = makeHandTurn(m_pose.GetVector(first + POSE_HAND), arm.side) * GetFacing();
        // Between key poses the weight may lie between 0 and 1; the hand is then on its way to the
        // grip.
        if (holds > 0) {
            const GRIP grip = FindGrip(first, arm.side);
            wrist += (grip.wrist - wrist) * holds;
            turn = mix(turn, grip.turn, holds);
        }
        // The order matters: the collar bone moves the joint from which the arm reaches, and the
        // hand is turned against the forearm that the reach has laid down.
        LiftShoulder(arm, first, wrist);
        ReachWith(arm, wrist, m_pose.values[first + POSE_ELBOW]);
        TurnHand(arm, turn, std::max(points, holds));
    }

    void MoveLeg(size_t side)
    {
        const auto& [thigh, shin, foot] = LEGS[side];
        const size_t first = getSide(side);
        const MTX& hips = m_stance.turns[ANIM_BONE_SKEL_HIPS];
        const VEC3 ankle = GetAnkle(side);
        // Knees bend about an axis across the hips, which turns half way with the foot.
        const float left = m_pose.values[first + POSE_FOOT_TURN + 1] - m_pose.values[POSE_HIPS_TURN + 2];
        const float outwards = m_pose.values[first + POSE_KNEE] * (side ? -1.0f : 1.0f);
        // With hips turned by -6 and a foot by -18, `left` is -12; half of it on top of the hips
        // gives -12 for the knee, midway between the two.
        const VEC3 across = MTX_getRow(makeTurn({0, 0, left / 2 + outwards}) * hips, 0);

        Place(thigh);
        // For a leg that goes straight down and an axis along +x, this product points to -y, so
        // the knee bends ahead.
        const JOINT joint = Bend(thigh, shin, foot, ankle, cross(ankle - m_stance.joints[thigh], across));
        const auto turn = [&](int32_t bone, int32_t child, const VEC3& from, const VEC3& to) {
            const VEC3 rest = normalise(m_bones.joints[bone] - m_bones.joints[child]), side = {1, 0, 0};
            const VEC3 z = normalise(from - to), x = getSquare(across, z);
            // Undoes the bone's direction at rest, then turns it into the new one. Legs need this
            // because their bones needn't run along an axis at rest.
            return invert(makeTurn(side, cross(rest, side), rest)) * makeTurn(x, cross(z, x), z);
        };
        m_stance.turns[thigh] = turn(thigh, shin, m_stance.joints[thigh], joint.middle);
        // Set places the shin by the turn of the thigh, so that has to be written first.
        Set(shin, turn(shin, foot, joint.middle, joint.end));
        Set(foot, GetSole(side));
        Report(side ? "The right foot" : "The left foot", joint.missed);
    }

    POSE_MISS GetMiss() const { return m_miss; }

private:
    struct ARM {
        int32_t shoulder, upper, lower, hand;
        float side;
    };
    struct LEG {
        int32_t thigh, shin, foot;
    };
    static constexpr LEG LEGS[] = {
        {ANIM_BONE_SKEL_LEFT_THIGH, ANIM_BONE_SKEL_LEFT_SHIN, ANIM_BONE_SKEL_LEFT_FOOT},
        {ANIM_BONE_SKEL_RIGHT_THIGH, ANIM_BONE_SKEL_RIGHT_SHIN, ANIM_BONE_SKEL_RIGHT_FOOT},
    };
    struct JOINT {
        VEC3 middle, end;
        float missed;
    };
    struct GRIP {
        VEC3 wrist;
        MTX turn;
    };

    MTX GetFacing() const { return makeTurn({0, 0, m_pose.values[POSE_FACES]}); }
    const MTX& GetChest() const { return m_stance.turns[ANIM_BONE_SKEL_UPPER_SPINE]; }

    MTX GetSole(size_t side) const
    {
        const float* const turn = m_pose.values.data() + getSide(side) + POSE_FOOT_TURN;
        return PERSON_turnFoot(turn[0], turn[1]);
    }
    VEC3 GetAnkle(size_t side) const
    {
        // The foot turns about its heel on the floor: the ankle, 5 cm ahead and at its height at
        // rest, swings with the sole.
        return m_pose.GetVector(getSide(side) + POSE_HEEL) +
               VEC3{0, -0.05f, m_bones.joints[LEGS[side].foot].z} * GetSole(side);
    }
    /// Of a limb that is stretched.
    float GetWholeLength(int32_t upper, int32_t lower, int32_t last) const
    {
        // Slightly short of straight, so that a stretched limb still has a side to which it bends.
        // Two bones of 0.45 m reach 0.89955 m, with the joint 1.4 cm off the line.
        return (m_bones.GetLength(upper, lower) + m_bones.GetLength(lower, last)) * 0.9995f;
    }

    /// Where its parent carries it.
    void Place(int32_t bone)
    {
        const int32_t parent = PERSON_getParent(bone);
        m_stance.joints[bone] =
            m_stance.joints[parent] + (m_bones.joints[bone] - m_bones.joints[parent]) * m_stance.turns[parent];
    }
    void Set(int32_t bone, const MTX& turn)
    {
        Place(bone);
        m_stance.turns[bone] = turn;
    }
    void Report(const char* part, float distance)
    {
        // Only the greatest miss is kept. Distances of 0 or less never count.
        if (distance > m_miss.distance)
            m_miss = {part, distance};
    }

    /// Of two bones with a joint between them that bends towards `pole`, at most until they close to 25 degrees.
    JOINT Bend(int32_t upper, int32_t lower, int32_t last, const VEC3& target, const VEC3& pole) const
    {
        const VEC3 start = m_stance.joints[upper], way = target - start, direction = normalise(way);
        const float a = m_bones.GetLength(upper, lower), b = m_bones.GetLength(lower, last);
        constexpr float CLOSED = 0.906f;  // its cosine
        // By the law of cosines. Two bones of 0.3 m come no nearer than 0.13 m.
        const float wanted = VEC3_length(&way), nearest = std::sqrt(a * a + b * b - 2 * a * b * CLOSED),
                    reached = std::clamp(wanted, nearest, GetWholeLength(upper, lower, last));
        // How far along the way the joint lies; its distance from that line follows from
        // Pythagoras.
        const float along = (reached * reached + a * a - b * b) / (2 * reached);
        const VEC3 middle =
            start + direction * along + getSquare(pole, direction) * std::sqrt(std::max(a * a - along * along, 0.0f));
        // Out of reach, the end stays on the line to the target. The allowance equals what
        // GetWholeLength takes off, so a target at exactly full stretch isn't a miss.
        return {middle, start + direction * reached, std::max(std::fabs(wanted - reached) - 0.0005f * (a + b), 0.0f)};
    }

    /// The collar bone follows a raised arm a little.
    void LiftShoulder(const ARM& arm, size_t first, const VEC3& wrist)
    {
        constexpr float COLLAR_BONE = 15;  // centimetres
        Set(arm.shoulder, GetChest());
        // First without any lift, since the arm's direction has to be measured from somewhere; the
        // last line places the joint again.
        Place(arm.upper);
        const VEC3 way = normalise(wrist - m_stance.joints[arm.upper]) * invert(GetChest());
        const float elevation = std::asin(std::clamp(way.z, -1.0f, 1.0f)) / TO_RADIANS;
        // Degrees. A hanging arm, at -90, lifts nothing, a level one 9, and one straight up is
        // held at 22. Centimetres become an angle over the collar bone's length: 3 cm are 0.2
        // radians, about 11.5 degrees.
        const float up = std::clamp((elevation + 45) * 0.2f, 0.0f, 22.0f) +
                         m_pose.values[first + POSE_SHOULDER] / COLLAR_BONE / TO_RADIANS;
        // Ahead is -y: an arm straight ahead adds 12 degrees, one that reaches back none.
        const float forward =
            std::max(-way.y, 0.0f) * 12 + m_pose.values[first + POSE_SHOULDER + 1] / COLLAR_BONE / TO_RADIANS;
        m_stance.turns[arm.shoulder] = makeTurn({0, -up * arm.side, -forward * arm.side}) * GetChest();
        Place(arm.upper);
    }

    void ReachWith(const ARM& arm, const VEC3& wrist, float elbow)
    {
        // Elbows hang down, a little away from the body, and backwards; those of hands over the shoulder, forwards.
        constexpr float HIGH = 0.6f;
        const VEC3 start = m_stance.joints[arm.upper], way = normalise(wrist - start);
        const float high = std::clamp(dot(way, MTX_getRow(GetChest(), 2)) / HIGH, 0.0f, 1.0f);
        // In the chest's frame, +y is backwards. Its share goes from 0.6 for low hands to -0.4
        // once the way to the wrist points up by 0.6 or more.
        const VEC3 rest = getSquare(VEC3{0.15f * arm.side, 0.6f - high, -0.7f} * GetChest(), way),
                   out = cross(way, rest) * -arm.side;
        const float angle = elbow * TO_RADIANS;
        const VEC3 pole = rest * std::cos(angle) + out * std::sin(angle);
        const JOINT joint = Bend(arm.upper, arm.lower, arm.hand, wrist, pole);
        const auto turn = [&](const VEC3& from, const VEC3& to) {
            // At rest the left arm runs along +x and the right one along -x; `side` makes x the
            // same axis for both. The elbow's side is y.
            const VEC3 x = normalise(to - from) * arm.side, y = getSquare(pole, x);
            return makeTurn(x, y, cross(x, y));
        };
        m_stance.turns[arm.upper] = turn(start, joint.middle);
        Set(arm.lower, turn(joint.middle, joint.end));
        // The hand starts out in line with the forearm, which is what it keeps if it neither
        // points nor holds.
        Set(arm.hand, m_stance.turns[arm.lower]);
        Report(arm.side > 0 ? "The left hand" : "The right hand", joint.missed - HAND_TOLERANCE);
    }

    /// The forearm takes half of what the hand turns about it.
    void TurnHand(const ARM& arm, const MTX& wanted, float share)
    {
        MTX& forearm = m_stance.turns[arm.lower];
        MTX& hand = m_stance.turns[arm.hand];
        hand = mix(hand, wanted, share);
        const MTX local = hand * invert(forearm);
        // The part of the hand's turn that goes about x, the forearm's length. Applied in the
        // forearm's own frame, half of it leaves the wrist where it is.
        const float twist = std::atan2(local.m[1][2] - local.m[2][1], local.m[1][1] + local.m[2][2]);
        forearm = makeTurn({twist * 0.5f / TO_RADIANS, 0, 0}) * forearm;
    }

    /// From rest, where the palm looks down, to a hand that points ahead with its thumb up; then as the pose says.
    static MTX makeHandTurn(const VEC3& degrees, float side)
    {
        const MTX ahead = makeTurn(VEC3{0, -side, 0}, {0, 0, -1}, {side, 0, 0});
        // The turn about the hand's way comes first, while that still runs along y. With 90, the
        // palm looks down on either side.
        return ahead * makeTurn({0, -side * degrees.z, 0}) * makeTurn({degrees.x, 0, degrees.y});
    }

    /// The hand lies under what the other one holds.
    GRIP FindGrip(size_t first, float side) const
    {
        constexpr float PALM = 0.08f, THICKNESS = 0.03f;
        const int32_t other = side > 0 ? ANIM_BONE_SKEL_RIGHT_HAND : ANIM_BONE_SKEL_LEFT_HAND;
        const MTX& turn = m_stance.turns[other];
        const VEC3 ahead = VEC3{side > 0 ? -1.0f : 1.0f, 0, 0} * turn, up = VEC3{0, -1, 0} * turn;
        // Measured from the other wrist. "left_holds 0.3 0.02" puts the palm 0.38 m ahead of the
        // right wrist and 0.05 m below it.
        const VEC3 place = m_stance.joints[other] + ahead * (PALM + m_pose.values[first + POSE_HOLD]) -
                           up * (m_pose.values[first + POSE_HOLD + 1] + THICKNESS);
        // The fingers point about 42 degrees inwards, across what is held.
        const VEC3 inwards = cross(ahead, up) * side, fingers = normalise(ahead + inwards * 0.9f);
        const VEC3 x = fingers * side, z = -up;
        // The palm belongs at `place`, so the wrist lies 8 cm back along the fingers. With z down,
        // the palm looks up.
        return {place - fingers * PALM, makeTurn(x, cross(z, x), z)};
    }

    const PERSON_BONES& m_bones;
    const PERSON_POSE& m_pose;
    PERSON_STANCE& m_stance;
    POSE_MISS m_miss;
};

}  // namespace

MTX PERSON_turnFoot(float toesDown, float left)
{
    return makeTurn({toesDown, 0, left});
}

POSE_MISS PERSON_solve(const PERSON_BONES& bones, const PERSON_POSE& pose, PERSON_STANCE& stance)
{
    SOLVER solver(bones, pose, stance);
    solver.BendTrunk();
    // Before the limbs, because arms start from the lifted chest and legs from the lifted hips.
    solver.StandUp();
    // Who holds on to the other hand comes second.
    const size_t second = pose.values[getSide(1) + POSE_HOLDS] > 0 ? 1 : 0;
    for (const size_t side : {1 - second, second})
        solver.MoveArm(side);
    for (const size_t side : {0, 1})
        solver.MoveLeg(side);
    return solver.GetMiss();
}

void PERSON_POSE::Finish(const PERSON_BONES& bones)
{
    PERSON_STANCE stance;
    // The trunk alone is enough, since wrists are stored against the chest. Those that no line
    // gave, taken over from another pose, are in that frame already and follow the new chest.
    SOLVER(bones, *this, stance).BendTrunk();
    const MTX inverse = invert(stance.turns[ANIM_BONE_SKEL_UPPER_SPINE]);
    for (size_t side = 0; side < 2; ++side) {
        const size_t wrist = getSide(side) + POSE_WRIST;
        if (m_isWristRead[side])
            SetVector(wrist, (GetVector(wrist) - stance.joints[ANIM_BONE_SKEL_UPPER_SPINE]) * inverse);
        m_isWristRead[side] = false;
    }
    // Last, because the wrists above were given for a pose not yet turned. Setting m_faces to 0
    // keeps a second Finish from turning it again.
    Face(std::exchange(m_faces, 0.0f));
}

// Changes just what is measured from the floor, and POSE_FACES, which carries head and hands
// along; chest and wrists follow the hips. Turned by 90, a heel at 0.09 -0.34 comes to 0.34 0.09.
void PERSON_POSE::Face(float left)
{
    const MTX turn = makeTurn({0, 0, left});
    SetVector(POSE_HIPS_PLACE, GetVector(POSE_HIPS_PLACE) * turn);
    values[POSE_HIPS_TURN + 2] += left;
    values[POSE_FACES] += left;
    for (size_t side = 0; side < 2; ++side) {
        const size_t heel = getSide(side) + POSE_HEEL;
        SetVector(heel, GetVector(heel) * turn);
        values[getSide(side) + POSE_FOOT_TURN + 1] += left;
    }
}
