/*
 * Plays a Bink file through a texture and draws it over the window. Open creates the decoder, a
 * dynamic surface and a texture made from that surface, and closes everything again if one of them
 * fails. DecodeFrame then brings a due frame into the surface, and Draw shows the texture whether
 * or not the frame is new. Restart, DecodeFrame and Draw refuse to work before Open.
 */
#include <bink.h>

#include <algorithm>
#include <cstdio>
#include <utility>

#include "base/debug/debug.h"
#include "base/startup/videomode.h"
#include "base/strings/strings.h"
#include "movies/movies.h"
#include "render/contexts/contexts.h"
#include "render/immediate/immediate.h"
#include "render/interface/interface.h"
#include "render/surfaces/surfaces.h"
#include "render/textures/textures.h"

namespace {

/// Movies fill a screen of 4:3. One of another shape has black bars beside it, or above and below.
VQ_RECTANGLE findPlace()
{
    constexpr float SHAPE = 4.0f / 3;
    const float breadth = static_cast<float>(VIDMODE_getBWidth()) / static_cast<float>(VIDMODE_getBHeight()) / SHAPE;
    // One of the two is always 1. A 16:9 window has a breadth of 1.33, so x is 0.75 and the bars
    // are beside; at 5:4 it is 0.94, so y is 0.94 and they are above and below.
    const float x = std::min(1 / breadth, 1.0f), y = std::min(breadth, 1.0f);
    return {-x, y, x, -y};
}

/// Without a picture it is black.
void drawRectangle(const VQ_RECTANGLE& place, VQ_Texture* picture, int32_t priority)
{
    constexpr D3DCOLOR BLACK = 0xFF000000, AS_IT_IS = 0xFFFFFFFF;
    VQ_RS_reset();
    VQ_RS_setTexture(0, picture);
    VQ_RS_setTexAddressU(0, VQ_ADDRESS_CLAMP);
    VQ_RS_setTexAddressV(0, VQ_ADDRESS_CLAMP);
    VQ_RS_zTestOff();
    VQ_RS_zWriteOff();
    if (!VQ_IMMEDIATE_beginTemporary(VQ_IMMEDIATE_TRIANGLE_LIST, true, 6, 1, nullptr, priority, 0, nullptr, false))
        return;
    VQ_IMMEDIATE_rectangle(place, 1, {0, 0, 1, 1}, picture ? AS_IT_IS : BLACK);
    VQ_IMMEDIATE_end();
}

}  // namespace

VIDEO_PC::VIDEO_PC(const char* name)
{
    STRING_copyBounded(m_name, name, sizeof m_name);
}

VIDEO_PC::~VIDEO_PC()
{
    Close();
    // RemoveMovie logs a movie that it cannot find, and one that was never added is no error.
    if (VIDEO_MANAGER::Get()->FindMovie(this))
        VIDEO_MANAGER::Get()->RemoveMovie(this);
}

bool VIDEO_PC::Open()
{
    if (m_bink) {
        DEBUG_printf("Already opened '%s'. Close the movie before re-opening...\n", m_name);
        return false;
    }
    // The size of m_name already counts the terminating zero, so 4 more hold the ending.
    char name[sizeof m_name + 4], path[FILE_MAX_FILENAME];
    std::snprintf(name, sizeof name, "%s.BIK", m_name);
    m_bink = FILE_getFilename(name, path) ? BinkOpen(path) : nullptr;
    if (!m_bink) {
        DEBUG_printf("BinkOpen error with file '%s'\n", name);
        return false;
    }
    // Set before the surface and texture are made, so that Close clears it again if either fails.
    flags |= VIDEO_OPENED;
    VQ_SURFACEDESC description = {.flags = VQ_SURFACEDESC_HAS_COLOR | VQ_SURFACEDESC_IS_DYNAMIC,
                                  .width = static_cast<int16_t>(m_bink->Width),
                                  .height = static_cast<int16_t>(m_bink->Height),
                                  .colourFormat = D3DFMT_A8R8G8B8};
    m_surface = VQ_SURFACE_create(&description);
    m_texture = m_surface ? VQ_TEXTURE_createFromSurface(m_surface, nullptr) : nullptr;
    if (!m_texture)
        Close();
    return m_texture;
}

