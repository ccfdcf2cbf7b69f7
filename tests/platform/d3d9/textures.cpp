/*
 * Checks that texels written through a lock, loaded from a file or drawn by the device come back
 * as expected when they are sampled or copied. Many tests take the same path: fill a texture, let
 * stage 0 select it alone so that the vertex colour has no say, bind it, draw, and compare pixels
 * read back. Others draw into a target, copy it and read the copy. Stage, sampler and target
 * settings last from one case to the next within a test, so a loop sets again whatever its cases
 * vary. The tests release the references they obtain, and the expected counts show that binding a
 * texture to the device adds none.
 */
#include "device_test.h"

#include <array>
#include <cstring>
#include <d3dx9.h>

/// Fills a level with one value for every texel, or block, of `bytes` bytes.
static void fill(IDirect3DTexture9* texture, UINT level, const void* value, int bytes)
{
    D3DSURFACE_DESC description;
    D3DLOCKED_RECT locked;
    texture->GetLevelDesc(level, &description);
    // A failed assertion leaves only this function; the calling test records the failure and goes
    // on.
    ASSERT_EQ(texture->LockRect(level, &locked, nullptr, 0), D3D_OK);
    // More than four bytes means a compressed block of 4 x 4 texels, and a partly used block still
    // takes a whole row: height 5 gives (5 + 3) / 4 = 2 rows of blocks.
    const int rows = bytes > 4 ? (description.Height + 3) / 4 : description.Height;
    // Runs through whole pitches in one go, so the pitch must be a multiple of `bytes`; otherwise
    // the values would shift from row to row and the last one could reach past the end.
    for (int offset = 0; offset < locked.Pitch * rows; offset += bytes)
        std::memcpy(static_cast<char*>(locked.pBits) + offset, value, bytes);
    texture->UnlockRect(level);
}

TEST_F(DeviceTest, Formats)
{
    // The size 7 x 5 is no multiple of four, which makes the pitch tell: 7 texels take 28 bytes at
    // four each and 14 at two, while blocks round up to two per row, 16 bytes for DXT1 and 32 for
    // DXT3 and DXT5. Multi-byte values are little-endian, so the bytes 10 20 30 40 read as
    // 0x40302010. X8R8G8B8 ignores its top byte and gives alpha 0xFF.
    const struct { D3DFORMAT format; std::vector<uint8_t> data; int pitch; D3DCOLOR result; } cases[] = {
        {D3DFMT_A8R8G8B8, {0x10, 0x20, 0x30, 0x40}, 28, 0x40302010},
        {D3DFMT_X8R8G8B8, {0x10, 0x20, 0x30, 0x40}, 28, 0xFF302010},
        {D3DFMT_R5G6B5, {0x1F, 0xF8}, 14, 0xFFFF00FF},
        {D3DFMT_DXT1, {0x00, 0xF8, 0x00, 0x00, 0, 0, 0, 0}, 16, 0xFFFF0000},
        {D3DFMT_DXT3, {0x88, 0x88, 0x88, 0x88, 0x88, 0x88, 0x88, 0x88, 0x1F, 0, 0, 0, 0, 0, 0, 0}, 32, 0x880000FF},
        {D3DFMT_DXT5, {0x40, 0, 0, 0, 0, 0, 0, 0, 0xE0, 0x07, 0, 0, 0, 0, 0, 0}, 32, 0x4000FF00},
    };
    SetStage(0, D3DTOP_SELECTARG1, D3DTA_TEXTURE, D3DTA_CURRENT);
    for (const auto& [format, data, pitch, result] : cases) {
        IDirect3DTexture9* texture = nullptr;
        ASSERT_EQ(device->CreateTexture(7, 5, 1, 0, format, D3DPOOL_MANAGED, &texture, nullptr), D3D_OK);
        fill(texture, 0, data.data(), data.size());
        D3DLOCKED_RECT locked;
        // Locked once more just to learn the pitch. The structure is the test's own copy, so the
        // number can still be read after unlocking; the pointer in it can not be used any more.
        texture->LockRect(0, &locked, nullptr, D3DLOCK_READONLY);
        texture->UnlockRect(0);
        EXPECT_EQ(locked.Pitch, pitch) << format;
        device->SetTexture(0, texture);
        EXPECT_EQ(DrawColour(WHITE), result) << format;
        EXPECT_EQ(texture->Release(), 0u) << "the device's binding does not count";
    }
}

