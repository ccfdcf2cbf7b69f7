/*
 * Turns the pose that a tree of animations writes into matrices relative to the model, and keeps
 * the pools that skeletons and file controllers come from. An update has the root evaluate into a
 * fresh work area, swaps the two matrix sets, takes out the root bone's motion and then builds the
 * bones in the order of the leading file. The set from the update before stays readable meanwhile,
 * for callbacks and for bones of which the animation says too little. Time moves only in
 * AdvanceRoot, so that comes before Update.
 */
#include "skeletons/skeleton.h"

#include <utility>

#include "base/containers/blocklist.h"
#include "base/debug/debug.h"
#include "base/debug/versions.h"
#include "base/memory/memory.h"
#include "base/memory/pools.h"
#include "skeletons/animationfile.h"
#include "skeletons/players.h"

namespace {

const BLib s_version("AnimLib", "1.1.3.1 - 11-AUGUST-2004", 0x01010301, "Linear interpolation changes for Quorvane");
constinit anm_System s_system{};

// The caller's options share a word with these two bits, so they have to leave bits 16 and 17
// alone.
constexpr uint32_t SKELETON_INITIALISED = 0x10000, SKELETON_UPDATING = 0x20000;

constexpr VEC3 NO_SCALE = {1, 1, 1};

BLOCKLIST* makePool(int32_t count, size_t size, int32_t expansion, const char* name)
{
    return BLOCKLIST_init(nullptr, count, static_cast<int32_t>(size), 0, expansion, BLOCKLIST_KEEP_FIRST, name);
}

// The first three rows are the bone's own axes; the position in row 3 is not scaled.
void scaleAxes(MTX* matrix, const VEC3& scale)
{
    const float factors[] = {scale.x, scale.y, scale.z};
    for (int row = 0; row < 3; ++row)
        for (int column = 0; column < 3; ++column)
            matrix->m[row][column] *= factors[row];
}

}  // namespace

// ---- The system -----------------------------------------------------------------------------------------------------

anm_System* anm_System::Instance()
{
    if (!s_system.skeletons) {
        const MEM_POOL_SCOPE pool(nullptr);
        s_system.skeletons = makePool(20, sizeof(anm_Skeleton), 10, "AnimLib Skeletons");
        s_system.files = makePool(50, sizeof(anm_FileController), 20, "AnimLib File Controllers");
    }
    return &s_system;
}

void anm_System::Close()
{
    if (s_system.skeletons) {
        BLOCKLIST_destroy(s_system.skeletons);
        BLOCKLIST_destroy(s_system.files);
    }
    // With the pointers null again, the next Instance call makes new pools, and the frame time
    // starts from 0.
    s_system = {};
}

anm_Skeleton* anm_System::CreateSkeleton(int32_t boneCount, uint32_t options)
{
    auto* skeleton = static_cast<anm_Skeleton*>(BLOCKLIST_alloc(skeletons));
    return skeleton ? skeleton->Init(boneCount, options) : nullptr;
}

void anm_System::FreeSkeleton(anm_Skeleton* skeleton)
{
    BLOCKLIST_free(skeletons, skeleton);
}

anm_FileController* anm_System::CreateFileController(const void* image, uint32_t size, const char* name)
{
    auto* file = static_cast<anm_FileController*>(BLOCKLIST_alloc(files));
    if (file && !file->Init(image, size, name)) {
        FreeFileController(file);
        return nullptr;
    }
    return file;
}

void anm_System::FreeFileController(anm_FileController* file)
{
    BLOCKLIST_free(files, file);
}

// ---- Skeletons ------------------------------------------------------------------------------------------------------

anm_Skeleton* anm_Skeleton::Init(int32_t boneCount, uint32_t options)
{
    *this = {.rootBone = -1};
    rootMotion.rotation = {0, 0, 0, 1};
    // Both sets need a start, since the first update may read the other one for resting matrices.
    for (auto& set : bones)
        for (MTX& matrix : set)
            MTX_identity(&matrix);
    // With too many bones the skeleton is returned all the same, but its count stays 0 and
    // GetBoneMatrix refuses every bone.
    if (DEBUG_expect(boneCount <= ANIM_MAX_BONES, "num_bones<=ANIM_MAX_BONES",
                     "ERROR: Attempting to create skeleton with too many bones (%d when current max is %d)", boneCount,
                     ANIM_MAX_BONES))
    {
        m_num_bones = boneCount;
        flags = options | SKELETON_INITIALISED;
    }
    return this;
}

void anm_Skeleton::AdvanceRoot()
{
    if (root)
        root->Advance();
}

void anm_Skeleton::Update()
{
    const anm_Player* const player = root ? root->GetPlayer() : nullptr;
    if (!player || !player->file)
        return;
    // Players only add to the events, so they are cleared before the tree is evaluated.
    events = 0;
    anm_WorkArea area;
    root->Evaluate(area);
    MakeMatrices(area, *player->file);
}

bool anm_Skeleton::GetBoneMatrix(int32_t bone, MTX* destination) const
{
    if (!DEBUG_expect(destination && bone >= 0 && bone < m_num_bones, "dest && bone>=0 && bone<m_num_bones",
                      "Invalid input parameters"))
        return false;
    *destination = bones[flags & SKELETON_UPDATING ? 1 - current : current][bone];
    return true;
}

