/// Tests that draw the world derive from WorldTest.
#pragma once
#include "render/cameras/cameras.h"
#include "tests/support/contexts.h"
#include "tests/support/model_test.h"
#include "tools/builder/octree.h"

/// The camera stands at the origin and looks along z.
class WorldTest : public ModelTest
{
protected:
    static constexpr uint32_t HALF_RED = 0x80FF0000, HALF_GREEN = 0x8000FF00;

    WorldTest()
    {
        m_context = openWorldContext();
        m_camera = VQ_CAMERA_init(vqResources.cameras.New<VQ_Camera>(), 1, 0, 0.1f, 200, true);
        VQ_CONTEXT_addCamera(m_context, m_camera);
    }
    ~WorldTest() override
    {
        VQ_CONTEXT_closeAll();
        VQ_CAMERA_destroy(m_camera);
        vqResources.cameras.freeResource(m_camera);
    }

    /// A model with a triangle in each colour, at each of the distances.
    BUILD_MODEL MakeModel(uint32_t objectFlags, std::initializer_list<std::pair<uint32_t, float>> triangles)
    {
        BUILD_MODEL model = {.objectFlags = objectFlags | VQD_OBJECTS_NAMED};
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
    std::string WriteModel(const std::string& name, const BUILD_MODEL& model)
    {
        std::string octree;
        BUILD_octree(model.objects, octree);
        writeFile(name + ".smd", octree);
        return Write(name, BUILD_modelFile(model));
    }
    VQ_CONTEXT_STD_SCENE* LoadScene(const BUILD_MODEL& model)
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