TEST_F(DeviceTest, LevelsAndFilters)
{
    IDirect3DTexture9* texture = nullptr;
    // Zero levels asks for the whole chain: 32, 16, 8, 4, 2 and 1 texels wide, six in all.
    ASSERT_EQ(device->CreateTexture(32, 16, 0, 0, D3DFMT_A8R8G8B8, D3DPOOL_MANAGED, &texture, nullptr), D3D_OK);
    EXPECT_EQ(texture->GetLevelCount(), 6u);
    for (UINT level = 0; level < 6; ++level) {
        // Blue tells the levels apart: level 2 holds 0x40 and level 4 holds 0x80, so a pixel shows
        // which level was read.
        const D3DCOLOR colour = 0xFF000000 | level * 32;
        fill(texture, level, &colour, 4);
    }
    SetStage(0, D3DTOP_SELECTARG1, D3DTA_TEXTURE, D3DTA_CURRENT);
    device->SetTexture(0, texture);
    // The level is the logarithm of the reduction: 32 texels on 8 pixels is 4 to 1, level 2; on 2
    // pixels 16 to 1, level 4. Both are whole numbers, so even the linear filter between levels
    // mixes nothing in. Size 4 would call for level 3, but without a level filter level 0 is used,
    // as it is for the enlarged 64.
    const struct { DWORD minification, levels; float size; D3DCOLOR result; } cases[] = {
        {D3DTEXF_POINT, D3DTEXF_NONE, 4, 0xFF000000},
        {D3DTEXF_POINT, D3DTEXF_POINT, 8, 0xFF000040},
        {D3DTEXF_LINEAR, D3DTEXF_LINEAR, 8, 0xFF000040},
        {D3DTEXF_ANISOTROPIC, D3DTEXF_LINEAR, 2, 0xFF000080},
        {D3DTEXF_LINEAR, D3DTEXF_LINEAR, 64, 0xFF000000},
    };
    for (const auto& [minification, levels, size, result] : cases) {
        device->SetSamplerState(0, D3DSAMP_MINFILTER, minification);
        device->SetSamplerState(0, D3DSAMP_MIPFILTER, levels);
        // Half as high as wide, like the texture, so both directions are reduced by the same
        // amount and agree on the level.
        DrawRectangle(0, 0, size, size / 2);
        EXPECT_TRUE(isNear(ReadBackBuffer().at(0, 0), result, 1)) << size;
    }
    texture->Release();
}

TEST_F(DeviceTest, Addresses)
{
    IDirect3DTexture9* texture = MakeTexture(2, 1, {RED, GREEN});
    SetStage(0, D3DTOP_SELECTARG1, D3DTA_TEXTURE, D3DTA_CURRENT);
    device->SetTexture(0, texture);
    // The texture lies over pixels 4 and 5 of a row of eight.
    const struct { D3DTEXTUREADDRESS mode; D3DCOLOR row[8]; } cases[] = {
        {D3DTADDRESS_WRAP, {RED, GREEN, RED, GREEN, RED, GREEN, RED, GREEN}},
        {D3DTADDRESS_MIRROR, {RED, GREEN, GREEN, RED, RED, GREEN, GREEN, RED}},
        {D3DTADDRESS_CLAMP, {RED, RED, RED, RED, RED, GREEN, GREEN, GREEN}},
        {D3DTADDRESS_BORDER, {0, 0, 0, 0, RED, GREEN, 0, 0}},
    };
    device->SetFVF(FLAT_FVF);
    for (const auto& [mode, row] : cases) {
        device->SetSamplerState(0, D3DSAMP_ADDRESSU, mode);
        // Pixel centres lie on whole coordinates in Direct3D 9, so the half pixel taken off puts
        // each texel exactly on one pixel. Pixel x reads u = -2 + (x + 0.5) / 2: pixel 4 gets
        // 0.25, red, and pixel 5 gets 0.75, green. Pixel 3 gets -0.25, which wraps to 0.75, green,
        // but mirrors to 0.25, red.
        const FLAT_VERTEX corners[] = {{-0.5f, -0.5f, 1, 1, WHITE, -2, 0},
                                       {7.5f, -0.5f, 1, 1, WHITE, 2, 0},
                                       {-0.5f, 3.5f, 1, 1, WHITE, -2, 1},
                                       {7.5f, 3.5f, 1, 1, WHITE, 2, 1}};
        device->DrawPrimitiveUP(D3DPT_TRIANGLESTRIP, 2, corners, sizeof *corners);
        for (int x = 0; x < 8; ++x)
            EXPECT_EQ(ReadBackBuffer().at(x, 1), row[x]) << mode << ", " << x;
    }
    texture->Release();
}

