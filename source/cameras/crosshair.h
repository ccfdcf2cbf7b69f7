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

/// Red says one thing only: a shot has hit somebody.
enum class CROSSHAIR_LOOK : int32_t { GUN, GUN_HITS, RIFLE_HITS, LONG_GUN, LONG_GUN_HITS, NONE };

class CROSSHAIR : public AIM_RESPONSE
{
public:
    void Reset() { *this = {}; }
    void SetStyle(const CROSSHAIR_STYLE& style) { m_style = style; }
    /// With something before the muzzle it is faint, and a grey ring shows where the shot ends.
    void Draw(CROSSHAIR_LOOK look, float pulseStep, float spread, const VEC3* obstacle);
    void Flash();  ///< He has hit somebody.
    bool IsFlashing() const { return m_flash > 0; }

    float alpha = 1;
    bool isVisible = false;
    float x = 0, y = 0;  ///< In the player's view, from -1 to 1.

private:
    bool IsBeside(const VEC3& place) const;

    CROSSHAIR_STYLE m_style;
    float m_pulse = 0, m_flash = 0;
};

/// What lies at a place of the player's view, from -1 to 1. With nothing there it is a far point. Nothing that is nearer
/// to the eye than he is counts: it stands between the camera and his back.
bool TARGET_getAimPoint(VEC3* point, float x, float y);
