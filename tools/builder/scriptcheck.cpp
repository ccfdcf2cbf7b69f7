#include "tools/builder/scriptcheck.h"

#include <algorithm>

namespace {

/// A command's first word, and what its second one names.
constexpr struct { const char *command, *kinds; } COMMANDS[] = {
    {"animate", "animate"},
    {"car", "furniture"},
    {"cutscene", "cutscene"},
    {"flytarget", "furniture"},
    {"fog", "fog"},
    {"furniture", "furniture weapon"},
    {"monstergen", "monster_generator"},
    {"npc", "npc"},
    {"npcgroup", "group"},
    {"objective", "objective"},
    {"portal", "portal"},
    {"projector", "projector"},
    {"soundentity", "sound"},
    {"timer", "timer"},
    {"trigger", "trigger"},
    {"warbubble", "warbubble"},
};
/// What an objective waits for: words that begin so, and what the next one names.
constexpr struct { std::string_view condition; const char* kinds; } CONDITIONS[] = {
    {"kills", "group monster_generator"},
    {"vehicle_finish", "furniture"},
    {"destroys", "furniture"},
    {"healthbelow_", "npc"},
    {"damaged_", "furniture"},
    {"trigger", "trigger"},
    {"expired", "monster_generator"},
    {"portal_", "portal"},
    {"destroyed_", "cell"},
};

/// The command begins with the given word of its line.
bool checkCommand(const BUILD_TEXT_LINE& line, size_t word, const BUILD_NAMES& names)
{
    const std::string command = line.Get(word), name = line.Get(word + 1);
    const auto* const row = std::ranges::find(COMMANDS, command, [](auto& its) { return its.command; });
    if (row == std::end(COMMANDS) || (command == "npc" && name == "shooting"))
        return true;
    if (command != "timer" || name != "disable")
        return names.Check(line, row->kinds, name);
    bool isFine = true;
    for (size_t i = word + 2; i < line.words.size(); ++i)
        isFine &= names.Check(line, row->kinds, line.words[i]);
    return isFine;
}

bool checkConditions(const BUILD_TEXT_LINE& line, const BUILD_NAMES& names)
{
    bool isFine = true;
    for (size_t i = 1; i + 1 < line.words.size(); i += 2)
        for (const auto& [condition, kinds] : CONDITIONS)
            if (line.words[i].starts_with(condition)) {
                isFine &= names.Check(line, kinds, line.words[i + 1]);
                break;
            }
    return isFine;
}

bool checkText(const LEVEL_TEXTS::TEXT& text, const BUILD_NAMES& names)
{
    bool isFine = true;
    for (const BUILD_SECTION& section : text)
        for (const BUILD_TEXT_LINE& line : section.lines) {
            if (line.words[0].starts_with("outcome"))
                isFine &= checkCommand(line, 1, names);
            if (section.Is("animate") && line.words[0] == "frame")
                isFine &= checkCommand(line, 2, names);
            if (section.Is("objective") && line.words[0] == "type")
                isFine &= checkConditions(line, names);
            if (section.Is("objective") && line.words[0] == "section")
                isFine &= names.Check(line, "section", line.Get(1));
        }
    return isFine;
}

}  // namespace

bool BUILD_checkScripts(const LEVEL_TEXTS& texts, const BUILD_NAMES& names)
{
    bool isFine = true;
    for (const LEVEL_TEXTS::TEXT& main : texts.mains)
        isFine &= checkText(main, names);
    for (const LEVEL_TEXTS::TEXT* text : {&texts.entities, &texts.timers, &texts.objectives})
        isFine &= checkText(*text, names);
    return isFine;
}
