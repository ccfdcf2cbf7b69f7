/// Effects over the whole screen that fade in or out: a slot for each.
#pragma once
#include <cstdint>

enum SCREEN_FADE_SLOT : int32_t {
    FADE_LETTERBOX,  ///< Black bars above and below.
    FADE_RED,
    FADE_BLACK,
    FADE_BLACK_2,
    FADE_HUD,  ///< The HUD and the player: they can be seen as far as the slot has faded out.
    FADE_SLOTS
};

void MAIN_screenFadeOut(int32_t slot, int32_t delayFrames, float seconds);  ///< Up to 1, where it stays until cleared.
void MAIN_screenFadeIn(int32_t slot, int32_t delayFrames, float seconds);   ///< Down to 0; then the slot clears itself.
void MAIN_clearScreenFade(int32_t slot);
void MAIN_clearScreenFades();
void MAIN_updateScreenFades(float seconds);  ///< Once a frame; also draws.
void MAIN_drawBlackFades();                  ///< When a pause ends, which hides them.

/// The strength of a slot, from 0 to 1.
float MAIN_getScreenFade(int32_t slot);
