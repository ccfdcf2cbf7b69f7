/// One body that falls limply: what its parts meet, and how its figure follows them. Who gets one: npcs/rigs.h.
#pragma once
#include "collision/looseobject.h"
#include "npcs/rigs.h"
#include "velomat/rigs/rig.h"

class CELL;
class CPrimitive;
class PORTAL;

class CRIB
{
public:
    static constexpr int32_t PARTS = 11, NO_PART = -1;

    bool IsFree() const { return !m_owner; }
    CELLENTITY* GetOwner() const { return m_owner; }
    CRIB_HANDLE& GetHandle() const { return *m_handle; }

    void Begin(CRIB_HANDLE& handle, CELLENTITY& owner, const Cribs::FALL& fall);
    void Step(float seconds);
    bool Lands();  ///< True once a fall.
    void End() { m_owner = nullptr; }

    int32_t FindPartNearLine(const VEC3& point, const VEC3& direction) const;
    void Push(const VEC3& push, const VEC3& flight, int32_t part, float strength, float velocity);
    void PushFromPoint(const VEC3& centre, float radius, float strength);
    BALL GetBoundingSphere() const;

    CRig rig;

private:
    struct COLLIDER {
        const CPrimitive* shape;
        LOOSE_OBJECT* object = nullptr;  ///< Null: a part of the cell.
        const PORTAL* portal = nullptr;  ///< Of a door.
    };
    static constexpr size_t MAX_COLLIDERS = 256;

    void CollideAndSolve(float seconds);
    void Settle();
    void StartFromPose(const Cribs::FALL& fall);
    void Integrate(float seconds);
    void GatherColliders();
    void AddObjects(CELL& cell, const BALL& ball);
    void AddObject(LOOSE_OBJECT& object, const BALL& ball, const PORTAL* portal);
    void AddCollider(const COLLIDER& collider, const BALL& ball);
    void Collide(CRigidBody& body, const CPrimitive& shape);
    void CollideWith(CRigidBody& body, const CPrimitive& shape, const COLLIDER& collider);
    void WriteBack();

    CELLENTITY* m_owner = nullptr;
    CRIB_HANDLE* m_handle = nullptr;
    float m_floorHeight = 0;
    bool m_hasLanded = false;
    bool m_isAtRest = false;      ///< Until somebody pushes him.
    bool m_ignoresDoors = false;  ///< Once one has moved against him.
    MTX m_pose[RIG_BONES];        ///< In the world. The rig writes only the bones that its parts name.
    size_t m_cellCount = 0, m_colliderCount = 0;
    CELL* m_cells[2];  ///< His own one, and the other one of the opening in which he lies.
    COLLIDER m_colliders[MAX_COLLIDERS];
};
