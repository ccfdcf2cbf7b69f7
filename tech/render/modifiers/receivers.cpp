// PROJRCVR_0_D3D to PROJRCVR_2_D3D: surfaces that projected lights and shadows fall on. Variant 2 joins the textures of
// the surface in a pixel program, variant 1 in texture stages; variant 0 has no surface of its own and adds projections
// to what other passes have drawn.
#include <algorithm>
#include <string>

#include "base/debug/debug.h"
#include "render/batches/vertexformats.h"
#include "render/drawing/drawing.h"
#include "render/lights/lights.h"
#include "render/materials/materials.h"
#include "render/memory/memory.h"
#include "render/models/models.h"
#include "render/modifiers/modifiers_local.h"
#include "render/shaders/shaders.h"
#include "render/state/state_local.h"

namespace {

uint32_t getVariant(const VQ_MODIFIER* modifier)
{
    return static_cast<uint32_t>(modifier - g_receivers);
}

constinit bool s_isFlat = false;  ///< Surfaces are drawn without light and projections.

// ---- Projectors of a frame ------------------------------------------------------------------------------------------

struct PROJECTOR_LINK {
    const VQ_LIGHT* light;
    const VQ_PBATCH* batch;
    PROJECTOR_LINK* next;
};
constexpr uint32_t MAX_NUM_LINKS = 1024;
struct LINK_POOL {
    uint32_t count;
    PROJECTOR_LINK links[MAX_NUM_LINKS];
};
constinit LINK_POOL s_pools[std::size(g_receivers)] = {};

/// What a batch holds from an earlier frame leads to a link that is free now, or that belongs to another batch.
PROJECTOR_LINK* getLinks(const LINK_POOL& pool, const VQ_PBATCH& batch, uint32_t pass)
{
    if (!DEBUG_require(pass < VQ_MODIFIER_DATA_PASSES, "i<VQ_MODIFIER_DATA_PASSES"))
        return nullptr;
    auto* link = static_cast<PROJECTOR_LINK*>(batch.modifierData[pass]);
    return link && link < pool.links + pool.count && link->batch == &batch ? link : nullptr;
}

bool isShadow(const VQ_LIGHT& light)
{
    return !(light.projectorFlags & VQ_LIGHT_ADDITIVE);
}

/// From this link on, the first one of a kind.
const PROJECTOR_LINK* findLink(const PROJECTOR_LINK* link, bool wantsShadow)
{
    while (link && isShadow(*link->light) != wantsShadow)
        link = link->next;
    return link;
}

/// Links to the first of the material's passes with that modifier.
void addLink(VQ_MODIFIER* modifier, VQ_PBATCH* batch, const VQ_LIGHT* light)
{
    LINK_POOL& pool = s_pools[getVariant(modifier)];
    uint32_t pass = 0;
    while (batch->material->passes[pass]->modifier != modifier)
        ++pass;
    if (!DEBUG_require(pass < VQ_MODIFIER_DATA_PASSES, "i<VQ_MODIFIER_DATA_PASSES") ||
        !DEBUG_require(pool.count < MAX_NUM_LINKS, "gNumAllocatedLinks < MAX_NUM_LINKS",
                       "Out of projector receiver links!"))
        return;
    PROJECTOR_LINK* next = getLinks(pool, *batch, pass);
    PROJECTOR_LINK* link = &pool.links[pool.count++];
    *link = {light, batch, next};
    batch->modifierData[pass] = link;
}

bool isReceiver(const VQ_MODIFIER* modifier)
{
    return std::ranges::any_of(g_receivers, [=](const VQ_MODIFIER& receiver) { return &receiver == modifier; });
}

// ---- Loading --------------------------------------------------------------------------------------------------------

constexpr int32_t MAX_WEIGHTS = 4;
/// Which program of a pass; the first two begin a row, one for each method of lighting.
enum PROGRAM : uint32_t {
    SURFACE,
    SURFACE_IN_LIGHT = SURFACE + LIGHT_METHOD_COUNT,
    PROJECTED_LIGHT = SURFACE_IN_LIGHT + LIGHT_METHOD_COUNT,
    ONE_SHADOW,
    TWO_SHADOWS,
    PROGRAM_COUNT
};
struct RECEIVER_SHADERS {
    VQ_VSHADER* programs[MAX_WEIGHTS + 1][PROGRAM_COUNT];
    VQ_PShader* surface[2];  ///< Without and with highlights. Null: texture stages.
    VQ_PShader* light;
};

RECEIVER_SHADERS* getShaders(const VQ_MATERIAL_RPASS& pass)
{
    return static_cast<RECEIVER_SHADERS*>(pass.modifierData);
}

/// Of the batches with so many bones a vertex.
class PROGRAM_LOADER
{
public:
    PROGRAM_LOADER(const VQ_MATERIAL_RPASS* pass, int32_t weights) : m_middle("_S" + std::to_string(weights) + "_")
    {
        VQ_VTXFORMAT_buildFixedSkinDecl(pass, weights, m_elements);
    }
    VQ_VSHADER* Load(const std::string& start, const std::string& end) const
    {
        const std::string name = VQ_DB_getVertexShaderPath() + ("\\_projrcvr" + start) + m_middle + end + "_F1.vso";
        return VQ_DB_getVertexShader(name.c_str(), m_elements);
    }

private:
    std::string m_middle;
    D3DVERTEXELEMENT9 m_elements[DECLARATION_SIZE];
};

void loadPrograms(const PROGRAM_LOADER& loader, uint32_t variant, VQ_VSHADER** programs)
{
    for (uint32_t i = 0; variant > 0 && i < LIGHT_METHOD_COUNT; ++i) {
        const LIGHT_METHOD& method = LIGHT_METHODS[i];
        programs[SURFACE + i] = loader.Load(std::to_string(variant), std::string("P0_L") + method.name);
        if (variant == 1)
            programs[SURFACE_IN_LIGHT + i] =
                loader.Load("1", std::string("P1A_L") + method.name + (method.points ? "_NOSPEC" : ""));
    }
    programs[PROJECTED_LIGHT] = loader.Load(variant == 2 ? "0_2BT" : "0", "P1A");
    programs[ONE_SHADOW] = loader.Load("0", "P1S");
    programs[TWO_SHADOWS] = loader.Load("0", "P2S");
}

VQ_PShader* loadPixelShader(const std::string& name)
{
    return VQ_DB_getPixelShader(("projrcvr\\projrcvr2_" + name).c_str());
}

/// How the second texture joins the first one chooses the pixel program. Others are left to texture stages.
void loadPixelShaders(const VQ_MATERIAL_RPASS& pass, RECEIVER_SHADERS* shaders)
{
    constexpr int32_t REPLACE = 0, ALPHA = 4;
    constexpr struct {
        int32_t blend;
        const char* name;
    } NAMES[] = {
        {REPLACE, "replace"}, {1, "mul"},    {2, "additive"}, {3, "subtract"},
        {ALPHA, "alpha"},     {5, "muladd"}, {16, "mul2x"},
    };
    const int32_t blend = pass.stageCount > 1 ? pass.stages[1].blend : VQ_TEX_BLEND_OFF;
    shaders->light = loadPixelShader(blend == ALPHA ? "receive1_alpha_extra" : "receive1_extra");
    for (const auto& row : NAMES) {
        if (row.blend != blend)
            continue;
        const std::string name = std::string("receive0_") + row.name;
        shaders->surface[0] = loadPixelShader(name);
        shaders->surface[1] = loadPixelShader(blend == REPLACE ? name : name + "_spec");
    }
}

void VQ_MOD_PROJRCVR_loadPass(VQ_MODIFIER* modifier, VQ_MATERIAL* material, uint32_t passId)
{
    VQ_MATERIAL_RPASS* pass = material->passes[passId];
    auto* shaders = VQ_MEM_new<RECEIVER_SHADERS>();
    pass->modifierData = shaders;
    if (!DEBUG_require(shaders, "mem!=NULL", "Unable to allocate memory!"))
        return;
    const uint32_t variant = getVariant(modifier);
    for (int32_t weights = 0; weights <= MAX_WEIGHTS; ++weights)
        loadPrograms({pass, weights}, variant, shaders->programs[weights]);
    if (variant == 2)
        loadPixelShaders(*pass, shaders);
}

void VQ_MOD_PROJRCVR_freePass(VQ_MODIFIER*, VQ_MATERIAL* material, uint32_t passId)
{
    RECEIVER_SHADERS* shaders = getShaders(*material->passes[passId]);
    VQ_MOD_freeShaders(&shaders->programs[0][0], sizeof shaders->programs / sizeof(VQ_VSHADER*));
    for (VQ_PShader* shader : {shaders->surface[0], shaders->surface[1], shaders->light})
        if (shader)
            VQ_DB_deletePixelShader(shader);
    MEM_free(shaders);
}

// ---- Constants ------------------------------------------------------------------------------------------------------

struct RECEIVER_CONSTANTS {
    VEC4 registersPerBone;
    struct {
        MTX toMap[2];  ///< From the object's space.
        VEC4 colours[2];
        struct {
            float offsetU, offsetV, perspective0, parallel0;
        } mapping;
        struct {
            float near0, nearByFar0, perspective1, parallel1;
        } first;
        struct {
            float near1, nearByFar1, unused[2];
        } second;
    } projectors;
    LIGHT_CONSTANTS lights;
    VEC4 zero;
    MTX worldViewProjection;
    MTX palette[MAX_PALETTE];
    VEC4 unused;
    VEC4 places[2];  ///< Of the projectors in the object's space; with w 0, the direction towards them.
};
static_assert(offsetof(RECEIVER_CONSTANTS, palette) == SKINNING_MATRICES * sizeof(VEC4));
constinit RECEIVER_CONSTANTS s_constants = {.registersPerBone = REGISTERS_PER_BONE,
                                            .projectors = {.mapping = {.offsetU = 0.5f, .offsetV = 0.5f}}};
constinit BATCH_LIGHTING s_lighting = {};  ///< Of the batch that was begun last.

MTX getProjection(const VQ_LIGHT& light, bool isDynamic, const MTX& world)
{
    MTX matrix;
    MTX_invertOrtho(&light.link.world, &matrix);
    if (isDynamic)
        MTX_mul(&world, &matrix, &matrix);
    MTX_mul(&matrix, isDynamic ? &light.dynamicProjection : &light.staticProjection, &matrix);
    MTX_transpose(&matrix, &matrix);
    return matrix;
}

VEC4 getPlace(const VQ_LIGHT& light, const MTX& world)
{
    const bool isPlace = light.kind == VQ_LIGHT_PERSPECTIVE_PROJECTOR;
    const auto& row = light.link.world.m[isPlace ? 3 : 2];
    const VEC4 place = {row[0], row[1], row[2], isPlace ? 1.0f : 0.0f};
    MTX inverse = VQ_IDENTITY;
    MTX_invert(&world, &inverse);
    const auto column = [&](int i) {
        return place.x * inverse.m[0][i] + place.y * inverse.m[1][i] + place.z * inverse.m[2][i] +
               place.w * inverse.m[3][i];
    };
    return {column(0), column(1), column(2), place.w};
}

/// One or two projectors; the second may be null.
void sendProjectors(const VQ_LIGHT* a, const VQ_LIGHT* b, const VQ_PBATCH& batch)
{
    constexpr uint32_t FIRST = 1, PLACES = 93;
    static_assert(offsetof(RECEIVER_CONSTANTS, projectors) == FIRST * sizeof(VEC4) &&
                  offsetof(RECEIVER_CONSTANTS, places) == PLACES * sizeof(VEC4));
    auto& constants = s_constants.projectors;
    const MTX world = VQ_RS_getTransform(D3DTS_WORLD);
    const bool isDynamic = batch.m_parentObject->flags & VQ_OBJECT_FLAG_IS_DYNAMIC;
    const VQ_LIGHT* lights[] = {a, b ? b : a};
    for (int i = 0; i < 2; ++i) {
        constants.toMap[i] = getProjection(*lights[i], isDynamic, world);
        constants.colours[i] = {lights[i]->diffuse[0], lights[i]->diffuse[1], lights[i]->diffuse[2],
                                lights[i]->diffuse[3]};
        s_constants.places[i] = getPlace(*lights[i], world);
    }
    // The programs divide by the near distance, and by its difference from the far one.
    const auto getNear = [](const VQ_LIGHT* light) { return std::max(light->nearDistance, 0.001f); };
    const auto getNearByFar = [&](const VQ_LIGHT* light) {
        return light->farDistance > 0 ? std::min(getNear(light) / light->farDistance, 0.999f) : 0.0f;
    };
    const auto isPerspective = [](const VQ_LIGHT* light) {
        return light->kind == VQ_LIGHT_PERSPECTIVE_PROJECTOR ? 1.0f : 0.0f;
    };
    const float perspective0 = isPerspective(lights[0]), perspective1 = isPerspective(lights[1]);
    constants.mapping = {0.5f, 0.5f, perspective0, 1 - perspective0};
    constants.first = {getNear(lights[0]), getNearByFar(lights[0]), perspective1, 1 - perspective1};
    constants.second = {getNear(lights[1]), getNearByFar(lights[1]), {}};
    g_device.d3d->SetVertexShaderConstantF(FIRST, &constants.toMap[0].m[0][0], sizeof constants / sizeof(VEC4));
    g_device.d3d->SetVertexShaderConstantF(PLACES, &s_constants.places[0].x, 2);
}

// ---- Texture stages -------------------------------------------------------------------------------------------------

struct OPERATION {
    D3DTEXTUREOP operation;
    DWORD argument1, argument2;
    DWORD result = D3DTA_CURRENT;
};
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
    _D3D_VQ_RENDER_setAlphaArg1(stage, D3DTA_CURRENT);
    _D3D_VQ_RENDER_setResultArg(stage, operation.result);
}

