/*
 * Gathers the texts beside a level's rooms and sorts them into those that can be played and those
 * that only serve them. The constructor reads the whole folder, then follows the lists in the
 * shared text and in the others; whatever a list names is no main text. ReadLists joins the listed
 * texts by kind, and the set of names handed through all calls keeps each from being added twice.
 */
#include "tools/builder/leveltexts.h"

#include <algorithm>
#include <map>
#include <set>

#include "tools/builder/source.h"

namespace fs = std::filesystem;

LEVEL_TEXTS::LEVEL_TEXTS(const fs::path& rooms) : rooms(rooms), folder(rooms.parent_path())
{
    for (const fs::path& file : BUILD_findTexts(folder))
        files[BUILD_lower(file.filename())] = BUILD_readSections(file);
    std::set<std::string> others = {"entities.ini", "chars.ini", "furniture.ini", "audio.ini"};
    entities = files["entities.ini"];
    people = files["chars.ini"];
    if (const fs::path common = BUILD_findInGame(rooms, "places/global/setup.ini"); !common.empty())
        ReadLists(BUILD_readSections(common), others);
    // Walking through the map itself would also reach the texts that ReadLists adds, and take them
    // for main ones.
    const std::map<std::string, TEXT> all = files;  // reading the lists finds more, in folders below
    for (const auto& [name, text] : all)
        if (!others.contains(name))
            ReadLists(text, others);
    // Needs a second pass: a text may come before the one that lists it, so the set is complete
    // only now.
    for (const auto& [name, text] : all)
        if (!others.contains(name))
            mains.push_back(text);
}

/// [FILES] and [FOLDERS] of a main text, or of the one that all levels share.
void LEVEL_TEXTS::ReadLists(const TEXT& main, std::set<std::string>& others)
{
    const struct { const char* key; TEXT& text; } LISTED[] = {
        {"visible", visible}, {"timers", timers}, {"objectives", objectives}, {"speech", speech}};
    for (const BUILD_SECTION& section : main) {
        for (const BUILD_TEXT_LINE& line : section.lines) {
            const std::string name = line.Get(1);
            if (section.Is("folders") && line.words[0] == "cutscene")
                cutSceneFolders.push_back(BUILD_find(folder, name));
            const auto* const listed = std::ranges::find(LISTED, line.words[0], [](auto& its) { return its.key; });
            // The order of these tests matters: a name enters the set only from a line that really
            // lists a text, or a main text could be lost.
            if (!section.Is("files") || listed == std::end(LISTED) || !others.insert(name).second)
                continue;
            if (const fs::path file = BUILD_find(folder, name); !files.contains(name) && fs::is_regular_file(file))
                files[name] = BUILD_readSections(file);
            if (const auto file = files.find(name); file != files.end())
                listed->text.insert(listed->text.end(), file->second.begin(), file->second.end());
        }
    }
}

std::vector<fs::path> BUILD_findTexts(const fs::path& folder)
{
    std::vector<fs::path> texts;
    // With an error code, a missing folder gives an empty walk instead of an exception.
    std::error_code missing;
    for (const fs::directory_entry& file : fs::directory_iterator(folder, missing))
        if (file.path().extension() == ".ini")
            texts.push_back(file);
    return texts;
}
