/// For tests and benchmarks: what reaches a device, what it has drawn, and a device that gets lost.
#pragma once
#include <d3d9.h>
#include <string_view>
#include <vector>

struct D3D_CALL {
    std::string_view name;  ///< Of the method, such as "SetRenderState".
    uint32_t index;         ///< Stage, sampler, stream or light; 0 for the rest.
    uint32_t state;         ///< Which state; 0 for calls that set only one thing.
    uintptr_t value;        ///< The value, or the address of the object.

    bool operator==(const D3D_CALL&) const = default;
};

/// Records every call that sets a state, clears or draws, until the next start.
void D3DTEST_startRecording(IDirect3DDevice9* device);
const std::vector<D3D_CALL>& D3DTEST_getCalls(IDirect3DDevice9* device);

/// TestCooperativeLevel answers that many times that the device is lost, then that it waits for a reset.
void D3DTEST_loseDevice(IDirect3DDevice9* device, int calls);

/// The pixels as 0xAARRGGBB, row by row from the top, of a surface that can be drawn into.
std::vector<uint32_t> D3DTEST_readSurface(IDirect3DSurface9* surface);

/// What the window shows, in the same way; only where nobody watches it.
std::vector<uint32_t> D3DTEST_readWindow(IDirect3DDevice9* device, int width, int height);

size_t D3DTEST_getProgramCount(IDirect3DDevice9* device);   ///< How many combinations were compiled so far.
size_t D3DTEST_getUnlistedDrawCount(IDirect3DDevice9* device);  ///< See D3DDRAWS_setList.
size_t D3DTEST_getResourceCount(IDirect3DDevice9* device);  ///< How many textures, buffers and the like are alive.

/// The first mistake that OpenGL has noted since the last call; 0 for none.
uint32_t D3DTEST_getOpenGLError();
