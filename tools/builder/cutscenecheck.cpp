#include "tools/builder/cutscenecheck.h"

#include <algorithm>

#include "base/strings/strings.h"
#include "cutscenes/eventnames.h"
#include "tools/builder/report.h"
#include "tools/builder/sections.h"

namespace fs = std::filesystem;

namespace {

bool isEvent(const std::string& word)
{
    return std::ranges::any_of(CUT_SCENE_EVENT_NAMES, [&](const char* name) { return STRING_isSame(name, word.c_str()); });
}

bool checkScene(const fs::path& file)
{
    bool isFine = true;
    for (const BUILD_SECTION& moment : BUILD_readSections(file))
        for (const BUILD_TEXT_LINE& line : moment.lines)
            if (!isEvent(line.words[0]))
                isFine = BUILD_fail("%s: cut scenes have no event '%s'.", line.place.c_str(), line.words[0].c_str());
    return isFine;
}

bool checkFolder(const fs::path& folder)
{
    bool isFine = true;
    std::error_code none;
    for (const fs::directory_entry& file : fs::directory_iterator(folder, none))
        if (file.path().extension() == ".ini")
            isFine = checkScene(file) && isFine;
    return isFine;
}

}  // namespace

bool BUILD_checkCutScenes(const fs::path& level)
{
    const fs::path setup = level.parent_path() / "setup.ini";
    if (!fs::exists(setup))
        return true;
    bool isFine = true;
    for (const BUILD_SECTION& section : BUILD_readSections(setup))
        for (const BUILD_TEXT_LINE& line : section.lines)
            if (section.Is("folders") && line.words[0] == "cutscene")
                isFine = checkFolder(level.parent_path() / line.Get(1)) && isFine;
    return isFine;
}
