/*
 * Creates the OpenGL context on the window and brings finished pictures there. Show is the path of
 * each frame: the picture is handed to the drive if wanted, filled into the window's framebuffer,
 * swapped, and then held back until its turn. The gamma ramp is shared state: Fill draws through
 * it, while HandOver applies it in memory, because it reads the picture before any ramp has
 * touched it.
 */
#include "screen.h"
#include "platform/window/window.h"
#include <SDL.h>
#include <algorithm>
#include <drive.h>
#include <epoxy/gl.h>
#include <exception>
#include <malloc.h>
#include <string>

namespace direct3d {

/// Mesa's software renderer waits for ever for those of its threads that the system refused.
static bool canFinishPicture()
{
    // Twenty seconds; the number does not fit into 32 bits.
    constexpr GLuint64 LONGEST = 20'000'000'000;  // nanoseconds
    glClear(GL_COLOR_BUFFER_BIT);
    const GLsync end = glFenceSync(GL_SYNC_GPU_COMMANDS_COMPLETE, 0);
    // The flush bit sends clear and fence on their way. Without it the fence could stay queued and
    // the wait would run to its end.
    const GLenum result = glClientWaitSync(end, GL_SYNC_FLUSH_COMMANDS_BIT, LONGEST);
    glDeleteSync(end);
    return result != GL_TIMEOUT_EXPIRED;
}

SCREEN::SCREEN()
{
    // Mesa's software renderer takes and frees megabytes a frame. Kept by the process, they cost a quarter of the time.
    mallopt(M_TRIM_THRESHOLD, 256 << 20);
    mallopt(M_TOP_PAD, 16 << 20);

    SDL_GL_SetAttribute(SDL_GL_CONTEXT_MAJOR_VERSION, 4);
    SDL_GL_SetAttribute(SDL_GL_CONTEXT_MINOR_VERSION, 5);
    SDL_GL_SetAttribute(SDL_GL_CONTEXT_PROFILE_MASK, SDL_GL_CONTEXT_PROFILE_CORE);
    SDL_Window* const window = WINDOW_getSdl();
    // Without a window no context is tried. Both failures leave m_context null, which is what
    // IsReady reports.
    m_context = window ? SDL_GL_CreateContext(window) : nullptr;
    if (!m_context) {
        OutputDebugStringA(("Direct3D: no OpenGL 4.5: " + std::string(SDL_GetError()) + "\n").c_str());
        return;
    }
    SDL_GL_SetSwapInterval(DRIVE_isOn() ? 0 : 1);
    if (!canFinishPicture())
        std::terminate();  // as for any lack of threads; without the context's end, which would wait, too
}

SCREEN::~SCREEN()
{
    // Members are destroyed only after this body, so without the reset the gamma object would
    // outlive the context.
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
    // The plain ramp spreads 0 to 255 evenly over 16 bits: 255 * 257 = 65535. It is kept as null,
    // so that Fill can blit instead of drawing.
    for (int i = 0; i < 256; ++i)
        isPlain &= ramp.red[i] == i * 257 && ramp.green[i] == i * 257 && ramp.blue[i] == i * 257;
    m_gamma = isPlain ? nullptr : std::make_unique<const GAMMA>(ramp);
}

void SCREEN::Show(uint32_t framebuffer, uint32_t texture, int width, int height)
{
    if (DRIVE_wantsPicture())
        HandOver(framebuffer, width, height);
    Fill(framebuffer, texture, width, height);
    SDL_GL_SwapWindow(WINDOW_getSdl());
    if (DRIVE_isPaced())
        WaitForTurn();
}

void SCREEN::Fill(uint32_t framebuffer, uint32_t texture, int width, int height) const
{
    int windowWidth, windowHeight;
    SDL_GL_GetDrawableSize(WINDOW_getSdl(), &windowWidth, &windowHeight);
    const auto [left, top, right, bottom] = WINDOW_getPictureArea();
    glBindFramebuffer(GL_DRAW_FRAMEBUFFER, 0);
    glDisable(GL_SCISSOR_TEST);
    // Only a picture that leaves a border needs the clear. Scissor test and colour mask would both
    // limit it, so they are opened first.
    if (left > 0 || top > 0 || right < windowWidth || bottom < windowHeight) {
        const float black[4] = {};
        glColorMask(GL_TRUE, GL_TRUE, GL_TRUE, GL_TRUE);
        glClearBufferfv(GL_COLOR, 0, black);
    }
    if (m_gamma) {
        // The area counts from the window's top, OpenGL from its bottom: with a height of 600 and
        // a bottom of 550, the viewport starts at 50.
        glViewport(left, windowHeight - bottom, right - left, bottom - top);
        m_gamma->Draw(texture);
        return;
    }
    const bool isScaled = right - left != width || bottom - top != height;
    // Top and bottom are exchanged in the target, since the picture's row 0 belongs at the upper
    // edge. At equal size the nearest texel is the exact one.
    glBlitNamedFramebuffer(framebuffer, 0, 0, 0, width, height, left, windowHeight - top, right, windowHeight - bottom,
                           GL_COLOR_BUFFER_BIT, isScaled ? GL_LINEAR : GL_NEAREST);
}

std::vector<uint32_t> SCREEN::ReadWindow(int width, int height) const
{
    std::vector<uint32_t> pixels(size_t(width) * height);
    glBindFramebuffer(GL_READ_FRAMEBUFFER, 0);
    glReadPixels(0, 0, width, height, GL_BGRA, GL_UNSIGNED_INT_8_8_8_8_REV, pixels.data());
    return pixels;
}

void SCREEN::HandOver(uint32_t framebuffer, int width, int height) const
{
    std::vector<uint8_t> pixels(size_t{4} * width * height);
    glBindFramebuffer(GL_READ_FRAMEBUFFER, framebuffer);
    glReadPixels(0, 0, width, height, GL_RGBA, GL_UNSIGNED_BYTE, pixels.data());
    if (m_gamma) {
        for (size_t i = 0; i < pixels.size(); i += 4) {
            // The ramp's 16 bits are cut to 8: 0x8080 becomes 0x80. Alpha stays as it is.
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
    DRIVE_rest(m_nextTurn);
    // Frames in time keep to a grid of about 16.7 ms. A late one moves the next turn to now, so
    // that lost time is not made up by a burst of quick frames.
    m_nextTurn = std::max(m_nextTurn + FRAME, std::chrono::steady_clock::now());
}

}  // namespace direct3d
