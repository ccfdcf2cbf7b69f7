/// Light records. Both kinds come from `vqResources` and differ by their resource id.
#pragma once
#include <cstdint>

#include "base/maths/maths.h"
#include "render/links/links.h"
#include "render/resources/resources.h"

struct VQ_MATERIAL;
struct VQ_PBATCH;
struct VQ_SURFACE;
struct VQ_Texture;

struct VQ_BaseLight : VQ_BaseResource {
};

struct VQ_DirectionalLight : VQ_BaseLight {
    uint32_t flags;
    float colour[4];
    VEC3 direction;
    VEC3 lockedDirection;  ///< With VQ_LIGHT_LOCKED: relative to the camera; each camera sets `direction` from it.
};

enum VQ_LIGHT_KIND : uint32_t {
    VQ_LIGHT_PERSPECTIVE_PROJECTOR,
    VQ_LIGHT_ORTHO_PROJECTOR,
    VQ_LIGHT_POINT,
    VQ_LIGHT_AMBIENT,
    VQ_LIGHT_UNSET
};
constexpr uint32_t VQ_LIGHT_ENABLED = 1, VQ_LIGHT_LOCKED = 2;
constexpr uint32_t VQ_LIGHT_IN_USE = 4;  ///< Of a projector: whoever wants it sets this.

enum VQ_PROJECTOR_FLAG : uint32_t {
    VQ_LIGHT_PROJECTOR_ON = 1,
    VQ_LIGHT_PROJECTS = 2,   ///< The light is a projector: it throws its map.
    VQ_LIGHT_BORDER = 4,     ///< The map ends at its edge. Else the edge goes on for ever.
    VQ_LIGHT_ON_SCENES = 8,  ///< Kinds of scene manager that the map falls on.
    VQ_LIGHT_ON_OBJECTS = 0x10,
    VQ_LIGHT_FLAG_5 = 0x20,  ///< Kept from files; no effect.
    VQ_LIGHT_ADDITIVE = 0x40,
    VQ_LIGHT_ALPHA_AS_COLOUR = 0x80,
    VQ_LIGHT_PLAIN_MODULATE = 0x100,
    VQ_LIGHT_FLAG_9 = 0x200,  ///< Kept from files; no effect.
};

struct VQ_LIGHT : VQ_BaseLight {
    uint32_t flags;
    VQ_MTXLINK link;
    uint32_t projectorFlags;
    uint32_t kind;
    float diffuse[4];

    // Of a point light.
    float attenuation[3];  ///< Constant, linear, quadratic.
    float specularPower;
    float specular[4];

    // Of a projector.
    float nearDistance, farDistance;
    VQ_Texture *map, *attenuationMap;
    VQ_MATERIAL* mapMaterial;  ///< For whoever draws on `mapSurface`, which the map shows. Null: it shows a file.
    VQ_SURFACE* mapSurface;
    int32_t mapWidth, mapHeight;
    float aspect;
    MTX projection;                   ///< From light space to the map's coordinates,
    float staticScale, dynamicScale;  ///< and with these scales for static and for dynamic receivers.
    MTX staticProjection, dynamicProjection;

    // Of a light in the render database.
    uint32_t nameHash;
    char name[64];
    VQ_LIGHT* next;
};

VQ_LIGHT* VQ_LIGHT_init(VQ_LIGHT* light);
void VQ_LIGHT_delete(VQ_LIGHT* light);  ///< The caller gives the record back.

/// For a batch without shader modifier: makes its model's lights the device's. True when one of them is a point light.
bool VQ_LIGHT_setupBatchLights(const VQ_PBATCH* batch);
void VQ_LIGHT_specularOff();  ///< The device makes no highlights.

// ---- Projectors ----
void VQ_LIGHT_setDefaults(VQ_LIGHT* light);
void VQ_LIGHT_setPerspectiveProjector(VQ_LIGHT* light, float fieldOfView, float aspect);
void VQ_LIGHT_setOrthoProjector(VQ_LIGHT* light, float width, float height);
void VQ_LIGHT_setProjectorScales(VQ_LIGHT* light, float dynamicScale, float staticScale);
void VQ_LIGHT_createProceduralMap(VQ_LIGHT* light, VQ_MATERIAL* material, int32_t width, int32_t height);
void VQ_LIGHT_releaseProjectorMaps(VQ_LIGHT* light);
