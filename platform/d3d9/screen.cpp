#include "screen.h"
#include "platform/window/window.h"
#include <SDL.h>
#include <algorithm>
#include <drive.h>
#include <epoxy/gl.h>
#include <malloc.h>
#include <string>
#include <utility>
#include <vector>

namespace direct3d {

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
    m_presenter = std::make_unique<PRESENTER>(window);
}

SCREEN::~SCREEN()
{
    m_presenter.reset();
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
    m_gamma = isPlain ? nullptr : std::make_shared<const D3DGAMMARAMP>(ramp);
}

void SCREEN::Show(uint32_t framebuffer, uint32_t texture, int width, int height, std::vector<LATE_COPY> copies)
{
    if (DRIVE_wantsPicture())
        HandOver(framebuffer, width, height);
    FINISHED_PICTURE picture = {.texture = texture,
                                .width = width,
                                .height = height,
                                .area = WINDOW_getPictureArea(),
                                .gamma = m_gamma,
                                .copies = std::move(copies)};
    SDL_GL_GetDrawableSize(WINDOW_getSdl(), &picture.windowWidth, &picture.windowHeight);
    m_presenter->Take(std::move(picture));
    if (DRIVE_isPaced())
        WaitForTurn();
}

void SCREEN::HandOver(uint32_t framebuffer, int width, int height) const
{
    std::vector<uint8_t> pixels(size_t{4} * width * height);
    glBindFramebuffer(GL_READ_FRAMEBUFFER, framebuffer);
    glReadPixels(0, 0, width, height, GL_RGBA, GL_UNSIGNED_BYTE, pixels.data());
    if (m_gamma) {
        for (size_t i = 0; i < pixels.size(); i += 4) {
            pixels[i] = m_gamma->red[pixels[i]] >> 8;
            pixels[i + 1] = m_gamma->green[pixels[i + 1]] >> 8;
            pixels[i + 2] = m_gamma->blue[pixels[i + 2]] >> 8;
        }
    }
    DRIVE_takePicture(pixels.data(), width, height);
}

/// The game's world advances by frames, so they must not come faster than 60 a second, whatever the display does.
void SCREEN::WaitForTurn()
{
    constexpr auto FRAME = std::chrono::nanoseconds(std::chrono::seconds(1)) / 60;
    DRIVE_rest(m_nextTurn);
    m_nextTurn = std::max(m_nextTurn + FRAME, std::chrono::steady_clock::now());
}

}  // namespace direct3d
