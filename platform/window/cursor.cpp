/*
 * Keeps the cursor's place, visibility and shape in one record and passes changes on to SDL.
 * Positions are read back from the record, not from the desktop.
 */
#include "platform/window/window.h"

#include <SDL.h>
#include <drive.h>
#include <utility>

namespace {

constinit struct {
    POINT place;
    int showCount;
    bool isHidden;  ///< By SetCursor.
    HCURSOR shape;
} s_cursor;

void show()
{
    // Both conditions must hold. From 0, one ShowCursor(FALSE) gives -1 and hides the cursor; a
    // shape set meanwhile does not bring it back.
    SDL_ShowCursor(s_cursor.showCount >= 0 && !s_cursor.isHidden);
}

}  // namespace

void WINDOW_noteCursor(POINT place)
{
    s_cursor.place = place;
}

int ShowCursor(BOOL isShown)
{
    s_cursor.showCount += isShown ? 1 : -1;
    show();
    return s_cursor.showCount;
}

HCURSOR SetCursor(HCURSOR cursor)
{
    s_cursor.isHidden = !cursor;
    show();
    return std::exchange(s_cursor.shape, cursor);
}

BOOL GetCursorPos(POINT* point)
{
    *point = s_cursor.place;
    return TRUE;
}

BOOL SetCursorPos(int x, int y)
{
    // Noted even if the pointer itself stays put, so GetCursorPos returns it.
    s_cursor.place = {x, y};
    // The pointer belongs to the desktop while another program is used, or while a script plays this one.
    if (!DRIVE_isOn() && WINDOW_hasFocus()) {
        const auto [windowX, windowY] = WINDOW_fromPicture(x, y);
        SDL_WarpMouseInWindow(WINDOW_getSdl(), windowX, windowY);
    }
    return TRUE;
}

BOOL ClipCursor(const RECT* rectangle)
{
    // Only whether there is a rectangle counts: the grab holds the pointer in the whole window.
    if (WINDOW_get())
        SDL_SetWindowMouseGrab(WINDOW_getSdl(), rectangle ? SDL_TRUE : SDL_FALSE);
    return TRUE;
}

BOOL ReleaseCapture()
{
    return TRUE;
}
