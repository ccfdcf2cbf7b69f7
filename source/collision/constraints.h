/// The level's physics: loose objects fall, slide, lean on each other and come to rest. Each frame it solves their
/// contacts and joints, cell by cell, which changes their speeds; their own updates then move them.
///
/// Others solve contacts of their own between its steps, as ragdolls do:
///
///     g_pConstraints->m_pOptions = &options;
///     g_pConstraints->m_cp_n = 0;
///     g_pConstraints->CollidePrimitiveMesh(limb, *cell);
///     g_pConstraints->SolveContacts(seconds, &rig);
///
/// Life cycle: Create as a level opens, Update once a frame, Destroy. Main thread otherwise.
#pragma once
#include <memory>
#include <span>

#include "velomat/collision/primitives.h"
#include "velomat/handler.h"

class CELL;
class CRig;

class CONSTRAINTS
{
public:
    static void Create();
    static void Destroy();
    void Update(float seconds);

    // ---- Contacts: all return how many they added ----
    int32_t AddPrimitiveContacts(const CPrimitive& a, const CPrimitive& b);
    /// With a direction, only triangles that face it count.
    int32_t CollidePrimitiveMesh(const CPrimitive& primitive, const CELL& cell, const VEC3* direction = nullptr);
    std::span<CContact> GetContacts() { return {m_contacts, static_cast<size_t>(m_cp_n)}; }
    void SolveContacts(float seconds, CRig* joints);  ///< Null: no joints.

    // ---- Questions ----
    bool PrimitiveTouchesMesh(const CPrimitive& primitive, const CELL& cell);
    static bool PrimitivesTouch(const CPrimitive& a, const CPrimitive& b);
    static bool SphereOverlapsBox(const CSphere& sphere, const CBox& box);
    /// Whether it is thick enough for the solver; `raise` makes it so.
    static bool CheckPrimitiveSize(CPrimitive& primitive, bool raise);
    /// Of boxes a quarter: the masses of things are tuned to it.
    static float GetPrimitiveVolume(const CPrimitive& primitive, const VEC3& scale);

    static void PushObjectsInRadius(const CELL* cell, const VEC3& centre, float radius, float strength);

    const SimInfo* m_pOptions = nullptr;  ///< For the next solve; never null.
    int32_t m_cp_n = 0;                   ///< Contacts in use.

private:
    CContact m_contacts[ConstraintHandler::MAX_CONTACTS] = {};
};

extern CONSTRAINTS* g_pConstraints;  ///< Null while no level is open.
