#include "Base/settings.h"

#include <cstddef>
#include <cstring>

#include "base/files/files.h"
#include "base/ini/ini.h"
#include "base/strings/strings.h"

constinit MAIN_SETTINGS g_settings{};

namespace {

constexpr INIFILE_KEYWORD PC_KEYS[] = {
    {"width",    INI_TYPE::Int,  1, offsetof(MAIN_SETTINGS, videoMode.width)},
    {"height",   INI_TYPE::Int,  1, offsetof(MAIN_SETTINGS, videoMode.height)},
    {"depth",    INI_TYPE::Int,  1, offsetof(MAIN_SETTINGS, videoMode.bpp)},
    {"windowed", INI_TYPE::Bool, 1, offsetof(MAIN_SETTINGS, windowed)},
    {},
};

constexpr struct {
    const char* name;
    const INIFILE_KEYWORD* keys;
} SECTIONS[] = {{"pc", PC_KEYS}};

constinit const INIFILE_KEYWORD* s_keys = nullptr;  ///< Of the section that is being read.

void selectSection(INIFILE_LINE_DATA* line)
{
    s_keys = nullptr;
    for (const auto& section : SECTIONS)
        if (STRING_compareNoCase(section.name, line->GetKeyword()) == 0)
            s_keys = section.keys;
}

void readLine(INIFILE_LINE_DATA* line)
{
    if (s_keys)
        line->Process(&g_settings, s_keys);
}

}  // namespace

void MAIN_SETTINGS::Load(const char* fileName)
{
    if (FILE_exists(fileName))
        INIFILE(fileName).Process(selectSection, readLine);
}

void MAIN_SETTINGS::ParseCommandLine(const char* words)
{
    INIFILE_LINE_DATA line;
    line.Read(words, words + std::strlen(words));
    for (; line.GetCount() > 0; line.Shift(2))
        line.Process(this, PC_KEYS);
}
