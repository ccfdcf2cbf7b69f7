/*
 * Opens the immediate buffers and clears the screen to black before each debug drawing test, and
 * closes the buffers afterwards. ReadScreen first renders what was queued for the screen, then
 * returns the pixels.
 */
#pragma once
#include "tests/support/render_test.h"

#include "render/immediate/immediate.h"
#include "render/state/devicestate.h"

class DebugDrawTest : public RenderTest
{
protected:
    DebugDrawTest()
    {
        VQ_IMMEDIATE_open({.handles = 1}, {.handles = 16, .temporaryBytes = 2 * 40000, .persistentBytes = 80000}, 4);
        VQ_RENDER_beginFrame();
        ClearFrame();
    }
    ~DebugDrawTest() override { VQ_IMMEDIATE_close(); }

    void ClearFrame()
    {
        VQ_RENDER_beginCamera(nullptr);
        VQ_RENDER_clear(0, 0, 0, 1, 1, 1);
    }

    std::vector<uint32_t> ReadScreen()
    {
        VQ_IMMEDIATE_render(nullptr, nullptr, true, false);
        return ReadFrame();
    }
};
