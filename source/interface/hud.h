/// Stands in until the real thing is there: the log says what would be shown.
/// What the game shows over the picture while it is played. Without a HUD the calls do nothing.
#pragma once
#include "base/debug/debug.h"
#include "base/maths/maths.h"

constexpr uint32_t HUD_HINT_FAILURE = 0x80000000;  ///< Beside the text of a hint: a large one, instead of all else.

namespace HUD {
/// A text's number, until another hint; 0 takes it away.
inline void ShowHint(uint32_t text)
{
    DEBUG_printf("HUD: hint %u\n", text & ~HUD_HINT_FAILURE);
}
inline void ShowHitDirection(const VEC3&) {}  ///< Where a blow went, in the world.
inline void ShowTracker(int32_t) {}           ///< The bar of one enemy's health, with a number.
inline void HideTracker() {}
inline void SetTrackerHealth(float) {}  ///< In percent.
inline void SetFadeAlpha(float) {}      ///< From 0 to 1.
}  // namespace HUD
