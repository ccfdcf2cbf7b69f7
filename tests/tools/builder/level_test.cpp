/*
 * Writes levels as text, builds them and inspects the files or complaints that result. BUILD_level
 * does the whole work and leaves its files in m_files, where Find and Look pick them up; two tests
 * call BUILD_readLevel alone to see the stage before. Collision files are tried with rays, while
 * the cell file is taken apart by its offsets. Complaints go to the error output, which the tests
 * capture around each call.
 */
#include "tools/builder/level.h"

#include "base/files/bytereader.h"
#include "meshtrees/colliders.h"
#include "tests/support/platform_test.h"
#include "world/cell_file.h"

using testing::HasSubstr;

namespace {

class LevelWriterTest : public PlatformTest
{
protected:
    // The result refers to the file inside m_files, or to an empty text if there is none, and is
    // good until m_files changes.
    const std::string& Find(const std::string& name) const
    {
        static const std::string s_nothing;
        for (const BUILD_FILE& file : m_files)
            if (file.name == name)
                return file.data;
        return s_nothing;
    }
    /// How far one gets from a place in a cell; 0 where nothing stops the way.
    float Look(const char* cell, const RAY& ray)
    {
        const std::string& image = Find(std::string("cells/") + cell + ".wcd");
        ByteReader in(image.data(), image.size());
        HybridModel model;
        QVNMeshInterface mesh;
        EXPECT_TRUE(model.Load(in, cell) && mesh.Load(in, cell) && model.SetMesh(&mesh, cell));
        HitFaceList hits;
        HybridRayCollider collider;
        // A ray may cross several walls, and the first of them is the one that stops the way.
        collider.closestHit = true;
        collider.destination = &hits;
        collider.Collide(ray, &model);
        return collider.HasContact() ? hits.GetFace(0).distance : 0;
    }

