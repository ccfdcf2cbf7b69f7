// Where things stand: floors, the cells around a point, and the colours there.
#include <algorithm>
#include <cmath>

#include "collision/looseobject.h"
#include "world/cells.h"
#include "world/iterate.h"
#include "world/portal.h"

namespace {

struct FLOOR {
    float height;
    uint32_t triangle;
};

bool castDown(const CELL& cell, const VEC3& from, float length, FLOOR& floor)
{
    if (!cell.collision.GetMesh())
        return false;
    HybridRayCollider& ray = g_cells->ray;
    ray.maximumDistance = length;
    if (!DEBUG_require(ray.Collide({from, {0, 0, -1}}, &cell.collision), "IsOk") || !ray.HasContact())
        return false;
    const HitFace hit = g_cells->hits.GetFace(0);
    floor = {cell.mesh.triangles[hit.face].GetPoint(cell.mesh.vertices, hit.u, hit.v).z, hit.face};
    return true;
}

/// Calls for all floors above and below a point, from the highest down.
template<class VISIT>
void visitFloors(const CELL& cell, const VEC3& point, VISIT visit)
{
    constexpr float STEP = 0.01f;
    const float bottom = cell.box.minimum.z;
    VEC3 from = {point.x, point.y, cell.box.maximum.z - STEP};
    for (FLOOR floor; castDown(cell, from, std::abs(from.z - bottom) + 2 * STEP, floor);) {
        visit(floor);
        const float next = floor.height - STEP;
        if (next <= bottom || !(next < from.z))  // so far up, the step is too small to count
            return;
        from.z = next;
    }
}

}  // namespace

float CELL::GetFloorHeight(const VEC3& point, float tolerance, VEC3* normal, CELL** cell)
{
    float best = NO_FLOOR, bestDifference = std::abs(NO_FLOOR - point.z);
    for (CELL& candidate : GetAll()) {
        visitFloors(candidate, point, [&](const FLOOR& floor) {
            const float difference = std::abs(floor.height - point.z);
            const bool isHigher = difference < tolerance && floor.height > best,
                       isNearer = bestDifference > tolerance && difference < bestDifference;
            if (best != NO_FLOOR && !isHigher && !isNearer)
                return;
            best = floor.height;
            bestDifference = difference;
            if (normal)
                *normal = candidate.mesh.triangles[floor.triangle].GetNormal(candidate.mesh.vertices);
            if (cell)
                *cell = &candidate;
        });
    }
    return best;
}

/// Returns whether a piece carries higher than the probe's height, which it becomes.
static bool probeFurniture(CELL& cell, FLOOR_PROBE& probe, const VEC3& from)
{
    bool isFound = false;
    CELLENTITY_ITERATE around(&cell, ITERATE_TYPE, CELLENTITY_FURNITURE);
    while (const CELLENTITY* entity = around.Next()) {
        const auto& piece = static_cast<const LOOSE_OBJECT&>(*entity);
        if (!piece.FindFloor(from, probe.height, &probe.height))
            continue;
        probe.cell = &cell;
        probe.material = static_cast<int32_t>(piece.material->GetIndex());
        isFound = true;
    }
    return isFound;
}

bool CELL::ProbeFloorInCell(FLOOR_PROBE& probe, const VEC3& point)
{
    const VEC3 from = {point.x, point.y, probe.height + probe.range};
    FLOOR_PROBE found = probe;
    found.height -= probe.range;
    const bool isOnFurniture = probe.usesFurniture && probeFurniture(*this, found, from);
    if (isOnFurniture)
        probe = found;
    FLOOR floor;
    if (!castDown(*this, from, from.z - found.height, floor) || floor.height <= found.height)
        return isOnFurniture;
    probe.height = floor.height;
    probe.cell = this;
    probe.material = mesh.GetMaterial(floor.triangle);
    return true;
}

