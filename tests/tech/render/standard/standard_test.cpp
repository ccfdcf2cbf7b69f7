/*
 * Puts walls of plain colours into the standard context as sky, scene or single model, and reads a
 * pixel to see which of them ends up in front. The tests change one thing at a time, such as a
 * flag, a priority or a distance, and draw again. What was added is taken out of the context
 * before its model or texture is deleted, because the context and the instances refer to them.
 */
#include "render/materials/materials.h"
#include "tests/support/world_test.h"

using StandardContextTest = WorldTest;

TEST_F(StandardContextTest, ShowsTheSkyScenesAndModels)
{
    EXPECT_EQ(DrawPixel(), BLACK);

    const std::string skyName = WriteModel("sky", MakeModel(VQD_OBJECTS_DYNAMIC, {{RED, 10}}));
    VQ_DB::loadVQD(skyName.c_str(), VQ_LOAD_MODEL);
    VQ_MODEL* sky = VQ_DB_createModelInstance(skyName.c_str());
    VQ_CONTEXT_STD_setSkyModel(m_context, sky, {1, 1, 1}, {}, {15, 15, 15});
    m_camera->matrix.m[3][0] = 1000;
    EXPECT_EQ(DrawPixel(), RED) << "it follows the camera";
    m_camera->matrix.m[3][0] = 0;

    // The blue wall at 20 hides the white one at 40, and the green crate at 5 then hides both.
    VQ_CONTEXT_STD_SCENE* scene = LoadScene(MakeModel(0, {{BLUE, 20}, {WHITE, 40}}));
    EXPECT_EQ(DrawPixel(), BLUE);
    VQ_MODEL* crate = AddInstance(WriteModel("crate", MakeModel(VQD_OBJECTS_DYNAMIC, {{GREEN, 5}})));
    EXPECT_EQ(DrawPixel(), GREEN);
    VQ_MODEL_disable(crate);
    EXPECT_EQ(DrawPixel(), BLUE);
    // Only the first call finds the scene enabled, and the return value tells so.
    EXPECT_TRUE(VQ_CONTEXT_STD_disableScene(scene));
    EXPECT_FALSE(VQ_CONTEXT_STD_disableScene(scene));
    EXPECT_EQ(DrawPixel(), RED);
    m_camera->flags &= ~VQ_CAMERA_SKY;
    EXPECT_EQ(DrawPixel(), BLACK);

    Remove(crate);
    // The context lets go of the sky before the model is deleted.
    VQ_CONTEXT_STD_setSkyModel(m_context, nullptr, {}, {}, {});
    VQ_DB_deleteModel(sky);
    VQ_CONTEXT_STD_unloadScene(m_context, scene);
    VQ_CONTEXT_renderAll();
}

TEST_F(StandardContextTest, DrawsImmediateBatchesBetweenMaterials)
{
    VQ_IMMEDIATE_open({.handles = 10, .temporaryBytes = 2000, .persistentBytes = 0}, {}, 10);
    VQ_MODEL* wall = AddInstance(WriteModel("wall", MakeModel(VQD_OBJECTS_DYNAMIC, {{RED, 5}})));
    // Immediate batches with a priority below 3 are drawn before the wall and covered by it. At 3
    // the batch already comes after the wall, so equal priorities favour the batch.
    wall->objects[0]->batches[0].material->priority = 3;
    const struct {
        int32_t priority;
        uint32_t colour;
    } cases[] = {{-1, RED}, {2, RED}, {3, BLUE}, {4, BLUE}};
    for (const auto& [priority, colour] : cases) {
        AddImmediate(false, priority, BLUE);
        EXPECT_EQ(DrawPixel(), colour) << priority;
        VQ_IMMEDIATE_newFrame();
    }
    Remove(wall);
    VQ_IMMEDIATE_close();
}

TEST_F(StandardContextTest, TheSkyIsBehindWhatComesBeforeTheWalls)
{
    VQ_IMMEDIATE_open({.handles = 10, .temporaryBytes = 2000, .persistentBytes = 0}, {}, 10);
    const std::string skyName = WriteModel("sky", MakeModel(VQD_OBJECTS_DYNAMIC, {{GREEN, 50}}));
    VQ_DB::loadVQD(skyName.c_str(), VQ_LOAD_MODEL);
    VQ_MODEL* sky = VQ_DB_createModelInstance(skyName.c_str());
    VQ_CONTEXT_STD_setSkyModel(m_context, sky, {1, 1, 1}, {}, {1, 1, 1});
    // Moved 6 to the side, the wall is part of the frame but leaves the middle pixel to the sky.
    VQ_MODEL* wall = AddInstance(WriteModel("wall", MakeModel(VQD_OBJECTS_DYNAMIC, {{RED, 5}})), 6);
    EXPECT_EQ(DrawPixel(), GREEN) << "the wall stands beside the middle";
    // A priority of -1 comes before the walls, and still the sky must not paint over the batch.
    AddImmediate(false, -1, BLUE);
    EXPECT_EQ(DrawPixel(), BLUE);

    Remove(wall);
    VQ_CONTEXT_STD_setSkyModel(m_context, nullptr, {}, {}, {});
    VQ_DB_deleteModel(sky);
    VQ_IMMEDIATE_close();
}