TEST_F(DeviceTest, ChangesReachABoundTexture)
{
    IDirect3DTexture9* texture = nullptr;
    IDirect3DSurface9* surface = nullptr;
    device->CreateTexture(2, 2, 1, D3DUSAGE_DYNAMIC, D3DFMT_A8R8G8B8, D3DPOOL_DEFAULT, &texture, nullptr);
    ASSERT_EQ(texture->GetSurfaceLevel(0, &surface), D3D_OK);
    SetStage(0, D3DTOP_SELECTARG1, D3DTA_TEXTURE, D3DTA_CURRENT);
    device->SetTexture(0, texture);
    // The texture stays bound while its surface is rewritten, so every unlock must make the next
    // draw see the new texels. From the second round on, a copy kept from the round before would
    // show the old colour.
    for (const D3DCOLOR colour : {RED, GREEN, BLUE}) {
        D3DLOCKED_RECT locked;
        ASSERT_EQ(surface->LockRect(&locked, nullptr, 0), D3D_OK);
        // Writes the 2 x 2 texels as one run, which needs rows without padding, a pitch of 8
        // bytes.
        std::fill_n(static_cast<D3DCOLOR*>(locked.pBits), 4, colour);
        surface->UnlockRect();
        EXPECT_EQ(DrawColour(WHITE), colour);
    }
    // The surface shares the count of its texture: creation and GetSurfaceLevel make two, so one
    // is left here and none after the next release.
    EXPECT_EQ(surface->Release(), 1u);
    EXPECT_EQ(texture->Release(), 0u);
}

/// A camera-space normal looks up the face it points to.
TEST_F(DeviceTest, CubeTextures)
{
    IDirect3DCubeTexture9* cube = nullptr;
    ASSERT_EQ(device->CreateCubeTexture(4, 1, 0, D3DFMT_A8R8G8B8, D3DPOOL_MANAGED, &cube, nullptr), D3D_OK);
    // Every face gets its own number as its blue value, so the colour read back names the face
    // that was looked up. The 16 texels are written in one run, which needs a pitch of 16 bytes.
    for (DWORD face = 0; face < 6; ++face) {
        D3DLOCKED_RECT locked;
        ASSERT_EQ(cube->LockRect(D3DCUBEMAP_FACES(face), 0, &locked, nullptr, 0), D3D_OK);
        std::fill_n(static_cast<D3DCOLOR*>(locked.pBits), 16, 0xFF000000 + face);
        cube->UnlockRect(D3DCUBEMAP_FACES(face), 0);
    }
    struct VERTEX {
        D3DVECTOR place, normal;
    };
    // In the order of D3DCUBEMAP_FACES, positive before negative along x, y and z, so the index of
    // a direction is also the number of its face.
    const D3DVECTOR directions[] = {{1, 0, 0}, {-1, 0, 0}, {0, 1, 0}, {0, -1, 0}, {0, 0, 1}, {0, 0, -1}};
    SetStage(0, D3DTOP_SELECTARG1, D3DTA_TEXTURE, D3DTA_CURRENT);
    device->SetTexture(0, cube);
    // The stage takes its coordinates from the normal, which is why the vertices carry none of
    // their own.
    device->SetTextureStageState(0, D3DTSS_TEXCOORDINDEX, D3DTSS_TCI_CAMERASPACENORMAL);
    device->SetFVF(D3DFVF_XYZ | D3DFVF_NORMAL);
    for (DWORD face = 0; face < 6; ++face) {
        const D3DVECTOR& normal = directions[face];
        // One triangle large enough to cover the whole picture; with the same normal at all three
        // corners, every pixel looks in the same direction.
        const VERTEX corners[] = {{{-1, 3, 0}, normal}, {{3, -1, 0}, normal}, {{-1, -1, 0}, normal}};
        device->DrawPrimitiveUP(D3DPT_TRIANGLELIST, 1, corners, sizeof *corners);
        EXPECT_EQ(ReadBackBuffer().at(8, 8), 0xFF000000 + face);
    }
    cube->Release();
}

