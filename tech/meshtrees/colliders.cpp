// What all colliders share, and the lists that they fill.
#include "meshtrees/colliders.h"

#include <array>
#include <bit>
#include <cstring>

// Clears only the two result bits, so that the settings in the same word last from query to query.
bool Collider::Start(const HybridModel* model)
{
    m_model = model;
    m_mesh = model ? model->GetMesh() : nullptr;
    if (!m_mesh)
        return false;
    flags &= ~(COLLIDER_CONTACT | COLLIDER_TEMPORAL_HIT);
    return true;
}

float Collider::GetRounding(const VEC3& point) const
{
    // Grows with the size of the numbers: a reach of 100 and a point (10, 20, -30) give 1e-6 x 160
    // = 0.00016.
    return 1e-6f * (m_model->GetReach() + std::fabs(point.x) + std::fabs(point.y) + std::fabs(point.z));
}

const char* VolumeCollider::CheckCoherence() const
{
    const bool isFine = !(flags & COLLIDER_TEMPORAL_COHERENCE) || (flags & COLLIDER_FIRST_CONTACT);
    return isFine ? nullptr : NEEDS_FIRST_CONTACT;
}

void HitFaceList::AddFace(const HitFace& face)
{
    // Room for all four numbers comes first, so that a face is listed whole or not at all; half a
    // face would shift those behind it.
    if (GetCount() + 4 > GetCapacity() && !Resize(4))
        return;
    for (const uint32_t number : std::bit_cast<std::array<uint32_t, 4>>(face))
        Add(number);
}

void HitFaceList::SetFace(uint32_t index, const HitFace& face)
{
    std::memcpy(&GetEntries()[index * 4], &face, sizeof face);
}

HitFace HitFaceList::GetFace(uint32_t index) const
{
    HitFace face;
    std::memcpy(&face, &GetEntries()[index * 4], sizeof face);
    return face;
}
