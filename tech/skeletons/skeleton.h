/// Skeletons: up to 20 bone matrices relative to a model, which a tree of animations moves. The root of the tree
/// (players.h) says where each bone is relative to its parent, and the skeleton makes matrices of that.
///
///     anm_Skeleton* skeleton = anm_System::Instance()->CreateSkeleton(20, 0);
///     anm_Player walk(file, skeleton);
///     skeleton->root = &walk;
///     skeleton->AdvanceRoot();   // by the library's frame time: ANM_TIME_SCOPE
///     skeleton->Update();
///
/// One thread at a time: the pools and the frame time are shared.
#pragma once
#include <cstdint>

#include "base/maths/maths.h"

class anm_FileController;
class anm_Node;
struct BLOCKLIST;

constexpr int32_t ANIM_MAX_BONES = 20;

/// Where animations write what they know of each bone. A bone's bit in a mask says that its value is there.
struct anm_WorkArea {
    uint32_t rotationMask = 0, translationMask = 0, scaleMask = 0;
    QUAT rotations[ANIM_MAX_BONES];
    VEC3 translations[ANIM_MAX_BONES], scales[ANIM_MAX_BONES];
};

enum anm_ROOT_FLAG : uint32_t {
    ANM_ROOT_SCALE = 1,
    ANM_ROOT_ROTATION = 2,
    ANM_ROOT_TRANSLATION = 4,
    ANM_ROOT_CHANGES = 8  ///< What changed since the last update, and not where it is.
};

/// What one bone, the root of the animation, would have done: the bone stays, and the owner moves the whole figure.
struct anm_RootMotion {
    QUAT rotation;
    VEC3 scale, translation, previousTranslation;
    uint32_t flags;  ///< anm_ROOT_FLAG: what is taken from the bone.
    bool hasPrevious;

    void Store(const VEC3& newTranslation);
};

/// Called with a bone whose matrix was just made: it may change it, and what hangs on the bone follows.
using anm_BONE_CALLBACK = void (*)(struct anm_Skeleton& skeleton, int32_t bone, void* userData);

struct anm_Skeleton {
    MTX bones[2][ANIM_MAX_BONES];  ///< Relative to the model.
    uint32_t current;              ///< Which of the two sets holds the latest matrices, or those that are being made.
    int32_t m_num_bones;
    uint32_t flags;
    uint32_t events;      ///< All that the animations passed in the last update.
    anm_Node* root;       ///< Null: the bones stay as they are.
    const MTX* bindPose;  ///< Relative to the parents; may be null. For bones that an animation only turns.
    int32_t rootBone;     ///< Whose motion is taken out; -1: of none.
    anm_RootMotion rootMotion;
    struct CALLBACK {
        anm_BONE_CALLBACK function;
        void* userData;
    } callbacks[ANIM_MAX_BONES];

    anm_Skeleton* Init(int32_t boneCount, uint32_t options);  ///< At most ANIM_MAX_BONES; all matrices are identities.
    void AdvanceRoot();
    void Update();

    bool GetBoneMatrix(int32_t bone, MTX* destination) const;  ///< During an update: that of the one before.
    MTX* GetBoneMatrixPtr(int32_t bone) { return &bones[current][bone]; }
    bool GetBoneLocalMatrix(int32_t bone, MTX* out) const;  ///< Relative to its parent. False without one.

    void SetBoneCallback(int32_t bone, anm_BONE_CALLBACK function, void* userData)
    {
        callbacks[bone] = {function, userData};
    }
    void ClearBoneCallback(int32_t bone) { callbacks[bone] = {}; }

    /// Takes the motion of a bone, or of the bone at the root of a file, out of the animation.
    anm_RootMotion* SetRootMotionBone(int32_t bone, uint32_t rootFlags);
    anm_RootMotion* SetRootMotion(const anm_FileController& file, uint32_t rootFlags);
    anm_RootMotion* GetRootMotion(int32_t bone) { return bone == rootBone ? &rootMotion : nullptr; }  ///< Or null.

private:
    void MakeMatrices(anm_WorkArea& area, const anm_FileController& file);
    void TakeRootMotion(anm_WorkArea& area);
    MTX GetLocalMatrix(const anm_WorkArea& area, int32_t bone, int32_t parent, bool hasRotations) const;
    MTX GetRestingMatrix(int32_t bone, int32_t parent) const;
};

/// The library's own state: its pools, and the time of a step.
struct anm_System {
    BLOCKLIST *skeletons, *files;
    float frameTime;  ///< Seconds. See ANM_TIME_SCOPE.

    static anm_System* Instance();                                      ///< Made on first use.
    static void Close();                                                ///< Before the memory that it was made in.
    anm_Skeleton* CreateSkeleton(int32_t boneCount, uint32_t options);  ///< Null when there are too many.
    void FreeSkeleton(anm_Skeleton* skeleton);
    /// Null, with a log line that names the file: it cannot be used. The caller keeps the image.
    anm_FileController* CreateFileController(const void* image, uint32_t size, const char* name);
    void FreeFileController(anm_FileController* file);
};

/// Animations advance by this time until the end of the block.
class ANM_TIME_SCOPE
{
public:
    explicit ANM_TIME_SCOPE(float seconds) : m_before(anm_System::Instance()->frameTime)
    {
        anm_System::Instance()->frameTime = seconds;
    }
    ~ANM_TIME_SCOPE() { anm_System::Instance()->frameTime = m_before; }
    ANM_TIME_SCOPE(const ANM_TIME_SCOPE&) = delete;
    ANM_TIME_SCOPE& operator=(const ANM_TIME_SCOPE&) = delete;

private:
    float m_before;
};
