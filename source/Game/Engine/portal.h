/// The opening between two cells, perhaps with doors. The view passes through while it is open or transparent.
#pragma once
#include <span>

#include "Game/Engine/box.h"
#include "Game/Engine/entity.h"

class CELL;
class FURNITURE;

enum PORTAL_FLAG : uint32_t {
    PORTAL_LOCKED = 1,
    PORTAL_TRANSPARENT = 2,
    PORTAL_ENCLOSED = 4,
    PORTAL_VERTEX_COLOUR = 8,  ///< The doors have a colour of their own, as with the next one.
    PORTAL_DIFFUSE_COLOUR = 0x10,
    PORTAL_BULLET_TIME = 0x20,
    PORTAL_OPEN = 0x10000,
    PORTAL_PASSED = 0x20000,  ///< By the view, in this frame.
    PORTAL_FULLY_OPEN = 0x40000,
    PORTAL_ON_STACK = 0x80000,
};

class PORTAL
{
public:
    static void OpenCommands();
    static std::span<PORTAL> GetAll();
    static PORTAL* FindByHash(HASHNAME name);
    static PORTAL* FindByName(const char* name) { return FindByHash(HASHNAME(name)); }

    bool Open(const CELL* from, bool force, float speed);  ///< False when it is locked.
    bool CloseDoors(bool force);
    void SetDoorAngle(float degrees);
    void Update(float seconds, int32_t stamp);
    void UpdateDoorVisibility();
    VEC3 GetNormalFrom(const CELL* cell) const;
    CELL* GetOther(const CELL* cell) const { return cells[cells[0] == cell]; }

    HASHNAME nameHash;
    CELL* cells[2];  ///< Null where the file names a cell that is not there.
    uint32_t flags;
    CELL_BOX box;
    char name[32];
};
