/*
 * Checks a level's texts against its rooms and the known names. BUILD_checkLevel runs the checks
 * and keeps two kinds of findings apart: faults make its answer false, while advice is told and
 * changes nothing. A fault does not keep the later checks from running. Some of the advice rests
 * on one set of words, gathered from the level's texts, its cut scenes, the AI texts and the
 * screens: a name that is not in it counts as one that nobody speaks of.
 */
#include "tools/builder/levelcheck.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <cstdlib>
#include <map>
#include <set>

#include "tools/builder/references.h"
#include "tools/builder/report.h"
#include "tools/builder/source.h"

namespace fs = std::filesystem;

namespace {

// Hands on the answer of BUILD_fail, so that a check can tell of a fault and set its isFine in one
// statement.
bool say(const BUILD_TEXT_LINE& line, const char* fault)
{
    return BUILD_fail("%s: %s.", line.place.c_str(), fault);
}

// ---- Limits ---------------------------------------------------------------------------------------------------------

/// The program leaves out what comes later.
bool checkCount(const LEVEL_TEXTS::TEXT& text, const char* kind, size_t most)
{
    size_t count = 0;
    for (const BUILD_SECTION& section : text) {
        const std::string platform = section.Get("platform");  // people of other machines are left out
        // ++count stands behind the other conditions, so sections of other platforms do not raise
        // it. With a limit of 10, the eleventh is reported at its own place, and counting ends
        // there.
        if (section.Is(kind) && (platform.empty() || platform == "all" || platform == "pc") && ++count > most)
            return BUILD_fail("%s: a level has at most %zu of [%s].", section.head.place.c_str(), most, kind);
    }
    return true;
}

// ---- The player -----------------------------------------------------------------------------------------------------

/// The weapons that he has got up to a line. Guns and blades take the first free slot, what is thrown has its own.
class SLOTS
{
public:
    void Add(const std::string& weapon, bool isThrown)
    {
        // When no slot is empty, the search ends at 5, and the comparison with the size drops the
        // weapon. One that he already has changes nothing. What is thrown goes to slot 3 even if
        // that is taken, and replaces what was there.
        const size_t free = isThrown ? THROWN : std::ranges::find(m_weapons, "") - m_weapons.begin();
        if (!std::ranges::count(m_weapons, weapon) && free < m_weapons.size())
            m_weapons[free] = weapon;
    }
    // The sign is tested before the cast, which would turn -1 into a huge number. A slot beyond
    // the last counts as empty.
    bool Has(int slot) const { return slot >= 0 && size_t(slot) < m_weapons.size() && !m_weapons[slot].empty(); }

private:
    static constexpr size_t THROWN = 3;
    std::array<std::string, 5> m_weapons;
};

bool checkPlayer(const LEVEL_LINES& rooms, const LEVEL_TEXTS::TEXT& main, const BUILD_NAMES& names)
{
    // Where the main text has a [section], the player's position is not compared with the rooms.
    const bool hasSections = std::ranges::any_of(main, [](const BUILD_SECTION& its) { return its.Is("section"); });
    bool isFine = true;
    // Filled while the lines are read, so a weapon_start is judged by what stands above it: after
    // two guns the slots 0 and 1 are taken, and a start with 2 is a fault.
    SLOTS slots;
    for (const BUILD_SECTION& section : main) {
        for (const BUILD_TEXT_LINE& line : section.lines) {
            const VEC3 place = {line.GetNumber(1), line.GetNumber(2), line.GetNumber(3)};
            if (!section.Is("player"))
                continue;
            if (line.words[0] == "weapon_add" && names.Has("weapon", line.Get(1)))
                slots.Add(line.Get(1), names.Has("missile", line.Get(1)));
            // A start of -1 passes without any weapon.
            if (line.words[0] == "weapon_start" && line.Get(1) != "-1" && !slots.Has(std::atoi(line.Get(1).c_str())))
                isFine = say(line, "the lines above put no weapon into this slot");
            // The square of the distance from the origin lets 0 0 0 pass, even when no room is
            // there.
            if (line.words[0] == "position" && !hasSections && !rooms.IsInside(place) && dot(place, place) > 0)
                isFine = say(line, "the player begins outside all rooms");
        }
    }
    return isFine;
}

/// Their limit is in degrees or, if they slide, in metres.
void adviseOnDoors(const LEVEL_TEXTS::TEXT& main)
{
    constexpr float USUAL = 90, LEAST_DEGREES = 5, MOST_METRES = 30;
    for (const BUILD_SECTION& section : main) {
        const bool slides = section.Get("hinge").starts_with("slide");
        const BUILD_TEXT_LINE* const limit = section.Find("limit");
        // The sign is dropped, so -90 counts as 90. A door without a limit also counts as 90: that
        // is usual for a hinge, but a sliding door is then told of, since 90 is more than 30
        // metres.
        const float way = limit ? std::abs(limit->GetNumber(1)) : USUAL;
        if (section.Is("portal") && (way == 0 || (slides ? way > MOST_METRES : way < LEAST_DEGREES)))
            BUILD_advise("%s: this door opens by %g %s.", (limit ? *limit : section.head).place.c_str(), way,
                         slides ? "metres" : "degrees");
    }
}

bool checkMain(const LEVEL_LINES& rooms, const LEVEL_TEXTS::TEXT& main, const BUILD_NAMES& names)
{
    bool isFine = BUILD_checkReferences(main, REFERENCES_MAIN, names);
    isFine &= checkCount(main, "projector", 10);
    isFine &= checkCount(main, "animate", 12);
    adviseOnDoors(main);
    // checkPlayer stands left of && so that its faults are told even after others.
    return checkPlayer(rooms, main, names) && isFine;
}

// ---- Things ---------------------------------------------------------------------------------------------------------

/// Vehicles that are always on may come from outside, and animations bring what they carry.
bool mayBeOutside(const BUILD_SECTION& thing, const LEVEL_TEXTS& texts)
{
    // In a line that begins with "bone", the third word names what is carried. All main texts are
    // searched, since any of them may hold the animation.
    const auto carries = [&](const BUILD_SECTION& section) {
        return section.Is("animate") && std::ranges::any_of(section.lines, [&](const BUILD_TEXT_LINE& line) {
                   return line.words[0] == "bone" && line.Get(2) == thing.GetName();
               });
    };
    return thing.IsOn("always_on") || thing.Find("cell") ||
           std::ranges::any_of(texts.mains, [&](const auto& main) { return std::ranges::any_of(main, carries); });
}

bool checkModels(const LEVEL_LINES& rooms, const BUILD_NAMES& names)
{
    bool isFine = true;
    // The name is looked up in lower case but reported as it was written. A missing model only
    // clears isFine, so the rest are still looked up.
    const auto check = [&](const std::string& place, const std::string& model) {
        if (!names.Has("model", BUILD_lower(model)))
            isFine = BUILD_fail("%sthere is no model '%s'.", place.c_str(), model.c_str());
    };
    for (const LEVEL_CELL& cell : rooms.cells)
        for (const LEVEL_PIECE& piece : cell.pieces)
            check(piece.place, piece.model);
    for (const LEVEL_DOOR& door : rooms.doors)
        for (const std::string& leaf : door.leaves)
            check(door.place, leaf);
    return isFine;
}

bool checkThings(const LEVEL_LINES& rooms, const LEVEL_TEXTS& texts)
{
    bool isFine = true;
    for (const BUILD_SECTION& section : texts.entities) {
        if ((!section.Is("furniture") && !section.Is("pickup")) || mayBeOutside(section, texts))
            continue;
        // Without "pos" the thing counts as lying at 0 0 0. If that is outside the rooms, it is a
        // fault as for other things; if it is inside, there is only advice.
        if (!rooms.IsInside(section.GetPoint("pos")))
            isFine = say(section.head, "it lies outside all rooms, where nobody sees it");
        else if (!section.Find("pos"))
            BUILD_advise("%s: without 'pos' it lies at 0 0 0.", section.head.place.c_str());
    }
    return isFine;
}

// ---- Names that nobody speaks of ------------------------------------------------------------------------------------

void addWords(const LEVEL_TEXTS::TEXT& text, std::set<std::string>& words)
{
    // The first word of a line is its key and names nothing. Lines with "group" or "set" are left
    // out, or a point would name its own group and no misspelling could be noticed. Heads are left
    // out too, so a section does not name itself.
    for (const BUILD_SECTION& section : text)
        for (const BUILD_TEXT_LINE& line : section.lines)
            if (line.words[0] != "group" && line.words[0] != "set")
                words.insert(line.words.begin() + 1, line.words.end());
}

std::set<std::string> findWords(const LEVEL_TEXTS& texts)
{
    std::set<std::string> words;
    for (const auto& [name, text] : texts.files)
        addWords(text, words);
    std::vector<fs::path> folders = texts.cutSceneFolders;
    const fs::path minds = BUILD_findInGame(texts.rooms, "ai");
    for (const char* folder : {"common", "default", "custom"})
        folders.push_back(minds / folder);
    for (const fs::path& folder : folders)
        for (const fs::path& file : BUILD_findTexts(folder))
            addWords(BUILD_readSections(file), words);
    // With an error code, a folder that cannot be opened gives an empty walk instead of an
    // exception.
    std::error_code missing;
    for (const fs::directory_entry& file : fs::recursive_directory_iterator(texts.folder, missing))
        if (file.path().extension() == ".screen")  // whose keys run outcomes
            addWords(BUILD_readSections(file), words);
    return words;
}

/// A misspelt name makes a route or a set of its own, with a single point.
void adviseOnGroups(const LEVEL_TEXTS& texts, const std::set<std::string>& words)
{
    // The key is the name alone, whatever kind of section uses it, so a waypoint and an npc of the
    // same group count as two. The pointers lead into texts.entities, which must not change while
    // the map is in use.
    std::map<std::string, std::vector<const BUILD_TEXT_LINE*>> points;
    for (const BUILD_SECTION& section : texts.entities)
        for (const auto& [kind, key] : {std::pair{"waypoint", "group"}, {"navnode", "set"}, {"npc", "group"}})
            if (const BUILD_TEXT_LINE* line = section.Find(key); section.Is(kind) && line)
                points[line->Get(1)].push_back(line);
    for (const BUILD_SECTION& section : texts.entities)
        if (section.Is("waypoint") && !section.Find("group") && !words.contains(section.GetName()))
            BUILD_advise("%s: it belongs to no group, and nothing names it.", section.head.place.c_str());
    // With three points in "patrol" and one in "partol", the second has a single line and is told
    // of, unless a word elsewhere names it.
    for (const auto& [name, lines] : points)
        if (lines.size() == 1 && !words.contains(name))
            BUILD_advise("%s: nothing else names '%s'.", lines[0]->place.c_str(), name.c_str());
}

/// Also in the routes of cameras and vehicles.
void adviseOnOrder(const LEVEL_TEXTS::TEXT& entities)
{
    // Group and order form the key together, so two groups may use the same order. The first stop
    // stays in the map, and later ones are reported with its name.
    std::map<std::pair<std::string, float>, std::string> stops;
    for (const BUILD_SECTION& section : entities) {
        if (!section.Is("waypoint") || !section.Find("group"))
            continue;
        const auto [twin, isNew] =
            stops.try_emplace({section.Get("group"), section.GetNumber("order")}, section.GetName());
        if (!isNew)
            BUILD_advise("%s: its order is that of '%s'.", section.head.place.c_str(), twin->second.c_str());
    }
}

/// The program finds only one of them.
void adviseOnTwins(const LEVEL_TEXTS::TEXT& text)
{
    // Whole heads are compared, so [sound gate] and [timer gate] are no twins. The set is made
    // anew for each text, so the same head in two texts is not noticed.
    std::set<std::vector<std::string>> heads;
    for (const BUILD_SECTION& section : text)
        if (!heads.insert(section.head.words).second)
            BUILD_advise("%s: another [%s %s] stands above.", section.head.place.c_str(), section.head.words[0].c_str(),
                         section.GetName().c_str());
}

/// They wait for a script that wakes them.
void adviseOnSleepers(const LEVEL_TEXTS& texts, const std::set<std::string>& words)
{
    // Kinds of sections, with the key that has them awake from the start.
    constexpr std::pair<const char*, const char*> SWITCHES[] = {
        {"monster_generator", "active"}, {"npc", "visible"},     {"objective", "active"}, {"sound", "active"},
        {"timer", "active"},             {"trigger", "enabled"}, {"warbubble", "active"}};
    // A section is told of only if its key is not on, it has no "activate", and neither its name
    // nor its group is among the words. These leave out "group" lines, so membership alone does
    // not count as being named.
    for (const auto& [file, text] : texts.files)
        for (const BUILD_SECTION& section : text)
            for (const auto& [kind, key] : SWITCHES)
                if (section.Is(kind) && !section.IsOn(key) && !section.Find("activate") &&
                    !words.contains(section.GetName()) && !words.contains(section.Get("group")))
                    BUILD_advise("%s: without \"%s = on\" it sleeps, and nothing names it.", section.head.place.c_str(), key);
}

/// The program updates so many of them wherever the player is, and him.
void adviseOnAwake(const LEVEL_TEXTS::TEXT& entities)
{
    // left-- stands last in the condition, so it counts only people who meet the other three. It
    // is 0 at the thirtieth, and the return then keeps the advice to one line and the number from
    // wrapping round.
    size_t left = 29;
    for (const BUILD_SECTION& section : entities)
        if (section.Is("npc") && section.IsOn("visible") && section.IsOn("always_on") && left-- == 0)
            return BUILD_advise("%s: only 29 people can be always on.", section.head.place.c_str());
}

void adviseOnHeads(const LEVEL_TEXTS& texts, const BUILD_NAMES& names)
{
    std::set<std::string> speakers;
    for (const BUILD_SECTION& section : texts.entities)
        speakers.insert(section.Get("speech"));
    // A missing speaker goes into the set as soon as he is told of, so his further lines are
    // passed over.
    for (const BUILD_SECTION& section : texts.speech)
        for (const BUILD_TEXT_LINE& line : section.lines)
            if (speakers.insert(line.words[0]).second)  // once
                BUILD_advise("%s: nobody's speech is '%s'.", line.place.c_str(), line.words[0].c_str());
    for (const BUILD_SECTION& section : texts.objectives)
        if (!section.Is("objective"))
            BUILD_advise("%s: nobody reads [%s].", section.head.place.c_str(), section.head.words[0].c_str());
    // One head may name several cells, as in [cell yard hall], so the words after the first are
    // looked up one by one. A level without audio.ini is passed over.
    if (const auto audio = texts.files.find("audio.ini"); audio != texts.files.end())
        for (const BUILD_SECTION& section : audio->second)
            for (size_t word = 1; section.Is("cell") && word < section.head.words.size(); ++word)
                if (const std::string& cell = section.head.words[word]; !names.Has("cell", cell))
                    BUILD_advise("%s: there is no cell '%s'.", section.head.place.c_str(), cell.c_str());
}

}  // namespace

