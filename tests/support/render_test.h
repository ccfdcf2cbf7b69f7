/// Tests of drawing derive from RenderTest: the render library is open, in a window of 64 x 48 pixels that nobody sees.
/// Its end checks that everything was released.
#pragma once
#include <array>
#include <string>
#include <vector>

#include "base/startup/environment.h"
#include "base/startup/videomode.h"
#include "platform/d3d9/testing.h"
#include "render/device/device.h"
#include "render/drawing/drawing.h"
#include "render/library/library.h"
#include "tests/support/platform_test.h"

/// A TGA file with 32 bits a pixel, row by row from the top; colours as 0xAARRGGBB.
inline std::string makeTga(uint16_t width, uint16_t height, const std::vector<uint32_t>& pixels)
{
    std::string file("\0\0\2\0\0\0\0\0\0\0\0\0", 12);
    for (const uint16_t side : {width, height})
        file.append({static_cast<char>(side), static_cast<char>(side >> 8)});
    file.append("\x20\x28");
    file.append(reinterpret_cast<const char*>(pixels.data()), pixels.size() * sizeof(uint32_t));
    return file;
}

class RenderTest : public PlatformTest
{
protected:
    static constexpr int WIDTH = 64, HEIGHT = 48;
    static constexpr uint32_t BLACK = 0xFF000000, WHITE = 0xFFFFFFFF, RED = 0xFFFF0000, GREEN = 0xFF00FF00,
                              BLUE = 0xFF0000FF;

    RenderTest()
    {
        const VQLIB_CONFIG config = {.poolSize = 16 << 20};
        static const bool s_configured = VQLIB_config(&config);
        EXPECT_TRUE(s_configured);
        const std::string white = writeFile("white.tga", makeTga(1, 1, {WHITE}));
        writeFile("default.tga", makeTga(1, 1, {RED}));
        ENV_addVar("VQ", white.substr(0, white.rfind('/')).c_str());
        const VIDMODE mode = {.width = WIDTH, .height = HEIGHT, .bpp = 32, .flags = VIDMODE_WINDOWED};
        VIDMODE_setCurrent(&mode);
        m_isOpen = VQLIB_open();
        EXPECT_TRUE(m_isOpen);
    }
    ~RenderTest() override
    {
        EXPECT_EQ(D3DTEST_getOpenGLError(), 0u);
        clearLog();
        VQLIB_close();
        EXPECT_THAT(log(), testing::Not(testing::HasSubstr("never released")));
    }

    /// The frame as it is now, row by row from the top.
    std::vector<uint32_t> ReadFrame() { return D3DTEST_readSurface(VQ_RENDER_getFrameColour()); }

    /// What the calls draw from vertex buffers: the number of primitives each time.
    template<class CALLS>
    std::vector<uintptr_t> ListDrawn(CALLS draw)
    {
        D3DTEST_startRecording(g_device.d3d);
        draw();
        std::vector<uintptr_t> counts;
        for (const D3D_CALL& call : D3DTEST_getCalls(g_device.d3d)) {
            if (call.name == "DrawPrimitive")
                counts.push_back(call.value);
        }
        return counts;
    }

    bool m_isOpen;
};
