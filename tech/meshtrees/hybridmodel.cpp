/*
 * Binds a saved model to a mesh by making the tree that queries walk. SetMesh allocates nodes and
 * leaves, and the reader follows the saved links depth first from offset 0, while boxes grow from
 * the triangles of the leaves back up to the root. A tree that breaks a rule on the way is dropped
 * as a whole, and the mesh alone still answers queries.
 */
#include "meshtrees/hybridmodel.h"

#include "base/debug/debug.h"
#include "meshtrees/savedmodel.h"
#include "meshtrees/treebox.h"
#include "velomat/collision/geometry.h"

/// Makes the tree that queries walk from a saved one. Of that it takes only the links: boxes are made anew from the
/// triangles, because saved ones may be rounded, or damaged, and would then hide triangles.
class HybridModel::TREE_READER
{
public:
    TREE_READER(const HybridModel& model, const MeshInterface& mesh, BOX_PAIR* tree, LeafRange* leaves)
        : m_model(model), m_mesh(mesh), m_tree(tree), m_leaves(leaves), m_isSeen(mesh.triangleCount)
    {
    }

    /// Whether the tree holds every triangle of the mesh, each once.
    bool Read(TREE_BOX& box) { return ReadNode(0, 0, box) && m_triangleCount == m_mesh.triangleCount; }

private:
    bool ReadNode(uint32_t offset, uint32_t depth, TREE_BOX& box);
    bool ReadLeaf(uint32_t leaf, TREE_BOX& box);

    const HybridModel& m_model;
    const MeshInterface& m_mesh;
    BOX_PAIR* m_tree;
    LeafRange* m_leaves;
    uint32_t m_nodeCount = 0, m_leafCount = 0, m_triangleCount = 0;  ///< Found so far.
    std::vector<bool> m_isSeen;                                      ///< By triangle.
};

bool HybridModel::TREE_READER::ReadNode(uint32_t offset, uint32_t depth, TREE_BOX& box)
{
    const uint32_t size = m_model.GetNodeSize();
    // Links that run in a circle or share a node end here, once as many nodes are made as were
    // saved. The depth limit also bounds the stack of findNearer, which puts aside at most one
    // child a level.
    if (offset % size || offset / size >= m_model.m_nodeCount || m_nodeCount == m_model.m_nodeCount ||
        depth == MAX_DEPTH)
        return false;
    BOX_PAIR& pair = m_tree[m_nodeCount++];
    // The links are the last two words of a node, whatever its size: with 32 bytes, those of the
    // node at offset 64 would be words 22 and 23.
    const uint32_t* links = m_model.GetSavedNodes() + (offset + size) / sizeof(uint32_t) - 2;
    for (const int side : {0, 1}) {
        const uint32_t link = links[side];
        const bool isLeaf = link & 1;
        // Must come before the child is read, while the counts still say which place it will get:
        // after two leaves the next is 2 x 2 + 1 = 5. Leaf numbers so rise in the tree's order,
        // which findNearer relies on.
        pair.children[side] = isLeaf ? m_leafCount * 2 + 1 : m_nodeCount * 2;
        TREE_BOX child;
        if (!(isLeaf ? ReadLeaf(link / 2, child) : ReadNode(link, depth + 1, child)))
            return false;
        box.Add(child);
        for (const int axis : {0, 1, 2}) {
            pair.bounds[axis][side] = ByAxis(child.minimum)[axis];
            pair.bounds[axis][side + 2] = -ByAxis(child.maximum)[axis];
        }
    }
    return true;
}

bool HybridModel::TREE_READER::ReadLeaf(uint32_t leaf, TREE_BOX& box)
{
    if (leaf >= m_model.m_leafCount)
        return false;
    const LeafRange range = m_model.GetSavedLeaf(leaf);
    const uint32_t* list = m_model.GetTriangleList();
    // A value of 53 means first 3 and count 6, so triangles 3 to 8, and needs a list of at least
    // 9. The sum cannot overflow, as the first has only 28 bits.
    if (range.GetFirst() + range.GetCount() > (list ? m_model.m_listCount : m_mesh.triangleCount))
        return false;
    for (uint32_t i = range.GetFirst(); i < range.GetFirst() + range.GetCount(); ++i) {
        const uint32_t triangle = list ? list[i] : i;
        // Refusing a second visit lets Read prove by the mere count that no triangle is left out.
        if (triangle >= m_mesh.triangleCount || m_isSeen[triangle])
            return false;
        m_isSeen[triangle] = true;
        ++m_triangleCount;
        for (const uint32_t vertex : m_mesh.triangles[triangle].vertices)
            box.Add(m_mesh.vertices[vertex]);
    }
    m_leaves[m_leafCount++] = range;  // there is room: a tree of n nodes has n + 1 leaves
    return true;
}

bool HybridModel::SetMesh(const MeshInterface* mesh, const char* name)
{
    m_mesh = m_saved && mesh && mesh->IsValid() ? mesh : nullptr;
    m_tree.reset();
    if (!m_mesh || m_nodeCount == 0)
        return m_mesh;
    m_tree.reset(new BOX_PAIR[m_nodeCount]);
    m_leaves.reset(new LeafRange[m_leafCount]);
    TREE_BOX all;
    if (m_tree && m_leaves && TREE_READER(*this, *mesh, m_tree.get(), m_leaves.get()).Read(all)) {
        const auto& [low, high] = all;
        // The largest distance from 0 on an axis: a box from -7 to 5 gives 7.
        m_reach = std::max({-low.x, -low.y, -low.z, high.x, high.y, high.z});
        return true;
    }
    // Still true afterwards: with a null tree FindHits goes through the mesh and looks at no leaf.
    m_tree.reset();
    DEBUG_printf("%s: its collision tree is not used, because it does not fit its triangles.\n", name);
    return true;
}