/// In a doorway both sides may have a floor: the higher one carries.
static bool followFloor(FLOOR_PROBE& probe, const CELLENTITY& entity, const VEC3& place)
{
    probe.material = -1;
    const FLOOR_PROBE before = probe;
    CELL* const sides[] = {entity.cell, entity.portal ? entity.portal->GetOther(entity.cell) : nullptr};
    bool isFound = false;
    for (CELL* side : sides) {
        FLOOR_PROBE own = before;
        if (!side || !side->ProbeFloorInCell(own, place) || (isFound && own.height <= probe.height))
            continue;
        probe = own;
        isFound = true;
    }
    return isFound;
}

bool CELL::ProbeFloor(FLOOR_PROBE& probe, const CELLENTITY& entity, const VEC3* point)
{
    if (!entity.cell)
        return false;
    const VEC3 place = point ? *point : entity.GetPosition();
    if (probe.height != FLOOR_PROBE::UNKNOWN) {
        probe.isLost = !followFloor(probe, entity, place);
    } else {
        const float height = GetFloorHeight(place, probe.range);
        probe.isLost = height == NO_FLOOR;
        if (!probe.isLost)
            probe.height = height;
        if (!probe.isLost && probe.usesFurniture)
            probeFurniture(*entity.cell, probe, place);
    }
    return !probe.isLost;
}

// ---- Colours --------------------------------------------------------------------------------------------------------

namespace {

struct COLOUR_SAMPLE {
    CELL_COLOURS colours;
    bool isKnown;
};

VEC3 unpackColour(uint32_t colour)
{
    return {static_cast<float>(colour >> 11 & 31) / 32, static_cast<float>(colour >> 5 & 63) / 64,
            static_cast<float>(colour & 31) / 32};
}

/// Where only one is known, that one counts.
COLOUR_SAMPLE mix(const COLOUR_SAMPLE& a, const COLOUR_SAMPLE& b, float share)
{
    if (!a.isKnown || !b.isKnown)
        return a.isKnown ? a : b;
    COLOUR_SAMPLE mixed{{}, true};
    VEC3_lerp(&a.colours.diffuse, &b.colours.diffuse, share, &mixed.colours.diffuse);
    VEC3_lerp(&a.colours.vertex, &b.colours.vertex, share, &mixed.colours.vertex);
    return mixed;
}

/// A place on one side of the map: between this point and the next.
struct MAP_PLACE {
    MAP_PLACE(float offset, float size, int32_t count)
    {
        constexpr float HALF_A_POINT = 0.5f;
        const auto last = static_cast<float>(count - 1);
        const float place = size > 0 ? (offset - HALF_A_POINT) * static_cast<float>(count) / size : 0;
        const float inside = place > 0 ? std::min(place, last) : 0;
        first = static_cast<int32_t>(inside);
        next = std::min(first + 1, count - 1);
        share = inside - static_cast<float>(first);
    }
    bool IsLast() const { return first == next; }

    int32_t first, next;
    float share;
};

}  // namespace

bool CELL::GetColourMapPoint(int32_t column, int32_t row, CELL_COLOURS* colours) const
{
    const uint32_t point = colourMap.points[static_cast<size_t>(row) * colourMap.width + column];
    const bool isKnown = point != CELL_COLOUR_MAP::NO_COLOUR;
    *colours = isKnown ? CELL_COLOURS{unpackColour(point), unpackColour(point >> 16)} : CELL_COLOURS{};
    return isKnown;
}

bool CELL::SampleColourMap(const VEC3& point, CELL_COLOURS* colours) const
{
    *colours = {};
    if (colourMap.points.empty())
        return false;
    const VEC3 offset = point - box.minimum, size = box.maximum - box.minimum;
    const MAP_PLACE column(offset.x, size.x, colourMap.width), row(offset.y, size.y, colourMap.height);
    const auto getPoint = [&](int32_t x, int32_t y) {
        COLOUR_SAMPLE sample;
        sample.isKnown = GetColourMapPoint(x, y, &sample.colours);
        return sample;
    };
    const auto getRow = [&](int32_t y) { return mix(getPoint(column.first, y), getPoint(column.next, y), column.share); };
    const COLOUR_SAMPLE upper = getRow(row.first), lower = getRow(row.next);
    *colours = mix(upper, lower, row.share).colours;
    return column.IsLast() || row.IsLast() || lower.isKnown;
}