TEST_F(StandardContextTest, BlendsFromFarToNear)
{
    // The red wall is listed first in both rounds and only the distances change, so the order in
    // the model cannot give the right result by chance. Over black the far wall gives 128, and the
    // near one halves that to 64 while adding its own 128.
    for (const bool isRedNear : {false, true}) {
        auto model = MakeModel(0, {{HALF_RED, isRedNear ? 10.0f : 20.0f}, {HALF_GREEN, isRedNear ? 20.0f : 10.0f}});
        for (MODEL_MATERIAL& material : model.materials)
            material.passes[0].states.blendMode = VQ_BLEND_ALPHA;
        VQ_CONTEXT_STD_SCENE* scene = LoadScene(model);
        const uint32_t pixel = DrawPixel(), red = pixel >> 16 & 0xFF, green = pixel >> 8 & 0xFF;
        EXPECT_NEAR(red, isRedNear ? 128 : 64, 2);
        EXPECT_NEAR(green, isRedNear ? 64 : 128, 2);
        VQ_CONTEXT_STD_unloadScene(m_context, scene);
        VQ_DB_cleanup(false);
    }
}

TEST_F(StandardContextTest, InstancesHaveTexturesOfTheirOwn)
{
    BUILD_MODEL model = MakeModel(VQD_OBJECTS_DYNAMIC, {{RED, 4}});
    model.localTextures = {"label"};
    // The stage refers to the model's list of local textures instead of a fixed one. Entry 0 is
    // filled for each instance, so two signs from one file can differ.
    model.materials[0].passes[0].stages[0].texture = VQD_LOCAL_TEXTURE;
    const std::string name = WriteModel("sign", model);
    VQ_MODEL* signs[] = {AddInstance(name, -4, 4), AddInstance(name, 4, 4)};
    const uint32_t colours[] = {GREEN, BLUE};
    VQ_Texture* textures[2];
    for (int i = 0; i < 2; ++i) {
        textures[i] = LoadTexture("label" + std::to_string(i), 1, 1, {colours[i]});
        VQ_MODEL_setLocalTexture(signs[i], 0, textures[i]);
    }
    EXPECT_EQ(DrawPixel(WIDTH * 3 / 4), GREEN) << "the world's left is on the right";
    EXPECT_EQ(DrawPixel(WIDTH / 4), BLUE);
    for (int i = 0; i < 2; ++i) {
        // The sign goes first, as it still uses the texture.
        Remove(signs[i]);
        VQ_DB_deleteTexture(textures[i]);
    }
}

TEST_F(StandardContextTest, SomeModelsFaceTheCamera)
{
    BUILD_MODEL model = MakeModel(VQD_OBJECTS_DYNAMIC, {{GREEN, 1}});
    // The old y becomes the depth and the height becomes 0, which leaves only an edge to be seen
    // from the front. The new position is complete before it is assigned, so y is still the old
    // one when it is read.
    for (MODEL_VERTEX& vertex : model.objects[0].batches[0].vertices)
        vertex.position = {vertex.position.x, 0, vertex.position.y};  // lies flat on the ground
    VQ_MODEL* sprite = AddInstance(WriteModel("sprite", model), 0, 3);
    EXPECT_EQ(DrawPixel(), BLACK);
    sprite->flags |= VQ_MODEL_FACES_CAMERA;
    EXPECT_EQ(DrawPixel(), GREEN);
    Remove(sprite);
}

TEST_F(StandardContextTest, GoesOnWithoutSceneFiles)
{
    EXPECT_EQ(VQ_CONTEXT_STD_loadScene(m_context, "nowhere"), nullptr);

    const std::string name = WriteModel("bare", MakeModel(0, {{RED, 5}}));
    // An empty scene file beside the model is enough to get a scene, but the red wall does not
    // show in it.
    writeFile("bare.smd", "");
    VQ_CONTEXT_STD_SCENE* scene = VQ_CONTEXT_STD_loadScene(m_context, name.c_str());
    ASSERT_TRUE(scene);
    VQ_CONTEXT_STD_enableScene(scene);
    EXPECT_EQ(DrawPixel(), BLACK);
    // The context unloads what is left in it.
}
