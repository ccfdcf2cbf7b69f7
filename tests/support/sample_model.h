/// A small model with everything that a model file can hold, for tests and benchmarks to change and to write.
#pragma once
#include "render/lights/lights.h"
#include "render/state/renderstate.h"
#include "tools/builder/model.h"

/// A triangle in the plane z = 0, across the middle.
inline MODEL_BATCH makeTriangle(const std::string& material)
{
    constexpr uint32_t WHITE = 0xFFFFFFFF;
    return {.material = material,
            .vertices = {{{-1, -1, 0}, {0, 0, -1}, WHITE, 0, 1},
                         {{0, 1, 0}, {0, 0, -1}, WHITE, 0.5f, 0},
                         {{1, -1, 0}, {0, 0, -1}, WHITE, 1, 1}},
            .indices = {0, 1, 2}};
}

inline MODEL_MATERIAL makeMaterial(const std::string& name, uint32_t texture)
{
    return {.name = name,
            .passes = {{.states = {.depthTest = 1, .depthWrite = 1, .unlit = 1},
                        .stages = {{.texture = texture, .minFilter = 2, .magFilter = 1, .dataOffset = -1}}}}};
}

/// One dynamic object.
inline BUILD_MODEL makeSampleModel()
{
    return {.textures = {"$(VQ)/white"},
            .materials = {makeMaterial("paint", 0)},
            .objectFlags = VQD_OBJECTS_NAMED | VQD_OBJECTS_DYNAMIC,
            .objects = {{.name = "body", .batches = {makeTriangle("paint")}}}};
}

/// A square from (-1, 0, 0) to (1, 2, 0) whose upper edge follows the second bone, which sits in the middle.
inline BUILD_MODEL makeSkinnedModel()
{
    constexpr uint32_t BLACK = 0xFF000000;
    BUILD_MODEL model = makeSampleModel();
    model.bones = {VQ_IDENTITY, VQ_IDENTITY};
    model.bones[1].m[3][1] = -1;
    MODEL_BATCH& batch = model.objects[0].batches[0];
    batch.vertices = {{{-1, 0, 0}, {0, 0, -1}, BLACK, 0, 1}, {{-1, 2, 0}, {0, 0, -1}, BLACK, 0, 0},
                      {{1, 0, 0}, {0, 0, -1}, BLACK, 1, 1},  {{1, 2, 0}, {0, 0, -1}, BLACK, 1, 0}};
    batch.indices = {0, 1, 2, 2, 1, 3};
    batch.vertexBones = {{{1, 0}, {0, 1}}, {{0, 1}, {0, 1}}, {{1, 0}, {0, 1}}, {{0, 1}, {0, 1}}};
    batch.bones = {0, 1};
    return model;
}
