/// A device whose picture is small enough to check every pixel.
#pragma once
#include "platform/d3d9/testing.h"
#include "tests/support/layer_window.h"

#include <algorithm>
#include <cstdio>
#include <gtest/gtest.h>
#include <string>
#include <vector>

constexpr D3DCOLOR BLACK = 0xFF000000, WHITE = 0xFFFFFFFF, RED = 0xFFFF0000, GREEN = 0xFF00FF00, BLUE = 0xFF0000FF;
constexpr D3DMATRIX IDENTITY = {{{1, 0, 0, 0}, {0, 1, 0, 0}, {0, 0, 1, 0}, {0, 0, 0, 1}}};

struct FLAT_VERTEX {
    float x, y, z, rhw;
    D3DCOLOR colour;
    float u, v;
};
constexpr DWORD FLAT_FVF = D3DFVF_XYZRHW | D3DFVF_DIFFUSE | D3DFVF_TEX1;
struct SOLID_VERTEX {
    float x, y, z;
    D3DCOLOR colour;
    float u, v;
};
constexpr DWORD SOLID_FVF = D3DFVF_XYZ | D3DFVF_DIFFUSE | D3DFVF_TEX1;

struct PICTURE_OF_TEST {
    int width;
    std::vector<D3DCOLOR> pixels;

    D3DCOLOR at(int x, int y) const { return pixels[y * width + x]; }
};

inline std::string asText(D3DCOLOR colour)
{
    char text[16];
    std::snprintf(text, sizeof text, "%08X", colour);
    return text;
}

/// Each channel is at most `tolerance` away.
inline testing::AssertionResult isNear(D3DCOLOR got, D3DCOLOR wanted, int tolerance)
{
    for (int shift = 0; shift < 32; shift += 8) {
        if (std::abs(static_cast<int>(got >> shift & 0xFF) - static_cast<int>(wanted >> shift & 0xFF)) > tolerance)
            return testing::AssertionFailure() << asText(got) << " is not " << asText(wanted);
    }
    return testing::AssertionSuccess();
}

class DeviceTest : public testing::Test
{
protected:
    static constexpr int SIDE = 16;

    void SetUp() override
    {
        window = makeLayerWindow(DefWindowProcA, SIDE, SIDE);
        ASSERT_TRUE(window);
        direct3d = Direct3DCreate9(D3D_SDK_VERSION);
        parameters = {.BackBufferWidth = SIDE,
                      .BackBufferHeight = SIDE,
                      .BackBufferFormat = D3DFMT_A8R8G8B8,
                      .BackBufferCount = 1,
                      .SwapEffect = D3DSWAPEFFECT_DISCARD,
                      .hDeviceWindow = window,
                      .Windowed = TRUE,
                      .EnableAutoDepthStencil = TRUE,
                      .AutoDepthStencilFormat = D3DFMT_D24S8};
        ASSERT_EQ(direct3d->CreateDevice(0, D3DDEVTYPE_HAL, window, 0, &parameters, &device), D3D_OK);
        SetPlainStates();
    }

    void TearDown() override
    {
        EXPECT_EQ(D3DTEST_getOpenGLError(), 0u);
        ASSERT_TRUE(device);
        EXPECT_EQ(device->Release(), 0u) << "a resource was never released";
        direct3d->Release();
        DestroyWindow(window);
    }

    /// Vertex colours as they are, over a black picture.
    void SetPlainStates()
    {
        device->SetRenderState(D3DRS_LIGHTING, FALSE);
        device->SetRenderState(D3DRS_CULLMODE, D3DCULL_NONE);
        device->SetRenderState(D3DRS_ZENABLE, FALSE);
        device->Clear(0, nullptr, D3DCLEAR_TARGET | D3DCLEAR_ZBUFFER | D3DCLEAR_STENCIL, BLACK, 1, 0);
    }

