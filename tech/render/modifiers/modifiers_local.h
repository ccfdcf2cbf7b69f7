/// What the shader modifiers have in common: the constants of their vertex programs, and the steps that fill them.
/// A matrix is stored transposed, so that a program turns a vector with one product a register.
#pragma once
#include <cstddef>

#include "base/maths/maths.h"
#include "render/batches/batches.h"
#include "render/modifiers/modifiers.h"
#include "render/state/devicestate.h"

extern VQ_MODIFIER g_skinning, g_receivers[3];

struct VQ_MATERIAL_RPASS;

// ---- Passes of materials --------------------------------------------------------------------------------------------

void VQ_MOD_freeShaders(VQ_VSHADER** shaders, size_t count);

// ---- Lights ---------------------------------------------------------------------------------------------------------

/// Combinations of lights that there are vertex programs for. Without any light, a black one shines.
struct LIGHT_METHOD {
    const char* name;  ///< In the names of the programs.
    uint32_t directional, points;
};
constexpr LIGHT_METHOD LIGHT_METHODS[] = {
    {"0", 0, 0},     {"1D", 1, 0},    {"2D", 2, 0},    {"3D", 3, 0},    {"4D", 4, 0},
    {"1D_1P", 1, 1}, {"1D_2P", 1, 2}, {"2D_1P", 2, 1}, {"2D_2P", 2, 2}, {"3D_1P", 3, 1},
};
constexpr uint32_t LIGHT_METHOD_COUNT = 10, UNLIT_METHOD = 0;

/// 21 registers. Directional lights come from the back, point lights from the front.
struct LIGHT_CONSTANTS {
    struct DIRECTIONAL {
        VEC4 direction, colour;
    };  ///< The direction towards the light, in object space.
    struct POINT {
        VEC4 position, colour;
    };  ///< In the world.

    VEC4 ambient;
    // Only with point lights.
    MTX inverseWorld;  ///< As it is: normals need it so.
    MTX world;
    VEC4 camera;

    union {
        DIRECTIONAL directional[5];  ///< The first light in [4], then [3], [2] and [0].
        struct {
            POINT point0;  ///< The one that makes highlights.
            VEC4 specular, attenuation;
            POINT point1;
        };
    };
    VEC4 specularPower;
};
static_assert(sizeof(LIGHT_CONSTANTS) == 21 * sizeof(VEC4));

struct BATCH_LIGHTING {
    uint32_t method;
    bool hasPointLight;
};
/// Of the model that the batch belongs to. Also switches the device's highlights.
BATCH_LIGHTING VQ_MOD_setupLights(const VQ_PBATCH& batch, bool areTurned, LIGHT_CONSTANTS* constants);

// ---- Bones ----------------------------------------------------------------------------------------------------------

constexpr int32_t MAX_WEIGHTS = 4;                            ///< Bones that a vertex follows.
constexpr uint32_t SKINNING_MATRICES = 40, MAX_PALETTE = 13;  ///< The register of the first; vs_1_1 ends with c95.
constexpr VEC4 REGISTERS_PER_BONE = {4, 4, 4, 4};

void VQ_MOD_setupBones(const VQ_PBATCH& batch, MTX (&palette)[MAX_PALETTE]);

// ---- Drawing --------------------------------------------------------------------------------------------------------

/// Sends the registers from c0 on; of the bones, those that the batch has.
void VQ_MOD_sendConstants(const VEC4* registers, const VQ_PBATCH& batch);
/// Binds the program and the bones. From now on texture stages read what the program writes for them. False when its
/// file was missing.
bool VQ_MOD_beginProgram(const VQ_PBATCH& batch, uint32_t pass, VQ_VSHADER* shader);
/// Texture stages read again what the pass says.
void VQ_MOD_endProgram(const VQ_PBATCH& batch, uint32_t pass);
void VQ_MOD_drawWithoutProgram(VQ_PBATCH* batch, uint32_t pass);  ///< As if the pass had no modifier.
