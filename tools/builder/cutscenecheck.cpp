#include "tools/builder/cutscenecheck.h"

#include <algorithm>
#include <cctype>
#include <set>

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

/// "[12.5]", "[frame 30]" or "[non_interruptable]".
bool isMoment(const std::string& word)
{
    return std::isdigit(static_cast<unsigned char>(word[0])) || word[0] == '.' || word == "frame" || word.starts_with("non");
}

bool checkScene(const fs::path& file, const std::set<std::string>& cameras)
{
    bool isFine = true;
    for (const BUILD_SECTION& moment : BUILD_readSections(file)) {
        if (!isMoment(moment.head.words[0]))
            isFine = BUILD_fail("%s: '%s' is no moment.", moment.head.place.c_str(), moment.head.words[0].c_str());
        for (const BUILD_TEXT_LINE& line : moment.lines) {
            if (!isEvent(line.words[0]))
                isFine = BUILD_fail("%s: cut scenes have no event '%s'.", line.place.c_str(), line.words[0].c_str());
            else if (line.words[0] == "cameracutto" && !cameras.contains(line.Get(2)))
                isFine = BUILD_fail("%s: entities.ini has no camera '%s'.", line.place.c_str(), line.Get(2).c_str());
        }
    }
    return isFine;
}

std::set<std::string> findCameras(const fs::path& entities)
{
    std::set<std::string> cameras;
    if (fs::exists(entities))
        for (const BUILD_SECTION& section : BUILD_readSections(entities))
            if (section.Is("camera"))
                cameras.insert(section.GetName());
    return cameras;
}

bool checkFolder(const fs::path& folder, const std::set<std::string>& cameras)
{
    bool isFine = true;
    std::error_code none;
    for (const fs::directory_entry& file : fs::directory_iterator(folder, none))
        if (file.path().extension() == ".ini")
            isFine = checkScene(file, cameras) && isFine;
    return isFine;
}

}  // namespace

bool BUILD_checkCutScenes(const fs::path& level)
{
    const fs::path setup = level.parent_path() / "setup.ini";
    if (!fs::exists(setup))
        return true;
    const std::set<std::string> cameras = findCameras(level.parent_path() / "entities.ini");
    bool isFine = true;
    for (const BUILD_SECTION& section : BUILD_readSections(setup))
        for (const BUILD_TEXT_LINE& line : section.lines)
            if (section.Is("folders") && line.words[0] == "cutscene")
                isFine = checkFolder(level.parent_path() / line.Get(1), cameras) && isFine;
    return isFine;
}
