/// The saved tree of boxes over a mesh, by which queries find the triangles near them.
#pragma once
#include <cstdint>
#include <vector>

#include "include/meshinterface.h"

class ByteReader;

enum MODEL_FLAG : uint32_t { MODEL_QUANTIZED = 1, MODEL_NO_LEAF = 2, MODEL_SINGLE_NODE = 4 };

/// Up to 16 triangles side by side.
struct LeafRange {
    uint32_t value;
    uint32_t GetFirst() const { return value >> 4; }
    uint32_t GetCount() const { return (value & 15) + 1; }
};

class HybridModel
{
public:
    /// Reads the model and nothing behind it. False when its sizes are wrong; a wrong tree is dropped, and queries then
    /// test every triangle. `name` is for the log.
    bool Load(ByteReader& in, const char* name);
    /// Once the mesh is read. Queries need it; they answer false when this did.
    bool SetMesh(const MeshInterface* mesh, const char* name);

    const MeshInterface* GetMesh() const { return m_mesh; }
    uint32_t GetNodeCount() const;
    uint32_t GetUsedBytes() const;

private:
    const MeshInterface* m_mesh = nullptr;
};
