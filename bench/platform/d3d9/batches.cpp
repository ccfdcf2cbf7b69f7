// A frame of 3,000 small batches through the device, beside the same frame as a hand-written OpenGL loop. Each batch
// has its own place and buffers; every third changes the texture, every tenth the blending. The aim: at most 1.5 times
// the loop's processor time.
#include "bench/support/comparison.h"
#include "platform/d3d9/testing.h"

#include <array>
#include <d3dx9.h>
#include <epoxy/gl.h>

namespace {

constexpr int BATCH_COUNT = 3000, BUFFER_COUNT = 100, TEXTURE_COUNT = 16, TRIANGLE_COUNT = 12;

struct VERTEX {
    float x, y, z;
    D3DCOLOR colour;
    float u, v;
};
using VERTICES = std::array<VERTEX, TRIANGLE_COUNT + 2>;
using INDICES = std::array<WORD, 3 * TRIANGLE_COUNT>;

VERTICES makeVertices()
{
    VERTICES vertices;
    for (size_t i = 0; i < vertices.size(); ++i)
        vertices[i] = {0.01f * float(i / 2), 0.01f * float(i % 2), 0.5f, 0x80FFFFFF, float(i / 2), float(i % 2)};
    return vertices;
}

INDICES makeIndices()
{
    INDICES indices;
    for (size_t i = 0; i < indices.size(); ++i)
        indices[i] = i / 3 + i % 3;
    return indices;
}

D3DMATRIX makeWorld(int batch)
{
    return {{{1, 0, 0, 0}, {0, 1, 0, 0}, {0, 0, 1, 0}, {float(batch % 50) / 25 - 1, float(batch / 50) / 30 - 1, 0, 1}}};
}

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
    std::array<IDirect3DVertexBuffer9*, BUFFER_COUNT> vertices;
    std::array<IDirect3DIndexBuffer9*, BUFFER_COUNT> indices;
    std::array<IDirect3DTexture9*, TEXTURE_COUNT> textures;
    for (int i = 0; i < BUFFER_COUNT; ++i) {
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
            device->SetTexture(0, textures[i / 3 % TEXTURE_COUNT]);
            device->SetRenderState(D3DRS_ALPHABLENDENABLE, i / 10 % 2);
            device->SetStreamSource(0, vertices[i % BUFFER_COUNT], 0, sizeof(VERTEX));
            device->SetIndices(indices[i % BUFFER_COUNT]);
            device->DrawIndexedPrimitive(D3DPT_TRIANGLELIST, 0, 0, TRIANGLE_COUNT + 2, 0, TRIANGLE_COUNT);
        }
        glFinish();
    };
    drawFrame();  // Compiles and fills.
    for (auto _ : state)
        drawFrame();
    for (int i = 0; i < BUFFER_COUNT; ++i) {
        vertices[i]->Release();
        indices[i]->Release();
    }
    for (auto* texture : textures)
        texture->Release();
}

// ---- By hand --------------------------------------------------------------------------------------------------------

GLuint linkProgram()
{
    const char* const texts[] = {
        "#version 450\nlayout(location = 0) in vec3 place; layout(location = 1) in vec4 colour;"
        "layout(location = 2) in vec2 uv; layout(location = 0) uniform mat4 matrix; out vec4 tint; out vec2 at;"
        "void main() { gl_Position = matrix * vec4(place, 1.0); tint = colour; at = uv; }",
        "#version 450\nin vec4 tint; in vec2 at; layout(binding = 0) uniform sampler2D picture; out vec4 result;"
        "void main() { result = texture(picture, at) * tint; }"};
    const GLuint program = glCreateProgram();
    for (int i = 0; i < 2; ++i) {
        const GLuint shader = glCreateShader(i ? GL_FRAGMENT_SHADER : GL_VERTEX_SHADER);
        glShaderSource(shader, 1, &texts[i], nullptr);
        glCompileShader(shader);
        glAttachShader(program, shader);
    }
    glLinkProgram(program);
    return program;
}

