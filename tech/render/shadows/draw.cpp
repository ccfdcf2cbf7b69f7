#include <algorithm>
#include <span>
#include <utility>

#include "base/debug/debug.h"
#include "render/device/device.h"
#include "render/drawing/drawing.h"
#include "render/lights/lights.h"
#include "render/materials/materials.h"
#include "render/models/models.h"
#include "render/modifiers/modifiers.h"
#include "render/shaders/shaders.h"
#include "render/shadows/shadows_local.h"
#include "render/state/devicestate.h"
#include "render/surfaces/surfaces.h"
#include "render/textures/textures.h"

namespace {

constexpr int16_t SIDE = 128;
/// All maps of a frame are drawn and blurred side by side in one large texture, and then copied to those that surfaces
/// read: a change of the target costs more than a small shadow, above all without a graphics card. Between them is room
/// for the blur.
constexpr int16_t MARGIN = 4, TILE = SIDE + 2 * MARGIN, TILES = 4, SHEET = TILES * TILE;
static_assert(TILES * TILES == VQ_SHADOWMAP_SLOTS);

struct SHADOW_TARGETS {
    VQ_Texture *maps[VQ_SHADOWMAP_SLOTS], *sheet, *blur;
    VQ_PShader blurShader;
};
constinit SHADOW_TARGETS s_targets{};

/// The average of four texels.
constexpr char BLUR_PROGRAM[] = R"(
ps_1_1
def c0, 0.25, 0.25, 0.25, 0.00
tex t0
tex t1
tex t2
tex t3
mul r0, t0, c0
mad r0, t1, c0, r0
mad r0, t2, c0, r0
mad r0, t3, c0, r0
)";

VQ_Texture* makeTarget(const char* name, int16_t side)
{
    return VQ_TEXTURE_createTarget({.width = side, .height = side, .colourFormat = D3DFMT_A8R8G8B8}, name);
}

/// Of the frame's first map, the second one, and so on.
RECT getTile(size_t number)
{
    const auto left = static_cast<LONG>(number % TILES * TILE), top = static_cast<LONG>(number / TILES * TILE);
    return {left, top, left + TILE, top + TILE};
}

RECT getMap(size_t number)
{
    const RECT tile = getTile(number);
    return {tile.left + MARGIN, tile.top + MARGIN, tile.right - MARGIN, tile.bottom - MARGIN};
}

// ---- Models ---------------------------------------------------------------------------------------------------------

/// The light's square fills the target; all depths are alike.
void setView(const VQ_SHADOWMAP& map)
{
    static constinit MTX s_view, s_projection;
    MTX_invertOrtho(&map.light->link.world, &s_view);
    s_projection = {};
    s_projection.m[0][0] = s_projection.m[1][1] = 1 / map.radius;
    s_projection.m[3][2] = 0.5f;
    s_projection.m[3][3] = 1;
    _D3D_VQ_RENDER_forceViewMatrix(&s_view);
    _D3D_VQ_RENDER_forceProjectionMatrix(&s_projection);
}

void drawBatch(VQ_PBATCH* batch, float darkness)
{
    VQ_RENDER_beginPass(batch, 0);
    VQ_RENDER_setFlatColour(darkness, darkness, darkness);
    _D3D_VQ_RENDER_setCullMode(VQ_CULL_NONE);
    _D3D_VQ_RENDER_lightingOff();  // a highlight would be a darker spot
    VQ_RENDER_drawPBatchPass(batch, 0);
}

void drawModel(const VQ_MODEL& model, float darkness)
{
    if (!(model.flags & VQ_MODEL_ENABLED))
        return;
    for (const VQ_OBJECT* object : model.getObjects()) {
        if (!DEBUG_require(object && object->flags & VQ_OBJECT_FLAG_IS_DYNAMIC, "object",
                           "Model is not dynamic or an object is set to NULL"))
            return;
        _D3D_VQ_RENDER_forceWorldMatrix(&object->link.world);
        for (const VQ_PBATCH& batch : std::span(object->batches, object->batchCount)) {
            VQ_PBATCH outline = VQ_PBATCH_getOutline(batch);
            if (outline.material)
                drawBatch(&outline, darkness);
        }
    }
}

