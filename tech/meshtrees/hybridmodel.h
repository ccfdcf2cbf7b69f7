/// Finds the triangles of a mesh that are near something, by a tree of boxes over them. The tools build and save such
/// models; the game loads them, from the head of a world collision file (.wcd):
///
///     if (model.Load(in, name) && mesh.Load(in, name))
///         model.SetMesh(&mesh, name);
///
/// colliders.h holds the questions that a model answers.
#pragma once
#include <cstdint>
#include <memory>
#include <string>
#include <vector>

#include "meshtrees/meshinterface.h"

enum HYBRIDMODEL_FLAG : uint32_t {
    MODEL_QUANTIZED = 1,    ///< Saved boxes consist of 16-bit numbers.
    MODEL_NO_LEAF = 2,      ///< The nodes themselves name the leaves, which have none of their own.
    MODEL_SINGLE_NODE = 4,  ///< There is no tree: each query tests every triangle.
};

/// Up to 16 triangles side by side: in the model's list of triangles, or in the mesh when there is no list.
struct LeafRange {
    uint32_t value;
    uint32_t GetFirst() const { return value >> 4; }
    uint32_t GetCount() const { return (value & 15) + 1; }
};

/// A node of the tree as queries walk it, with the boxes of both children: for each axis the two minimums and the two
/// maximums, these negated, so that one comparison answers for all four.
struct alignas(64) BOX_PAIR {
    float bounds[3][4];
    uint32_t children[2];  ///< Leaves are odd: place in the tree x 2 + 1. Nodes are even: number x 2.
};

struct MODEL_BUILD_OPTIONS {
    bool isQuantized = false;
    /// Receives the order in which the mesh must hold its triangles from now on. Without it, the model keeps a list.
    std::vector<uint32_t>* order = nullptr;
};

class HybridModel
{
public:
    bool Build(const MeshInterface& mesh, const MODEL_BUILD_OPTIONS& options = {});
    std::string Save() const;

    /// Reads exactly the saved form. The log says why a model is refused; `name` is the file's.
    bool Load(ByteReader& in, const char* name);
    /// The mesh stays its owner's, and where it is; call this again when its vertices have moved. A tree that does not
    /// fit it is dropped, which the log tells: queries are slow then, but right.
    bool SetMesh(const MeshInterface* mesh, const char* name);

    const MeshInterface* GetMesh() const { return m_mesh; }
    uint32_t GetNodeCount() const { return m_nodeCount; }
    uint32_t GetUsedBytes() const;  ///< Of the lists and the tree as they are saved.

    // ---- For the colliders ----
    static constexpr uint32_t MAX_DEPTH = 128;
    const BOX_PAIR* GetTree() const { return m_tree.get(); }             ///< Null: test every triangle.
    LeafRange GetLeaf(uint32_t place) const { return m_leaves[place]; }  ///< By its place in the tree.
    const uint32_t* GetTriangleList() const { return m_listCount ? m_saved.get() + 2 : nullptr; }
    float GetReach() const { return m_reach; }  ///< The largest coordinate in the tree.

private:
    class TREE_READER;

    const char* Read(ByteReader& in, const char* name);  ///< What is wrong, or null.
    const char* ReadTree(ByteReader& in, const char* name);
    LeafRange GetSavedLeaf(uint32_t leaf) const { return {m_saved[3 + m_listCount + leaf]}; }
    const uint32_t* GetSavedNodes() const { return m_saved.get() + m_wordCount - m_nodeCount * GetNodeSize() / 4; }
    uint32_t GetNodeSize() const;

    std::unique_ptr<uint32_t[]> m_saved;  ///< The saved form, word for word: see savedmodel.h.
    uint32_t m_wordCount = 0, m_listCount = 0, m_leafCount = 0, m_flags = 0, m_nodeCount = 0;

    const MeshInterface* m_mesh = nullptr;
    std::unique_ptr<BOX_PAIR[]> m_tree;
    std::unique_ptr<LeafRange[]> m_leaves;  ///< In the order in which the tree names them.
    float m_reach = 0;
};
