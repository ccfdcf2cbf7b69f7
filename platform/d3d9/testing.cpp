/*
 * Opens a device to tests: calls, losses and counts are passed on to the DEVICE behind the
 * interface, while surfaces, the window and OpenGL's errors are read through the current context,
 * which must be the device's.
 */
#include "testing.h"
#include "device.h"
#include <algorithm>
#include <epoxy/gl.h>

using direct3d::DEVICE, direct3d::SURFACE;

// The cast checks nothing, so only devices that are a DEVICE may come here.
static DEVICE& asDevice(IDirect3DDevice9* device)
{
    return *static_cast<DEVICE*>(device);
}

void D3DTEST_startRecording(IDirect3DDevice9* device)
{
    asDevice(device).StartRecording();
}
const std::vector<D3D_CALL>& D3DTEST_getCalls(IDirect3DDevice9* device)
{
    return asDevice(device).GetCalls();
}
void D3DTEST_loseDevice(IDirect3DDevice9* device, int calls)
{
    asDevice(device).Lose(calls);
}
size_t D3DTEST_getProgramCount(IDirect3DDevice9* device)
{
    return asDevice(device).GetProgramCount();
}
size_t D3DTEST_getUnlistedDrawCount(IDirect3DDevice9* device)
{
    return asDevice(device).GetUnlistedDrawCount();
}
size_t D3DTEST_getResourceCount(IDirect3DDevice9* device)
{
    return asDevice(device).GetResourceCount();
}

std::vector<uint32_t> D3DTEST_readSurface(IDirect3DSurface9* surface)
{
    D3DSURFACE_DESC description;
    surface->GetDesc(&description);
    std::vector<uint32_t> pixels(size_t{description.Width} * description.Height);
    // The framebuffer holds the surface as its colour. Its first row is the top one already, so
    // nothing is turned over as for the window.
    glBindFramebuffer(GL_READ_FRAMEBUFFER, static_cast<SURFACE*>(surface)->PrepareFramebuffer());
    glReadPixels(0, 0, description.Width, description.Height, GL_BGRA, GL_UNSIGNED_INT_8_8_8_8_REV, pixels.data());
    return pixels;
}

/// OpenGL counts the rows of a window from the bottom.
std::vector<uint32_t> D3DTEST_readWindow(IDirect3DDevice9* device, int width, int height)
{
    std::vector<uint32_t> pixels = asDevice(device).ReadWindow(width, height);
    // Swaps rows from the outside in. Of 5 rows, 0 goes with 4 and 1 with 3, and the middle one
    // stays.
    for (int row = 0; row < height / 2; ++row)
        std::swap_ranges(pixels.begin() + row * width, pixels.begin() + (row + 1) * width,
                         pixels.begin() + (height - 1 - row) * width);
    return pixels;
}

uint32_t D3DTEST_getOpenGLError()
{
    return glGetError();
}
