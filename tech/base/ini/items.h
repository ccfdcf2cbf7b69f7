/// How both readers split a line. A text ends at `end`, with or without a terminator.
#pragma once
#include <array>
#include <cstdint>
#include <string_view>

enum INI_KIND : uint8_t {
    INI_PLAIN = 0,
    INI_BLANK = 1,
    INI_LINE_END = 2,
    INI_COMMENT = 4,
    INI_SEPARATOR = 8,
    INI_QUOTE = 16
};

constexpr std::array<uint8_t, 256> INI_KINDS = [] {
    std::array<uint8_t, 256> kinds{};
    for (int control = 0; control < ' '; ++control)
        kinds[control] = INI_LINE_END;
    kinds[' '] = kinds['\t'] = INI_BLANK;
    kinds[';'] = INI_COMMENT;
    kinds['='] = kinds[','] = kinds[']'] = INI_SEPARATOR;
    kinds['"'] = INI_QUOTE;
    return kinds;
}();

inline uint8_t INI_kind(const char* position, const char* end)
{
    return position < end ? INI_KINDS[static_cast<uint8_t>(*position)] : uint8_t{INI_LINE_END};
}

inline bool INI_isLineOver(const char* position, const char* end)
{
    return INI_kind(position, end) & (INI_LINE_END | INI_COMMENT);
}

inline const char* INI_skipBlanks(const char* position, const char* end)
{
    while (position < end && INI_KINDS[static_cast<uint8_t>(*position)] == INI_BLANK)
        ++position;
    return position;
}

/// Some editors begin a text with an invisible mark, which is no part of its first line.
inline const char* INI_skipByteOrderMark(const char* text, const char* end)
{
    return std::string_view(text, end).starts_with("\xEF\xBB\xBF") ? text + 3 : text;
}

/// What may stand between two items: blanks and one separator.
inline const char* INI_skipSeparator(const char* position, const char* end)
{
    position = INI_skipBlanks(position, end);
    return INI_kind(position, end) == INI_SEPARATOR ? INI_skipBlanks(position + 1, end) : position;
}

inline const char* INI_skipLine(const char* position, const char* end)
{
    while (position < end && INI_KINDS[static_cast<uint8_t>(*position)] != INI_LINE_END)
        ++position;
    while (position < end && INI_KINDS[static_cast<uint8_t>(*position)] == INI_LINE_END)
        ++position;
    return position;
}

/// Copies an item without its quotes, as far as it fits below `limit`, and moves `out` behind it. Between quotes
/// everything belongs to the item, line ends too.
inline const char* INI_copyItem(const char* position, const char* end, char*& out, const char* limit)
{
    char* to = out;
    bool quoted = false;
    for (; position < end; ++position) {
        const uint8_t kind = INI_KINDS[static_cast<uint8_t>(*position)];
        if (kind == INI_QUOTE) {
            quoted = !quoted;
            continue;
        }
        if (kind != INI_PLAIN && !quoted)
            break;
        if (to < limit)
            *to++ = *position;
    }
    out = to;
    return position;
}
