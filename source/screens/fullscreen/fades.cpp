#include "fullscreen/fades.h"

#include "display/gamecontext.h"
#include "hud/hud.h"
#include "levels/level.h"
#include "render/immediate/immediate.h"
#include "session/state.h"
#include "world/entity.h"

namespace {

enum SCREEN_FADE_FLAG : uint32_t { FADE_ACTIVE = 1, FADE_OUT = 2, FADE_IN = 4 };

struct SCREEN_FADE {
    int32_t delay;  ///< Frames.
    float duration, left;
    uint32_t flags;

    float GetAmount() const
    {
        const float rest = duration > 0 ? left / duration : 0;
        return flags & FADE_OUT ? 1 - rest : flags & FADE_IN ? rest : 1;
    }
};
constinit SCREEN_FADE s_fades[FADE_SLOTS] = {};

/// Of the screen's 480 lines.
struct SCREEN_FADE_QUAD { int32_t slot; float top, bottom, red; };
constexpr SCREEN_FADE_QUAD QUADS[] = {
    {FADE_LETTERBOX, 0,   60,  0},
    {FADE_LETTERBOX, 420, 480, 0},
    {FADE_RED,       0,   480, 1},
    {FADE_BLACK,     0,   480, 0},
    {FADE_BLACK_2,   0,   480, 0},
};

void drawQuad(const SCREEN_FADE_QUAD& quad, float amount)
{
    VQ_RS_reset();
    VQ_RS_zTestOff();
    VQ_RS_zWriteOff();
    VQ_RS_setCullMode(VQ_CULL_NONE);
    VQ_RS_setBlendMode(VQ_BLEND_ALPHA);
    VQ_IMMEDIATE_BATCH* batch =
        VQ_IMMEDIATE_beginTemporary(VQ_IMMEDIATE_TRIANGLE_STRIP, true, 4, 0, nullptr, 0, 0, nullptr, false);
    if (!batch)
        return;
    batch->contextId = GAMECONTEXT_getId(GAMECONTEXT_INTERFACE);
    for (const float y : {1 - quad.top / 240, 1 - quad.bottom / 240}) {
        for (const float x : {-1.0f, 1.0f}) {
            VQ_IMMEDIATE_positionXY(x, y);
            VQ_IMMEDIATE_colour(quad.red, 0, 0, amount);
        }
    }
    VQ_IMMEDIATE_end();
}

void fadeHud(float amount)
{
    HUD::SetFadeAlpha(amount);
    // While a level opens or closes, the player is being made or deleted.
    if (CELLENTITY* player = LEVEL::IsOpen() ? ENTITY_getPlayer() : nullptr)
        player->SetFade(amount);
}

void MAIN_drawScreenFade(int32_t slot)
{
    const float amount = MAIN_getScreenFade(slot);
    if (slot == FADE_HUD)
        return fadeHud(amount);
    const bool isBlack = slot == FADE_BLACK || slot == FADE_BLACK_2;
    if (isBlack && MAIN_isPaused())
        return;  // nobody finds his way in a black menu
    for (const SCREEN_FADE_QUAD& quad : QUADS)
        if (quad.slot == slot && amount > 0)
            drawQuad(quad, amount);
}

void advance(SCREEN_FADE& fade, float seconds)
{
    if (fade.delay > 0) {
        --fade.delay;
        return;
    }
    fade.left -= seconds;
    if (fade.left >= 0)
        return;
    fade.left = 0;
    if (fade.flags & FADE_OUT)
        fade.flags = FADE_ACTIVE;
    else if (fade.flags & FADE_IN)
        fade.flags = 0;
}

void start(int32_t slot, int32_t delayFrames, float seconds, uint32_t direction)
{
    s_fades[slot] = {delayFrames, seconds, seconds, FADE_ACTIVE | direction};
}

}  // namespace

float MAIN_getScreenFade(int32_t slot)
{
    return s_fades[slot].flags ? s_fades[slot].GetAmount() : 0;
}

void MAIN_screenFadeOut(int32_t slot, int32_t delayFrames, float seconds)
{
    start(slot, delayFrames, seconds, FADE_OUT);
    if (slot == FADE_HUD)
        MAIN_drawScreenFade(slot);
}

void MAIN_screenFadeIn(int32_t slot, int32_t delayFrames, float seconds)
{
    start(slot, delayFrames, seconds, FADE_IN);
    MAIN_drawScreenFade(slot);
}

void MAIN_clearScreenFade(int32_t slot)
{
    s_fades[slot].flags = 0;
}

void MAIN_clearScreenFades()
{
    for (SCREEN_FADE& fade : s_fades)
        fade.flags = 0;
}

void MAIN_drawBlackFades()
{
    for (const int32_t slot : {FADE_BLACK, FADE_BLACK_2})
        MAIN_drawScreenFade(slot);
}

void MAIN_updateScreenFades(float seconds)
{
    for (int32_t slot = 0; slot < FADE_SLOTS; ++slot) {
        if (!s_fades[slot].flags)
            continue;
        advance(s_fades[slot], seconds);
        MAIN_drawScreenFade(slot);
    }
}
