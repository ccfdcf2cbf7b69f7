/// A frame of 3,000 small batches, and a hand-written OpenGL loop that draws it: what the device and the render library
/// are measured by. Each batch has its own place and one of 100 meshes; every third changes the texture, every tenth
/// the blending.
#pragma once
#include <benchmark/benchmark.h>

#include <algorithm>
#include <array>
#include <d3dx9.h>
#include <epoxy/gl.h>

constexpr int BATCH_COUNT = 3000, MESH_COUNT = 100, TEXTURE_COUNT = 16, TRIANGLE_COUNT = 12;
constexpr int getMesh(int batch) { return batch % MESH_COUNT; }
constexpr int getTexture(int batch) { return batch / 3 % TEXTURE_COUNT; }
constexpr bool isBlended(int batch) { return batch / 10 % 2; }

struct VERTEX {
    float x, y, z;
    D3DCOLOR colour;
    float u, v;
};
using VERTICES = std::array<VERTEX, TRIANGLE_COUNT + 2>;
using INDICES = std::array<WORD, 3 * TRIANGLE_COUNT>;

inline VERTICES makeVertices()
{
    VERTICES vertices;
    for (size_t i = 0; i < vertices.size(); ++i)
        vertices[i] = {0.01f * float(i / 2), 0.01f * float(i % 2), 0.5f, 0x80FFFFFF, float(i / 2), float(i % 2)};
    return vertices;
}

inline INDICES makeIndices()
{
    INDICES indices;
    for (size_t i = 0; i < indices.size(); ++i)
        indices[i] = i / 3 + i % 3;
    return indices;
}

inline D3DMATRIX makeWorld(int batch)
{
    return {{{1, 0, 0, 0}, {0, 1, 0, 0}, {0, 0, 1, 0}, {float(batch % 50) / 25 - 1, float(batch / 50) / 30 - 1, 0, 1}}};
}

/// Needs an OpenGL context, and draws into a target of its own.
class OPENGL_LOOP
{
public:
    OPENGL_LOOP()
    {
        std::ranges::generate(m_meshes, makeMesh);
        glGenTextures(TEXTURE_COUNT, m_textures.data());
        for (const GLuint texture : m_textures) {
            glBindTexture(GL_TEXTURE_2D, texture);
            glTexStorage2D(GL_TEXTURE_2D, 1, GL_RGBA8, 4, 4);
        }
        // The window's own buffer would cost more than the device's.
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
    }

    void DrawFrame() const
    {
        const D3DMATRIX view = makeWorld(1275), projection = makeWorld(1275);
        for (int i = 0; i < BATCH_COUNT; ++i) {
            D3DMATRIX matrix = makeWorld(i);
            D3DXMatrixMultiply(&matrix, &matrix, &view);
            D3DXMatrixMultiply(&matrix, &matrix, &projection);
            glUniformMatrix4fv(0, 1, GL_FALSE, &matrix.m[0][0]);
            if (i % 3 == 0)
                glBindTexture(GL_TEXTURE_2D, m_textures[getTexture(i)]);
            if (i % 10 == 0)
                (isBlended(i) ? glEnable : glDisable)(GL_BLEND);
            glBindVertexArray(m_meshes[getMesh(i)]);
            glDrawElements(GL_TRIANGLES, 3 * TRIANGLE_COUNT, GL_UNSIGNED_SHORT, nullptr);
        }
        glFinish();
    }

private:
    static GLuint linkProgram()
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

    static GLuint makeMesh()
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

    std::array<GLuint, MESH_COUNT> m_meshes;
    std::array<GLuint, TEXTURE_COUNT> m_textures;
};

/// A contender. The stage opens the OpenGL context.
template<class STAGE>
void drawByHand(benchmark::State& state)
{
    const STAGE stage;
    const OPENGL_LOOP loop;
    loop.DrawFrame();  // Compiles and fills.
    for (auto _ : state)
        loop.DrawFrame();
}
