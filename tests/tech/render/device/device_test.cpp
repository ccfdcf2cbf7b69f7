/*
 * Changes the mode, resizes the window and loses the device, then checks that the Direct3D device
 * recovers with all its resources. The fixture creates one surface that follows the screen, one of
 * fixed size and a texture made from the first, and ExpectWhole compares them and the number of
 * resources with what they should be. Changes take effect in VQ_DEVICE_checkLost, which the tests
 * call directly or leave to the frames they render. It returns false as long as the device cannot
 * be used.
 */
#include "tests/support/render_test.h"

#include <semaphore>
#include <thread>

#include "base/threads/threads.h"
#include "render/cameras/cameras.h"
#include "render/contexts/contexts.h"
#include "render/device/device_local.h"
#include "render/immediate/immediate.h"
#include "render/state/devicestate.h"
#include "render/surfaces/surfaces.h"

namespace {

// Flags of 0 ask for the full screen. The tests let VQ_DEVICE_checkLost or a frame follow, which
// brings the device up to date.
void setMode(int32_t width, int32_t height, uint32_t flags)
{
    VIDMODE mode = {.width = width, .height = height, .bpp = 32, .flags = flags};
    VIDMODE_change(&mode);
}

// Covers the whole picture in green, so that a pixel of another colour gives away a frame drawn
// with the wrong size or not at all.
void drawSquare(VQ_CONTEXT* context)
{
    VQ_CONTEXT_clear();
    VQ_RS_reset();
    if (!VQ_IMMEDIATE_beginTemporary(VQ_IMMEDIATE_TRIANGLE_STRIP, true, 4, 0, nullptr, 0, 0, nullptr, false))
        return;
    // In the order of a strip: the second and third corners are the edge that both triangles
    // share.
    for (const auto& [x, y] : {std::pair(-1.0f, 1.0f), {1.0f, 1.0f}, {-1.0f, -1.0f}, {1.0f, -1.0f}}) {
        VQ_IMMEDIATE_positionXY(x, y);
        VQ_IMMEDIATE_colour(0, 1, 0, 1);
    }
    VQ_IMMEDIATE_end();
    VQ_IMMEDIATE_render(context, nullptr, true, false);
}

class DeviceTest : public RenderTest
{
protected:
    DeviceTest()
    {
        // Negative sizes are fractions of the screen: -1 is its full width and -2 half its height,
        // as ExpectWhole checks.
        VQ_SURFACEDESC screen = {.flags = 9, .width = -1, .height = -2, .colourFormat = D3DFMT_A8R8G8B8};
        VQ_SURFACEDESC fixed = {.flags = 11,
                                .width = 20,
                                .height = 10,
                                .colourFormat = D3DFMT_A8R8G8B8,
                                .depthFormat = D3DFMT_D24S8};
        m_screen = VQ_SURFACE_create(&screen);
        m_fixed = VQ_SURFACE_create(&fixed);
        m_texture = VQ_TEXTURE_createFromSurface(m_screen, "screen");
        // Counted once everything exists. A later count that is higher means a leak, a lower one a
        // resource that was not created again.
        m_resources = D3DTEST_getResourceCount(g_device.d3d);
    }
    ~DeviceTest() override
    {
        // The texture shares the Direct3D texture of this surface, so the two are separated before
        // either is deleted.
        VQ_SURFACE_detachTexture(m_screen);
        VQ_TEXTURE_delete(m_texture);
        VQ_SURFACE_delete(m_screen);
        VQ_SURFACE_delete(m_fixed);
    }

    /// Nothing was lost or left behind, and the surfaces have the sizes that a picture of this size asks for.
    void ExpectWhole(uint32_t width, uint32_t height)
    {
        EXPECT_EQ(D3DTEST_getResourceCount(g_device.d3d), m_resources);
        EXPECT_EQ(g_device.parameters.BackBufferWidth, width);
        EXPECT_EQ(m_texture->width, width);
        EXPECT_EQ(m_texture->height, height / 2);
        // The surface gets a new Direct3D texture with each reset, and the texture made from it
        // has to follow.
        EXPECT_EQ(m_texture->d3d, m_screen->colourTexture);
        EXPECT_EQ(m_fixed->desc.width, 20);
        for (const VQ_SURFACE* surface : {m_screen, m_fixed}) {
            D3DSURFACE_DESC desc;
            // Asks Direct3D for the real size, as the description alone could be up to date while
            // the surface is not.
            surface->colour->GetDesc(&desc);
            EXPECT_EQ(desc.Width, static_cast<UINT>(surface->desc.width));
        }
        EXPECT_TRUE(m_fixed->depth);
        EXPECT_TRUE(vq.whiteTexture->d3d);
    }

