/*
 * Measures texts with the glyph widths of a font that it builds in memory from its source. The
 * constructor reads the height and one advance per glyph from that image, and MeasureWrapped adds
 * them up word by word, breaking lines as the box demands. If the font cannot be built, height and
 * advances stay empty.
 */
#include "tools/builder/ruler.h"

#include <algorithm>
#include <utility>

#include "base/files/bytereader.h"
#include "text/fontfile.h"
#include "tools/builder/font.h"

BUILD_RULER::BUILD_RULER(const std::filesystem::path& font)
{
    std::string image;
    if (!BUILD_font(font, image))
        return;
    ByteReader in(image.data(), image.size());
    in.seek(FONT_COUNT_OFFSET);
    const auto count = in.read<uint16_t>();
    in.seek(FONT_HEIGHT_OFFSET);
    m_height = in.read<uint8_t>();
    in.seek(FONT_HEADER_SIZE);
    for (int i = 0; i < count; ++i) {
        const auto glyph = in.read<FONT_GLYPH_RECORD>();
        m_advances[glyph.code] = static_cast<float>(glyph.advanceEdge - glyph.xOffset);
    }
}

/// Pictures of buttons are as wide as high. Keys have names, most of them short.
float BUILD_RULER::GetAdvance(char16_t character) const
{
    constexpr char16_t FIRST_BUTTON = 0xE000, FIRST_KEY = 0xE100, END = 0xF8FF;
    constexpr float LETTERS_OF_KEY = 3;
    // Tested before the buttons, whose range includes that of the keys. A key counts as three
    // letters of half the height, 1.5 heights in all.
    if (character >= FIRST_KEY && character < END)
        return m_height / 2 * LETTERS_OF_KEY;
    if (character >= FIRST_BUTTON && character < END)
        return m_height;
    const auto advance = m_advances.find(character);
    return advance == m_advances.end() ? 0 : advance->second;
}

BUILD_RULER::SIZE BUILD_RULER::Measure(const std::u16string& text, float scale) const
{
    return MeasureWrapped(text, scale, 0);
}

BUILD_RULER::SIZE BUILD_RULER::MeasureWrapped(const std::u16string& text, float scale, float boxWidth) const
{
    constexpr float DRAWN_GAP = 1;  // Text drawing adds it to every glyph.
    float longest = 0, line = 0, word = 0;
    int lines = 1;
    const auto endLine = [&] {
        longest = std::max(longest, line);
        line = 0;
        ++lines;
    };
    // The added line end flushes the last word and line. It also raises lines once too often,
    // hence the lines - 1 below; an empty text is one line high.
    for (const char16_t character : text + u'\n') {
        const float advance = character == u'\n' ? 0 : GetAdvance(character) * scale + DRAWN_GAP;
        word += advance;
        if (character != u' ' && character != u'\n')
            continue;
        // The word includes the space behind it. With 10 for each character and a box of 50, "abc
        // def" has 40 on the line and 30 to come, so it breaks: width 40, two lines. A first word
        // that is too wide stays where it is.
        if (boxWidth > 0 && line > 0 && line + word > boxWidth)
            endLine();
        line += std::exchange(word, 0);
        if (character == u'\n')
            endLine();
    }
    return {longest, static_cast<float>(lines - 1) * m_height * scale};
}
