/*
 * Feeds damaged model files to the loader and draws whatever it accepts. Both tests take one
 * intact image from makeFullFile; Show writes an altered copy to disk, loads it, draws an instance
 * if the load succeeded, then deletes the lights and cleans up the database so that the next copy
 * starts from the same state. One model loaded by the fixture stays in the database throughout.
 */
#include <cstring>

#include "render/cameras/cameras.h"
#include "render/lights/lights.h"
#include "render/materials/materials.h"
#include "render/state/devicestate.h"
#include "render/texcoords/texcoords.h"
#include "tests/support/model_test.h"

using testing::HasSubstr;

namespace {

/// A file with every kind of block.
std::string makeFullFile()
{
    BUILD_MODEL model = makeSkinnedModel();
    model.localTextures = {"face"};
    model.materials.push_back(makeMaterial("glass", VQD_LOCAL_TEXTURE));
    // A reference into model.materials, so no material may be added while it is in use: that could
    // move the vector's elements.
    MODEL_MATERIAL& glass = model.materials.back();
    glass.data = {VQ_TCMOD_CMD_SCROLL, 0x3F800000, 0, VQ_TCMOD_CMD_ANIM_0, 2, 2, 0x3F800000};
    glass.passes[0].stages[0].dataOffset = 0;
    // Copied after dataOffset is set, so both passes start at word 0 of the data above.
    glass.passes.push_back(glass.passes[0]);
    glass.passes[1].modifier = "PROJRCVR_0_D3D";
    model.objects[0].batches.push_back(makeTriangle("glass"));
    model.objects.push_back({.name = "lid", .batches = {makeTriangle("paint")}});
    model.lights = {
        {.name = "lamp", .isProjector = 1, .type = VQD_LIGHT_SPOT, .angle = 1, .farDistance = 10, .aspect = 1},
        {.name = "sun", .isProjector = 1, .type = VQD_LIGHT_DIRECTIONAL, .angle = 1, .farDistance = 10, .aspect = 1}};
    return BUILD_modelFile(model);
}

class DamagedModelTest : public ModelTest
{
protected:
    DamagedModelTest()
    {
        expectAssertsBehind("damaged");
        m_camera = VQ_CAMERA_init(vqResources.cameras.New<VQ_Camera>(), 1, 0, 0.1f, 100, true);
        m_camera->matrix.m[3][2] = -3;
        VQ_CAMERA_update(m_camera);
        // While this model is kept, the vertex programs of its skin stay loaded.
        const char* const archives[] = {"global/vertex shaders skinning.mfs", nullptr};
        VQ_DB_init(archives, "vertex shaders", "$(GLOBAL)/pixel shaders");
        Load("sound", makeSkinnedModel())->flags |= VQ_MODEL_KEEP;
    }
    ~DamagedModelTest() override
    {
        VQ_CAMERA_destroy(m_camera);
        vqResources.cameras.freeResource(m_camera);
    }

    /// Loads the file and draws what is in it, as the game would. False when it is refused.
    bool Show(const std::string& image)
    {
        // Empties the log so that a message found below comes from this load.
        clearLog();
        const std::string name = Write("damaged", image);
        VQ_VQD_INFO* info = VQ_DB::loadVQD(name.c_str(), VQ_LOAD_SCENE);
        if (info) {
            VQ_MODEL* instance = VQ_DB_createModelInstance(name.c_str());
            VQ_MTXLINK_updateHierarchy(VQ_MODEL_getMtxLink(instance));
            _D3D_VQ_RENDER_beginScene();
            VQ_MODEL_draw(instance, m_camera);
            _D3D_VQ_RENDER_endScene();
            VQ_DB_deleteModel(instance);
        } else {
            EXPECT_THAT(log(), HasSubstr("Failed to load model"));
            EXPECT_EQ(VQ_DB_firstLight(), nullptr);
        }
        while (VQ_DB_firstLight())
            VQ_DB_deleteLight(VQ_DB_firstLight());
        // The instance is gone by now, so nothing refers to the damaged model and its materials go
        // with it.
        VQ_DB_cleanup(false);
        EXPECT_EQ(vqResources.materials.first()->m_br_next, nullptr) << "only that of the kept model is left";
        return info;
    }

    VQ_Camera* m_camera;
};

}  // namespace

TEST_F(DamagedModelTest, FilesThatAreCutShort)
{
    const std::string image = makeFullFile();
    EXPECT_TRUE(Show(image));
    // Steps of 7 put the cuts at every offset within a 4-byte word: sizes 0, 7, 14 and 21 leave
    // remainders 0, 3, 2 and 1.
    for (size_t size = 0; size < image.size(); size += 7)
        EXPECT_FALSE(Show(image.substr(0, size))) << size;
}

TEST_F(DamagedModelTest, WordsThatAreWrong)
{
    constexpr uint32_t WORDS[] = {0, 1, 0x7FFFFFFF, 0x41414141};
    const std::string image = makeFullFile();
    // With a multiple of four the memcpy below stays inside the image even at the last place.
    ASSERT_EQ(image.size() % sizeof(uint32_t), 0u);
    // Each word is replaced twice, by 0xFFFFFFFF and by one of WORDS in turn: place 0 gets 0,
    // place 4 gets 1, and place 16 gets 0 again.
    for (size_t place = 0; place < image.size(); place += sizeof(uint32_t))
        for (const uint32_t word : {0xFFFFFFFF, WORDS[place / sizeof(uint32_t) % std::size(WORDS)]}) {
            SCOPED_TRACE(place);
            std::string damaged = image;
            std::memcpy(&damaged[place], &word, sizeof word);
            // The answer is not checked, since a changed word can leave a file that still loads;
            // the expectations inside Show apply either way.
            Show(damaged);
        }
}
