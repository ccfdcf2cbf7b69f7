/*
 * Holds one record of the running game's names, region, language, video type, detail and
 * difficulty. REG_config fills it from the user's Windows locale, REG_open lays the start-up
 * configuration over that, and REG_update can do so again later. Two tables do the translating:
 * LANGUAGES turns a locale's language into a country code, and REGIONS turns the country into a
 * territory and a video type. Country and language share one set of codes. The module's flags live
 * in the same record, so clearing it also marks the module as closed.
 */
#include "base/startup/title.h"

#include <algorithm>
#include <cstdlib>
#include <iterator>

#include <windows.h>

#include "base/debug/debug.h"
#include "base/startup/boot.h"
#include "base/startup/module.h"

namespace {

constexpr MODULE_NAMES REG = {"REG", "registry.flags", "REGFLAG_"};
// Codes from the tables below: 0 is the UK row, 11 and 5 are the country and territory of the last
// row.
constexpr uint32_t ENGLISH = 0, UNKNOWN_COUNTRY = 11, UNKNOWN_TERRITORY = 5;

struct REG_REGION {
    uint32_t country, territory, video;
    const char *territoryName, *countryName, *videoName;
};
// Searched by value, not by index: country 9 stands after 10, and 5 near the end. Countries are
// unique, while territory and video codes repeat, so a search by those gives the first match. That
// works because rows with the same code carry the same name for it.
constexpr REG_REGION REGIONS[] = {
    {0,  0, 1, "European",      "UK",        "PAL"},
    {1,  0, 1, "European",      "France",    "PAL"},
    {2,  0, 1, "European",      "Germany",   "PAL"},
    {3,  0, 1, "European",      "Italy",     "PAL"},
    {4,  0, 1, "European",      "Spain",     "PAL"},
    {6,  2, 0, "Japanese",      "Japan",     "NTSC"},
    {7,  3, 0, "Korean",        "Korea",     "NTSC"},
    {8,  4, 1, "Australasia",   "Australia", "PAL"},
    {10, 0, 1, "European",      "Portugal",  "PAL"},
    {9,  0, 1, "European",      "Dutch",     "PAL"},
    {5,  1, 0, "North America", "USA",       "NTSC"},
    {11, 5, 0, "Unknown",       "Unknown",   "NTSC"},
};

struct LOCALE_LANGUAGE { uint32_t locale, country; };
// The left number is a Windows primary language, the right one a country of REGIONS. No entry
// leads to Australia, Portugal, Dutch or USA, so those codes have to come from the configuration
// or a setter.
constexpr LOCALE_LANGUAGE LANGUAGES[] = {
    {0x00, ENGLISH}, {0x09, ENGLISH}, {0x11, 6}, {0x07, 2}, {0x0C, 1}, {0x0A, 4}, {0x10, 3}, {0x12, 7},
};

struct REG_TITLE {
    uint32_t flags;
    // Only the pointers are kept, so the strings passed in REG_VALUES must live as long as the
    // record uses them.
    const char *titleName, *saveName;
    uint32_t territory, country, language;
    uint32_t video;
    uint32_t detail, difficulty;
    const char* titleCode;
};
constinit REG_TITLE s_title{};

// The member pointer chooses the column to search. Null means that no row has the code.
const REG_REGION* findRegion(uint32_t REG_REGION::*column, uint32_t code)
{
    const auto row = std::ranges::find(REGIONS, code, column);
    return row == std::end(REGIONS) ? nullptr : row;
}

uint32_t REG_localeLanguage()
{
    char text[16] = "";
    GetLocaleInfoA(LOCALE_USER_DEFAULT, LOCALE_ILANGUAGE, text, sizeof text);
    // The text is a hexadecimal language number, and its low ten bits are the language without the
    // regional variant. "0409" leaves 0x09 and gives ENGLISH; "0816" leaves 0x16, which is not
    // listed, and gives UNKNOWN_COUNTRY.
    const uint32_t primary = std::strtoul(text, nullptr, 16) & 0x3FF;
    const auto row = std::ranges::find(LANGUAGES, primary, &LOCALE_LANGUAGE::locale);
    return row == std::end(LANGUAGES) ? UNKNOWN_COUNTRY : row->country;
}

void replace(uint32_t& current, uint32_t value)
{
    if (value != REG_KEEP)
        current = value;
}

// The three strings are replaced even by null; REG_KEEP works for the numbers alone.
void apply(const REG_VALUES& values)
{
    s_title.titleName = values.titleName;
    s_title.saveName = values.saveName;
    s_title.titleCode = values.titleCode;
    replace(s_title.territory, values.territory);
    replace(s_title.country, values.country);
    replace(s_title.language, values.language);
    // Comes after the country, because the default is looked up from the new one: country 7 with
    // REG_KEEP as video gives 0, NTSC.
    if (values.video == REG_KEEP)
        REG_setDefaultVideo(s_title.country);
    else
        s_title.video = values.video;
}

void logTitle(const char* heading)
{
    DEBUG_printf("*--------------------------------------------*\n");
    DEBUG_printf("%s", heading);
    DEBUG_printf("   Title Name: %s\n", s_title.titleName);
    // A code without a row leaves its line out of the log.
    if (const REG_REGION* row = findRegion(&REG_REGION::territory, s_title.territory))
        DEBUG_printf("   Territory:  %s\n", row->territoryName);
    if (const REG_REGION* row = findRegion(&REG_REGION::country, s_title.country))
        DEBUG_printf("   Country:    %s\n", row->countryName);
    if (const REG_REGION* row = findRegion(&REG_REGION::country, s_title.language))
        DEBUG_printf("   Language:   %s\n", row->countryName);
    if (const REG_REGION* row = findRegion(&REG_REGION::video, s_title.video))
        DEBUG_printf("      Video:   %s\n", row->videoName);
    DEBUG_printf("   Title Code: %s\n", s_title.titleCode);
    DEBUG_printf("*--------------------------------------------*\n");
}

}  // namespace

