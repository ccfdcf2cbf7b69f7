/*
 * Collects formatted text and draws it as textured glyphs through the immediate batches. Printing
 * goes into one of two stores: a window's own buffer, which runs on like a page, or the loose
 * buffer that all windows share, where each text carries its place and a link to the one before
 * it. Colours travel inside the text as escape sequences, so storing and drawing share nothing but
 * bytes. VQ_TEXT_render walks the listed windows, turns both stores into batches with a PEN, and
 * then empties the loose buffer by raising a generation number. A window's own buffer is emptied
 * once its text is drawn.
 */
#include "render/debugdraw/text.h"

#include <algorithm>
#include <cstdarg>
#include <cstdio>
#include <cstring>
#include <string_view>

#include "base/startup/rendersystem.h"
#include "render/contexts/contexts.h"
#include "render/immediate/immediate.h"
#include "render/memory/memory.h"
#include "render/textures/textures.h"

VQ_TEXT_WINDOW* gpMainWindow = nullptr;

namespace {

constexpr int32_t PRIORITY = 1024;
// Two triangles for each rectangle, without shared vertices, as the batch is a triangle list.
constexpr uint32_t VERTICES_PER_GLYPH = 6;
// The first glyph of a font is character 33, so the space has no cell; Write handles it as a
// movement.
constexpr char FIRST_GLYPH = 33, LAST_GLYPH = 126;
constexpr char ESCAPE = 8;                       ///< Followed by red, green, blue and alpha, from 1 to 255.
constexpr int ESCAPE_SHIFTS[] = {16, 8, 0, 24};  // Where they lie in a packed colour.
constexpr uint32_t ESCAPE_LENGTH = 1 + std::size(ESCAPE_SHIFTS);
// Counts the terminator of vsnprintf, so one call prints at most 2047 characters.
constexpr uint32_t MAX_TEXT = 2048;
// Offset 0 is the first text in the buffer, so the end of a chain needs a value of its own.
constexpr uint32_t NO_LOOSE = 0xFFFFFFFF;

/// A text with a place of its own. It lies in the loose buffer, with its characters behind it.
struct VQ_TEXT_LOOSE {
    float x, y;
    uint32_t next;  ///< The offset of the one that its window got before, or NO_LOOSE.
    uint32_t length;

