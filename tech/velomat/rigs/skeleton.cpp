// A rig takes over from a skeleton, and leads it.
#include <span>

#include "velomat/rigs/rig.h"

// Rows 0 to 2 of a bone's matrix are its axes in the world, and row 3 is where it begins.
static CVector3 row(const MTX& matrix, int number)
{
    const float* m = matrix.m[number];
    return {m[0], m[1], m[2]};
}

static CMatrix33 axes(const MTX& bone)
{
    return {{row(bone, 0), row(bone, 1), row(bone, 2)}};
}

/// Of a body whose first axis runs from the second bone to the third, and whose second axis looks away from the first.
static CMatrix33 orientByThree(const CRigPartDesc& part, const MTX* bones)
{
    const CVector3 a = row(bones[part.orientationBones[0]], 3), b = row(bones[part.orientationBones[1]], 3),
                   c = row(bones[part.orientationBones[2]], 3);
    // y stands at right angles to the plane of the three bones, and with a sign of 1 the third
    // axis points to the side of a. For b at 0, c at (2, 0, 0) and a at (1, 3, 0), x is (1, 0, 0),
    // y is (0, 0, -1) and the third is (0, 1, 0). The bones must not lie in one line, or y has no
    // direction.
    const CVector3 x = Unit(c - b), y = Unit(cross(Unit(a - (b + c) * 0.5f) * part.orientationSign, x));
    return {{x, y, cross(x, y)}};
}

void CRig::SetBodiesFromBones(const MTX* bones)
{
    for (CRigPartDesc& part : parts) {
        if (!part.isActive)
            continue;
        const MTX& driving = bones[part.bones[0].index];
        CMatrix33 frame =
            part.IsOrientedByThree() ? orientByThree(part, bones) : ToWorld(axes(driving), part.bones[0].rotation);
        CRigidBody& body = bodies[part.bodyIndex];
        body.SetOrientation(frame);  // also takes the bones' scale out of the frame
        // Puts the first bone's point in the body onto the driving bone, which needs the final
        // frame. Without a turn, a bone at 5 whose position in the body is 1 puts the body at 4.
        body.SetPosition(row(driving, 3) - ToWorld(frame, part.bones[0].position));
        body.Integrate(0);

        // Measured anew against this pose, for the first bone too, so that WriteBoneMatrices gives
        // the same pose back until a body moves.
        for (CRigPartDesc::BONE& bone : std::span(part.bones, part.boneCount)) {
            const CMatrix33 boneAxes = axes(bones[bone.index]);
            for (int i = 0; i < 3; ++i)
                bone.rotation.row[i] = ToLocal(boneAxes, frame.row[i]);
            bone.position = ToLocal(frame, row(bones[bone.index], 3) - body.position);
        }
    }
}

template<class DESC, class CONSTRAINT>
static void anchor(const CRig& rig, const std::vector<DESC>& descs, std::vector<CONSTRAINT>& constraints,
                   const MTX* bones)
{
    // Counts active descriptions only, as BuildConstraints makes constraints for no others: with
    // the second of three off, the third has constraint 1.
    size_t next = 0;
    for (const DESC& desc : descs) {
        if (!desc.isActive)
            continue;
        CONSTRAINT& constraint = constraints[next++];
        if (desc.b.part >= 0)
            constraint.SetAnchor(row(bones[rig.parts[desc.b.part].bones[0].index], 3));
    }
}

void CRig::AnchorAtBones(const MTX* bones)
{
    anchor(*this, hingeDescs, hinges, bones);
    anchor(*this, universalDescs, universals, bones);
}

void CRig::WriteBoneMatrices(MTX* bones) const
{
    for (const CRigPartDesc& part : parts) {
        if (!part.isActive)
            continue;
        const CRigidBody& body = bodies[part.bodyIndex];
        for (const CRigPartDesc::BONE& bone : std::span(part.bones, part.boneCount)) {
            // The bone's axes in the body are the columns of the body's in the bone.
            const auto& [x, y, z] = bone.rotation.row;
            const CVector3 boneAxes[] = {{x.x, y.x, z.x}, {x.y, y.y, z.y}, {x.z, y.z, z.z}};
            MTX& matrix = bones[bone.index];
            // Sets the fourth number of each row, which the writes below leave alone.
            MTX_identity(&matrix);
            const auto write = [&](int number, const CVector3& v) {
                matrix.m[number][0] = v.x;
                matrix.m[number][1] = v.y;
                matrix.m[number][2] = v.z;
            };
            for (int i = 0; i < 3; ++i)
                write(i, ToWorld(body.rotation, boneAxes[i]));
            write(3, body.position + ToWorld(body.rotation, bone.position));
        }
    }
}
