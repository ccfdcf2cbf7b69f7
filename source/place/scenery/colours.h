/// Colours of lights, fog and furniture are graded when they are read: a little darker, and with more contrast.
#pragma once
#include <cstdint>

#include "base/maths/maths.h"

/// Whole numbers from 0 to 255: red, green and blue, or hue, saturation and value.
struct COLOURHSV {
    bool isRGB = true;
    int32_t channels[3] = {255, 255, 255};
    int32_t alpha = 255;
};
void COLOURHSV_fromRGB(COLOURHSV& colour);  ///< Does nothing when it is converted already.
void COLOURHSV_toRGB(COLOURHSV& colour);    ///< Likewise.

// ---- These keep the form in which the colour came. Percent ----
void COLOURHSV_adjustBrightness(COLOURHSV& colour, float percent);
void COLOURHSV_adjustContrast(COLOURHSV& colour, float percent);  ///< Below 0: towards grey.
void COLOURHSV_scaleValue(COLOURHSV& colour, float percent);

void COLOUR_gradeRecord(COLOURHSV& colour);
VEC3 COLOUR_gradeRGB255(const VEC3& colour);     ///< Channels from 0 to 255.
VEC3 COLOUR_gradeCellLight(const VEC3& colour);  ///< From 0 to 1.
