/*
 * Opens and closes the Direct3D device, guards it with a lock, and keeps its depth surface,
 * capability flags and gamma. VQ_DEVICE_open sets the formats in g_device, creates g_d3dApp and
 * the mutexes, lets startUp create the device and ends with initAfterCreate, which turns the caps
 * into flags and builds the surfaces that depend on them. VQ_DEVICE_close undoes this. Most
 * functions here use g_device.d3d, g_d3dApp or s_mutex without a check, so they may be called only
 * between a successful open and the close.
 */
#include "render/device/device.h"

#include <algorithm>
#include <bit>
#include <cstdio>

#include <d3dx9.h>

#include "base/debug/debug.h"
#include "base/startup/startup.h"
#include "base/startup/videomode.h"
#include "base/threads/threads.h"
#include "render/device/device_local.h"
#include "render/drawing/drawing.h"
#include "render/memory/memory.h"
#include "render/state/devicestate.h"

constinit VQ_DEVICE g_device{};
constinit VQ_D3DApp* g_d3dApp = nullptr;

namespace {

constinit MUTEX* s_mutex = nullptr;
constinit float s_gamma = 0.5f;

/// Asks the renderer's hook about the mode, and leaves the mode's flags as they were.
void checkVideoMode()
{
    VIDMODE_STATE state;
    VIDMODE_getState(&state);
    VIDMODE mode;
    VIDMODE_getCurrent(&mode);
    if (!VIDMODE_change(&mode))
        DEBUG_abortPrintf("Error initialising videomode");
    VIDMODE_setState(&state);
}

}  // namespace

bool VQ_DEVICE_open()
{
    const bool is16Bit = VIDMODE_getBpp() == 16;
    DEBUG_require(is16Bit || VIDMODE_getBpp() == 32, "VIDMODE_getBpp() == 32");
    // Assigning the whole struct also sets its other fields to null, zero or false, so a new open
    // starts without remains of an earlier one.
    g_device = {.backBufferFormat = is16Bit ? D3DFMT_R5G6B5 : D3DFMT_A8R8G8B8,
                .depthFormat = is16Bit ? D3DFMT_D16 : D3DFMT_D24S8};
    // startUp may replace backBufferFormat with one derived from the desktop; takeFormat needs the
    // original to decide about alpha.
    g_device.firstFormat = g_device.backBufferFormat;
    s_gamma = 0.5f;
    g_d3dApp = VQ_MEM_new<VQ_D3DApp>();
    s_mutex = MUTEX_alloc();
    g_device.surfacesMutex = MUTEX_alloc();
    if (!g_d3dApp || !s_mutex || !g_device.surfacesMutex)
        return false;
    // Comes before startUp, which takes the wanted size and the choice of window or whole screen
    // from the video mode.
    checkVideoMode();
    if (FAILED(g_d3dApp->startUp(PLATFORM_getWindow())))
        return false;
    g_d3dApp->initAfterCreate();
    return true;
}

void VQ_DEVICE_close()
{
    // Makes a second close harmless, as g_d3dApp is null after the first.
    if (!g_d3dApp)
        return;
    g_d3dApp->releaseAll();
    MEM_free(g_d3dApp);
    MUTEX_free(s_mutex);
    MUTEX_free(g_device.surfacesMutex);
    g_d3dApp = nullptr;
    s_mutex = nullptr;
    // Cleared last, because releaseAll and MUTEX_free still take their pointers from it.
    g_device = {};
}

void VQ_DEVICE_lock()
{
    MUTEX_lock(s_mutex);
}

bool VQ_DEVICE_tryLock()
{
    return MUTEX_tryLock(s_mutex);
}

void VQ_DEVICE_unlock()
{
    MUTEX_unlock(s_mutex);
}