/// Each case moves the texture's four texels in its own way; the result is read at the picture's four quarters.
TEST_F(DeviceTest, CoordinateTransforms)
{
    IDirect3DTexture9* texture = MakeTexture(2, 2, {RED, GREEN, BLUE, WHITE});
    SetStage(0, D3DTOP_SELECTARG1, D3DTA_TEXTURE, D3DTA_CURRENT);
    device->SetTexture(0, texture);
    // Two-part coordinates count as (u, v, 1), so a shift stands in the third row: u + 0.5 takes
    // 0.25 to 0.75 and wraps 0.75 to 0.25, exchanging the columns. A position has a fourth part of
    // 1, so there the shift stands in the fourth row: at x = -0.5, u = 0.5 * -0.5 + 0.5 = 0.25.
    // The projected case reaches the same through (-0.5 + 1) / 2. The fives of the first matrix
    // would spoil the picture if disabled transforms were applied.
    const struct { const char* what; DWORD index, flags; D3DMATRIX matrix; std::vector<D3DCOLOR> quarters; } cases[] = {
        {"as they are", 0, D3DTTFF_DISABLE, {{{5, 5, 5, 5}}}, {RED, GREEN, BLUE, WHITE}},
        {"moved by row 2", 0, D3DTTFF_COUNT2, {{{1, 0}, {0, 1}, {0.5f, 0}}}, {GREEN, RED, WHITE, BLUE}},
        {"u and v exchanged", 0, D3DTTFF_COUNT2, {{{0, 1}, {1, 0}}}, {RED, BLUE, GREEN, WHITE}},
        {"the camera's view of the place", D3DTSS_TCI_CAMERASPACEPOSITION, D3DTTFF_COUNT2,
         {{{0.5f, 0}, {0, -0.5f}, {0, 0}, {0.5f, 0.5f}}}, {RED, GREEN, BLUE, WHITE}},
        {"the same, divided by the fourth", D3DTSS_TCI_CAMERASPACEPOSITION, D3DTTFF_COUNT4 | D3DTTFF_PROJECTED,
         {{{1, 0}, {0, -1}, {0, 0}, {1, 1, 0, 2}}}, {RED, GREEN, BLUE, WHITE}},
    };
    for (const auto& [what, index, flags, matrix, quarters] : cases) {
        device->SetTextureStageState(0, D3DTSS_TEXCOORDINDEX, index);
        device->SetTextureStageState(0, D3DTSS_TEXTURETRANSFORMFLAGS, flags);
        device->SetTransform(D3DTS_TEXTURE0, &matrix);
        DrawSolid(-1, -1, 1, 1);
        const PICTURE_OF_TEST picture = ReadBackBuffer();
        // The four points lie inside the quarters, away from the borders between texels: upper
        // left, upper right, lower left, lower right.
        EXPECT_EQ((std::vector{picture.at(4, 4), picture.at(12, 4), picture.at(4, 12), picture.at(12, 12)}), quarters)
            << what;
    }
    texture->Release();
}

TEST_F(DeviceTest, TargetsAreReadBack)
{
    DrawRectangle(0, 0, SIDE / 2, SIDE, RED);
    IDirect3DSurface9 *target = nullptr, *copy = nullptr, *small = nullptr;
    device->GetBackBuffer(0, 0, D3DBACKBUFFER_TYPE_MONO, &target);
    device->CreateOffscreenPlainSurface(SIDE, SIDE, D3DFMT_X8R8G8B8, D3DPOOL_SYSTEMMEM, &copy, nullptr);
    device->CreateOffscreenPlainSurface(SIDE, 1, D3DFMT_A8R8G8B8, D3DPOOL_SYSTEMMEM, &small, nullptr);
    // The destination has to match the target; a surface of a single row is refused.
    EXPECT_EQ(device->GetRenderTargetData(target, small), D3DERR_INVALIDCALL);
    ASSERT_EQ(device->GetRenderTargetData(target, copy), D3D_OK);

    D3DLOCKED_RECT locked;
    ASSERT_EQ(copy->LockRect(&locked, nullptr, D3DLOCK_READONLY), D3D_OK);
    // Steps to the second row by the pitch, which may be larger than the width times four. The two
    // pixels checked are the neighbours on either side of the border between red and black.
    const auto* row = reinterpret_cast<const D3DCOLOR*>(static_cast<char*>(locked.pBits) + locked.Pitch);
    EXPECT_EQ(row[SIDE / 2 - 1], RED);
    EXPECT_EQ(row[SIDE / 2], BLACK);
    copy->UnlockRect();
    for (IDirect3DSurface9* surface : {target, copy, small})
        surface->Release();
}

