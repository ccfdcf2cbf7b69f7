/*
 * Links the triangles of a patch of ground to their edges and vertices, with all lists in one
 * static pool. Build first adds the triangles, which creates or completes their edges, then marks
 * flat edges, sorts edges and triangles by vertex, and last describes each vertex from its edges.
 * Each step reads what the one before has written. The lists are good until the pool is reset, and
 * the points stay the caller's.
 */
#include "velomat/collision/topology.h"

#include <algorithm>

#include "base/debug/debug.h"
#include "velomat/collision/geometry.h"

constexpr uint32_t POOL_SIZE = 32768;
alignas(16) static char s_pool[POOL_SIZE];
// Not taken back when a request fails, so later ones fail as well until the reset. A size of 20
// moves it by 24.
static uint64_t s_position;

void CollisionDetection::reset()
{
    s_position = 0;
}

void* CollisionDetection::allocate(uint32_t size)
{
    char* const block = s_pool + s_position;
    s_position += (uint64_t{size} + 7) / 8 * 8;  // the next record may hold pointers
    const bool fits = DEBUG_require(
        s_position < POOL_SIZE, "pool_position<pool_size && \"CollisionDetection: allocate(): Out of static pool\"");
    return fits ? block : nullptr;
}

template<class RECORD>
bool VERTEX_LISTS::Fill(std::span<const RECORD> records, size_t vertexCount)
{
    if (!TakeFromPool(&m_starts, vertexCount + 1) ||
        !TakeFromPool(&m_items, records.size() * std::tuple_size_v<decltype(RECORD::vertices)>))
        return false;
    // Counts the entries of each vertex, which needs m_starts to begin at zero.
    for (const RECORD& record : records)
        for (const int32_t vertex : record.vertices)
            ++m_starts[vertex];
    // Counts 1, 2, 1 become the ends 1, 3, 4. The extra last entry holds the total and closes the
    // last list.
    for (size_t i = 0, end = 0; i <= vertexCount; ++i)
        m_starts[i] = static_cast<int32_t>(end += m_starts[i]);
    // Each list now starts at its end; filling it from there takes it back, and keeps the order of the records.
    for (size_t i = records.size(); i-- > 0;)
        for (const int32_t vertex : records[i].vertices)
            m_items[--m_starts[vertex]] = static_cast<int32_t>(i);
    return true;
}

bool TOPOLOGY::Build(const TERRAIN& terrain, float flatTolerance)
{
    const size_t triangleCount = terrain.triangles.size();
    points = terrain.vertices;
    // Room for the worst case, where no two triangles share an edge. The blocks never move, so
    // pointers to edges hold.
    if (!TakeFromPool(&triangles, triangleCount) || !TakeFromPool(&edges, 3 * triangleCount) ||
        !TakeFromPool(&vertices, points.size()))
        return false;
    AddTriangles(terrain);
    // Waits for all triangles, because a later one can still change an edge's last side.
    for (TERRAIN_EDGE& edge : edges)
        edge.isFlat = IsFlat(edge, flatTolerance);

    if (!edgesAt.Fill<TERRAIN_EDGE>(edges, points.size()) ||
        !trianglesAt.Fill<TERRAIN_TRIANGLE>(triangles, points.size()))
        return false;
    // Overwrites the newestEdge that AddEdge searches by, so no edge can be added after this.
    for (size_t i = 0; i < points.size(); ++i)
        vertices[i] = Describe(static_cast<int32_t>(i));
    return true;
}

void TOPOLOGY::AddTriangles(const TERRAIN& terrain)
{
    triangles = triangles.first(0);
    edges = edges.first(0);
    for (size_t i = 0; i < terrain.triangles.size(); ++i) {
        const auto [a, b, c] = terrain.triangles[i];
        const CVector3& normal = terrain.normals[i];
        // Sloppy meshes have triangles without area.
        if (a == b || b == c || c == a || !(dot(normal, normal) > 0))
            continue;
        // Counts only the triangles kept: when the second is dropped, the third gets index 1.
        const auto index = static_cast<int32_t>(triangles.size());
        triangles = {triangles.data(), triangles.size() + 1};
        triangles.back() = {{a, b, c}, normal, 0};
        AddEdge(a, b, {index, c});
        AddEdge(b, c, {index, a});
        AddEdge(c, a, {index, b});
    }
}

void TOPOLOGY::AddEdge(int32_t a, int32_t b, const TERRAIN_EDGE::SIDE& side)
{
    const std::array<int32_t, 2> ends = {std::min(a, b), std::max(a, b)};
    // Each edge hangs on its lower vertex, so a to b and b to a find the same record.
    TERRAIN_EDGE*& newest = vertices[ends[0]].newestEdge;
    for (TERRAIN_EDGE* edge = newest; edge; edge = edge->older)
        if (edge->vertices[1] == ends[1]) {
            // A third triangle replaces the last side, but IsFlat accepts a count of exactly two.
            ++edge->triangleCount;
            edge->last = side;
            return;
        }
    edges = {edges.data(), edges.size() + 1};
    edges.back() = {ends, 1, side, side, false, newest};
    newest = &edges.back();
}

/// A ridge has each opposite vertex behind the other triangle; the rim of a board, too, though they are near there.
bool TOPOLOGY::IsFlat(const TERRAIN_EDGE& edge, float tolerance) const
{
    const CVector3 along = Unit(points[edge.vertices[1]] - points[edge.vertices[0]]);
    // Across a ridge the normals spread and the product is positive. In a valley it is negative,
    // so valleys count as flat too.
    const CVector3 way = points[edge.last.opposite] - points[edge.first.opposite], across = way - along * dot(way, along);
    return edge.triangleCount == 2 && dot(NormalOf(edge.last) - NormalOf(edge.first), across) <
                                          tolerance * std::min(VEC3_length(&across), 1.0f);
}

TERRAIN_VERTEX TOPOLOGY::Describe(int32_t vertex) const
{
    // A vertex without edges comes out as all flat but neither interior nor some flat.
    const auto at = edgesAt[vertex];
    const auto isFlat = [&](int32_t edge) { return edges[edge].isFlat; };
    const auto isBorder = [&](int32_t edge) { return edges[edge].triangleCount == 1; };
    return {.isInterior = at.size() > 2 && std::ranges::none_of(at, isBorder),
            .isAllFlat = std::ranges::all_of(at, isFlat),
            .isSomeFlat = std::ranges::any_of(at, isFlat)};
}

bool TOPOLOGY::IsCovered(const TERRAIN_TRIANGLE& triangle, const CVector3& point, float* depth) const
{
    const auto& [a, b, c] = triangle.vertices;
    // In the order a, c, b the corners turn in the sense of the normal. The ray starts at the
    // point, so the depth is positive behind the triangle.
    return RayTriangle(points[a], points[c], points[b], point, triangle.normal, depth);
}
