/*
 * Checks the names in parsed game texts against tables whose rows say which words of which lines
 * are names, and of what kinds. BUILD_checkReferences takes every section with every row of one
 * table, picks the lines with isKey and hands them to checkLine, which asks BUILD_NAMES about each
 * word. Failures are gathered rather than ending the walk, so one run reports them all.
 */
#include "tools/builder/references.h"

#include "tools/builder/report.h"

namespace {

constexpr size_t REST = 1000;  // of a line

// Word 0 is the key, so 1, 1 means just the word behind it. With an empty key the words are those
// of the section's head instead: the "portal" row checks word 1 of the head.
constexpr BUILD_REFERENCE MAIN[] = {
    {"animate",   "bone",       2, 2,    "furniture"},
    {"files",     "objectives", 1, 1,    "text"},
    {"files",     "speech",     1, 1,    "text"},
    {"files",     "timers",     1, 1,    "text"},
    {"files",     "visible",    1, 1,    "text"},
    {"fog",       "cells",      1, REST, "cell"},
    {"fog",       "screenfog",  1, 1,    "screenfog none"},
    {"furniture", "",           1, 1,    "furniture"},
    {"player",    "model",      1, 1,    "person"},
    {"player",    "weapon_add", 1, 1,    "weapon"},
    {"portal",    "",           1, 1,    "portal"},
    {"projector", "",           1, 1,    "light"},
    {"projector", "sync",       1, 1,    "furniture"},
    {"section",   "cell",       1, 1,    "cell"},
    {"section",   "checkpoint", 1, 1,    "truth_value"},
    {"section",   "load",       1, 1,    "cell"},
    {"section",   "objective",  1, 1,    "objective"},
};
// Rows may share a key whose words differ in kind: behind "cell*" in a "sound", word 1 must be a
// cell and words 2 to 5 portals.
constexpr BUILD_REFERENCE ENTITIES[] = {
    {"furniture",         "cell",         1, 1,    "cell"},
    {"furniture",         "refname",      1, 1,    "model"},
    {"monster_generator", "npc",          1, REST, "npc",       8},
    {"navnode",           "furn_object",  1, 1,    "furniture"},
    {"npc",               "deathanim",    1, 1,    "clip"},
    {"npc",               "item",         1, 1,    "weapon none"},
    {"npc",               "model",        1, 1,    "person"},
    {"npc",               "navnodes",     1, 1,    "set"},
    {"npc",               "speech",       1, 1,    "speech"},
    {"npc",               "weapon",       1, 1,    "weapon_for_people none"},
    {"pickup",            "refname",      1, 1,    "model"},
    {"pickup",            "specname",     1, 1,    "box"},
    {"sound",             "cell*",        1, 1,    "cell"},
    {"sound",             "cell*",        2, 5,    "portal"},
    {"warbubble",         "exclude_furn", 1, REST, "furniture all", 32},
    {"warbubble",         "exclude_npc",  1, REST, "npc all",   32},
    {"warbubble",         "include_cell", 1, REST, "cell",      32},
    {"waypoint",          "anim*",        1, REST, "clip none"},
    {"waypoint",          "npc_group",    1, 1,    "group"},
    {"waypoint",          "triptrigger",  1, REST, "trigger",   8},
    {"waypoint",          "waittrigger",  1, REST, "trigger",   8},
};
/// Each of its sections bears the name of a cell.
constexpr BUILD_REFERENCE VISIBLE[] = {
    {"*", "",                0, 0,    "cell"},
    {"*", "off",             1, REST, "cell"},
    {"*", "on",              1, REST, "cell"},
    {"*", "projectors",      1, REST, "light"},
    {"*", "projectors_off",  1, REST, "light"},
    {"*", "projectors_pc",   1, REST, "light"},
    {"*", "update_cell",     1, REST, "cell"},
    {"*", "update_contents", 1, REST, "cell"},
};
constexpr BUILD_REFERENCE TIMERS[] = {{"*", "entity", 1, 1, "npc"}};
constexpr BUILD_REFERENCE FURNITURE[] = {
    {"*", "explosion",  1, 1, "missile"},
    {"*", "material",   1, 1, "material"},
    {"*", "projectile", 1, 1, "projectile"},
};
constexpr BUILD_REFERENCE ARMOURY[] = {
    {"ammobox", "weapon",         1, 1, "weapon"},
    {"gun",     "projectiletype", 1, 1, "projectile"},
};

// A star at the end accepts every word that begins so, with or without more behind it: "cell*"
// fits "cell" and "cell12". An empty key equals no ordinary word, so its row applies to the head
// alone.
bool isKey(const BUILD_REFERENCE& reference, const std::string& word)
{
    const std::string_view key = reference.key;
    return key.ends_with('*') ? word.starts_with(key.substr(0, key.size() - 1)) : word == key;
}

/// Counts the names on the way.
bool checkLine(const BUILD_TEXT_LINE& line, const BUILD_REFERENCE& reference, const BUILD_NAMES& names, size_t* count)
{
    bool isFine = true;
    for (size_t word = reference.first; word <= reference.last && word < line.words.size(); ++word) {
        isFine &= names.Check(line, reference.kinds, line.words[word]);
        // Equality makes this complaint come once: with a limit of 8 it is printed when the count
        // reaches 9, and not again at 10. The names behind are still checked for spelling.
        if (++*count == reference.most + 1 && reference.most > 0)
            isFine = BUILD_fail("%s: more than %zu names.", line.place.c_str(), reference.most);
    }
    return isFine;
}

}  // namespace

// The header's extern declarations give these constants external linkage; const alone would keep
// them inside this file.
const std::span<const BUILD_REFERENCE> REFERENCES_MAIN = MAIN, REFERENCES_ENTITIES = ENTITIES, REFERENCES_VISIBLE = VISIBLE,
                                       REFERENCES_TIMERS = TIMERS, REFERENCES_FURNITURE = FURNITURE,
                                       REFERENCES_ARMOURY = ARMOURY;

bool BUILD_checkReferences(const std::vector<BUILD_SECTION>& text, std::span<const BUILD_REFERENCE> references,
                           const BUILD_NAMES& names)
{
    bool isFine = true;
    for (const BUILD_SECTION& section : text) {
        for (const BUILD_REFERENCE& reference : references) {
            // One count serves all lines of a row within a section, so two "npc" lines of 5 names
            // each in a "monster_generator" together exceed its 8. The next section starts again
            // from 0.
            size_t count = 0;
            if (std::string_view(reference.section) != "*" && !section.Is(reference.section))
                continue;
            if (!*reference.key)
                isFine &= checkLine(section.head, reference, names, &count);
            for (const BUILD_TEXT_LINE& line : section.lines)
                if (isKey(reference, line.words[0]))
                    isFine &= checkLine(line, reference, names, &count);
        }
    }
    return isFine;
}