TEST_F(DeviceTest, ATargetIsReadAsItWasBeforeTheDraw)
{
    IDirect3DTexture9* texture = nullptr;
    IDirect3DSurface9* target = nullptr;
    device->CreateTexture(SIDE, SIDE, 1, D3DUSAGE_RENDERTARGET, D3DFMT_A8R8G8B8, D3DPOOL_DEFAULT, &texture, nullptr);
    texture->GetSurfaceLevel(0, &target);
    device->SetRenderTarget(0, target);
    device->SetDepthStencilSurface(nullptr);
    DrawRectangle(0, 0, SIDE / 2, SIDE, RED);
    DrawRectangle(SIDE / 2, 0, SIDE, SIDE, GREEN);
    SetStage(0, D3DTOP_SELECTARG1, D3DTA_TEXTURE, D3DTA_CURRENT);
    device->SetTexture(0, texture);
    // Texture and target are the same surface here. Each draw swaps the halves, so red and green
    // become green and red, then change back. If a draw read pixels it had just written, one half
    // would be copied over the other and both would end up alike.
    for (const auto& [left, right] : {std::pair{GREEN, RED}, {RED, GREEN}}) {
        DrawRectangle(SIDE - 0.5f, -0.5f, -0.5f, SIDE - 0.5f);  // exchanges the halves
        const PICTURE_OF_TEST picture = Read(target);
        for (int x = 0; x < SIDE; ++x)
            EXPECT_EQ(picture.at(x, 1), x < SIDE / 2 ? left : right) << x;
    }
    target->Release();
    texture->Release();
}

TEST_F(DeviceTest, PartsOfTargetsAreCopied)
{
    IDirect3DTexture9* texture;
    IDirect3DSurface9 *copy, *backBuffer;
    device->GetBackBuffer(0, 0, D3DBACKBUFFER_TYPE_MONO, &backBuffer);
    device->CreateTexture(4, 4, 1, D3DUSAGE_RENDERTARGET, D3DFMT_A8R8G8B8, D3DPOOL_DEFAULT, &texture, nullptr);
    texture->GetSurfaceLevel(0, &copy);
    DrawRectangle(0, 0, SIDE, SIDE, RED);
    DrawRectangle(8, 4, 10, 6, GREEN);
    // Both wrong parts fail for one reason each: the first has the right size of 4 x 4 but runs
    // two pixels over the right edge, the second lies inside but is 2 x 4 and would have to be
    // stretched.
    const RECT from = {8, 4, 12, 8}, outside = {SIDE - 2, 0, SIDE + 2, 4}, smaller = {0, 0, 2, 4};
    EXPECT_EQ(device->StretchRect(backBuffer, &from, copy, nullptr, D3DTEXF_NONE), D3D_OK);
    const PICTURE_OF_TEST picture = Read(copy);
    // The green square starts at the corner of the part, (8, 4), so it must arrive in the first
    // two columns and rows of the copy; any shift would move it.
    for (int i = 0; i < 16; ++i)
        EXPECT_EQ(asText(picture.pixels[i]), asText(i % 4 < 2 && i / 4 < 2 ? GREEN : RED)) << i;
    for (const RECT* wrong : {&outside, &smaller})
        EXPECT_EQ(device->StretchRect(backBuffer, wrong, copy, nullptr, D3DTEXF_NONE), D3DERR_INVALIDCALL);
    copy->Release();
    texture->Release();
    backBuffer->Release();
}

