/*
 * Reads the mesh of a cell and works out points and normals on its triangles. Load empties the
 * object, lets Read fill the arrays it owns and aim the base's pointers at them, and empties it
 * again after a fault. A loaded mesh therefore has finite vertices and triangles that name only
 * existing ones, which the unchecked lookups elsewhere need.
 */
#include "meshtrees/meshinterface.h"

#include <algorithm>
#include <cmath>
#include <span>

#include "base/debug/debug.h"
#include "base/files/bytereader.h"

VEC3 IndexedTriangle::GetPoint(const VEC3* meshVertices, float u, float v, uint32_t* nearest) const
{
    if (!meshVertices)
        return {};
    const auto& [a, b, c] = vertices;
    // With u = 0.25 and v = 0.5 the corners weigh 0.25, 0.25 and 0.5.
    const VEC3 point = meshVertices[a] * (1 - u - v) + meshVertices[b] * u + meshVertices[c] * v;
    if (nearest)
        *nearest = *std::ranges::min_element(
            vertices, {}, [&](uint32_t vertex) { return VEC3_distanceSq(&meshVertices[vertex], &point); });
    return point;
}

VEC3 IndexedTriangle::GetNormal(const VEC3* meshVertices) const
{
    if (!meshVertices)
        return {};
    const auto& [a, b, c] = vertices;
    // For corners (0,0,0), (1,0,0), (0,1,0) this is (-1,1,0) x (-1,0,0) = (0,0,1), the side from
    // which they run counter-clockwise.
    VEC3 normal = cross(meshVertices[c] - meshVertices[b], meshVertices[a] - meshVertices[b]);
    VEC3_normalise(&normal, &normal);
    return normal;
}

bool MeshInterface::SetPointers(const IndexedTriangle* itsTriangles, const VEC3* itsVertices)
{
    if (!itsTriangles || !itsVertices)
        return false;
    triangles = itsTriangles;
    vertices = itsVertices;
    return true;
}

// ---- The mesh of a cell ---------------------------------------------------------------------------------------------

/// Null when the file ends before, or without memory.
template<class T>
static std::unique_ptr<T[]> readArray(ByteReader& in, uint32_t count, const char* expression)
{
    // Multiplied in 64 bits, so that a huge count cannot wrap to a small size, and taken before
    // anything is allocated for it.
    const uint8_t* bytes = in.take(uint64_t{count} * sizeof(T));
    if (!bytes || count == 0)
        return nullptr;
    std::unique_ptr<T[]> values(new T[count]);
    if (DEBUG_require(values, expression))
        std::memcpy(values.get(), bytes, count * sizeof(T));
    return values;
}

const char* QVNMeshInterface::Read(ByteReader& in)
{
    vertexCount = in.read<uint32_t>();
    m_vert = readArray<VEC3>(in, vertexCount, "m_vert");
    triangleCount = in.read<uint32_t>();
    m_tri = readArray<IndexedTriangle>(in, triangleCount, "m_tri");
    m_collisionMaterial = readArray<uint16_t>(in, triangleCount, "m_collisionMaterial");
    // Asked before the pointers, so that a null array below can only mean a count of 0 or no
    // memory.
    if (!in.ok())
        return "it ends too early";
    // A count of 0 is no fault: Load then returns false without a word in the log.
    if (!SetPointers(m_tri.get(), m_vert.get()) || !m_collisionMaterial)
        return vertexCount && triangleCount ? "there is no memory for it" : nullptr;

    const auto isFinite = [](const VEC3& v) { return std::isfinite(v.x) && std::isfinite(v.y) && std::isfinite(v.z); };
    if (!std::all_of(vertices, vertices + vertexCount, isFinite))
        return "a vertex lies nowhere";
    for (const IndexedTriangle& triangle : std::span(triangles, triangleCount))
        if (std::ranges::max(triangle.vertices) >= vertexCount)
            return "a triangle has a vertex that does not exist";
    return nullptr;
}

bool QVNMeshInterface::Load(ByteReader& in, const char* name)
{
    *this = {};
    const char* fault = Read(in);
    if (fault)
        DEBUG_printf("%s: its collision mesh is not used: %s\n", name, fault);
    // Also clears a mesh without fault but with one count at 0, so that no count stays behind
    // without its array.
    if (fault || !IsValid())
        *this = {};
    return IsValid();
}
