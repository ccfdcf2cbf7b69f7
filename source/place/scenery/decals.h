/// Marks on the surfaces of a level. A small one is a picture on a square (DECAL): a bullet's hole. A large one is cut
/// from the triangles around it (DECAL_MESH), and so follows corners: a scorch mark. Both come from pools, where the
/// oldest one makes room for a new one, and hang in the lists of their owners: cells, furniture.
///
///     if (DECAL* mark = DECAL::Alloc())
///         mark->Init(&cell->decals, material.hitDecal, {.position = hit, .normal = normal});
///     DECAL_MESH::PlaceOnModel(*cell, DECAL_SCORCH, {.position = hit, .normal = normal, .size = 5});
///     DECAL::RenderList(cell->decals, nullptr);   // each frame
///
/// Main thread.
#pragma once
#include <cstdint>

#include "base/containers/linkedlist.h"
#include "base/maths/maths.h"

class CELL;
class CELLENTITY;
class DECAL;
struct MESH_MARK;
struct VQ_Texture;

/// The marks of one owner, which go with it.
struct DECAL_LIST : LINKEDLIST<DECAL> {
    ~DECAL_LIST();
};
struct DECAL_MESH_LIST : LINKEDLIST<MESH_MARK> {
    ~DECAL_MESH_LIST();
};

struct DECAL_PLACE {
    VEC3 position, normal;
    float size = 1;
};

void DECAL_freeAll();  ///< Marks of both kinds.

/// Pictures for marks. A second load finds the first one's.
namespace DECAL_TEXTURE {
VQ_Texture* Load(const char* name);
void MainClose();
}  // namespace DECAL_TEXTURE

class DECAL
{
public:
    static void MainOpen(int32_t count);  ///< Of small marks; at least 20. The large ones come with them.
    static void MainClose();
    static DECAL* Alloc();                                        ///< Null only while the module is closed.
    static void RenderList(DECAL_LIST& list, const MTX* matrix);  ///< Null: their places are those of the world.
    static void FreeList(DECAL_LIST& list);
    /// Null: none is near enough. Marks that are seen from the side do not count.
    static DECAL* FindNearest(DECAL_LIST& list, const VEC3& point, const VEC3& direction, float maximumSquaredDistance);

    /// Also for records that are no part of the pool, which need no list.
    void Init(DECAL_LIST* list, VQ_Texture* texture, const DECAL_PLACE& place);
    void InitUnit(DECAL_LIST* list, VQ_Texture* texture, const VEC3& position, const VEC3& normal)
    {
        Init(list, texture, {.position = position, .normal = normal});
    }
    VEC3 GetPosition() const { return m_place.position; }
    void Move(const VEC3& position, float size, int32_t flip);  ///< 0 to 3: how the picture is mirrored.
    /// With the current render state. Red, green, blue and alpha from 0 to 1.
    void Draw(const MTX* matrix, const VEC4& colour) const;
    void Free();  ///< One from the pool.

    LINKEDLIST<DECAL>::LINK ownerLink, poolLink;  ///< For the pool.

private:
    void AddTriangles(const MTX* matrix, uint32_t colour) const;

    VQ_Texture* m_texture = nullptr;
    DECAL_PLACE m_place = {};
    VEC3 m_corners[4] = {};
};

enum DECAL_KIND : int32_t { DECAL_SPATTER, DECAL_POOL, DECAL_DUST, DECAL_SCORCH };

/// Where there is no model to cut it from, no mark is placed. It is cut over several frames, while its owner is drawn.
class DECAL_MESH
{
public:
    static void MainOpen();
    static void MainClose();
    static void PlaceOnModel(CELL& cell, DECAL_KIND kind, const DECAL_PLACE& place);
    /// On the ground under an entity, when it is less than 2 m away.
    static void PlaceAtHit(const CELLENTITY& entity, DECAL_KIND kind, float size);
    static void RenderList(DECAL_MESH_LIST& list, float seconds);
    static void FreeList(DECAL_MESH_LIST& list);
};