    // Holds only for an object inside the loose buffer: a copy on the stack has no characters
    // behind it.
    std::string_view GetText() const { return {reinterpret_cast<const char*>(this + 1), length}; }
};

struct VQ_TEXT_STATE {
    VQ_TEXT_WINDOW* windows;  ///< Those that VQ_TEXT_render draws, the newest first.
    char* looseBuffer;
    // The index is the first free byte. It does not exceed the maximum and stays a multiple of 4,
    // which keeps each header aligned.
    uint32_t gMaxLooseBytes, gLooseBufferIndex;
    uint32_t looseGeneration;  ///< Counts how often the buffer was emptied; what windows remember from before is gone.
    uint32_t contextId;
    D3DCOLOR colour;
};
// The closed state, the same as after VQ_TEXT_close: no windows and no loose buffer, so loose
// printing does nothing.
constinit VQ_TEXT_STATE s_text{.contextId = VQ_CONTEXT_NO_ID};

// ---- Formatting -----------------------------------------------------------------------------------------------------

/// What a call prints: perhaps a colour, then the text.
class PRINTED
{
public:
    // Call it at most once, and before AddFormatted: m_text has room for one colour and one text.
    // Components of 0 become 1, which keeps zero bytes out of the text. The packed colour
    // 0xFFFF0000 is stored as 8, 255, 1, 1, 255, and Write reads it back as 0xFFFF0101.
    void AddColour(float r, float g, float b, float a)
    {
        const D3DCOLOR colour = VQ_packColour(r, g, b, a);
        m_text[m_length++] = ESCAPE;
        for (const int shift : ESCAPE_SHIFTS)
            m_text[m_length++] = static_cast<char>(std::max(colour >> shift & 0xFF, D3DCOLOR{1}));
    }
    void AddFormatted(const char* format, va_list arguments)
    {
        const int length = std::vsnprintf(m_text + m_length, MAX_TEXT, format, arguments);
        DEBUG_require(length >= 0 && length <= static_cast<int>(MAX_TEXT), "str_len >= 0");
        // vsnprintf returns the length that the whole text would have had, not what it wrote: for
        // 3000 characters it returns 3000, but 2047 are there. A negative result, for a failure,
        // adds nothing.
        m_length += std::clamp(length, 0, static_cast<int>(MAX_TEXT) - 1);
    }
    std::string_view Get() const { return {m_text, m_length}; }

private:
    char m_text[ESCAPE_LENGTH + MAX_TEXT];
    uint32_t m_length = 0;
};

// Does not check for room; the caller must have done so. No terminator is written, as the length
// alone says where the text ends.
void append(VQ_TEXT_WINDOW* window, std::string_view text)
{
    std::ranges::copy(text, window->buffer + window->length);
    window->length += static_cast<uint32_t>(text.size());
}

// ---- Loose text -----------------------------------------------------------------------------------------------------

uint32_t getNewestLoose(const VQ_TEXT_WINDOW& window)
{
    // Comparing generations spares a walk over all windows when the buffer is emptied: an offset
    // from an earlier generation simply counts as none.
    return window.looseGeneration == s_text.looseGeneration ? window.newestLoose : NO_LOOSE;
}

const VQ_TEXT_LOOSE* findLoose(uint32_t offset)
{
    return offset == NO_LOOSE ? nullptr : reinterpret_cast<VQ_TEXT_LOOSE*>(s_text.looseBuffer + offset);
}

/// False when the loose buffer is full.
bool addLoose(VQ_TEXT_WINDOW* window, float x, float y, const PRINTED& printed)
{
    // A text without a window or a buffer is dropped but not counted as a failure, so callers
    // report nothing when loose text is switched off.
    if (!window || !s_text.looseBuffer)
        return true;
    const std::string_view text = printed.Get();
    // Rounded up to a multiple of 4, so that the next header is aligned. With the header of 16
    // bytes, "hello" gives 16 + 5 + 1 + 3 = 25, which is cut to 24.
    const size_t size = (sizeof(VQ_TEXT_LOOSE) + text.size() + 1 + 3) & ~size_t{3};
    const uint32_t offset = s_text.gLooseBufferIndex;
    // Compared with what is left rather than as a sum, which could overflow. The subtraction
    // cannot wrap, as the index stays within the maximum.
    if (size > s_text.gMaxLooseBytes - offset)
        return false;
    auto* loose = reinterpret_cast<VQ_TEXT_LOOSE*>(s_text.looseBuffer + offset);
    *loose = {x, y, getNewestLoose(*window), static_cast<uint32_t>(text.size())};
    std::ranges::copy(text, reinterpret_cast<char*>(loose + 1));
    // Must come after the header is filled in, which takes the former newest text as its next one.
    // The other way round, the text would link to itself and drawLoose would not end.
    window->newestLoose = offset;
    window->looseGeneration = s_text.looseGeneration;
    s_text.gLooseBufferIndex += static_cast<uint32_t>(size);
    return true;
}

void addMainLoose(float x, float y, const PRINTED& printed)
{
    DEBUG_expect(addLoose(gpMainWindow, x, y, printed), "gLooseBufferIndex < gMaxLooseBytes", "Out of loose text memory!");
}

// ---- Drawing --------------------------------------------------------------------------------------------------------

constexpr bool isGlyph(char character)
{
    // Bytes above 126 fail whether char is signed or not, so they have no effect when drawn.
    return character >= FIRST_GLYPH && character <= LAST_GLYPH;
}

// An upper bound for what Write draws: colour bytes from 33 to 126 are counted too, and so are
// glyphs that are clipped later.
uint32_t countGlyphs(std::string_view text)
{
    return static_cast<uint32_t>(std::ranges::count_if(text, isGlyph));
}

// Starts from reset states, so nothing set by earlier drawing shows up here. The texture is
// multiplied by the vertex colour, which is how text gets its colour. Null when there is no room;
// endGlyphs may then not be called.
VQ_IMMEDIATE_BATCH* beginGlyphs(const VQ_TEXT_WINDOW& window, uint32_t count)
{
    VQ_RS_reset();
    VQ_RS_zTestOff();
    VQ_RS_zWriteOff();
    VQ_RS_setCullMode(VQ_CULL_NONE);
    VQ_RS_setBlendMode(VQ_BLEND_ALPHA);
    VQ_RS_setTexture(0, window.glyphs.texture);
    VQ_RS_setTexBlend(0, VQ_TEX_BLEND_MODULATE);
    return VQ_IMMEDIATE_beginTemporary(VQ_IMMEDIATE_TRIANGLE_LIST, true, count * VERTICES_PER_GLYPH, 1, nullptr,
                                       PRIORITY, 0, nullptr, true);
}

void endGlyphs(VQ_IMMEDIATE_BATCH* batch)
{
    VQ_IMMEDIATE_end();
    batch->contextId = s_text.contextId;
}

struct GLYPH {
    float u, v, uWidth, vHeight;
    float width;  ///< On the screen.
};

// The character must pass isGlyph, or the number wraps and reads outside the font's tables. With
// 10 glyphs per row, 'A' is 65 - 33 = 32, so column 2 of row 3.
GLYPH findGlyph(const VQ_TEXT_WINDOW& window, char character)
{
    const VQ_GLYPH_GRID& glyphs = window.glyphs;
    const auto number = static_cast<uint32_t>(character - FIRST_GLYPH);
    const float column = static_cast<float>(number % glyphs.perRow), row = static_cast<float>(number / glyphs.perRow);
    GLYPH glyph = {column * window.cellWidth, row * window.cellHeight, window.cellWidth, window.cellHeight,
                   window.style.characterWidth};
    // Proportional text takes the measured edges of the glyph and narrows it on the screen in the
    // same ratio: a glyph that fills half its cell gets half of characterWidth. A cell width of 0,
    // from a missing or tiny font, would divide by zero.
    if (!window.style.fixedWidth && window.cellWidth > 0) {
        glyph.u = glyphs.left[number];
        glyph.uWidth = glyphs.right[number] - glyph.u;
        glyph.width *= glyph.uWidth / window.cellWidth;
    }
    return glyph;
}

// A writing position in screen units, at the top left of the next glyph, with the current colour.
// It emits into the batch that is open, so it writes between beginGlyphs and endGlyphs.
class PEN
{
public:
    explicit PEN(const VQ_TEXT_WINDOW& window) : m_window(window)
    {
        MoveTo(window.rectangle.left, window.rectangle.top);
    }

