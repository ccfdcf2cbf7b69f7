#include "render/standard/standard.h"

#include "render/cameras/cameras.h"
#include "tests/support/model_test.h"
#include "tools/builder/octree.h"

/// The camera stands at the origin and looks along z.
class StandardContextTest : public ModelTest
{
protected:
    static constexpr uint32_t HALF_RED = 0x80FF0000, HALF_GREEN = 0x8000FF00;

    StandardContextTest()
    {
        VQ_CONTEXT_openChain();
        m_context = VQ_CONTEXT_select(VQ_CONTEXT_create("World"));
        VQ_CONTEXT_setInitFunc(VQ_CONTEXT_STD_init);
        VQ_CONTEXT_setPreprocessFunc(VQ_CONTEXT_STD_preprocess);
        VQ_CONTEXT_setRenderFunc(VQ_CONTEXT_STD_render);
        VQ_CONTEXT_setPostprocessFunc(VQ_CONTEXT_STD_postprocess);
        VQ_CONTEXT_setShutdownFunc(VQ_CONTEXT_STD_shutdown);
        VQ_CONTEXT_initAll();
        m_camera = VQ_CAMERA_init(vqResources.cameras.New<VQ_Camera>(), 1, 0, 0.1f, 200, true);
        VQ_CONTEXT_addCamera(m_context, m_camera);
    }
    ~StandardContextTest() override
    {
        VQ_CONTEXT_closeAll();
        VQ_CAMERA_destroy(m_camera);
        vqResources.cameras.freeResource(m_camera);
    }

    /// A model with a triangle in each colour, at each of the distances.
    MODEL MakeModel(uint32_t objectFlags, std::initializer_list<std::pair<uint32_t, float>> triangles)
    {
        MODEL model = {.objectFlags = objectFlags | VQD_OBJECTS_NAMED};
        for (const auto& [colour, distance] : triangles) {
            const std::string name = "triangle" + std::to_string(model.objects.size());
            const std::string file = writeFile(std::to_string(colour) + ".tga", makeTga(1, 1, {colour}));
            MODEL_BATCH triangle = makeTriangle(name);
            for (MODEL_VERTEX& vertex : triangle.vertices)
                vertex.position = vertex.position * distance + VEC3{0, 0, distance};
            model.materials.push_back(makeMaterial(name, static_cast<uint32_t>(model.textures.size())));
            model.textures.push_back(file.substr(0, file.size() - 4));
            model.objects.push_back({.name = name, .batches = {triangle}});
        }
        return model;
    }
    std::string WriteModel(const std::string& name, const MODEL& model)
    {
        std::string octree;
        BUILD_octree(model.objects, octree);
        writeFile(name + ".smd", octree);
        return Write(name, BUILD_modelFile(model));
    }
    VQ_CONTEXT_STD_SCENE* LoadScene(const MODEL& model)
    {
        VQ_CONTEXT_STD_SCENE* scene = VQ_CONTEXT_STD_loadScene(m_context, WriteModel("scene", model).c_str());
        EXPECT_TRUE(VQ_CONTEXT_STD_enableScene(scene));
        return scene;
    }
    VQ_MODEL* AddInstance(const std::string& name, float x = 0, float z = 0)
    {
        VQ_DB::loadVQD(name.c_str(), VQ_LOAD_MODEL);
        VQ_MODEL* model = VQ_DB_createModelInstance(name.c_str());
        MTX_translation(&model->link.local, x, 0, z);
        VQ_MTXLINK_updateHierarchy(&model->link);
        VQ_MODEL_enable(model);
        VQ_CONTEXT_addModel(m_context, model);
        return model;
    }
    void Remove(VQ_MODEL* model)
    {
        VQ_CONTEXT_removeModel(m_context, model);
        VQ_DB_deleteModel(model);
    }
    uint32_t DrawPixel(int x = WIDTH / 2)
    {
        VQ_CONTEXT_renderAll();
        return ReadFrame()[HEIGHT / 2 * WIDTH + x] | BLACK;
    }

    VQ_CONTEXT* m_context;
    VQ_Camera* m_camera;
};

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

    VQ_CONTEXT_STD_SCENE* scene = LoadScene(MakeModel(0, {{BLUE, 20}, {WHITE, 40}}));
    EXPECT_EQ(DrawPixel(), BLUE);
    VQ_MODEL* crate = AddInstance(WriteModel("crate", MakeModel(VQD_OBJECTS_DYNAMIC, {{GREEN, 5}})));
    EXPECT_EQ(DrawPixel(), GREEN);
    VQ_MODEL_disable(crate);
    EXPECT_EQ(DrawPixel(), BLUE);
    EXPECT_TRUE(VQ_CONTEXT_STD_disableScene(scene));
    EXPECT_FALSE(VQ_CONTEXT_STD_disableScene(scene));
    EXPECT_EQ(DrawPixel(), RED);
    m_camera->flags &= ~VQ_CAMERA_SKY;
    EXPECT_EQ(DrawPixel(), BLACK);

    Remove(crate);
    VQ_CONTEXT_STD_setSkyModel(m_context, nullptr, {}, {}, {});
    VQ_DB_deleteModel(sky);
    VQ_CONTEXT_STD_unloadScene(m_context, scene);
    VQ_CONTEXT_renderAll();
}

TEST_F(StandardContextTest, BlendsFromFarToNear)
{
    for (const bool isRedNear : {false, true}) {
        MODEL model = MakeModel(0, {{HALF_RED, isRedNear ? 10.0f : 20.0f}, {HALF_GREEN, isRedNear ? 20.0f : 10.0f}});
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
    MODEL model = MakeModel(VQD_OBJECTS_DYNAMIC, {{RED, 4}});
    model.localTextures = {"label"};
    model.materials[0].passes[0].stages[0].texture = VQD_LOCAL_TEXTURE;
    const std::string name = WriteModel("sign", model);
    VQ_MODEL* signs[] = {AddInstance(name, -4, 4), AddInstance(name, 4, 4)};
    const uint32_t colours[] = {GREEN, BLUE};
    VQ_Texture* textures[2];
    for (int i = 0; i < 2; ++i) {
        const std::string file = writeFile("label" + std::to_string(i) + ".tga", makeTga(1, 1, {colours[i]}));
        textures[i] = VQ_DB_getTexture(file.substr(0, file.size() - 4).c_str());
        VQ_MODEL_setLocalTexture(signs[i], 0, textures[i]);
    }
    EXPECT_EQ(DrawPixel(WIDTH * 3 / 4), GREEN) << "the world's left is on the right";
    EXPECT_EQ(DrawPixel(WIDTH / 4), BLUE);
    for (int i = 0; i < 2; ++i) {
        Remove(signs[i]);
        VQ_DB_deleteTexture(textures[i]);
    }
}

TEST_F(StandardContextTest, SomeModelsFaceTheCamera)
{
    MODEL model = MakeModel(VQD_OBJECTS_DYNAMIC, {{GREEN, 1}});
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
    writeFile("bare.smd", "");
    VQ_CONTEXT_STD_SCENE* scene = VQ_CONTEXT_STD_loadScene(m_context, name.c_str());
    ASSERT_TRUE(scene);
    VQ_CONTEXT_STD_enableScene(scene);
    EXPECT_EQ(DrawPixel(), BLACK);
    // The context unloads what is left in it.
}