// ---- Blur -----------------------------------------------------------------------------------------------------------

void blur(std::span<VQ_SHADOWMAP* const> maps)
{
    // By softness. A tap between texels reads four of them at once.
    constexpr VQ_TAP TAPS[] = {{0, 0}, {1.25f, 0.25f}, {1.5f, 0.5f}};
    _D3D_VQ_RENDER_zTestOff();
    _D3D_VQ_RENDER_zWriteOff();
    _D3D_VQ_RENDER_setPixelShader(&s_targets.blurShader);
    for (size_t i = 0; i < maps.size(); ++i)
        VQ_RENDER_drawFourTapQuad(s_targets.blur->surface, s_targets.sheet, getTile(i),
                                  TAPS[std::min<size_t>(maps[i]->blur, std::size(TAPS) - 1)]);
    _D3D_VQ_RENDER_setPixelShader(nullptr);
}

void setViewport(const RECT& area)
{
    const D3DVIEWPORT9 viewport = {static_cast<DWORD>(area.left), static_cast<DWORD>(area.top),
                                   static_cast<DWORD>(area.right - area.left),
                                   static_cast<DWORD>(area.bottom - area.top), 0, 1};
    g_device.d3d->SetViewport(&viewport);
}

void drawModels(const VQ_SHADOWMAP& map, size_t number)
{
    setViewport(getTile(number));
    VQ_RENDER_clear(0, 0, 0, 0, 1, 0);
    setViewport(getMap(number));
    setView(map);
    const float darkness = std::clamp(map.strengthA * map.strengthB * map.fade, 0.0f, 1.0f);
    for (const VQ_MODEL* model : std::span(map.models, map.m_num_models))
        drawModel(*model, darkness);
}

void take(VQ_SHADOWMAP* map, size_t number)
{
    VQ_Texture* const texture = s_targets.maps[map->slot];
    const RECT area = getMap(number);
    g_device.d3d->StretchRect(s_targets.blur->surface->colour, &area, texture->surface->colour, nullptr, D3DTEXF_NONE);
    if (!g_device.hasBorderAddressing) {
        _D3D_VQ_RENDER_setRenderTarget(texture->surface);
        _D3D_VQ_RENDER_drawBorderSquare(SIDE);
    }
    map->light->map = texture;
    map->flags |= VQ_SHADOWMAP_DRAWN;
}

}  // namespace

void VQ_SHADOWMAP_open()
{
    for (VQ_Texture*& map : s_targets.maps)
        map = makeTarget("Shadow map", SIDE);
    s_targets.sheet = makeTarget("Shadow sheet", SHEET);
    s_targets.blur = makeTarget("Blur Shader", SHEET);
    s_targets.blurShader.shader = VQ_SHADER_assemble(BLUR_PROGRAM, "[VQ] Cannot assemble blur shader\n");
}

void VQ_SHADOWMAP_close()
{
    for (VQ_Texture* map : s_targets.maps)
        VQ_TEXTURE_deleteTarget(map);
    VQ_TEXTURE_deleteTarget(s_targets.sheet);
    VQ_TEXTURE_deleteTarget(s_targets.blur);
    if (s_targets.blurShader.shader)
        s_targets.blurShader.shader->Release();
    s_targets = {};
}

void VQ_SHADOWMAP_render(std::span<VQ_SHADOWMAP* const> maps)
{
    if (maps.empty())
        return;
    _D3D_VQ_RENDER_resetState();
    _D3D_VQ_RENDER_beginScene();
    VQ_MOD_PROJRCVR_setFlat(true);
    _D3D_VQ_RENDER_setRenderTarget(s_targets.sheet->surface);
    for (size_t i = 0; i < maps.size(); ++i)
        drawModels(*maps[i], i);
    blur(maps);
    VQ_MOD_PROJRCVR_setFlat(false);
    _D3D_VQ_RENDER_endScene();
    _D3D_VQ_RENDER_resetState();
}

void VQ_SHADOWMAP_take(std::span<VQ_SHADOWMAP* const> maps)
{
    for (size_t i = 0; i < maps.size(); ++i)
        if (maps[i])
            take(maps[i], i);
}