// Expects depthSurface to be null, since a surface still held there would be overwritten and never
// released. VQ_DEVICE_releaseDepthSurface is the counterpart.
void VQ_DEVICE_createDepthSurface()
{
    const D3DPRESENT_PARAMETERS& parameters = g_device.parameters;
    // Beside a colour surface with such sides, a larger depth surface would be refused.
    const bool isRounded = g_device.powersOfTwoOnly && g_device.copyPass;
    // bit_floor gives the largest power of two that isn't above the value: 1280x720 becomes
    // 1024x512.
    const UINT width = isRounded ? std::bit_floor(parameters.BackBufferWidth) : parameters.BackBufferWidth;
    const UINT height = isRounded ? std::bit_floor(parameters.BackBufferHeight) : parameters.BackBufferHeight;
    const HRESULT result = g_device.d3d->CreateDepthStencilSurface(
        width, height, parameters.AutoDepthStencilFormat, parameters.MultiSampleType, parameters.MultiSampleQuality,
        TRUE, &g_device.depthSurface, nullptr);
    if (FAILED(result)) {
        char text[256];
        std::snprintf(text, sizeof text,
                      "Failed to Create D3D depth stencil surface! \n\n Width = %u\n Height = %u\n Format = %s\n",
                      width, height, VQ_D3D_formatName(parameters.AutoDepthStencilFormat));
        VQ_D3D_errorBox(text, result);
    }
    DEBUG_require(SUCCEEDED(g_device.d3d->SetDepthStencilSurface(g_device.depthSurface)), "hRes==D3D_OK",
                  "Failed to Set D3D depth stencil surface!");
}

void VQ_DEVICE_releaseDepthSurface()
{
    // The device holds its own reference to the bound surface, so it has to be unbound before
    // Release can free it.
    g_device.d3d->SetDepthStencilSurface(nullptr);
    if (g_device.depthSurface)
        g_device.depthSurface->Release();
    g_device.depthSurface = nullptr;
}

void VQ_D3DApp::releaseDevice()
{
    if (!g_device.d3d)
        return;
    VQ_DEVICE_releaseDepthSurface();
    // Release returns the number of references that remain; anything above zero means that
    // something still holds the device.
    if (const ULONG left = g_device.d3d->Release())
        DEBUG_printf("[VQ] %u resources of the device were never released\n", left);
    g_device.d3d = nullptr;
}

// Both steps check for null, so this also cleans up after a start that failed halfway.
void VQ_D3DApp::releaseAll()
{
    releaseDevice();
    if (g_device.direct3d)
        g_device.direct3d->Release();
    g_device.direct3d = nullptr;
}

void VQ_D3DApp::initAfterCreate()
{
    const D3DCAPS9& caps = getCurrentCaps();
    DEBUG_require(caps.MaxSimultaneousTextures >= VQ_RS_NUM_TEX_STAGES,
                  "caps.MaxSimultaneousTextures>=VQ_RS_NUM_TEX_STAGES",
                  "D3D device supports %d simultaneous textures. VQ requires %d simultaneous textures!",
                  caps.MaxSimultaneousTextures, VQ_RS_NUM_TEX_STAGES);
    // True only if the power-of-two bit stands alone. Cards that also report the conditional bit
    // accept other sizes with some limits and count as unrestricted here.
    g_device.powersOfTwoOnly =
        (caps.TextureCaps & (D3DPTEXTURECAPS_POW2 | D3DPTEXTURECAPS_NONPOW2CONDITIONAL)) == D3DPTEXTURECAPS_POW2;
    g_device.hasBorderAddressing = caps.TextureAddressCaps & D3DPTADDRESSCAPS_BORDER;
    // The order matters: checkBlendCaps derives copyPass from powersOfTwoOnly, and
    // VQ_DEVICE_createDepthSurface reads both.
    checkBlendCaps();
    VQ_DEVICE_report(g_device.hasBorderAddressing ? "can do 'D3DTADDRESS_BORDER'\n" : "");
    VQ_DEVICE_createDepthSurface();
    VQ_RENDER_initFrameBuffers();
    _D3D_VQ_RENDER_resync();
}

