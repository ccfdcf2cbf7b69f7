/// How the triangles of a TERRAIN hang together, for one search.
#pragma once
#include <new>

#include "velomat/collision/terrain.h"

/// Takes records from the pool; false when it is used up.
template<class RECORD>
bool TakeFromPool(std::span<RECORD>* records, size_t count)
{
    void* memory = CollisionDetection::allocate(static_cast<uint32_t>(count * sizeof(RECORD)));
    if (memory)
        *records = {new (memory) RECORD[count]{}, count};
    return memory != nullptr;
}

struct TERRAIN_TRIANGLE {
    std::array<int32_t, 3> vertices;
    CVector3 normal;
    uint32_t cornersBehind;  ///< For a box.
};

struct TERRAIN_EDGE {
    struct SIDE {
        int32_t triangle;
        int32_t opposite;  ///< The triangle's vertex that is not on the edge.
    };
    std::array<int32_t, 2> vertices;  ///< The lower number first.
    int32_t triangleCount;
    SIDE first, last;
    bool isFlat;  ///< Or bent inwards; only with exactly two triangles.
    TERRAIN_EDGE* older;

    bool IsConvex() const { return triangleCount == 2 && !isFlat; }
    int32_t OtherEnd(int32_t vertex) const { return vertices[vertex == vertices[0]]; }
};

struct TERRAIN_VERTEX {
    bool isInterior;  ///< Triangles lie all around it.
    bool isAllFlat;
    bool isSomeFlat;
    TERRAIN_EDGE* newestEdge;  ///< Of those that start here; each leads to the older ones.
};

/// The records, by index, that each vertex belongs to.
class VERTEX_LISTS
{
public:
    template<class RECORD>
    bool Fill(std::span<const RECORD> records, size_t vertexCount);
    std::span<const int32_t> operator[](size_t vertex) const
    {
        return m_items.subspan(m_starts[vertex], m_starts[vertex + 1] - m_starts[vertex]);
    }

private:
    std::span<int32_t> m_starts, m_items;
};

struct TOPOLOGY {
    /// False when the pool is used up.
    bool Build(const TERRAIN& terrain, float flatTolerance);

    const CVector3& NormalOf(const TERRAIN_EDGE::SIDE& side) const { return triangles[side.triangle].normal; }
    /// How far a point lies behind a triangle that covers it; less than 0 before it.
    bool IsCovered(const TERRAIN_TRIANGLE& triangle, const CVector3& point, float* depth) const;

    std::span<const CVector3> points;
    std::span<TERRAIN_TRIANGLE> triangles;
    std::span<TERRAIN_EDGE> edges;
    std::span<TERRAIN_VERTEX> vertices;
    VERTEX_LISTS edgesAt, trianglesAt;

private:
    void AddTriangles(const TERRAIN& terrain);
    void AddEdge(int32_t a, int32_t b, const TERRAIN_EDGE::SIDE& side);
    bool IsFlat(const TERRAIN_EDGE& edge, float tolerance) const;
    TERRAIN_VERTEX Describe(int32_t vertex) const;
};

/// Writes the contacts between a shape and the world, as far as there is room.
class TERRAIN_CONTACTS
{
public:
    TERRAIN_CONTACTS(const CPrimitive& shape, CContact* contacts, int32_t* count)
        : m_shape(shape), m_contacts(contacts), m_count(*count), m_capacity(*count)
    {
        m_count = 0;
    }
    void Add(const CONTACT_POINT& point)
    {
        m_isCut |= IsFull();
        if (!IsFull())
            m_contacts[m_count++] = {point, m_shape.body, nullptr, m_shape.coefficientB, m_shape.coefficientA};
    }
    bool IsFull() const { return m_count >= m_capacity; }
    bool IsCut() const { return m_isCut; }
    std::span<CContact> All() { return {m_contacts, static_cast<size_t>(m_count)}; }

private:
    const CPrimitive& m_shape;
    CContact* m_contacts;
    int32_t& m_count;
    int32_t m_capacity;
    bool m_isCut = false;
};
