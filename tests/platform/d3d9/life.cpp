// Frames, resets, lost devices, threads, and what tests can see of a device.
#include "device_test.h"

#include <atomic>
#include <chrono>
#include <thread>

// A reset needs every outside reference to the default pool to be gone. The managed texture is
// held all the time and does not stand in the way.
TEST_F(DeviceTest, ResetIsRefusedWhileTheDefaultPoolIsInUse)
{
    IDirect3DTexture9 *managed = MakeTexture(1, 1, {GREEN}), *target = nullptr;
    IDirect3DSurface9 *backBuffer = nullptr, *depth = nullptr;
    device->CreateTexture(4, 4, 1, D3DUSAGE_RENDERTARGET, D3DFMT_A8R8G8B8, D3DPOOL_DEFAULT, &target, nullptr);
    device->CreateDepthStencilSurface(4, 4, D3DFMT_D16, D3DMULTISAMPLE_NONE, 0, TRUE, &depth, nullptr);
    device->GetBackBuffer(0, 0, D3DBACKBUFFER_TYPE_MONO, &backBuffer);
    // The device goes on using this surface after the test has released it. The reset that
    // succeeds below shows that such a use does not count as being held.
    device->SetDepthStencilSurface(depth);

    parameters.BackBufferWidth = 24;
    // Each round tries a reset first and then gives up one object. In the last round the back
    // buffer alone is left, and that is still enough for a refusal.
    for (IUnknown* held :
         {static_cast<IUnknown*>(target), static_cast<IUnknown*>(depth), static_cast<IUnknown*>(backBuffer)})
    {
        EXPECT_EQ(device->Reset(&parameters), D3DERR_INVALIDCALL);
        EXPECT_EQ(device->TestCooperativeLevel(), D3DERR_DEVICENOTRESET) << "only another reset helps";
        held->Release();
    }
    ASSERT_EQ(device->Reset(&parameters), D3D_OK);
    EXPECT_EQ(device->TestCooperativeLevel(), D3D_OK);

    // White is neither the red of the vertices nor the black that unlit geometry gets, so the
    // check below can tell a lit draw from one that did not happen.
    device->Clear(0, nullptr, D3DCLEAR_TARGET | D3DCLEAR_ZBUFFER, WHITE, 1, 0);
    DrawSolid(-1, -1, 1, 1, RED);
    EXPECT_EQ(ReadBackBuffer().at(8, 8), BLACK) << "states are the first ones again: lighting is on";
    SetPlainStates();
    device->SetTexture(0, managed);
    // The rectangle is as wide as the new back buffer. With the old width, the count of 24 * SIDE
    // green pixels could not be reached.
    DrawRectangle(0, 0, 24, SIDE);
    const PICTURE_OF_TEST picture = ReadBackBuffer();
    EXPECT_EQ(picture.width, 24);
    EXPECT_EQ(std::ranges::count(picture.pixels, GREEN), 24 * SIDE) << "managed textures stay";
    managed->Release();
}

TEST_F(DeviceTest, ALostDeviceComesBackWithAReset)
{
    // The 2 is the number of times that TestCooperativeLevel still answers "lost": the calls after
    // Present and after the failed Reset use them up, and the third one reports that a reset is
    // possible. Present and Reset fail in between without shortening the wait.
    D3DTEST_loseDevice(device, 2);
    DrawColour(WHITE);
    EXPECT_EQ(ReadBackBuffer().at(0, 0), BLACK) << "drawing has no effect";
    EXPECT_EQ(device->Present(nullptr, nullptr, nullptr, nullptr), D3DERR_DEVICELOST);
    EXPECT_EQ(device->TestCooperativeLevel(), D3DERR_DEVICELOST);
    EXPECT_EQ(device->Reset(&parameters), D3DERR_DEVICELOST);
    EXPECT_EQ(device->TestCooperativeLevel(), D3DERR_DEVICELOST);
    EXPECT_EQ(device->TestCooperativeLevel(), D3DERR_DEVICENOTRESET);
    EXPECT_EQ(device->Reset(&parameters), D3D_OK);
    EXPECT_EQ(device->TestCooperativeLevel(), D3D_OK);
    SetPlainStates();
    EXPECT_EQ(DrawColour(GREEN), GREEN);
}

