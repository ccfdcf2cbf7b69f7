/*
 * Tests the manager that finds visible objects through an octree loaded from a file. The fixture
 * gives the batches their corners, writes a tree with the same boxes and loads it; Process then
 * returns what was listed. The tests cover the choice by view and by material, the marks of
 * several cameras, and a list that runs out of links.
 */
#include "tests/tech/render/scenes/scenes_test.h"

using Listed = std::map<uint32_t, size_t>;

class OctreeTest : public ScenesTest
{
protected:
    /// Objects 0 and 1 are in view, 2 half, 3 behind the camera.
    OctreeTest()
    {
        for (uint32_t i = 0; i < OBJECTS; ++i)
            PlaceObject(i, BOXES[i]);
        // Five nodes: the hall without an object, and below it 0, 2 and 3, with 1 inside 0.
        const Node hall = {
            {{-100, -9, -30}, {100, 9, 30}},
            SMD_NO_OBJECT,
            {{{{-9, -9, 15}, {9, 9, 30}}, 0, {{BOXES[1], 1, {}}}}, {BOXES[2], 2, {}}, {BOXES[3], 3, {}}}};
        std::string image = writeOctree(hall, 5);
        image[0] = 's';  // any letter case will do
        m_manager = VQ_SM_OCTREE_create();
        EXPECT_TRUE(VQ_SM_OCTREE_load(m_manager, &m_model, writeFile("hall.smd", image)));
    }
    ~OctreeTest() override { VQ_SM_destroy(m_manager); }

    static constexpr Box BOXES[OBJECTS] = {
        {{-5, -1, 15}, {5, 1, 20}}, {{0, 2, 16}, {1, 3, 17}}, {{10, 0, 20}, {40, 1, 21}}, {{-1, -1, -20}, {1, 1, -10}}};
    VQ_SM* m_manager;
};

TEST_F(OctreeTest, ListsWhatTheCameraSees)
{
    // Object 2 is split at x = 25. Its left half starts at x = 10 and is partly in view; the right
    // one is beyond the side, which is at x = 21 for z = 21.
    EXPECT_EQ(Process(m_manager), (Listed{{0, 2}, {1, 2}, {2, 1}}));
    EXPECT_EQ(m_objects[0].visibility, 0u) << "nobody asked for marks";

    m_material.flags = 4;
    m_manager->materialFilter = 2;
    // 4 & 2 is 0, so no batch passes the filter, but the objects are listed without any. With 6
    // the material passes, and just the batch without one is left out.
    EXPECT_EQ(Process(m_manager), (Listed{{0, 0}, {1, 0}, {2, 0}}));
    m_manager->materialFilter = 6;
    m_batches[0][1].material = nullptr;
    EXPECT_EQ(Process(m_manager), (Listed{{0, 1}, {1, 2}, {2, 1}}));

    LookBack();
    EXPECT_EQ(Process(m_manager), (Listed{{3, 2}}));
}

TEST_F(OctreeTest, MarksWhatEachCameraSees)
{
    VQ_CAMERA_allocVisibilityId(&m_camera);  // the second one
    m_manager->flags |= VQ_SM_UPDATE_VISIBILITY;
    m_model.visibility = m_objects[3].visibility = m_batches[3][0].visibility = 0xF;  // of another camera
    Process(m_manager);
    const auto marks = [&] {
        std::vector<uint64_t> result;
        for (uint32_t i = 0; i < OBJECTS; ++i)
            result.insert(result.end(),
                          {m_objects[i].visibility, m_batches[i][0].visibility, m_batches[i][1].visibility});
        return result;
    };
    // Three values for each object: its own, its left batch, its right. This camera's marks start
    // at bit 4, with 0x10 for seen and 0x20 for crossing, so the 0xF of the other camera stays
    // untouched.
    EXPECT_EQ(marks(), (std::vector<uint64_t>{0x30, 0x10, 0x10, 0x30, 0x10, 0x10, 0x30, 0x30, 0, 0xF, 0xF, 0}));

    LookBack();
    Process(m_manager);
    EXPECT_EQ(marks(), (std::vector<uint64_t>{0, 0, 0, 0, 0, 0, 0, 0, 0, 0x3F, 0x1F, 0x10}));
    EXPECT_EQ(m_model.visibility, 0xFu);
}

TEST_F(OctreeTest, StopsListingWhenTheLinksAreUsedUp)
{
    VQ_CONTEXT_ELEMENT_LINK* others = nullptr;
    // Leaves four links: for object 0, its two batches, and object 1. The next batch gets none,
    // and the listing ends there.
    for (int i = 0; i < 8187; ++i)
        VQ_CONTEXT_pushLink(&others, this);
    expectAssert("Out of free context list elements!");
    EXPECT_EQ(Process(m_manager), (Listed{{0, 2}, {1, 0}}));
}
