/*
 * Creates batches of vertices and lets callers fill them through one open block at a time. A begin
 * checks the request, chooses the vertex format, reserves space in a store and locks it; cursors
 * in gCurrentBlock then take the vertices. The matching end counts what was written, unlocks the
 * buffer and works out how many primitives can be drawn. Persistent batches can be opened again
 * with VQ_IMMEDIATE_beginSwitch, which must be paired with VQ_IMMEDIATE_endSwitch.
 */
#include "render/immediate/immediate.h"

#include <algorithm>
#include <utility>

#include "base/debug/debug.h"
#include "render/contexts/contexts.h"
#include "render/immediate/immediate_local.h"
#include "render/library/library.h"
#include "render/memory/memory.h"

// While no block is open, all cursors are null with next equal to end, so a stray vertex call only
// counts a dropped value and writes nothing.
constinit VQ_IMMEDIATE_BLOCK gCurrentBlock{};

namespace {

// Indexed by VQ_IMMEDIATE_KIND, so the order must match that enum. A primitive takes perPrimitive
// vertices, and the whole batch takes `more` once: a triangle strip of 5 vertices has (5 - 2) / 1
// = 3 triangles.
constexpr VQ_IMMEDIATE_PRIMITIVE PRIMITIVES[] = {
    {D3DPT_POINTLIST,     1, 0},
    {D3DPT_LINELIST,      2, 0},
    {D3DPT_LINESTRIP,     1, 1},
    {D3DPT_TRIANGLELIST,  3, 0},
    {D3DPT_TRIANGLESTRIP, 1, 2},
    {{},                  4, 0},
};

constinit bool s_warnOfHandles = true, s_warnOfMemory = true;  // Once in the program's life.

/// Prints a warning the first time.
void warnOnce(bool& isWanted, const char* text)
{
    if (std::exchange(isWanted, false))
        DEBUG_printf("%s", text);
}

bool _VQ_IMMEDIATE_isVtxCountOk(uint32_t kind, uint32_t count)
{
    const VQ_IMMEDIATE_PRIMITIVE* primitive = VQ_IMMEDIATE_findPrimitive(kind);
    // There must be enough for one primitive, and none left over: 7 vertices are refused for a
    // triangle list. The first comparison also keeps the unsigned subtraction from wrapping.
    return primitive && count >= primitive->perPrimitive + primitive->more &&
           (count - primitive->more) % primitive->perPrimitive == 0;
}

// An unfinished primitive at the end is left out: 8 vertices of a triangle list give 2. The kind
// is not checked again, as mayBegin has refused unknown ones.
uint32_t countPrimitives(const VQ_IMMEDIATE_BATCH& batch)
{
    const VQ_IMMEDIATE_PRIMITIVE& primitive = *VQ_IMMEDIATE_findPrimitive(batch.kind);
    const uint32_t count = batch._numAddedVtx;
    const bool isDrawn = DEBUG_require(primitive.type, "kind", "D3D does not support quad lists(!!]");
    return isDrawn && count > primitive.more ? (count - primitive.more) / primitive.perPrimitive : 0;
}

void checkPriority(const char* kind, int32_t priority, const char* file, int32_t line)
{
    DEBUG_require(priority != VQ_MATERIAL_PRIORITY_DRAWFIRST, "priority != VQ_MATERIAL_PRIORITY_DRAWFIRST",
                  "[VQ] %s immediate mode priority value is equal to VQ_MATERIAL_PRIORITY_DRAWFIRST "
                  "(%d)\n\nLOCATION:\nFile: \"%s\"\nLine %d",
                  kind, priority, file, line);
    // The upper bound of VQ_IMMEDIATE_renderSorted is exclusive, so a world batch of this priority
    // could never be reached by it.
    DEBUG_require(priority != VQ_MATERIAL_PRIORITY_DRAWLAST, "priority != VQ_MATERIAL_PRIORITY_DRAWLAST",
                  "[VQ] %s immediate mode priority value is equal to VQ_MATERIAL_PRIORITY_DRAWLAST "
                  "(%d)\n\nLOCATION:\nFile \"%s\"\nLine %d",
                  kind, priority, file, line);
}

// ---- The vertex format ----------------------------------------------------------------------------------------------

constexpr uint32_t POSITION_SIZE = 12, NORMAL_SIZE = 12, COLOUR_SIZE = 4, UV_SIZE = 8, MAX_UV_SETS = 4;

uint32_t getColourOffset(const VQ_IMMEDIATE_BATCH& batch)
{
    // The order within a vertex is the one that Direct3D prescribes for an FVF: position, normal,
    // diffuse colour, texture coordinates.
    return POSITION_SIZE + (batch.flags & VQ_IMMEDIATE_HAS_NORMALS ? NORMAL_SIZE : 0);
}

// Must come before _VQ_IMMEDIATE_allocSpace, which needs the vertex size. With normals and two uv
// sets that is 12 + 12 + 4 + 16 = 44 bytes.
void chooseFormat(VQ_IMMEDIATE_BATCH* batch)
{
    if (batch->uvSets > MAX_UV_SETS)
        DEBUG_abortPrintf("[VQ] We dont support more than 4 texture coordinates for fixed-function qvn rendering!");
    batch->_vtxSize = getColourOffset(*batch) + COLOUR_SIZE + UV_SIZE * batch->uvSets;
    // The FVF holds the number of uv sets as a bit field whose unit is D3DFVF_TEX1, so two sets
    // give D3DFVF_TEX2.
    batch->fvf = D3DFVF_XYZ | D3DFVF_DIFFUSE | (batch->flags & VQ_IMMEDIATE_HAS_NORMALS ? D3DFVF_NORMAL : 0) |
                 batch->uvSets * D3DFVF_TEX1;
}

// ---- The open block -------------------------------------------------------------------------------------------------

/// Vertices are written behind those that the batch has already.
bool openBlock(VQ_IMMEDIATE_BATCH* batch, bool isSwitch)
{
    void* data = nullptr;
    // Only the batch's own range is locked. On failure gCurrentBlock stays empty, and the vertex
    // calls that follow write nothing.
    const HRESULT result = VQ_IMMEDIATE_storeOf(*batch).buffer->Lock(batch->offset, batch->size, &data, 0);
    if (!DEBUG_require(SUCCEEDED(result), "hRes==D3D_OK", "[VQ] Failed to lock QVN vertex buffer!"))
        return false;
    char* const begin = static_cast<char*>(data) + batch->_numAddedVtx * batch->_vtxSize;
    char* const end = static_cast<char*>(data) + batch->size;
    // Both ends are shifted by the element's offset, so a cursor meets its end exactly after the
    // last vertex. With room for 6 vertices of 24 bytes and 2 already written, they are 96 bytes
    // apart, which is 4 steps.
    const auto makeCursor = [&](uint32_t offset) { return VQ_IMMEDIATE_CURSOR{begin + offset, end + offset, 0}; };
    const uint32_t colour = getColourOffset(*batch);
    gCurrentBlock = {.batch = batch,
                     .isSwitch = isSwitch,
                     .stride = batch->_vtxSize,
                     .position = makeCursor(0),
                     .colour = makeCursor(colour)};
    // Sets that the batch lacks keep null cursors, which countVertices takes as 0.
    for (uint32_t set = 0; set < batch->uvSets; ++set)
        gCurrentBlock.uvs[set] = makeCursor(colour + COLOUR_SIZE + set * UV_SIZE);
    return true;
}

/// How many vertices the batch has by an element that it has, with those for which there was no room.
uint32_t countVertices(const VQ_IMMEDIATE_CURSOR& cursor)
{
    // With room for 6 vertices, 4 written values leave 2, so the count is 4. After 8 values
    // nothing is left and 2 were dropped, so the count is 8 and closeBlock can report it.
    const auto left = static_cast<uint32_t>(cursor.end - cursor.next) / gCurrentBlock.stride;
    return cursor.next ? gCurrentBlock.batch->_numVtx - left + cursor.dropped : 0;
}

// Takes the number of vertices asked for, which may exceed the room; the batch keeps no more than
// it reserved. The primitives are counted anew, which undoes an earlier
// VQ_IMMEDIATE_setNumPrimitivesToRender.
void closeBlock(uint32_t vertexCount)
{
    VQ_IMMEDIATE_BATCH* newData = gCurrentBlock.batch;
    VQ_IMMEDIATE_storeOf(*newData).buffer->Unlock();
    DEBUG_require(vertexCount <= newData->_numVtx, "newData->_numAddedVtx <= newData->_numVtx",
                  "Immediate mode error: added more vertices than allowed for this qvn batch");
    newData->_numAddedVtx = std::min(vertexCount, newData->_numVtx);
    newData->primitives = countPrimitives(*newData);
    gCurrentBlock = {};
}

}  // namespace

