/// The window as the device sees it: it holds the OpenGL context, shows finished pictures and sets their pace.
#pragma once
#include "presenter.h"
#include <chrono>
#include <d3d9.h>
#include <memory>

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
    /// Its texture may be drawn into again after the next call.
    void Show(uint32_t framebuffer, uint32_t texture, int width, int height, std::vector<LATE_COPY> copies);
    void Finish() { m_presenter->Finish(); }  ///< Returns when all pictures are shown, and nobody reads their textures.
    bool IsIdle() { return m_presenter->IsIdle(); }
    std::vector<uint32_t> ReadWindow(int width, int height) { return m_presenter->ReadWindow(width, height); }

private:
    void HandOver(uint32_t framebuffer, int width, int height) const;
    void WaitForTurn();

    void* m_context = nullptr;
    std::unique_ptr<PRESENTER> m_presenter;
    std::shared_ptr<const D3DGAMMARAMP> m_gamma;  ///< Null for the ramp that changes nothing.
    std::chrono::steady_clock::time_point m_nextTurn = {};
};

}  // namespace direct3d
