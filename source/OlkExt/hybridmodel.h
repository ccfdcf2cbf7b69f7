/// Finds the triangles of a mesh that are near something, by a tree of boxes over them. Such models are built by the
/// tools, saved, and only loaded by the game:
///
///     if (mesh.Load(...)) model.SetMesh(&mesh, name);   // after model.Load, from the same file
///
/// colliders.h holds the questions that can be asked.
#pragma once
#include <cstdint>
#include <memory>
#include <span>
#include <string>
#include <vector>

#include "include/meshinterface.h"
#include "velomat/wide.h"

enum MODEL_FLAG : uint32_t {
    MODEL_QUANTIZED = 1,    ///< The saved boxes are made of 16-bit numbers.
    MODEL_NO_LEAF = 2,      ///< The nodes themselves name the leaves. Others are never saved.
    MODEL_SINGLE_NODE = 4,  ///< There is no tree: every triangle is tested.
};

/// Up to 16 triangles side by side.
struct LeafRange {
    static constexpr uint32_t MAX_COUNT = 16;

    uint32_t value;
    uint32_t GetFirst() const { return value >> 4; }
    uint32_t GetCount() const { return (value & 15) + 1; }
};

/// A node of the tree as queries walk it, with the boxes of its two children: for each axis both minimums, then both
/// maximums, negated, so that one comparison answers for all.
struct alignas(64) BOX_PAIR {
    FLOAT4 bounds[3];
    uint32_t links[2];  ///< Odd: leaf number x 2 + 1, in the order of the tree. Even: node number x 2.
};

class HybridModel
{
public:
    struct BUILD_OPTIONS {
        bool isQuantized = false;
        /// Receives the order in which the mesh must hold its triangles. Without it the model keeps a list of them.
        std::vector<uint32_t>* order = nullptr;
    };
    /// For the tools. The result can be saved, and asked after SetMesh.
    bool Build(const MeshInterface& mesh, const BUILD_OPTIONS& options);
    std::string Save() const;

    /// Reads a saved model, and nothing behind it. A damaged one is refused: `name` is for the log. 
    bool Load(ByteReader& in, const char* name);
    /// The mesh must stay where it is. Call it again when vertices have moved. A tree that does not fit the mesh is
    /// dropped, and each query then tests every triangle.
    bool SetMesh(const MeshInterface* mesh, const char* name);

    const MeshInterface* GetMesh() const { return m_mesh; }
    uint32_t GetNodeCount() const;
    uint32_t GetUsedBytes() const;
};