    std::vector<BUILD_FILE> m_files;
};

/// A corner of one side on the edge of another would let the sky shine through.
TEST_F(LevelWriterTest, ClosesRoomsAtTheirEdges)
{
    LEVEL_LINES level(writeFile("a.level", "cell hall 0 0 0 8 6 4\nwalls brick\nsouth brick 1 3\nbottom wood\n"
                                           "cell yard 2 6 0 7 9 5\nwalls brick\nbottom stone\n"
                                           "door gate hall yard 4 1.3 2.2\n"));
    ASSERT_TRUE(BUILD_readLevel("a.level", level));
    // Changes the level in place, so the corners are collected only afterwards. They come from all
    // batches, because sides that meet may differ in material.
    BUILD_closeRooms(level);
    std::vector<VEC3> corners;
    for (const MODEL_BATCH& batch : level.scene.objects[0].batches)
        for (const MODEL_VERTEX& vertex : batch.vertices)
            corners.push_back(vertex.position);
    for (const MODEL_BATCH& batch : level.scene.objects[0].batches)
        for (size_t i = 0; i < batch.indices.size(); ++i) {
            // The edge that starts at each index. The third of a triangle leads back to its first:
            // from index 5 to index 3.
            const VEC3 &from = batch.vertices[batch.indices[i]].position,
                       &to = batch.vertices[batch.indices[i % 3 == 2 ? i - 2 : i + 1]].position;
            for (const VEC3& corner : corners) {
                const VEC3 toFrom = from - corner, toTo = to - corner, area = cross(toFrom, toTo);
                // The corner lies between both ends if the ways to them point apart, and on the
                // line if their cross product is almost 0. For an edge from x = 0 to 4, a corner
                // at x = 2 gives -2 * 2 = -4 and no area, which is a gap. At an end one way has no
                // length, the product is 0 and nothing is reported.
                EXPECT_FALSE(dot(toFrom, toTo) < 0 && dot(area, area) < 1e-9f)
                    << corner.x << ' ' << corner.y << ' ' << corner.z;
            }
        }
}

TEST_F(LevelWriterTest, LeadsDoorsThroughWallsWhereverTheyStand)
{
    for (const int front : {6, 9}) {
        // The files of the round before have the same names, and Find would return the old ones
        // first.
        m_files.clear();
        const std::string text = "let FRONT " + std::to_string(front) + "\nwall 0.25\n"
                                 "cell yard 0 0 0 8 FRONT 5\nwalls brick 1 3\nbottom stone\n"
                                 "cell hall 2 FRONT 0 7 FRONT+4 4\nwalls plaster\nbottom wood\ntop wood\n"
                                 "block chest 3 FRONT+1 0 4 FRONT+2 1\nwalls wood\ntop wood\n"
                                 "cell field 8 0 0 12 FRONT 5\nwalls brick 1 3\nbottom stone\n"
                                 "door gate yard hall 5 2 2.5\ndoor gap yard field 3 4 4.5\n";
        ASSERT_TRUE(BUILD_level(writeFile("a.level", text), m_files));
        const VEC3 north{0, 1, 0}, south{0, -1, 0}, up{0, 0, 1}, down{0, 0, -1};
        const auto wall = static_cast<float>(front);
        // The wall takes 0.25 from the yard's side of the border. With FRONT at 6 its face is at y
        // = 5.75, which is 4.75 from y = 1.
        EXPECT_FLOAT_EQ(Look("yard", {{2, 1, 1}, north}), wall - 1.25f) << "beside the door";
        EXPECT_FLOAT_EQ(Look("yard", {{5, 1, 2.6f}, north}), wall - 1.25f) << "above it";
        EXPECT_EQ(Look("yard", {{5, 1, 1}, north}), 0) << "through it";
        EXPECT_EQ(Look("yard", {{2, 1, 3.1f}, north}), 0) << "over the wall";
        // The gap is 4 wide around y = 3, so its side is at y = 1. It would be 4.5 high, but the
        // wall ends at 3 and so does the frame.
        EXPECT_FLOAT_EQ(Look("yard", {{7.9f, 3, 2.9f}, south}), 2) << "the frame of a gap that is higher than the wall";
        // Distances are not below 0 here, so a sum of 0 means that neither ray meets anything.
        EXPECT_EQ(Look("yard", {{7.9f, 3, 3.1f}, south}) + Look("yard", {{7.9f, 3, 2}, up}), 0) << "above that wall";
        // This spot is inside the thickness of the wall, where the door needs a floor of its own.
        // The next line tries the other half, which belongs to the hall.
        EXPECT_FLOAT_EQ(Look("yard", {{5, wall - 0.1f, 1}, down}), 1) << "on the threshold";
        EXPECT_FLOAT_EQ(Look("hall", {{5, wall + 0.1f, 1}, down}), 1);
        EXPECT_EQ(Look("hall", {{5, wall + 1, 1}, south}), 0);
        // From a height of 3 down to the top of the chest at 1.
        EXPECT_FLOAT_EQ(Look("hall", {{3.5f, wall + 1.5f, 3}, down}), 2) << "onto the chest";
    }
}

TEST_F(LevelWriterTest, SaysWhatIsWrong)
{
    const std::string rooms = "cell a 0 0 0 4 4 3\nwalls x\ncell b 4 0 0 8 4 3\nwalls x\ncell c 9 0 0 12 4 3\nwalls x\n";
    // Each text should fail for the one reason beside it. A door at 3.5 that is 1.5 wide would end
    // at 4.25, beyond the wall's 4. Doors of 1.2 at 1.4 and 2.4 reach to 2.0 and from 1.8, so they
    // overlap. The cell "A" lies far above the others, which leaves only its name to complain
    // about, and that counts as "a".
    const struct { std::string text; const char* complaint; } cases[] = {
        {"door d a b 2 1.5 2\ndoor d a b 2 1.5 2",    "line 8: this name is taken"},
        {"door d a c 2 1 2",                      "do not touch"},
        {"door d a b 3.5 1.5 2",                  "does not fit"},
        {"door d a b 2 1.5 3.5",                  "does not fit"},
        {"door d a b 1.4 1.2 2\ndoor e a b 2.4 1.2 2", "line 8: this door reaches into another one"},
        {"door d a b 2 1 2",                      "larger than its wall"},
        {"door d a e 2 1 2",                      "must come before it"},
        {"cell a 0 0 0 1 1 1",                    "this name is taken"},
        {"cell A 0 0 9 1 1 10",                   "this name is taken"},
        {"piece p crate 5 2 0 0",                 "outside the cell above it"},
        {"cell d 3 3 0 5 5 3",                    "reaches into another one"},
        {"cell ../d 0 0 9 1 1 10",                "consists of letters"},
        {"cell d 0 0 9 4 4 12",                   "the cell 'd' is empty"},
        {"block bench 1 1 0 2 2 1",               "line 7: this block has no sides"},
        {"block b 1 1 0 2 2 1\nwalls x\neast y",   "\"east\" of this box is described twice"},
        {"cell d 0 0 0 1 1",                      "low corner"},
        {"cell " + std::string(24, 'x') + " 0 0 0 1 1 1", "at most 23 characters"},
        {"let front 2",                           "in capitals"},
        {"wall 0.04",                             "people would pass"},
        {"walls",                                 "needs a material"},
        {"walls x 2 y",                           "line 7: 'y' is not understood here"},
        {"roof x",                                "says nothing about a level"},
        {"lamp 1 1 1 2 2 2 -8",                   "lacks a value"},
    };
    for (const auto& [text, complaint] : cases) {
        testing::internal::CaptureStderr();
        EXPECT_FALSE(BUILD_level(writeFile("bad.level", rooms + text + "\n"), m_files));
        EXPECT_THAT(testing::internal::GetCapturedStderr(), HasSubstr(complaint));
    }
}

TEST_F(LevelWriterTest, SaysWhatSectionsDoNotLoad)
{
    // From "a" one sees "b" and, straight through it, "c"; "d" lies round a corner. The next section is in memory, too.
    const char* rooms = writeFile("seen/rooms.level", "cell a 0 0 0 4 4 3\nwalls x\ncell b 4 0 0 8 4 3\nwalls x\n"
                                                      "cell c 8 0 0 12 4 3\nwalls x\ncell d 8 4 0 12 8 3\nwalls x\n"
                                                      "door ab a b 2 1.5 2\ndoor bc b c 2 1.5 2\ndoor cd c d 8.9 1.2 2\n");
    // The flattest way to "d" from "a" rises from y = 1.25 in the first door to 2.75 in the
    // second, and has only reached about 3.3 at x = 9.5, where the door to "d" ends at y = 4.
    // Section 3 does not follow section 1, so its "c" is not in memory there; section 2 does.
    const struct { const char *text, *said; } cases[] = {
        {"[section 1]\ncell = A, 1, 1, 0\nload = a\nload = b\n[section 3]\nload = c\n",
         "line 1: it does not load 'c', which is seen from 'a'"},
        {"[section 1]\ncell = a\nload = a\nload = b\n[section 2]\nload = c\n", ""},
    };
    for (const auto& [text, said] : cases) {
        writeFile("seen/setup.ini", text);
        testing::internal::CaptureStderr();
        // Such a level is still built; the complaint is only a warning.
        EXPECT_TRUE(BUILD_level(rooms, m_files));
        const std::string complaint = testing::internal::GetCapturedStderr();
        EXPECT_THAT(complaint, HasSubstr(said));
        // One line for the complaint, and none where nothing is expected. An empty text would be
        // found in any output, so only this count shows that the second case is silent.
        EXPECT_EQ(std::ranges::count(complaint, '\n'), *said ? 1 : 0) << complaint;
    }
}

TEST_F(LevelWriterTest, SaysWhenMoreCellsAreInMemoryThanCanBeSeen)
{
    // A row of 101 cells with no sections to divide them, so all are in memory together. They have
    // no sides, which BUILD_level would refuse as empty; hence only the reading is tried.
    std::string rooms;
    for (int i = 0; i < 101; ++i)
        rooms += "cell r" + std::to_string(i) + ' ' + std::to_string(i) + " 0 0 " + std::to_string(i + 1) + " 1 1\n";
    writeFile("many/setup.ini", "[player]\nposition = 1, 1, 1\n");
    testing::internal::CaptureStderr();
    const char* const source = writeFile("many/rooms.level", rooms);
    LEVEL_LINES level(source);
    EXPECT_TRUE(BUILD_readLevel(source, level));
    EXPECT_THAT(testing::internal::GetCapturedStderr(), HasSubstr("it keeps 101 cells in memory"));
}

TEST_F(LevelWriterTest, LeavesThatSlideHangWhereTheyGo)
{
    writeFile("slide/places/leaf.model", "");
    // The two cells change places in the second round, which must not exchange the leaves.
    for (const char* door : {"door gate a b 2 2 2 leaf leaf\n", "door gate b a 2 2 2 leaf leaf\n"}) {
        m_files.clear();
        writeFile("slide/setup.ini", "[portal gate]\nhinge = slidey\ndoordir = slide\n");
        const std::string rooms = "cell a 0 0 0 4 4 3\nwalls x\ncell b 4 0 0 8 4 3\nwalls x\n";
        ASSERT_TRUE(BUILD_level(writeFile("slide/rooms.level", rooms + door), m_files));
        const std::string& image = Find("cells/cellport.bin");
        constexpr size_t CELLS = 3;  // the first one holds the lights of all
        CELLPORT_PORTAL portal;
        CELLPORT_INSTANCE leaves[2];
        // The portals follow three numbers and the cells. From there "instances" leads to the
        // leaves, counted from the start of the file. The bytes are copied out, since a string
        // promises no alignment for these types.
        std::memcpy(&portal, &image[3 * sizeof(uint32_t) + CELLS * sizeof(CELLPORT_CELL)], sizeof portal);
        std::memcpy(leaves, &image[portal.instances], sizeof leaves);
        // The door is 2 wide around y = 2, so its sides are at 1 and 3.
        EXPECT_FLOAT_EQ(leaves[0].record.position.y, 1) << door << "the first one goes towards lower y";
        EXPECT_FLOAT_EQ(leaves[1].record.position.y, 3) << door;
    }
}

TEST_F(LevelWriterTest, LightsWhoStandsOnAHillAboveTheBottomOfItsRoom)
{
    std::string hill = "v 0 0 5\nv 0 4 5\n";
    // Eight strips cover the room's 4 metres in x, at heights from 5 to 6, while the bottom of the
    // cell is at 0. Light measured down there would be under the hill and dark.
    for (int i = 1; i <= 8; ++i)
        hill += "v " + std::to_string(i * 0.5f) + " 0 5\nv " + std::to_string(i * 0.5f) + " 4 6\nf -4 -2 -1 -3\n";
    writeFile("hill/hill.obj", hill);
    ASSERT_TRUE(BUILD_level(writeFile("hill/rooms.level", "sky 1 1 1\ncell a 0 0 0 4 4 9\nmesh hill.obj\n"), m_files));
    const std::string& image = Find("cells/cellport.bin");
    CELLPORT_CELL cell;
    // Skips the first cell, which holds the lights of all, and takes "a".
    std::memcpy(&cell, &image[3 * sizeof(uint32_t) + sizeof cell], sizeof cell);
    for (int i = 0; i < cell.colourMapWidth * cell.colourMapHeight; ++i) {
        uint16_t colour;
        std::memcpy(&colour, &image[cell.diffuseMap + i * sizeof colour], sizeof colour);
        // The lowest five bits reach from 0 to 31, so each place of the map must have about half
        // of the full light or more.
        EXPECT_GT(colour & 31, 15) << i;
    }
}

}  // namespace
