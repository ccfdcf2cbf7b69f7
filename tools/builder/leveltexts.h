/// The texts that lie beside the rooms of a level.
#pragma once
#include <filesystem>
#include <map>
#include <set>
#include <string>
#include <vector>

#include "tools/builder/levellines.h"
#include "tools/builder/sections.h"

struct LEVEL_TEXTS {
    using TEXT = std::vector<BUILD_SECTION>;

    explicit LEVEL_TEXTS(const std::filesystem::path& rooms);

    const std::filesystem::path rooms, folder;
    std::vector<TEXT> mains;  ///< Each can be played: "level places/test/range" reads range.ini.
    TEXT entities, people;
    TEXT visible, timers, objectives, speech;  ///< As the mains' [FILES] name them.
    std::vector<std::filesystem::path> cutSceneFolders;
    std::map<std::string, TEXT> files;  ///< All, by their names.

private:
    void ReadLists(const TEXT& main, std::set<std::string>& others);
};

/// The texts that lie in a folder; none if it is missing.
std::vector<std::filesystem::path> BUILD_findTexts(const std::filesystem::path& folder);
