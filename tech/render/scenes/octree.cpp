/*
 * Walks a scene's octree for one camera and hangs what it sees below the camera's link, objects
 * first and their batches below them. A search first clears the camera's old marks, then goes once
 * through the node array, where one box test can take or skip a whole subtree. New marks are noted
 * per node in `markedFor`, so that the next search need not visit the batches of unmarked objects.
 * The camera's hidden spaces must be filled before, since the box tests read them.
 */
#include <span>

#include "render/cameras/cameras.h"
#include "render/materials/materials.h"
#include "render/memory/memory.h"
#include "render/scenes/scenes_local.h"

namespace {

// The visibility ID is a bit offset, so dividing it by the room of one camera gives that camera's
// number: an ID of three times the size gives 1 << 3 = 8. Sixteen bits hold the numbers 0 to 15.
uint16_t getCameraBit(const VQ_Camera* camera)
{
    return static_cast<uint16_t>(1u << camera->visibilityId / VQ_CAMERA_VISIBILITY_ID_SIZE);
}

/// Takes the camera's marks of the last time off the objects that have any.
void forgetMarks(const VQ_OCTREE& tree, const VQ_Camera* camera, const VISIBILITY_MARKER& marker)
{
    const uint16_t bit = getCameraBit(camera);
    marker.Set(tree.model->visibility, 0);
    tree.model->lightsCamera = nullptr;
    for (uint32_t i = 0; i < tree.nodeCount; ++i) {
        if (!(tree.markedFor[i] & bit))
            continue;
        tree.markedFor[i] &= ~bit;
        // Not null: Mark sets a bit only for nodes that have an object.
        VQ_OBJECT* object = tree.nodes[i].object;
        marker.Set(object->visibility, 0);
        for (VQ_PBATCH& batch : std::span(object->batches, object->batchCount))
            marker.Set(batch.visibility, 0);
    }
}

class TREE_SEARCH
{
public:
    TREE_SEARCH(const VQ_SM* manager, VQ_CONTEXT_ELEMENT_LINK* cameraLink)
        : m_manager(*manager),
          m_tree(*manager->octree),
          m_cameraLink(cameraLink),
          m_camera(static_cast<const VQ_Camera*>(cameraLink->item)),
          m_marker(manager, m_camera)
    {
    }
    void Run();

private:
    VQ_VISIBLE TestBox(const VEC3 (&corners)[8]) const;
    bool ListObject(uint32_t index, bool isInside);
    void Mark(uint32_t index, uint32_t seen);
    bool IsWanted(const VQ_PBATCH& batch) const;

    const VQ_SM& m_manager;
    const VQ_OCTREE& m_tree;
    VQ_CONTEXT_ELEMENT_LINK* m_cameraLink;
    const VQ_Camera* m_camera;
    // Declared after m_camera, because members are built in the order of declaration and this one
    // reads it.
    VISIBILITY_MARKER m_marker;
};

VQ_VISIBLE TREE_SEARCH::TestBox(const VEC3 (&corners)[8]) const
{
    const VQ_VISIBLE visible = VQ_SM_testBox(corners, m_camera);
    const VQ_HIDDEN_SPACES& hidden = m_camera->hidden;
    if (visible == VQ_OUTSIDE || !hidden.count)
        return visible;
    // Even a box wholly in view counts as crossing here, since a smaller one within it may still
    // be hidden; Run then tests the children one by one.
    return hidden.Hide(corners) ? VQ_OUTSIDE : VQ_CROSSING;
}

void TREE_SEARCH::Run()
{
    if (m_marker.IsOn())
        forgetMarks(m_tree, m_camera, m_marker);
    // If node 3 ends at 7, outside goes on at 7, crossing lists 3 alone and goes on at 4, and
    // inside lists 3 to 6 without further tests.
    for (uint32_t index = 0, end; index < m_tree.nodeCount; index = end) {
        const VQ_VISIBLE visible = TestBox(m_tree.nodes[index].corners);
        // All nodes below one that no plane crosses are as visible as it is.
        end = visible == VQ_CROSSING ? index + 1 : m_tree.nodes[index].end;
        if (visible == VQ_OUTSIDE)
            continue;
        for (uint32_t i = index; i < end; ++i)
            if (m_tree.nodes[i].object && !ListObject(i, visible == VQ_INSIDE))
                return;
    }
}

/// False when there are no more links.
bool TREE_SEARCH::ListObject(uint32_t index, bool isInside)
{
    const VQ_OCTREE_NODE& node = m_tree.nodes[index];
    const bool hasChildren = node.end > index + 1;
    Mark(index, isInside || !hasChildren ? VQ_SEEN | VQ_SEEN_CROSSING : VQ_SEEN);
    VQ_CONTEXT_ELEMENT_LINK* link = VQ_CONTEXT_pushLink(&m_cameraLink->list, node.object);
    if (!link)
        return false;
    for (VQ_PBATCH& batch : std::span(node.object->batches, node.object->batchCount)) {
        if (!IsWanted(batch))
            continue;
        const VQ_VISIBLE visible = isInside ? VQ_INSIDE : TestBox(batch.corners);
        if (visible == VQ_OUTSIDE)
            continue;
        m_marker.Add(batch.visibility, visible == VQ_CROSSING ? VQ_SEEN | VQ_SEEN_CROSSING : VQ_SEEN);
        if (!VQ_CONTEXT_pushLink(&link->list, &batch))
            return false;
    }
    return true;
}

void TREE_SEARCH::Mark(uint32_t index, uint32_t seen)
{
    if (!m_marker.IsOn())
        return;
    m_marker.Add(m_tree.nodes[index].object->visibility, seen);
    m_tree.markedFor[index] |= getCameraBit(m_camera);
}

// With a filter of 6, material flags of 2 pass and flags of 1 do not. A batch without a material
// is left out even when there is no filter.
bool TREE_SEARCH::IsWanted(const VQ_PBATCH& batch) const
{
    const uint32_t filter = m_manager.materialFilter;
    return batch.material && (!filter || batch.material->flags & filter);
}

void VQ_SM_OCTREE_process(VQ_SM* manager, VQ_CONTEXT*, VQ_CONTEXT_ELEMENT_LINK* cameraLink)
{
    if (manager->octree)
        TREE_SEARCH(manager, cameraLink).Run();
}

}  // namespace

// The flags start at 0, so VQ_SM_processAll passes the manager over until it is both enabled and
// active.
VQ_SM* VQ_SM_OCTREE_create()
{
    auto* manager = VQ_MEM_new<VQ_SM>();
    if (manager)
        *manager = {.kind = VQ_SM_KIND_OCTREE, .process = VQ_SM_OCTREE_process};
    return manager;
}