    void MoveTo(float x, float y)
    {
        m_x = x;
        m_y = y;
    }

    // Characters that are neither glyphs nor handled here are skipped without moving. A tab is a
    // fixed distance, not a stop: 5 spaces of 0.01 move on by 0.05.
    void Write(std::string_view text)
    {
        const VQ_TEXT_STYLE& style = m_window.style;
        for (size_t i = 0; i < text.size(); ++i) {
            if (isGlyph(text[i]))
                WriteGlyph(findGlyph(m_window, text[i]));
            else if (text[i] == ' ')
                m_x += style.spaceWidth;
            else if (text[i] == '\t')
                m_x += static_cast<float>(style.tabWidth) * style.spaceWidth;
            else if (text[i] == '\n')
                BeginLine();
            else if (text[i] == ESCAPE) {
                // A colour cut off by the end of the text would be read from beyond it.
                if (text.size() - i < ESCAPE_LENGTH)
                    return;
                m_colour = 0;
                for (uint32_t component = 0; component < std::size(ESCAPE_SHIFTS); ++component)
                    m_colour |= D3DCOLOR{static_cast<uint8_t>(text[i + 1 + component])} << ESCAPE_SHIFTS[component];
                // The loop's own step passes the last of the five bytes. Without this, colour
                // bytes from 33 to 126 would appear as glyphs.
                i += ESCAPE_LENGTH - 1;
            }
        }
    }

private:
    // Goes back to the left edge of the window, not to the place given to MoveTo, so the second
    // line of a loose text starts at that edge.
    void BeginLine()
    {
        m_x = m_window.rectangle.left;
        m_y -= m_window.style.characterHeight + m_window.style.lineGap;
    }

    void WriteGlyph(const GLYPH& glyph)
    {
        const auto& [left, top, width, height] = m_window.rectangle;
        // Tested for each glyph, so lines break inside words, and spaces alone do not cause a
        // break.
        if (m_window.style.wrap && m_x + glyph.width > left + width)
            BeginLine();
        const float right = m_x + glyph.width, bottom = m_y - m_window.style.characterHeight;
        // A glyph that sticks out on any side is left out whole, and the pen does not move for it.
        if (m_window.style.clip && (right > left + width || m_x < left || bottom < top - height || m_y > top))
            return;
        VQ_IMMEDIATE_rectangle({m_x, m_y, right, bottom}, 1,
                               {glyph.u, glyph.v, glyph.u + glyph.uWidth, glyph.v + glyph.vHeight}, m_colour);
        m_x = right + m_window.style.characterGap;
    }