TEST_F(DeviceTest, AResetDropsAPictureThatWasNotShown)
{
    IDirect3DTexture9* texture;
    IDirect3DSurface9 *target, *backBuffer;
    device->CreateTexture(SIDE, SIDE, 1, D3DUSAGE_RENDERTARGET, D3DFMT_A8R8G8B8, D3DPOOL_DEFAULT, &texture, nullptr);
    texture->GetSurfaceLevel(0, &target);
    device->GetBackBuffer(0, 0, D3DBACKBUFFER_TYPE_MONO, &backBuffer);
    // The copy leaves a picture in the back buffer that no Present follows. Its source is then
    // released, so the reset meets work whose texture the program has already given up.
    device->StretchRect(target, nullptr, backBuffer, nullptr, D3DTEXF_NONE);
    // These references must go before the reset, which is refused while the program holds anything
    // of the default pool.
    for (IUnknown* held : {static_cast<IUnknown*>(backBuffer), static_cast<IUnknown*>(target)})
        held->Release();
    texture->Release();
    EXPECT_EQ(device->Reset(&parameters), D3D_OK);
    SetPlainStates();
    EXPECT_EQ(DrawColour(GREEN), GREEN);
}

/// A loader makes, fills and drops resources while the device draws with those that are ready.
TEST_F(DeviceTest, ResourcesFromAnotherThread)
{
    constexpr int COUNT = 200;
    // A handover place for one texture: null means empty. The loader stores only when it is empty
    // and the drawing thread empties it with an exchange, so no texture is overwritten or taken
    // twice. The reference goes along with the pointer, and the thread that draws releases it.
    std::atomic<IDirect3DTexture9*> finished = nullptr;
    const size_t resources = D3DTEST_getResourceCount(device);
    std::thread loader([&] {
        for (int i = 1; i <= COUNT; ++i) {
            IDirect3DTexture9* dropped = MakeTexture(8, 8, std::vector<D3DCOLOR>(64, RED));
            IDirect3DVertexBuffer9* buffer = nullptr;
            void* data = nullptr;
            device->CreateVertexBuffer(64, 0, 0, D3DPOOL_MANAGED, &buffer, nullptr);
            EXPECT_EQ(buffer->Lock(0, 0, &data, 0), D3D_OK);
            buffer->Unlock();
            // A sum of 0 means that both counts reached zero, so neither object is held by
            // anything else.
            EXPECT_EQ(buffer->Release() + dropped->Release(), 0u);
            // The number of the round is the blue of the texels. It ends at 200 and so fits into
            // one byte, which makes each texture recognisable to the thread that draws.
            IDirect3DTexture9* texture = MakeTexture(4, 4, std::vector<D3DCOLOR>(16, 0xFF000000 + i));
            while (finished.load())
                std::this_thread::yield();
            finished = texture;
        }
    });
    for (int i = 1; i <= COUNT; ++i) {
        while (!finished.load())
            std::this_thread::yield();
        IDirect3DTexture9* texture = finished.exchange(nullptr);
        device->SetTexture(0, texture);
        EXPECT_EQ(DrawColour(WHITE), 0xFF000000 + i);
        // Unbinding comes before the release, so that the device does not keep the last texture
        // and spoil the count at the end.
        device->SetTexture(0, nullptr);
        texture->Release();
    }
    loader.join();
    for (int picture = 0; picture < 2; ++picture)  // the first one may still need them
        device->Present(nullptr, nullptr, nullptr, nullptr);
    // The loader has ended and two pictures have been presented, so the count must be back at the
    // value taken before the thread began.
    EXPECT_EQ(D3DTEST_getResourceCount(device), resources);
}

