/*
 * Draws and measures text by a shared state, which the setters change and each print reads.
 * Printing turns the characters into a list of glyphs and draws it in the module's context, either
 * as one line or, in box mode, split into lines and placed in the box. A line consists of an
 * optional background, the font's own glyphs in one batch, and then the pictures of extensions,
 * each in a batch of its own because it has its own texture. TEXT_config comes first and sets the
 * defaults.
 */
#include "text/text.h"

#include <cstdarg>

#include "base/debug/debug.h"
#include "base/maths/maths.h"
#include "base/strings/strings.h"
#include "render/contexts/contexts.h"
#include "render/immediate/immediate.h"
#include "render/textures/textures.h"
#include "text/text_local.h"

namespace {

constexpr uint32_t TEXT_FLAG_CONFIGURED = 1, TEXT_FLAG_OPENED = 2;
constexpr uint32_t MAX_TEXT_LENGTH = 1024, MAX_LINES = 20;
constexpr TEXT_COLOUR WHITE = {1, 1, 1, 1};
// Carries a line feed through the glyph list, where TEXT_splitLines finds it by its code. Its box
// is empty, so outside box mode it shows nothing.
constexpr FONT_GLYPH LINE_FEED_GLYPH = {.code = LINE_FEED};

constinit struct {
    uint32_t flags;
    TEXT_STATE state;
    uint32_t contextId;
} text{};

}  // namespace

// ---- Life cycle and state -------------------------------------------------------------------------------------------

void TEXT_config(uint32_t contextId)
{
    DEBUG_require(!(text.flags & TEXT_FLAG_CONFIGURED), "!(text.flags & TEXT_FLAG_CONFIGURED)",
                  "TEXT_config() called when module already configured\n");
    DEBUG_require(!(text.flags & TEXT_FLAG_OPENED), "!(text.flags & TEXT_FLAG_OPENED)",
                  "TEXT_config() called when module already opened\n");
    // This wipes the drawing state as well. Without the defaults that follow, alpha would be zero
    // and TEXT_printPlain would draw nothing.
    text = {.flags = TEXT_FLAG_CONFIGURED, .contextId = contextId};
    TEXT_resetState();
}

void TEXT_open()
{
    DEBUG_require(text.flags & TEXT_FLAG_CONFIGURED, "text.flags & TEXT_FLAG_CONFIGURED",
                  "TEXT_open() called when module not configured (must call BOOTUP_config())\n");
    DEBUG_require(!(text.flags & TEXT_FLAG_OPENED), "!(text.flags & TEXT_FLAG_OPENED)",
                  "TEXT_open() called when module already opened (must call BOOTUP_close() first)\n");
    text.flags |= TEXT_FLAG_OPENED;
}

void TEXT_close()
{
    DEBUG_require(text.flags & TEXT_FLAG_CONFIGURED, "text.flags & TEXT_FLAG_CONFIGURED",
                  "TEXT_close() called when module hasn't been configured\n");
    DEBUG_require(text.flags & TEXT_FLAG_OPENED, "text.flags & TEXT_FLAG_OPENED",
                  "TEXT_close() called when module hasn't been opened\n");
    text = {};
}

void TEXT_resetState()
{
    // Fields that are not named here, the font among them, go back to their initial values, too.
    text.state = {.colour = WHITE, .flags = TEXT_LEFT, .scale = 1, .layer = 200};
}

// clang-format off
void TEXT_setFont(const FONT* font)                          { text.state.font = font; }
void TEXT_setColour(float r, float g, float b, float a)      { text.state.colour = {r, g, b, a}; }
// Works on the present alpha, so calls accumulate: 0.5 twice leaves a quarter.
void TEXT_scaleAlpha(float factor)                           { text.state.colour.a *= factor; }
void TEXT_setFlags(uint32_t flags)                           { text.state.flags = flags; }
void TEXT_setScale(float scale)                              { text.state.scale = scale; }
void TEXT_setBoxMode(bool on)                                { text.state.boxMode = on; }
void TEXT_setWrap(bool on)                                   { text.state.wrap = on; }
void TEXT_setLayer(int32_t layer)                            { text.state.layer = layer; }
// Points at the live state, so changes through it count at once. To restore the state later, keep
// a copy and pass it to TEXT_setState.
TEXT_STATE* TEXT_getState()                                  { return &text.state; }
void TEXT_setState(const TEXT_STATE& state)                  { text.state = state; }
// clang-format on

void TEXT_setBox(float x, float y, float width, float height)
{
    text.state.x = x;
    text.state.y = y;
    text.state.width = width;
    text.state.height = height;
}

// ---- Drawing a line -------------------------------------------------------------------------------------------------