GLuint makeMesh()
{
    const VERTICES vertices = makeVertices();
    const INDICES indices = makeIndices();
    GLuint mesh, buffers[2];
    glGenVertexArrays(1, &mesh);
    glGenBuffers(2, buffers);
    glBindVertexArray(mesh);
    glBindBuffer(GL_ARRAY_BUFFER, buffers[0]);
    glBufferData(GL_ARRAY_BUFFER, sizeof vertices, &vertices, GL_STATIC_DRAW);
    glBindBuffer(GL_ELEMENT_ARRAY_BUFFER, buffers[1]);
    glBufferData(GL_ELEMENT_ARRAY_BUFFER, sizeof indices, &indices, GL_STATIC_DRAW);
    const auto at = [](size_t offset) { return reinterpret_cast<const void*>(offset); };
    glVertexAttribPointer(0, 3, GL_FLOAT, GL_FALSE, sizeof(VERTEX), at(0));
    glVertexAttribPointer(1, GL_BGRA, GL_UNSIGNED_BYTE, GL_TRUE, sizeof(VERTEX), at(12));
    glVertexAttribPointer(2, 2, GL_FLOAT, GL_FALSE, sizeof(VERTEX), at(16));
    for (GLuint i = 0; i < 3; ++i)
        glEnableVertexAttribArray(i);
    return mesh;
}

void byHand(benchmark::State& state)
{
    STAGE stage;
    std::array<GLuint, BUFFER_COUNT> meshes;
    std::array<GLuint, TEXTURE_COUNT> textures;
    std::ranges::generate(meshes, makeMesh);
    glGenTextures(TEXTURE_COUNT, textures.data());
    for (const GLuint texture : textures) {
        glBindTexture(GL_TEXTURE_2D, texture);
        glTexStorage2D(GL_TEXTURE_2D, 1, GL_RGBA8, 4, 4);
    }
    // Into the same kind of target: the window's own would cost more.
    GLuint target, framebuffer;
    glCreateTextures(GL_TEXTURE_2D, 1, &target);
    glTextureStorage2D(target, 1, GL_RGBA8, 256, 256);
    glCreateFramebuffers(1, &framebuffer);
    glNamedFramebufferTexture(framebuffer, GL_COLOR_ATTACHMENT0, target, 0);
    glBindFramebuffer(GL_FRAMEBUFFER, framebuffer);
    glViewport(0, 0, 256, 256);
    glUseProgram(linkProgram());
    glBlendFunc(GL_SRC_ALPHA, GL_ZERO);
    glEnable(GL_CULL_FACE);
    const D3DMATRIX view = makeWorld(1275), projection = makeWorld(1275);
    const auto drawFrame = [&] {
        for (int i = 0; i < BATCH_COUNT; ++i) {
            D3DMATRIX matrix = makeWorld(i);
            D3DXMatrixMultiply(&matrix, &matrix, &view);
            D3DXMatrixMultiply(&matrix, &matrix, &projection);
            glUniformMatrix4fv(0, 1, GL_FALSE, &matrix.m[0][0]);
            if (i % 3 == 0)
                glBindTexture(GL_TEXTURE_2D, textures[i / 3 % TEXTURE_COUNT]);
            if (i % 10 == 0)
                (i / 10 % 2 ? glEnable : glDisable)(GL_BLEND);
            glBindVertexArray(meshes[i % BUFFER_COUNT]);
            glDrawElements(GL_TRIANGLES, 3 * TRIANGLE_COUNT, GL_UNSIGNED_SHORT, nullptr);
        }
        glFinish();
    };
    drawFrame();  // Compiles and fills.
    for (auto _ : state)
        drawFrame();
}

}  // namespace

static const COMPARISON s_batches("draw 3,000 batches", {
                                                            {"the device", throughTheDevice},
                                                            {"OpenGL by hand", byHand},
                                                        });