    VQ_SURFACE *m_screen, *m_fixed;
    VQ_Texture* m_texture;
    size_t m_resources;
};

}  // namespace

TEST_F(DeviceTest, FullScreenAndBackLosesNothing)
{
    ExpectWhole(WIDTH, HEIGHT);
    setMode(WIDTH, HEIGHT, 0);
    EXPECT_TRUE(VQ_DEVICE_checkLost());
    EXPECT_FALSE(g_device.parameters.Windowed);
    // No display mode is as small as the test window, so the size is read from the device instead
    // of being taken from the request.
    const UINT width = g_device.parameters.BackBufferWidth;
    EXPECT_GE(width, 640u);
    ExpectWhole(width, g_device.parameters.BackBufferHeight);

    // Asks for the size of the full screen, yet the window comes back with the one it had before.
    setMode(width, g_device.parameters.BackBufferHeight, VIDMODE_WINDOWED);
    EXPECT_TRUE(VQ_DEVICE_checkLost());
    EXPECT_TRUE(g_device.parameters.Windowed);
    ExpectWhole(WIDTH, HEIGHT);
}

TEST_F(DeviceTest, TheDeviceFollowsAWindowThatHasSettled)
{
    // One that has its former size again needs nothing.
    clearLog();
    // Each size differs from the last or equals the device's own, so no reset happens and the log
    // stays empty.
    for (const auto& [width, height] : {std::pair(WIDTH, HEIGHT), {100, 50}, {WIDTH, HEIGHT}, {WIDTH, HEIGHT}}) {
        ResizeWindow(width, height);
        EXPECT_TRUE(VQ_DEVICE_checkLost());
    }
    EXPECT_EQ(log(), "");

    VQ_Camera* camera = VQ_CAMERA_init(vqResources.cameras.New<VQ_Camera>(), 1.5f, 0, 1, 100, false);
    // A copy, because the camera's own matrix changes with the device.
    const MTX before = *VQ_CAMERA_getProjectionMatrix(camera);
    ResizeWindow(100, 50);
    EXPECT_TRUE(VQ_DEVICE_checkLost());
    // The size has changed again since the last check, so the device waits. Only the third check,
    // which finds 120 x 60 a second time, resets it.
    ResizeWindow(120, 60);
    EXPECT_TRUE(VQ_DEVICE_checkLost());
    EXPECT_EQ(g_device.parameters.BackBufferWidth, static_cast<UINT>(WIDTH));
    EXPECT_TRUE(VQ_DEVICE_checkLost());
    ExpectWhole(120, 60);
    const MTX& after = *VQ_CAMERA_getProjectionMatrix(camera);
    // The ratio of the two scales depends on the picture's shape, which goes from 64 : 48 to 120 :
    // 60.
    EXPECT_NE(after.m[0][0] / after.m[1][1], before.m[0][0] / before.m[1][1]) << "cameras follow the picture's shape";
    VQ_CAMERA_destroy(camera);
    vqResources.cameras.freeResource(camera);

    // While another thread makes resources, the device stays as it is.
    std::binary_semaphore begun(0), ended(0);
    std::thread loader([&] {
        // Holds the lock until the main thread releases ended. Waiting for begun makes sure that
        // it is held before the window changes.
        VQ_DEVICE_lock();
        begun.release();
        ended.acquire();
        VQ_DEVICE_unlock();
    });
    begun.acquire();
    ResizeWindow(WIDTH, HEIGHT);
    // Two checks would be enough for the new size, but while the lock is taken they return at once
    // and change nothing.
    EXPECT_TRUE(VQ_DEVICE_checkLost());
    EXPECT_TRUE(VQ_DEVICE_checkLost());
    ExpectWhole(120, 60);
    ended.release();
    loader.join();
    // One check is enough here, as the size settled during the two before.
    EXPECT_TRUE(VQ_DEVICE_checkLost());
    ExpectWhole(WIDTH, HEIGHT);
}