void VQ_D3DApp::checkBlendCaps()
{
    constexpr DWORD OPERATIONS = 0x1F;  // Off, both selections, and both products.
    const D3DCAPS9& caps = getCurrentCaps();
    g_device.copyPass = g_device.screenSurfaces = !g_device.powersOfTwoOnly;
    g_device.bloomAllowed = !g_device.powersOfTwoOnly && caps.PixelShaderVersion >= D3DPS_VERSION(1, 1);
    // All five operations are required: caps of 0x0F leave 0x0F after the mask, which isn't 0x1F,
    // so the box appears. It only informs; the start continues.
    if ((caps.TextureOpCaps & OPERATIONS) != OPERATIONS || !(caps.SrcBlendCaps & D3DPBLENDCAPS_SRCALPHA))
        VQ_D3D_errorBox("Texture Blend Error", E_FAIL);
}

void VQ_DEVICE_report(const char* findings)
{
    constexpr char LINE[] = "----------------------------------------------\n";
    DEBUG_printf("%s           testing video card\n%s%s\n", LINE, findings, LINE);
}

void VQ_D3D_setGamma(float gamma)
{
    s_gamma = gamma;
    D3DGAMMARAMP ramp;
    for (int i = 0; i < 256; ++i) {
        // Gamma moves the ramp up or down instead of bending it. At 0.5 entry i stays i; at 0.6
        // the shift is 25.6, so entry 0 becomes 25 and entry 240 is cut from 265 to 255.
        const int value = std::clamp(static_cast<int>((gamma - 0.5f) * 256 + i), 0, 255);
        // 257 stretches 0 to 255 exactly over 16 bits, as 255 * 257 = 65535.
        ramp.red[i] = ramp.green[i] = ramp.blue[i] = static_cast<WORD>(value * 257);
    }
    g_device.d3d->SetGammaRamp(0, 0, &ramp);
}

float VQ_D3D_getGamma()
{
    return s_gamma;
}

bool VQ_D3D_hasGamma()
{
    return g_d3dApp->getCurrentCaps().Caps2 & (D3DCAPS2_FULLSCREENGAMMA | D3DCAPS2_CANCALIBRATEGAMMA);
}

/// Drivers ignore a ramp that they believe to have.
void VQ_D3D_refreshGamma()
{
    constexpr float STEP = 0.01f;
    if (!VQ_D3D_hasGamma())
        return;
    // The copy is needed because VQ_D3D_setGamma overwrites s_gamma with the detour value.
    const float gamma = s_gamma;
    // A step of 0.01 moves the ramp by about 2.56 entries, enough to make it differ. It goes
    // towards the middle, so values near either end aren't pushed further out.
    VQ_D3D_setGamma(gamma <= 0.5f ? gamma + STEP : gamma - STEP);
    VQ_D3D_setGamma(gamma);
}

void VQ_setBloomAllowed(bool allowed)
{
    // checkBlendCaps sets the same flag, so a call has to come after initAfterCreate to last.
    g_device.bloomAllowed = allowed;
}

void VQ_setScreenSurfaces(bool allowed)
{
    g_device.screenSurfaces = allowed;
}

bool VQ_D3D_isNvidia()
{
    constexpr DWORD NVIDIA = 4318;
    // False before the open. 4318 is 0x10DE, the vendor of the first row in DRIVERS.
    return g_d3dApp && g_d3dApp->getAdapterIdentifier().VendorId == NVIDIA;
}

bool VQ_D3D_checkTextureFormat(D3DFORMAT format)
{
    return g_d3dApp->checkTextureFormat(format);
}

void VQ_D3D_errorBox(const char* text, HRESULT result)
{
    char message[1024];
    const bool failed = FAILED(result);
    // snprintf cuts the text at 1023 characters. The error's name is added only for a failing
    // result, so a success code shows the text alone.
    std::snprintf(message, sizeof message, "%s%s%s", text, failed ? "\n\n" : "",
                  failed ? DXGetErrorString9A(result) : "");
    DEBUG_printf("%s\n", message);  // for players who send the log
    MessageBoxA(nullptr, message, "VQ ERROR", MB_ICONERROR);
}
