/// Stands in until the real thing is there.
// A sailor who looks out over the sea.
#include <algorithm>
#include <cmath>
#include <iterator>

#include "program/showcase/showcase_local.h"
#include "render/database/database.h"
#include "render/lights/lights.h"
#include "render/shadows/shadows.h"
#include "scenery/gamecontext.h"
#include "skeletons/skeleton.h"

namespace {

constexpr VEC3 PLACE = {-0.95f, 2.65f, 0}, CENTRE = PLACE + VEC3{0, 0, 0.92f};
constexpr float HEADING = 0.3f;
constexpr VEC3 SUNLIGHT = {0.4f, -0.9f, -0.18f}, FIRELIGHT = {-0.79f, 0.61f, 0.02f};

/// The light of the hall around him, as it falls on him.
constexpr struct { VEC3 direction; float colour[4]; } LIGHTS[] = {
    {SUNLIGHT,             {1.0f, 0.62f, 0.34f, 1}},   // the sun
    {{0.7f, 0.6f, -0.25f}, {0.34f, 0.24f, 0.14f, 1}},  // the lamp
    {FIRELIGHT,            {0.32f, 0.15f, 0.05f, 1}},  // the fire
};

/// The bones in the model's order: what each is joined to, and how far it turns to and fro.
struct BONE {
    int32_t parent;  ///< -1: the ground.
    VEC3 turn;       ///< Radians around the axes.
    float speed, phase;
};
constexpr BONE BONES[] = {
    {9,  {0.05f, 0, 0.32f},   0.37f, 0},     // head
    {-1, {0, 0.012f, 0.02f},  0.51f, 0},     // hips
    {7,  {0, 0.015f, 0},      1.6f,  0.4f},  // left arm
    {6,  {},                  0,     0},     // left foot
    {2,  {},                  0,     0},     // left forearm
    {4,  {},                  0,     0},     // left hand
    {8,  {},                  0,     0},     // left shin
    {9,  {0, 0.01f, 0},       1.6f,  0},     // left shoulder
    {-1, {},                  0,     0},     // left thigh
    {18, {0.014f, 0, 0},      1.6f,  0.2f},  // chest
    {15, {0, -0.015f, 0},     1.6f,  0.4f},  // right arm
    {14, {},                  0,     0},     // right foot
    {10, {},                  0,     0},     // right forearm
    {12, {},                  0,     0},     // right hand
    {16, {},                  0,     0},     // right shin
    {9,  {0, -0.01f, 0},      1.6f,  0},     // right shoulder
    {-1, {},                  0,     0},     // right thigh
    {1,  {0.02f, 0.015f, 0},  0.51f, 0.8f},  // spine
    {17, {0.01f, 0, 0.03f},   0.37f, 1.2f},  // upper spine
};

struct SAILOR {
    VQ_MODEL* model;
    VQ_DirectionalLight* lights[std::size(LIGHTS)];
    VQ_SHADOWMAP sunShadow, fireShadow;
};
constinit SAILOR s_sailor{};

/// Where a bone turns, in the pose of the mesh.
VEC3 getJoint(const VQ_MODEL& model, int32_t bone)
{
    return -MTX_getRow(model.bones[bone], 3);
}

MTX findPose(const VQ_MODEL& model, int32_t number, float seconds)
{
    const BONE& bone = BONES[number];
    const float sway = std::sin(seconds * bone.speed + bone.phase);
    MTX pose;
    MTX_fromEuler(&pose, bone.turn.x * sway, bone.turn.y * sway, bone.turn.z * sway);
    const VEC3 joint = getJoint(model, number), base = bone.parent < 0 ? VEC3{} : getJoint(model, bone.parent);
    MTX_setPosition(&pose, joint - base);
    if (bone.parent >= 0) {
        const MTX parent = findPose(model, bone.parent, seconds);
        MTX_mul(&pose, &parent, &pose);
    }
    return pose;
}

void openShadow(VQ_SHADOWMAP& shadow, const VEC3& direction, float strength)
{
    VQ_SHADOWMAP_init(&shadow);
    shadow.models[shadow.m_num_models++] = s_sailor.model;
    shadow.blur = 1;
    shadow.flags |= VQ_SHADOWMAP_ALWAYS;
    shadow.direction = direction;
    shadow.centre = CENTRE;
    shadow.radius = 1.05f;
    shadow.distance = 4;
    shadow.nearDistance = 4;
    shadow.farDistance = 13;
    shadow.strengthA = strength;
    shadow.strengthB = 1;
}

/// It dances on the wall beside the gate.
void moveFireShadow(float seconds)
{
    VQ_SHADOWMAP& shadow = s_sailor.fireShadow;
    shadow.direction = FIRELIGHT + VEC3{0, 0.03f * std::sin(seconds * 7), 0.02f * std::sin(seconds * 11)};
    shadow.strengthA = 0.6f + 0.08f * std::sin(seconds * 9);
}

}  // namespace

void SAILOR_open()
{
    VQ_MODEL* model = SHOWCASE_loadModel("$(GLOBAL)/quay/sailor");
    s_sailor.model = model;
    MTX_fromEuler(&model->link.local, 0, 0, HEADING);
    MTX_setPosition(&model->link.local, PLACE);
    VQ_MTXLINK_updateHierarchy(&model->link);
    VQ_MODEL_initSkeleton(model, 0);
    VQ_MODEL_setColour(model, 0.16f, 0.13f, 0.15f, 1);
    for (size_t i = 0; i < std::size(LIGHTS); ++i) {
        auto* light = vqResources.directionalLights.New<VQ_DirectionalLight>();
        std::ranges::copy(LIGHTS[i].colour, light->colour);
        light->direction = LIGHTS[i].direction;
        VQ_MODEL_addLight(model, light);
        s_sailor.lights[i] = light;
    }
    VQ_MODEL_enable(model);
    GAMECONTEXT_addModel(GAMECONTEXT_WORLD, model);
    openShadow(s_sailor.sunShadow, SUNLIGHT, 0.8f);
    openShadow(s_sailor.fireShadow, FIRELIGHT, 0.6f);
}

void SAILOR_update(float seconds)
{
    anm_Skeleton* skeleton = s_sailor.model->skeleton;
    for (int32_t bone = 0; bone < static_cast<int32_t>(std::size(BONES)); ++bone)
        skeleton->bones[skeleton->current][bone + 1] = findPose(*s_sailor.model, bone, seconds);
    moveFireShadow(seconds);
    VQ_SHADOWMAP_add(&s_sailor.sunShadow);
    VQ_SHADOWMAP_add(&s_sailor.fireShadow);
}

void SAILOR_close()
{
    VQ_SHADOWMAP_delete(&s_sailor.sunShadow);
    VQ_SHADOWMAP_delete(&s_sailor.fireShadow);
    GAMECONTEXT_removeModel(GAMECONTEXT_WORLD, s_sailor.model);
    for (VQ_DirectionalLight* light : s_sailor.lights) {
        VQ_MODEL_removeLight(s_sailor.model, light);
        vqResources.directionalLights.freeResource(light);
    }
    VQ_DB_deleteModel(s_sailor.model);
}
