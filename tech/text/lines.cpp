/*
 * Cuts a list of glyphs into lines, at line feeds and, for a positive width, at the last possible
 * break when that width is reached. Each round stores the part to draw and goes on behind the part
 * used up.
 */
#include <string_view>

#include "text/text_local.h"

namespace {

/// Where a line may end: how many glyphs are drawn, and how many it uses up.
struct LINE_BREAK {
    size_t drawn, used;
};

bool mayBreakAt(char16_t code)
{
    constexpr std::u16string_view CHARACTERS = u" !,-.:;?";
    return code <= u'?' && CHARACTERS.find(code) != CHARACTERS.npos;
}

LINE_BREAK findLineEnd(const FONT* font, GLYPHS glyphs, float width, float scale)
{
    LINE_BREAK last = {};
    float x = 0;
    for (size_t i = 0; i < glyphs.size(); ++i) {
        const char16_t code = glyphs[i]->code;
        if (code == LINE_FEED)
            return {i, i + 1};
        // A space is used up but not drawn, while a comma stays on its line: "ab cd" breaks as {2,
        // 3}, "ab,cd" as {3, 3}.
        if (mayBreakAt(code))
            last = {code == u' ' ? i : i + 1, i + 1};
        if (width <= 0)
            continue;
        x += TEXT_getAdvance(font, glyphs[i], scale);
        if (x >= width)
            return last.used ? last : LINE_BREAK{i, i};
    }
    return {glyphs.size(), glyphs.size()};
}

}  // namespace

uint32_t TEXT_splitLines(const FONT* font, GLYPHS glyphs, float width, float scale, std::span<GLYPHS> lines)
{
    uint32_t count = 0;
    while (count < lines.size() && !glyphs.empty()) {
        const LINE_BREAK end = findLineEnd(font, glyphs, width, scale);
        lines[count++] = glyphs.first(end.drawn);
        glyphs = glyphs.subspan(end.used);
    }
    return count;
}
