// Projected receivers are drawn as a surface with its own light, then once more for each light and each pair of
// shadows.
#include <algorithm>

#include "render/drawing/drawing.h"
#include "render/lights/lights.h"
#include "render/materials/materials.h"
#include "render/models/models.h"
#include "render/modifiers/receivers_local.h"
#include "render/projectors/projectors.h"
#include "render/shaders/shaders.h"
#include "render/state/state_local.h"

namespace {

constinit bool s_isFlat = false;  ///< Surfaces are drawn without light and projections.
// Read when a batch begins, while s_isFlat is read when it is drawn. A change therefore reaches
// the batches begun after it.
constinit bool s_areLightsTurned = false;

// ---- Constants ------------------------------------------------------------------------------------------------------

struct PROJECTOR_SHAPE {
    float perspective, parallel;  ///< One of them is 1, the other 0.
    // The second is the near distance divided by the far one, 0 for a light without a far
    // distance.
    float near, nearByFar;
};

// A picture of the vertex registers from c0 on: projectors in c1 to c13, lights in c14 to c34, the
// zero in c35, the combined matrix in c36 to c39, bones in c40 to c91, places in c93 and c94.
// Moving or resizing a member shifts what the programs read.
struct RECEIVER_CONSTANTS {
    VEC4 registersPerBone;
    struct {
        MTX toMap[2];  ///< From the object's space.
        VEC4 colours[2];
        float offsetU, offsetV;
        PROJECTOR_SHAPE shapes[2];
        // Fills the last register: 2 offsets, 2 shapes of 4 floats and these 2 make 12 floats, or
        // three registers.
        float unused[2];
    } projectors;
    LIGHT_CONSTANTS lights;
    VEC4 zero;
    MTX worldViewProjection;
    MTX palette[MAX_PALETTE];
    VEC4 unused;
    VEC4 places[2];  ///< Of the projectors in the object's space; with w 0, the direction towards them.
};
// 1 + 13 + 21 + 1 + 4 registers come before the bones, which makes 40.
static_assert(offsetof(RECEIVER_CONSTANTS, palette) == SKINNING_MATRICES * sizeof(VEC4));
constinit RECEIVER_CONSTANTS s_constants = {.registersPerBone = REGISTERS_PER_BONE,
                                            .projectors = {.offsetU = 0.5f, .offsetV = 0.5f}};
constinit BATCH_LIGHTING s_lighting = {};  ///< Of the batch that was begun last.

// Leads from the vertices of a batch to the projector's map. Those of a static batch are taken as
// world positions, so the world matrix comes in for dynamic ones alone, and each kind has its own
// projection in the light.
MTX getProjection(const VQ_LIGHT& light, bool isDynamic, const MTX& world)
{
    MTX matrix;
    MTX_invertOrtho(&light.link.world, &matrix);
    if (isDynamic)
        MTX_mul(&world, &matrix, &matrix);
    // The world matrix has to be multiplied in before this, since vectors are rows here and meet
    // the leftmost matrix first.
    MTX_mul(&matrix, isDynamic ? &light.dynamicProjection : &light.staticProjection, &matrix);
    MTX_transpose(&matrix, &matrix);
    return matrix;
}

// Turns the light's position, or its third axis for a parallel projector, into the object's space.
// With w 0 the last row of the matrix drops out, so moving the object does not change a direction.
VEC4 getPlace(const VQ_LIGHT& light, const MTX& toObject)
{
    const bool isPlace = light.kind == VQ_LIGHT_PERSPECTIVE_PROJECTOR;
    const VEC3 row = MTX_getRow(light.link.world, isPlace ? 3 : 2);
    const float w = isPlace ? 1 : 0;
    const VEC3 place = row.x * MTX_getRow(toObject, 0) + row.y * MTX_getRow(toObject, 1) +
                       row.z * MTX_getRow(toObject, 2) + w * MTX_getRow(toObject, 3);
    return {place.x, place.y, place.z, w};
}

/// The programs divide by the near distance, and by its difference from the far one.
PROJECTOR_SHAPE getShape(const VQ_LIGHT& light)
{
    const float perspective = light.kind == VQ_LIGHT_PERSPECTIVE_PROJECTOR ? 1 : 0;
    // Keeps the divisor above zero: a near distance of 0 becomes 0.001.
    const float near = std::max(light.nearDistance, 0.001f);
    // Near 1 and far 10 give 0.1. Equal distances would give 1 and so no difference to divide by,
    // hence the limit of 0.999. Without a far distance the ratio is 0, as if the light reached
    // endlessly.
    return {perspective, 1 - perspective, near, light.farDistance > 0 ? std::min(near / light.farDistance, 0.999f) : 0};
}

/// One or two projectors; the second may be null.
void sendProjectors(const VQ_LIGHT* a, const VQ_LIGHT* b, const VQ_PBATCH& batch)
{
    constexpr uint32_t FIRST = 1, PLACES = 93;
    static_assert(offsetof(RECEIVER_CONSTANTS, projectors) == FIRST * sizeof(VEC4) &&
                  offsetof(RECEIVER_CONSTANTS, places) == PLACES * sizeof(VEC4));
    auto& constants = s_constants.projectors;
    const MTX world = VQ_RS_getTransform(D3DTS_WORLD);
    MTX toObject = VQ_IDENTITY;
    MTX_invert(&world, &toObject);
    const bool isDynamic = batch.m_parentObject->flags & VQ_OBJECT_FLAG_IS_DYNAMIC;
    for (int i = 0; i < 2; ++i) {
        // Without a second projector both slots describe the first, so no values of an earlier
        // draw stay in the registers.
        const VQ_LIGHT& light = i && b ? *b : *a;
        constants.toMap[i] = getProjection(light, isDynamic, world);
        constants.colours[i] = {light.diffuse[0], light.diffuse[1], light.diffuse[2], light.diffuse[3]};
        constants.shapes[i] = getShape(light);
        s_constants.places[i] = getPlace(light, toObject);
    }
    // Sends c1 to c13 over what VQ_MOD_sendConstants put there for the batch. The places follow on
    // their own because the bones lie in between.
    g_device.d3d->SetVertexShaderConstantF(FIRST, &constants.toMap[0].m[0][0], sizeof constants / sizeof(VEC4));
    g_device.d3d->SetVertexShaderConstantF(PLACES, &s_constants.places[0].x, 2);
}

// ---- Texture stages -------------------------------------------------------------------------------------------------

struct OPERATION {
    D3DTEXTUREOP operation;
    DWORD argument1, argument2;
    // D3DTA_TEMP instead keeps the result aside for a later stage and leaves the current colour as
    // it was.
    DWORD result = D3DTA_CURRENT;
};
// The second argument is ignored by D3DTOP_SELECTARG1 and just fills the field.
constexpr OPERATION PASS_ON = {D3DTOP_SELECTARG1, D3DTA_CURRENT, D3DTA_CURRENT},
                    TIMES_CURRENT = {D3DTOP_MODULATE, D3DTA_TEXTURE, D3DTA_CURRENT},
                    TIMES_DIFFUSE = {D3DTOP_MODULATE, D3DTA_TEXTURE, D3DTA_DIFFUSE},
                    TIMES_SPECULAR = {D3DTOP_MODULATE, D3DTA_TEXTURE, D3DTA_SPECULAR};

/// The alpha is that of the surface, where one is drawn.
void setStage(uint32_t stage, const OPERATION& operation)
{
    _D3D_VQ_RENDER_setColourOp(stage, operation.operation);
    _D3D_VQ_RENDER_setColourArg1(stage, operation.argument1);
    _D3D_VQ_RENDER_setColourArg2(stage, operation.argument2);
    _D3D_VQ_RENDER_setAlphaOp(stage, D3DTOP_SELECTARG1);
    // In stage 0 the current value is the diffuse colour, so there the vertex program's alpha is
    // passed on.
    _D3D_VQ_RENDER_setAlphaArg1(stage, D3DTA_CURRENT);
    _D3D_VQ_RENDER_setResultArg(stage, operation.result);
}

void setSampler(uint32_t stage, VQ_Texture* texture, uint32_t address, uint32_t magFilter)
{
    // White leaves a product as it is, so a light without a map or a fading texture still works in
    // the same stages.
    _D3D_VQ_RENDER_setTexture(stage, texture ? texture : vq.whiteTexture);
    _D3D_VQ_RENDER_setTexAddressU(stage, address);
    _D3D_VQ_RENDER_setTexAddressV(stage, address);
    _D3D_VQ_RENDER_setTexMinFilter(stage, VQ_MIN_POINT);
    _D3D_VQ_RENDER_setTexMagFilter(stage, magFilter);
}

/// The map in this stage, and the fading in the next.
void setMaps(uint32_t stage, const VQ_LIGHT& light, const VQ_PBATCH& batch)
{
    // Both the light must ask for a border and the device must offer it; otherwise the edge texels
    // are stretched outwards. Repeating goes before either.
    const bool hasBorder = light.projectorFlags & VQ_LIGHT_BORDER && g_device.hasBorderAddressing;
    const uint32_t address = VQ_PROJECTOR_repeats(light, batch) ? VQ_ADDRESS_WRAP
                             : hasBorder                        ? VQ_ADDRESS_BORDER
                                                                : VQ_ADDRESS_CLAMP;
    setSampler(stage, light.map, address, VQ_MAG_LINEAR);
    // Has the coordinates divided by the fourth one for each pixel, which makes the map grow with
    // the distance. Parallel projectors need no division.
    if (light.kind == VQ_LIGHT_PERSPECTIVE_PROJECTOR)
        _D3D_VQ_RENDER_setTexTransformFlags(stage, D3DTTFF_COUNT4 | D3DTTFF_PROJECTED);
    // Clamped, so that beyond either end the outermost texel goes on, where wrapping would begin
    // the fading anew.
    setSampler(stage + 1, light.attenuationMap, VQ_ADDRESS_CLAMP, VQ_MAG_POINT);
}

// ---- Drawing --------------------------------------------------------------------------------------------------------

/// A batch while it is drawn in one pass.
struct RECEIVER_DRAW {
    VQ_PBATCH* batch;
    uint32_t passId;
    // This and the shaders are references into the material, so the struct must not outlive the
    // drawing of the batch.
    const VQ_MATERIAL_RPASS& pass;
    uint32_t variant;
    const RECEIVER_SHADERS& shaders;

