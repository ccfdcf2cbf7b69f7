/// Small geometry, written vertex by vertex: text, particles, debug lines. A batch keeps a copy of `vq.rs` from its
/// end; render contexts draw it later. Temporary batches live for one frame, persistent ones until they are deleted.
///
///     VQ_RS_reset();
///     VQ_RS_setBlendMode(VQ_BLEND_ALPHA);
///     if (VQ_IMMEDIATE_beginTemporary(VQ_IMMEDIATE_LINE_LIST, true, 2, 0, nullptr, 0, 0, nullptr, false)) {
///         VQ_IMMEDIATE_positionXY(-1, 0);
///         VQ_IMMEDIATE_colourPacked(0xFFFFFFFF);
///         ...
///         VQ_IMMEDIATE_end();
///     }
///
/// Life cycle: VQ_IMMEDIATE_open; each frame VQ_IMMEDIATE_newFrame; VQ_IMMEDIATE_close. Main thread.
#pragma once
#include <concepts>
#include <cstddef>
#include <cstdint>
#include <limits>

#include "render/state/renderstate.h"

struct VQ_Camera;
struct VQ_CONTEXT;
struct VQ_MATERIAL;

enum VQ_IMMEDIATE_KIND : uint32_t {
    VQ_IMMEDIATE_POINT_LIST,
    VQ_IMMEDIATE_LINE_LIST,
    VQ_IMMEDIATE_LINE_STRIP,
    VQ_IMMEDIATE_TRIANGLE_LIST,
    VQ_IMMEDIATE_TRIANGLE_STRIP,
    VQ_IMMEDIATE_QUAD_LIST,  ///< Accepted, never drawn.
};
constexpr uint32_t VQ_IMMEDIATE_HAS_NORMALS = 1;  ///< Batch flag.

/// Reserved: every batch is drawn between these.
constexpr int32_t VQ_MATERIAL_PRIORITY_DRAWFIRST = std::numeric_limits<int32_t>::min();
constexpr int32_t VQ_MATERIAL_PRIORITY_DRAWLAST = std::numeric_limits<int32_t>::max();

struct VQ_IMMEDIATE_BATCH {
    VQ_IMMEDIATE_BATCH *previous, *next;
    bool debug;
    bool screenSpace;  ///< Positions from -1 to 1, y up; otherwise in the world.
    bool _isPersistent;
    uint32_t contextId;  ///< The context that draws it; VQ_CONTEXT_NO_ID: all. Callers may change it after the begin.
    int32_t priority;
    uint32_t primitives;  ///< 0: not drawn.
    VQ_Camera* camera;    ///< Null: any.
    uint32_t kind;
    uint32_t flags;
    uint32_t uvSets;
    uint32_t _numVtx;       ///< Reserved,
    uint32_t _numAddedVtx;  ///< and written.
    uint32_t _vtxSize;
    DWORD fvf;
    uint32_t offset, size;  ///< In its vertex buffer.
    VQ_RENDER_STATE state;
};

/// What each of the two sets, the game's and that of debug drawing, may hold.
struct VQ_IMMEDIATE_BUDGET {
    uint32_t handles, temporaryBytes, persistentBytes;
};

void VQ_IMMEDIATE_open(const VQ_IMMEDIATE_BUDGET& normal, const VQ_IMMEDIATE_BUDGET& debug, uint32_t sortLinks);
void VQ_IMMEDIATE_newFrame();  ///< All temporary batches are gone.
void VQ_IMMEDIATE_close();

// ---- Batches: one is open at a time. Null when there is no room: skip its vertices then ----
VQ_IMMEDIATE_BATCH* VQ_IMMEDIATE_beginTemporary(uint32_t kind, bool screenSpace, uint32_t vertices, uint32_t uvSets,
                                                VQ_MATERIAL* material, int32_t priority, uint32_t flags, VQ_Camera* camera,
                                                bool debug, const char* file = __builtin_FILE(),
                                                int32_t line = __builtin_LINE());
VQ_IMMEDIATE_BATCH* VQ_IMMEDIATE_createPersistent(uint32_t kind, bool screenSpace, uint32_t vertices, uint32_t uvSets,
                                                  VQ_MATERIAL* material, int32_t priority, bool debug, uint32_t flags,
                                                  const char* file = __builtin_FILE(), int32_t line = __builtin_LINE());
void VQ_IMMEDIATE_end();
void VQ_IMMEDIATE_beginSwitch(VQ_IMMEDIATE_BATCH* persistent, bool append);  ///< Fills a persistent batch again.
void VQ_IMMEDIATE_endSwitch();
void VQ_IMMEDIATE_setNumPrimitivesToRender(VQ_IMMEDIATE_BATCH* batch, uint32_t count);
void VQ_IMMEDIATE_deletePersistent(VQ_IMMEDIATE_BATCH* batch);

// ---- Vertices of the open batch: each element has a place of its own, so their order does not matter. What the batch
// has no room for is dropped and reported at its end ----
void VQ_IMMEDIATE_position(float x, float y, float z);
void VQ_IMMEDIATE_positionXY(float x, float y);
void VQ_IMMEDIATE_colour(float r, float g, float b, float a);
void VQ_IMMEDIATE_colourPacked(D3DCOLOR colour);
void VQ_IMMEDIATE_uv(uint32_t set, float u, float v);

