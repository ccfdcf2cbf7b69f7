/*
 * Shows finished pictures in a window from a thread with an OpenGL context of its own, which
 * shares textures with the caller's. One slot, m_task, carries work across: Do fills it when it is
 * empty, Run does the task and then empties it. Take fences the caller's draws and hands the
 * picture over; on the thread, Present waits for the fence, makes the copies, shows the picture
 * and swaps. The mutex guards m_task and m_isEnding.
 */
#include "presenter.h"
#include "programs.h"
#include <drive.h>
#include <epoxy/gl.h>
#include <utility>

namespace direct3d {

// ---- Gamma ----------------------------------------------------------------------------------------------------------

/// A program that copies the picture through the ramp.
struct PRESENTER::GAMMA {
    explicit GAMMA(std::shared_ptr<const D3DGAMMARAMP> ramp);
    ~GAMMA();
    void Draw(GLuint picture) const;

    const std::shared_ptr<const D3DGAMMARAMP> ramp;
    GLuint texture = 0, program = 0, vertices = 0;
};

// One triangle without vertex data: numbers 0, 1 and 2 give (-1, 1), (3, 1) and (-1, -3), which
// covers the viewport and puts the picture's first row on top.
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

PRESENTER::GAMMA::GAMMA(std::shared_ptr<const D3DGAMMARAMP> newRamp) : ramp(std::move(newRamp))
{
    program = makeProgram(GAMMA_VERTICES, GAMMA_PIXELS);
    glCreateVertexArrays(1, &vertices);

    // The ramp holds three separate arrays, the texture wants triples. A row is 256 * 6 = 1536
    // bytes, so the default alignment of 4 adds no padding.
    WORD texels[256][3];
    for (int i = 0; i < 256; ++i) {
        texels[i][0] = ramp->red[i];
        texels[i][1] = ramp->green[i];
        texels[i][2] = ramp->blue[i];
    }
    glCreateTextures(GL_TEXTURE_2D, 1, &texture);
    glTextureStorage2D(texture, 1, GL_RGB16, 256, 1);
    glTextureSubImage2D(texture, 0, 0, 0, 256, 1, GL_RGB, GL_UNSIGNED_SHORT, texels);
}

PRESENTER::GAMMA::~GAMMA()
{
    glDeleteTextures(1, &texture);
    glDeleteVertexArrays(1, &vertices);
    glDeleteProgram(program);
}

void PRESENTER::GAMMA::Draw(GLuint picture) const
{
    glUseProgram(program);
    glBindVertexArray(vertices);
    glBindTextureUnit(0, picture);
    glBindTextureUnit(1, texture);
    glDrawArrays(GL_TRIANGLES, 0, 3);
}

// ---- The thread -----------------------------------------------------------------------------------------------------

PRESENTER::PRESENTER(SDL_Window* window)
    : m_window(window), m_unseen(SDL_CreateWindow("", 0, 0, 1, 1, SDL_WINDOW_HIDDEN | SDL_WINDOW_OPENGL))
{
    void* const context = SDL_GL_GetCurrentContext();
    SDL_GL_SetAttribute(SDL_GL_SHARE_WITH_CURRENT_CONTEXT, 1);
    m_context = SDL_GL_CreateContext(window);
    // A context can be current on one thread at a time, and creating one makes it current here.
    // Going back to the caller's frees the new one for the thread, which must start after this.
    SDL_GL_MakeCurrent(m_unseen, context);
    m_thread = std::thread(&PRESENTER::Run, this);
}

PRESENTER::~PRESENTER()
{
    {
        const std::scoped_lock lock(m_mutex);
        m_isEnding = true;
    }
    m_change.notify_all();
    m_thread.join();
    SDL_GL_MakeCurrent(nullptr, nullptr);
    SDL_DestroyWindow(m_unseen);
}

void PRESENTER::Do(std::function<void()> task)
{
    // The slot holds one task. A task must not call this itself, as it would wait for its own end.
    Finish();
    const std::scoped_lock lock(m_mutex);
    m_task = std::move(task);
    m_change.notify_all();
}

void PRESENTER::Finish()
{
    std::unique_lock lock(m_mutex);
    m_change.wait(lock, [this] { return !m_task; });
}

bool PRESENTER::IsIdle()
{
    const std::scoped_lock lock(m_mutex);
    return !m_task;
}

void PRESENTER::Run()
{
    SDL_GL_MakeCurrent(m_window, m_context);
    SDL_GL_SetSwapInterval(DRIVE_isOn() ? 0 : 1);
    glCreateFramebuffers(1, &m_framebuffer);
    std::unique_lock lock(m_mutex);
    while (true) {
        m_change.wait(lock, [this] { return m_task || m_isEnding; });
        // A task goes first: one handed over before the end is still done.
        if (!m_task)
            break;
        lock.unlock();
        m_task();
        lock.lock();
        // Emptied after the task has run, not before, since Finish and IsIdle take an empty slot
        // to mean done.
        m_task = nullptr;
        m_change.notify_all();
    }
    m_gamma.reset();
    glDeleteFramebuffers(1, &m_framebuffer);
    SDL_GL_MakeCurrent(m_window, nullptr);
    SDL_GL_DeleteContext(m_context);  // here: the driver crashes at times when another thread does it
}

std::vector<uint32_t> PRESENTER::ReadWindow(int width, int height)
{
    std::vector<uint32_t> pixels(size_t(width) * height);
    Do([&] { glReadPixels(0, 0, width, height, GL_BGRA, GL_UNSIGNED_INT_8_8_8_8_REV, pixels.data()); });
    Finish();
    return pixels;
}

// ---- Pictures -------------------------------------------------------------------------------------------------------

/// To be waited for on the thread.
static GLsync passDraws()
{
    const GLsync fence = glFenceSync(GL_SYNC_GPU_COMMANDS_COMPLETE, 0);
    // Without the flush the fence could stay in this context's queue, and the thread would wait
    // for it forever.
    glFlush();
    return fence;
}

static void waitFor(GLsync fence)
{
    glClientWaitSync(fence, 0, GL_TIMEOUT_IGNORED);
    glDeleteSync(fence);
}

/// Whoever copies or shows a picture waits for all draws that Mesa's software renderer has by then, the next picture's
/// among them. So it gets those later.
void PRESENTER::Take(FINISHED_PICTURE picture)
{
    Finish();
    picture.isDrawn = passDraws();
    Do([this, picture = std::move(picture)] { Present(picture); });
}

void PRESENTER::Present(const FINISHED_PICTURE& picture)
{
    waitFor(static_cast<GLsync>(picture.isDrawn));
    for (const LATE_COPY& copy : picture.copies)
        Copy(copy);
    Show(picture);
    SDL_GL_SwapWindow(m_window);
}

/// Each byte becomes the mean of itself, counted twice, and of those a step before and behind it. The compiler is asked to
/// compute many of them at a time.
[[gnu::optimize("O3")]] static void soften(const std::vector<uint8_t>& from, std::vector<uint8_t>& to, size_t step)
{
    const uint8_t* const bytes = from.data();
    uint8_t* const __restrict result = to.data();
    const size_t end = from.size() - step;
    // The first and last `step` bytes of the result are left as they were. Adding 2 rounds: 10,
    // 20, 40 give 92 / 4 = 23.
    for (size_t i = step; i < end; ++i)
        result[i] = static_cast<uint8_t>((bytes[i - step] + 2 * bytes[i] + bytes[i + step] + 2) / 4);
}

void PRESENTER::Copy(const LATE_COPY& copy)
{
    constexpr size_t TEXEL = 4;
    const auto& [left, top, right, bottom] = copy.part;
    // At its edges, softening goes wrong by a texel each time. So it begins as much further out.
    const int room = copy.softness, width = right - left + 2 * room, height = bottom - top + 2 * room;
    const size_t row = TEXEL * width, size = row * height;
    // A spare row before and after lets the vertical pass reach each row read. For a part of 100
    // by 50 and softness 2, row is 104 * 4 = 416 and size 416 * 54 = 22464.
    m_texels.resize(size + 2 * row);
    m_softer.resize(size + 2 * row);
    glGetTextureSubImage(copy.source, 0, left - room, top - room, 0, width, height, 1, GL_RGBA, GL_UNSIGNED_BYTE,
                         static_cast<GLsizei>(size), m_texels.data() + row);
    for (int i = 0; i < copy.softness; ++i) {
        // Sideways, the end of a row mixes with the start of the next; the margin takes up that
        // error. The second pass brings the result back to m_texels.
        soften(m_texels, m_softer, TEXEL);
        soften(m_softer, m_texels, row);
    }
    glPixelStorei(GL_UNPACK_ROW_LENGTH, width);
    // Skips the spare row, then `room` rows and texels: in the example 416 + 2 * 420 = 1256 bytes.
    // The row length set above passes over the margins between rows.
    glTextureSubImage2D(copy.target, 0, 0, 0, right - left, bottom - top, GL_RGBA, GL_UNSIGNED_BYTE,
                        m_texels.data() + row + room * (row + TEXEL));
    // Uploads such as the ramp's count on tightly packed rows.
    glPixelStorei(GL_UNPACK_ROW_LENGTH, 0);
}

void PRESENTER::Show(const FINISHED_PICTURE& picture)
{
    const auto [left, top, right, bottom] = picture.area;
    if (left > 0 || top > 0 || right < picture.windowWidth || bottom < picture.windowHeight) {
        const float black[4] = {};
        glClearBufferfv(GL_COLOR, 0, black);
    }
    if (picture.gamma) {
        // Compares addresses, not contents, so a changed ramp must come as a new object. The old
        // one is held here, so its address cannot be used again meanwhile.
        if (!m_gamma || m_gamma->ramp != picture.gamma)
            m_gamma = std::make_unique<GAMMA>(picture.gamma);
        glViewport(left, picture.windowHeight - bottom, right - left, bottom - top);
        m_gamma->Draw(picture.texture);
        return;
    }
    glNamedFramebufferTexture(m_framebuffer, GL_COLOR_ATTACHMENT0, picture.texture, 0);
    const bool isScaled = right - left != picture.width || bottom - top != picture.height;
    // OpenGL counts window rows from the bottom: in a window 600 high, an area from 0 to 580 is
    // filled from 600 down to 20, which also turns the picture upright.
    glBlitNamedFramebuffer(m_framebuffer, 0, 0, 0, picture.width, picture.height, left, picture.windowHeight - top,
                           right, picture.windowHeight - bottom, GL_COLOR_BUFFER_BIT,
                           isScaled ? GL_LINEAR : GL_NEAREST);
}

}  // namespace direct3d