    const VQ_TEXT_WINDOW& m_window;
    float m_x, m_y;
    D3DCOLOR m_colour = s_text.colour;
};

/// False when there is no room for it; the text then waits for the next frame.
bool drawBuffer(VQ_TEXT_WINDOW& window)
{
    const std::string_view text(window.buffer, window.length);
    // Text of spaces and new lines alone needs no batch, but is still removed below.
    if (const uint32_t glyphs = countGlyphs(text)) {
        VQ_IMMEDIATE_BATCH* batch = beginGlyphs(window, glyphs);
        if (!batch)
            return false;
        PEN(window).Write(text);
        endGlyphs(batch);
    }
    window.length = 0;
    return true;
}

// Walks the chain twice, because the batch must be given its size before the first glyph is
// written. The newest text is written first, so older ones lie over it where they overlap.
void drawLoose(const VQ_TEXT_WINDOW& window)
{
    const VQ_TEXT_LOOSE* const newest = findLoose(getNewestLoose(window));
    uint32_t glyphs = 0;
    for (const VQ_TEXT_LOOSE* loose = newest; loose; loose = findLoose(loose->next))
        glyphs += countGlyphs(loose->GetText());
    // Without room the loose texts are lost, unlike those of the window's buffer, since the shared
    // buffer does not outlast the frame.
    VQ_IMMEDIATE_BATCH* batch = glyphs ? beginGlyphs(window, glyphs) : nullptr;
    if (!batch)
        return;
    const auto& [left, top, width, height] = window.rectangle;
    PEN pen(window);
    for (const VQ_TEXT_LOOSE* loose = newest; loose; loose = findLoose(loose->next)) {
        // Maps -1 to 1 onto the window, with 0 in its middle. In a window with left 0, top 1,
        // width 1 and height 1, the place (0, 0) becomes (0.5, 0.5). The text hangs to the right
        // of this point and below it.
        pen.MoveTo(left + width * (loose->x + 1) / 2, top - height / 2 + loose->y * height / 2);
        pen.Write(loose->GetText());
    }
    endGlyphs(batch);
}

}  // namespace

// ---- Windows --------------------------------------------------------------------------------------------------------

namespace {

VQ_TEXT_WINDOW* makeWindow(const char* font, const VQ_TEXT_STYLE& style, uint32_t bufferSize,
                           const VQ_TEXT_RECTANGLE& rectangle)
{
    // Both allocations stay owned here until they are released, so a failure of one frees the
    // other. A buffer size of 0 also ends in null.
    MEM_PTR<VQ_TEXT_WINDOW> window(VQ_MEM_new<VQ_TEXT_WINDOW>());
    MEM_PTR<char> buffer(bufferSize ? VQ_MEM_new<char>(bufferSize) : nullptr);
    if (!window || !buffer)
        return nullptr;
    window->style = style;
    window->rectangle = rectangle;
    window->bufferSize = bufferSize;
    window->buffer = buffer.release();
    VQ_TEXT_setFont(window.get(), font);
    return window.release();
}

// A window may be listed only once: listing the newest again would make it its own next one, and
// VQ_TEXT_render would not end.
void listWindow(VQ_TEXT_WINDOW* window)
{
    window->next = s_text.windows;
    s_text.windows = window;
}

// Going by the links rather than the windows treats the first one like the rest. A window that is
// not listed changes nothing, so VQ_TEXT_deleteWindow needs no distinction.
void unlistWindow(const VQ_TEXT_WINDOW* window)
{
    for (VQ_TEXT_WINDOW** link = &s_text.windows; *link; link = &(*link)->next) {
        if (*link == window) {
            *link = window->next;
            return;
        }
    }
}

/// How much of a texture's side a glyph takes; a texel lies between glyphs.
float measureCell(uint32_t side, uint32_t cells)
{
    // A side of 256 with 10 cells gives 25 texels each, of which 24 are used: 24 / 256 = 0.09375.
    // The number of cells must not be 0.
    const uint32_t texels = side / cells;
    return texels > 1 ? static_cast<float>(texels - 1) / static_cast<float>(side) : 0;
}

}  // namespace