const VQ_IMMEDIATE_PRIMITIVE* VQ_IMMEDIATE_findPrimitive(uint32_t kind)
{
    const bool exists = DEBUG_require(kind < std::size(PRIMITIVES), "kind", "Unrecognised primitive type");
    return exists ? &PRIMITIVES[kind] : nullptr;
}

// ---- Batches --------------------------------------------------------------------------------------------------------

namespace {

// Closes a block that is still open, since gCurrentBlock has place for one and its buffer is still
// locked. The end must match the begin: only VQ_IMMEDIATE_end replaces the batch's render state.
void endForgottenBlock()
{
    if (!DEBUG_require(!gCurrentBlock.batch, "gCurrentBlock.valid == FALSE",
                       "Cannot begin qvn batch when previous not ended"))
        gCurrentBlock.isSwitch ? VQ_IMMEDIATE_endSwitch() : VQ_IMMEDIATE_end();
}

// Even a request that is refused closes the forgotten block first.
bool mayBegin(uint32_t kind, uint32_t vertices, const char* zeroMessage)
{
    endForgottenBlock();
    return DEBUG_require(vertices, "numVtx", "%s", zeroMessage) &&
           DEBUG_require(_VQ_IMMEDIATE_isVtxCountOk(kind, vertices), "_VQ_IMMEDIATE_isVtxCountOk(primType,numVtx)",
                         "The num of vertices is invalid for the specified primitive type");
}

VQ_IMMEDIATE_BATCH* _VQ_IMMEDIATE_getTempHandle(VQ_IMMEDIATE_SET& set)
{
    // Records are handed out in order and come back all together in VQ_IMMEDIATE_newFrame.
    if (set.handlesTaken < set.handleCount && set.handles)
        return &set.handles[set.handlesTaken++];
    warnOnce(s_warnOfHandles, "[VQ] WARNING: Ran out of Temporary QVN Handles!\n");
    return nullptr;
}

}  // namespace