TEST_F(DeviceTest, TheEndOfADragGivesThePictureTheWindowsSize)
{
    for (const auto& [width, height] : {std::pair(100, 50), {WIDTH, HEIGHT}}) {
        ResizeWindow(width, height);
        // The message applies the new size by itself, without any VQ_DEVICE_checkLost.
        EXPECT_EQ(g_d3dApp->handleWindowMessage(g_device.parameters.hDeviceWindow, WM_EXITSIZEMOVE, 0, 0), 0);
        ExpectWhole(width, height);
    }
}

TEST_F(DeviceTest, ALostDeviceComesBackWithEverything)
{
    // The device refuses two checks before it can be reset, so the third succeeds.
    D3DTEST_loseDevice(g_device.d3d, 2);
    EXPECT_FALSE(VQ_DEVICE_checkLost());
    EXPECT_FALSE(VQ_DEVICE_checkLost());
    EXPECT_TRUE(VQ_DEVICE_checkLost());
    ExpectWhole(WIDTH, HEIGHT);

    // A reset that is refused leaves the resources released until one succeeds.
    IDirect3DTexture9* stranger = nullptr;
    // Direct3D 9 refuses a reset while a resource in the default pool is alive, and the renderer
    // does not know of this one.
    g_device.d3d->CreateTexture(4, 4, 1, D3DUSAGE_RENDERTARGET, D3DFMT_A8R8G8B8, D3DPOOL_DEFAULT, &stranger, nullptr);
    D3DTEST_loseDevice(g_device.d3d, 0);
    EXPECT_FALSE(VQ_DEVICE_checkLost());
    // Frames have to get by without surfaces in the meantime.
    for (int frame = 0; frame < 3; ++frame)
        VQ_CONTEXT_flip();
    EXPECT_FALSE(m_screen->colour);
    stranger->Release();
    EXPECT_TRUE(VQ_DEVICE_checkLost());
    ExpectWhole(WIDTH, HEIGHT);
}

TEST_F(DeviceTest, FramesGoOnThroughEveryChange)
{
    VQ_IMMEDIATE_open({8, 4096, 0}, {8, 4096, 0}, 8);
    // The immediate buffers add resources, so the number that ExpectWhole compares with is taken
    // again.
    m_resources = D3DTEST_getResourceCount(g_device.d3d);
    VQ_CONTEXT_openChain();
    VQ_CONTEXT_select(VQ_CONTEXT_create("picture"));
    VQ_CONTEXT_setRenderFunc(drawSquare);
    VQ_CONTEXT_setClearDepth(1);

    // The lambdas capture nothing, so they convert to plain function pointers. Order matters: each
    // change starts from the state that the one before left.
    const struct { const char* name; void (*change)(); } changes[] = {
        {"nothing",         [] {}},
        {"full screen",     [] { setMode(WIDTH, HEIGHT, 0); }},
        {"a window again",  [] { setMode(WIDTH, HEIGHT, VIDMODE_WINDOWED); }},
        {"another size",    [] { ResizeWindow(100, 70); }},
        {"the size before", [] { ResizeWindow(WIDTH, HEIGHT); }},
        {"a lost device",   [] { D3DTEST_loseDevice(g_device.d3d, 1); }},
        {"another window",  [] { setMode(WIDTH, HEIGHT, VIDMODE_WINDOWED | VIDMODE_REAPPLY); }},
    };
    for (const auto& [name, change] : changes) {
        SCOPED_TRACE(name);
        change();
        // No explicit check of the device here: the frames have to notice the change themselves.
        // Four are enough for a resize, which must be seen twice, and for a device that is refused
        // once.
        for (int frame = 0; frame < 4; ++frame) {
            VQ_IMMEDIATE_newFrame();
            VQ_CONTEXT_renderAll();
        }
        const std::vector<uint32_t> pixels = D3DTEST_readSurface(VQ_RENDER_getFrameColour());
        ASSERT_EQ(pixels.size(), size_t{g_device.parameters.BackBufferWidth} * g_device.parameters.BackBufferHeight);
        EXPECT_THAT(pixels, testing::Each(GREEN));
    }
    // The last change also carried VIDMODE_REAPPLY, which must not remain in the current flags.
    EXPECT_EQ(VIDMODE_getFlags(), VIDMODE_WINDOWED);
    ExpectWhole(WIDTH, HEIGHT);
    VQ_CONTEXT_closeAll();
    VQ_IMMEDIATE_close();
}

