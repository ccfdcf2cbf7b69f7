/// The program's one window, as the graphics, sound and input parts of the layer see it. Main thread only.
///
/// The program thinks in pixels of its picture: its client area always has the picture's size and lies at (0, 0) of its
/// screen. The real window may have another size (in full screen, that of the desktop) and shows the picture scaled.
/// Every event, those of a driven program too, passes SDL's queue: SDL_AddEventWatch sees them all.
#pragma once
#include <windows.h>

struct SDL_Window;

SDL_Window* WINDOW_getSdl(HWND window);  ///< Made for OpenGL. Null when there is no such window.

/// What a device does when it is created or reset: the picture's size, in a window or over the whole desktop.
/// The program is told nothing: its own code changed the mode.
void WINDOW_setPicture(HWND window, int width, int height, bool fullScreen);

/// Where in the real window, in pixels from its top left corner, the picture is shown. The rest stays black.
RECT WINDOW_getPictureArea(HWND window);

POINT WINDOW_toPicture(int x, int y);  ///< From the place that an SDL event names to the pixel of the picture.
bool WINDOW_hasFocus();                ///< Always true for a driven program.
bool WINDOW_isVisible();               ///< Not minimised: a device may skip showing its picture.