void VQ_TEXT_open(const char* font, const VQ_TEXT_STYLE& style, uint32_t bufferSize, uint32_t looseBytes)
{
    DEBUG_require(bufferSize, "bufferSize", "Buffer size must be 1 or greater");
    // Multiplied in 64 bits: in 32 bits, 715827883 characters would wrap to 2 vertices and pass.
    DEBUG_require(uint64_t{bufferSize} * VERTICES_PER_GLYPH < 65536, "bufferSize * 6 < 65536",
                  "Buffer size must be lower than 10922 chars");
    // Going on would overwrite the list and the loose buffer of the module that is still open.
    if (!DEBUG_require(!gpMainWindow, "gpMainWindow == NULL",
                       "Expecting main window to be null! - Not shutdown properly?"))
        return;
    // Generations start at 1, because VQ_TEXT_renderWindow uses 0 to mark a window without loose
    // texts.
    s_text = {.looseBuffer = looseBytes ? VQ_MEM_new<char>(looseBytes) : nullptr,
              .looseGeneration = 1,
              .contextId = VQ_CONTEXT_NO_ID,
              .colour = 0xFFFFFFFF};
    // If the allocation fails, text in windows still works and loose text is dropped.
    s_text.gMaxLooseBytes = s_text.looseBuffer ? looseBytes : 0;
    gpMainWindow = makeWindow(font, style, bufferSize, {-1, 1, 2, 2});
    if (gpMainWindow)
        listWindow(gpMainWindow);
}

void VQ_TEXT_close()
{
    // Ends because each deletion takes the first window off the list. This also deletes the main
    // window and sets gpMainWindow to null.
    while (s_text.windows)
        VQ_TEXT_deleteWindow(s_text.windows);
    if (s_text.looseBuffer)
        MEM_free(s_text.looseBuffer);
    s_text = {.contextId = VQ_CONTEXT_NO_ID};
}

VQ_TEXT_WINDOW* VQ_TEXT_createWindow(const char* font, const VQ_TEXT_STYLE& style, uint32_t bufferSize,
                                     const VQ_TEXT_RECTANGLE& rectangle, bool isListed)
{
    DEBUG_require(bufferSize, "bufferSize", "Buffer size must be 1 or more chars");
    VQ_TEXT_WINDOW* window = makeWindow(font, style, bufferSize, rectangle);
    if (window && isListed)
        listWindow(window);
    return window;
}

void VQ_TEXT_setFont(VQ_TEXT_WINDOW* window, const char* name, uint32_t perRow, uint32_t perColumn)
{
    VQ_Texture* texture = VQ_DB_getTexture(name);
    if (window->glyphs.texture)
        VQ_DB_deleteTexture(window->glyphs.texture);
    // At least 1, as measureCell and findGlyph divide by these. If the texture is missing, the
    // window stays usable with cells of size 0.
    window->glyphs = {.texture = texture, .perRow = std::max(perRow, 1u), .perColumn = std::max(perColumn, 1u)};
    window->cellWidth = texture ? measureCell(texture->width, window->glyphs.perColumn) : 0;
    window->cellHeight = texture ? measureCell(texture->height, window->glyphs.perRow) : 0;
    // Comes after the texture and the grid are set, as it is given nothing else to work from.
    VQ_RENDER_measureGlyphs(&window->glyphs);
}

void VQ_TEXT_deleteWindow(VQ_TEXT_WINDOW* window)
{
    // Must come before the memory is freed, since the window's next link is needed to close the
    // gap. Its loose texts remain in the shared buffer, out of reach, until that is emptied.
    unlistWindow(window);
    if (window == gpMainWindow)
        gpMainWindow = nullptr;
    if (window->glyphs.texture)
        VQ_DB_deleteTexture(window->glyphs.texture);
    MEM_free(window->buffer);
    MEM_free(window);
}

void VQ_TEXT_setContext(const VQ_CONTEXT* context)
{
    // Read when a batch ends, so it applies to text drawn from now on, even if it was printed
    // earlier.
    s_text.contextId = context ? context->id : VQ_CONTEXT_NO_ID;
}

void VQ_TEXT_setColour(float r, float g, float b, float a)
{
    // A PEN takes this when it starts to draw, so it also colours text that is already waiting.
    s_text.colour = VQ_packColour(r, g, b, a);
}

void VQ_TEXT_renderWindow(VQ_TEXT_WINDOW* window)
{
    // If the buffer found no room, the loose texts are not tried either.
    if (drawBuffer(*window))
        drawLoose(*window);
    // Forgets the loose texts, drawn or not, so a second call in the same frame does not repeat
    // them.
    window->looseGeneration = 0;
}

