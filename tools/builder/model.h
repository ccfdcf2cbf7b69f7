/// Writes model files. All vertices have the same layout: position, normal, colour and one uv set; those of a skinned
/// batch follow two bones each.
#pragma once
#include <cstdint>
#include <string>
#include <vector>

#include "render/database/vqdformat.h"

struct MODEL_PASS {
    vqd_m_rp states = {.depthTest = 1, .depthWrite = 1};  ///< Without the sizes.
    std::string modifier;
    std::vector<vqd_m_rp_stage> stages;
};
struct MODEL_MATERIAL {
    std::string name;
    std::vector<uint32_t> data;  ///< Texture-coordinate commands, which stages refer to.
    std::vector<MODEL_PASS> passes;
    int32_t sortPriority = 0;
};

struct MODEL_VERTEX {
    VEC3 position, normal;
    uint32_t colour;  ///< 0xAARRGGBB
    float u, v;
};
struct MODEL_VERTEX_BONES {
    float weights[2];
    float indices[2];  ///< Into the batch's bones.
};
/// Triangles of one material.
struct MODEL_BATCH {
    std::string material;
    std::vector<MODEL_VERTEX> vertices;
    std::vector<uint32_t> indices;  ///< A file has room for 16 bits of each.
    std::vector<MODEL_VERTEX_BONES> vertexBones;  ///< One for each vertex, or none at all.
    std::vector<int32_t> bones;                   ///< Of the model.
};
struct MODEL_OBJECT {
    std::string name;
    MTX matrix = {{{1, 0, 0, 0}, {0, 1, 0, 0}, {0, 0, 1, 0}, {0, 0, 0, 1}}};
    std::vector<MODEL_BATCH> batches;
    std::string place = {};  ///< Where a text describes it, for messages: "rooms.level, line 12: ".
};
struct BUILD_MODEL {
    std::vector<std::string> textures, localTextures;  ///< Names as the program knows them.
    std::vector<MODEL_MATERIAL> materials;
    std::vector<MTX> bones;  ///< Inverse bind poses.
    uint32_t objectFlags;    ///< VQD_OBJECTS
    std::vector<MODEL_OBJECT> objects;
    std::vector<vqd_light> lights;
};

using AXIS = float VEC3::*;

struct MODEL_BOX {
    VEC3 minimum, maximum;

    void Add(const MODEL_BOX& other);
    bool Contains(const VEC3& point) const;
    VEC3 GetCentre() const { return (minimum + maximum) * 0.5f; }
    void GetCorners(VEC3 (&corners)[8]) const;
    AXIS FindLongestSide() const;
};
MODEL_BOX BUILD_getBox(const MODEL_BATCH& batch);
MODEL_BOX BUILD_getBox(const MODEL_OBJECT& object);

std::string BUILD_modelFile(const BUILD_MODEL& model);