TEST_F(DeviceTest, BuffersAreDrawnAsTheyWereLastWritten)
{
    constexpr WORD ORDER[] = {0, 1, 2, 3};
    IDirect3DVertexBuffer9* vertices = nullptr;
    IDirect3DIndexBuffer9* indices = nullptr;
    void* data = nullptr;
    device->CreateVertexBuffer(8 * sizeof(FLAT_VERTEX), D3DUSAGE_DYNAMIC, 0, D3DPOOL_SYSTEMMEM, &vertices, nullptr);
    device->CreateIndexBuffer(sizeof ORDER, D3DUSAGE_WRITEONLY, D3DFMT_INDEX16, D3DPOOL_MANAGED, &indices, nullptr);
    ASSERT_EQ(indices->Lock(0, 0, &data, 0), D3D_OK);
    std::ranges::copy(ORDER, static_cast<WORD*>(data));
    indices->Unlock();
    device->SetFVF(FLAT_FVF);
    EXPECT_EQ(device->DrawPrimitive(D3DPT_TRIANGLESTRIP, 0, 2), D3DERR_INVALIDCALL) << "no stream yet";
    device->SetStreamSource(0, vertices, 0, sizeof(FLAT_VERTEX));
    device->SetIndices(indices);

    // Replaces four of the eight vertices with a square of 4 x 4 pixels at `left`. The lock has no
    // flags that promise to leave vertices in use alone, so draws that were made earlier must keep
    // the old contents.
    const auto write = [&](UINT first, float left, D3DCOLOR colour) {
        const FLAT_VERTEX corners[] = {
            {left, 0, 1, 1, colour}, {left + 4, 0, 1, 1, colour}, {left, 4, 1, 1, colour}, {left + 4, 4, 1, 1, colour}};
        ASSERT_EQ(vertices->Lock(first * sizeof *corners, sizeof corners, &data, 0), D3D_OK);
        std::ranges::copy(corners, static_cast<FLAT_VERTEX*>(data));
        vertices->Unlock();
    };
    write(0, 0, RED);
    EXPECT_EQ(device->DrawPrimitive(D3DPT_TRIANGLESTRIP, 0, 2), D3D_OK);
    write(4, 4, GREEN);
    // The base vertex 4 is added to the indices 0 to 3, which selects the green square in the
    // second half of the buffer.
    EXPECT_EQ(device->DrawIndexedPrimitive(D3DPT_TRIANGLESTRIP, 4, 0, 4, 0, 2), D3D_OK);
    // Overwrites the vertices of the red square after its draw. Red must still appear at x = 1,
    // and the last draw must find blue at x = 9.
    write(0, 8, BLUE);
    DrawRectangle(12, 0, 16, 4, WHITE);  // Its vertices do not disturb the stream.
    EXPECT_EQ(device->DrawIndexedPrimitive(D3DPT_TRIANGLESTRIP, 0, 0, 4, 0, 2), D3D_OK);
    const PICTURE_OF_TEST picture = ReadBackBuffer();
    EXPECT_EQ((std::vector{picture.at(1, 1), picture.at(5, 1), picture.at(9, 1), picture.at(13, 1)}),
              (std::vector{RED, GREEN, BLUE, WHITE}));
    // The buffer holds exactly eight vertices, so one byte more is out of bounds.
    EXPECT_EQ(vertices->Lock(0, 8 * sizeof(FLAT_VERTEX) + 1, &data, 0), D3DERR_INVALIDCALL);
    vertices->Release();
    indices->Release();
}

/// Each draw keeps the transform and the vertices that it was given, although the next follow at once.
TEST_F(DeviceTest, ManyDrawsInAFrame)
{
    // The source factor is one by default, so with a destination factor of one the colours add up.
    // The vertices have the colour 1, which makes each visible draw add one step of blue.
    device->SetRenderState(D3DRS_ALPHABLENDENABLE, TRUE);
    device->SetRenderState(D3DRS_DESTBLEND, D3DBLEND_ONE);
    const SOLID_VERTEX triangle[] = {{0, 1, 0.5f, 1}, {1, -1, 0.5f, 1}, {-1, -1, 0.5f, 1}};
    std::vector<SOLID_VERTEX> many(3 * 3000);
    for (size_t i = 0; i < many.size(); ++i)
        many[i] = triangle[i % 3];
    D3DMATRIX world = IDENTITY;
    device->SetFVF(SOLID_FVF);
    for (int i = 0; i < 120; ++i) {
        // Only the last triangle of each draw lies where it is looked at.
        world.m[3][0] = i % 2 ? 5 : 0;
        // Even rounds draw one triangle over the middle. Odd rounds draw 3000 that are moved 5 to
        // the right, out of the picture. A draw that used its neighbour's matrix or vertices would
        // change the sum.
        device->SetTransform(D3DTS_WORLD, &world);
        device->DrawPrimitiveUP(D3DPT_TRIANGLELIST, i % 2 ? 3000 : 1, many.data(), sizeof many[0]);
    }
    // Half of the 120 draws reach this pixel, hence 60.
    EXPECT_EQ(ReadBackBuffer().at(8, 8), BLACK + 60);
}

