// Draws immediate batches: those of the world in the order of their priorities, or all as they lie.
#include <algorithm>
#include <numeric>
#include <utility>

#include "base/debug/debug.h"
#include "render/cameras/cameras.h"
#include "render/contexts/contexts.h"
#include "render/device/device.h"
#include "render/immediate/immediate_local.h"
#include "render/library/library.h"
#include "render/memory/memory.h"
#include "render/state/devicestate.h"

namespace {

bool isDrawnBy(const VQ_IMMEDIATE_BATCH& batch, const VQ_CONTEXT* context, const VQ_Camera* camera)
{
    // A null context takes the batches of all contexts; otherwise a batch needs the context's own
    // id or VQ_CONTEXT_NO_ID.
    const bool isMeant = !context || batch.contextId == VQ_CONTEXT_NO_ID || batch.contextId == context->id;
    // A new batch has 0 primitives until its block is closed, so one that never got its vertices
    // is passed over here.
    return isMeant && batch.primitives && (!batch.camera || batch.camera == camera);
}

void drawBatch(const VQ_IMMEDIATE_BATCH& batch)
{
    _D3D_VQ_RENDER_applyState(&batch.state);
    _D3D_VQ_RENDER_setStreamSource(0, VQ_IMMEDIATE_storeOf(batch).buffer, batch._vtxSize);
    // Without a vertex shader, Direct3D's fixed function reads the vertices as the FVF describes
    // them.
    _D3D_VQ_RENDER_setVertexShader(nullptr);
    _D3D_VQ_RENDER_setFVF(batch.fvf);
    const D3DPRIMITIVETYPE type = VQ_IMMEDIATE_findPrimitive(batch.kind)->type;
    // The stream starts at the beginning of the buffer, so the batch is found by its first vertex.
    // The division is exact, as _VQ_IMMEDIATE_allocSpace aligns offsets to the vertex size: offset
    // 72 at 24 bytes per vertex is vertex 3.
    g_device.d3d->DrawPrimitive(type, batch.offset / batch._vtxSize, batch.primitives);
}

/// False when nothing of the camera can be seen.
bool bindCamera(VQ_Camera* camera)
{
    VQ_CAMERA_updateView(camera);
    _D3D_VQ_RENDER_forceViewMatrix(&camera->view);
    return _D3D_VQ_RENDER_setTarget(camera->surface, camera->viewport, camera);
}

// ---- Sorted ---------------------------------------------------------------------------------------------------------

struct VQ_IMMEDIATE_LINK {
    uint32_t key;  ///< The priority, so that unsigned numbers have its order.
    const VQ_IMMEDIATE_BATCH* batch;
};

constexpr uint32_t makeKey(int32_t priority)
{
    // Flipping the sign bit puts negative numbers below the others: -1 becomes 0x7FFFFFFF and 0
    // becomes 0x80000000.
    return static_cast<uint32_t>(priority) ^ 0x80000000;
}

struct SORTING {
    VQ_IMMEDIATE_LINK* links;  ///< Twice the capacity: sorting moves them to and fro.
    uint32_t capacity;
    uint32_t warned;                 ///< The largest need that was reported.
    VQ_IMMEDIATE_LINK *first, *end;  ///< What is left to be drawn.
    VQ_Camera* camera;
};
constinit SORTING s_sorting{};
constinit bool s_warnOfDrops = true;

/// By key, and otherwise as they were; returns where they are then. std::stable_sort would allocate.
VQ_IMMEDIATE_LINK* sortLinks(VQ_IMMEDIATE_LINK* links, VQ_IMMEDIATE_LINK* spare, uint32_t count)
{
    // A radix sort from the lowest byte to the highest. A pass keeps the order of equal bytes, so
    // the work of earlier passes survives. Each pass that moves links swaps the buffers, so the
    // result may end in either.
    for (uint32_t shift = 0; shift < 32 && count; shift += 8) {
        const auto getByte = [shift](const VQ_IMMEDIATE_LINK& link) { return link.key >> shift & 0xFF; };
        // Counting one place further up turns the sums into starting places. For the bytes 2, 1, 2
        // the counts are places[2] = 1 and places[3] = 2; summed up, places[1] = 0 and places[2] =
        // 1, so byte 1 starts at 0 and byte 2 at 1.
        uint32_t places[257] = {};
        for (uint32_t i = 0; i < count; ++i)
            ++places[getByte(links[i]) + 1];
        // All links share this byte, so the pass would only copy them. Priorities from 0 to 255
        // differ in the lowest byte alone and need one pass at most.
        if (places[getByte(links[0]) + 1] == count)
            continue;  // They differ in other bytes, if at all.
        std::partial_sum(std::begin(places), std::end(places), places);
        for (uint32_t i = 0; i < count; ++i)
            spare[places[getByte(links[i])]++] = links[i];
        std::swap(links, spare);
    }
    return links;
}

void allocateLinks(uint32_t count)
{
    s_sorting.links = count ? VQ_MEM_new<VQ_IMMEDIATE_LINK>(size_t{2} * count) : nullptr;
    s_sorting.capacity = s_sorting.links ? count : 0;
}

bool reserveLinks()
{
    // An upper bound: batches of the screen are counted too, though they get no link.
    const auto count = [](const VQ_IMMEDIATE_SET& set) { return set.persistentCount + set.handlesTaken; };
    const uint32_t normal = count(g_immediate.sets[0]), all = normal + count(g_immediate.sets[1]);
    // Only the game's set is reported, and only above the largest need so far; debug batches make
    // the buffer grow silently.
    if (normal > s_sorting.warned) {
        DEBUG_printf("[VQ] WARNING: Immediate Mode sorting buffer is too small!  Required Size: %d\n", normal);
        s_sorting.warned = normal;
    }
    if (all > s_sorting.capacity) {
        // Nothing has to be copied, as each sort makes its links anew. If the allocation fails,
        // the capacity is 0 and the next sort that has batches tries again.
        VQ_IMMEDIATE_closeSorting();
        allocateLinks(all);
    }
    return all <= s_sorting.capacity;
}

}  // namespace

