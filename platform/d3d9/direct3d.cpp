// The one adapter: the desktop. A picture of any size is scaled to it, so every usual size is offered that fits.
#include "direct3d.h"
#include "device.h"
#include "platform/process/counted.h"

namespace direct3d {

// Answers what a program asks before it has a device, which sizes, formats and abilities there
// are, and then makes the device. The answers come from a fixed table, the size of the desktop and
// the format table behind findFormat, not from the graphics card. Counting and listing modes go
// through the same helper, so that an index below the count always finds a mode as long as the
// desktop keeps its size. CreateDevice checks the parameters first, opens a screen next and hands
// it to the device last, so a failure leaves nothing behind.
struct PICTURE_SIZE {
    UINT width, height;
};
// The order here is the order in which modes are listed; a size added in the middle moves the
// indices after it.
static constexpr PICTURE_SIZE SIZES[] = {
    {640, 480},   {800, 600},   {1024, 768},  {1152, 864},  {1280, 720},  {1280, 800},  {1280, 960},  {1280, 1024},
    {1366, 768},  {1440, 900},  {1600, 900},  {1600, 1200}, {1680, 1050}, {1920, 1080}, {1920, 1200}, {2560, 1080},
    {2560, 1440}, {2560, 1600}, {3440, 1440}, {3840, 2160},
};
// The only format that has modes; for any other the count is 0, and no device type is offered for
// such a display.
static constexpr D3DFORMAT DESKTOP_FORMAT = D3DFMT_X8R8G8B8;
static constexpr UINT DESKTOP_RATE = 60;

D3DCAPS9 describeCaps()
{
    // Members that are not named become 0, so whatever is not listed counts as not offered.
    return {
        .Caps2 = D3DCAPS2_FULLSCREENGAMMA,
        .DevCaps = D3DDEVCAPS_HWTRANSFORMANDLIGHT,
        .SrcBlendCaps = 0x3FF,  // Every D3DBLEND.
        .TextureCaps = 0x804,   // Alpha and cubes; any size.
        .TextureAddressCaps = 0x1F,
        .TextureOpCaps = 0x100125F,  // A bit for each D3DTEXTUREOP, from D3DTOP_DISABLE on.
        .MaxTextureBlendStages = STAGE_COUNT,
        .MaxSimultaneousTextures = STAGE_COUNT,
        .MaxStreams = STREAM_COUNT,
        .VertexShaderVersion = D3DVS_VERSION(2, 0),
        .PixelShaderVersion = D3DPS_VERSION(2, 0),
    };
}

class DIRECT3D final : public COUNTED<IDirect3D9>
{
public:
    UINT GetAdapterCount() override { return 1; }
    HRESULT GetAdapterIdentifier(UINT adapter, DWORD flags, D3DADAPTER_IDENTIFIER9* identifier) override;
    UINT GetAdapterModeCount(UINT adapter, D3DFORMAT format) override;
    HRESULT EnumAdapterModes(UINT adapter, D3DFORMAT format, UINT index, D3DDISPLAYMODE* mode) override;
    HRESULT GetAdapterDisplayMode(UINT adapter, D3DDISPLAYMODE* mode) override;
    HRESULT CheckDeviceType(UINT adapter, D3DDEVTYPE type, D3DFORMAT display, D3DFORMAT backBuffer,
                            BOOL windowed) override;
    HRESULT CheckDeviceFormat(UINT adapter, D3DDEVTYPE type, D3DFORMAT display, DWORD usage, D3DRESOURCETYPE resource,
                              D3DFORMAT format) override;
    HRESULT CheckDepthStencilMatch(UINT adapter, D3DDEVTYPE type, D3DFORMAT display, D3DFORMAT target,
                                   D3DFORMAT depth) override;
    HRESULT GetDeviceCaps(UINT adapter, D3DDEVTYPE type, D3DCAPS9* caps) override;
    HRESULT CreateDevice(UINT adapter, D3DDEVTYPE type, HWND focus, DWORD behaviour, D3DPRESENT_PARAMETERS* parameters,
                         IDirect3DDevice9** device) override;
};

HRESULT DIRECT3D::GetAdapterIdentifier(UINT adapter, DWORD, D3DADAPTER_IDENTIFIER9* identifier)
{
    *identifier = {.Driver = "OpenGL", .Description = "OpenGL 4.5"};
    // The structure is filled in even for a wrong adapter; only the result tells. The single
    // adapter has the number 0.
    return adapter ? D3DERR_INVALIDCALL : D3D_OK;
}

HRESULT DIRECT3D::GetAdapterDisplayMode(UINT adapter, D3DDISPLAYMODE* mode)
{
    // Asked anew on each call, so a change of the desktop's size shows at once.
    const UINT width = GetSystemMetrics(SM_CXSCREEN), height = GetSystemMetrics(SM_CYSCREEN);
    *mode = {width, height, DESKTOP_RATE, DESKTOP_FORMAT};
    return adapter ? D3DERR_INVALIDCALL : D3D_OK;
}

/// What fits the desktop, and the desktop's own size last.
static std::vector<D3DDISPLAYMODE> listModes(const D3DDISPLAYMODE& desktop)
{
    std::vector<D3DDISPLAYMODE> modes;
    for (const auto& [width, height] : SIZES) {
        // Left out here because the desktop's size is added at the end; otherwise it would be
        // listed twice.
        const bool isSame = width == desktop.Width && height == desktop.Height;
        // Both sides must fit. On a desktop of 1920 by 1080, 1600 by 1200 drops out for its height
        // while 1680 by 1050 stays; 12 sizes pass, and the desktop itself makes 13.
        if (width <= desktop.Width && height <= desktop.Height && !isSame)
            modes.push_back({width, height, desktop.RefreshRate, desktop.Format});
    }
    // Added without a test, so the list is never empty, even on a desktop smaller than all sizes
    // in the table or of an unusual shape.
    modes.push_back(desktop);
    return modes;
}

UINT DIRECT3D::GetAdapterModeCount(UINT adapter, D3DFORMAT format)
{
    D3DDISPLAYMODE desktop;
    const bool hasModes = SUCCEEDED(GetAdapterDisplayMode(adapter, &desktop)) && format == DESKTOP_FORMAT;
    return hasModes ? listModes(desktop).size() : 0;
}

HRESULT DIRECT3D::EnumAdapterModes(UINT adapter, D3DFORMAT format, UINT index, D3DDISPLAYMODE* mode)
{
    // Covers a wrong adapter and a wrong format too, because the count is 0 for them and no index
    // is below 0. The caller's structure is not touched then.
    if (index >= GetAdapterModeCount(adapter, format))
        return D3DERR_INVALIDCALL;
    // The caller's structure first holds the desktop and is then overwritten with the mode; the
    // list is complete before that happens.
    GetAdapterDisplayMode(adapter, mode);
    *mode = listModes(*mode)[index];
    return D3D_OK;
}

/// There is no reference device: every format is refused for it.
HRESULT DIRECT3D::CheckDeviceType(UINT adapter, D3DDEVTYPE type, D3DFORMAT display, D3DFORMAT backBuffer, BOOL)
{
    const PICTURE_FORMAT* const format = findFormat(backBuffer);
    // The test for a null format has to stand before the two that look into it.
    const bool isGood = !adapter && type == D3DDEVTYPE_HAL && display == DESKTOP_FORMAT && format && !format->isDepth &&
                        !format->IsCompressed();
    return isGood ? D3D_OK : D3DERR_NOTAVAILABLE;
}

HRESULT DIRECT3D::CheckDeviceFormat(UINT adapter, D3DDEVTYPE type, D3DFORMAT, DWORD usage, D3DRESOURCETYPE,
                                    D3DFORMAT format)
{
    const PICTURE_FORMAT* const row = findFormat(format);
    const bool isDepth = usage & D3DUSAGE_DEPTHSTENCIL;
    // Depth formats pass only when depth use is asked for, and other formats only when it is not.
    // A compressed format can be sampled but not drawn into.
    const bool isGood = !adapter && type == D3DDEVTYPE_HAL && row && row->isDepth == isDepth &&
                        !(usage & D3DUSAGE_RENDERTARGET && row->IsCompressed());
    return isGood ? D3D_OK : D3DERR_NOTAVAILABLE;
}

HRESULT DIRECT3D::CheckDepthStencilMatch(UINT adapter, D3DDEVTYPE type, D3DFORMAT display, D3DFORMAT, D3DFORMAT depth)
{
    // Any depth format goes with any target, so the target's format is not looked at.
    return CheckDeviceFormat(adapter, type, display, D3DUSAGE_DEPTHSTENCIL, D3DRTYPE_SURFACE, depth);
}

HRESULT DIRECT3D::GetDeviceCaps(UINT adapter, D3DDEVTYPE, D3DCAPS9* caps)
{
    *caps = describeCaps();
    return adapter ? D3DERR_INVALIDCALL : D3D_OK;
}

HRESULT DIRECT3D::CreateDevice(UINT adapter, D3DDEVTYPE type, HWND, DWORD, D3DPRESENT_PARAMETERS* parameters,
                               IDirect3DDevice9** device)
{
    *device = nullptr;
    // Comes before the screen is made, so a refusal opens nothing. The caller's pointer is null
    // already and stays so on each failure.
    if (adapter || type != D3DDEVTYPE_HAL || FAILED(DEVICE::CheckParameters(*parameters)))
        return D3DERR_INVALIDCALL;
    auto screen = std::make_unique<SCREEN>();
    // On this way out the unique_ptr destroys the screen again.
    if (!screen->IsReady())
        return D3DERR_NOTAVAILABLE;
    *device = new DEVICE(std::move(screen), *parameters);
    return D3D_OK;
}

}  // namespace direct3d

IDirect3D9* Direct3DCreate9(UINT version)
{
    // A program built with headers of another version gets null instead of an object whose methods
    // it might call wrongly.
    return version == D3D_SDK_VERSION ? new direct3d::DIRECT3D : nullptr;
}
