/// The triangles that collision runs against.
#pragma once
#include <cstdint>
#include <memory>
#include <span>
#include <string>

#include "base/maths/maths.h"

class ByteReader;

struct IndexedTriangle {
    uint32_t vertices[3];  ///< Counter-clockwise, seen from the front.

    /// (1 - u - v) x the first vertex + u x the second + v x the third. `nearest` receives the vertex closest to it.
    VEC3 GetPoint(const VEC3* meshVertices, float u, float v, uint32_t* nearest = nullptr) const;
    VEC3 GetNormal(const VEC3* meshVertices) const;  ///< Of length 1, towards the front; 0 if it has no area.
};

/// What a HybridModel refers to. It does not own its arrays.
struct MeshInterface {
    uint32_t triangleCount = 0, vertexCount = 0;
    const IndexedTriangle* triangles = nullptr;
    const VEC3* vertices = nullptr;

    /// False, and no change, when one is missing.
    bool SetPointers(const IndexedTriangle* itsTriangles, const VEC3* itsVertices);
    /// As QVNMeshInterface reads it, behind the model in a world collision file. For the tools.
    std::string Save(std::span<const uint16_t> collisionMaterials) const;
    bool IsValid() const { return triangleCount && vertexCount && triangles && vertices; }
    void GetTriangle(uint32_t index, const VEC3* (&corners)[3]) const
    {
        for (int i = 0; i < 3; ++i)
            corners[i] = &vertices[triangles[index].vertices[i]];
    }
};

/// The mesh of a cell, with a collision material for each triangle.
class QVNMeshInterface : public MeshInterface
{
public:
    /// Reads what follows the model in a world collision file. Empty after a false: the file names no triangles, or the
    /// log says what is wrong with them. `name` is the file's.
    bool Load(ByteReader& in, const char* name);

    uint16_t GetMaterial(uint32_t triangle) const { return m_collisionMaterial[triangle]; }

private:
    const char* Read(ByteReader& in);  ///< What is wrong, or null.

    std::unique_ptr<IndexedTriangle[]> m_tri;
    std::unique_ptr<VEC3[]> m_vert;
    std::unique_ptr<uint16_t[]> m_collisionMaterial;
};
