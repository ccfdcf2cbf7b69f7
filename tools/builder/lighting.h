/// Light that does not move, for scenes: each vertex gets the colour of the light that reaches it.
#pragma once
#include <span>
#include <string>
#include <vector>

#include "tools/builder/model.h"

struct BUILD_LAMP {
    VEC3 position, colour;
    float reach;  ///< Metres; beyond them it is dark.
};
struct BUILD_LIGHTS {
    VEC3 ambient{0.2f, 0.2f, 0.2f};  ///< What all surfaces give back to each other.
    VEC3 sky{};                      ///< Falls in where nothing is in the way.
    VEC3 sunDirection{0, 0, 1}, sun{};
    std::vector<BUILD_LAMP> lamps;
};

/// What lies level at a place gets this light.
struct BUILD_LIGHT_PROBE {
    VEC3 place;
    uint32_t colour;  ///< 0xAARRGGBB
};

/// Light takes most of a build's time, and few changes touch it: it is kept under a name that says what it was made from.
struct BUILD_LIGHT_STORE {
    bool (*load)(const std::string& name, std::string& image);  ///< False: there is none.
    void (*save)(const std::string& name, const std::string& image);
};
void BUILD_setLightStore(const BUILD_LIGHT_STORE& store);  ///< Without one, all light is made anew.

/// Divides large faces, which would show no shadows. False when one is too large for that.
bool BUILD_light(std::vector<MODEL_OBJECT>& objects, const BUILD_LIGHTS& lights,
                 std::span<BUILD_LIGHT_PROBE> probes = {});