void setSampler(uint32_t stage, VQ_Texture* texture, uint32_t address)
{
    _D3D_VQ_RENDER_setTexture(stage, texture ? texture : vq.whiteTexture);
    _D3D_VQ_RENDER_setTexAddressU(stage, address);
    _D3D_VQ_RENDER_setTexAddressV(stage, address);
    _D3D_VQ_RENDER_setTexMinFilter(stage, VQ_MIN_POINT);
    _D3D_VQ_RENDER_setTexMagFilter(stage, VQ_MAG_LINEAR);
}

/// The map in this stage, and the fading in the next.
void setMaps(uint32_t stage, const VQ_LIGHT& light, const VQ_PBATCH& batch)
{
    const bool isDynamic = batch.m_parentObject->flags & VQ_OBJECT_FLAG_IS_DYNAMIC;
    const bool repeats = (isDynamic ? light.dynamicScale : light.staticScale) > 1;
    const bool hasBorder = light.projectorFlags & VQ_LIGHT_BORDER && g_device.hasBorderAddressing;
    setSampler(stage, light.map, repeats ? VQ_ADDRESS_WRAP : hasBorder ? VQ_ADDRESS_BORDER : VQ_ADDRESS_CLAMP);
    if (light.kind == VQ_LIGHT_PERSPECTIVE_PROJECTOR)
        _D3D_VQ_RENDER_setTexTransformFlags(stage, D3DTTFF_COUNT4 | D3DTTFF_PROJECTED);
    setSampler(stage + 1, light.attenuationMap, VQ_ADDRESS_CLAMP);
}

