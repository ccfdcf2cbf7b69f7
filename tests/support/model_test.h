/// Tests that load model files derive from ModelTest.
#pragma once
#include "render/database/database.h"
#include "render/immediate/immediate.h"
#include "render/models/models.h"
#include "render/textures/textures.h"
#include "tests/support/render_test.h"
#include "tests/support/sample_model.h"

class ModelTest : public RenderTest
{
protected:
    /// Writes a file that only this test knows, and returns its name without the extension.
    std::string Write(const std::string& name, const std::string& image)
    {
        const std::string file = writeFile(name + ".vqd", image);
        return file.substr(0, file.size() - 4);
    }
    VQ_MODEL* Load(const std::string& name, const BUILD_MODEL& model, uint32_t loadFlags = VQ_LOAD_MODEL)
    {
        const VQ_VQD_INFO* info = VQ_DB::loadVQD(Write(name, BUILD_modelFile(model)).c_str(), loadFlags);
        return info ? info->model : nullptr;
    }
    /// An immediate batch that covers the middle, whatever was drawn before it.
    static void AddImmediate(bool isOfScreen, int32_t priority, D3DCOLOR colour)
    {
        VQ_RS_reset();
        VQ_RS_setTexBlend(0, VQ_TEX_BLEND_OFF);
        VQ_RS_zTestOff();
        ASSERT_TRUE(VQ_IMMEDIATE_beginTemporary(VQ_IMMEDIATE_TRIANGLE_LIST, isOfScreen, 6, 1, nullptr, priority, 0,
                                                nullptr, false));
        VQ_IMMEDIATE_rectangle({-1, 1, 1, -1}, 1, {}, colour);
        VQ_IMMEDIATE_end();
    }
};