namespace {

constexpr VQ_RECTANGLE WHOLE_TEXTURE = {0, 0, 1, 1};

/// Without a texture the rectangles are plain.
bool beginRectangles(size_t count, VQ_Texture* texture, int32_t layer)
{
    VQ_RS_reset();
    VQ_RS_setTexture(0, texture);
    VQ_RS_setTexBlend(0, texture ? VQ_TEX_BLEND_MODULATE : VQ_TEX_BLEND_OFF);
    // Clamping keeps filtering at a picture's border from mixing in the opposite edge.
    VQ_RS_setTexAddressU(0, VQ_ADDRESS_CLAMP);
    VQ_RS_setTexAddressV(0, VQ_ADDRESS_CLAMP);
    VQ_RS_setBlendMode(VQ_BLEND_ALPHA);
    VQ_RS_zTestOff();
    VQ_RS_zWriteOff();
    // A rectangle takes two triangles of three vertices, so 10 glyphs ask for 60. After false,
    // callers write no rectangles and do not call VQ_IMMEDIATE_end.
    return VQ_IMMEDIATE_beginTemporary(VQ_IMMEDIATE_TRIANGLE_LIST, false, static_cast<uint32_t>(count) * 6, 1, nullptr,
                                       layer, 0, nullptr, false);
}

D3DCOLOR pack(const TEXT_COLOUR& colour)
{
    return VQ_packColour(colour.r, colour.g, colour.b, colour.a);
}

void drawBackground(float x, float y, float width)
{
    constexpr float MARGIN = 3;
    const TEXT_STATE& state = text.state;
    // One layer below the text, so that the glyphs lie on top of it: 199 for the default of 200.
    if (!beginRectangles(1, nullptr, state.layer - 1))
        return;
    const float height = state.font->height * state.scale;
    VQ_IMMEDIATE_rectangle({x, y, x + width + MARGIN, y + height}, 0, WHOLE_TEXTURE, pack(state.backgroundColour));
    VQ_IMMEDIATE_end();
}

// The scale applies to the glyph's box and not to the pen: at scale 2, with the pen at 100, a
// glyph from 1 to 9 covers 102 to 118.
void TEXT_drawGlyph(const FONT_GLYPH& glyph, float x, float y, float scale, D3DCOLOR colour)
{
    VQ_IMMEDIATE_rectangle(
        {x + glyph.left * scale, y + glyph.top * scale, x + glyph.right * scale, y + glyph.bottom * scale}, 0,
        {glyph.uLeft, glyph.vTop, glyph.uRight, glyph.vBottom}, colour);
}

/// Returns how many extensions it left out.
uint32_t drawOwnGlyphs(GLYPHS glyphs, float x, float y)
{
    const TEXT_STATE state = text.state;  // The compiler keeps a copy at hand while vertices are written.
    // When the batch cannot begin, the answer is 0, and TEXT_drawGlyphs skips the pictures as
    // well.
    if (!beginRectangles(glyphs.size(), state.font->texture, state.layer))
        return 0;
    const D3DCOLOR colour = pack(state.colour);
    uint32_t extensions = 0;
    for (const FONT_GLYPH* glyph : glyphs) {
        // An extension has no place in the font's texture. The pen still moves past it, which
        // leaves the gap that drawImages fills.
        if (glyph->isExtension)
            ++extensions;
        else
            TEXT_drawGlyph(*glyph, x, y, state.scale, colour);
        x += TEXT_getAdvance(state.font, glyph, state.scale);
    }
    VQ_IMMEDIATE_end();
    return extensions;
}

// Walks the line again with the same advances, so that each picture lands in its gap. Pictures are
// squares as high as the line: a font height of 24 at scale 0.5 gives 12 by 12.
void drawImages(GLYPHS glyphs, float x, float y)
{
    const TEXT_STATE& state = text.state;
    const float side = state.font->height * state.scale;
    for (const FONT_GLYPH* glyph : glyphs) {
        // The cast is valid only for glyphs marked as extensions; the font's own are plain
        // FONT_GLYPH records. An extension without a texture draws nothing but still moves the
        // pen.
        VQ_Texture* texture = glyph->isExtension ? static_cast<const FONT_EXTENSION*>(glyph)->texture : nullptr;
        if (texture && beginRectangles(1, texture, state.layer)) {
            VQ_IMMEDIATE_rectangle({x, y, x + side, y + side}, 0, WHOLE_TEXTURE, pack(state.colour));
            VQ_IMMEDIATE_end();
        }
        x += TEXT_getAdvance(state.font, glyph, state.scale);
    }
}

float getWidth(GLYPHS glyphs)
{
    float width = 0;
    for (const FONT_GLYPH* glyph : glyphs)
        width += TEXT_getAdvance(text.state.font, glyph, text.state.scale);
    return width;
}

/// How much of a size lies in front of the place: none, half or all of it.
float getShare(uint32_t flags, uint32_t mask, uint32_t half, uint32_t all)
{
    // A setting that is neither half nor all counts as none, which means left or top.
    return (flags & mask) == half ? 0.5f : (flags & mask) == all ? 1.0f : 0.0f;
}

void TEXT_drawGlyphs(GLYPHS glyphs, float x, float y)
{
    const TEXT_STATE& state = text.state;
    if (glyphs.empty())
        return;
    const float share = getShare(state.flags, TEXT_HORIZONTAL, TEXT_CENTRE, TEXT_RIGHT);
    // Measuring walks all the glyphs, so it is done only when the alignment or the background
    // needs the width.
    const float width = share > 0 || state.background ? getWidth(glyphs) : 0;
    // At x = 100 a line of width 80 begins at 60 when centred and at 20 when aligned right.
    x -= width * share;
    if (state.background)
        drawBackground(x, y, width);
    if (drawOwnGlyphs(glyphs, x, y))
        drawImages(glyphs, x, y);
}

// ---- Printing -------------------------------------------------------------------------------------------------------

GLYPHS TEXT_buildGlyphList(const char16_t* characters, std::span<const FONT_GLYPH*> list)
{
    const FONT* font = text.state.font;
    size_t count = 0;
    for (; *characters; ++characters) {
        // A text that is too long is cut here. One character may add several glyphs, but
        // FONT_findGlyphs gets only the space that is left.
        if (!DEBUG_expect(count < list.size(), "index<(MAX_TEXT_LENGTH-1)"))
            break;
        // Null from the direct table is not final: FONT_findGlyphs then searches the higher codes
        // and the extensions, and adds nothing for an unknown character.
        const FONT_GLYPH* glyph = *characters == LINE_FEED ? &LINE_FEED_GLYPH : FONT_findLatin(font, *characters);
        if (glyph)
            list[count++] = glyph;
        else
            count += FONT_findGlyphs(font, *characters, list.subspan(count));
    }
    return list.first(count);
}

void drawBox(GLYPHS glyphs, float x, float y)
{
    const TEXT_STATE& state = text.state;
    GLYPHS lines[MAX_LINES];
    // A width of 0 turns wrapping off, so that only line feeds split the text. What does not fit
    // into MAX_LINES lines is not drawn.
    const uint32_t count = TEXT_splitLines(state.font, glyphs, state.wrap ? state.width : 0, state.scale, lines);
    const float lineHeight = state.font->height * state.scale;
    // Moves x to the left edge, the middle or the right edge of the box; TEXT_drawGlyphs then
    // takes the same share of each line's own width off. In a box 200 wide, a centred line of 80
    // begins at 100 - 40 = 60.
    x += state.width * getShare(state.flags, TEXT_HORIZONTAL, TEXT_CENTRE, TEXT_RIGHT);
    // Shares out the height that the lines leave free: three lines of 20 in a box of 100 begin 20
    // lower for middle and 40 lower for bottom. When the lines are higher than the box, the rest
    // is negative and they begin above it.
    y += (state.height - static_cast<float>(count) * lineHeight) *
         getShare(state.flags, TEXT_VERTICAL, TEXT_MIDDLE, TEXT_BOTTOM);
    for (const GLYPHS line : std::span(lines, count)) {
        TEXT_drawGlyphs(line, x, y);
        y += lineHeight;
    }
}

bool canDraw(const FONT* font)
{
    return font && font->texture && font->texture->width && font->texture->height;
}

}  // namespace

