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

/// By the kind of the player's weapon: empty guns are red, and a rifle is red with a dot while its scope is not used.
enum class CROSSHAIR_LOOK : int32_t { GUN = 0, EMPTY_GUN = 1, RIFLE = 2, LONG_GUN = 3, NONE = 5 };

class CROSSHAIR : public AIM_RESPONSE
{
public:
    void Reset() { *this = {}; }
    void SetStyle(const CROSSHAIR_STYLE& style) { m_style = style; }
    void Draw(CROSSHAIR_LOOK look, float pulseStep, float spread);
    void Flash();  ///< The player was hit.
    void SmoothTowards(float seconds);  ///< To its target.

    float alpha = 1;
    bool isVisible = false;
    float x = 0, y = 0;  ///< In the player's view, from -1 to 1.
    float targetX = 0, targetY = 0;

private:
    CROSSHAIR_STYLE m_style;
    float m_pulse = 0, m_flash = 0;
    float m_previousX = 0, m_previousY = 0;  ///< Of the target.
};

/// What lies at a place of the player's view, from -1 to 1. With nothing there it is a far point. Nothing that is nearer
/// to the eye than the player is counts: it stands between the camera and his back.
bool TARGET_getAimPoint(VEC3* point, float x, float y);
struct TARGET {};  ///< Who can be aimed at keeps nothing for it.
