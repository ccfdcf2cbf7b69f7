/*
 * Sets up what particle tests need: an open immediate buffer, a context chain with one context,
 * the particle code and a camera. The constructor opens them in that order, and the destructor
 * shuts the particle code down before it frees the camera that code was given. Effects begin as
 * operator lines, which become effect text, then a file, then a loaded group; Update then steps
 * them frame by frame.
 */
#pragma once
#include "tests/support/render_test.h"

#include "render/cameras/cameras.h"
#include "render/contexts/contexts.h"
#include "render/immediate/immediate.h"
#include "render/particles/particles.h"

class ParticlesTest : public RenderTest
{
protected:
    ParticlesTest()
    {
        VQ_IMMEDIATE_open({.handles = 4000, .temporaryBytes = 2 * 8'000'000, .persistentBytes = 0}, {.handles = 1}, 16);
        VQ_CONTEXT_openChain();
        VQ_CONTEXT_create("World");
        VQPE_init(1 << 20, nullptr, 0);
        m_camera = VQ_CAMERA_init(vqResources.cameras.New<VQ_Camera>(), 1.5f, 0, 1, 100, false);
        // The last row is the position, so the camera stands at z = -10 with unturned axes.
        m_camera->matrix = {{{1, 0, 0, 0}, {0, 1, 0, 0}, {0, 0, 1, 0}, {0, 0, -10, 1}}};
        VQPE_setCamera(m_camera);
    }
    ~ParticlesTest() override
    {
        VQPE_shutdown();
        VQ_CAMERA_destroy(m_camera);
        vqResources.cameras.freeResource(m_camera);
        VQ_CONTEXT_closeAll();
        VQ_IMMEDIATE_close();
    }

    VQPE_GROUP* Load(const std::string& text) { return VQPE_loadFile(writeFile("effect.pea", text)); }

    /// Text for a running system with these operators; a line each, without "addpop type:".
    static std::string DescribeSystem(const std::string& operators, const std::string& parameters = "count:100")
    {
        std::string text = "group name:g enabled:1\nnewsystem enabled:1 " + parameters + "\n";
        for (size_t begin = 0; begin < operators.size();) {
            // The min turns npos into the end of the text, so a last line without a newline is
            // taken whole. begin then becomes size + 1, which ends the loop.
            const size_t end = std::min(operators.find('\n', begin), operators.size());
            text += "addpop type:" + operators.substr(begin, end - begin) + "\n";
            begin = end + 1;
        }
        return text;
    }
    // DescribeSystem writes one system, so the head of the list is the one described; null means
    // the file was not loaded.
    VQPE_SYSTEM* MakeSystem(const std::string& operators, const std::string& parameters = "count:100")
    {
        const VQPE_GROUP* group = Load(DescribeSystem(operators, parameters));
        return group ? group->systems : nullptr;
    }

    static void Update(int passes, float timeStep = 1)
    {
        for (int i = 0; i < passes; ++i) {
            VQ_IMMEDIATE_newFrame();
            VQPE_update(timeStep);
        }
    }

    VQ_Camera* m_camera;
};
