/*
 * Writes small room, model and scene descriptions and checks each stage of turning them into
 * models. SceneTest calls the stages directly on MODEL_OBJECT lists: reading, dividing, lighting,
 * joining and cutting. SceneMaterialTest loads the finished image with the program's own loader
 * and looks at the material passes. Dividing comes before joining or cutting, since light is kept
 * per vertex and triangles are handed on whole.
 */
#include "tools/builder/scene.h"

#include "render/library/library.h"
#include "render/materials/materials.h"
#include "render/texcoords/texcoords.h"
#include "tests/support/model_test.h"
#include "tools/builder/lighting.h"
#include "tools/builder/mesh.h"

namespace {

using SceneMaterialTest = ModelTest;

class SceneTest : public PlatformTest
{
protected:
    /// The brightness, up to 255, in the middle of a floor of 2 x 2 metres below a shelf of the same size.
    int LightBelowShelf(float shelfHeight, const BUILD_LIGHTS& lights)
    {
        std::vector<MODEL_OBJECT> objects;
        const std::string height = std::to_string(shelfHeight), top = std::to_string(shelfHeight + 0.1f);
        BUILD_readRooms(writeFile("light.rooms", "block floor -1 -1 -0.1 1 1 0\ntop wood\n"
                                                 "block shelf -1 -1 " + height + " 1 1 " + top + "\ntop wood\nbottom wood\n"),
                        objects);
        // One centimetre above the floor, whose top is at 0, so that the point does not lie in the
        // surface itself.
        BUILD_LIGHT_PROBE middle = {.place = {0, 0, 0.01f}};
        BUILD_light(objects, lights, {&middle, 1});
        // The lights used here are grey, so one of the colour's channels is enough.
        return middle.colour >> 8 & 0xFF;
    }
};

TEST_F(SceneTest, LightStopsAtObstacles)
{
    // Each set has a single source and no ambient light, so a failure points to the one kind that
    // passes through the shelf.
    const VEC3 dark{}, bright{1, 1, 1};
    const BUILD_LIGHTS lamp = {.ambient = dark, .lamps = {{{0, 0, 1}, bright, 5}}};
    const BUILD_LIGHTS sun = {.ambient = dark, .sunDirection = {0, 0, 1}, .sun = bright};
    const BUILD_LIGHTS sky = {.ambient = dark, .sky = bright};
    const struct { const char* name; const BUILD_LIGHTS& lights; } cases[] = {{"lamp", lamp}, {"sun", sun}, {"sky", sky}};
    for (const auto& [name, lights] : cases) {
        // At 0.5 the shelf is between the floor and the lamp at height 1. At 200 it is far above
        // the lamp, and though it still stands straight over the middle, it must not darken sun or
        // sky as it does close by.
        const int shaded = LightBelowShelf(0.5f, lights), open = LightBelowShelf(200, lights);
        // The strict comparison also fails if both are 0, so the open floor must really receive
        // light.
        EXPECT_LT(shaded, 0.6 * open) << name;
    }
}

TEST_F(SceneTest, LongSidesAreDividedWithoutGaps)
{
    std::vector<MODEL_OBJECT> objects;
    BUILD_readRooms(writeFile("long.rooms", "block floor 0 0 -1 300 90 0\ntop wood\n"), objects);
    MODEL_BATCH& batch = objects[0].batches[0];
    BUILD_divide(batch, 1);
    // A double, because near 27000 a float moves in steps of about 0.002 and the errors of so many
    // small triangles would add up.
    double area = 0;
    for (size_t i = 0; i < batch.indices.size(); i += 3) {
        const VEC3& corner = batch.vertices[batch.indices[i]].position;
        const VEC3 a = batch.vertices[batch.indices[i + 1]].position - corner;
        const VEC3 b = batch.vertices[batch.indices[i + 2]].position - corner;
        EXPECT_LE(VEC3_length(&a), 1);
        // The area has a sign: a triangle turned over would subtract. A missing piece or a flipped
        // one thus both show in the sum of 300 x 90.
        area += cross(a, b).z / 2;
    }
    // More vertices than 16 bits can number, so the indices must be wider than that until the
    // object is cut.
    EXPECT_GT(batch.vertices.size(), 0x10000u);
    EXPECT_NEAR(area, 300 * 90, 0.1);

    // About a million square metres, which BUILD_light has to refuse instead of starting.
    BUILD_readRooms(writeFile("vast.rooms", "block desert 0 0 -1 999 999 0\ntop sand\n"), objects);
    EXPECT_FALSE(BUILD_light(objects, {})) << "its light would take hours";
}

TEST_F(SceneTest, TrianglesAreJoinedWhereTheirLightIsEven)
{
    std::vector<MODEL_OBJECT> objects;
    BUILD_readRooms(writeFile("step.rooms", "block step 0 0 -1 4 4 0\ntop wood\nsouth stone\n"), objects);
    // Paints everything left of shadowEdge dark and the rest white, joins, and returns the
    // triangles left in the first batch. With 0 no vertex is dark, with 2 the shadow ends in the
    // middle of the block.
    const auto join = [&](float shadowEdge) {
        // A copy, so that the second call starts again from the undivided block.
        MODEL_OBJECT step = objects[0];
        for (MODEL_BATCH& batch : step.batches) {
            BUILD_divide(batch, 0.5f);
            for (MODEL_VERTEX& vertex : batch.vertices)
                vertex.colour = vertex.position.x < shadowEdge ? 0xFF202020 : 0xFFFFFFFF;
        }
        BUILD_join(step);
        // Top and south side meet where y and z are 0. The x of the points that each batch keeps
        // there are collected and sorted, as the batches may hold them in different order. A point
        // left on one side only would lie on the other's unbroken edge and could open a crack.
        std::vector<float> edges[2];
        for (size_t i = 0; i < 2; ++i)
            for (const MODEL_VERTEX& vertex : step.batches[i].vertices)
                if (vertex.position.y == 0 && vertex.position.z == 0)
                    edges[i].push_back(vertex.position.x);
        std::ranges::sort(edges[0]);
        std::ranges::sort(edges[1]);
        EXPECT_EQ(edges[0], edges[1]) << "a gap would open between them";
        return step.batches[0].indices.size() / 3;
    };
    const size_t even = join(0), shaded = join(2);
    EXPECT_LT(even, 32u);     // of 256
    EXPECT_GT(shaded, even);  // the shadow keeps its edge
}

TEST_F(SceneTest, LargeObjectsAreCut)
{
    std::vector<MODEL_OBJECT> objects;
    BUILD_readRooms(writeFile("quay.rooms", "block quay 0 0 -1 30 4 0\ntop wood\nsouth stone\n"), objects);
    // Cutting only assigns whole triangles to pieces, as the unchanged count below demands.
    // Without small triangles to share out, the long block could not be cut.
    for (MODEL_BATCH& batch : objects[0].batches)
        BUILD_divide(batch, 1);
    const auto countTriangles = [&] {
        size_t count = 0;
        for (const MODEL_OBJECT& object : objects)
            for (const MODEL_BATCH& batch : object.batches)
                count += batch.indices.size() / 3;
        return count;
    };
    const size_t triangles = countTriangles();
    BUILD_cut(objects);
    EXPECT_EQ(countTriangles(), triangles);
    // Halved twice, 30 metres give four pieces of about 7.5. Three would be at least 10 long and
    // miss the limit below. That limit leaves room for triangles that reach over a cut.
    EXPECT_EQ(objects.size(), 4u);
    for (const MODEL_OBJECT& object : objects) {
        const MODEL_BOX box = BUILD_getBox(object);
        EXPECT_LT(box.maximum.x - box.minimum.x, 10) << object.name;
    }
}

TEST_F(SceneMaterialTest, OnlyWhatShinesByItselfKnowsNeitherLightNorFog)
{
    // "bright" applies to the material default alone, so one box has a batch of each kind.
    const char* source = writeFile("box.scene", "textures $(VQ)\nbright default\nblock box 0 0 0 1 1 1\n"
                                                "top white\nbottom default\n");
    std::string scene, octree;
    ASSERT_TRUE(BUILD_scene(source, scene, octree));
    const VQ_VQD_INFO* info = VQ_DB::loadVQD(Write("scene", scene).c_str(), VQ_LOAD_MODEL);
    const VQ_OBJECT& box = *info->model->objects[0];
    ASSERT_EQ(box.batchCount, 2u);
    for (const VQ_PBATCH& batch : std::span(box.batches, box.batchCount)) {
        // With both flags masked out together, equality proves that one is set and the other is
        // not.
        const uint32_t flags = batch.material->passes[0]->flags & (VQ_RPASS_UNLIT | VQ_RPASS_FOG);
        EXPECT_EQ(flags, std::string_view(batch.material->name) == "default" ? VQ_RPASS_UNLIT : VQ_RPASS_FOG);
    }
}

TEST_F(SceneMaterialTest, TexturesMayMove)
{
    std::string image;
    ASSERT_TRUE(BUILD_model(writeFile("sea.model", "textures $(VQ)\nscroll white 0.5 0.25\nblock sea 0 0 0 1 1 1\n"
                                                   "top white\n"), image));
    const VQ_VQD_INFO* info = VQ_DB::loadVQD(Write("sea", image).c_str(), VQ_LOAD_MODEL);
    // With the clock at 1 the shift equals the speeds given behind "scroll", here 0.5 and 0.25.
    vq.clocks[VQ_TIMER_TYPE_RUNNING] = {0, 1, 0};
    VQ_UVMTX matrix;
    const VQ_MATERIAL* material = info->model->objects[0]->batches[0].material;
    VQ_TCMOD_evaluate(material->passes[0]->stages[0].uvGenParameter, &matrix);
    EXPECT_FLOAT_EQ(matrix.m[3][0], 0.5f);
    EXPECT_FLOAT_EQ(matrix.m[3][1], 0.25f);
}

TEST_F(SceneTest, TellsWhichLineIsWrong)
{
    // The scene below refers to both files, so they are written first. It shows that the lines are
    // accepted when complete, before the faulty ones are tried.
    writeFile("a.rooms", "block floor 0 0 -1 8 1 0\ntop wood\n");
    writeFile("a.obj", "v 0 0 0\nv 1 0 0\nv 0 1 0\nf 1 2 3\n");
    std::string model, octree;
    EXPECT_TRUE(BUILD_scene(writeFile("a.scene", "textures x\nblend wood add\nrooms a.rooms\nmesh a.obj\n"), model, octree));
    // Each line is tried alone behind a valid first one. Among them are a missing file name, a
    // letter O in place of a zero, too few numbers and a block without any material.
    for (const char* line : {"rooms", "blend wood glue", "scroll wood 1", "lamp 1 2 3", "walls brick", "mesh none.obj", "mesh a.obj 1 O 2 0", "block b 0 0 0 1 1 1",
                             "block b 0 0 0 1 1 1\ntop a_texture_whose_name_is_far_too_long"})
        EXPECT_FALSE(BUILD_model(writeFile("a.model", std::string("textures x\n") + line), model)) << line;
    // A slot that no material uses is only reported. The model is still built.
    testing::internal::CaptureStderr();
    EXPECT_TRUE(BUILD_model(writeFile("a.model", "textures x\nslot SKN\nblock b 0 0 0 1 1 1\ntop SKIN\n"), model));
    EXPECT_THAT(testing::internal::GetCapturedStderr(), testing::HasSubstr("line 2: nothing is made of 'SKN'"));

    std::string skeleton = "textures x\nmesh a.obj\n";
    // Each round builds first and adds a bone afterwards, so 0 to 19 bones are accepted. With the
    // one mesh that makes 20 at most, and the twentieth bone, added last, is one too many.
    for (int bone = 0; bone < 20; ++bone) {
        EXPECT_TRUE(BUILD_model(writeFile("a.model", skeleton), model)) << bone << " bones";
        const std::string number = std::to_string(bone);
        skeleton += "bone b" + number + " " + number + " 0 0 " + number + " 0 1\n";
    }
    EXPECT_FALSE(BUILD_model(writeFile("a.model", skeleton), model)) << "bones and meshes together may be 20";
}

}  // namespace
