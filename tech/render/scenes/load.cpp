/*
 * Reads an octree from a file into a flat array of nodes and hands it to a scene manager.
 * OCTREE_READER reads the nodes depth first, parents before children, and collects the hashes of
 * their objects, which findObjects then turns into pointers to the model's objects. Faults travel
 * as text up to VQ_SM_OCTREE_load, which prints them and leaves the manager without a tree.
 */
#include <algorithm>
#include <vector>

#include "base/debug/debug.h"
#include "base/files/bytereader.h"
#include "base/files/files.h"
#include "base/strings/strings.h"
#include "render/memory/memory.h"
#include "render/scenes/scenes_local.h"
#include "render/scenes/smd.h"

namespace {

/// An octree halves its boxes: a deeper one is damaged.
constexpr uint32_t MAX_DEPTH = 64;

class OCTREE_READER
{
public:
    OCTREE_READER(const char* fileName, ByteReader in) : m_fileName(fileName), m_in(in) {}
    const char* Read(VQ_OCTREE* tree);  ///< What is wrong with the file, or null.

private:
    bool ReadNode(VQ_OCTREE* tree, uint32_t depth);

    const char* m_fileName;
    ByteReader m_in;
    // Its size is also the index of the next node to be read.
    std::vector<uint32_t> m_objectNames;  ///< Of the nodes read so far, as hashes.
};

/// Gives the nodes their objects.
void findObjects(VQ_OCTREE* tree, const std::vector<uint32_t>& names)
{
    const auto listed = tree->model->getObjects();
    // A copy is sorted, so the model's own order stays, and lower_bound can search it.
    std::vector<VQ_OBJECT*> objects(listed.begin(), listed.end());
    std::ranges::stable_sort(objects, {}, &VQ_OBJECT::nameHash);  // of twins, the first counts
    for (uint32_t i = 0; i < tree->nodeCount; ++i) {
        if (names[i] == SMD_NO_OBJECT)
            continue;
        const auto found = std::ranges::lower_bound(objects, names[i], {}, &VQ_OBJECT::nameHash);
        if (DEBUG_expect(found != objects.end() && (*found)->nameHash == names[i], "data->nodes[i].object",
                         "Could not find object!!"))
            tree->nodes[i].object = *found;
    }
}

const char* OCTREE_READER::Read(VQ_OCTREE* tree)
{
    const auto header = m_in.read<SMD_HEADER>();
    const bool isOctree = STRING_compareNoCase(header.id, SMD_ID, sizeof header.id) == 0;
    if (!isOctree)
        DEBUG_printf("%s: ", m_fileName);
    if (!DEBUG_expect(isOctree, "SCMD", "Not a SMD file!!"))
        return "it is no octree";
    if (header.tag != SMD_OCTREE_TAG)
        DEBUG_printf("octree tag incorrect!!\n");
    // Dividing keeps a huge count from overflowing, and a count that the rest of the file cannot
    // hold is refused before memory is taken for it.
    if (header.nodeCount == 0 || header.nodeCount > m_in.left() / SMD_NODE_SIZE)
        return "it does not hold its nodes";

    tree->nodeCount = header.nodeCount;
    tree->nodes.reset(VQ_MEM_new<VQ_OCTREE_NODE>(header.nodeCount));
    tree->markedFor.reset(VQ_MEM_new<uint16_t>(header.nodeCount));
    if (!tree->nodes || !tree->markedFor)
        return "there is no memory for it";
    // Fewer nodes than the header announces are a fault, too; ReadNode stops at one too many.
    if (!ReadNode(tree, 0) || m_objectNames.size() != header.nodeCount)
        return "its nodes do not fit together";
    findObjects(tree, m_objectNames);
    return nullptr;
}

bool OCTREE_READER::ReadNode(VQ_OCTREE* tree, uint32_t depth)
{
    if (m_objectNames.size() == tree->nodeCount || depth > MAX_DEPTH)
        return false;
    const auto record = m_in.read<SMD_NODE>();
    VQ_OCTREE_NODE& node = tree->nodes[m_objectNames.size()];
    m_objectNames.push_back(record.object);
    std::ranges::copy(record.corners, node.corners);
    for (uint32_t child = 0; child < SMD_CHILDREN; ++child)
        if (m_in.read<uint32_t>() != 0 && !ReadNode(tree, depth + 1))
            return false;
    // Everything read since this node lies below it, so end is one past its last descendant, where
    // the next subtree begins. A root with two leaves gets 3, the leaves get 2 and 3.
    node.end = static_cast<uint32_t>(m_objectNames.size());
    return m_in.ok();
}

/// What is wrong with the file, or null.
const char* readTree(const char* fileName, VQ_OCTREE* tree)
{
    uint32_t size;
    const MEM_PTR<void> image(FILE_loadEx(fileName, FILEFLAG_IGNOREASSERTS, &size, 0));
    return image ? OCTREE_READER(fileName, ByteReader(image.get(), size)).Read(tree) : "it is missing or empty";
}

}  // namespace

bool VQ_SM_OCTREE_load(VQ_SM* manager, VQ_MODEL* model, const char* fileName)
{
    VQ_SM_OCTREE_unload(manager);
    std::unique_ptr<VQ_OCTREE> tree(new VQ_OCTREE{.model = model});
    if (const char* fault = readTree(fileName, tree.get())) {
        DEBUG_printf("[VQ] Octree %s is not used: %s\n", fileName, fault);
        return false;
    }
    tree->occluders = VQ_SM_findOccluders(*model);
    // The nodes must be complete by now: findObjects wrote the last pointers into them.
    MEM_protect(1, tree->nodeCount * sizeof(VQ_OCTREE_NODE), tree->nodes.get());
    manager->octree = tree.release();
    // VQ_SM_ENABLED is not set here, though unloading a tree clears both flags, and isWanted in
    // the projectors asks for both.
    manager->flags |= VQ_SM_ACTIVE;
    return true;
}

void VQ_SM_OCTREE_unload(VQ_SM* manager)
{
    if (!manager->octree)
        return;
    manager->flags &= ~(VQ_SM_ENABLED | VQ_SM_ACTIVE);
    MEM_protect(2, manager->octree->nodeCount * sizeof(VQ_OCTREE_NODE), manager->octree->nodes.get());
    delete manager->octree;
    manager->octree = nullptr;
}
