// The maps that lights throw.
#include <cmath>

#include "base/debug/debug.h"
#include "render/lights/lights.h"
#include "render/materials/materials.h"
#include "render/surfaces/surfaces.h"
#include "render/textures/textures.h"

namespace {

// Scales the map's two axes and leaves depth alone. A factor of 2 doubles the coordinates, so the
// map covers half the width and height.
MTX scale(const MTX& projection, float factor)
{
    MTX scaled = projection;
    scaled.m[0][0] *= factor;
    scaled.m[1][1] *= factor;
    return scaled;
}

/// A projector without any extent, whose scale would be infinite, throws nothing.
void setProjection(VQ_LIGHT* light, VQ_LIGHT_KIND kind, const MTX& projection)
{
    const auto& m = projection.m;
    // A zero width, a zero angle or equal near and far distances divide by zero above, which shows
    // here as infinity or NaN.
    const bool hasExtent = std::isfinite(m[0][0]) && std::isfinite(m[1][1]) && std::isfinite(m[2][2]);
    if (!hasExtent && light->projectorFlags & VQ_LIGHT_PROJECTS) {
        DEBUG_printf("[VQ] Projector %s has no extent: it is switched off\n", light->name);
        light->projectorFlags &= ~VQ_LIGHT_PROJECTS;
    }
    light->kind = kind;
    light->projection = hasExtent ? projection : MTX{};
    // Passes the scales that the light already has, just to derive both receiver matrices from the
    // new projection.
    VQ_LIGHT_setProjectorScales(light, light->dynamicScale, light->staticScale);
}

}  // namespace

void VQ_LIGHT_setDefaults(VQ_LIGHT* light)
{
    for (MTX* matrix : {&light->link.world, &light->projection, &light->staticProjection, &light->dynamicProjection})
        MTX_identity(matrix);
    light->staticScale = light->dynamicScale = 1;
    light->projectorFlags = (light->projectorFlags | VQ_LIGHT_ADDITIVE) & ~VQ_LIGHT_FLAG_9;
}

// Takes the angle in radians and reads the near and far distances, so set those first.
void VQ_LIGHT_setPerspectiveProjector(VQ_LIGHT* light, float fieldOfView, float aspect)
{
    // The root shares the aspect between both axes. At 90 degrees the tangent is 1: aspect 1 gives
    // -0.5 and 0.5, aspect 4 gives -0.25 and 1.
    const float tangent = std::tan(fieldOfView * 0.5f), root = std::sqrt(aspect);
    MTX projection = {};
    projection.m[0][0] = -1 / (2 * tangent * root);
    projection.m[1][1] = root / (2 * tangent);
    projection.m[2][2] = light->farDistance / (light->farDistance - light->nearDistance);
    // Puts the depth into w, so that the division by w makes the map grow with distance.
    projection.m[2][3] = 1;
    light->aspect = aspect;
    setProjection(light, VQ_LIGHT_PERSPECTIVE_PROJECTOR, projection);
}

void VQ_LIGHT_setOrthoProjector(VQ_LIGHT* light, float width, float height)
{
    MTX projection = {};
    // A width of 4 gives 0.25, so the edge at x = 2 lands on 0.5.
    projection.m[0][0] = 1 / width;
    projection.m[1][1] = -1 / height;
    projection.m[2][2] = 1;
    projection.m[3][3] = 1;
    setProjection(light, VQ_LIGHT_ORTHO_PROJECTOR, projection);
}

void VQ_LIGHT_setProjectorScales(VQ_LIGHT* light, float dynamicScale, float staticScale)
{
    light->dynamicScale = dynamicScale;
    light->staticScale = staticScale;
    // Both start from the unscaled projection, so repeated calls do not multiply up.
    light->dynamicProjection = scale(light->projection, dynamicScale);
    light->staticProjection = scale(light->projection, staticScale);
}

void VQ_LIGHT_createProceduralMap(VQ_LIGHT* light, VQ_MATERIAL* material, int32_t width, int32_t height)
{
    light->mapMaterial = material;
    light->mapWidth = width;
    light->mapHeight = height;
    // The description holds 16-bit sizes, so width and height must not exceed 32767.
    VQ_SURFACEDESC desc = {.flags = VQ_SURFACEDESC_HAS_COLOR | VQ_SURFACEDESC_IS_RENDER_TARGET,
                           .width = static_cast<int16_t>(width),
                           .height = static_cast<int16_t>(height),
                           .colourFormat = D3DFMT_A8R8G8B8};
    light->mapSurface = VQ_SURFACE_create(&desc);
    if (light->mapSurface)
        light->map = VQ_TEXTURE_createFromSurface(light->mapSurface, "Procedural projector map");
}

void VQ_LIGHT_releaseProjectorMaps(VQ_LIGHT* light)
{
    // The material tells where the map came from: a procedural map is deleted directly, while one
    // from a file goes back to the database.
    if (light->mapMaterial) {
        VQ_TEXTURE_delete(light->map);
        VQ_MATERIAL_release(light->mapMaterial);
    } else if (light->map) {
        VQ_DB_deleteTexture(light->map);
    }
    // The surface goes after the texture that was made from it.
    if (light->mapSurface)
        VQ_SURFACE_delete(light->mapSurface);
    if (light->attenuationMap)
        VQ_DB_deleteTexture(light->attenuationMap);
    // With the pointers cleared, a second call finds nothing to release.
    light->map = light->attenuationMap = nullptr;
    light->mapMaterial = nullptr;
    light->mapSurface = nullptr;
}
