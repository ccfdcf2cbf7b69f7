#pragma once
#include "render/immediate/immediate.h"

/// A vertex buffer and the batches in it, by increasing offset.
struct VQ_IMMEDIATE_STORE {
    IDirect3DVertexBuffer9* buffer;
    uint32_t capacity;  ///< Bytes.
    VQ_IMMEDIATE_BATCH *first, *last;
};

struct VQ_IMMEDIATE_SET {
    VQ_IMMEDIATE_STORE persistent;
    VQ_IMMEDIATE_STORE temporary[2];  ///< One holds this frame's batches, the other those of the frame before.
    uint32_t persistentCount;
    uint32_t handleCount, handlesTaken;
    VQ_IMMEDIATE_BATCH* handles;  ///< The records of temporary batches.
};

struct VQ_IMMEDIATE_STATE {
    VQ_IMMEDIATE_SET sets[2];  ///< The game's, and that of debug drawing.
    uint32_t frame;            ///< Which of the temporary stores is this frame's.
};
extern VQ_IMMEDIATE_STATE g_immediate;

/// All stores that are drawn now, in this order.
constexpr uint32_t VQ_IMMEDIATE_STORES = 4;
VQ_IMMEDIATE_STORE& VQ_IMMEDIATE_getStore(uint32_t number);
VQ_IMMEDIATE_STORE& VQ_IMMEDIATE_storeOf(const VQ_IMMEDIATE_BATCH& batch);
/// False when there is no room for the batch's vertices.
bool _VQ_IMMEDIATE_allocSpace(VQ_IMMEDIATE_BATCH* batch);

struct VQ_IMMEDIATE_PRIMITIVE {
    D3DPRIMITIVETYPE type;        ///< 0: cannot be drawn.
    uint32_t perPrimitive, more;  ///< How many vertices it takes.
};
const VQ_IMMEDIATE_PRIMITIVE* VQ_IMMEDIATE_findPrimitive(uint32_t kind);

void VQ_IMMEDIATE_openSorting(uint32_t links);
void VQ_IMMEDIATE_closeSorting();