// Checks are joined with &=, which evaluates its right side in any case, so one run reports the
// faults of all of them.
bool BUILD_checkLevel(const LEVEL_LINES& rooms, const LEVEL_TEXTS& texts, const BUILD_NAMES& names)
{
    bool isFine = BUILD_checkReferences(texts.entities, REFERENCES_ENTITIES, names);
    isFine &= BUILD_checkReferences(texts.visible, REFERENCES_VISIBLE, names);
    isFine &= BUILD_checkReferences(texts.timers, REFERENCES_TIMERS, names);
    isFine &= checkCount(texts.entities, "npc", 175);
    for (const LEVEL_TEXTS::TEXT& main : texts.mains)
        isFine &= checkMain(rooms, main, names);
    // Gathering the words reads many files, so it is done once, and both checks that ask for them
    // share the set.
    const std::set<std::string> words = findWords(texts);
    adviseOnGroups(texts, words);
    adviseOnSleepers(texts, words);
    adviseOnHeads(texts, names);
    for (const LEVEL_TEXTS::TEXT* text : {&texts.entities, &texts.timers, &texts.objectives})
        adviseOnTwins(*text);
    adviseOnAwake(texts.entities);
    adviseOnOrder(texts.entities);
    isFine &= checkModels(rooms, names);
    // Stands left of && for the same reason: it runs whatever the answer is so far.
    return checkThings(rooms, texts) && isFine;
}
