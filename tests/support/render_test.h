/// Tests of drawing derive from RenderTest: the render library is open, in a window of 64 x 48 pixels that nobody sees.
/// Its end checks that everything was released.
#pragma once

#include "base/messages/messages.h"
#include "platform/d3d9/testing.h"
#include "platform/window/window.h"
#include "render/device/device.h"
#include "render/drawing/drawing.h"
#include "render/textures/textures.h"
#include "tests/support/platform_test.h"
#include "tests/support/render_library.h"

class RenderTest : public PlatformTest
{
protected:
    static constexpr int WIDTH = 64, HEIGHT = 48;
    static constexpr uint32_t BLACK = 0xFF000000, WHITE = 0xFFFFFFFF, RED = 0xFFFF0000, GREEN = 0xFF00FF00,
                              BLUE = 0xFF0000FF;

    RenderTest()
    {
        const std::string white = writeFile("white.tga", makeTga(1, 1, {WHITE}));
        writeFile("default.tga", makeTga(1, 1, {RED}));
        m_isOpen = openRenderLibrary(white.substr(0, white.rfind('/')), WIDTH, HEIGHT);
        EXPECT_TRUE(m_isOpen);
    }
    ~RenderTest() override
    {
        EXPECT_EQ(D3DTEST_getOpenGLError(), 0u);
        clearLog();
        VQLIB_close();
        EXPECT_THAT(log(), testing::Not(testing::HasSubstr("never released")));
    }

    /// What a window does whose border is dragged.
    static void ResizeWindow(int32_t width, int32_t height)
    {
        WINDOW_setPicture(width, height, false);
        const int32_t area[] = {0, 0, width, height};
        MSG_send("SYSMSG_VIDEO_RESIZE", area);
    }

    /// A texture of the test's own; texels row by row from the top.
    VQ_Texture* LoadTexture(const std::string& name, uint16_t width, uint16_t height,
                            const std::vector<uint32_t>& texels)
    {
        writeFile(name + ".tga", makeTga(width, height, texels));
        return VQ_DB_getTexture(("$(VQ)/" + name).c_str());
    }

    /// The frame as it is now, row by row from the top.
    std::vector<uint32_t> ReadFrame() { return D3DTEST_readSurface(VQ_RENDER_getFrameColour()); }

    using COUNTS = std::vector<uintptr_t>;
    /// What the calls draw from vertex buffers: the number of primitives each time.
    template<class CALLS>
    COUNTS ListDrawn(CALLS draw)
    {
        D3DTEST_startRecording(g_device.d3d);
        draw();
        COUNTS counts;
        for (const D3D_CALL& call : D3DTEST_getCalls(g_device.d3d)) {
            if (call.name == "DrawPrimitive")
                counts.push_back(call.value);
        }
        return counts;
    }

    bool m_isOpen;
};