TEST_F(DeviceTest, TheWindowShowsThePicture)
{
    DrawRectangle(0, 0, 8, 8, RED);
    DrawRectangle(8, 0, 16, 8, GREEN);
    DrawRectangle(0, 8, 8, 16, 0xFF204080);
    const std::vector<D3DCOLOR> drawn = ReadBackBuffer().pixels;
    device->Present(nullptr, nullptr, nullptr, nullptr);
    EXPECT_EQ(D3DTEST_readWindow(device, SIDE, SIDE), drawn);

    // Each entry raises a channel by 64 and stops at 255; the factor 257 spreads 8 bits over 16,
    // as 255 * 257 = 65535. So 0x204080 is shown as 0x6080C0, and the black quarter as 0x404040.
    D3DGAMMARAMP brighter;
    for (int i = 0; i < 256; ++i)
        brighter.red[i] = brighter.green[i] = brighter.blue[i] = std::min(i + 64, 255) * 257;
    device->SetGammaRamp(0, 0, &brighter);
    device->Present(nullptr, nullptr, nullptr, nullptr);
    const PICTURE_OF_TEST shown = {SIDE, D3DTEST_readWindow(device, SIDE, SIDE)};
    EXPECT_EQ((std::vector{shown.at(3, 3), shown.at(12, 3), shown.at(3, 12), shown.at(12, 12)}),
              (std::vector<D3DCOLOR>{0xFFFF4040, 0xFF40FF40, 0xFF6080C0, 0xFF404040}));
    EXPECT_EQ(DrawColour(BLUE), BLUE) << "the next frame is drawn as before";
}

TEST_F(DeviceTest, NeverMoreThanSixtyFramesASecond)
{
    using namespace std::chrono;
    device->Present(nullptr, nullptr, nullptr, nullptr);
    const auto start = steady_clock::now();
    for (int i = 0; i < 13; ++i)
        device->Present(nullptr, nullptr, nullptr, nullptr);
    // Thirteen frames have at least twelve full intervals between them: 12 / 60 s is 200 ms, less
    // one for rounding. The Present before the clock starts gives the first frame something to
    // wait for.
    EXPECT_GE(steady_clock::now() - start, milliseconds(199));
}

TEST_F(DeviceTest, RecordsWhatItIsTold)
{
    // Recording starts after the fixture has set its own states, so the list holds just the three
    // calls below. Where a call has no stage, its entry has 0 there, and a null texture is 0 too.
    D3DTEST_startRecording(device);
    device->SetRenderState(D3DRS_ZENABLE, TRUE);
    device->SetTextureStageState(2, D3DTSS_COLOROP, D3DTOP_ADD);
    device->SetTexture(1, nullptr);
    EXPECT_EQ(D3DTEST_getCalls(device), (std::vector<D3D_CALL>{{"SetRenderState", 0, D3DRS_ZENABLE, TRUE},
                                                               {"SetTextureStageState", 2, D3DTSS_COLOROP, D3DTOP_ADD},
                                                               {"SetTexture", 1, 0, 0}}));
}

TEST_F(DeviceTest, TheAdapter)
{
    D3DDISPLAYMODE desktop, mode;
    ASSERT_EQ(direct3d->GetAdapterDisplayMode(0, &desktop), D3D_OK);
    const UINT count = direct3d->GetAdapterModeCount(0, D3DFMT_X8R8G8B8);
    // Without a mode, count - 1 would wrap around to a huge index, so the test stops here.
    ASSERT_GT(count, 0u);
    ASSERT_EQ(direct3d->EnumAdapterModes(0, D3DFMT_X8R8G8B8, count - 1, &mode), D3D_OK);
    EXPECT_EQ(mode.Width, desktop.Width) << "the desktop's own size is the last";
    EXPECT_EQ(direct3d->EnumAdapterModes(0, D3DFMT_X8R8G8B8, count, &mode), D3DERR_INVALIDCALL);
    EXPECT_EQ(direct3d->GetAdapterModeCount(0, D3DFMT_R5G6B5), 0u);
    // Asks about textures only. The depth format D24S8 is thus accepted with the depth usage and
    // refused without it.
    const auto isUsable = [&](D3DDEVTYPE type, DWORD usage, D3DFORMAT format) {
        return direct3d->CheckDeviceFormat(0, type, desktop.Format, usage, D3DRTYPE_TEXTURE, format) == D3D_OK;
    };
    EXPECT_TRUE(isUsable(D3DDEVTYPE_HAL, 0, D3DFMT_DXT5));
    EXPECT_TRUE(isUsable(D3DDEVTYPE_HAL, D3DUSAGE_DEPTHSTENCIL, D3DFMT_D24S8));
    EXPECT_FALSE(isUsable(D3DDEVTYPE_HAL, D3DUSAGE_DEPTHSTENCIL, D3DFMT_D32));
    EXPECT_FALSE(isUsable(D3DDEVTYPE_HAL, 0, D3DFMT_D24S8));
    EXPECT_FALSE(isUsable(D3DDEVTYPE_REF, 0, D3DFMT_A8R8G8B8));
}
