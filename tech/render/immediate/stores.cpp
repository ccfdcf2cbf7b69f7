// Where immediate batches and their vertices live.
#include "base/debug/debug.h"
#include "render/device/device.h"
#include "render/immediate/immediate_local.h"
#include "render/memory/memory.h"

constinit VQ_IMMEDIATE_STATE g_immediate{};

namespace {

VQ_IMMEDIATE_STORE openStore(uint32_t capacity)
{
    VQ_IMMEDIATE_STORE store = {.capacity = capacity};
    // A capacity of 0 makes no buffer, and no batch will fit. The FVF is 0 because batches of
    // different formats share the buffer.
    if (capacity && FAILED(g_device.d3d->CreateVertexBuffer(capacity, D3DUSAGE_DYNAMIC, 0, D3DPOOL_SYSTEMMEM,
                                                            &store.buffer, nullptr)))
        DEBUG_abortPrintf("[VQ] Failed to create QVN vertex buffer!");
    return store;
}

void closeStore(VQ_IMMEDIATE_STORE& store)
{
    if (store.buffer)
        store.buffer->Release();
}

VQ_IMMEDIATE_SET openSet(const VQ_IMMEDIATE_BUDGET& budget)
{
    // Each frame can use only half of the temporary budget: of 1000 bytes, 500.
    const uint32_t half = budget.temporaryBytes / 2;
    return {.persistent = openStore(budget.persistentBytes),
            .temporary = {openStore(half), openStore(half)},
            .handleCount = budget.handles,
            .handles = budget.handles ? VQ_MEM_new<VQ_IMMEDIATE_BATCH>(budget.handles) : nullptr};
}

void closeSet(VQ_IMMEDIATE_SET& set)
{
    closeStore(set.persistent);
    closeStore(set.temporary[0]);
    closeStore(set.temporary[1]);
    if (set.handles)
        MEM_free(set.handles);
}

uint64_t _VQ_IMMEDIATE_roundUp(uint64_t value, uint32_t multiple)
{
    // With 24 as the multiple, 50 becomes 73 / 24 * 24 = 72, while 48 and 0 stay as they are.
    return (value + multiple - 1) / multiple * multiple;
}

}  // namespace

void VQ_IMMEDIATE_open(const VQ_IMMEDIATE_BUDGET& normal, const VQ_IMMEDIATE_BUDGET& debug, uint32_t sortLinks)
{
    DEBUG_require(normal.temporaryBytes % 4 == 0, "(temporaryMemAllowance % 4) == 0",
                  "Temporary memory allowance must be a multiple of 4!");
    DEBUG_require(debug.temporaryBytes % 4 == 0, "(temporaryMemAllowance_debug % 4) == 0",
                  "Temporary memory allowance must be a multiple of 4!");
    g_immediate = {.sets = {openSet(normal), openSet(debug)}};
    gCurrentBlock = {};
    VQ_IMMEDIATE_openSorting(sortLinks);
}

void VQ_IMMEDIATE_close()
{
    for (VQ_IMMEDIATE_SET& set : g_immediate.sets)
        closeSet(set);
    VQ_IMMEDIATE_closeSorting();
    g_immediate = {};
    gCurrentBlock = {};
}

void VQ_IMMEDIATE_newFrame()
{
    // The stores take turns, so this frame's vertices do not overwrite those of the frame before.
    g_immediate.frame ^= 1;
    for (VQ_IMMEDIATE_SET& set : g_immediate.sets) {
        VQ_IMMEDIATE_STORE& store = set.temporary[g_immediate.frame];
        store.first = store.last = nullptr;
        // Both temporary stores share these records. They can be reused at once, as
        // VQ_IMMEDIATE_getStore no longer leads to the other store's list.
        set.handlesTaken = 0;
    }
}

VQ_IMMEDIATE_STORE& VQ_IMMEDIATE_getStore(uint32_t number)
{
    // 0 and 1 are the game's persistent and temporary stores, 2 and 3 those of debug drawing,
    // which is therefore met last.
    VQ_IMMEDIATE_SET& set = g_immediate.sets[number / 2];
    return number % 2 ? set.temporary[g_immediate.frame] : set.persistent;
}

VQ_IMMEDIATE_STORE& VQ_IMMEDIATE_storeOf(const VQ_IMMEDIATE_BATCH& batch)
{
    // The numbering of VQ_IMMEDIATE_getStore: a temporary debug batch gives 1 * 2 + 1 = 3. A
    // temporary batch leads to the current frame's store, so it must not be used after its frame.
    return VQ_IMMEDIATE_getStore(batch.debug * 2 + !batch._isPersistent);
}

bool _VQ_IMMEDIATE_allocSpace(VQ_IMMEDIATE_BATCH* batch)
{
    VQ_IMMEDIATE_STORE& store = VQ_IMMEDIATE_storeOf(*batch);
    // In 64 bits, so that a huge vertex count cannot wrap round and seem to fit.
    const uint64_t size = uint64_t{batch->_vtxSize} * batch->_numVtx;
    // Persistent batches fill the gaps that others left; of the temporary ones, none goes before the frame ends.
    VQ_IMMEDIATE_BATCH* previous = batch->_isPersistent ? nullptr : store.last;
    for (;;) {
        VQ_IMMEDIATE_BATCH* next = previous ? previous->next : store.first;
        const uint64_t used = previous ? uint64_t{previous->offset} + previous->size : 0;
        // Aligned to the batch's own vertex size, because drawing addresses it by vertex number.
        // Behind a batch that ends at 64, vertices of 24 bytes start at 72.
        const uint64_t offset = _VQ_IMMEDIATE_roundUp(used, batch->_vtxSize), end = offset + size;
        // The first gap that is large enough is taken; behind the last batch, the capacity is the
        // limit. Either way the end fits in 32 bits, so the casts below lose nothing.
        if (next ? end <= next->offset : end < store.capacity) {
            batch->offset = static_cast<uint32_t>(offset);
            batch->size = static_cast<uint32_t>(size);
            // Linked in where the gap is, which keeps the list in order of offsets; the search for
            // gaps depends on that.
            batch->previous = previous;
            batch->next = next;
            (previous ? previous->next : store.first) = batch;
            (next ? next->previous : store.last) = batch;
            return true;
        }
        if (!next)
            return false;
        previous = next;
    }
}