    bool Begin(uint32_t program) const
    {
        // Despite its name, hasExtraStream serves as a number here: the bones of a vertex, 0 to 4,
        // choose the row. False means that the program is missing and nothing may be drawn with
        // it.
        return VQ_MOD_beginProgram(*batch, passId, shaders.programs[batch->hasExtraStream][program]);
    }
    void Finish(VQ_PShader* pixelShader) const
    {
        _D3D_VQ_RENDER_setPixelShader(pixelShader);
        VQ_RENDER_drawPBatchStreams(batch, passId);
        // A pixel program left bound would override the texture stages of the next draw.
        _D3D_VQ_RENDER_setPixelShader(nullptr);
    }
};

/// Most lights are as dark on a dark surface as it is; some show as they are.
bool showsSurface(const VQ_LIGHT& light)
{
    return !(light.projectorFlags & (VQ_LIGHT_ALPHA_AS_COLOUR | VQ_LIGHT_PLAIN_MODULATE));
}

void drawSurface(const RECEIVER_DRAW& draw)
{
    const bool isLit = !s_isFlat && !(draw.pass.flags & VQ_RPASS_UNLIT);
    // Lighting methods have the same order as the programs in a row: method 5, one directional and
    // one point light, is SURFACE + 5. Unlit surfaces take the first of the row.
    if (!draw.Begin(SURFACE + (isLit ? s_lighting.method : UNLIT_METHOD)))
        return VQ_MOD_drawWithoutProgram(draw.batch, draw.passId);
    // Highlights come from the point light, so the second program needs both a lit pass and such a
    // light. In variant 1 the entries are null and the texture stages set up for the pass do the
    // work.
    draw.Finish(s_isFlat ? nullptr : draw.shaders.surface[isLit && s_lighting.hasPointLight]);
}

/// Keeps the surface in its own light aside, and begins anew with the projected light's colour.
void setSurfaceTwice(const VQ_MATERIAL_STAGE& texture)
{
    OPERATION surface = TIMES_DIFFUSE;
    // Colour and alpha both go to the temporary register, so the alpha made below is found there
    // again by the last stage.
    surface.result = D3DTA_TEMP;
    setStage(0, surface);
    // Replaces the alpha that setStage has just chosen, so this must come after it.
    _D3D_VQ_RENDER_setAlphaOp(0, D3DTOP_MODULATE);
    _D3D_VQ_RENDER_setAlphaArg1(0, D3DTA_TEXTURE);
    _D3D_VQ_RENDER_setAlphaArg2(0, D3DTA_DIFFUSE);
    // The same texture again, with the sampling of the first stage, since stage 1 multiplies it by
    // the projected light in the specular colour.
    _D3D_VQ_RENDER_setTexture(1, vq.rs.tex[0].texture);
    _D3D_VQ_RENDER_setTexAddressU(1, texture.addressU);
    _D3D_VQ_RENDER_setTexAddressV(1, texture.addressV);
    _D3D_VQ_RENDER_setTexMinFilter(1, texture.minFilter);
    _D3D_VQ_RENDER_setTexMagFilter(1, texture.magFilter);
    setStage(1, TIMES_SPECULAR);
}

/// Surface x own light + surface x projected light.
void drawSurfaceInLight(const RECEIVER_DRAW& draw, const VQ_LIGHT& light)
{
    // The flat switch needs no test: flat drawing passes no links on and so does not come here.
    const bool isLit = !(draw.pass.flags & VQ_RPASS_UNLIT);
    if (!draw.Begin(SURFACE_IN_LIGHT + (isLit ? s_lighting.method : UNLIT_METHOD)))
        return VQ_MOD_drawWithoutProgram(draw.batch, draw.passId);
    VQ_LIGHT_specularOff();  // in place of the highlight comes the projected light's colour
    sendProjectors(&light, nullptr, *draw.batch);
    setSurfaceTwice(draw.pass.stages[0]);
    setMaps(2, light, *draw.batch);
    setStage(2, TIMES_CURRENT);
    // Adds argument 0 to the product of the others. With 0.3 kept aside, 0.4 from surface, light
    // and map, and a fading of 0.5, the pixel gets 0.3 + 0.5 x 0.4 = 0.5.
    setStage(3, {D3DTOP_MULTIPLYADD, D3DTA_TEXTURE, D3DTA_CURRENT});
    _D3D_VQ_RENDER_setColourArg0(3, D3DTA_TEMP);
    // The current alpha has come through the stages of the light; that of the surface is in the
    // temporary register.
    _D3D_VQ_RENDER_setAlphaArg1(3, D3DTA_TEMP);
    draw.Finish(nullptr);
}

/// Draws only where the projectors reach the batch. False: that is nowhere.
bool limitToReach(const VQ_PBATCH& batch, std::initializer_list<const VQ_LIGHT*> lights)
{
    const RECT reach = VQ_PROJECTOR_findReach({lights.begin(), lights.size()}, batch);
    // A rectangle without width stands for no reach at all, and the caller then skips the draw.
    if (reach.left == reach.right)
        return false;
    g_device.d3d->SetScissorRect(&reach);
    return true;
}

void drawLight(const RECEIVER_DRAW& draw, const VQ_LIGHT& light)
{
    // The reach is tested first, so a light that misses the batch costs no change of program. When
    // the program is missing the light is left out, as the surface itself has been drawn already.
    if (!limitToReach(*draw.batch, {&light}) || !draw.Begin(PROJECTED_LIGHT))
        return;
    sendProjectors(&light, nullptr, *draw.batch);
    const bool hasSurface = showsSurface(light);
    // The specular colour carries the projected light. It is multiplied by the surface's texture,
    // or taken alone for lights that show as they are.
    setStage(0, hasSurface ? TIMES_SPECULAR : OPERATION{D3DTOP_SELECTARG1, D3DTA_SPECULAR, D3DTA_SPECULAR});
    setStage(1, PASS_ON);
    if (!vq.rs.tex[1].texture)
        _D3D_VQ_RENDER_setTexture(1, vq.whiteTexture);
    setMaps(2, light, *draw.batch);
    setStage(2, TIMES_CURRENT);
    // Spreads the map's alpha over the three colours: 0.25 becomes a grey of 0.25.
    if (light.projectorFlags & VQ_LIGHT_ALPHA_AS_COLOUR)
        _D3D_VQ_RENDER_setColourArg1(2, D3DTA_TEXTURE | D3DTA_ALPHAREPLICATE);
    setStage(3, TIMES_CURRENT);
    _D3D_VQ_RENDER_setBlendMode(VQ_BLEND_ADD_MASKED);
    draw.Finish(hasSurface ? draw.shaders.light : nullptr);
}

/// One shadow, or two at once.
void drawShadows(const RECEIVER_DRAW& draw, const VQ_LIGHT& a, const VQ_LIGHT* b)
{
    // The list has a fixed length of two, so a single shadow is named twice.
    if (!limitToReach(*draw.batch, {&a, b ? b : &a}) || !draw.Begin(b ? TWO_SHADOWS : ONE_SHADOW))
        return;
    sendProjectors(&a, b, *draw.batch);
    setMaps(0, a, *draw.batch);
    setStage(0, TIMES_DIFFUSE);
    OPERATION first = TIMES_CURRENT;
    // With two shadows the first waits in the temporary register while stage 2 starts afresh from
    // the specular colour, which carries the second one's.
    first.result = b ? D3DTA_TEMP : D3DTA_CURRENT;
    setStage(1, first);
    if (b) {
        setMaps(2, *b, *draw.batch);
        setStage(2, TIMES_SPECULAR);
        // Sums both shadows, so that one subtraction takes away the two: 0.3 and 0.2 darken by
        // 0.5.
        setStage(3, {D3DTOP_MULTIPLYADD, D3DTA_TEXTURE, D3DTA_CURRENT});
        _D3D_VQ_RENDER_setColourArg0(3, D3DTA_TEMP);
    } else {
        // A disabled stage ends the chain. Otherwise stages 2 and 3 would still work with settings
        // from before.
        _D3D_VQ_RENDER_setColourOp(2, D3DTOP_DISABLE);
        _D3D_VQ_RENDER_setAlphaOp(2, D3DTOP_DISABLE);
    }
    // A shadow that comes right after an opaque surface does not ask for its alpha.
    const bool isFirst = draw.variant == 1 && !b && vq.rs.blendMode == VQ_BLEND_OFF;
    // The blend mode tested above is still the surface's as long as no projection has been drawn.
    // A light or an earlier pair of shadows has changed it, and then the masked form is taken.
    _D3D_VQ_RENDER_setBlendMode(isFirst ? VQ_BLEND_SUBTRACT : VQ_BLEND_SUB_MASKED);
    draw.Finish(nullptr);
}

/// Light and shadow lie exactly on the surface: not in its holes, where the alpha test left out texels.
void beginProjections(const RECEIVER_DRAW& draw)
{
    // Depths to compare with exist where this very pass wrote them, so variant 0 and later passes
    // keep the usual comparison.
    const bool hasDepths = draw.variant > 0 && draw.passId == 0 && draw.pass.flags & VQ_RPASS_ZWRITE;
    if (hasDepths && draw.pass.flags & VQ_RPASS_ALPHATEST)
        g_device.d3d->SetRenderState(D3DRS_ZFUNC, D3DCMP_EQUAL);
    // From here each draw needs its own rectangle, which limitToReach sets.
    g_device.d3d->SetRenderState(D3DRS_SCISSORTESTENABLE, TRUE);
    // The holes are kept out by the depth comparison, and a projection's alpha is not meant to be
    // tested.
    _D3D_VQ_RENDER_setAlphaTest(false);
    _D3D_VQ_RENDER_setColourWriteAlpha(false);
    VQ_LIGHT_specularOff();
}

void endProjections(const RECEIVER_DRAW& draw)
{
    g_device.d3d->SetRenderState(D3DRS_SCISSORTESTENABLE, FALSE);
    g_device.d3d->SetRenderState(D3DRS_ZFUNC, D3DCMP_LESSEQUAL);
    _D3D_VQ_RENDER_setColourWriteAlpha(true);
    // Brings back the texture stages, blending and alpha test that projections have changed, so
    // that the next batch of the pass finds them as its beginning left them.
    VQ_RENDER_setupMaterialPass(draw.batch->material, draw.passId);
}

bool isShadow(const VQ_LIGHT& light)
{
    return !(light.projectorFlags & VQ_LIGHT_ADDITIVE);
}

/// From this link on, the first one of a kind.
const PROJECTOR_LINK* findLink(const PROJECTOR_LINK* link, bool wantsShadow)
{
    // Starts with the given link itself, so callers pass the next one to go on. A null link gives
    // null.
    while (link && isShadow(*link->light) != wantsShadow)
        link = link->next;
    return link;
}

void drawAll(const RECEIVER_DRAW& draw, const PROJECTOR_LINK* links)
{
    const PROJECTOR_LINK* light = findLink(links, false);
    // The first light costs no draw of its own where stages are left for it.
    const bool isJoined = light && draw.variant == 1 && draw.pass.stageCount == 1 && showsSurface(*light->light);
    // Surface and light take two stages each, four together. This holds for variant 1 with a
    // single texture and for lights that darken with the surface.
    if (isJoined) {
        drawSurfaceInLight(draw, *light->light);
        // The joined light is done and must not be added again.
        light = findLink(light->next, false);
    } else if (draw.variant > 0) {
        drawSurface(draw);
    }
    beginProjections(draw);
    // Lights go before shadows because the target cuts off below 0. A surface of 0.2 with a light
    // of 0.5 and a shadow of 0.4 ends at 0.3; the other way round it would be 0, then 0.5.
    for (; light; light = findLink(light->next, false))
        drawLight(draw, *light->light);
    // Takes shadows in pairs: five are drawn as two, two and one. The step starts from the last
    // one drawn.
    for (const PROJECTOR_LINK* shadow = findLink(links, true); shadow; shadow = findLink(shadow->next, true)) {
        const PROJECTOR_LINK* second = findLink(shadow->next, true);
        drawShadows(draw, *shadow->light, second ? second->light : nullptr);
        shadow = second ? second : shadow;
    }
    endProjections(draw);
}

}  // namespace

