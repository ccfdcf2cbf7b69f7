#include "scenes.h"
#include <cmath>

#include "base/maths/angles.h"

SCENE MakeStacks(int count)
{
    SCENE scene = {.name = count == 1 ? "stack" : std::to_string(count) + " stacks", .stackHeight = 5};
    for (int i = 0; i < 5 * count; i++)
        scene.bodies.push_back({.mass = 10,
                                .inertia = {0.416667f, 0.416667f, 0.416667f},
                                .position = {float(i / 5), 0, 0.25f + 0.5f * float(i % 5)},
                                .size = {0.5f, 0.5f, 0.5f}});
    return scene;
}

SCENE MakeChain()
{
    SCENE scene = {.name = "chain"};
    for (int i = 0; i < 8; i++) {
        const float start = 0.25f * float(i);
        scene.bodies.push_back({.mass = 1,
                                .inertia = {0.01f, 0.01f, 0.01f},
                                .position = {start + 0.125f, 0, 0},
                                .size = {0.25f, 0.04f, 0.04f}});
        scene.joints.push_back({JOINT_KIND::Ball, i - 1, i, {start, 0, 0}});
    }
    return scene;
}

SCENE MakeFlap()
{
    return {.name = "flap",
            .bodies = {{10, {0.308333f, 0.841667f, 1.133333f}, {0.5f, 0, 0}, {1, 0.6f, 0.1f}}},
            .joints = {{JOINT_KIND::Flap, FIXED, 0, {0, 0, 0}}}};
}

SCENE MakeSlope(float degrees)
{
    return {.name = "slope", .bodies = {{10, {0.4f, 0.4f, 0.4f}, {0, 0, 0}, {0.1f, 0.1f, 0.1f}}}, .slope = degrees};
}

SCENE MakeRagdoll()
{
    const auto part = [](float mass, float inertia, const CVector3& position, const CVector3& size) {
        return SCENE_BODY{mass, {inertia, inertia, inertia}, position, size};
    };
    SCENE scene = {.name = "ragdoll",
                   .bodies = {part(30, 1, {0, 0, 10}, {0.4f, 0.2f, 0.6f}),
                              part(5, 0.03f, {0, 0, 10.42f}, {0.16f, 0.16f, 0.24f}),
                              part(4, 0.06f, {0.55f, 0, 10.25f}, {0.6f, 0.1f, 0.1f}),
                              part(4, 0.06f, {-0.55f, 0, 10.25f}, {0.6f, 0.1f, 0.1f}),
                              part(8, 0.25f, {0.1f, 0, 9.3f}, {0.14f, 0.14f, 0.8f}),
                              part(8, 0.25f, {-0.1f, 0, 9.3f}, {0.14f, 0.14f, 0.8f})},
                   .joints = {{JOINT_KIND::Shoulder, 0, 1, {0, 0, 10.3f}},
                              {JOINT_KIND::Shoulder, 0, 2, {0.25f, 0, 10.25f}},
                              {JOINT_KIND::Shoulder, 0, 3, {-0.25f, 0, 10.25f}},
                              {JOINT_KIND::Shoulder, 0, 4, {0.1f, 0, 9.7f}},
                              {JOINT_KIND::Shoulder, 5, 0, {-0.1f, 0, 9.7f}}}};
    scene.bodies[0].spin = {0, 0, 6};
    return scene;
}

void FindContacts(const SCENE& scene, const WORLD& world, std::vector<SCENE_CONTACT>& contacts)
{
    contacts.clear();
    if (scene.slope != 0) {
        const float angle = scene.slope * TO_RADIANS;
        const CVector3 normal = {std::sin(angle), 0, std::cos(angle)}, point = world.GetPose(0).position;
        contacts.push_back({0, FIXED, point, normal, 0.02f - dot(normal, point)});
    }
    for (int i = 0; scene.stackHeight && i < int(scene.bodies.size()); i++) {
        const POSE upper = world.GetPose(i);
        const int lower = i % scene.stackHeight ? i - 1 : FIXED;
        const CVector3 half = scene.bodies[i].size * 0.5f;
        const float top = lower == FIXED ? 0 : world.GetPose(lower).position.z + half.z;
        for (const CVector3& corner : {CVector3{-half.x, -half.y, -half.z}, CVector3{half.x, -half.y, -half.z},
                                       CVector3{half.x, half.y, -half.z}, CVector3{-half.x, half.y, -half.z}})
        {
            const CVector3 point = upper.position + ToWorld(upper.axes, corner);
            if (point.z <= top)
                contacts.push_back({i, lower, point, {0, 0, 1}, top - point.z});
        }
    }
}

CVector3 AnchorOf(const SCENE& scene, const WORLD& world, const SCENE_JOINT& joint, bool ofB)
{
    const int body = ofB ? joint.b : joint.a;
    if (body == FIXED)
        return joint.anchor;
    const POSE pose = world.GetPose(body);
    return pose.position + ToWorld(pose.axes, joint.anchor - scene.bodies[body].position);
}
