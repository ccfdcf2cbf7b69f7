/// Wire-frame drawing for inspection. Most lines stay until VQ_PLOT_resetFrame, within the budgets of VQ_PLOT_open: a
/// call that does not fit draws nothing. VQ_PLOT_line, VQ_PLOT_cross and VQ_PLOT_aabb are for this frame only and need
/// no budget. Colours from 0 to 1.
/// Life cycle: VQ_PLOT_open behind VQ_IMMEDIATE_open; each frame VQ_PLOT_resetFrame; VQ_PLOT_close. Main thread.
#pragma once
#include <cstdint>

#include "base/maths/maths.h"

struct VQ_SPHERE;
struct VEC2 { float x, y; };  ///< On the screen: from -1 to 1, y up.

void VQ_PLOT_open(uint32_t lines2D, uint32_t linesWithZ, uint32_t linesNoZ);
void VQ_PLOT_resetFrame();
void VQ_PLOT_close();

void VQ_PLOT_setColour(float r, float g, float b);  ///< Of all calls that take none.
void VQ_PLOT_depthTestOn();                         ///< The lines that follow are hidden by what is in front of them.
void VQ_PLOT_depthTestOff();                        ///< So it is at first.

// ---- In the world, until the reset ----
void VQ_PLOT_line3D(const VEC3& a, const VEC4& colourA, const VEC3& b, const VEC4& colourB);
void VQ_PLOT_lineColoured(const VEC3 (&segment)[2], const VEC4& colour);
void VQ_PLOT_axes(const MTX& matrix, float length);  ///< x red, y green, z blue.
void VQ_PLOT_box(const VEC3& a, const VEC3& b, const MTX& matrix);
void VQ_PLOT_boxCorners(const VEC3 (&corners)[8]);  ///< One side around, then the opposite one.
void VQ_PLOT_sphereNumSegments(const VEC3& centre, uint32_t numSegments, float radius);
/// These also set the plot colour and turn the depth test on.
void VQ_PLOT_sphereColoured(const VQ_SPHERE& sphere, float r, float g, float b, float a);
void VQ_PLOT_sphereColourVector(const VQ_SPHERE& sphere, const VEC3& colour);

// ---- On the screen, until the reset ----
void VQ_PLOT_line2D(const VEC2& a, const VEC2& b);
void VQ_PLOT_line2DColoured(const VEC2& a, const VEC4& colourA, const VEC2& b, const VEC4& colourB);
void VQ_PLOT_rect2D(const VEC2& a, const VEC2& b);

// ---- In the world, in this frame ----
void VQ_PLOT_line(const VEC3& a, const VEC3& b);
void VQ_PLOT_cross(const VEC3& centre, float halfLength);
void VQ_PLOT_aabb(const VEC3& a, const VEC3& b);

intptr_t VQ_CFG_debugRectangle(void* argument);  ///< Hook of the platform's debug output: RENDSYS_RECT_ARGUMENT.
