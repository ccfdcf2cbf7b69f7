/// The one current display mode: set from the game's settings, changed by the window, read by the renderer.
#pragma once
#include <cstdint>

constexpr uint32_t VIDMODE_WINDOWED = 8;             ///< The player wants a window.
constexpr uint32_t VIDMODE_REAPPLY = 0x10;           ///< Same mode, other window.
constexpr uint32_t VIDMODE_FULLSCREEN = 0x80000000;  ///< Set by the renderer whenever VIDMODE_WINDOWED is clear.

struct VIDMODE {
    int32_t x, y, width, height;
    uint32_t bpp, flags;
};
struct VIDMODE_STATE {
    int32_t x, y;
    uint32_t flags;
    float rate;
    int16_t frontWidth, frontHeight;
    uint32_t frontFormat;
    int16_t backWidth, backHeight;
    uint32_t backFormat, depthFormat;
};

void VIDMODE_config();
void VIDMODE_open();
void VIDMODE_close();
uint32_t VIDMODE_setCurrent(const VIDMODE* mode);
void VIDMODE_getCurrent(VIDMODE* mode);
intptr_t VIDMODE_change(VIDMODE* mode);  ///< Asks the renderer, which may change the record's flags.
void VIDMODE_getState(VIDMODE_STATE* state);
void VIDMODE_setState(const VIDMODE_STATE* state);
bool VIDMODE_isWindowed();  ///< False, without an assertion, while the module is closed.

uint32_t VIDMODE_getFlags();
int32_t VIDMODE_getWidth();
int32_t VIDMODE_getHeight();
uint32_t VIDMODE_getBpp();
int32_t VIDMODE_getFWidth();
int32_t VIDMODE_getFHeight();
uint32_t VIDMODE_getFColorFormat();
int32_t VIDMODE_getBWidth();
int32_t VIDMODE_getBHeight();
uint32_t VIDMODE_getBColorFormat();
uint32_t VIDMODE_getBDepthFormat();
float VIDMODE_getRate();
