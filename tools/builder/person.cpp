/*
 * Reads the joints of a skeleton from a text, levels its arms to get the pose at rest, and gives
 * matrices and turns for its bones. Rotations are joined in one order throughout: a bone's own
 * axes first, then its turn in the model, and the joint's place is set last. PERSON_BONES has to
 * be read before its joints or matrices are used, because Read also fills the pose at rest.
 * BUILD_bindPose goes the whole way, from the text to the image of a two-frame animation.
 */
#include "tools/builder/person.h"

#include <algorithm>

#include "base/maths/angles.h"
#include "tools/builder/animation.h"
#include "tools/builder/lines.h"
#include "tools/builder/values.h"

namespace {

/// The bone that each hangs on, and by how many degrees about y its own axes are turned against the model's at rest.
/// A weapon lies in either hand with the same numbers when the left hand's axes are turned round.
constexpr struct {
    // The number of a row is the number of its bone, so the rows must stay in the order of the
    // skeleton's numbers. Names are what the text may use.
    const char* name;
    int32_t parent;
    float axes;
} BONES[ANIM_BONE_SKEL_TOTAL] = {
    {"model", -1, 0},
    {"head", ANIM_BONE_SKEL_NECK, 0},
    {"hips", -1, 0},
    {"left_arm", ANIM_BONE_SKEL_LEFT_SHOULDER, 0},
    {"left_foot", ANIM_BONE_SKEL_LEFT_SHIN, 0},
    {"left_forearm", ANIM_BONE_SKEL_LEFT_ARM, 0},
    {"left_hand", ANIM_BONE_SKEL_LEFT_FOREARM, 180},
    {"left_shin", ANIM_BONE_SKEL_LEFT_THIGH, 0},
    {"left_shoulder", ANIM_BONE_SKEL_UPPER_SPINE, 0},
    {"left_thigh", ANIM_BONE_SKEL_HIPS, 0},
    {"neck", ANIM_BONE_SKEL_UPPER_SPINE, 0},
    {"right_arm", ANIM_BONE_SKEL_RIGHT_SHOULDER, 0},
    {"right_foot", ANIM_BONE_SKEL_RIGHT_SHIN, 0},
    {"right_forearm", ANIM_BONE_SKEL_RIGHT_ARM, 0},
    {"right_hand", ANIM_BONE_SKEL_RIGHT_FOREARM, 0},
    {"right_shin", ANIM_BONE_SKEL_RIGHT_THIGH, 0},
    {"right_shoulder", ANIM_BONE_SKEL_UPPER_SPINE, 0},
    {"right_thigh", ANIM_BONE_SKEL_HIPS, 0},
    {"spine", ANIM_BONE_SKEL_HIPS, 0},
    {"upper_spine", ANIM_BONE_SKEL_SPINE, 0},
};

// With row vectors, this stands on the left of a product, so that the bone's axes are turned
// before its pose is.
MTX getAxes(int32_t bone)
{
    MTX axes;
    MTX_fromEuler(&axes, 0, BONES[bone].axes * TO_RADIANS, 0);
    return axes;
}

/// Turns the way of a bone at rest, along x, to where it goes in the mesh.
MTX turnSideways(const VEC3& way, float side)
{
    // A right arm points to -x, and side -1 flips it, so that x stays the axis near +x: a way of
    // (-1, 0, 0) gives (1, 0, 0), z becomes (0, 0, 1) and y (0, 1, 0), which is no turn at all.
    // The way must not run along y, or the cross product has no length to normalise.
    VEC3 x, y, z;
    VEC3_normalise(&way, &x);
    x *= side;
    z = cross(x, {0, 1, 0});
    VEC3_normalise(&z, &z);
    y = cross(z, x);
    return {{{x.x, x.y, x.z, 0}, {y.x, y.y, y.z, 0}, {z.x, z.y, z.z, 0}, {0, 0, 0, 1}}};
}

}  // namespace

