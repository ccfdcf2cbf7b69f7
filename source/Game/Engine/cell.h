/// A level consists of cells: rooms and yards, each a box with a model to draw, a mesh to collide with, lights, and the
/// entities that stand in it. Portals join them (portal.h); what cannot be seen through these is not drawn, and its
/// entities stand still (cell_scene.h). Where the level has sections, models come and go with them (cell_section.h).
/// Life cycle: LevelOpen on the loading thread, Update once a frame, LevelClose. Main thread otherwise.
#pragma once
#include <memory>
#include <span>
#include <vector>

#include "Game/Engine/box.h"
#include "Game/Engine/entity.h"
#include "OlkExt/hybridmodel.h"
#include "velomat/rigs/rig.h"

class PORTAL;
struct CELLPORT_CELL;
struct VQ_CONTEXT_STD_SCENE;

enum CELL_FLAG : uint32_t {
    CELL_DRAWN = 1,      ///< In this frame, as the next one.
    CELL_ACTIVE = 2,     ///< Its entities are updated and shown.
    CELL_CAMERA = 8,     ///< A camera is in it.
    CELL_NEEDED = 0x10,  ///< By the current sections.
    CELL_LOADING = 0x20,
    CELL_PRESENT = 0x80,   ///< Loaded, and its scene, if it has one, may be drawn.
    CELL_VISITED = 0x100,  ///< On the way of the coarse walk.
    CELL_SKY = 0x200,      ///< What the visible file says of its sky,
    CELL_HAS_SKY = 0x400,  ///< if anything.
    CELL_CULLS_OBJECTS = 0x800,
    CELL_USES_PORTALS = 0x2000,  ///< Seen from here, each way through portals is clipped by all of them.
};

struct CELL_VOLUME {
    VEC3 centre, extents;
    float squaredRadius;
    VEC3 minimum, maximum;
};

/// Follows the ground under an entity. Keep it from frame to frame.
struct FLOOR_PROBE {
    static constexpr float UNKNOWN = -10000;
    float range = 0.5f;  ///< How far up and down it looks.
    float height = UNKNOWN;
    CELL* cell = nullptr;
    bool isLost = false;  ///< No floor was found.
    bool usesFurniture = false;
    int32_t material = -1;
};

/// The colours of the place: white and grey where a cell says nothing.
struct CELL_COLOURS {
    VEC3 diffuse = {1, 1, 1}, vertex = {0.5f, 0.5f, 0.5f};
};

class CELL
{
public:
    // ---- All cells ----
    static void OpenCommands();
    static void LevelOpen();
    static void LevelClose();
    static void Update(float seconds);  ///< Once a frame: what is in the active cells.
    static std::span<CELL> GetAll();
    static CELL* FindByNameHash(HASHNAME name);
    static CELL* FindByPosition(const VEC3& point);          ///< Null: outside all.
    static CELL* FindNear(const VEC3& point, float radius);  ///< The same, or one that may touch the sphere.
    static constexpr float NO_FLOOR = -1000;
    /// The highest floor that is less than `tolerance` from the point, or else the nearest.
    static float GetFloorHeight(const VEC3& point, float tolerance, VEC3* normal = nullptr, CELL** cell = nullptr);
    static bool ProbeFloor(FLOOR_PROBE& probe, const CELLENTITY& entity, const VEC3* point = nullptr);
    static void ReleaseUnusedLights(bool all);
    /// One at a time: a shot's light on the cell and its neighbours. Null: no cell, no light.
    static void AddFlashLight(CELL* cell, const VEC3& position, const VEC3& colour, float seconds, float radius);

    // ---- One ----
    bool ContainsPoint(const VEC3& point) const;
    CELL* FindNeighbourContaining(const VEC3& point) const;
    bool ProbeFloorInCell(FLOOR_PROBE& probe, const VEC3& point) const;
    bool SampleColourMap(const VEC3& point, CELL_COLOURS* colours) const;  ///< False: there is nothing to sample.
    const char* GetName() const { return name; }

    /// One step of taking it out of the game: the first hides it, and it is no longer present; the second frees its
    /// model.
    void StreamOut();

    HASHNAME nameHash;
    uint32_t flags, previousFlags;  ///< CELL_FLAG, and those of the last frame.
    VQ_CONTEXT_STD_SCENE* scene;    ///< Null while it is not loaded.
    std::vector<PORTAL*> portals;   ///< Null for a name without portal.
    ENTITY_LOCATION contents, pointLights;
    CELL_BOX box;
    std::vector<CELL_VOLUME> volumes;  ///< With any, only they belong to the cell.
    HybridModel collision;
    QVNMeshInterface mesh;
    std::vector<std::unique_ptr<CPrimitive>> primitives;
    std::unique_ptr<CRig> jointedSystem;  ///< Ties furniture to the world.
    int32_t furnitureCreated, furnitureAlive, furnitureChanged;
    uint32_t memoryUsed;  ///< By all that was loaded for it.
    char name[32];
};
