// The lights of a model for vertex programs.
#include <algorithm>
#include <span>

#include "base/debug/debug.h"
#include "render/cameras/cameras.h"
#include "render/lights/lights.h"
#include "render/models/models.h"
#include "render/modifiers/modifiers_local.h"
#include "render/state/state_local.h"

namespace {

struct DIRECTIONAL_LIGHT {
    VEC3 direction;
    const float* colour;
};
/// What shines on a model.
struct FOUND_LIGHTS {
    // Each light of a model lands in at most one of the two arrays, so VQ_MODEL_LIGHTS places are
    // enough for both.
    DIRECTIONAL_LIGHT directional[VQ_MODEL_LIGHTS];
    const VQ_LIGHT* points[VQ_MODEL_LIGHTS];
    uint32_t directionalCount, pointCount;
    VEC3 ambient;

    void AddDirectional(const VEC3& direction, const float* colour)
    {
        // A black light adds nothing, and without it a program for fewer lights can do.
        if (colour[0] || colour[1] || colour[2])
            directional[directionalCount++] = {direction, colour};
    }
    void Add(const VQ_LIGHT& light);
};

void FOUND_LIGHTS::Add(const VQ_LIGHT& light)
{
    const auto& forward = light.link.world.m[2];
    switch (light.kind) {
    case VQ_LIGHT_POINT:
        points[pointCount++] = &light;
        break;
    case VQ_LIGHT_ORTHO_PROJECTOR:
        // The projector shines along its negative z axis; z is row 2 of its world matrix.
        AddDirectional({-forward[0], -forward[1], -forward[2]}, light.diffuse);
        break;
    case VQ_LIGHT_AMBIENT:
        ambient += {light.diffuse[0], light.diffuse[1], light.diffuse[2]};
        break;
    default:
        DEBUG_abortPrintf("[VQ] Encountered invalid/unimplemented VQ_LegacyLight! (type=%u)", light.kind);
    }
}

FOUND_LIGHTS findLights(const VQ_MODEL& model)
{
    FOUND_LIGHTS found = {};
    for (const VQ_BaseLight* light : model.lights) {
        if (!light)
            continue;
        if (light->typeId == VQ_ID_DIRECTIONAL_LIGHT) {
            const auto* directional = static_cast<const VQ_DirectionalLight*>(light);
            found.AddDirectional(directional->direction, directional->colour);
        } else if (light->typeId == VQ_ID_LIGHT) {
            found.Add(*static_cast<const VQ_LIGHT*>(light));
        } else {
            DEBUG_abortPrintf("[VQ] Encountered invalid/unimplemented VQ_BaseResource! (type=%d:0x%02x)", light->typeId,
                              light->typeId);
        }
    }
    if (!found.directionalCount) {
        // Later steps can thus count on at least one directional light. The black one has a
        // direction of length 1, so it can be normalised, and its colour is static, so the pointer
        // outlives this function.
        constexpr static float BLACK[4] = {};
        found.directional[found.directionalCount++] = {{-1, 0, 0}, BLACK};
    }
    return found;
}

// Gives LIGHT_METHOD_COUNT when no row has exactly these two numbers.
uint32_t findMethod(const FOUND_LIGHTS& lights)
{
    const auto* row = std::ranges::find_if(LIGHT_METHODS, [&](const LIGHT_METHOD& method) {
        return method.directional == lights.directionalCount && method.points == lights.pointCount;
    });
    return static_cast<uint32_t>(row - LIGHT_METHODS);
}

/// Leaves out point lights until there is a program for the rest.
uint32_t chooseMethod(FOUND_LIGHTS* lights)
{
    uint32_t method = findMethod(*lights);
    DEBUG_expect(method < LIGHT_METHOD_COUNT, "_lightMethod < VQ_LIGHT_SETUP_MAX",
                 "Error setting up lights, NumDirec = %u, NumPoint = %u\n", lights->directionalCount, lights->pointCount);
    // The point light found last is given up first. LIGHT_METHODS needs a row without point lights
    // for each directional count from 1 to 4, as this is where the loop has to end at the latest.
    while (method == LIGHT_METHOD_COUNT) {
        lights->pointCount--;
        method = findMethod(*lights);
    }
    return method;
}

VEC4 asVector(const float (&colour)[4])
{
    return {colour[0], colour[1], colour[2], colour[3]};
}

VEC4 mixAmbient(const float (&colour)[4], const VEC3& ambient)
{
    const auto clamp = [](float channel) { return std::min(channel, 1.0f); };
    // Only the top is clamped: 0.7 and 0.5 give 1, not 1.2. Alpha takes no ambient.
    return {clamp(colour[0] + ambient.x), clamp(colour[1] + ambient.y), clamp(colour[2] + ambient.z), clamp(colour[3])};
}

void loadDirectional(const FOUND_LIGHTS& lights, const MTX& inverseWorld, LIGHT_CONSTANTS* constants)
{
    // Filled from the end: two lights use places 4 and 3, and a fourth goes to 0. Places without a
    // light are not written.
    constexpr uint32_t PLACES[VQ_MODEL_LIGHTS] = {4, 3, 2, 0};
    const VEC3 x = MTX_getRow(inverseWorld, 0), y = MTX_getRow(inverseWorld, 1), z = MTX_getRow(inverseWorld, 2);
    for (uint32_t i = 0; i < lights.directionalCount; ++i) {
        const auto& [direction, colour] = lights.directional[i];
        // Takes the direction into object space and turns it to point at the light. A scaled world
        // changes its length, to 0.5 under a scale of 2, hence the normalising.
        VEC3 towards = -direction.x * x - direction.y * y - direction.z * z;
        VEC3_normalise(&towards, &towards);
        constants->directional[PLACES[i]] = {{towards.x, towards.y, towards.z, 1},
                                             {colour[0], colour[1], colour[2], colour[3]}};
    }
}

LIGHT_CONSTANTS::POINT asPoint(const VQ_LIGHT& light)
{
    const auto& position = light.link.world.m[3];
    return {{position[0], position[1], position[2], 1}, asVector(light.diffuse)};
}

/// Programs make highlights for the first place only. What both places share is that of the last light.
void loadPoints(const FOUND_LIGHTS& lights, LIGHT_CONSTANTS* constants)
{
    const std::span points(lights.points, lights.pointCount);
    // With powers {0, 20} the second light gets the first place and the other goes to point1. With
    // {20, 0} the order stays, the specular colour and attenuation come from the second, and the
    // power of 20 from the first, because the last has none.
    const auto shining = std::ranges::find_if(points, [](const VQ_LIGHT* light) { return light->specularPower != 0; });
    const VQ_LIGHT* first = shining == points.end() ? points.front() : *shining;
    const VQ_LIGHT& last = *points.back();
    constants->point0 = asPoint(*first);
    // The comparison serves as an index to the other light: 1 when the first was chosen, else 0.
    if (points.size() == 2)
        constants->point1 = asPoint(*points[first == points[0]]);
    constants->specular = asVector(last.specular);
    constants->attenuation = {last.attenuation[0], last.attenuation[1], last.attenuation[2], 0};
    constants->specularPower = {last.specularPower != 0 ? last.specularPower : first->specularPower, 0, 0, 0};
}

}  // namespace