// BUILD_bindPose writes the bones in this order and names a parent by its place here, so moving an
// entry also changes the numbers of parents in the animation.
const int32_t PERSON_ORDER[PERSON_BONE_COUNT] = {
    ANIM_BONE_SKEL_HIPS,        ANIM_BONE_SKEL_SPINE,          ANIM_BONE_SKEL_UPPER_SPINE, ANIM_BONE_SKEL_NECK,
    ANIM_BONE_SKEL_HEAD,        ANIM_BONE_SKEL_LEFT_SHOULDER,  ANIM_BONE_SKEL_LEFT_ARM,    ANIM_BONE_SKEL_LEFT_FOREARM,
    ANIM_BONE_SKEL_LEFT_HAND,   ANIM_BONE_SKEL_RIGHT_SHOULDER, ANIM_BONE_SKEL_RIGHT_ARM,   ANIM_BONE_SKEL_RIGHT_FOREARM,
    ANIM_BONE_SKEL_RIGHT_HAND,  ANIM_BONE_SKEL_LEFT_THIGH,     ANIM_BONE_SKEL_LEFT_SHIN,   ANIM_BONE_SKEL_LEFT_FOOT,
    ANIM_BONE_SKEL_RIGHT_THIGH, ANIM_BONE_SKEL_RIGHT_SHIN,     ANIM_BONE_SKEL_RIGHT_FOOT,
};

const char* PERSON_getName(int32_t bone)
{
    return BONES[bone].name;
}

int32_t PERSON_getParent(int32_t bone)
{
    return BONES[bone].parent;
}

// ---- The text of the bones ------------------------------------------------------------------------------------------

bool PERSON_BONES::Read(const std::filesystem::path& file)
{
    // Lines may come in any order, since each is stored by its row in BONES. A second line for the
    // same bone replaces the first, and a faulty line ends the reading at once.
    LINE_READER in(file, ';');
    std::string keyword, name;
    std::istringstream values;
    BUILD_BONE found[ANIM_BONE_SKEL_TOTAL];
    while (in.Next(keyword, values)) {
        BUILD_BONE bone;
        const bool isRead = keyword == "bone" && BUILD_read(values, bone.name, bone.joint, bone.end, bone.thickness);
        const auto row = std::ranges::find(BONES, bone.name, [](const auto& known) { return known.name; });
        if (!isRead || row == std::end(BONES))
            return in.Fail("a bone has a known name, a joint, an end and a thickness.");
        found[row - BONES] = bone;
    }
    // Row 0 is the model itself, which needs no line; any other bone without a name was not in the
    // text.
    for (int32_t i = 1; i < ANIM_BONE_SKEL_TOTAL; ++i)
        if (found[i].name.empty())
            return BUILD_fail("%s: the bone \"%s\" is missing.", file.c_str(), BONES[i].name);
    // The list for the meshes leaves out the model, so numbers of parents move down by one: the
    // neck is row 10 in BONES, and the head's parent becomes 9.
    for (int32_t i = 1; i < ANIM_BONE_SKEL_TOTAL; ++i)
        found[i].parent = BONES[i].parent - 1;
    meshBones.assign(found + 1, std::end(found));
    // This has to follow the filling of meshBones, from which it takes all joints.
    LevelArms();
    return in.IsFine();
}

/// From the shoulder's end on, each bone goes on straight to the side.
void PERSON_BONES::LevelArms()
{
    // Takes a number of the skeleton, from 1; the model has no entry, and its joint at rest is the
    // origin.
    const auto meshJoint = [&](int32_t bone) { return meshBones[bone - 1].joint; };
    for (int32_t i = 0; i < ANIM_BONE_SKEL_TOTAL; ++i) {
        MTX_identity(&meshTurns[i]);
        joints[i] = i ? meshJoint(i) : VEC3{};
    }
    constexpr int32_t ARMS[][3] = {
        {ANIM_BONE_SKEL_LEFT_ARM, ANIM_BONE_SKEL_LEFT_FOREARM, ANIM_BONE_SKEL_LEFT_HAND},
        {ANIM_BONE_SKEL_RIGHT_ARM, ANIM_BONE_SKEL_RIGHT_FOREARM, ANIM_BONE_SKEL_RIGHT_HAND},
    };
    for (const auto& [arm, forearm, hand] : ARMS) {
        // The side is told by where the arm's joint lies, not by the bone's name.
        const float side = meshJoint(arm).x > 0 ? 1 : -1;
        const VEC3 upper = meshJoint(forearm) - meshJoint(arm), lower = meshJoint(hand) - meshJoint(forearm);
        // The lengths stay, and only the direction changes: with an arm's joint at x = 0.2 and 0.3
        // to the next, the forearm begins at x = 0.5, at the arm's own y and z. The hand builds on
        // the levelled forearm, so it must come second.
        joints[forearm] = joints[arm] + VEC3{side * VEC3_length(&upper), 0, 0};
        joints[hand] = joints[forearm] + VEC3{side * VEC3_length(&lower), 0, 0};
        meshTurns[arm] = turnSideways(upper, side);
        // A hand takes the forearm's turn, so the wrist is straight at rest as well.
        meshTurns[forearm] = meshTurns[hand] = turnSideways(lower, side);
    }
}

