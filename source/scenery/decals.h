/// Marks on the surfaces of a level. A small one is a picture on a square (DECAL): a bullet's hole. A large one is cut
/// from the triangles around it (DECAL_MESH), and so follows corners: a scorch mark. Both come from pools, where the
/// oldest one makes room for a new one, and hang in the lists of their owners: cells, furniture.
///
///     DECAL::Alloc()->Init(&cell->decals, material.decal, {.position = hit, .normal = normal});
///     DECAL_MESH::PlaceOnModel(*cell, DECAL_SCORCH, {.position = hit, .normal = normal, .size = 5});
///     DECAL::RenderList(cell->decals, nullptr);   // each frame
///     DECAL::FreeList(cell->decals);              // before the owner goes
///
/// Main thread.
#pragma once
#include <cstdint>

#include "base/containers/linkedlist.h"
#include "base/maths/maths.h"

class CELL;
class CELLENTITY;
class DECAL;
class DECAL_MESH;
struct VQ_Texture;

using DECAL_LIST = LINKEDLIST<DECAL>;
using DECAL_MESH_LIST = LINKEDLIST<DECAL_MESH>;

struct DECAL_PLACE {
    VEC3 position, normal;
    float size = 1;
};

void DECAL_open(int32_t count);  ///< Of small marks; at least 20.
void DECAL_close();
void DECAL_freeAll();  ///< Of both kinds.

/// Pictures for marks; they stay until the program ends. A second load finds the first one's.
VQ_Texture* DECAL_TEXTURE_load(const char* name);

class DECAL
{
public:
    static DECAL* Alloc();
    static void RenderList(DECAL_LIST& list, const MTX* matrix);  ///< Null: their places are those of the world.
    static void FreeList(DECAL_LIST& list);
    /// Null: none is near enough. Marks that are seen from the side do not count.
    static DECAL* FindNearest(DECAL_LIST& list, const VEC3& point, const VEC3& direction, float maximumSquaredDistance);

    /// Also for records that are no part of the pool, which need no list.
    void Init(DECAL_LIST* list, VQ_Texture* texture, const DECAL_PLACE& place);
    VEC3 GetPosition() const;
    void Move(const VEC3& position, float size, int32_t flip);  ///< 0 to 3: how the picture is mirrored.
    void Draw(const MTX* matrix, const VEC4& colour) const;     ///< Red, green, blue and alpha from 0 to 1.
    void Free();                                                ///< One from the pool.
};

enum DECAL_KIND : int32_t { DECAL_SPATTER, DECAL_POOL, DECAL_DUST, DECAL_SCORCH };

class DECAL_MESH
{
public:
    static void PlaceOnModel(CELL& cell, DECAL_KIND kind, const DECAL_PLACE& place);
    /// On the ground under an entity, when it is less than 2 m away.
    static void PlaceAtHit(const CELLENTITY& entity, DECAL_KIND kind, float size);
    static void RenderList(DECAL_MESH_LIST& list);
    static void FreeList(DECAL_MESH_LIST& list);
};
