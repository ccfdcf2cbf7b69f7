// What the device makes of adapters that no test machine has.
#include <algorithm>
#include <iterator>
#include <vector>

#include "base/startup/videomode.h"
#include "render/device/device_local.h"
#include "tests/support/platform_test.h"

namespace {

// A Direct3D object that answers from its three fields instead of a driver. It reports one adapter
// and cannot create a device, so it serves only for the search for modes and formats.
struct SAMPLE_ADAPTER : IDirect3D9 {
    std::vector<D3DDISPLAYMODE> modes;
    // CheckDeviceType returns this for hardware devices without looking at its windowed argument,
    // so a full screen has to be accepted without its consent.
    bool canRenderWindowed = true;
    D3DFORMAT depthFormat = D3DFMT_D24S8;

    // The counts are constant because the fixture owns the object, and releasing it must not
    // delete it.
    ULONG AddRef() override { return 1; }
    ULONG Release() override { return 1; }
    UINT GetAdapterCount() override { return 1; }
    HRESULT GetAdapterIdentifier(UINT, DWORD, D3DADAPTER_IDENTIFIER9*) override { return D3D_OK; }
    UINT GetAdapterModeCount(UINT, D3DFORMAT format) override
    {
        return std::ranges::count(modes, format, &D3DDISPLAYMODE::Format);
    }
    HRESULT EnumAdapterModes(UINT, D3DFORMAT format, UINT index, D3DDISPLAYMODE* mode) override
    {
        // The index counts only modes of the format asked for, in step with GetAdapterModeCount.
        // It is not checked and must be below that count.
        std::vector<D3DDISPLAYMODE> found;
        std::ranges::copy_if(modes, std::back_inserter(found), [=](const auto& m) { return m.Format == format; });
        *mode = found[index];
        return D3D_OK;
    }
    // The last mode listed is that of the desktop, so modes must not be empty when this is called.
    HRESULT GetAdapterDisplayMode(UINT, D3DDISPLAYMODE* mode) override
    {
        *mode = modes.back();
        return D3D_OK;
    }
    HRESULT CheckDeviceType(UINT, D3DDEVTYPE type, D3DFORMAT, D3DFORMAT, BOOL) override
    {
        return type == D3DDEVTYPE_HAL && canRenderWindowed ? D3D_OK : D3DERR_NOTAVAILABLE;
    }
    HRESULT CheckDeviceFormat(UINT, D3DDEVTYPE type, D3DFORMAT, DWORD, D3DRESOURCETYPE, D3DFORMAT format) override
    {
        return type == D3DDEVTYPE_HAL && format == depthFormat ? D3D_OK : D3DERR_NOTAVAILABLE;
    }
    HRESULT CheckDepthStencilMatch(UINT, D3DDEVTYPE, D3DFORMAT, D3DFORMAT, D3DFORMAT) override { return D3D_OK; }
    HRESULT GetDeviceCaps(UINT, D3DDEVTYPE, D3DCAPS9* caps) override
    {
        *caps = {.DevCaps = D3DDEVCAPS_HWTRANSFORMANDLIGHT | D3DDEVCAPS_PUREDEVICE,
                 .MaxTextureBlendStages = 4,
                 .MaxStreams = 8,
                 .VertexShaderVersion = D3DVS_VERSION(1, 1)};
        return D3D_OK;
    }
    HRESULT CreateDevice(UINT, D3DDEVTYPE, HWND, DWORD, D3DPRESENT_PARAMETERS*, IDirect3DDevice9**) override
    {
        return E_FAIL;
    }
};

class AdapterTest : public PlatformTest
{
protected:
    AdapterTest()
    {
        // Replaces the global device by an empty one that points to the adapter in this fixture.
        // The destructor clears it again before the adapter is gone.
        g_device = {};
        g_device.direct3d = &adapter;
        g_device.depthFormat = D3DFMT_D24S8;
        SetMode(1024, 768, 0);
    }
    ~AdapterTest() override { g_device = {}; }

    void SetMode(int32_t width, int32_t height, uint32_t flags)
    {
        const VIDMODE mode = {.width = width, .height = height, .bpp = 32, .flags = flags};
        VIDMODE_setCurrent(&mode);
    }
    // Returns a copy of the app's list and keeps the outcome in result, for tests that expect the
    // search to fail. Without modes the range is empty.
    std::vector<VQ_D3D_MODE> FindModes()
    {
        uint32_t count = 0;
        const VQ_D3D_MODE* modes = nullptr;
        result = app.findAdaptersAndDisplayModes(&count, &modes, 0);
        return {modes, modes + count};
    }

    SAMPLE_ADAPTER adapter;
    static inline VQ_D3DApp app;
    HRESULT result = D3D_OK;
};

}  // namespace

TEST_F(AdapterTest, EverySizeOnceAndNoneLostToRefreshRates)
{
    // Gives 97 widths, (2560 - 640) / 20 + 1, at five rates each. These 485 entries must shrink to
    // 97, with the widest still among them.
    for (UINT width = 640; width <= 2560; width += 20)
        for (const UINT rate : {50, 60, 75, 100, 120})
            adapter.modes.push_back({width, 768, rate, D3DFMT_X8R8G8B8});
    const std::vector<VQ_D3D_MODE> modes = FindModes();
    ASSERT_EQ(modes.size(), 97u);
    EXPECT_EQ(modes.back().width, 2560u);
    // Expected without the pure device flag, although the adapter offers that as well.
    EXPECT_EQ(modes.back().behaviour, D3DCREATE_HARDWARE_VERTEXPROCESSING);
    // The widths go from 1020 to 1040, so 1024 itself is not in the list.
    EXPECT_EQ(modes[app.getDevice().currentMode].width, 1040u) << "the first with room for 1024";
}

TEST_F(AdapterTest, A16BitListOnlyWithoutAnother)
{
    // The smaller one is never listed. The 16-bit mode of 640 x 480 is, until a 32-bit mode joins
    // and takes its place.
    const D3DDISPLAYMODE small = {640, 480, 60, D3DFMT_R5G6B5}, tiny = {320, 240, 60, D3DFMT_R5G6B5};
    VQ_D3D_MENU_MODE listed[8];
    adapter.modes = {tiny, small};
    ASSERT_EQ(app.listDisplayModes(listed, 8), 1u);
    EXPECT_EQ(listed[0].bitsPerPixel, 16);
    adapter.modes = {tiny, small, {800, 600, 60, D3DFMT_X8R8G8B8}};
    ASSERT_EQ(app.listDisplayModes(listed, 8), 1u);
    EXPECT_EQ(listed[0].width, 800);
}

TEST_F(AdapterTest, WithoutAWindowOnlyTheWholeScreenWillDo)
{
    adapter.modes = {{1024, 768, 60, D3DFMT_X8R8G8B8}};
    // Asking for a window now fails, while the same size succeeds as a full screen.
    adapter.canRenderWindowed = false;
    FindModes();
    EXPECT_TRUE(FAILED(result)) << "a window was asked for";
    SetMode(1024, 768, VIDMODE_FULLSCREEN);
    EXPECT_EQ(FindModes().size(), 1u);
    EXPECT_EQ(result, D3D_OK);

    adapter.depthFormat = D3DFMT_D24X4S4;  // too little stencil
    FindModes();
    EXPECT_TRUE(FAILED(result));
}
