/// What the game shows over the picture while it is played: health, weapons, prompts, hints. Without a HUD the calls do
/// nothing. What it reads of the player is in hudview.h.
#pragma once
#include "base/containers/hashname.h"
#include "base/maths/maths.h"

class UI_SHAPE;

constexpr uint32_t HUD_HINT_FAILURE = 0x80000000;  ///< Beside the text of a hint: a large one, instead of all else.

/// Texts by their numbers, 0 for none. With a main text the others stand above and below it.
struct HUD_PROMPT {
    static constexpr float MESSAGE = 2, RENEWED = 0.0666667f;  ///< Seconds: once, and while it is set in every frame.
    float time;
    int32_t first = 0, second = 0, main = 0;
    HASHNAME icon = {};  ///< A picture of the HUD's layout.
};

namespace HUD {
UI_SHAPE* ShowPrompt(const HUD_PROMPT& prompt);  ///< The place of its picture, or null.
void ShowHint(uint32_t text);                  ///< Until another hint; 0 takes it away.
void ShowHitDirection(const VEC3& direction);  ///< Where the blow went, in the world.
void ShowTracker(const char16_t* label);       ///< The bar of one enemy's health. The caller keeps the label.
void HideTracker();
void SetTrackerHealth(float percent);
void SetFadeAlpha(float alpha);  ///< Of everything, from 0 to 1.
void LevelClose();               ///< No hint is left, and no enemy's bar.
}  // namespace HUD
