/*
 * Gives the octree loader files that are cut, nested too deeply or wrong in one word. A refusal
 * must be logged with its reason, and the manager must be active exactly when the file was taken.
 * Load then runs the manager, so a damaged tree that was accepted is also walked.
 */
#include <cstring>

#include "tests/tech/render/scenes/scenes_test.h"

using testing::HasSubstr;

class DamagedOctreeTest : public ScenesTest
{
protected:
    DamagedOctreeTest() : m_manager(VQ_SM_OCTREE_create()) {}
    ~DamagedOctreeTest() override { VQ_SM_destroy(m_manager); }

    bool Load(const std::string& image)
    {
        clearLog();
        const bool isLoaded = VQ_SM_OCTREE_load(m_manager, &m_model, writeFile("room.smd", image));
        EXPECT_TRUE(isLoaded || log().find("room.smd is not used: ") != std::string::npos) << log();
        EXPECT_EQ(bool(m_manager->flags & VQ_SM_ACTIVE), isLoaded);
        Process(m_manager);
        return isLoaded;
    }

    static constexpr Box ROOM = {{-9, -9, 2}, {9, 9, 20}};
    // Four nodes: the root with object 0, its children 1 and 2, and 3 below 2.
    const std::string m_good = writeOctree({ROOM, 0, {{ROOM, 1, {}}, {ROOM, 2, {{ROOM, 3, {}}}}}}, 4);
    VQ_SM* m_manager;
};

TEST_F(DamagedOctreeTest, IsRefusedWithTheReason)
{
    EXPECT_FALSE(VQ_SM_OCTREE_load(m_manager, &m_model, "nowhere.smd"));
    EXPECT_THAT(log(), HasSubstr("nowhere.smd is not used: it is missing or empty"));

    EXPECT_TRUE(Load(m_good));
    // The cuts at 4, 8 and 12 bytes end within the header, hence three reports.
    expectAssert("Not a SMD file!!", 3);  // the header is cut
    for (size_t size = 4; size < m_good.size(); size += 4)
        EXPECT_FALSE(Load(m_good.substr(0, size))) << size;
    Node chain = {ROOM, 0, {}};
    // Each step puts a new root around the chain, which ends with 2001 nodes on as many levels.
    // The count in the header is right, so the depth is what gets it refused.
    for (int depth = 0; depth < 2000; ++depth)
        chain = {ROOM, 0, {chain}};
    EXPECT_FALSE(Load(writeOctree(chain, 2001)));
}

TEST_F(DamagedOctreeTest, AnyWordMayBeWrong)
{
    expectAssert("Not a SMD file!!", 5);
    expectAssert("Could not find object!!", 8);
    for (size_t word = 0; word < m_good.size(); word += 4)
        for (const uint32_t value : {0u, 1u, 77u, 0x7FC00000u, 0xFFFFFFFFu}) {
            std::string image = m_good;
            std::memcpy(&image[word], &value, sizeof value);
            // A value equal to the word already there would leave the file undamaged.
            if (image != m_good)
                Load(image);
        }
}