void REG_config()
{
    if (!MODULE_mayConfig(REG, s_title.flags))
        return;
    const uint32_t country = REG_localeLanguage();
    const REG_REGION* region = findRegion(&REG_REGION::country, country);
    // An unlisted language gives country 11, which has a row of its own, so the fallbacks matter
    // only if the two tables stop agreeing. Fields not named here, such as the save name, become
    // null or zero.
    s_title = {.flags = MODULE_CONFIGURED,
               .titleName = "Working Title - OLK",
               .territory = region ? region->territory : UNKNOWN_TERRITORY,
               .country = country,
               .language = country,
               .video = region ? region->video : 0,
               .detail = 2,
               .difficulty = 1};
}

void REG_open()
{
    // Asks that BOOTUP is configured, not opened, because PLATFORM_openAll runs this step before
    // BOOTUP_open.
    if (!MODULE_mayOpen(REG, s_title.flags) || !DEBUG_require(BOOTUP_isConfigured(), "BOOTUP_isConfigured()"))
        return;
    // Without a configuration the values from the locale stay.
    if (const REG_VALUES* values = BOOTUP_getRegConfig())
        apply(*values);
    logTitle(" Registry\n\n");
    s_title.flags |= MODULE_OPENED;
}

void REG_close()
{
    if (MODULE_mayClose(REG, s_title.flags))
        s_title = {};
}

void REG_update(const REG_VALUES* values)
{
    // Being configured is enough, so the record can be updated before REG_open too.
    if (!MODULE_isConfigured(REG, s_title.flags, __func__))
        return;
    if (values)
        apply(*values);
    logTitle(" Registry Updated\n\n");
}

// Touches the video type alone. A country without a row gets 0, NTSC.
void REG_setDefaultVideo(uint32_t country)
{
    const REG_REGION* region = findRegion(&REG_REGION::country, country);
    s_title.video = region ? region->video : 0;
    DEBUG_printf("Registry: Setting video type to default for region: %s\n", region ? region->videoName : "NTSC");
}

// The range, 0 to 12, is only reported on: the answer of the check is dropped and the value is
// stored either way.
void REG_setLanguage(uint32_t language)
{
    if (!MODULE_isConfigured(REG, s_title.flags, __func__))
        return;
    (void)DEBUG_require(language < REG_COUNTRY_MAX, "language >= 0 && language < REG_COUNTRY_MAX",
                        "REG_setLanguage() Language value out of range %d\n", language);
    s_title.language = language;
}

uint32_t REG_getLanguage()
{
    // The check does not change the answer, which is zero once REG_close has cleared the record.
    MODULE_isConfigured(REG, s_title.flags, __func__);
    return s_title.language;
}

uint32_t REG_getCountry()
{
    return s_title.country;
}

uint32_t REG_getVideo()
{
    return s_title.video;
}

void REG_setDetailLevel(uint32_t level)
{
    s_title.detail = level;
}

uint32_t REG_getDetailLevel()
{
    return s_title.detail;
}

void REG_setDifficulty(uint32_t difficulty)
{
    s_title.difficulty = difficulty;
}

uint32_t REG_getDifficulty()
{
    return s_title.difficulty;
}
