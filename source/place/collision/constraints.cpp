#include "collision/constraints.h"

#include <algorithm>
#include <utility>

#include "base/debug/debug.h"
#include "collision/looseobject.h"
#include "developer/dbg.h"
#include "velomat/collision/pairs.h"
#include "velomat/rigs/rig.h"
#include "world/cell.h"

constinit CONSTRAINTS* g_pConstraints = nullptr;

void CONSTRAINTS::Create()
{
    if (DEBUG_require(!g_pConstraints, "g_pConstraints==NULL", "Constraints object still allocated"))
        g_pConstraints = new CONSTRAINTS;
}

void CONSTRAINTS::Destroy()
{
    delete g_pConstraints;
    g_pConstraints = nullptr;
}

void CONSTRAINTS::SetSimOptions()
{
    m_pOptions = &CONSTRAINTS_OPTIONS;
}

CONSTRAINTS::CONSTRAINTS()
{
    SetSimOptions();
    DEBUG_printf("CONSTRAINTS: Sizeof(CONSTRAINTS_WORKSPACE) = %d\n", 3456);
    m_ray.closestHit = true;
    for (const Collider* collider :
         std::initializer_list<const Collider*>{&m_ray, &m_axisBox, &m_sphere, &m_capsule, &m_box})
        if (const char* fault = collider->ValidateSettings())
            DEBUG_printf("%s", fault);
}

// ---- Contacts -------------------------------------------------------------------------------------------------------

int32_t CONSTRAINTS::GetRoom() const
{
    constexpr int32_t MOST_IN_A_CALL = 80;
    return std::min(MAX_CONTACT_POINTS - m_cp_n, MOST_IN_A_CALL);
}

int32_t CONSTRAINTS::CountNew(int32_t added)
{
    m_cp_n += added;
    if (m_cp_n == MAX_CONTACT_POINTS && !std::exchange(m_isFullTold, true))
        DEBUG_printf(" *** Warning: Out of Contacts! **\n");
    return added;
}

int32_t CONSTRAINTS::AddPrimitiveContacts(const CPrimitive& a, const CPrimitive& b)
{
    int32_t count = GetRoom();
    if (&a == &b || count <= 0)
        return 0;
    a.Collide(b, m_contacts + m_cp_n, &count);
    return CountNew(count);
}

void CONSTRAINTS::SolveContacts(float seconds, CRig* joints)
{
    if (m_cp_n == 0 && !joints)
        return;
    SimInfo options = *m_pOptions;
    if (seconds > 0)
        options.timestep = seconds;
    const std::span<CContact> contacts = GetContacts();
    if (joints)
        ConstraintHandler::Solve(contacts, joints->joints, joints->hinges, joints->universals, options);
    else
        ConstraintHandler::Solve(contacts, {}, {}, {}, options);
}

// ---- Questions ------------------------------------------------------------------------------------------------------

bool CONSTRAINTS::PrimitivesTouch(const CPrimitive& a, const CPrimitive& b)
{
    if (&a == &b)
        return false;
    return a.kind == PrimitiveKind::Box ? BoxOverlapsPrimitive(static_cast<const CBox&>(a), b) : a.Overlaps(b);
}

bool CONSTRAINTS::SphereOverlapsBox(const CSphere& sphere, const CBox& box)
{
    return sphere.Overlaps(box);
}

bool CONSTRAINTS::BoxOverlapsPrimitive(const CBox& box, const CPrimitive& other)
{
    return other.kind == PrimitiveKind::Box ? BoxBoxOverlap(box, static_cast<const CBox&>(other)) : other.Overlaps(box);
}

bool CONSTRAINTS::CapsuleOverlapsPrimitive(const CCapsule& capsule, const CPrimitive& other)
{
    return capsule.Overlaps(other);
}

bool CONSTRAINTS::CheckPrimitiveSize(CPrimitive& primitive, bool raise) const
{
    const float least = 2 * m_pOptions->contact_buffer_width;
    bool isThick = true;
    const auto check = [&](float& size) {
        if (size > least)
            return;
        isThick = false;
        if (raise)
            size = least;
    };
    if (primitive.kind == PrimitiveKind::Box) {
        auto& box = static_cast<CBox&>(primitive);
        for (float* size : {&box.halfExtents.x, &box.halfExtents.y, &box.halfExtents.z})
            check(*size);
        box.halfDiagonal = VEC3_length(&box.halfExtents);
    } else if (primitive.kind == PrimitiveKind::Sphere) {
        check(static_cast<CSphere&>(primitive).radius);
    } else if (primitive.kind == PrimitiveKind::Capsule) {
        auto& capsule = static_cast<CCapsule&>(primitive);
        check(capsule.radius);
        check(capsule.length);
        capsule.boundingRadius = capsule.length / 2 + capsule.radius;
    } else {
        DEBUG_abortPrintf("ERROR:Unsupported primitive type");
    }
    return isThick;
}

float CONSTRAINTS::GetPrimitiveVolume(const CPrimitive& primitive, const VEC3& scale)
{
    constexpr float BALL = 4.18878f;
    if (primitive.kind == PrimitiveKind::Box) {
        const VEC3& half = static_cast<const CBox&>(primitive).halfExtents;
        return 2 * half.x * half.y * half.z * scale.x * scale.y * scale.z;
    }
    if (primitive.kind == PrimitiveKind::Sphere)
        return BALL * std::pow(static_cast<const CSphere&>(primitive).radius * scale.x, 3.0f);
    if (primitive.kind != PrimitiveKind::Capsule)
        return 0;
    const auto& capsule = static_cast<const CCapsule&>(primitive);
    const float radius = capsule.radius * scale.x, length = capsule.length * scale.x;
    return MATH_PI * radius * radius * length + BALL * radius * radius * radius;
}

void CONSTRAINTS::PushObjectsInRadius(const CELL* cell, const VEC3& centre, float radius, float strength)
{
    if (!cell || !cell->IsUpdated())
        return;
    for (ENTITY* entity = cell->contents.GetFirstBody(); entity; entity = entity->GetNextBody()) {
        if (entity->IsDying() || static_cast<CELLENTITY*>(entity)->type != CELLENTITY_FURNITURE)
            continue;
        auto* const object = static_cast<LOOSE_OBJECT*>(entity);
        VEC3 way = object->GetPosition() - centre;
        if (object->flags & LOOSE_PHYSICAL && !object->hangs && VEC3_normalise(&way, &way) < radius)
            object->AddForce(way * strength);
    }
}
