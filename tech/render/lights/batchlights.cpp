// Lights of the fixed-function pipeline.
#include <algorithm>

#include "base/debug/debug.h"
#include "render/lights/lights.h"
#include "render/models/models.h"
#include "render/state/state_local.h"

namespace {

/// What a kind of light does not set stays as the light before it left it: looks have been tuned with that.
constinit D3DLIGHT9 s_lights[VQ_MODEL_LIGHTS] = {};
// Set by point lights alone. With several on one model the last slot wins, and a model without any
// leaves the value as it was.
constinit float s_specularPower = 0;

constexpr D3DCOLORVALUE asColour(const float (&colour)[4])
{
    return {colour[0], colour[1], colour[2], colour[3]};
}

void setMaterial()
{
    // White passes the colours of the lights through unchanged.
    constexpr D3DCOLORVALUE WHITE = {1, 1, 1, 1};
    const D3DMATERIAL9 material = {.Diffuse = WHITE, .Ambient = WHITE, .Specular = WHITE, .Power = s_specularPower};
    IDirect3DDevice9* device = g_device.d3d;
    device->SetMaterial(&material);
    // Without it the pipeline would ignore the vertex colour that serves as emissive light below.
    device->SetRenderState(D3DRS_COLORVERTEX, TRUE);
    // Direct3D by default takes diffuse and specular from the vertex colours, which would tint the
    // lights, so the sources are set to the material.
    device->SetRenderState(D3DRS_AMBIENTMATERIALSOURCE, D3DMCS_MATERIAL);
    device->SetRenderState(D3DRS_DIFFUSEMATERIALSOURCE, D3DMCS_MATERIAL);
    device->SetRenderState(D3DRS_SPECULARMATERIALSOURCE, D3DMCS_MATERIAL);
    // Light that was baked into vertices is added to the others.
    device->SetRenderState(D3DRS_EMISSIVEMATERIALSOURCE, D3DMCS_COLOR1);
}

void setDirectional(const VQ_DirectionalLight& light, D3DLIGHT9* out)
{
    VEC3 direction;
    // A copy is normalised, and the light keeps its own length.
    VEC3_normalise(&light.direction, &direction);
    out->Type = D3DLIGHT_DIRECTIONAL;
    out->Diffuse = asColour(light.colour);
    out->Direction = {direction.x, direction.y, direction.z};
}

void setPoint(const VQ_LIGHT& light, D3DLIGHT9* out)
{
    // Row 3 of the world matrix is the translation.
    const auto& position = light.link.world.m[3];
    s_specularPower = light.specularPower;
    out->Type = D3DLIGHT_POINT;
    out->Diffuse = asColour(light.diffuse);
    out->Specular = asColour(light.specular);
    out->Position = {position[0], position[1], position[2]};
    // Direct3D divides the light by a0 + a1 * d + a2 * d * d: with 1, 0 and 0.01, a distance of 10
    // leaves half.
    out->Attenuation0 = light.attenuation[0];
    out->Attenuation1 = light.attenuation[1];
    out->Attenuation2 = light.attenuation[2];
}

bool isPoint(const VQ_BaseLight& light)
{
    // The id is tested first, because a directional light has no `kind` to read.
    return light.typeId == VQ_ID_LIGHT && static_cast<const VQ_LIGHT&>(light).kind == VQ_LIGHT_POINT;
}

/// False for a light that does not shine on batches.
bool fillLight(const VQ_BaseLight& light, D3DLIGHT9* out)
{
    constexpr float RANGE = 5000;
    out->Range = RANGE;
    if (light.typeId == VQ_ID_DIRECTIONAL_LIGHT)
        setDirectional(static_cast<const VQ_DirectionalLight&>(light), out);
    else if (light.typeId != VQ_ID_LIGHT)
        DEBUG_abortPrintf("[VQ] Encountered invalid/unimplemented VQ_BaseResource! (type=%d:0x%02x)", light.typeId,
                          light.typeId);
    else if (isPoint(light))
        setPoint(static_cast<const VQ_LIGHT&>(light), out);
    else
        return false;
    return true;
}

}  // namespace

void VQ_LIGHT_specularOff()
{
    g_device.d3d->SetRenderState(D3DRS_SPECULARENABLE, FALSE);
}

// Works on the lights of the batch's model, slot by slot. If the parent object or model is missing
// it returns false before it touches the device.
bool VQ_LIGHT_setupBatchLights(const VQ_PBATCH* batch)
{
    const VQ_OBJECT* object = batch->m_parentObject;
    if (!DEBUG_require(object, "pbatch->m_parentObject != NULL",
                       "[VQ] Parent object is NULL.  Code change required!") ||
        !DEBUG_require(object->parentModel, "pbatch->m_parentObject->parentModel != NULL",
                       "[VQ] Parent model is NULL.  Code change required!"))
        return false;
    const VQ_MODEL& model = *object->parentModel;
    IDirect3DDevice9* device = g_device.d3d;
    // Moves on by one for each light present, whereas `slot` also counts gaps. With the lights
    // {null, A, B}, A fills record 0 for device slot 1, and B fills record 1 for slot 2.
    D3DLIGHT9* next = s_lights;
    bool hasPoint = false;
    for (DWORD slot = 0; slot < VQ_MODEL_LIGHTS; ++slot) {
        const VQ_BaseLight* light = model.lights[slot];
        const bool shines = light && fillLight(*light, next);
        if (shines)
            device->SetLight(slot, next);
        // Also runs for empty slots, to switch off what an earlier batch enabled there.
        device->LightEnable(slot, shines);
        hasPoint |= light && isPoint(*light);
        // A light that does not shine still uses up its record.
        next += light != nullptr;
    }
    // Must follow the loop, in which point lights set the specular power.
    setMaterial();
    device->SetRenderState(D3DRS_SPECULARENABLE, hasPoint && vq.rs.flags & VQ_RS_LIGHTING);
    // Limits only the upper end: 1.5 becomes 1.
    const auto channel = [&](int index) { return std::min(model.colour[index], 1.0f); };
    device->SetRenderState(D3DRS_AMBIENT, VQ_packColour(channel(0), channel(1), channel(2), channel(3)));
    return hasPoint;
}