bool anm_Skeleton::GetBoneLocalMatrix(int32_t bone, MTX* out) const
{
    if (!DEBUG_expect(bone >= 0 && bone < ANIM_MAX_BONES, "bone>=0") || !root || !root->GetPlayer())
        return false;
    const int32_t parent = root->GetPlayer()->file->GetParentBone(bone);
    MTX inverse;
    // A parent that cannot be inverted, such as one scaled to 0, gives false too, and `out` is
    // left as it was.
    if (parent < 0 || !MTX_invert(&bones[current][parent], &inverse))
        return false;
    MTX_mul(&bones[current][bone], &inverse, out);
    return true;
}

// ---- From the work area to matrices ---------------------------------------------------------------------------------

void anm_Skeleton::MakeMatrices(anm_WorkArea& area, const anm_FileController& file)
{
    // Until this flag is cleared, GetBoneMatrix reads the finished set, so a callback gets no
    // half-made pose from it.
    flags |= SKELETON_UPDATING;
    current = 1 - current;
    if (rootBone >= 0)
        TakeRootMotion(area);
    uint32_t done = 0;
    for (const anm_FileBone& fileBone : file.GetBones()) {
        const int32_t bone = fileBone.bone, parent = fileBone.parent;
        MTX* const matrix = GetBoneMatrixPtr(bone);
        *matrix = GetLocalMatrix(area, bone, parent, file.HasTrack(ANM_ROTATIONS));
        // Before a parent is made in this update, its place holds a matrix from an older one. The
        // file therefore has to list parents before their children; otherwise the child is not
        // placed upon its parent.
        if (parent >= 0 && done >> parent & 1)
            MTX_mul(matrix, GetBoneMatrixPtr(parent), matrix);
        done |= 1u << bone;
        if (const CALLBACK& callback = callbacks[bone]; callback.function)
            callback.function(*this, bone, callback.userData);
    }
    flags &= ~SKELETON_UPDATING;
}

/// Without any rotations an animation leaves the bones unturned, not as they rest.
MTX anm_Skeleton::GetLocalMatrix(const anm_WorkArea& area, int32_t bone, int32_t parent, bool hasRotations) const
{
    const bool isTurned = area.rotationMask >> bone & 1, isMoved = area.translationMask >> bone & 1;
    MTX local;
    MTX_identity(&local);
    if (isTurned)
        QUAT_toMatrix(&area.rotations[bone], &local);
    // The resting matrix fills in what is missing: the turn, the position or both. A position from
    // the animation replaces it further down.
    if (hasRotations && (!isTurned || !isMoved)) {
        const MTX resting = GetRestingMatrix(bone, parent);
        if (!isTurned)
            local = resting;
        MTX_setPosition(&local, MTX_getRow(resting, 3));
    }
    if (area.scaleMask >> bone & 1)
        scaleAxes(&local, area.scales[bone]);
    if (isMoved)
        MTX_setPosition(&local, area.translations[bone]);
    return local;
}

/// What an animation doesn't say of a bone.
MTX anm_Skeleton::GetRestingMatrix(int32_t bone, int32_t parent) const
{
    if (bindPose)
        return bindPose[bone];
    // The sets have been swapped already, so this is the one that the last update finished.
    const MTX* const before = bones[1 - current];
    MTX inverse;
    if (parent < 0 || !MTX_invert(&before[parent], &inverse))
        return before[bone];
    // A model matrix is the local one times the parent's, so the parent's inverse leads back to
    // the local one. The result overwrites an input, which MTX_mul has to allow.
    MTX_mul(&before[bone], &inverse, &inverse);
    return inverse;
}

// ---- Root motion ----------------------------------------------------------------------------------------------------

anm_RootMotion* anm_Skeleton::SetRootMotionBone(int32_t bone, uint32_t rootFlags)
{
    // A bone out of range thus switches root motion off. A valid one starts afresh, without a
    // previous translation.
    rootBone = -1;
    if (bone >= 0 && bone < m_num_bones) {
        rootMotion = {.rotation = {0, 0, 0, 1}, .flags = rootFlags};
        rootBone = bone;
    }
    return &rootMotion;
}

anm_RootMotion* anm_Skeleton::SetRootMotion(const anm_FileController& file, uint32_t rootFlags)
{
    // A file without a root bone changes nothing: a bone that was chosen before stays chosen.
    return file.GetRootBone() < 0 ? &rootMotion : SetRootMotionBone(file.GetRootBone(), rootFlags);
}

void anm_Skeleton::TakeRootMotion(anm_WorkArea& area)
{
    const uint32_t bit = 1u << rootBone;
    // An update without translation keys must not move the owner again by the last one. The
    // rotation, in contrast, keeps its last value.
    rootMotion.translation = {};
    // The bone gets a zero and keeps its mask bit, so it sits at its origin and doesn't fall back
    // on its resting position.
    if (rootMotion.flags & ANM_ROOT_TRANSLATION && area.translationMask & bit)
        rootMotion.Store(std::exchange(area.translations[rootBone], VEC3{}));
    if (rootMotion.flags & ANM_ROOT_ROTATION && area.rotationMask & bit)
        rootMotion.rotation = std::exchange(area.rotations[rootBone], QUAT{0, 0, 0, 1});
    if (rootMotion.flags & ANM_ROOT_SCALE)
        rootMotion.scale = area.scaleMask & bit ? std::exchange(area.scales[rootBone], NO_SCALE) : NO_SCALE;
}

/// Of a change, x and y come as such from the keys, and the height does not.
void anm_RootMotion::Store(const VEC3& newTranslation)
{
    if (!hasPrevious)
        previousTranslation = newTranslation;
    translation = newTranslation;
    // Heights of 5 and then 7 give 0 the first time, when the previous one is the new one, and 2
    // the next.
    if (flags & ANM_ROOT_CHANGES)
        translation.z -= previousTranslation.z;
    previousTranslation = newTranslation;
    hasPrevious = true;
}
