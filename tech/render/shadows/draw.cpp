#include <algorithm>
#include <span>
#include <utility>

#include "base/debug/debug.h"
#include "render/device/device.h"
#include "render/drawing/drawing.h"
#include "render/lights/lights.h"
#include "render/models/models.h"
#include "render/modifiers/modifiers.h"
#include "render/shadows/shadows_local.h"
#include "render/state/devicestate.h"
#include "render/surfaces/surfaces.h"
#include "render/textures/textures.h"

namespace {

constexpr int16_t SIDE = 128;
/// All maps of a frame are drawn side by side in one large texture, and then copied to those that surfaces read: a change
/// of the target costs more than a small shadow, above all without a graphics card. Between them is room for the blur.
constexpr int16_t MARGIN = 4, TILE = SIDE + 2 * MARGIN, TILES = 4, SHEET = TILES * TILE;
static_assert(TILES * TILES == VQ_SHADOWMAP_SLOTS);

/// While surfaces show one map of a slot, the other one is made; while one sheet is drawn, the last frame's is copied from:
/// so nobody waits for the renderer.
struct SHADOW_TARGETS {
    VQ_Texture *maps[VQ_SHADOWMAP_SLOTS][2], *sheet, *lastSheet;
};
constinit SHADOW_TARGETS s_targets{};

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
        for (VQ_PBATCH& batch : std::span(object->batches, object->batchCount))
            if (batch.material)
                drawBatch(&batch, darkness);
    }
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

}  // namespace

void VQ_SHADOWMAP_open()
{
    for (auto& slot : s_targets.maps)
        for (VQ_Texture*& map : slot)
            map = makeTarget("Shadow map", SIDE);
    s_targets.sheet = makeTarget("Shadow sheet", SHEET);
    s_targets.lastSheet = makeTarget("Last shadow sheet", SHEET);
}

void VQ_SHADOWMAP_close()
{
    for (const auto& slot : s_targets.maps)
        for (VQ_Texture* map : slot)
            VQ_TEXTURE_deleteTarget(map);
    VQ_TEXTURE_deleteTarget(s_targets.sheet);
    VQ_TEXTURE_deleteTarget(s_targets.lastSheet);
    s_targets = {};
}

void VQ_SHADOWMAP_render(std::span<VQ_SHADOWMAP* const> maps)
{
    if (maps.empty())
        return;
    _D3D_VQ_RENDER_resetState();
    _D3D_VQ_RENDER_beginScene();
    VQ_MOD_PROJRCVR_setFlat(true);
    g_draw.showsOutlines = true;
    _D3D_VQ_RENDER_setRenderTarget(s_targets.sheet->surface);
    for (size_t i = 0; i < maps.size(); ++i)
        drawModels(*maps[i], i);
    VQ_MOD_PROJRCVR_setFlat(false);
    g_draw.showsOutlines = false;
    _D3D_VQ_RENDER_endScene();
    _D3D_VQ_RENDER_resetState();
}

void VQ_SHADOWMAP_blur(const VQ_SHADOWMAP& map, size_t number)
{
    constexpr int SOFTNESS[] = {0, 2, 4};
    const auto& [first, second] = s_targets.maps[map.slot];
    VQ_Texture* const texture = map.light->map == first ? second : first;
    D3DCOPY_softened(g_device.d3d, s_targets.lastSheet->surface->colour, getMap(number), texture->surface->colour,
                     SOFTNESS[std::min(map.blur, 2u)]);
    if (!g_device.hasBorderAddressing) {
        _D3D_VQ_RENDER_setRenderTarget(texture->surface);
        _D3D_VQ_RENDER_drawBorderSquare(SIDE);
    }
    map.light->map = texture;
}

void VQ_SHADOWMAP_changeSheet()
{
    std::swap(s_targets.sheet, s_targets.lastSheet);
}