void VQ_IMMEDIATE_openSorting(uint32_t links)
{
    s_sorting = {.warned = links};
    allocateLinks(links);
}

void VQ_IMMEDIATE_closeSorting()
{
    if (s_sorting.links)
        MEM_free(s_sorting.links);
    s_sorting.links = nullptr;
}

void VQ_IMMEDIATE_sort(const VQ_CONTEXT* context, VQ_Camera* camera)
{
    s_sorting.camera = camera;
    // Emptied before anything can fail: without room for links, the drawing calls find nothing
    // instead of the links of an earlier sort.
    s_sorting.first = s_sorting.end = nullptr;
    if (!reserveLinks())
        return;
    // Of equal priorities, the batch that is met last comes first.
    VQ_IMMEDIATE_LINK *const middle = s_sorting.links + s_sorting.capacity, *link = middle;
    for (uint32_t store = 0; store < VQ_IMMEDIATE_STORES; ++store) {
        for (const auto* batch = VQ_IMMEDIATE_getStore(store).first; batch; batch = batch->next) {
            // Links fill the lower half from its end downwards, which reverses their order; the
            // upper half stays free as the spare of sortLinks. Batches of the screen are left to
            // VQ_IMMEDIATE_render.
            if (!batch->screenSpace && isDrawnBy(*batch, context, camera))
                *--link = {makeKey(batch->priority), batch};
        }
    }
    const auto count = static_cast<uint32_t>(middle - link);
    s_sorting.first = sortLinks(link, middle, count);
    s_sorting.end = s_sorting.first + count;
}

bool VQ_IMMEDIATE_hasBefore(int32_t priority)
{
    return s_sorting.first != s_sorting.end && s_sorting.first->key < makeKey(priority);
}

// Draws from minPriority up to, but without, maxPriority. With -1, 0, 0 and 5 left, the range 0 to
// 5 draws both zeros, passes over -1 for good and leaves 5.
void VQ_IMMEDIATE_renderSorted(int32_t minPriority, int32_t maxPriority)
{
    const auto find = [](int32_t priority) {
        return std::ranges::lower_bound(s_sorting.first, s_sorting.end, makeKey(priority), {}, &VQ_IMMEDIATE_LINK::key);
    };
    const VQ_IMMEDIATE_LINK* link = find(minPriority);
    // Moved on before the camera is bound, so batches of a camera that sees nothing still count as
    // done for VQ_IMMEDIATE_checkRendered. A reversed range becomes an empty one.
    s_sorting.first = find(std::max(minPriority, maxPriority));
    if (link == s_sorting.first)
        return;
    _D3D_VQ_RENDER_resetState();
    if (!bindCamera(s_sorting.camera))
        return;
    for (; link != s_sorting.first; ++link) {
        // Older hardware counts no further.
        const VQ_IMMEDIATE_BATCH& batch = *link->batch;
        if (batch.offset / batch._vtxSize + batch._numAddedVtx < 0xFFFF)
            drawBatch(batch);
        else if (std::exchange(s_warnOfDrops, false))
            DEBUG_printf("VQ:WARNING: immediate mode had to drop a number of qvn primitives due to hardware limitations\n");
    }
}

void VQ_IMMEDIATE_checkRendered()
{
    DEBUG_require(s_sorting.first == s_sorting.end, "_imm1stLink==NULL",
                  "[VQ] Failed to parse/render all immediate mode batches!");
}

// ---- As they lie ----------------------------------------------------------------------------------------------------

namespace {

/// Batches of the screen bring their own target.
bool bindScreen(const VQ_RENDER_STATE& state)
{
    // The target is set again only if a camera is bound or the surface or viewport differs. The
    // view is the identity either way, since these positions are already from -1 to 1.
    const bool isBound = !g_draw.camera && state.renderTarget == vq.rs.renderTarget && state.viewport == vq.rs.viewport;
    _D3D_VQ_RENDER_setViewMatrix(&VQ_IDENTITY);
    return isBound || _D3D_VQ_RENDER_setTarget(state.renderTarget, state.viewport, nullptr);
}

}  // namespace

void VQ_IMMEDIATE_render(const VQ_CONTEXT* context, VQ_Camera* camera, bool render2D, bool render3D)
{
    render3D = render3D && DEBUG_require(camera, "!(render3D && camera==NULL)", "Uninitialized Camera!!");
    _D3D_VQ_RENDER_resetState();
    for (uint32_t store = 0; store < VQ_IMMEDIATE_STORES; ++store) {
        for (const auto* batch = VQ_IMMEDIATE_getStore(store).first; batch; batch = batch->next) {
            const bool isWanted = batch->screenSpace ? render2D : render3D;
            if (!isWanted || !isDrawnBy(*batch, context, camera))
                continue;
            // Screen and world batches may alternate within a store, so the target is checked for
            // each batch; a camera that is bound already is not bound again.
            if (batch->screenSpace ? bindScreen(batch->state) : g_draw.camera == camera || bindCamera(camera))
                drawBatch(*batch);
        }
    }
}
