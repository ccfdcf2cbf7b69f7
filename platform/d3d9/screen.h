/// The window as the device sees it: it holds the OpenGL context, shows finished pictures and sets their pace.
#pragma once
#include "gamma.h"
#include <chrono>
#include <memory>
#include <vector>

namespace direct3d {

class SCREEN
{
public:
    /// Makes the window's OpenGL context the current one.
    SCREEN();
    ~SCREEN();
    SCREEN(const SCREEN&) = delete;

    bool IsReady() const { return m_context; }  ///< False, with a line on the debugger output, without OpenGL 4.5.
    void SetPicture(const D3DPRESENT_PARAMETERS& parameters);  ///< Size, and window or full screen.
    void SetGamma(const D3DGAMMARAMP& ramp);
    /// Shows a picture whose first row is the top one, scaled to the window, and waits until the next may be drawn.
    /// Changes states of OpenGL.
    void Show(uint32_t framebuffer, uint32_t texture, int width, int height);
    /// For tests: what the window shows, as 0xAARRGGBB, from its lowest row on.
    std::vector<uint32_t> ReadWindow(int width, int height) const;

private:
    void HandOver(uint32_t framebuffer, int width, int height) const;
    void Fill(uint32_t framebuffer, uint32_t texture, int width, int height) const;
    void WaitForTurn();

    void* m_context = nullptr;
    std::unique_ptr<const GAMMA> m_gamma;  ///< Null for the ramp that changes nothing.
    std::chrono::steady_clock::time_point m_nextTurn = {};
};

}  // namespace direct3d
