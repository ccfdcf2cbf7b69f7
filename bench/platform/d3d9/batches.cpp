// A frame of small batches through the device. The aim: at most 1.5 times the processor time of OpenGL by hand.
#include "bench/support/comparison.h"
#include "bench/support/opengl_loop.h"

namespace {

/// The device and its window: their OpenGL context serves both loops.
class STAGE
{
public:
    STAGE()
    {
        const WNDCLASSEXA windowClass = {.lpfnWndProc = DefWindowProcA, .lpszClassName = "bench"};
        RegisterClassExA(&windowClass);
        m_window = CreateWindowExA(0, "bench", "bench", 0, 0, 0, 256, 256, nullptr, nullptr, nullptr, nullptr);
        m_direct3d = Direct3DCreate9(D3D_SDK_VERSION);
        D3DPRESENT_PARAMETERS parameters = {
            .BackBufferWidth = 256, .BackBufferHeight = 256, .BackBufferFormat = D3DFMT_A8R8G8B8, .Windowed = TRUE};
        m_direct3d->CreateDevice(0, D3DDEVTYPE_HAL, m_window, 0, &parameters, &device);
    }
    ~STAGE()
    {
        device->Release();
        m_direct3d->Release();
        DestroyWindow(m_window);
    }

    IDirect3DDevice9* device = nullptr;

private:
    HWND m_window;
    IDirect3D9* m_direct3d;
};

template<class BUFFER, class CONTENT>
void write(BUFFER* buffer, const CONTENT& content)
{
    void* data = nullptr;
    buffer->Lock(0, 0, &data, 0);
    *static_cast<CONTENT*>(data) = content;
    buffer->Unlock();
}

void throughTheDevice(benchmark::State& state)
{
    STAGE stage;
    IDirect3DDevice9* const device = stage.device;
    std::array<IDirect3DVertexBuffer9*, MESH_COUNT> vertices;
    std::array<IDirect3DIndexBuffer9*, MESH_COUNT> indices;
    std::array<IDirect3DTexture9*, TEXTURE_COUNT> textures;
    for (int i = 0; i < MESH_COUNT; ++i) {
        device->CreateVertexBuffer(sizeof(VERTICES), 0, 0, D3DPOOL_MANAGED, &vertices[i], nullptr);
        device->CreateIndexBuffer(sizeof(INDICES), 0, D3DFMT_INDEX16, D3DPOOL_MANAGED, &indices[i], nullptr);
        write(vertices[i], makeVertices());
        write(indices[i], makeIndices());
    }
    for (auto& texture : textures)
        device->CreateTexture(4, 4, 1, 0, D3DFMT_A8R8G8B8, D3DPOOL_MANAGED, &texture, nullptr);

    device->SetRenderState(D3DRS_LIGHTING, FALSE);
    device->SetRenderState(D3DRS_SRCBLEND, D3DBLEND_SRCALPHA);
    device->SetFVF(D3DFVF_XYZ | D3DFVF_DIFFUSE | D3DFVF_TEX1);
    const auto drawFrame = [&] {
        for (int i = 0; i < BATCH_COUNT; ++i) {
            const D3DMATRIX world = makeWorld(i);
            device->SetTransform(D3DTS_WORLD, &world);
            device->SetTexture(0, textures[getTexture(i)]);
            device->SetRenderState(D3DRS_ALPHABLENDENABLE, isBlended(i));
            device->SetStreamSource(0, vertices[getMesh(i)], 0, sizeof(VERTEX));
            device->SetIndices(indices[getMesh(i)]);
            device->DrawIndexedPrimitive(D3DPT_TRIANGLELIST, 0, 0, TRIANGLE_COUNT + 2, 0, TRIANGLE_COUNT);
        }
        glFinish();
    };
    drawFrame();  // Compiles and fills.
    for (auto _ : state)
        drawFrame();
    for (int i = 0; i < MESH_COUNT; ++i) {
        vertices[i]->Release();
        indices[i]->Release();
    }
    for (auto* texture : textures)
        texture->Release();
}

}  // namespace

static const COMPARISON s_batches("draw 3,000 batches", {
                                                            {"the device", throughTheDevice},
                                                            {"OpenGL by hand", drawByHand<STAGE>},
                                                        });
