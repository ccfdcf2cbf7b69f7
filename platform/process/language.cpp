/*
 * Derives the user's language from the environment's locale variables and gives it out as a number
 * or as four hexadecimal digits.
 */
#include <windows.h>

#include <algorithm>
#include <cstdio>
#include <cstdlib>
#include <iterator>
#include <string_view>

namespace {

constexpr WORD ENGLISH = 0x409, OTHER = 0x7F;

constexpr struct LANGUAGE {
    std::string_view name;
    WORD id;
} LANGUAGES[] = {
    {"", ENGLISH}, {"C", ENGLISH}, {"POSIX", ENGLISH}, {"en", ENGLISH}, {"de", 0x407}, {"fr", 0x40C},
    {"it", 0x410}, {"es", 0x40A},  {"nl", 0x413},      {"pt", 0x816},   {"ja", 0x411}, {"ko", 0x412},
};

}  // namespace

WORD GetUserDefaultLangID()
{
    // The first variable with a non-empty value wins, so LC_ALL goes before LANG.
    std::string_view locale;
    for (const char* variable : {"LC_ALL", "LC_MESSAGES", "LANG"})
        if (const char* value = std::getenv(variable); value && locale.empty())
            locale = value;
    // "de_DE.UTF-8" becomes "de", which finds 0x407; a name without such a mark stays whole.
    // Unknown languages end as OTHER.
    const std::string_view language = locale.substr(0, locale.find_first_of("_.@"));
    const auto row = std::ranges::find(LANGUAGES, language, &LANGUAGE::name);
    return row == std::end(LANGUAGES) ? OTHER : row->id;
}

int GetLocaleInfoA(DWORD locale, DWORD type, char* data, int size)
{
    constexpr int LENGTH = 5;  // Four digits and the terminator.
    if (locale != LOCALE_USER_DEFAULT || type != LOCALE_ILANGUAGE)
        return 0;
    // Size 0 asks for the length needed, and data is not touched.
    if (size == 0)
        return LENGTH;
    if (size < LENGTH)
        return 0;
    // For 0x407 this writes "0407".
    std::snprintf(data, LENGTH, "%04x", GetUserDefaultLangID());
    return LENGTH;
}
