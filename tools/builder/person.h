/// The bones that all people share, and how a pose turns them. A text names their joints in the pose of the meshes,
/// whose arms are half lowered:
///
///     bone head  0 0 1.54  0 0 1.76  0.06  ; from its joint to its end, and how thick it is
///
/// People face -y, and their left is +x. At rest, where bones begin to turn, the arms are level.
#pragma once
#include <filesystem>
#include <string>

#include "animation/bones.h"
#include "tools/builder/skin.h"

/// Rotations have row vectors, as all matrices: a point times the rotation.
struct PERSON_BONES {
    VEC3 joints[ANIM_BONE_SKEL_TOTAL];    ///< At rest.
    MTX meshTurns[ANIM_BONE_SKEL_TOTAL];  ///< From there to the pose of the meshes.
    std::vector<BUILD_BONE> meshBones;    ///< In that pose, by the skeleton's numbers without the first.

    bool Read(const std::filesystem::path& file);
    float GetLength(int32_t bone, int32_t child) const;  ///< From joint to joint.
    std::vector<MTX> GetInverseMatrices() const;         ///< From the mesh to each bone.

private:
    void LevelArms();
};

/// How the bones of a person stand at one moment.
struct PERSON_STANCE {
    MTX turns[ANIM_BONE_SKEL_TOTAL];  ///< From rest.
    VEC3 joints[ANIM_BONE_SKEL_TOTAL];
};

/// In an order in which parents come first, without the model itself.
constexpr int32_t PERSON_BONE_COUNT = ANIM_BONE_SKEL_TOTAL - 1;
extern const int32_t PERSON_ORDER[PERSON_BONE_COUNT];
const char* PERSON_getName(int32_t bone);
int32_t PERSON_getParent(int32_t bone);  ///< -1: none.

MTX PERSON_getMatrix(const PERSON_STANCE& stance, int32_t bone);  ///< As the program's skeleton has it.
QUAT PERSON_getTurn(const PERSON_STANCE& stance, int32_t bone);   ///< As animation files have it: against the parent.

/// The animation that shows the bones at rest, from their text.
bool BUILD_bindPose(const std::filesystem::path& source, std::string& image);