    /// A rectangle in pixels that shows the bound textures whole.
    void DrawRectangle(float left, float top, float right, float bottom, D3DCOLOR colour = WHITE, float z = 1)
    {
        const FLAT_VERTEX corners[] = {{left, top, z, 1, colour, 0, 0},
                                       {right, top, z, 1, colour, 1, 0},
                                       {left, bottom, z, 1, colour, 0, 1},
                                       {right, bottom, z, 1, colour, 1, 1}};
        device->SetFVF(FLAT_FVF);
        EXPECT_EQ(device->DrawPrimitiveUP(D3DPT_TRIANGLESTRIP, 2, corners, sizeof *corners), D3D_OK);
    }

    /// The same with transforms: x and y from -1 to 1, y up.
    void DrawSolid(float left, float bottom, float right, float top, D3DCOLOR colour = WHITE, float z = 0.5f)
    {
        const SOLID_VERTEX corners[] = {{left, top, z, colour, 0, 0},
                                        {right, top, z, colour, 1, 0},
                                        {left, bottom, z, colour, 0, 1},
                                        {right, bottom, z, colour, 1, 1}};
        device->SetFVF(SOLID_FVF);
        EXPECT_EQ(device->DrawPrimitiveUP(D3DPT_TRIANGLESTRIP, 2, corners, sizeof *corners), D3D_OK);
    }

    PICTURE_OF_TEST Read(IDirect3DSurface9* surface)
    {
        D3DSURFACE_DESC description;
        surface->GetDesc(&description);
        return {static_cast<int>(description.Width), D3DTEST_readSurface(surface)};
    }

    PICTURE_OF_TEST ReadBackBuffer()
    {
        IDirect3DSurface9* surface = nullptr;
        device->GetBackBuffer(0, 0, D3DBACKBUFFER_TYPE_MONO, &surface);
        const PICTURE_OF_TEST picture = Read(surface);
        surface->Release();
        return picture;
    }

    /// The colour of a rectangle over the whole picture, drawn with the states that are set.
    D3DCOLOR DrawColour(D3DCOLOR colour)
    {
        DrawRectangle(0, 0, SIDE, SIDE, colour);
        return ReadBackBuffer().at(SIDE / 2, SIDE / 2);
    }

    IDirect3DTexture9* MakeTexture(UINT width, UINT height, const std::vector<D3DCOLOR>& texels)
    {
        IDirect3DTexture9* texture = nullptr;
        device->CreateTexture(width, height, 1, 0, D3DFMT_A8R8G8B8, D3DPOOL_MANAGED, &texture, nullptr);
        D3DLOCKED_RECT locked;
        EXPECT_EQ(texture->LockRect(0, &locked, nullptr, 0), D3D_OK);
        std::ranges::copy(texels, static_cast<D3DCOLOR*>(locked.pBits));
        texture->UnlockRect(0);
        return texture;
    }

    void SetStage(DWORD stage, D3DTEXTUREOP operation, DWORD argument1, DWORD argument2,
                  DWORD argument0 = D3DTA_CURRENT)
    {
        device->SetTextureStageState(stage, D3DTSS_COLOROP, operation);
        device->SetTextureStageState(stage, D3DTSS_COLORARG0, argument0);
        device->SetTextureStageState(stage, D3DTSS_COLORARG1, argument1);
        device->SetTextureStageState(stage, D3DTSS_COLORARG2, argument2);
        device->SetTextureStageState(stage, D3DTSS_ALPHAOP, operation);
        device->SetTextureStageState(stage, D3DTSS_ALPHAARG0, argument0);
        device->SetTextureStageState(stage, D3DTSS_ALPHAARG1, argument1);
        device->SetTextureStageState(stage, D3DTSS_ALPHAARG2, argument2);
    }

    HWND window = nullptr;
    IDirect3D9* direct3d = nullptr;
    IDirect3DDevice9* device = nullptr;
    D3DPRESENT_PARAMETERS parameters = {};
};
