/// Light records. Both kinds come from `vqResources` and differ by their resource id.
#pragma once
#include <cstdint>

#include "base/maths/maths.h"
#include "render/links/links.h"
#include "render/resources/resources.h"

struct VQ_SURFACE;
struct VQ_Texture;

struct VQ_BaseLight : VQ_BaseResource {};

struct VQ_DirectionalLight : VQ_BaseLight {
    float colour[4];
    VEC3 direction;
};

enum VQ_LIGHT_KIND : uint32_t {
    VQ_LIGHT_PERSPECTIVE_PROJECTOR,
    VQ_LIGHT_ORTHO_PROJECTOR,
    VQ_LIGHT_POINT,
    VQ_LIGHT_AMBIENT,
    VQ_LIGHT_UNSET
};
constexpr uint32_t VQ_LIGHT_ENABLED = 1;
/// Kinds of scene manager that the light's map falls on, in `projectorFlags`.
constexpr uint32_t VQ_LIGHT_ON_SCENES = 8, VQ_LIGHT_ON_OBJECTS = 0x10;

struct VQ_LIGHT : VQ_BaseLight {
    uint32_t flags;
    VQ_MTXLINK link;
    uint32_t projectorFlags;
    uint32_t kind;
    float diffuse[4];
};

VQ_LIGHT* VQ_LIGHT_init(VQ_LIGHT* light);
void VQ_LIGHT_delete(VQ_LIGHT* light);  ///< The caller gives the record back.
