// Finding adapters, devices and display modes.
#include <algorithm>
#include <iterator>
#include <span>

#include "base/debug/debug.h"
#include "base/startup/videomode.h"
#include "render/device/device_local.h"

namespace {

// Asks Direct3D 9 which adapters, devices and display modes exist and picks those the picture will
// use. enumerate drives the search: describeAdapter fills a slot of m_adapters, describeDevice
// adds a device with its vertex processing, depth formats and sorted modes, and selectAdapter then
// sets the current adapter and device. The findings gathered on the way decide which message
// appears when nothing fits. Modes travel as indices into the device's modes array, from
// chooseMode as well as from the menu list back to pickDisplayMode. The Direct3D queries need
// g_device.direct3d, so createDirect3D has to succeed first.
constexpr uint32_t MINIMUM_DEPTH_BITS = 24, MINIMUM_STENCIL_BITS = 8;
// Both have the top bit set, so FAILED treats them as errors like the system's own codes.
constexpr HRESULT NO_DIRECT3D = static_cast<HRESULT>(0x82000001), NO_ADAPTER = static_cast<HRESULT>(0x82000003);
constexpr D3DFORMAT FORMATS[] = {D3DFMT_X8R8G8B8, D3DFMT_A8R8G8B8, D3DFMT_R5G6B5};

struct DEPTH_FORMAT { D3DFORMAT format; uint32_t depthBits, stencilBits; };
constexpr DEPTH_FORMAT DEPTH_FORMATS[] = {
    {D3DFMT_D16,     16, 0},
    {D3DFMT_D15S1,   15, 1},
    {D3DFMT_D24X8,   24, 0},
    {D3DFMT_D24S8,   24, 8},
    {D3DFMT_D24X4S4, 24, 4},
    {D3DFMT_D32,     32, 0},
};

/// Drivers below these versions are old.
constexpr struct { DWORD vendor; int64_t version; } DRIVERS[] = {
    {0x10DE, 0x0006000E'000A11AB},
    {0x1002, 0x0006000E'000A18D8},
};

constexpr bool VQ_D3D_is32Bit(D3DFORMAT format)
{
    // Relies on the numbering in d3d9.h, where R8G8B8, A8R8G8B8 and X8R8G8B8 are 20 to 22 and the
    // 16-bit formats of the next test follow as 23 to 25.
    return format >= D3DFMT_R8G8B8 && format <= D3DFMT_X8R8G8B8;
}

constexpr bool VQ_D3D_is16Bit(D3DFORMAT format)
{
    return format >= D3DFMT_R5G6B5 && format <= D3DFMT_A1R5G5B5;
}

void showError(const char* text)
{
    MessageBoxA(nullptr, text, VQ_D3D_CAPTION, MB_ICONERROR);
}

/// Every size once, whatever its refresh rates; large formats and small sizes first.
struct MODE_LIST {
    D3DDISPLAYMODE modes[1024];
    uint32_t count = 0;

    explicit MODE_LIST(UINT adapter);
};

bool VQ_D3D_compareModes(const D3DDISPLAYMODE& a, const D3DDISPLAYMODE& b)
{
    // Formats compare by their enum number, so R5G6B5 (23) sorts before X8R8G8B8 (22). The refresh
    // rate takes no part, which makes 800x600 at 60 Hz and at 75 Hz equal for the search in
    // MODE_LIST.
    if (a.Format != b.Format)
        return a.Format > b.Format;
    return a.Width != b.Width ? a.Width < b.Width : a.Height < b.Height;
}

MODE_LIST::MODE_LIST(UINT adapter)
{
    for (const D3DFORMAT format : FORMATS) {
        const UINT available = g_device.direct3d->GetAdapterModeCount(adapter, format);
        // Checking count before each insertion keeps a free element at the end for the shift
        // below; once 1024 modes are stored, further ones are left out.
        for (UINT i = 0; i < available && count < std::size(modes); ++i) {
            D3DDISPLAYMODE mode;
            if (FAILED(g_device.direct3d->EnumAdapterModes(adapter, format, i, &mode)))
                continue;
            const auto end = modes + count;
            const auto place = std::lower_bound(modes, end, mode, VQ_D3D_compareModes);
            // lower_bound returns the first entry that doesn't sort before the new mode. If the
            // new mode doesn't sort before that entry either, the two are equal and this one is a
            // duplicate.
            if (place != end && !VQ_D3D_compareModes(mode, *place))
                continue;
            // Moves the tail up by one, last element first, so that no entry is overwritten before
            // it has been copied.
            std::move_backward(place, end, end + 1);
            *place = mode;
            count++;
        }
    }
}

/// The video mode's own size and format, else the first mode that is large enough.
uint32_t chooseMode(const VQ_D3D_DEVICE& device)
{
    // The result is an index into device.modes. For a wanted size of 1000x700 without an exact
    // match, a list of 800x600, 1024x768 and 1280x1024 in one 32-bit format gives 1024x768.
    const UINT width = VIDMODE_getWidth(), height = VIDMODE_getHeight();
    const auto isExact = [=](const VQ_D3D_MODE& mode) { return mode.width == width && mode.height == height; };
    const auto begin = device.modes, end = begin + device.modeCount;
    const auto find = [&](const auto& test) { return std::find_if(begin, end, test); };

    auto mode = find([&](const VQ_D3D_MODE& m) { return isExact(m) && m.format == g_device.backBufferFormat; });
    // The 32-bit formats must be tried explicitly first, because the list is sorted with R5G6B5 at
    // its front. Within a format the narrowest sufficient mode comes first.
    for (const auto hasDepth : {VQ_D3D_is32Bit, VQ_D3D_is16Bit})
        if (mode == end)
            mode = find(
                [&](const VQ_D3D_MODE& m) { return m.width >= width && m.height >= height && hasDepth(m.format); });
    // Index 0 also stands for no match and for an empty list, so a caller has to look at modeCount
    // to tell them apart.
    return mode == end ? 0 : static_cast<uint32_t>(mode - begin);
}

}  // namespace

HRESULT VQ_D3DApp::createDirect3D()
{
    // The interface is created once and shared by later calls until releaseAll drops it and sets
    // the pointer back to null.
    if (!g_device.direct3d)
        g_device.direct3d = Direct3DCreate9(D3D_SDK_VERSION);
    if (g_device.direct3d)
        return D3D_OK;
    showError("Could not initialize Direct3D. You may\nwant to check that the latest version of\nDirectX is correctly "
              "installed on your\nsystem.  Also make sure that this program\nwas compiled with header files that "
              "match\nthe installed DirectX DLLs.");
    return NO_DIRECT3D;
}

// Leaves count untouched if Direct3D can't be created; zero adapters are reported as a failure,
// too.
HRESULT VQ_D3DApp::countAdapters(uint32_t* count)
{
    if (const HRESULT result = createDirect3D(); FAILED(result))
        return result;
    *count = g_device.direct3d->GetAdapterCount();
    return *count ? D3D_OK : E_FAIL;
}

// Enumerates afresh on each call, which also sets the current adapter, device and mode again from
// the video mode. adapterNumber counts the accepted adapters in m_adapters and isn't a Direct3D
// ordinal. On failure the two outputs keep their old values.
HRESULT VQ_D3DApp::findAdaptersAndDisplayModes(uint32_t* modeCount, const VQ_D3D_MODE** modes, uint32_t adapterNumber)
{
    HRESULT result = createDirect3D();
    if (SUCCEEDED(result))
        result = enumerate();
    if (FAILED(result))
        return result;
    if (!DEBUG_require(adapterNumber < m_adapterCount, "adapterNumber<m_dwNumAdapters",
                       "findAdaptersAndDisplayModes() : Num adapters = %d , looking for adapter %d", m_adapterCount,
                       adapterNumber))
        return E_FAIL;
    // The pointer handed out leads into m_adapters, whose slots the next enumeration overwrites in
    // place, so its contents last only until then.
    const VQ_D3D_DEVICE& device = m_adapters[adapterNumber].devices[0];
    *modeCount = device.modeCount;
    *modes = device.modes;
    return D3D_OK;
}

HRESULT VQ_D3DApp::enumerate()
{
    D3DDISPLAYMODE desktop;
    if (const HRESULT result = g_device.direct3d->GetAdapterDisplayMode(0, &desktop); FAILED(result)) {
        VQ_D3D_errorBox("Failed to get the AdapterDisplayMode", result);
        return E_FAIL;
    }
    FINDINGS findings{};
    m_adapterCount = 0;
    const UINT available = g_device.direct3d->GetAdapterCount();
    // describeAdapter writes into the slot at m_adapterCount, and the count advances only if it
    // returns true. A rejected adapter is thus overwritten by the next: with ordinals 0, 1 and 2
    // and 1 rejected, slots 0 and 1 hold ordinals 0 and 2. Direct3D calls must therefore use
    // adapter.ordinal, not the slot number.
    for (UINT ordinal = 0; ordinal < available && m_adapterCount < MAX_ADAPTERS; ++ordinal)
        m_adapterCount += describeAdapter(ordinal, &findings);
    return selectAdapter(findings);
}

bool VQ_D3DApp::describeAdapter(UINT ordinal, FINDINGS* findings)
{
    VQ_D3D_ADAPTER& adapter = m_adapters[m_adapterCount];
    adapter.ordinal = ordinal;
    adapter.deviceCount = 0;
    adapter.currentDevice = 0;
    g_device.direct3d->GetAdapterIdentifier(ordinal, 0, &adapter.identifier);
    g_device.direct3d->GetAdapterDisplayMode(ordinal, &adapter.desktopMode);
    // Hardware goes first, so it takes devices[0] whenever it is accepted. Slots are reused as in
    // enumerate: after a rejected hardware device, the reference device lands in slot 0.
    for (const D3DDEVTYPE type : {D3DDEVTYPE_HAL, D3DDEVTYPE_REF})
        adapter.deviceCount += describeDevice(adapter, type, findings);
    return adapter.deviceCount > 0;
}

// Fills the slot after the devices accepted so far and returns whether it may be kept. A device is
// kept if its caps can be read, a vertex processing mode is accepted and at least one display mode
// has a depth format.
bool VQ_D3DApp::describeDevice(VQ_D3D_ADAPTER& adapter, D3DDEVTYPE type, FINDINGS* findings)
{
    VQ_D3D_DEVICE& device = adapter.devices[adapter.deviceCount];
    device.type = type;
    device.modeCount = 0;
    if (FAILED(g_device.direct3d->GetDeviceCaps(adapter.ordinal, type, &device.caps)))
        return false;

    // The same format serves as display and back buffer, and TRUE asks about windowed use.
    const auto canDrawInWindow = [&](D3DFORMAT format) {
        return SUCCEEDED(g_device.direct3d->CheckDeviceType(adapter.ordinal, type, format, format, TRUE));
    };
    const bool isHardware = type == D3DDEVTYPE_HAL;
    const D3DFORMAT desktop = adapter.desktopMode.Format;
    // Recorded before the device can be rejected below, so that selectAdapter can still tell what
    // the hardware was able to do.
    findings->device |= isHardware;
    findings->windowed |= isHardware && (canDrawInWindow(desktop) || std::ranges::any_of(FORMATS, canDrawInWindow));
    // Slot 0 already has its desktop mode here, even for the first adapter, since describeAdapter
    // stores it before it looks at the devices.
    findings->windowedOnDesktop |= isHardware && canDrawInWindow(m_adapters[0].desktopMode.Format);

    const DWORD behaviour = chooseBehaviour(device);
    if (!behaviour)
        return false;
    // Drawing into a window also needs a depth format that works with the desktop's format;
    // D3DFMT_UNKNOWN is zero and counts as false.
    device.canRenderWindowed = canDrawInWindow(desktop) && chooseDepthFormat(adapter.ordinal, type, desktop);
    const MODE_LIST list(adapter.ordinal);
    for (const D3DDISPLAYMODE& mode : std::span(list.modes, list.count)) {
        // A mode without a usable depth format is dropped, so the stored modes carry one that
        // setParameters can use directly. After MAX_MODES entries the rest of the sorted list is
        // left out.
        const D3DFORMAT depthFormat = chooseDepthFormat(adapter.ordinal, type, mode.Format);
        if (depthFormat && device.modeCount < VQ_D3D_DEVICE::MAX_MODES)
            device.modes[device.modeCount++] = {mode.Width, mode.Height, mode.Format, behaviour, depthFormat};
    }
    findings->mode |= isHardware && device.modeCount;
    device.currentMode = chooseMode(device);
    return device.modeCount > 0;
}

// Returns the first acceptable way of processing vertices, or 0 if there is none. Since
// acceptDevice refuses PURE and judges the other rows by the caps alone, an accepted card with
// hardware transform gets HARDWARE, and one without it gets SOFTWARE.
DWORD VQ_D3DApp::chooseBehaviour(const VQ_D3D_DEVICE& device) const
{
    constexpr DWORD PURE = D3DCREATE_HARDWARE_VERTEXPROCESSING | D3DCREATE_PUREDEVICE;
    const bool hasHardware = device.caps.DevCaps & D3DDEVCAPS_HWTRANSFORMANDLIGHT;
    const bool hasPure = hasHardware && device.caps.DevCaps & D3DDEVCAPS_PUREDEVICE;
    const struct { DWORD behaviour; bool available; } choices[] = {
        {PURE,                                hasPure},
        {D3DCREATE_HARDWARE_VERTEXPROCESSING, hasHardware},
        {D3DCREATE_MIXED_VERTEXPROCESSING,    hasHardware},
        {D3DCREATE_SOFTWARE_VERTEXPROCESSING, true},
    };
    for (const auto& [behaviour, available] : choices)
        if (available && SUCCEEDED(acceptDevice(device, behaviour)))
            return behaviour;
    return 0;
}

HRESULT VQ_D3DApp::acceptDevice(const VQ_D3D_DEVICE& device, DWORD behaviour) const
{
    if (behaviour & D3DCREATE_PUREDEVICE)
        return E_FAIL;
    const bool hasShaders = device.caps.VertexShaderVersion >= D3DVS_VERSION(1, 1);
    // Without vertex shaders 1.1 a device passes at once. With them it needs both limits: 16
    // streams and 8 blend stages pass, 4 streams and 8 stages don't.
    return !hasShaders || (device.caps.MaxStreams >= 8 && device.caps.MaxTextureBlendStages >= 4) ? D3D_OK : E_FAIL;
}

D3DFORMAT VQ_D3DApp::chooseDepthFormat(UINT ordinal, D3DDEVTYPE type, D3DFORMAT display) const
{
    // Two questions: whether the format exists as a depth surface under this display format, and
    // whether it can be paired with a render target of that format.
    const auto isUsable = [&](D3DFORMAT format) {
        return SUCCEEDED(g_device.direct3d->CheckDeviceFormat(ordinal, type, display, D3DUSAGE_DEPTHSTENCIL,
                                                              D3DRTYPE_SURFACE, format)) &&
               SUCCEEDED(g_device.direct3d->CheckDepthStencilMatch(ordinal, type, display, display, format));
    };
    // The format chosen at the open wins without regard to the minimum bits. That is how D16, with
    // 16 depth bits and no stencil, gets through for a 16-bit picture.
    if (g_device.depthFormat && isUsable(g_device.depthFormat))
        return g_device.depthFormat;
    // With minimums of 24 and 8 bits, D24S8 is the one row that passes; D24X4S4 has too little
    // stencil and D32 none.
    for (const auto& [format, depthBits, stencilBits] : DEPTH_FORMATS)
        if (depthBits >= MINIMUM_DEPTH_BITS && stencilBits >= MINIMUM_STENCIL_BITS && isUsable(format))
            return format;
    return D3DFMT_UNKNOWN;
}

/// The first adapter that can draw into a window; for the whole screen, any with a hardware mode will do.
HRESULT VQ_D3DApp::selectAdapter(const FINDINGS& findings)
{
    if (!m_adapterCount) {
        showError("This application requires functionality that is\nnot available on your Direct3D hardware\n"
                  "accelerator.");
        return NO_ADAPTER;
    }
    // Two passes over the adapters, so that a device able to draw in a window on a later adapter
    // still beats a fullscreen-only one on an earlier adapter.
    for (const bool inWindow : {true, false})
        for (uint32_t i = 0; i < m_adapterCount; ++i)
            for (uint32_t k = 0; k < m_adapters[i].deviceCount; ++k) {
                const VQ_D3D_DEVICE& device = m_adapters[i].devices[k];
                if (device.type != D3DDEVTYPE_HAL || device.canRenderWindowed != inWindow)
                    continue;
                // A device that can't draw into a window is no use when the video mode asks for
                // one.
                if (!inWindow && VQ_DEVICE_wantsWindow())
                    continue;
                m_currentAdapter = i;
                m_adapters[i].currentDevice = k;
                m_startWindowed = inWindow;
                return D3D_OK;
            }
    // The first row that applies is shown, so the order runs from the most basic lack to the most
    // specific. The last row is always true, which guarantees that find_if finds an entry to read
    // the text from.
    const struct { bool applies; const char* text; } reasons[] = {
        {!findings.device,            "No hardware-accelerated Direct3D devices\nwere found."},
        {!findings.mode,              "This application requires functionality that is\nnot available on your Direct3D "
                                      "hardware\naccelerator."},
        {!findings.windowed,          "Your Direct3D hardware accelerator cannot\nrender into a window.\n"},
        {!findings.windowedOnDesktop, "Your Direct3D hardware accelerator cannot\nrender into a window with the "
                                      "current\ndesktop display settings.\n"},
        {true,                        "This application requires functionality that is\nnot available on your Direct3D "
                                      "hardware\naccelerator with the current desktop display\nsettings.\n"},
    };
    showError(std::ranges::find_if(reasons, [](const auto& reason) { return reason.applies; })->text);
    return E_FAIL;
}

// Runs before enumerate during startUp, so it asks Direct3D for adapter 0 instead of reading
// m_adapters. It only warns; the start goes on either way.
void VQ_D3DApp::checkDriver() const
{
    D3DADAPTER_IDENTIFIER9 identifier;
    if (FAILED(g_device.direct3d->GetAdapterIdentifier(0, 0, &identifier)))
        return;
    // As one 64-bit number, the high part decides first and the low part breaks ties: 0006000E
    // with 000A11AA is just below the first row's limit.
    const int64_t version = identifier.DriverVersion.QuadPart;
    DEBUG_printf(" VIDEO CARD driverVersion Hi Part: = %08x \n", static_cast<uint32_t>(version >> 32));
    DEBUG_printf(" VIDEO CARD driverVersion Lo Part: = %08x \n", static_cast<uint32_t>(version));
    for (const auto& [vendor, oldest] : DRIVERS)
        if (vendor == identifier.VendorId && version < oldest)
            MessageBoxA(
                nullptr,
                "WARNING: You are running with old graphic card drivers.\nYou should upgrade them to the latest "
                "version\nto prevent any problems.\n\nPress OK to continue\n",
                "Warning", MB_ICONWARNING);
}

uint32_t VQ_D3DApp::listDisplayModes(VQ_D3D_MENU_MODE* list, uint32_t maximum)
{
    // modeCount stays 0 if no call below succeeds, so the loops never touch the null pointer.
    uint32_t adapters = 0, modeCount = 0;
    const VQ_D3D_MODE* modes = nullptr;
    if (FAILED(countAdapters(&adapters)))
        return 0;
    for (uint32_t i = 0; i < adapters; ++i)
        findAdaptersAndDisplayModes(&modeCount, &modes, i);

    uint32_t count = 0;
    for (const auto hasDepth : {VQ_D3D_is32Bit, VQ_D3D_is16Bit}) {
        for (uint32_t i = 0; i < modeCount && count < maximum; ++i) {
            const auto& [width, height, format, behaviour, depthFormat] = modes[i];
            // The entry keeps i, the position in the device's modes, because skipped modes shift
            // the list: with 640x400 at 0 and 640x480 at 1, list[0] carries mode 1.
            if (width >= 640 && height >= 480 && hasDepth(format))
                list[count++] = {static_cast<int16_t>(width), static_cast<int16_t>(height),
                                 static_cast<int16_t>(VQ_D3D_is32Bit(format) ? 32 : 16), static_cast<int16_t>(format),
                                 static_cast<int16_t>(i)};
        }
        if (count)
            break;  // 16-bit modes are listed only when there are no others.
    }
    return count;
}

/// From the next frame on.
void VQ_D3DApp::pickDisplayMode(const VQ_D3D_MENU_MODE& picked)
{
    // Has no effect in a window, where the picture takes its size from the window.
    if (g_device.parameters.Windowed)
        return;
    // Starts from the current mode, so that fields other than the size keep their values.
    VIDMODE mode;
    VIDMODE_getCurrent(&mode);
    mode.width = picked.width;
    mode.height = picked.height;
    VIDMODE_change(&mode);
    getDevice().currentMode = picked.mode;
    // Makes switchWindowMode use the picked size instead of the saved client area if it goes to a
    // window; returnToWindow clears it.
    m_modePicked = true;
}

// Queries the display now instead of using desktopMode, which dates from the last enumeration.
// Gives D3DFMT_UNKNOWN if the query fails.
D3DFORMAT VQ_D3DApp::getAdapterFormat() const
{
    D3DDISPLAYMODE display;
    const HRESULT result = g_device.direct3d->GetAdapterDisplayMode(getAdapter().ordinal, &display);
    return SUCCEEDED(result) ? display.Format : D3DFMT_UNKNOWN;
}

// Usage 0 asks about plain textures, not render targets. The answer holds for the current display
// format and can differ after a mode change.
bool VQ_D3DApp::checkTextureFormat(D3DFORMAT format) const
{
    return SUCCEEDED(g_device.direct3d->CheckDeviceFormat(getAdapter().ordinal, getDevice().type, getAdapterFormat(), 0,
                                                          D3DRTYPE_TEXTURE, format));
}
