/// A small model with everything that a model file can hold, for tests and benchmarks to change and to write.
#pragma once
#include "render/lights/lights.h"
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
inline MODEL makeSampleModel()
{
    return {.textures = {"$(VQ)/white"},
            .materials = {makeMaterial("paint", 0)},
            .objectFlags = VQD_OBJECTS_NAMED | VQD_OBJECTS_DYNAMIC,
            .objects = {{.name = "body", .batches = {makeTriangle("paint")}}}};
}
