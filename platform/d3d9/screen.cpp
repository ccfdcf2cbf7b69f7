#include "screen.h"
#include "platform/window/window.h"
#include "programs.h"
#include <SDL.h>
#include <algorithm>
#include <drive.h>
#include <epoxy/gl.h>
#include <malloc.h>
#include <string>
#include <thread>
#include <vector>

namespace direct3d {

// ---- Gamma ----------------------------------------------------------------------------------------------------------

/// A program that copies the picture through the ramp.
struct SCREEN::GAMMA {
    explicit GAMMA(const D3DGAMMARAMP& ramp);
    ~GAMMA();
    void Draw(GLuint picture) const;

    D3DGAMMARAMP ramp;
    GLuint texture = 0, program = 0, vertices = 0;
};

static constexpr char GAMMA_VERTICES[] = R"(#version 450 core
out vec2 place;
void main()
{
    place = vec2(gl_VertexID & 1, gl_VertexID >> 1) * 2.0;
    gl_Position = vec4(place.x * 2.0 - 1.0, 1.0 - place.y * 2.0, 0.0, 1.0);
}
)";
static constexpr char GAMMA_PIXELS[] = R"(#version 450 core
in vec2 place;
layout(binding = 0) uniform sampler2D picture;
layout(binding = 1) uniform sampler2D ramp;
out vec4 result;
float look(float value, int channel) { return texelFetch(ramp, ivec2(int(value * 255.0 + 0.5), 0), 0)[channel]; }
void main()
{
    vec4 colour = texture(picture, place);
    result = vec4(look(colour.r, 0), look(colour.g, 1), look(colour.b, 2), 1.0);
}
)";

SCREEN::GAMMA::GAMMA(const D3DGAMMARAMP& newRamp) : ramp(newRamp)
{
    const GLuint vertexShader = compileShader(GL_VERTEX_SHADER, GAMMA_VERTICES);
    const GLuint pixelShader = compileShader(GL_FRAGMENT_SHADER, GAMMA_PIXELS);
    program = linkProgram(vertexShader, pixelShader);
    glDeleteShader(vertexShader);
    glDeleteShader(pixelShader);
    glCreateVertexArrays(1, &vertices);

    WORD texels[256][3];
    for (int i = 0; i < 256; ++i) {
        texels[i][0] = ramp.red[i];
        texels[i][1] = ramp.green[i];
        texels[i][2] = ramp.blue[i];
    }
    glCreateTextures(GL_TEXTURE_2D, 1, &texture);
    glTextureStorage2D(texture, 1, GL_RGB16, 256, 1);
    glTextureSubImage2D(texture, 0, 0, 0, 256, 1, GL_RGB, GL_UNSIGNED_SHORT, texels);
}

SCREEN::GAMMA::~GAMMA()
{
    glDeleteTextures(1, &texture);
    glDeleteVertexArrays(1, &vertices);
    glDeleteProgram(program);
}

void SCREEN::GAMMA::Draw(GLuint picture) const
{
    glDisable(GL_DEPTH_TEST);
    glDisable(GL_BLEND);
    glDisable(GL_CULL_FACE);
    glPolygonMode(GL_FRONT_AND_BACK, GL_FILL);
    glUseProgram(program);
    glBindVertexArray(vertices);
    glBindTextureUnit(0, picture);
    glBindTextureUnit(1, texture);
    glBindSampler(0, 0);
    glBindSampler(1, 0);
    glDrawArrays(GL_TRIANGLES, 0, 3);
}

// ---- Screen ---------------------------------------------------------------------------------------------------------

SCREEN::SCREEN()
{
    // Mesa's software renderer takes and frees megabytes a frame. Kept by the process, they cost a quarter of the time.
    mallopt(M_TRIM_THRESHOLD, 256 << 20);
    mallopt(M_TOP_PAD, 16 << 20);

    SDL_GL_SetAttribute(SDL_GL_CONTEXT_MAJOR_VERSION, 4);
    SDL_GL_SetAttribute(SDL_GL_CONTEXT_MINOR_VERSION, 5);
    SDL_GL_SetAttribute(SDL_GL_CONTEXT_PROFILE_MASK, SDL_GL_CONTEXT_PROFILE_CORE);
    SDL_Window* const window = WINDOW_getSdl();
    m_context = window ? SDL_GL_CreateContext(window) : nullptr;
    if (!m_context) {
        OutputDebugStringA(("Direct3D: no OpenGL 4.5: " + std::string(SDL_GetError()) + "\n").c_str());
        return;
    }
    SDL_GL_SetSwapInterval(DRIVE_isOn() ? 0 : 1);
}