/// The device keeps its size meanwhile, and its picture is scaled to the window.
TEST_F(DeviceTest, TheWholePictureShowsWhileAWindowIsDragged)
{
    VQ_Viewport right;
    VQ_VIEWPORT_init(&right, VQ_VIEWPORT_TYPE_FULL, 0.5f, 0, 0.5f, 1);
    for (const int width : {WIDTH / 2, WIDTH - 8}) {
        // Each width is seen by one frame only, so the device keeps its 64 columns and the picture
        // is squeezed into 32 and then 56.
        ResizeWindow(width, HEIGHT);
        VQ_CONTEXT_flip();
        VQ_RENDER_clear(1, 0, 0, 1, 1, 0);
        // Limits the second clear to the right half, which leaves red on the left and green on the
        // right.
        _D3D_VQ_RENDER_setTarget(nullptr, &right, nullptr);
        VQ_RENDER_clear(0, 1, 0, 1, 1, 0);
        VQ_RENDER_present();
        const std::vector<uint32_t> shown = D3DTEST_readWindow(g_device.d3d, width, HEIGHT);
        // Looks at the ends of the top row and near its middle. At a width of 32 that is 0, 14, 17
        // and 31; columns 15 and 16 are left out, where scaling may mix the colours. BLACK sets
        // the alpha bits, so alpha is not compared.
        for (const int x : {0, width / 2 - 2, width / 2 + 1, width - 1})
            EXPECT_EQ(shown[x] | BLACK, x < width / 2 ? RED : GREEN) << x << " of " << width;
    }
    // Gives the window its usual size back for the tests that follow.
    ResizeWindow(WIDTH, HEIGHT);
}

TEST_F(DeviceTest, ModesForAFrontEnd)
{
    VQ_D3D_MENU_MODE modes[64];
    const uint32_t count = g_d3dApp->listDisplayModes(modes, 64);
    // The second mode is picked below, so there must be two.
    ASSERT_GE(count, 2u);
    for (uint32_t i = 0; i < count; ++i) {
        EXPECT_GE(modes[i].width, 640);
        EXPECT_EQ(modes[i].bitsPerPixel, 32);
    }
    // The list stops at the room it is given, although there are more modes.
    EXPECT_EQ(g_d3dApp->listDisplayModes(modes, 1), 1u);

    setMode(WIDTH, HEIGHT, 0);
    EXPECT_TRUE(VQ_DEVICE_checkLost());
    g_d3dApp->pickDisplayMode(modes[1]);
    EXPECT_TRUE(VQ_DEVICE_checkLost());
    ExpectWhole(modes[1].width, modes[1].height);
    setMode(WIDTH, HEIGHT, VIDMODE_WINDOWED);
    EXPECT_TRUE(VQ_DEVICE_checkLost());
    ExpectWhole(WIDTH, HEIGHT);
}

TEST_F(DeviceTest, GammaMakesTheWindowBrighterOrDarker)
{
    EXPECT_TRUE(VQ_D3D_hasGamma());
    // A gamma of 0.5 changes nothing, and each quarter away from it shifts every channel by 64,
    // clamped to 0 and 255. At 0.75 the channels 0, 64 and 200 become 64, 128 and 255; at 0.25
    // they become 0, 0 and 136.
    const struct { float gamma; uint32_t shown; } cases[] = {
        {0.75f, 0x4080FF}, {0.25f, 0x000088}, {0.5f, 0x0040C8}};
    for (const auto& [gamma, shown] : cases) {
        VQ_D3D_setGamma(gamma);
        VQ_CONTEXT_flip();
        VQ_RENDER_clear(0, 64.5f / 255, 200.5f / 255, 1, 1, 0);
        VQ_RENDER_present();
        // The mask drops alpha, which the expected values do not contain.
        EXPECT_EQ(D3DTEST_readWindow(g_device.d3d, WIDTH, HEIGHT)[0] & 0xFFFFFF, shown) << gamma;
    }
}

TEST_F(DeviceTest, FormatsHaveNames)
{
    EXPECT_STREQ(VQ_D3D_formatName(D3DFMT_D24S8), "D3DFMT_D24S8");
    // No format has the value 5, so the lookup falls back to the name for unknown ones.
    EXPECT_STREQ(VQ_D3D_formatName(static_cast<D3DFORMAT>(5)), "D3DFMT_UNKNOWN");
}
