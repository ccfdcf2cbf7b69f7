/// The thread that shows finished pictures, with an OpenGL context of its own. Without a graphics card, a picture takes
/// as long to fill as the next one to prepare: so the device prepares that meanwhile.
#pragma once
#include <SDL.h>
#include <condition_variable>
#include <d3d9.h>
#include <functional>
#include <memory>
#include <mutex>
#include <thread>
#include <vector>

namespace direct3d {

/// See D3DCOPY_whenFinished. The textures are OpenGL's.
struct LATE_COPY {
    uint32_t source, target;
    RECT part;
    int softness;
};

struct FINISHED_PICTURE {
    uint32_t texture;  ///< Its first row is the top one.
    int width, height;
    int windowWidth, windowHeight;
    RECT area;  ///< Where the window shows it.
    std::shared_ptr<const D3DGAMMARAMP> gamma;  ///< Null: as it is.
    std::vector<LATE_COPY> copies;
    void* isDrawn = nullptr;  ///< The presenter's: a fence behind all that was drawn.
};

class PRESENTER
{
public:
    /// From the thread whose context is the current one; it keeps this context, but not the window.
    explicit PRESENTER(SDL_Window* window);
    ~PRESENTER();
    PRESENTER(const PRESENTER&) = delete;

    /// Waits until the picture before this one is shown, with all its copies, and returns.
    void Take(FINISHED_PICTURE picture);
    void Finish();  ///< Returns when the last picture is shown.
    bool IsIdle();  ///< It is shown already.
    /// For tests: what the window shows, as 0xAARRGGBB, from its lowest row on.
    std::vector<uint32_t> ReadWindow(int width, int height);

private:
    struct GAMMA;

    void Do(std::function<void()> task);  ///< On the thread, when all before it is done.
    void Run();
    void Present(const FINISHED_PICTURE& picture);
    void Copy(const LATE_COPY& copy);
    void Show(const FINISHED_PICTURE& picture);

    SDL_Window *const m_window, *const m_unseen;  ///< No two threads can use one window: the other has one, too.
    void* m_context;
    std::unique_ptr<GAMMA> m_gamma;  ///< Null until there is a ramp.
    uint32_t m_framebuffer = 0;
    std::vector<uint8_t> m_texels, m_softer;  ///< For copies.

    std::mutex m_mutex;
    std::condition_variable m_change;
    std::function<void()> m_task;  ///< Until it is done.
    bool m_isEnding = false;
    std::thread m_thread;
};

}  // namespace direct3d
