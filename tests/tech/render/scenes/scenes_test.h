/// A scene of four objects, and a camera at its origin that looks along z. Each object has two batches, on its left and
/// on its right half.
#pragma once
#include <array>
#include <map>
#include <vector>

#include "render/cameras/cameras.h"
#include "render/contexts/contexts.h"
#include "render/library/library.h"
#include "render/materials/materials.h"
#include "render/memory/memory.h"
#include "render/scenes/scenes.h"
#include "render/scenes/smd.h"
#include "tests/support/platform_test.h"
#include "tools/builder/bytewriter.h"

struct Box {
    VEC3 low, high;

    // Bit 0 of the index chooses x, bit 1 y and bit 2 z: corner 5 is (high.x, low.y, high.z).
    std::array<VEC3, 8> corners() const
    {
        std::array<VEC3, 8> result;
        for (int i = 0; i < 8; ++i)
            result[i] = {i & 1 ? high.x : low.x, i & 2 ? high.y : low.y, i & 4 ? high.z : low.z};
        return result;
    }
};

struct Node {
    Box box;
    // An index into the model's objects, or SMD_NO_OBJECT for a node that just groups its
    // children.
    uint32_t object;
    std::vector<Node> children;
};

class ScenesTest : public PlatformTest
{
protected:
    static constexpr uint32_t OBJECTS = 4;

    ScenesTest()
    {
        vq.config.poolSize = 1 << 20;
        VQ_MEM_open();
        VQ_CONTEXT_openChain();
        m_context = VQ_CONTEXT_find(VQ_CONTEXT_create("World"));
        // IDs decide which bits of a mark a camera uses. Starting anew lets tests compare marks
        // with fixed numbers.
        VQ_CAMERA_resetVisibilityIds();
        VQ_CAMERA_init(&m_camera, MATH_PI / 2, 0, 1, 100, true);
        // Makes the sides of the view exactly x = ±z and y = ±z. The frustum is derived from the
        // projection and has to be built after this.
        m_camera.projection.m[0][0] = m_camera.projection.m[1][1] = 1;
        VQ_FRUSTUM_build(&m_camera.matrix, &m_camera, &m_camera.projection, &m_camera.frustum);

        for (uint32_t i = 0; i < OBJECTS; ++i) {
            // The hash is simply the index, by which Process reports the object.
            m_objects[i] = {.nameHash = i, .batchCount = 2, .batches = m_batches[i], .parentModel = &m_model};
            m_pointers[i] = &m_objects[i];
            m_batches[i][0].material = m_batches[i][1].material = &m_material;
        }
        m_model.flags = VQ_MODEL_ENABLED;
        m_model.objectCount = OBJECTS;
        m_model.objects = m_pointers;
    }
    ~ScenesTest() override
    {
        VQ_CAMERA_destroy(&m_camera);
        VQ_CONTEXT_emptyLinks();
        VQ_CONTEXT_closeAll();
        VQ_MEM_close();
        // The settings are global and would otherwise reach the next test.
        vq = {};
    }

    // Splits the box at the middle of x: one from 10 to 40 gives batches from 10 to 25 and from 25
    // to 40. The object's own box is not set here; for the octree it comes from the file.
    void PlaceObject(uint32_t index, const Box& box)
    {
        const float middle = (box.low.x + box.high.x) / 2;
        std::ranges::copy(Box{box.low, {middle, box.high.y, box.high.z}}.corners(), m_batches[index][0].corners);
        std::ranges::copy(Box{{middle, box.low.y, box.low.z}, box.high}.corners(), m_batches[index][1].corners);
    }

    /// What the manager lists for the camera: the objects, and how many of their batches.
    std::map<uint32_t, size_t> Process(VQ_SM* manager)
    {
        // The manager hangs the objects on this link, and on each object's link its batches.
        VQ_CONTEXT_ELEMENT_LINK cameraLink = {.item = &m_camera};
        manager->process(manager, m_context, &cameraLink);
        std::map<uint32_t, size_t> listed;
        for (const auto* object = cameraLink.list; object; object = object->next) {
            // Creates the entry before any batch is counted, so an object listed without batches
            // appears with 0.
            size_t& batches = listed[static_cast<VQ_OBJECT*>(object->item)->nameHash];
            for (const auto* batch = object->list; batch; batch = batch->next)
                ++batches;
        }
        // Gives the links back, so that the next call starts with a full supply. The lists must
        // not be read after this.
        VQ_CONTEXT_emptyLinks();
        return listed;
    }
    void LookBack()
    {
        // Reversing x and z is half a turn about y, so left and right change sides too.
        MTX_scaling(&m_camera.matrix, -1, 1, -1);
        VQ_FRUSTUM_build(&m_camera.matrix, &m_camera, &m_camera.projection, &m_camera.frustum);
    }

    VQ_CONTEXT* m_context;
    VQ_Camera m_camera{};
    VQ_MATERIAL m_material{};
    VQ_MODEL m_model{};
    VQ_OBJECT m_objects[OBJECTS]{};
    VQ_OBJECT* m_pointers[OBJECTS];
    VQ_PBATCH m_batches[OBJECTS][2]{};
};

// Writes a node and then its child slots, each child following its own number at once. number is
// the last one given out; the root has 0, so a slot with 0 can mean no child. A root with children
// A and B, where A has a child C, gets A = 1, C = 2, B = 3. Children beyond SMD_CHILDREN are
// dropped.
inline void writeNode(ByteWriter& out, const Node& node, uint32_t& number)
{
    SMD_NODE record = {.object = node.object};
    std::ranges::copy(node.box.corners(), record.corners);
    out.write<SMD_NODE>(record);
    for (uint32_t i = 0; i < SMD_CHILDREN; ++i) {
        const bool hasChild = i < node.children.size();
        out.write<uint32_t>(hasChild ? ++number : 0);
        if (hasChild)
            writeNode(out, node.children[i], number);
    }
}

// The caller counts the nodes, root included. The count is written as given, so it can also be
// made to disagree with the tree.
inline std::string writeOctree(const Node& root, uint32_t nodeCount)
{
    ByteWriter out;
    out.write<SMD_HEADER>({{'S', 'C', 'M', 'D'}, SMD_OCTREE_TAG, 0, nodeCount});
    uint32_t number = 0;
    writeNode(out, root, number);
    return out.image();
}
