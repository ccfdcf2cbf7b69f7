/*
 * Lets a second thread load, instance and clean up two models while the main thread draws the same
 * ones and cleans up too. Both threads go by name through the database and have to accept null,
 * because the other's cleanup can free a model between any two calls. Once s_isOver is set, the
 * main thread waits for the loader to finish, and only then checks that a last cleanup leaves
 * nothing behind.
 */
#include <atomic>

#include "base/threads/threads.h"
#include "render/cameras/cameras.h"
#include "render/materials/materials.h"
#include "render/state/devicestate.h"
#include "tests/support/model_test.h"

namespace {

/// Two models that share a texture and a material, and a loader that reads them again and again.
class LoadingThreadTest : public ModelTest
{
protected:
    LoadingThreadTest()
    {
        const std::string texture = writeFile("shared.tga", makeTga(4, 4, std::vector<uint32_t>(16, GREEN)));
        BUILD_MODEL model = makeSampleModel();
        model.textures = {texture.substr(0, texture.size() - 4)};
        // The address gives the index, 0 or 1. The names are complete before the thread starts and
        // are only read afterwards, so they need no lock.
        for (std::string& name : s_names)
            name = Write("loaded" + std::to_string(&name - s_names), BUILD_modelFile(model));
    }

    static uint32_t KeepLoading(void*)
    {
        while (!s_isOver) {
            for (const std::string& name : s_names) {
                VQ_DB::loadVQD(name.c_str(), VQ_LOAD_MODEL);
                // The model just loaded may be gone again, freed by the main thread.
                if (VQ_MODEL* model = VQ_DB_createModelInstance(name.c_str()))
                    VQ_DB_deleteModel(model);
            }
            // Cleaning up every eighth round only lets some loads find the model still there and
            // others read the file again.
            if (++s_loads % 8 == 0)
                VQ_DB_cleanup(false);
        }
        return 0;
    }

    // Static because the thread function has no fixture object to reach them through.
    static inline std::string s_names[2];
    static inline std::atomic<bool> s_isOver;
    static inline std::atomic<uint32_t> s_loads;
};

}  // namespace

TEST_F(LoadingThreadTest, TheMainThreadDrawsAndCleansUpMeanwhile)
{
    VQ_Camera* camera = VQ_CAMERA_init(vqResources.cameras.New<VQ_Camera>(), 1, 0, 0.1f, 100, true);
    THREAD* thread = THREAD_createDefault(KeepLoading, "Scene Load");
    uint32_t drawn = 0;
    // Goes on past 2000 frames if no model could be drawn until then, so the pixel check has run
    // on something or the loop has not ended.
    for (uint32_t frame = 0; frame < 2000 || !drawn; ++frame) {
        // The instance holds a reference, which keeps the model alive through cleanups on either
        // thread until it is deleted below.
        VQ_MODEL* model = VQ_DB_createModelInstance(s_names[frame % 2].c_str());
        if (model) {
            VQ_MODEL_getMtxLink(model)->local.m[3][2] = 4;
            VQ_MTXLINK_updateHierarchy(VQ_MODEL_getMtxLink(model));
            _D3D_VQ_RENDER_resetState();
            ASSERT_TRUE(VQ_RENDER_beginCamera(camera));
            VQ_MODEL_draw(model, camera);
            if (frame % 16 == 0) {
                EXPECT_EQ(ReadFrame()[HEIGHT / 2 * WIDTH + WIDTH / 2], GREEN);
            }
            VQ_DB_deleteModel(model);
            ++drawn;
        }
        if (frame % 4 == 0)
            VQ_DB_cleanup(false);
    }
    s_isOver = true;
    while (!THREAD_isFinished(thread))
        THREAD_sleep(1);
    THREAD_setDestroy(thread);
    EXPECT_GT(s_loads, 10u);

    VQ_DB_cleanup(false);
    for (const std::string& name : s_names)
        EXPECT_EQ(VQ_DB_getVQD(name.c_str(), false), nullptr);
    EXPECT_EQ(vqResources.materials.first(), nullptr);
    VQ_CAMERA_destroy(camera);
    vqResources.cameras.freeResource(camera);
}
