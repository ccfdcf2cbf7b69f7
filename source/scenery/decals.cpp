/// Stands in until the real thing is there.
#include "scenery/decals.h"

// Accepts every call for marks without making any: loading and searching give null, and drawing
// does nothing. Only DECAL::Alloc hands out something, this one shared record, so that callers can
// chain Init to it without a null check.
static constinit DECAL s_decal{};  ///< Nobody sees it.

void DECAL_open(int32_t /*count*/) {}
void DECAL_close() {}
void DECAL_freeAll() {}

VQ_Texture* DECAL_TEXTURE_load(const char* /*name*/)
{
    return nullptr;
}

DECAL* DECAL::Alloc()
{
    // The same address each time, so callers must not tell marks apart by it.
    return &s_decal;
}

DECAL* DECAL::FindNearest(DECAL_LIST&, const VEC3&, const VEC3&, float)
{
    return nullptr;
}

void DECAL::RenderList(DECAL_LIST&, const MTX*) {}
void DECAL::FreeList(DECAL_LIST&) {}
void DECAL::Init(DECAL_LIST*, VQ_Texture*, const DECAL_PLACE&) {}
void DECAL::Move(const VEC3&, float, int32_t) {}
void DECAL::Draw(const MTX*, const VEC4&) const {}
void DECAL::Free() {}

void DECAL_MESH::PlaceOnModel(CELL&, DECAL_KIND, const DECAL_PLACE&) {}
void DECAL_MESH::PlaceAtHit(const CELLENTITY&, DECAL_KIND, float) {}
void DECAL_MESH::RenderList(DECAL_MESH_LIST&) {}
void DECAL_MESH::FreeList(DECAL_MESH_LIST&) {}
VEC3 DECAL::GetPosition() const { return {}; }
