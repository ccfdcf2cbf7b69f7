/// The player's crosshair, and what of the world lies under it.
#pragma once
#include "base/maths/maths.h"
#include "controls/aimresponse.h"

struct VQ_Texture;

/// What a weapon makes of it. Without a main texture it is the common one.
struct CROSSHAIR_STYLE {
    VQ_Texture *main = nullptr, *inner = nullptr;
    float baseSize = 24, spreadSize = 24;  ///< Of the screen's 640 x 480; the second grows with the weapon's spread.
};

enum class CROSSHAIR_LOOK : int32_t {
    GUN,
    GUN_IN_VAIN,  ///< It is empty, or a wall is before its muzzle.
    SNIPER,  ///< The rifle that has a scope, while he doesn't look through it.
    LONG_GUN,
    LONG_GUN_IN_VAIN,
    NONE
};

class CROSSHAIR : public AIM_RESPONSE
{
public:
    void Reset() { *this = {}; }
    void SetStyle(const CROSSHAIR_STYLE& style) { m_style = style; }
    void Draw(CROSSHAIR_LOOK look, float pulseStep, float spread);

    float alpha = 1;
    bool isVisible = false;
    float x = 0, y = 0;  ///< In the player's view, from -1 to 1.

private:
    CROSSHAIR_STYLE m_style;
    float m_pulse = 0;
};

/// What lies at a place of the player's view, from -1 to 1. With nothing there it is a far point. Nothing that is nearer
/// to the eye than he is counts: it stands between the camera and his back.
bool TARGET_getAimPoint(VEC3* point, float x, float y);