/// A single white texel in the middle of the part, softened once and twice.
TEST_F(DeviceTest, CopiesCanBeSoftened)
{
    constexpr int PART = 4;
    IDirect3DTexture9* texture;
    IDirect3DSurface9 *copy, *backBuffer;
    device->GetBackBuffer(0, 0, D3DBACKBUFFER_TYPE_MONO, &backBuffer);
    device->CreateTexture(PART, PART, 1, D3DUSAGE_RENDERTARGET, D3DFMT_A8R8G8B8, D3DPOOL_DEFAULT, &texture, nullptr);
    texture->GetSurfaceLevel(0, &copy);
    const RECT part = {6, 3, 6 + PART, 3 + PART};
    // One row of weights per softness, used for both directions. Softening once spreads the texel
    // as 1/4, 1/2, 1/4; doing it again gives 1/16, 4/16, 6/16, 4/16, 1/16, of which the first
    // falls outside the part. The white pixel (7, 4) sits at (1, 1) in the part, so the peak is at
    // index 1.
    const std::array<int, PART> expected[] = {{0, 255, 0, 0}, {64, 128, 64, 0}, {64, 96, 64, 16}};
    for (int softness = 0; softness < 3; ++softness) {
        DrawRectangle(0, 0, SIDE, SIDE, BLACK);
        DrawRectangle(7, 4, 8, 5, WHITE);
        D3DCOPY_softened(device, backBuffer, part, copy, softness);
        const PICTURE_OF_TEST picture = Read(copy);
        for (int y = 0; y < PART; ++y) {
            for (int x = 0; x < PART; ++x) {
                // A texel's value is the product of its column and row weights: at the peak 128 *
                // 128 / 255 = 64 after one pass and 96 * 96 / 255 = 36 after two. The tolerance of
                // 3 leaves room for rounding in each pass.
                const int wanted = expected[softness][x] * expected[softness][y] / 255;
                EXPECT_NEAR(picture.at(x, y) & 0xFF, wanted, 3) << softness << ": " << x << ", " << y;
            }
        }
    }
    copy->Release();
    texture->Release();
    backBuffer->Release();
}

TEST_F(DeviceTest, TargetsShowWhatWasDrawnLast)
{
    IDirect3DTexture9* textures[2];
    IDirect3DSurface9 *surfaces[2], *backBuffer;
    device->GetBackBuffer(0, 0, D3DBACKBUFFER_TYPE_MONO, &backBuffer);
    for (int i = 0; i < 2; ++i) {
        device->CreateTexture(SIDE, SIDE, 1, D3DUSAGE_RENDERTARGET, D3DFMT_A8R8G8B8, D3DPOOL_DEFAULT, &textures[i],
                              nullptr);
        textures[i]->GetSurfaceLevel(0, &surfaces[i]);
    }
    for (const D3DCOLOR colour : {RED, GREEN, BLUE}) {
        // The second one shows the first, which is drawn over meanwhile.
        device->SetRenderTarget(0, surfaces[0]);
        // The first texture must not stay bound while it is drawn into, hence the unbinding before
        // each draw that has it as target.
        device->SetTexture(0, nullptr);
        DrawRectangle(0, 0, SIDE, SIDE, colour);
        device->SetRenderTarget(0, surfaces[1]);
        device->SetTexture(0, textures[0]);
        DrawRectangle(0, 0, SIDE, SIDE);
        device->SetRenderTarget(0, surfaces[0]);
        device->SetTexture(0, nullptr);
        // Black comes after the second target has taken the colour. Were that draw put off or the
        // order lost, the second would turn black too; a copy from an earlier round would show the
        // previous colour.
        DrawRectangle(0, 0, SIDE, SIDE, BLACK);
        // Both textures are looked at through the back buffer, so neither is the target while it
        // is sampled.
        device->SetRenderTarget(0, backBuffer);
        for (int i = 0; i < 2; ++i) {
            device->SetTexture(0, textures[i]);
            EXPECT_EQ(asText(DrawColour(WHITE)), asText(i ? colour : BLACK));
        }
        device->SetTexture(0, nullptr);
    }
    for (int i = 0; i < 2; ++i) {
        surfaces[i]->Release();
        textures[i]->Release();
    }
    backBuffer->Release();
}

TEST_F(DeviceTest, RefusedTextures)
{
    // The height is 4 throughout. A 4 x 4 texture has the sizes 4, 2 and 1, so a fourth level can
    // not exist.
    const struct { const char* what; UINT width, levels; DWORD usage; D3DFORMAT format; D3DPOOL pool; } cases[] = {
        {"no size", 0, 1, 0, D3DFMT_A8R8G8B8, D3DPOOL_MANAGED},
        {"more levels than sizes", 4, 4, 0, D3DFMT_A8R8G8B8, D3DPOOL_MANAGED},
        {"a format that is only a name", 4, 1, 0, D3DFMT_A4R4G4B4, D3DPOOL_MANAGED},
        {"a compressed target", 4, 1, D3DUSAGE_RENDERTARGET, D3DFMT_DXT5, D3DPOOL_DEFAULT},
        {"a target in the managed pool", 4, 1, D3DUSAGE_RENDERTARGET, D3DFMT_A8R8G8B8, D3DPOOL_MANAGED},
        {"a depth buffer of colours", 4, 1, D3DUSAGE_DEPTHSTENCIL, D3DFMT_A8R8G8B8, D3DPOOL_DEFAULT},
    };
    for (const auto& [what, width, levels, usage, format, pool] : cases) {
        // Set to null for every case, so the second check shows that a refused call hands out no
        // texture.
        IDirect3DTexture9* texture = nullptr;
        EXPECT_EQ(device->CreateTexture(width, 4, levels, usage, format, pool, &texture, nullptr), D3DERR_INVALIDCALL)
            << what;
        EXPECT_EQ(texture, nullptr) << what;
    }
}