// The world transform has to be set before the call, since directional lights are taken into the
// object space that it defines. Without an object or a model the constants stay untouched.
BATCH_LIGHTING VQ_MOD_setupLights(const VQ_PBATCH& batch, bool areTurned, LIGHT_CONSTANTS* constants)
{
    const VQ_OBJECT* object = batch.m_parentObject;
    if (!DEBUG_require(object, "pbatch->m_parentObject != NULL",
                       "[VQ] Parent object is NULL.  Code change required!") ||
        !DEBUG_require(object->parentModel, "pbatch->m_parentObject->parentModel != NULL",
                       "[VQ] Parent model is NULL.  Code change required!"))
        return {UNLIT_METHOD, false};

    FOUND_LIGHTS lights = findLights(*object->parentModel);
    if (areTurned)
        for (DIRECTIONAL_LIGHT& light : lights.directional)
            light.direction = -light.direction;
    const uint32_t method = chooseMethod(&lights);
    const MTX world = VQ_RS_getTransform(D3DTS_WORLD);
    MTX inverseWorld = VQ_IDENTITY;
    MTX_invert(&world, &inverseWorld);
    constants->ambient = mixAmbient(object->parentModel->colour, lights.ambient);
    loadDirectional(lights, inverseWorld, constants);
    const bool hasPoint = lights.pointCount != 0;
    if (hasPoint) {
        // Written only when there are point lights. The world matrix is transposed for the
        // registers; the inverse is not, because normals need the inverse transposed, and
        // transposing that again gives the plain inverse.
        constants->inverseWorld = inverseWorld;
        MTX_transpose(&world, &constants->world);
        if (g_draw.camera) {
            const auto& position = g_draw.camera->matrix.m[3];
            constants->camera = {position[0], position[1], position[2], 1};
        }
        loadPoints(lights, constants);
    }
    // Set for lit and unlit cases alike, so highlights do not carry over to a following batch
    // without point lights.
    g_device.d3d->SetRenderState(D3DRS_SPECULARENABLE, hasPoint && vq.rs.flags & VQ_RS_LIGHTING);
    return {method, hasPoint};
}