SCREEN::~SCREEN()
{
    m_gamma.reset();
    SDL_GL_DeleteContext(m_context);
}

void SCREEN::SetPicture(const D3DPRESENT_PARAMETERS& parameters)
{
    WINDOW_setPicture(parameters.BackBufferWidth, parameters.BackBufferHeight, !parameters.Windowed);
}

void SCREEN::SetGamma(const D3DGAMMARAMP& ramp)
{
    bool isPlain = true;
    for (int i = 0; i < 256; ++i)
        isPlain &= ramp.red[i] == i * 257 && ramp.green[i] == i * 257 && ramp.blue[i] == i * 257;
    m_gamma = isPlain ? nullptr : std::make_unique<GAMMA>(ramp);
}

void SCREEN::Show(uint32_t framebuffer, uint32_t texture, int width, int height)
{
    if (DRIVE_wantsPicture())
        HandOver(framebuffer, width, height);
    Copy(framebuffer, texture, width, height);
    SDL_GL_SwapWindow(WINDOW_getSdl());
    if (!DRIVE_isOn())
        WaitForTurn();
}

void SCREEN::Copy(uint32_t framebuffer, uint32_t texture, int width, int height) const
{
    int windowWidth, windowHeight;
    SDL_GL_GetDrawableSize(WINDOW_getSdl(), &windowWidth, &windowHeight);
    const auto [left, top, right, bottom] = WINDOW_getPictureArea();

    glBindFramebuffer(GL_DRAW_FRAMEBUFFER, 0);
    glDisable(GL_SCISSOR_TEST);
    glColorMask(GL_TRUE, GL_TRUE, GL_TRUE, GL_TRUE);
    if (left > 0 || top > 0 || right < windowWidth || bottom < windowHeight) {
        const float black[4] = {};
        glClearBufferfv(GL_COLOR, 0, black);
    }
    if (m_gamma) {
        glViewport(left, windowHeight - bottom, right - left, bottom - top);
        m_gamma->Draw(texture);
        return;
    }
    const bool isScaled = right - left != width || bottom - top != height;
    glBlitNamedFramebuffer(framebuffer, 0, 0, 0, width, height, left, windowHeight - top, right, windowHeight - bottom,
                           GL_COLOR_BUFFER_BIT, isScaled ? GL_LINEAR : GL_NEAREST);
}

void SCREEN::HandOver(uint32_t framebuffer, int width, int height) const
{
    std::vector<uint8_t> pixels(size_t{4} * width * height);
    glBindFramebuffer(GL_READ_FRAMEBUFFER, framebuffer);
    glReadPixels(0, 0, width, height, GL_RGBA, GL_UNSIGNED_BYTE, pixels.data());
    if (m_gamma) {
        for (size_t i = 0; i < pixels.size(); i += 4) {
            pixels[i] = m_gamma->ramp.red[pixels[i]] >> 8;
            pixels[i + 1] = m_gamma->ramp.green[pixels[i + 1]] >> 8;
            pixels[i + 2] = m_gamma->ramp.blue[pixels[i + 2]] >> 8;
        }
    }
    DRIVE_takePicture(pixels.data(), width, height);
}

/// The game's world advances by frames, so they must not come faster than 60 a second, whatever the display does.
void SCREEN::WaitForTurn()
{
    constexpr auto FRAME = std::chrono::nanoseconds(std::chrono::seconds(1)) / 60;
    std::this_thread::sleep_until(m_nextTurn);
    m_nextTurn = std::max(m_nextTurn + FRAME, std::chrono::steady_clock::now());
}

}  // namespace direct3d