TEST_F(DeviceTest, TexturesFromFiles)
{
    // A TGA file of 8 x 4 equal pixels, packed.
    const uint8_t file[] = {0, 0, 10, 0, 0, 0, 0, 0, 0, 0, 0, 0, 8, 0, 4, 0, 32, 0, 0x9F, 0x20, 0x40, 0x80, 0xC0};
    SetStage(0, D3DTOP_SELECTARG1, D3DTA_TEXTURE, D3DTA_CURRENT);
    IDirect3DTexture9 *plain = nullptr, *compressed = nullptr;
    ASSERT_EQ(D3DXCreateTextureFromFileInMemory(device, file, sizeof file, &plain), D3D_OK);
    // The level count is taken from the file, which holds one picture, so this texture has a
    // single level; the plain call builds the whole chain instead, 8, 4, 2 and 1 texels wide.
    ASSERT_EQ(D3DXCreateTextureFromFileInMemoryEx(device, file, sizeof file, D3DX_FROM_FILE, D3DX_FROM_FILE,
                                                  D3DX_FROM_FILE, 0, D3DFMT_DXT5, D3DPOOL_MANAGED, D3DX_DEFAULT,
                                                  D3DX_DEFAULT, 0, nullptr, nullptr, &compressed),
              D3D_OK);
    D3DSURFACE_DESC description;
    compressed->GetLevelDesc(0, &description);
    EXPECT_EQ(description.Format, D3DFMT_DXT5);
    EXPECT_EQ(description.Width, 8u);
    EXPECT_EQ(plain->GetLevelCount(), 4u);
    EXPECT_EQ(compressed->GetLevelCount(), 1u);
    for (IDirect3DTexture9* texture : {plain, compressed}) {
        device->SetTexture(0, texture);
        // The tolerance of 2 is for the compressed texture, whose blocks store colours less
        // exactly.
        EXPECT_TRUE(isNear(DrawColour(WHITE), 0xC0804020, 2));
    }

    // Back from blocks to pixels; sizes must agree.
    IDirect3DSurface9 *blocks = nullptr, *pixels = nullptr, *smaller = nullptr;
    compressed->GetSurfaceLevel(0, &blocks);
    plain->GetSurfaceLevel(0, &pixels);
    // Level 1 measures 4 x 2 against the 8 x 4 of the blocks, so copying into it would need
    // scaling, which is refused.
    plain->GetSurfaceLevel(1, &smaller);
    EXPECT_EQ(D3DXLoadSurfaceFromSurface(pixels, nullptr, nullptr, blocks, nullptr, nullptr, D3DX_DEFAULT, 0), D3D_OK);
    EXPECT_EQ(D3DXLoadSurfaceFromSurface(smaller, nullptr, nullptr, blocks, nullptr, nullptr, D3DX_DEFAULT, 0),
              D3DERR_INVALIDCALL);
    // Surfaces and textures are different types, so the list needs their common base. The two
    // surfaces of the plain texture must go before it does, as they count as references to it and
    // its last release is expected to return 0.
    for (IUnknown* held : {static_cast<IUnknown*>(blocks), static_cast<IUnknown*>(pixels),
                           static_cast<IUnknown*>(smaller), static_cast<IUnknown*>(compressed)})
        held->Release();
    EXPECT_EQ(plain->Release(), 0u);
    // The array holds 23 bytes, so 20 cut the file short, which must be reported as invalid data.
    EXPECT_EQ(D3DXCreateTextureFromFileInMemory(device, file, 20, &plain), D3DXERR_INVALIDDATA);
    EXPECT_STREQ(DXGetErrorString9A(D3DXERR_INVALIDDATA), "D3DXERR_INVALIDDATA");
}
