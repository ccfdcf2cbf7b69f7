/// The triangles that collision runs against, as the world collision files hold them.
#pragma once
#include <cstdint>
#include <vector>

#include "base/maths/maths.h"

struct IndexedTriangle {
    uint32_t vertices[3];

    /// (1 - u - v) x first vertex + u x second + v x third. `nearest` receives the index of the closest vertex.
    VEC3 GetPoint(const VEC3* meshVertices, float u, float v, uint32_t* nearest = nullptr) const;
    VEC3 GetNormal(const VEC3* meshVertices) const;
};

/// What a HybridModel works on. It owns neither array.
struct MeshInterface {
    uint32_t triangleCount = 0, vertexCount = 0;
    const IndexedTriangle* triangles = nullptr;
    const VEC3* vertices = nullptr;

    bool SetPointers(const IndexedTriangle* itsTriangles, const VEC3* itsVertices);
    bool IsValid() const { return triangleCount && vertexCount && triangles && vertices; }
};

/// A cell's mesh, which owns its arrays.
struct QVNMeshInterface : MeshInterface {
    std::vector<IndexedTriangle> ownTriangles;
    std::vector<VEC3> ownVertices;
    std::vector<uint16_t> materials;  ///< A collision material for each triangle.
};
