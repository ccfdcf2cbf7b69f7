/*
 * Turns a rig's descriptions into bodies, primitives and constraints. Load reads the file, places
 * the elements and builds; Copy takes over descriptions that already have their places and part
 * indices, so it only builds. Build makes everything anew each time, and Free uses it with empty
 * descriptions to clear the rest. Primitives point into `bodies`, so that vector must not be
 * resized without building again.
 */
#include "velomat/rigs/rig.h"

#include <algorithm>

#include "base/maths/angles.h"
#include "velomat/rigs/rigfile.h"

constexpr float RIG_FRICTION = 2.0f;

bool CRig::Load(const char* fileName)
{
    Free();
    RIGFILE_read(fileName, this);
    PlaceElements(fileName);
    Build();
    return !bodies.empty();
}

void CRig::Copy(const CRig& other)
{
    // Without this, Free would empty the very descriptions that are to be copied.
    if (&other == this)
        return;
    Free();
    gravity = other.gravity;
    parts = other.parts;
    hingeDescs = other.hingeDescs;
    jointDescs = other.jointDescs;
    universalDescs = other.universalDescs;
    Build();
}

void CRig::Free()
{
    parts = {};
    hingeDescs = {};
    jointDescs = {};
    universalDescs = {};
    Build();
}

/// As a box, whatever the shape: the rigs were balanced with it.
static void setMass(CRigidBody* body, const CRigPartDesc& part, const CVector3& gravity)
{
    const CVector3& size = part.size;
    // Size 1, 2, 3 and density 2 give a mass of 12 and a twelfth of 1, so the moments are 4 + 9 =
    // 13, 1 + 9 = 10 and 1 + 4 = 5.
    const float mass = part.density * size.x * size.y * size.z, twelfth = mass * 0.083333336f;
    const float x = size.x * size.x, y = size.y * size.y, z = size.z * size.z;
    body->SetMassProperties(gravity, CVector3{y + z, x + z, x + y} * twelfth, mass, false);
}

static std::unique_ptr<CPrimitive> makePrimitive(const CRigPartDesc& part, CRigidBody* body)
{
    std::unique_ptr<CPrimitive> primitive;
    if (part.shape == PrimitiveKind::Sphere)
        primitive = std::make_unique<CSphere>(part.position, part.size.x, body);
    else if (part.shape == PrimitiveKind::Capsule)
        primitive = std::make_unique<CCapsule>(part.position, part.size.x, part.size.z, body);
    else
        primitive = std::make_unique<CBox>(part.position, part.size);
    primitive->body = body;
    primitive->coefficientA = part.contactCoefficient;
    primitive->coefficientB = RIG_FRICTION;
    return primitive;
}

void CRig::Build()
{
    const auto countActive = [](const auto& descs) {
        return std::ranges::count(descs, true, &CRigElementDesc::isActive);
    };
    primitives.clear();
    // Has its full size from the start, because the primitives keep addresses of its elements and
    // growth would make them invalid.
    bodies = std::vector<CRigidBody>(countActive(parts));
    int32_t index = 0;
    for (CRigPartDesc& part : parts) {
        if (!part.isActive)
            continue;
        CRigidBody& body = bodies[index];
        // Inactive parts get no body, so the two indices drift apart: with the middle one of three
        // parts off, the third has body 1.
        part.bodyIndex = index++;
        setMass(&body, part, gravity);
        body.SetPosition(part.position);
        body.Integrate(0);
        primitives.push_back(makePrimitive(part, &body));
    }
    BuildConstraints();
}

// Each vector gets the active descriptions in their order and without gaps. AnchorAtBones relies
// on this to match them up again.
void CRig::BuildConstraints()
{
    joints.clear();
    for (const CRigJointDesc& desc : jointDescs)
        if (desc.isActive)
            joints.emplace_back().Setup(FindBody(desc.a), FindBody(desc.b), desc.position);
    hinges.clear();
    for (const CRigHingeDesc& desc : hingeDescs)
        if (desc.isActive)
            hinges.emplace_back().Setup(FindBody(desc.a), FindBody(desc.b), desc.position, desc.axis,
                                        desc.upper * TO_RADIANS, desc.lower * TO_RADIANS, desc.softness);
    universals.clear();
    for (const CRigUniversalDesc& desc : universalDescs) {
        const CUniversal::SWING swing = {desc.swingPositive1 * TO_RADIANS, desc.swingNegative1 * TO_RADIANS,
                                         desc.swingPositive2 * TO_RADIANS, desc.swingNegative2 * TO_RADIANS};
        if (desc.isActive)
            universals.emplace_back().Setup(FindBody(desc.a), FindBody(desc.b), desc.position, desc.a1, desc.a2,
                                            desc.b1, desc.b2, swing, desc.twist1 * TO_RADIANS, desc.twist2 * TO_RADIANS,
                                            desc.softness);
    }
}

CRigidBody* CRig::FindBody(const CRigJointDesc::END& end)
{
    // Null stands for the world. The index of the part has to go through `bodyIndex`, as inactive
    // parts have no body.
    return end.part < 0 ? nullptr : &bodies[parts[end.part].bodyIndex];
}