VQ_IMMEDIATE_BATCH* VQ_IMMEDIATE_beginTemporary(uint32_t kind, bool screenSpace, uint32_t vertices, uint32_t uvSets,
                                                VQ_MATERIAL*, int32_t priority, uint32_t flags, VQ_Camera* camera,
                                                bool debug, const char* file, int32_t line)
{
    checkPriority("Temporary", priority, file, line);
    if (!mayBegin(kind, vertices, "Trying to create a temporary qvn batch with zero vertices"))
        return nullptr;
    VQ_IMMEDIATE_SET& set = g_immediate.sets[debug];
    VQ_IMMEDIATE_BATCH* batch = _VQ_IMMEDIATE_getTempHandle(set);
    if (!batch)
        return nullptr;
    *batch = {.debug = debug,
              .screenSpace = screenSpace,
              .contextId = VQ_CONTEXT_getCurrentId(),
              .priority = priority,
              .camera = camera,
              .kind = kind,
              .flags = flags,
              .uvSets = uvSets,
              ._numVtx = vertices};
    chooseFormat(batch);
    // If the lock fails, the record stays taken, because the batch is already linked into its
    // store; with 0 primitives it is not drawn.
    if (_VQ_IMMEDIATE_allocSpace(batch))
        return openBlock(batch, false) ? batch : nullptr;
    // The batch was not linked and its record was the last one taken, so stepping back returns
    // exactly that one.
    --set.handlesTaken;
    warnOnce(s_warnOfMemory,
             "[VQ] WARNING: Couldnt start temporary qvn batch. Out of temporary memory. Returning NULL\n");
    return nullptr;
}

VQ_IMMEDIATE_BATCH* VQ_IMMEDIATE_createPersistent(uint32_t kind, bool screenSpace, uint32_t vertices, uint32_t uvSets,
                                                  VQ_MATERIAL*, int32_t priority, bool debug, uint32_t flags,
                                                  const char* file, int32_t line)
{
    checkPriority("Persistent", priority, file, line);
    if (!mayBegin(kind, vertices, "Trying to create a persistent qvn batch with zero vertices"))
        return nullptr;
    auto* batch = VQ_MEM_new<VQ_IMMEDIATE_BATCH>();
    if (!batch)
        return nullptr;
    *batch = {.debug = debug,
              .screenSpace = screenSpace,
              ._isPersistent = true,
              .contextId = VQ_CONTEXT_getCurrentId(),
              .priority = priority,
              .kind = kind,
              .flags = flags,
              .uvSets = uvSets,
              ._numVtx = vertices};
    chooseFormat(batch);
    if (!_VQ_IMMEDIATE_allocSpace(batch)) {
        DEBUG_printf("Couldnt start persistent qvn batch. Out of persistent memory. Returning NULL\n");
        // Without space the batch was not linked into a store, so freeing it is enough.
        MEM_free(batch);
        return nullptr;
    }
    // reserveLinks relies on this count to make room for a link to each batch.
    ++g_immediate.sets[debug].persistentCount;
    openBlock(batch, false);
    return batch;
}

