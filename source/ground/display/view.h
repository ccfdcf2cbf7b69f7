/// Which part of the interface's plane the window shows. Layouts count in units, with (0, 0) at the top left of their
/// 640 x 480. These lie in the middle of every window, as large as they fit, and are never stretched; what the window
/// has beyond them shows more of the plane.
#pragma once
#include "render/immediate/immediate.h"

constexpr float UI_WIDTH = 640, UI_HEIGHT = 480;

struct UI_POINT {
    float x, y;
};

VQ_RECTANGLE UI_getView();                            ///< In units: (0, 0) to (640, 480), or more.
VQ_RECTANGLE UI_toWindow(const VQ_RECTANGLE& place);  ///< As shares of the window, from 0 to 1.
UI_POINT UI_getPointer();                             ///< Where the mouse points, in units.

void UI_openCamera();    ///< Through it the interface's context sees the plane.
void UI_updateCamera();  ///< Before each frame: the window may have another shape.
void UI_closeCamera();
