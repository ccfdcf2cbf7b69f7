/// Stands in for the physics of loose things: nothing touches anything, and nothing moves.
#include "collision/constraints.h"

// Null again after Destroy, so the pointer itself tells whether there is an object to ask.
constinit CONSTRAINTS* g_pConstraints = nullptr;
static constexpr SimInfo OPTIONS;

void CONSTRAINTS::Create()
{
    g_pConstraints = new CONSTRAINTS;
    // OPTIONS is static and outlives the object, so the pointer holds until somebody sets options
    // of his own.
    g_pConstraints->m_pOptions = &OPTIONS;
}

void CONSTRAINTS::Destroy()
{
    delete g_pConstraints;
    g_pConstraints = nullptr;
}

void CONSTRAINTS::Update(float) {}

int32_t CONSTRAINTS::AddPrimitiveContacts(const CPrimitive&, const CPrimitive&)
{
    return 0;
}

int32_t CONSTRAINTS::CollidePrimitiveMesh(const CPrimitive&, const CELL&, const VEC3*)
{
    return 0;
}

void CONSTRAINTS::SolveContacts(float, CRig*) {}

bool CONSTRAINTS::PrimitiveTouchesMesh(const CPrimitive&, const CELL&)
{
    return false;
}

bool CONSTRAINTS::PrimitivesTouch(const CPrimitive&, const CPrimitive&)
{
    return false;
}

// The one question here that looks at its arguments; the others give a fixed answer.
bool CONSTRAINTS::SphereOverlapsBox(const CSphere& sphere, const CBox& box)
{
    return sphere.Overlaps(box);
}

// The primitive stays as it is, even when the flag asks for a change.
bool CONSTRAINTS::CheckPrimitiveSize(CPrimitive&, bool)
{
    return true;
}

// Not zero, so that a caller may divide by it.
float CONSTRAINTS::GetPrimitiveVolume(const CPrimitive&, const VEC3&)
{
    return 1;
}

void CONSTRAINTS::PushObjectsInRadius(const CELL*, const VEC3&, float, float) {}