// ---- Drawing --------------------------------------------------------------------------------------------------------

/// A batch while it is drawn in one pass.
struct RECEIVER_DRAW {
    VQ_PBATCH* batch;
    uint32_t passId;
    const VQ_MATERIAL_RPASS& pass;
    uint32_t variant;
    const RECEIVER_SHADERS& shaders;

    bool Begin(uint32_t program) const
    {
        VQ_VSHADER* shader = shaders.programs[batch->hasExtraStream][program];
        if (shader)
            VQ_MOD_beginProgram(*batch, passId, shader);
        return shader;  // there may have been no memory for it
    }
    void Finish(VQ_PShader* pixelShader) const
    {
        _D3D_VQ_RENDER_setPixelShader(pixelShader);
        VQ_RENDER_drawPBatchStreams(batch, passId);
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
    if (draw.Begin(SURFACE + (isLit ? s_lighting.method : UNLIT_METHOD)))
        draw.Finish(s_isFlat ? nullptr : draw.shaders.surface[isLit && s_lighting.hasPointLight]);
}

/// Surface x own light + surface x projected light.
void drawSurfaceInLight(const RECEIVER_DRAW& draw, const VQ_LIGHT& light)
{
    const bool isLit = !(draw.pass.flags & VQ_RPASS_UNLIT);
    if (!draw.Begin(SURFACE_IN_LIGHT + (isLit ? s_lighting.method : UNLIT_METHOD)))
        return;
    sendProjectors(&light, nullptr, *draw.batch);
    OPERATION surface = TIMES_DIFFUSE;
    surface.result = D3DTA_TEMP;
    setStage(0, surface);
    _D3D_VQ_RENDER_setAlphaOp(0, D3DTOP_MODULATE);
    _D3D_VQ_RENDER_setAlphaArg1(0, D3DTA_TEXTURE);
    _D3D_VQ_RENDER_setAlphaArg2(0, D3DTA_DIFFUSE);
    const VQ_MATERIAL_STAGE& stage = draw.pass.stages[0];
    _D3D_VQ_RENDER_setTexture(1, vq.rs.tex[0].texture);
    _D3D_VQ_RENDER_setTexAddressU(1, stage.addressU);
    _D3D_VQ_RENDER_setTexAddressV(1, stage.addressV);
    _D3D_VQ_RENDER_setTexMinFilter(1, stage.minFilter);
    _D3D_VQ_RENDER_setTexMagFilter(1, stage.magFilter);
    setStage(1, TIMES_SPECULAR);
    setMaps(2, light, *draw.batch);
    setStage(2, TIMES_CURRENT);
    setStage(3, {D3DTOP_MULTIPLYADD, D3DTA_TEXTURE, D3DTA_CURRENT});
    _D3D_VQ_RENDER_setColourArg0(3, D3DTA_TEMP);
    _D3D_VQ_RENDER_setAlphaArg1(3, D3DTA_TEMP);
    draw.Finish(nullptr);
}

void drawLight(const RECEIVER_DRAW& draw, const VQ_LIGHT& light)
{
    if (!draw.Begin(PROJECTED_LIGHT))
        return;
    sendProjectors(&light, nullptr, *draw.batch);
    const bool hasSurface = showsSurface(light);
    setStage(0, hasSurface ? TIMES_SPECULAR : OPERATION{D3DTOP_SELECTARG1, D3DTA_SPECULAR, D3DTA_SPECULAR});
    setStage(1, PASS_ON);
    if (!vq.rs.tex[1].texture)
        _D3D_VQ_RENDER_setTexture(1, vq.whiteTexture);
    setMaps(2, light, *draw.batch);
    setStage(2, TIMES_CURRENT);
    if (light.projectorFlags & VQ_LIGHT_ALPHA_AS_COLOUR)
        _D3D_VQ_RENDER_setColourArg1(2, D3DTA_TEXTURE | D3DTA_ALPHAREPLICATE);
    setStage(3, TIMES_CURRENT);
    _D3D_VQ_RENDER_setBlendMode(VQ_BLEND_ADD_MASKED);
    draw.Finish(hasSurface ? draw.shaders.light : nullptr);
}

/// One shadow, or two at once.
void drawShadows(const RECEIVER_DRAW& draw, const VQ_LIGHT& a, const VQ_LIGHT* b)
{
    if (!draw.Begin(b ? TWO_SHADOWS : ONE_SHADOW))
        return;
    sendProjectors(&a, b, *draw.batch);
    setMaps(0, a, *draw.batch);
    setStage(0, TIMES_DIFFUSE);
    OPERATION first = TIMES_CURRENT;
    first.result = b ? D3DTA_TEMP : D3DTA_CURRENT;
    setStage(1, first);
    if (b) {
        setMaps(2, *b, *draw.batch);
        setStage(2, TIMES_SPECULAR);
        setStage(3, {D3DTOP_MULTIPLYADD, D3DTA_TEXTURE, D3DTA_CURRENT});
        _D3D_VQ_RENDER_setColourArg0(3, D3DTA_TEMP);
    } else {
        _D3D_VQ_RENDER_setColourOp(2, D3DTOP_DISABLE);
        _D3D_VQ_RENDER_setAlphaOp(2, D3DTOP_DISABLE);
    }
    _D3D_VQ_RENDER_setBlendMode(VQ_BLEND_DARKEN);
    draw.Finish(nullptr);
}

/// Light and shadow lie exactly on the surface: not in its holes, where the alpha test left out texels.
void beginProjections(const RECEIVER_DRAW& draw)
{
    const bool hasDepths = draw.variant > 0 && draw.passId == 0 && draw.pass.flags & VQ_RPASS_ZWRITE;
    if (hasDepths && draw.pass.flags & VQ_RPASS_ALPHATEST)
        g_device.d3d->SetRenderState(D3DRS_ZFUNC, D3DCMP_EQUAL);
    _D3D_VQ_RENDER_setAlphaTest(false);
    _D3D_VQ_RENDER_setColourWriteAlpha(false);
    g_device.d3d->SetRenderState(D3DRS_SPECULARENABLE, FALSE);
}

void endProjections(const RECEIVER_DRAW& draw)
{
    g_device.d3d->SetRenderState(D3DRS_ZFUNC, D3DCMP_LESSEQUAL);
    _D3D_VQ_RENDER_setColourWriteAlpha(true);
    VQ_RENDER_setupMaterialPass(draw.batch->material, draw.passId);
}

void drawAll(const RECEIVER_DRAW& draw, const PROJECTOR_LINK* links)
{
    const PROJECTOR_LINK* light = findLink(links, false);
    // The first light costs no draw of its own where stages are left for it.
    const bool isJoined = light && draw.variant == 1 && draw.pass.stageCount == 1 && showsSurface(*light->light);
    if (isJoined) {
        drawSurfaceInLight(draw, *light->light);
        light = findLink(light->next, false);
    } else if (draw.variant > 0) {
        drawSurface(draw);
    }
    beginProjections(draw);
    for (; light; light = findLink(light->next, false))
        drawLight(draw, *light->light);
    for (const PROJECTOR_LINK* shadow = findLink(links, true); shadow; shadow = findLink(shadow->next, true)) {
        const PROJECTOR_LINK* second = findLink(shadow->next, true);
        drawShadows(draw, *shadow->light, second ? second->light : nullptr);
        shadow = second ? second : shadow;
    }
    endProjections(draw);
}

void VQ_MOD_PROJRCVR_beginPass(VQ_MODIFIER*, VQ_MATERIAL* material, uint32_t pass)
{
    VQ_RENDER_setupMaterialPass(material, pass);
}

void VQ_MOD_PROJRCVR_beginBatch(VQ_MODIFIER*, VQ_PBATCH* batch, uint32_t pass)
{
    VQ_MOD_useLocalTextures(batch, pass);
    s_lighting = VQ_MOD_setupLights(*batch, &s_constants.lights);
    // The colour of a scene's model says nothing about its thickness.
    if (!(batch->m_parentObject->flags & VQ_OBJECT_FLAG_IS_DYNAMIC))
        s_constants.lights.ambient.w = 1;
    s_constants.worldViewProjection = _D3D_VQ_RENDER_getCombinedMatrix();
    if (batch->hasExtraStream)
        VQ_MOD_setupBones(*batch, s_constants.palette);
}

void VQ_MOD_PROJRCVR_drawBatch(VQ_MODIFIER* modifier, VQ_PBATCH* batch, uint32_t passId)
{
    const VQ_MATERIAL_RPASS& pass = *batch->material->passes[passId];
    const RECEIVER_SHADERS* shaders = getShaders(pass);
    const uint32_t variant = getVariant(modifier);
    const PROJECTOR_LINK* links = s_isFlat ? nullptr : getLinks(s_pools[variant], *batch, passId);
    if (!shaders || (!links && variant == 0))
        return;
    VQ_MOD_sendConstants(&s_constants.registersPerBone, *batch);
    const RECEIVER_DRAW draw = {batch, passId, pass, variant, *shaders};
    if (links) {
        drawAll(draw, links);
    } else {
        drawSurface(draw);
        VQ_MOD_endProgram(*batch, passId);
    }
}

constexpr VQ_MODIFIER makeReceiver(HASHNAME name)
{
    return {
        .nameHash = name,
        .loadPass = VQ_MOD_PROJRCVR_loadPass,
        .freePass = VQ_MOD_PROJRCVR_freePass,
        .attachBatch = nullptr,
        .detachBatch = nullptr,
        .beginPass = VQ_MOD_PROJRCVR_beginPass,
        .beginBatch = VQ_MOD_PROJRCVR_beginBatch,
        .drawBatch = VQ_MOD_PROJRCVR_drawBatch,
    };
}

}  // namespace

constinit VQ_MODIFIER g_receivers[3] = {makeReceiver(VQ_MOD_PROJRCVR_0), makeReceiver(VQ_MOD_PROJRCVR_1),
                                        makeReceiver(VQ_MOD_PROJRCVR_2)};

void VQ_MOD_PROJRCVR_forgetProjectors()
{
    for (LINK_POOL& pool : s_pools)
        pool.count = 0;
}

void VQ_MOD_PROJRCVR_addProjector(VQ_PBATCH* batch, const VQ_LIGHT* light)
{
    const VQ_MATERIAL* material = batch->material;
    for (uint32_t i = 0; material && i < material->n_passes; ++i)
        if (isReceiver(material->passes[i]->modifier))
            addLink(material->passes[i]->modifier, batch, light);
}

void VQ_MOD_PROJRCVR_setFlat(bool on)
{
    s_isFlat = on;
}