/// All that a vertex has in a batch with one uv set.
struct VQ_IMMEDIATE_VERTEX {
    VEC3 position;
    D3DCOLOR colour;
    float u, v;
};
template<std::same_as<VQ_IMMEDIATE_VERTEX>... VERTICES>
void VQ_IMMEDIATE_vertices(const VERTICES&... vertices);  ///< Several at a time are much faster than single values.
/// Two triangles of a triangle list with one uv set.
struct VQ_RECTANGLE {
    float left, top, right, bottom;
};
void VQ_IMMEDIATE_rectangle(const VQ_RECTANGLE& place, float z, const VQ_RECTANGLE& uv, D3DCOLOR colour);

// ---- For render contexts ----
void VQ_IMMEDIATE_sort(const VQ_CONTEXT* context, VQ_Camera* camera);  ///< The world's batches, by priority.
bool VQ_IMMEDIATE_hasBefore(int32_t priority);                         ///< Whether any that is left comes before it.
void VQ_IMMEDIATE_renderSorted(int32_t minPriority, int32_t maxPriority);
void VQ_IMMEDIATE_checkRendered();
void VQ_IMMEDIATE_render(const VQ_CONTEXT* context, VQ_Camera* camera, bool render2D, bool render3D);

// ---- Private: the open batch, for the calls that write vertices ----

/// Where the next value of an element goes; both are null when the batch does not have the element.
struct VQ_IMMEDIATE_CURSOR {
    char *next, *end;
    size_t dropped;
};
struct VQ_IMMEDIATE_BLOCK {
    VQ_IMMEDIATE_BATCH* batch;  ///< Null: none is open.
    bool isSwitch;
    size_t stride;
    VQ_IMMEDIATE_CURSOR position, colour, uvs[4];
};
extern VQ_IMMEDIATE_BLOCK gCurrentBlock;

template<class T>
inline void _VQ_IMMEDIATE_write(VQ_IMMEDIATE_CURSOR& cursor, const T& value)
{
    if (cursor.next == cursor.end) [[unlikely]] {
        ++cursor.dropped;
        return;
    }
    *reinterpret_cast<T*>(cursor.next) = value;
    cursor.next += gCurrentBlock.stride;
}

inline void VQ_IMMEDIATE_position(float x, float y, float z)
{
    _VQ_IMMEDIATE_write(gCurrentBlock.position, VEC3{x, y, z});
}
inline void VQ_IMMEDIATE_positionXY(float x, float y)
{
    VQ_IMMEDIATE_position(x, y, 1.0f);
}
inline void VQ_IMMEDIATE_colourPacked(D3DCOLOR colour)
{
    _VQ_IMMEDIATE_write(gCurrentBlock.colour, colour);
}
inline void VQ_IMMEDIATE_colour(float r, float g, float b, float a)
{
    VQ_IMMEDIATE_colourPacked(VQ_packColour(r, g, b, a));
}
inline void VQ_IMMEDIATE_uv(uint32_t set, float u, float v)
{
    struct UV {
        float u, v;
    };
    if (set < 4)
        _VQ_IMMEDIATE_write(gCurrentBlock.uvs[set], UV{u, v});
}
/// Inlined, so that the vertices are made where they stay.
template<std::same_as<VQ_IMMEDIATE_VERTEX>... VERTICES>
[[gnu::always_inline]] inline void VQ_IMMEDIATE_vertices(const VERTICES&... vertices)
{
    VQ_IMMEDIATE_CURSOR &position = gCurrentBlock.position, &colour = gCurrentBlock.colour, &uv = gCurrentBlock.uvs[0];
    constexpr ptrdiff_t SIZE = sizeof...(vertices) * sizeof(VQ_IMMEDIATE_VERTEX);
    // After single values, some elements may be further on than others.
    const bool areWhole = gCurrentBlock.stride == sizeof(VQ_IMMEDIATE_VERTEX) &&
                          colour.next == position.next + offsetof(VQ_IMMEDIATE_VERTEX, colour) &&
                          uv.next == position.next + offsetof(VQ_IMMEDIATE_VERTEX, u);
    if (areWhole && position.end - position.next >= SIZE) [[likely]] {
        auto* place = reinterpret_cast<VQ_IMMEDIATE_VERTEX*>(position.next);
        ((*place++ = vertices), ...);
        for (VQ_IMMEDIATE_CURSOR* cursor : {&position, &colour, &uv})
            cursor->next += SIZE;
        return;
    }
    for (const VQ_IMMEDIATE_VERTEX& vertex : {vertices...}) {
        VQ_IMMEDIATE_position(vertex.position.x, vertex.position.y, vertex.position.z);
        VQ_IMMEDIATE_colourPacked(vertex.colour);
        VQ_IMMEDIATE_uv(0, vertex.u, vertex.v);
    }
}
inline void VQ_IMMEDIATE_rectangle(const VQ_RECTANGLE& place, float z, const VQ_RECTANGLE& uv, D3DCOLOR colour)
{
    const VQ_IMMEDIATE_VERTEX leftTop = {{place.left, place.top, z}, colour, uv.left, uv.top};
    const VQ_IMMEDIATE_VERTEX rightTop = {{place.right, place.top, z}, colour, uv.right, uv.top};
    const VQ_IMMEDIATE_VERTEX leftBottom = {{place.left, place.bottom, z}, colour, uv.left, uv.bottom};
    const VQ_IMMEDIATE_VERTEX rightBottom = {{place.right, place.bottom, z}, colour, uv.right, uv.bottom};
    VQ_IMMEDIATE_vertices(leftTop, rightTop, leftBottom, leftBottom, rightTop, rightBottom);
}