void VQ_IMMEDIATE_end()
{
    if (!DEBUG_require(gCurrentBlock.batch, "gCurrentBlock.valid == TRUE",
                       "Trying to end qvn batch that wasnt started"))
        return;
    DEBUG_require(!gCurrentBlock.isSwitch, "gCurrentBlock.isSwitch == FALSE",
                  "Started with VQ_IMMEDIATE_beginSwitch() but trying to end with VQ_IMMEDIATE_end()");
    // The state that counts is the one set now, not at the begin. It must be copied before
    // closeBlock clears gCurrentBlock.
    gCurrentBlock.batch->state = vq.rs;
    // Positions alone decide the count; colours or uvs beyond them add no vertices.
    closeBlock(countVertices(gCurrentBlock.position));
}

void VQ_IMMEDIATE_beginSwitch(VQ_IMMEDIATE_BATCH* persistent, bool append)
{
    if (!DEBUG_require(persistent, "handle != NULL", "NULL handle passed to VQ_IMMEDIATE_beginSwitch()"))
        return;
    // Before the count is reset below: the forgotten block may be of this very batch, and closing
    // it would store its old count again.
    endForgottenBlock();
    if (!append)
        persistent->_numAddedVtx = 0;
    openBlock(persistent, true);
}

void VQ_IMMEDIATE_endSwitch()
{
    if (!DEBUG_require(gCurrentBlock.batch, "gCurrentBlock.valid == TRUE",
                       "Trying to end qvn batch that wasnt started"))
        return;
    DEBUG_require(gCurrentBlock.isSwitch, "gCurrentBlock.isSwitch == TRUE",
                  "Started with VQ_IMMEDIATE_begin...() but trying to end with VQ_IMMEDIATE_endSwitch()");
    // A refill may write some elements only, so the one that got furthest decides. With 6 new
    // colours and no positions the batch still has 6 vertices. The render state stays that of the
    // first end.
    uint32_t count = std::max(countVertices(gCurrentBlock.position), countVertices(gCurrentBlock.colour));
    for (const VQ_IMMEDIATE_CURSOR& uv : gCurrentBlock.uvs)
        count = std::max(count, countVertices(uv));
    closeBlock(count);
}

void VQ_IMMEDIATE_setNumPrimitivesToRender(VQ_IMMEDIATE_BATCH* batch, uint32_t count)
{
    if (!DEBUG_require(batch, "handle != NULL", "NULL handle passed to VQ_IMMEDIATE_setNumPrimitivesToRender()"))
        return;
    DEBUG_require(!gCurrentBlock.batch, "gCurrentBlock.valid == FALSE",
                  "This function can only be called outside a VQ_IMMEDIATE_begin/end block");
    // Limited by the vertices written, not by the present value, so it can be raised again: with
    // 12 vertices of a triangle list, 1 gives 1 and 10 gives 4.
    batch->primitives = std::min(count, countPrimitives(*batch));
}

// Links made by VQ_IMMEDIATE_sort point at the batch itself, so it must not be deleted between the
// sort and the drawing of its priority.
void VQ_IMMEDIATE_deletePersistent(VQ_IMMEDIATE_BATCH* batch)
{
    if (!DEBUG_require(batch, "handle != NULL", "NULL handle passed to VQ_IMMEDIATE_deletePersistent()") ||
        !DEBUG_require(batch->_isPersistent, "handle->_isPersistent", "Trying to delete non-persistent handle"))
        return;
    // Unlocks the buffer and keeps gCurrentBlock from pointing at freed memory.
    if (gCurrentBlock.batch == batch)
        closeBlock(0);
    // Once unlinked, its bytes are a gap between its neighbours, which _VQ_IMMEDIATE_allocSpace
    // can find; nothing else records free space.
    VQ_IMMEDIATE_STORE& store = VQ_IMMEDIATE_storeOf(*batch);
    (batch->previous ? batch->previous->next : store.first) = batch->next;
    (batch->next ? batch->next->previous : store.last) = batch->previous;
    --g_immediate.sets[batch->debug].persistentCount;
    MEM_free(batch);
}