float PERSON_BONES::GetLength(int32_t bone, int32_t child) const
{
    const VEC3 way = joints[child] - joints[bone];
    return VEC3_length(&way);
}

std::vector<MTX> PERSON_BONES::GetInverseMatrices() const
{
    // Entry 0 belongs to bone 1, as in meshBones.
    std::vector<MTX> inverse;
    for (int32_t bone = 1; bone < ANIM_BONE_SKEL_TOTAL; ++bone) {
        MTX matrix = getAxes(bone);
        MTX_mul(&matrix, &meshTurns[bone], &matrix);
        // The joint is that of the mesh's pose, not the levelled one, because the vertices to be
        // brought into the bone's space lie in that pose. It is set after the product, which would
        // otherwise turn it too.
        MTX_setPosition(&matrix, meshBones[bone - 1].joint);
        MTX_invertOrtho(&matrix, &inverse.emplace_back());
    }
    return inverse;
}

// ---- Animations -----------------------------------------------------------------------------------------------------

MTX PERSON_getMatrix(const PERSON_STANCE& stance, int32_t bone)
{
    MTX matrix = getAxes(bone);
    // The stance's turn is against the model, not against the parent, so no chain of parents has
    // to be walked here.
    MTX_mul(&matrix, &stance.turns[bone], &matrix);
    MTX_setPosition(&matrix, stance.joints[bone]);
    return matrix;
}

QUAT PERSON_getTurn(const PERSON_STANCE& stance, int32_t bone)
{
    MTX turn = PERSON_getMatrix(stance, bone);
    // A matrix in the model is the one against the parent times the parent's, so the parent's
    // inverse on the right leaves the first. At rest, this gives the left hand a half turn about y
    // against its forearm, and the right hand none. Bones without a parent keep their turn in the
    // model.
    if (const int32_t parent = BONES[bone].parent; parent >= 0) {
        const MTX base = PERSON_getMatrix(stance, parent);
        MTX inverse;
        MTX_invertOrtho(&base, &inverse);
        MTX_mul(&turn, &inverse, &turn);
    }
    QUAT result;
    QUAT_fromMatrix(&result, &turn);
    return result;
}

bool BUILD_bindPose(const std::filesystem::path& source, std::string& image)
{
    PERSON_BONES bones;
    if (!bones.Read(source))
        return false;
    // Joints may stay at zero here, as only the rotations of this stance are used; the places come
    // from bones.joints.
    PERSON_STANCE rest = {};
    std::ranges::fill(rest.turns, MTX{{{1, 0, 0, 0}, {0, 1, 0, 0}, {0, 0, 1, 0}, {0, 0, 0, 1}}});
    BUILD_ANIMATION pose = {.length = 2};
    for (const int32_t bone : PERSON_ORDER) {
        const int32_t parent = BONES[bone].parent;
        // A plain difference is enough, because at rest no parent has turned axes: the left hand
        // alone has them, and nothing hangs on it.
        const VEC3 place = parent < 0 ? bones.joints[bone] : bones.joints[bone] - bones.joints[parent];
        const QUAT turn = PERSON_getTurn(rest, bone);
        // Parents are numbered by their place in the file: the neck is fourth in PERSON_ORDER, so
        // the head gets parent 3. Without a parent the search runs to the end, and -1 is written
        // instead.
        const auto fileParent = std::ranges::find(PERSON_ORDER, parent) - PERSON_ORDER;
        pose.bones.push_back({.bone = bone,
                              .parent = parent < 0 ? -1 : static_cast<int32_t>(fileParent),
                              .turns = {{0, turn}, {1, turn}},
                              .moves = {{0, place}, {1, place}}});
    }
    image = BUILD_chunkedAnimation(pose);
    return true;
}
