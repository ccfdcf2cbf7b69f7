#include "session/settings.h"

#include <cctype>
#include <cstddef>
#include <cstring>

#include "base/debug/debug.h"
#include "base/startup/environment.h"
#include "developer/gameconsole.h"
#include "levels/levelini.h"

constinit MAIN_SETTINGS g_settings{};

namespace {

bool isNumber(const char* text)
{
    return text && std::isdigit(static_cast<unsigned char>(text[*text == '-']));
}

void logRefusal(const char* what, const char* value)
{
    DEBUG_printf("MAIN_SETTINGS: %s cannot be '%s'\n", what, value ? value : "");
}

/// Other numbers keep the one that is set.
template<bool (*IS_ALLOWED)(int32_t number)>
void readNumber(void* field, INIFILE_LINE_DATA* line)
{
    if (isNumber(line->GetArg(0)) && IS_ALLOWED(line->GetInt(0)))
        *static_cast<int32_t*>(field) = line->GetInt(0);
    else
        logRefusal(line->GetKeyword(), line->GetArg(0));
}

bool isSide(int32_t pixels)
{
    constexpr int32_t LARGEST = 16384;  // picture that every display driver can make
    return pixels > 0 && pixels <= LARGEST;
}

bool isDepth(int32_t bits)
{
    return bits == 16 || bits == 32;
}

bool isPercent(int32_t volume)
{
    return volume >= 0 && volume <= 100;
}

constexpr INIFILE_ENUM TERRITORIES[] = {
    {"europe", 0}, {"usa", 1}, {"japan", 2}, {"korea", 2}, {"australasia", 2}, {},
};
constexpr INIFILE_ENUM LANGUAGES[] = {
    {"english", 0},  {"french", 1}, {"german", 2},     {"italian", 3}, {"spanish", 4},     {"american", 5},
    {"japanese", 6}, {"korean", 7}, {"australian", 8}, {"dutch", 9},   {"portugese", 10}, {},
};
constexpr INIFILE_ENUM TELEVISIONS[] = {{"pal", 1}, {"ntsc", 0}, {"mpal", 2}, {"secam", 3}, {}};

constexpr INIFILE_KEYWORD OPTIONS[] = {
    {"level",    INI_TYPE::Text,     sizeof(MAIN_SETTINGS::level), offsetof(MAIN_SETTINGS, level)},
    {"audio",    INI_TYPE::Bool,     {},                           offsetof(MAIN_SETTINGS, audio)},
    {"musicvol", INI_TYPE::Function, readNumber<isPercent>,        offsetof(MAIN_SETTINGS, musicVolume)},
    {"sfxvol",   INI_TYPE::Function, readNumber<isPercent>,        offsetof(MAIN_SETTINGS, effectsVolume)},
    {"define",   INI_TYPE::Function, MAIN_SETTINGS::DefineCallback, 0},
    {},
};
constexpr INIFILE_KEYWORD REGISTRATION[] = {
    {"territory", INI_TYPE::Enum, TERRITORIES,                     offsetof(MAIN_SETTINGS, territory)},
    {"language",  INI_TYPE::Enum, LANGUAGES,                       offsetof(MAIN_SETTINGS, language)},
    {"tv",        INI_TYPE::Enum, TELEVISIONS,                     offsetof(MAIN_SETTINGS, television)},
    {"name",      INI_TYPE::Text, sizeof(MAIN_SETTINGS::name),     offsetof(MAIN_SETTINGS, name)},
    {"savegame",  INI_TYPE::Text, sizeof(MAIN_SETTINGS::saveName), offsetof(MAIN_SETTINGS, saveName)},
    {},
};
constexpr INIFILE_KEYWORD ENVIRONMENT[] = {{"set", INI_TYPE::Function, MAIN_SETTINGS::EnvCallback, 0}, {}};
constexpr INIFILE_KEYWORD PC[] = {
    {"width",    INI_TYPE::Function, readNumber<isSide>,  offsetof(MAIN_SETTINGS, videoMode.width)},
    {"height",   INI_TYPE::Function, readNumber<isSide>,  offsetof(MAIN_SETTINGS, videoMode.height)},
    {"depth",    INI_TYPE::Function, readNumber<isDepth>, offsetof(MAIN_SETTINGS, videoMode.bpp)},
    {"windowed", INI_TYPE::Bool,     {},                  offsetof(MAIN_SETTINGS, windowed)},
    {"keyboard", INI_TYPE::Bool,     {},                  offsetof(MAIN_SETTINGS, keyboard)},
    {"editor",   INI_TYPE::Bool,     {},                  offsetof(MAIN_SETTINGS, editor)},
    {},
};

/// "windowed" as the last word says yes. False: the rows have no such word.
bool processWords(MAIN_SETTINGS* settings, INIFILE_LINE_DATA* line, const INIFILE_KEYWORD* rows)
{
    const INIFILE_KEYWORD* row = INIFILE_findRow(rows, line->GetKeyword());
    if (!row)
        return false;
    if (row->type == INI_TYPE::Bool && line->GetCount() == 0)
        *reinterpret_cast<int32_t*>(reinterpret_cast<char*>(settings) + row->offset) = 1;
    else if (line->HasValues(1))
        line->Process(settings, rows);  // the next word stands behind the value
    return true;
}

}  // namespace

/// define NAME [VALUE]
void MAIN_SETTINGS::DefineCallback(void*, INIFILE_LINE_DATA* line)
{
    const char *name = line->GetArg(0), *value = line->GetArg(1);
    if (!name)
        DEBUG_printf("MAIN_SETTINGS: define needs a name\n");
    else if (value && !isNumber(value))
        logRefusal(name, value);
    else
        GAMECONSOLE_define(name, value ? line->GetInt(1) : 1, false);
}

/// set NAME VALUE
void MAIN_SETTINGS::EnvCallback(void*, INIFILE_LINE_DATA* line)
{
    if (line->GetCount() != 2)
        DEBUG_printf("SYS:WARNING: Incorrect format for environmental variable\n");
    else if (ENV_addVar(line->GetString(0), line->GetString(1)) == ENV_OK)
        DEBUG_printf("MAIN_SETTINGS::EnvCallback -> Setting %s = %s\n", line->GetString(0), line->GetString(1));
}

void MAIN_SETTINGS::Load(const char* fileName, const INIFILE_KEYWORD* levelSelect)
{
    const LEVELINI_KEYWORDS MAIN_SETTINGS_SECTIONS[] = {{"options", OPTIONS},   {"registration", REGISTRATION},
                                                        {"env", ENVIRONMENT},   {"levelselect", levelSelect},
                                                        {"pc", PC},             {}};
    LEVELINI::ProcessIni(fileName, MAIN_SETTINGS_SECTIONS, this);
}

void MAIN_SETTINGS::ParseCommandLine(const char* words)
{
    INIFILE_LINE_DATA line;
    line.SetPlace({"Command line"});
    line.Read(words, words + std::strlen(words));
    for (; !line.IsEmpty(); line.Shift(2))
        if (!processWords(this, &line, OPTIONS) && !processWords(this, &line, PC))
            line.Report("no such word, CmdLineOptions.txt lists them");
}

REG_VALUES MAIN_SETTINGS::GetTitle() const
{
    return {.titleName = name,
            .saveName = saveName,
            .territory = territory,
            .country = country,
            .language = language,
            .video = television,
            .detail = 2,
            .difficulty = 1};
}