void VQ_MOD_PROJRCVR_beginPass(VQ_MODIFIER*, VQ_MATERIAL* material, uint32_t pass)
{
    VQ_RENDER_setupMaterialPass(material, pass);
}

void VQ_MOD_PROJRCVR_beginBatch(VQ_MODIFIER*, VQ_PBATCH* batch, uint32_t)
{
    // Kept for drawBatch, which relies on this having run for the same batch.
    s_lighting = VQ_MOD_setupLights(*batch, s_areLightsTurned, &s_constants.lights);
    s_constants.worldViewProjection = _D3D_VQ_RENDER_getCombinedMatrix();
    if (batch->hasExtraStream)
        VQ_MOD_setupBones(*batch, s_constants.palette);
}

void VQ_MOD_PROJRCVR_drawBatch(VQ_MODIFIER* modifier, VQ_PBATCH* batch, uint32_t passId)
{
    const VQ_MATERIAL_RPASS& pass = *batch->material->passes[passId];
    const RECEIVER_SHADERS* shaders = static_cast<const RECEIVER_SHADERS*>(pass.modifierData);
    const uint32_t variant = VQ_MOD_PROJRCVR_getVariant(modifier);
    // Flat drawing looks like a batch that nothing is projected on.
    const PROJECTOR_LINK* links = s_isFlat ? nullptr : VQ_MOD_PROJRCVR_getLinks(modifier, *batch, passId);
    // The shaders are null when their memory could not be had. Variant 0 has no surface, so
    // without projections nothing is left to draw.
    if (!shaders || (!links && variant == 0))
        return;
    // Must come before the projectors are sent, as it writes their registers too, with values of
    // an earlier draw.
    VQ_MOD_sendConstants(&s_constants.registersPerBone, *batch);
    const RECEIVER_DRAW draw = {batch, passId, pass, variant, *shaders};
    if (links) {
        drawAll(draw, links);
    } else {
        drawSurface(draw);
        // With links, endProjections sets up the whole pass again instead.
        VQ_MOD_endProgram(*batch, passId);
    }
}

void VQ_MOD_PROJRCVR_setFlat(bool on)
{
    s_isFlat = on;
}

void VQ_MOD_PROJRCVR_turnLights(bool on)
{
    s_areLightsTurned = on;
}