void TEXT_print(float x, float y, const char16_t* format, ...)
{
    // Only this function interprets a format. TEXT_printPlain draws percent signs as they are, so
    // a text that is not meant as a format belongs there.
    char16_t characters[MAX_TEXT_LENGTH];
    va_list arguments;
    va_start(arguments, format);
    UNICODE_vsnprintf(characters, std::size(characters), format, arguments);
    va_end(arguments);
    TEXT_printPlain(x, y, characters);
}

void TEXT_printPlain(float x, float y, const char16_t* characters)
{
    // The functions below use the font and its texture without asking, so this check has to come
    // first. It also spares the work for text that is practically invisible.
    if (text.state.colour.a < MATH_TOLERANCE || !canDraw(text.state.font))
        return;
    const FONT_GLYPH* list[MAX_TEXT_LENGTH - 2];
    const GLYPHS glyphs = TEXT_buildGlyphList(characters, list);
    // Drawing happens in the context that TEXT_config was given.
    const VQ_CONTEXT_SCOPE context(text.contextId);
    if (text.state.boxMode)
        drawBox(glyphs, x, y);
    else
        TEXT_drawGlyphs(glyphs, x, y);
}

// Adds up the advances at the current scale as if all were one line, whatever box mode and
// wrapping say. Unknown characters add nothing, and without a drawable font the width is 0.
float TEXT_getWidth(const char16_t* characters)
{
    float width = 0;
    if (!canDraw(text.state.font))
        return width;
    for (; *characters; ++characters) {
        if (const FONT_GLYPH* glyph = FONT_findGlyph(text.state.font, *characters))
            width += TEXT_getAdvance(text.state.font, glyph, text.state.scale);
    }
    return width;
}

// Depends on the current font and scale, so set both before measuring.
float TEXT_measure(const char16_t* characters)
{
    return TEXT_getWidth(characters);
}