void VIDEO_PC::Close()
{
    flags &= ~VIDEO_OPENED;
    if (m_surface) {
        VQ_IMMEDIATE_newFrame();  // No batch may show the texture any more.
        const VQ_CONTEXT_SCOPE context(VIDEO_MANAGER::Get()->contextId);
        if (VQ_CONTEXT_getCurrent() && VQ_CONTEXT_isEnabled())
            VQ_CONTEXT_hint(VQ_CONTEXT_PAVISUI_CLEAR_BINKUPDATES, 0);
    }
    // The texture was made from the surface and goes before it. Each pointer is cleared as it is
    // handed over, so closing twice does no harm.
    if (m_texture)
        VQ_TEXTURE_delete(std::exchange(m_texture, nullptr));
    if (m_surface)
        VQ_SURFACE_delete(std::exchange(m_surface, nullptr));
    if (m_bink)
        BinkClose(std::exchange(m_bink, nullptr));
}

void VIDEO_PC::Pause()
{
    // Before Open there is just the flag, which is enough to keep the manager from decoding.
    flags |= VIDEO_PAUSED;
    if (m_bink)
        BinkPause(m_bink, true);
}

void VIDEO_PC::Resume()
{
    flags &= ~VIDEO_PAUSED;
    if (m_bink)
        BinkPause(m_bink, false);
}

bool VIDEO_PC::IsFinished() const
{
    // A movie that is not open counts as finished, so waiting for its end does not go on for ever.
    return !m_bink || m_bink->FrameNum >= m_bink->Frames;
}

bool VIDEO_PC::CheckOpened() const
{
    return DEBUG_require(flags & VIDEO_OPENED, "IsFlagSet( VIDEOPARAMS::tOpened )", "Video not been opened yet!") &&
           m_bink;
}

bool VIDEO_PC::Restart()
{
    if (!CheckOpened())
        return false;
    BinkGoto(m_bink);
    return true;
}

uint32_t VIDEO_PC::GetWidth() const
{
    return DEBUG_require(m_bink, "m_bink", "Width unknown as bink not yet opened!") ? m_bink->Width : 0;
}

uint32_t VIDEO_PC::GetHeight() const
{
    return DEBUG_require(m_bink, "m_bink", "Height unknown as bink not yet opened!") ? m_bink->Height : 0;
}

void VIDEO_PC::CopyFrame()
{
    D3DLOCKED_RECT locked;
    if (!DEBUG_require(SUCCEEDED(m_surface->colour->LockRect(&locked, nullptr, 0)), "hRes == D3D_OK",
                       "Failed to lock bink surface"))
        return;
    // A skipped frame is logged, and the surface must be unlocked all the same.
    if (BinkCopyToBuffer(m_bink, locked.pBits, locked.Pitch))
        DEBUG_printf("Bink: Frame skip...\n");
    m_surface->colour->UnlockRect();
}

bool VIDEO_PC::DecodeFrame()
{
    // BinkWait is true while it is too early for the next frame.
    if (!CheckOpened() || BinkWait(m_bink))
        return false;
    BinkDoFrame(m_bink);
    // The copy has to come before BinkNextFrame, which moves the decoder on.
    CopyFrame();
    BinkNextFrame(m_bink);
    return true;
}

bool VIDEO_PC::Draw(uint32_t contextId)
{
    constexpr int32_t PRIORITY = 32;
    constexpr VQ_RECTANGLE WHOLE_WINDOW = {-1, 1, 1, -1};
    if (!CheckOpened())
        return false;
    const VQ_CONTEXT_SCOPE context(contextId);
    // The black rectangle has the lower priority, so the picture lies over it and the bars stay
    // black.
    drawRectangle(WHOLE_WINDOW, nullptr, PRIORITY - 1);
    drawRectangle(findPlace(), m_texture, PRIORITY);
    return true;
}
