/// The values that programs read, in blocks of what changes together. A block's record lies in memory as GLSL lays out
/// the block of the same name in vertexprograms.cpp and pixelprograms.cpp.
#pragma once
#include <cstdint>

namespace direct3d {

constexpr uint32_t STAGE_COUNT = 4, LIGHT_COUNT = 4, CONSTANT_COUNT = 96;

enum UNIFORM_BLOCK : uint32_t {
    BLOCK_VIEWPORT, BLOCK_PROJECTION, BLOCK_CAMERA, BLOCK_COORDINATES, BLOCK_LIGHTING, BLOCK_CONSTANTS, BLOCK_PIXEL,
    BLOCK_COUNT,
};

struct ROW { float x, y, z, w; };

struct VIEWPORT_BLOCK { float x, y, width, height; };
struct PROJECTION_BLOCK { ROW columns[4]; };                 ///< From the object's space to the clip space.
struct CAMERA_BLOCK { ROW columns[3], normalColumns[3]; };   ///< From the object's space to the camera's.
struct COORDINATES_BLOCK { float matrices[STAGE_COUNT][4][4]; };
struct LIGHT_RECORD {
    ROW diffuse, specular, ambient;
    ROW position;     ///< In the camera's space; w 0: the direction towards a light far away.
    ROW attenuation;  ///< Its three factors and the range.
};
struct LIGHTING_BLOCK {
    ROW diffuse, ambient, specular, emissive;  ///< The material's.
    ROW globalAmbient;
    float power;
    uint32_t lightCount, padding[2];
    LIGHT_RECORD lights[LIGHT_COUNT];
};
struct CONSTANTS_BLOCK { ROW constants[CONSTANT_COUNT]; };
struct PIXEL_BLOCK {
    ROW textureFactor, fogColour;
    float fogEnd, fogScale;
    float fogByDepth;      ///< 1: fog grows with the depth, 0: with the distance.
    float alphaReference;  ///< 0 to 255
};

}  // namespace direct3d
