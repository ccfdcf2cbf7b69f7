#include "tools/builder/scriptcheck.h"

#include <map>
#include <set>

#include "tools/builder/report.h"
#include "tools/builder/sections.h"

namespace fs = std::filesystem;

namespace {

/// A command's first word, and the sections that its second word names.
constexpr struct { const char *command, *kind; } COMMANDS[] = {
    {"npc", "npc"},           {"objective", "objective"}, {"portal", "portal"}, {"projector", "projector"},
    {"soundentity", "sound"}, {"timer", "timer"},         {"trigger", "trigger"},
};
/// These stand in a name's place.
const std::set<std::string> VERBS = {"disable", "shooting"};

bool checkLine(const BUILD_TEXT_LINE& line, std::map<std::string, std::set<std::string>>& names)
{
    const std::string name = line.Get(2);
    for (const auto& [command, kind] : COMMANDS)
        if (line.Get(1) == command && !VERBS.contains(name) && !names[kind].contains(name))
            return BUILD_fail("%s: there is no %s '%s'.", line.place.c_str(), kind, name.c_str());
    return true;
}

}  // namespace

bool BUILD_checkScripts(const fs::path& level, const std::vector<LEVEL_DOOR>& doors)
{
    std::vector<BUILD_SECTION> sections;
    for (const fs::directory_entry& file : fs::directory_iterator(level.parent_path()))
        if (file.path().extension() == ".ini")
            for (const BUILD_SECTION& section : BUILD_readSections(file))
                sections.push_back(section);
    std::map<std::string, std::set<std::string>> names;
    for (const LEVEL_DOOR& door : doors)
        names["portal"].insert(door.name);
    for (const BUILD_SECTION& section : sections)
        names[section.head.words[0]].insert(section.GetName());
    bool isFine = true;
    for (const BUILD_SECTION& section : sections)
        for (const BUILD_TEXT_LINE& line : section.lines)
            if (line.words[0].starts_with("outcome"))
                isFine = checkLine(line, names) && isFine;
    return isFine;
}
