/// Debug text. A window collects what is printed into it and shows it once, in the next frame that is drawn; loose
/// texts stand at a place of their own in a window. Lengths are in screen units: the whole screen is 2 wide and 2 high,
/// from -1 to 1, y up. Characters 33 to 126 are drawn; spaces, tabs and new lines move on.
///
///     VQ_TEXT_printf(gpMainWindow, "%u frames\n", count);
///     VQ_TEXT_printLoose(1, 0, 0, 1, 0, 0.5f, "above the middle");
///
/// Life cycle: VQ_TEXT_open behind VQ_IMMEDIATE_open; a context calls VQ_TEXT_render each frame; VQ_TEXT_close. Main
/// thread.
#pragma once
#include <cstdint>

#include "base/debug/debug.h"
#include "render/drawing/drawing.h"

struct VQ_CONTEXT;

struct VQ_TEXT_STYLE {
    float characterWidth = 0.05f, characterHeight = 0.08f;
    bool fixedWidth = false;
    float characterGap = 0.003f, lineGap = 0, spaceWidth = 0.01f;
    uint8_t tabWidth = 5;  ///< Spaces.
    bool clip = true;      ///< Glyphs that do not fit into the window are left out,
    bool wrap = false;     ///< or begin a new line.
};

struct VQ_TEXT_RECTANGLE { float left, top, width, height; };

struct VQ_TEXT_WINDOW {
    VQ_GLYPH_GRID glyphs;
    float cellWidth, cellHeight;  ///< Of a glyph, as texture coordinates; 0: the font is too small.
    VQ_TEXT_STYLE style;
    VQ_TEXT_RECTANGLE rectangle;
    uint32_t bufferSize, length;  ///< Bytes.
    char* buffer;
    uint32_t newestLoose, looseGeneration;  ///< Private.
    VQ_TEXT_WINDOW* next;
};
extern VQ_TEXT_WINDOW* gpMainWindow;  ///< The whole screen. Null: the module is closed.

/// A font is a texture with a grid of glyphs. The main window has that font and style.
void VQ_TEXT_open(const char* font, const VQ_TEXT_STYLE& style, uint32_t bufferSize, uint32_t looseBytes);
void VQ_TEXT_close();

/// A listed window is drawn by VQ_TEXT_render and deleted by VQ_TEXT_close; of others the caller takes care.
VQ_TEXT_WINDOW* VQ_TEXT_createWindow(const char* font, const VQ_TEXT_STYLE& style, uint32_t bufferSize,
                                     const VQ_TEXT_RECTANGLE& rectangle, bool isListed);
void VQ_TEXT_setFont(VQ_TEXT_WINDOW* window, const char* name, uint32_t perRow = 10, uint32_t perColumn = 10);
void VQ_TEXT_deleteWindow(VQ_TEXT_WINDOW* window);

void VQ_TEXT_setContext(const VQ_CONTEXT* context);          ///< Who draws the text. Null: every context.
void VQ_TEXT_setColour(float r, float g, float b, float a);  ///< Of all text that brings no colour.

// ---- Printing: what has no room is reported and left out. Colours from 0 to 1, and loose places relative to the
// window, both from -1 to 1 ----
void VQ_TEXT_printf(VQ_TEXT_WINDOW* window, const char* format, ...) PRINTF_LIKE(2, 3);
void VQ_TEXT_printfColoured(float r, float g, float b, float a, const char* format, ...) PRINTF_LIKE(5, 6);
void VQ_TEXT_printLoose(float r, float g, float b, float a, float x, float y, const char* format, ...)
    PRINTF_LIKE(7, 8);
void VQ_TEXT_printLoosePlain(float x, float y, const char* format, ...) PRINTF_LIKE(3, 4);
void VQ_TEXT_printLooseWindow(float r, float g, float b, float a, float x, float y, VQ_TEXT_WINDOW* window,
                              const char* format, ...) PRINTF_LIKE(8, 9);
void VQ_TEXT_printLooseWindowPlain(VQ_TEXT_WINDOW* window, float x, float y, const char* format, ...) PRINTF_LIKE(4, 5);

void VQ_TEXT_renderWindow(VQ_TEXT_WINDOW* window);
void VQ_TEXT_render();  ///< All listed windows.

intptr_t VQ_CFG_debugText(void* argument);  ///< Hook of the platform's debug output: RENDSYS_TEXT_ARGUMENT.
