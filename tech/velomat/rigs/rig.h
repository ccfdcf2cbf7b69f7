/// Bodies joined by hinges and universals that stand in for a character's skeleton when it goes limp, described by an
/// ini file. Cells keep the joints of their furniture in such a rig too. Life cycle: Load once, Copy for others of the
/// kind; then, for each fall, SetBodiesFromBones, and after every step of the solver over `hinges`, `joints` and
/// `universals`, WriteBoneMatrices.
#pragma once
#include <memory>
#include <vector>

#include "base/containers/hashname.h"
#include "velomat/body.h"
#include "velomat/collision/primitives.h"
#include "velomat/hinge.h"
#include "velomat/joint.h"
#include "velomat/universal.h"

constexpr int32_t RIG_BONES = 20;  ///< Matrices in a skeleton's pose.

/// What the file says about an element, and where that puts it. All bodies are placed without a turn.
struct CRigElementDesc {
    char label[32] = {};  ///< The name as people write it.
    HASHNAME name;
    HASHNAME parent;
    bool isParentWorld = false;
    bool isActive = true;  ///< Only active elements are built.
    bool isPlaced = false;
    CVector3 offset = {};
    CVector3 parentAttachment = {};  ///< A point of the parent's size box, from -1 to 1 on each axis.
    CVector3 position = {};          ///< A body's centre; a constraint's anchor.

    int32_t Check(int32_t) const { return 1; }  ///< For who expects an answer: whatever is asked, it is well.
};

struct CRigPartDesc : CRigElementDesc {
    struct BONE {
        int32_t index = -1;
        CVector3 position = {};   ///< In the body.
        CMatrix33 rotation = {};  ///< The body's axes in those of the bone.
    };
    CVector3 ownAttachment = {};                   ///< The point of its own size box that lies on the parent's.
    PrimitiveKind shape = PrimitiveKind::Segment;  ///< Segments stand for what the file does not know.
    CVector3 size = {};  ///< Of a box; a sphere has its radius in x, a capsule also its length in z.
    float density = 0;
    float contactCoefficient = 0;
    int32_t boneCount = 0, listedBones = 0;  ///< The file says how many bones it lists.
    BONE bones[5];                               ///< The first one drives the body.
    int32_t orientationBones[3] = {-1, -1, -1};  ///< With a first one, the body is oriented by these three.
    float orientationSign = 1;
    int32_t bodyIndex = -1;

    bool IsOrientedByThree() const { return orientationBones[0] != -1; }
};

struct CRigJointDesc : CRigElementDesc {
    static constexpr int32_t WORLD = -2, MISSING = -1;
    struct END {
        HASHNAME name;
        int32_t part = MISSING;  ///< Index of the part, which is not that of its body.
    } a, b;
};

struct CRigHingeDesc : CRigJointDesc {
    CVector3 axis = {};
    float upper = 0, lower = 0;  ///< Degrees.
    float softness = 0;
};

struct CRigUniversalDesc : CRigJointDesc {
    CVector3 a1 = {}, a2 = {}, b1 = {}, b2 = {};
    float swingPositive1 = 0, swingNegative1 = 0;  ///< Degrees, as the others.
    float swingPositive2 = 0, swingNegative2 = 0;
    float twist1 = 0, twist2 = 0;
    float softness = 1;
};

class CRig
{
public:
    CRig() = default;
    CRig(const CRig&) = delete;
    CRig& operator=(const CRig&) = delete;

    bool LoadDefault() { return Load("chars/global/cribs.ini"); }
    bool Load(const char* fileName);  ///< False without any body. What cannot be built is left out, with a log line.
    void Copy(const CRig& other);
    void Build();  ///< Bodies, primitives and constraints, from the descriptions.
    void Free();

    void SetBodiesFromBones(const MTX* bones);
    /// Then: each joint goes to where the bone of its second body begins, so that none is open.
    void AnchorAtBones(const MTX* bones);
    void WriteBoneMatrices(MTX* bones) const;  ///< Only of the bones that parts name.

    CVector3 gravity = {};
    std::vector<CRigPartDesc> parts;
    std::vector<CRigHingeDesc> hingeDescs;
    std::vector<CRigJointDesc> jointDescs;  ///< Files have none.
    std::vector<CRigUniversalDesc> universalDescs;

    std::vector<CRigidBody> bodies;
    std::vector<std::unique_ptr<CPrimitive>> primitives;  ///< One a body.
    std::vector<CHinge> hinges;
    std::vector<CJoint> joints;
    std::vector<CUniversal> universals;

private:
    /// In the world, one from another; what cannot be built is put out of action.
    void PlaceElements(const char* fileName);
    void BuildConstraints();
    CRigidBody* FindBody(const CRigJointDesc::END& end);
};
