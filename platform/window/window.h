/// The program's one window, as the graphics, sound and input parts of the layer see it. Main thread only.
///
/// The program thinks in pixels of its picture. The real window may have another size (in full screen, that of the
/// desktop) and shows the picture scaled, in its own proportions.
/// Every event, those of a driven program too, passes SDL's queue: SDL_AddEventWatch sees them all.
#pragma once
#include <windows.h>

struct SDL_Window;

/// SDL with its video part, on the offscreen driver where there is no display. False, with a line on the debugger
/// output, when even that fails.
bool WINDOW_startVideo();
bool WINDOW_isWatched();  ///< Somebody can see the window and answer a message box.

HWND WINDOW_get();            ///< Null before CreateWindowExA and after DestroyWindow.
SDL_Window* WINDOW_getSdl();  ///< Made for OpenGL. Null when WINDOW_get is.
bool WINDOW_hasFocus();       ///< Always true for a driven program.

/// What a device does when it is created or reset: the size of its picture, in a window or over the whole desktop.
void WINDOW_setPicture(int width, int height, bool fullScreen);
/// Somebody drags the border: so large is the picture now, if a texture can be. False: it was.
bool WINDOW_takeSize(int width, int height);
POINT WINDOW_getPictureSize();
/// Where the picture is shown, in pixels of the real window from its top left corner. The rest stays black.
RECT WINDOW_getPictureArea();

// Places in SDL's events and calls count in the real window's own units.
RECT WINDOW_getPictureAreaForEvents();
POINT WINDOW_toPicture(int x, int y);
POINT WINDOW_fromPicture(int x, int y);
void WINDOW_noteCursor(POINT place);  ///< Where GetCursorPos says that the cursor is, in the picture.
