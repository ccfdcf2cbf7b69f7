/// Prints formatted text with the current text state: at a point, or in a box with alignment and word wrapping. Places
/// and sizes are those of the interface's screen, 640 x 480 with (0, 0) at the top left.
///
///     TEXT_setFont(font);
///     TEXT_setFlags(TEXT_CENTRE);
///     TEXT_print(320, 40, u"%d points", points);
///
/// Whoever prints in between saves the state with TEXT_getState and gives it back with TEXT_setState.
/// Life cycle: TEXT_config, TEXT_open, TEXT_close. Main thread.
#pragma once
#include <cstdint>

struct FONT;

/// One of these, and in a box one of the others. Any other mixture is left, and top.
constexpr uint32_t TEXT_LEFT = 1, TEXT_CENTRE = 2, TEXT_RIGHT = 4, TEXT_HORIZONTAL = 7;
constexpr uint32_t TEXT_MIDDLE = 0x10, TEXT_BOTTOM = 0x100, TEXT_VERTICAL = 0x318;

struct TEXT_COLOUR { float r, g, b, a; };

struct TEXT_STATE {
    const FONT* font;
    TEXT_COLOUR colour;
    uint32_t flags;
    bool wrap, boxMode, background;
    float x, y, width, height;  ///< The box. Prints bring their own corner.
    float scale;
    TEXT_COLOUR backgroundColour;
    int32_t layer;  ///< The priority of what is drawn; the background lies one below.
};

void TEXT_config(uint32_t contextId);  ///< The render context that draws all text.
void TEXT_open();
void TEXT_close();

void TEXT_resetState();
void TEXT_setFont(const FONT* font);
void TEXT_setColour(float r, float g, float b, float a);
void TEXT_scaleAlpha(float factor);
void TEXT_setFlags(uint32_t flags);
void TEXT_setScale(float scale);
void TEXT_setBox(float x, float y, float width, float height);
void TEXT_setBoxMode(bool on);
void TEXT_setWrap(bool on);  ///< In box mode.
void TEXT_setLayer(int32_t layer);
TEXT_STATE* TEXT_getState();
void TEXT_setState(const TEXT_STATE& state);

// ---- At most 1022 glyphs, and 20 lines in a box ----
void TEXT_print(float x, float y, const char16_t* format, ...);
void TEXT_printPlain(float x, float y, const char16_t* text);  ///< As it stands, percent signs too.
float TEXT_getWidth(const char16_t* text);
float TEXT_measure(const char16_t* text);  ///< The same.
