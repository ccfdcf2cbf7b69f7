#include "weapons/targets.h"

#include <algorithm>
#include <bit>

#include "collision/charactercollider.h"
#include "collision/looseobject.h"
#include "world/cell.h"

namespace {

/// Large enough for all that it may answer to.
BALL getBall(CELLENTITY& entity)
{
    constexpr float LYING = 3, ANYWHERE = 1e9f;
    if (entity.type == CELLENTITY_FURNITURE || entity.type == CELLENTITY_CAR)
        return static_cast<LOOSE_OBJECT&>(entity).GetBoundingSphere();
    if (entity.type == CELLENTITY_CORPSE)
        return {entity.GetPosition(), LYING};
    if (const CharacterCollider* const collider = entity.GetCollider())
        return {collider->shape->position, collider->shape->GetBoundingRadius() * std::max(collider->hitScale, 1.0f)};
    return {{}, ANYWHERE};
}

}  // namespace

const BULLET_TARGETS::ROOM& BULLET_TARGETS::Gather(const CELL& cell)
{
    const auto end = m_rooms.begin() + static_cast<ptrdiff_t>(m_roomCount);
    if (const auto known = std::find_if(m_rooms.begin(), end, [&](const ROOM& room) { return room.cell == &cell; });
        known != end)
        return *known;
    if (m_roomCount == m_rooms.size())
        m_rooms.emplace_back();
    ROOM& room = m_rooms[m_roomCount++];
    room.cell = &cell;
    room.fours.clear();
    int32_t place = 4;
    for (ENTITY* at = cell.contents.GetFirstBody(); at; at = at->GetNextBody()) {
        auto& entity = static_cast<CELLENTITY&>(*at);
        if (entity.type == CELLENTITY_WEAPON)
            continue;
        if (place == 4) {
            room.fours.push_back({NOWHERE, All(-1), {}});
            place = 0;
        }
        FOUR& four = room.fours.back();
        const auto& [centre, radius] = getBall(entity);
        four.centres.x[place] = centre.x;
        four.centres.y[place] = centre.y;
        four.centres.z[place] = centre.z;
        four.squaredRadii[place] = radius * radius;
        four.entities[place++] = &entity;
    }
    return room;
}

std::span<CELLENTITY* const> BULLET_TARGETS::FindNear(const CELL& cell, const VEC3& start, const VEC3& end)
{
    const VEC3 flight = end - start;
    const WIDE_VECTOR from = All(start), way = All(flight);
    const FLOAT4 perSquare = All(1 / std::max(VEC3_lengthSq(&flight), 1e-12f));
    m_near.clear();
    for (const FOUR& four : Gather(cell).fours) {
        const WIDE_VECTOR toCentre = four.centres - from;
        const FLOAT4 part = _mm_min_ps(_mm_max_ps(dot(toCentre, way) * perSquare, ZERO), All(1));
        const WIDE_VECTOR apart = toCentre - way * part;
        for (int32_t near = _mm_movemask_ps(_mm_cmple_ps(dot(apart, apart), four.squaredRadii)); near; near &= near - 1)
            m_near.push_back(four.entities[std::countr_zero(static_cast<uint32_t>(near))]);
    }
    return m_near;
}