void VQ_TEXT_render()
{
    for (VQ_TEXT_WINDOW* window = s_text.windows; window; window = window->next)
        VQ_TEXT_renderWindow(window);
    // Only after the last window, as they all share this buffer. The new generation makes older
    // offsets invalid before new texts overwrite them. A window that is not listed must therefore
    // be rendered before this call, or its loose texts are gone.
    s_text.gLooseBufferIndex = 0;
    ++s_text.looseGeneration;
}

// ---- Printing -------------------------------------------------------------------------------------------------------

/// What the variable arguments of the calling function print.
#define FORMAT_INTO(printed, format)                                                                                   \
    va_list arguments;                                                                                                 \
    va_start(arguments, format);                                                                                       \
    printed.AddFormatted(format, arguments);                                                                           \
    va_end(arguments)

void VQ_TEXT_printf(VQ_TEXT_WINDOW* window, const char* format, ...)
{
    if (!DEBUG_require(window, "window", "Trying to printf text to NULL window"))
        return;
    PRINTED printed;
    FORMAT_INTO(printed, format);
    // A text goes in whole or not at all, so it is not cut in the middle.
    if (window->length + printed.Get().size() + 1 < window->bufferSize)
        append(window, printed.Get());
    else
        DEBUG_printf("Out of text window mem!\n");
}

void VQ_TEXT_printfColoured(float r, float g, float b, float a, const char* format, ...)
{
    if (!gpMainWindow)
        return;
    PRINTED colour, printed;
    colour.AddColour(r, g, b, a);
    FORMAT_INTO(printed, format);
    // Called once for the colour and again for the text, as the colour has then taken its 5 bytes.
    // With a size of 100 and a length of 90, the colour fits and leaves room for 4 more
    // characters: 95 + 4 + 1 = 100.
    const auto isRoomFor = [](const PRINTED& text) {
        return gpMainWindow->length + text.Get().size() + 1 <= gpMainWindow->bufferSize;
    };
    if (DEBUG_expect(isRoomFor(colour), "strlen(gpMainWindow->buffer) + 5 + 1 <= gpMainWindow->bufferSize",
                     "Out of main text window mem!"))
        append(gpMainWindow, colour.Get());
    if (DEBUG_expect(isRoomFor(printed),
                     "strlen(gpMainWindow->buffer) + strlen(temp_buffer) + 1 <= gpMainWindow->bufferSize",
                     "Out of main text window mem!"))
        append(gpMainWindow, printed.Get());
}

void VQ_TEXT_printLoose(float r, float g, float b, float a, float x, float y, const char* format, ...)
{
    PRINTED printed;
    // Must come first, so that Write has set the colour before it meets the first glyph.
    printed.AddColour(r, g, b, a);
    FORMAT_INTO(printed, format);
    addMainLoose(x, y, printed);
}

void VQ_TEXT_printLoosePlain(float x, float y, const char* format, ...)
{
    PRINTED printed;
    FORMAT_INTO(printed, format);
    addMainLoose(x, y, printed);
}

void VQ_TEXT_printLooseWindow(float r, float g, float b, float a, float x, float y, VQ_TEXT_WINDOW* window,
                              const char* format, ...)
{
    PRINTED printed;
    printed.AddColour(r, g, b, a);
    FORMAT_INTO(printed, format);
    addLoose(window, x, y, printed);
}

void VQ_TEXT_printLooseWindowPlain(VQ_TEXT_WINDOW* window, float x, float y, const char* format, ...)
{
    PRINTED printed;
    FORMAT_INTO(printed, format);
    if (!addLoose(window, x, y, printed))
        DEBUG_printf("Out of loose text memory!\n");
}

intptr_t VQ_CFG_debugText(void* argument)
{
    const auto* text = static_cast<const RENDSYS_TEXT_ARGUMENT*>(argument);
    // Turns places on a screen of 640 by 480, y down, into -1 to 1, y up: (320, 120) becomes (0,
    // 0.5). The text is passed through "%s", so percent signs in it are printed and not taken for
    // a format.
    VQ_TEXT_printLoosePlain(static_cast<float>(text->x) * 2 / 640 - 1, 1 - static_cast<float>(text->y) * 2 / 480, "%s",
                            text->text);
    return 1;
}
