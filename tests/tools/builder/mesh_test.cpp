/*
 * Gives short texts to BUILD_readObj and BUILD_readRooms and checks the objects that come back:
 * their names, materials, triangle counts, normals and the side their faces turn to. Texts that
 * cannot be used must make the readers return false. describe puts a list of objects into one
 * string, so that a single comparison covers names, order and counts.
 */
#include "tools/builder/mesh.h"

#include "tests/support/platform_test.h"

using MeshTest = PlatformTest;
using testing::ElementsAre;

/// Every object with its materials and the number of their triangles.
static std::string describe(const std::vector<MODEL_OBJECT>& objects)
{
    // Each object ends in "; ", the last one too, and the expected strings must do the same.
    std::string text;
    for (const MODEL_OBJECT& object : objects) {
        text += object.name + ":";
        for (const MODEL_BATCH& batch : object.batches)
            text += " " + batch.material + " " + std::to_string(batch.indices.size() / 3);
        text += "; ";
    }
    return text;
}

TEST_F(MeshTest, ReadsObj)
{
    std::vector<MODEL_OBJECT> objects;
    ASSERT_TRUE(BUILD_readObj(writeFile("a.obj", "# a square and a triangle\n"
                                                 "v 0 0 0 1 0 0\nv 2 0 0\nv 2 3 0\nv 0 3 0\nvt 0.25 0.25\nvn 0 1 0\n"
                                                 "o Empty\no Square\nusemtl stone\nf 1/1/1 2/1/1 3/1/1 4/1/1\n"
                                                 "usemtl wood\nf -4 -3 -2\no Other\nf 1//1 2//1 3//1\n"),
                              objects));
    // The square is cut into two triangles. 'Empty' has no faces and is left out, and 'Other'
    // names no material, so wood stays in force. With four vertices read, -4 -3 -2 are the first
    // three.
    EXPECT_EQ(describe(objects), "Square: stone 2 wood 1; Other: wood 1; ");
    const MODEL_VERTEX& corner = objects[0].batches[0].vertices[0];
    EXPECT_EQ(corner.colour, 0xFFFF0000);
    EXPECT_EQ(corner.v, 0.75f) << "OBJ counts from below";
    EXPECT_EQ(corner.normal.y, 1);
    EXPECT_EQ(objects[0].batches[1].vertices[0].normal.z, 1) << "of the face";
    EXPECT_EQ(BUILD_getBox(objects[0]).maximum.y, 3);

    // Besides missing or unreadable numbers, these are a corner beyond the last vertex, a face of
    // two corners and a text without faces.
    for (const char* text : {"v 1 2\n", "v 0 0 0\nf 1 1 2\n", "v 0 0 0\nf 1 1\n", "vn 1\n", "vt x\n", "usemtl stone\n"}) {
        objects.clear();
        EXPECT_FALSE(BUILD_readObj(writeFile("bad.obj", text), objects)) << text;
    }
}

/// From whichever corner its outline begins, even one on a straight side.
TEST_F(MeshTest, LeavesDoorwaysOpen)
{
    constexpr int CORNERS = 9;
    for (int first = 0; first < CORNERS; ++first) {
        std::string text = "v 0 0 0\nv 1 0 0\nv 2 0 0\nv 2 2 0\nv 4 2 0\nv 4 0 0\nv 6 0 0\nv 6 3 0\nv 0 3 0\nf";
        for (int i = 0; i < CORNERS; ++i)
            text += " " + std::to_string((first + i) % CORNERS + 1);
        std::vector<MODEL_OBJECT> objects;
        ASSERT_TRUE(BUILD_readObj(writeFile("front.obj", text + "\n"), objects));
        const MODEL_BATCH& batch = objects[0].batches[0];
        float area = 0;
        // A fan from the corner at 0 0 would also add up to 14, since its triangle across the
        // doorway counts as -2. Only the sign of each part shows that. Zero is allowed, because
        // the corner at 1 0 lies on a straight side.
        for (size_t i = 0; i < batch.indices.size(); i += 3) {
            const auto corner = [&](size_t n) { return batch.vertices[batch.indices[i + n]].position; };
            const float part = cross(corner(1) - corner(0), corner(2) - corner(0)).z / 2;
            EXPECT_GE(part, 0) << first;
            area += part;
        }
        // Whole coordinates this small are exact in float: 18 - 4 = 14.
        EXPECT_EQ(area, 6 * 3 - 2 * 2) << first;
        EXPECT_EQ(batch.vertices[0].normal.z, 1) << first;
    }
}

TEST_F(MeshTest, BuildsRooms)
{
    std::vector<MODEL_OBJECT> objects;
    ASSERT_TRUE(BUILD_readRooms(writeFile("a.room", "room hall -6 -6 0 6 6 4 ; a hall\nwalls stone 2\ntop plaster\n"
                                                    "block pillar 1 1 0 2 2 4\nnorth stone\nbottom wood\nagain 1 2 0 0\n"),
                                objects));
    // Four walls make 8 triangles, and sides without a material get none. 'again 1 2 0 0' adds one
    // copy moved by 2 along x, so pillar_2 begins at 1 + 2 = 3.
    EXPECT_EQ(describe(objects), "hall: stone 8 plaster 2; pillar: stone 2 wood 2; pillar_2: wood 2 stone 2; ");
    EXPECT_EQ(BUILD_getBox(objects.back()).minimum.x, 3);

    // A hall is seen from within and a block from without, so only the hall's normals point
    // towards the centre.
    for (const MODEL_OBJECT& object : objects) {
        const VEC3 centre = BUILD_getBox(object).GetCentre();
        for (const MODEL_BATCH& batch : object.batches)
            for (size_t i = 0; i < batch.indices.size(); i += 3) {
                const MODEL_VERTEX& first = batch.vertices[batch.indices[i]];
                const VEC3 a = batch.vertices[batch.indices[i + 1]].position - first.position;
                const VEC3 b = batch.vertices[batch.indices[i + 2]].position - first.position;
                EXPECT_GT(dot(cross(a, b), first.normal), 0) << "its front is where its normal points";
                EXPECT_EQ(dot(first.normal, centre - first.position) > 0, object.name == "hall");
            }
    }

    for (const char* text : {"walls stone\n", "room hall 0 0 0 1 1\n", "room hall 1 0 0 0 1 1\n", "door oak\n"}) {
        objects.clear();
        EXPECT_FALSE(BUILD_readRooms(writeFile("bad.room", text), objects)) << text;
    }
}
