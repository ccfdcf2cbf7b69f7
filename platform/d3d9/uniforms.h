/// The values that programs read, in groups of what changes together. In GLSL each group is an array of vec4; its record
/// here lies in memory as that array.
#pragma once
#include <cstdint>

namespace direct3d {

constexpr uint32_t STAGE_COUNT = 4, LIGHT_COUNT = 4, CONSTANT_COUNT = 96;

enum UNIFORM_GROUP : uint32_t {
    GROUP_VIEWPORT, GROUP_PROJECTION, GROUP_CAMERA, GROUP_COORDINATES, GROUP_LIGHTING, GROUP_CONSTANTS, GROUP_PIXEL,
    GROUP_COUNT,
};

struct ROW { float x, y, z, w; };

struct VIEWPORT_VALUES { float x, y, width, height; };
struct PROJECTION_VALUES { ROW columns[4]; };                ///< From the object's space to the clip space.
struct CAMERA_VALUES { ROW columns[3], normalColumns[3]; };  ///< From the object's space to the camera's.
struct COORDINATES_VALUES { ROW rows[STAGE_COUNT][4]; };
struct LIGHT_VALUES {
    ROW diffuse, specular, ambient;
    ROW position;     ///< In the camera's space; w 0: the direction towards a light far away.
    ROW attenuation;  ///< Its three factors and the range.
};
struct LIGHTING_VALUES {
    ROW diffuse, ambient, specular, emissive;  ///< The material's.
    ROW globalAmbient;
    float power, lightCount, unused[2];
    LIGHT_VALUES lights[LIGHT_COUNT];
};
struct CONSTANTS_VALUES { ROW constants[CONSTANT_COUNT]; };
struct PIXEL_VALUES {
    ROW textureFactor, fogColour;
    float fogEnd, fogScale;
    float fogByDepth;      ///< 1: fog grows with the depth, 0: with the distance.
    float alphaReference;  ///< 0 to 255
};

struct UNIFORM_ARRAY {
    const char* name;  ///< In GLSL.
    uint32_t rows;
};
constexpr UNIFORM_ARRAY UNIFORM_ARRAYS[GROUP_COUNT] = {
    {"viewport",    sizeof(VIEWPORT_VALUES) / sizeof(ROW)},
    {"projection",  sizeof(PROJECTION_VALUES) / sizeof(ROW)},
    {"camera",      sizeof(CAMERA_VALUES) / sizeof(ROW)},
    {"coordinates", sizeof(COORDINATES_VALUES) / sizeof(ROW)},
    {"lighting",    sizeof(LIGHTING_VALUES) / sizeof(ROW)},
    {"constants",   sizeof(CONSTANTS_VALUES) / sizeof(ROW)},
    {"pixel",       sizeof(PIXEL_VALUES) / sizeof(ROW)},
};

union UNIFORM_VALUES {
    VIEWPORT_VALUES viewport;
    PROJECTION_VALUES projection;
    CAMERA_VALUES camera;
    COORDINATES_VALUES coordinates;
    LIGHTING_VALUES lighting;
    CONSTANTS_VALUES constants;
    PIXEL_VALUES pixel;
};

}  // namespace direct3d
