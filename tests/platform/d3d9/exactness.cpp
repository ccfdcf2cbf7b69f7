// What a player would notice: pixels that are off by one, blurred, flipped or of the wrong colour.
#include "device_test.h"

/// The pixels that are not black, as {left, top, right, bottom} with the last ones included; they must all be `colour`.
static std::vector<int> findFilled(const PICTURE_OF_TEST& picture, D3DCOLOR colour)
{
    std::vector<int> area = {1000, 1000, -1, -1};
    int count = 0;
    for (int i = 0; i < static_cast<int>(picture.pixels.size()); ++i) {
        if (picture.pixels[i] == BLACK)
            continue;
        EXPECT_EQ(picture.pixels[i], colour);
        const int x = i % picture.width, y = i / picture.width;
        area = {std::min(area[0], x), std::min(area[1], y), std::max(area[2], x), std::max(area[3], y)};
        ++count;
    }
    EXPECT_EQ(count, (area[2] - area[0] + 1) * (area[3] - area[1] + 1)) << "not a full rectangle";
    return area;
}

TEST_F(DeviceTest, ARectangleFillsExactlyItsPixels)
{
    const struct { float left, top, right, bottom; std::vector<int> filled; } cases[] = {
        {0, 0, 4, 4, {0, 0, 3, 3}},
        {3, 5, 9, 16, {3, 5, 8, 15}},
        {-0.5f, -0.5f, 15.5f, 15.5f, {0, 0, 15, 15}},
        {1.25f, 1.25f, 2.75f, 2.75f, {2, 2, 2, 2}},
        {-8, -8, 40, 2, {0, 0, 15, 1}},
    };
    for (const auto& [left, top, right, bottom, filled] : cases) {
        device->Clear(0, nullptr, D3DCLEAR_TARGET, BLACK, 1, 0);
        DrawRectangle(left, top, right, bottom, 0x80FF4020);
        EXPECT_EQ(findFilled(ReadBackBuffer(), 0x80FF4020), filled) << left << " " << top;
    }
}

TEST_F(DeviceTest, TransformedRectanglesFillExactlyTheirPixels)
{
    // Edges on whole pixels: x = -1 + 2 * 4 / 16, y = 1 - 2 * 6 / 16.
    DrawSolid(-0.5f, 0.25f, 0.5f, 1, RED);
    EXPECT_EQ(findFilled(ReadBackBuffer(), RED), (std::vector{4, 0, 11, 5}));

    // In a viewport, -1 to 1 is the viewport; nothing leaves it.
    const D3DVIEWPORT9 viewport = {3, 2, 5, 7, 0, 1};
    device->Clear(0, nullptr, D3DCLEAR_TARGET, BLACK, 1, 0);
    ASSERT_EQ(device->SetViewport(&viewport), D3D_OK);
    DrawSolid(-2, -2, 2, 2, GREEN);
    EXPECT_EQ(findFilled(ReadBackBuffer(), GREEN), (std::vector{3, 2, 7, 8}));
}

/// Odd sizes, and a colour for every texel that shows a flip, a shift, a swapped channel and a blur.
TEST_F(DeviceTest, ACopiedPictureIsTheSamePicture)
{
    const struct {
        UINT width, height;
    } sizes[] = {{16, 16}, {13, 7}, {5, 16}};
    for (const auto& [width, height] : sizes) {
        std::vector<D3DCOLOR> texels;
        for (UINT i = 0; i < width * height; ++i)
            texels.push_back((i * 0x3779F1u + 0x1357u) | 0x01000000);
        IDirect3DTexture9* source = MakeTexture(width, height, texels);
        IDirect3DTexture9* target = nullptr;
        IDirect3DSurface9* surface = nullptr;
        device->CreateTexture(width, height, 1, D3DUSAGE_RENDERTARGET, D3DFMT_A8R8G8B8, D3DPOOL_DEFAULT, &target,
                              nullptr);
        target->GetSurfaceLevel(0, &surface);
        device->SetRenderTarget(0, surface);
        device->SetDepthStencilSurface(nullptr);
        SetStage(0, D3DTOP_SELECTARG1, D3DTA_TEXTURE, D3DTA_CURRENT);
        for (const DWORD filter : {D3DTEXF_POINT, D3DTEXF_LINEAR}) {
            device->SetSamplerState(0, D3DSAMP_MAGFILTER, filter);
            device->SetSamplerState(0, D3DSAMP_MINFILTER, filter);
            device->SetSamplerState(0, D3DSAMP_ADDRESSU, D3DTADDRESS_CLAMP);
            device->SetSamplerState(0, D3DSAMP_ADDRESSV, D3DTADDRESS_CLAMP);
            device->SetTexture(0, source);
            // Texel centres lie half a texel inside, pixel centres on whole numbers.
            DrawRectangle(-0.5f, -0.5f, width - 0.5f, height - 0.5f);
            EXPECT_EQ(Read(surface).pixels, texels) << width << " x " << height << ", filter " << filter;
        }
        // What was drawn is a texture like any other.
        IDirect3DSurface9* backBuffer = nullptr;
        device->GetBackBuffer(0, 0, D3DBACKBUFFER_TYPE_MONO, &backBuffer);
        device->SetRenderTarget(0, backBuffer);
        device->SetTexture(0, target);
        DrawRectangle(-0.5f, -0.5f, width - 0.5f, height - 0.5f);
        const PICTURE_OF_TEST picture = ReadBackBuffer();
        for (UINT i = 0; i < texels.size(); ++i)
            ASSERT_EQ(picture.at(i % width, i / width), texels[i]) << i;
        backBuffer->Release();
        surface->Release();
        target->Release();
        source->Release();
    }
}

TEST_F(DeviceTest, LinesRunThroughPixelCentres)
{
    const FLAT_VERTEX corners[] = {
        {0, 0, 1, 1, RED}, {15, 0, 1, 1, RED}, {15, 15, 1, 1, RED}, {0, 15, 1, 1, RED}, {0, 0, 1, 1, RED}};
    device->SetFVF(FLAT_FVF);
    device->DrawPrimitiveUP(D3DPT_LINESTRIP, 4, corners, sizeof *corners);
    const PICTURE_OF_TEST picture = ReadBackBuffer();
    for (int i = 0; i < SIDE * SIDE; ++i) {
        const int x = i % SIDE, y = i / SIDE;
        const bool isOnEdge = x == 0 || y == 0 || x == SIDE - 1 || y == SIDE - 1;
        EXPECT_EQ(picture.at(x, y), isOnEdge ? RED : BLACK) << x << ", " << y;
    }
}
