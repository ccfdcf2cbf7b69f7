#include "tools/builder/names.h"

#include <algorithm>
#include <sstream>

#include "base/ini/ini.h"
#include "tools/builder/animationlist.h"
#include "tools/builder/report.h"
#include "tools/builder/source.h"

namespace fs = std::filesystem;

namespace {

/// The program keeps so much of a name.
std::string cut(const std::string& name, const std::string& place)
{
    constexpr size_t LONGEST = 23;
    const std::string kept = name.substr(0, LONGEST);
    if (kept != name)
        BUILD_advise("%sa name has at most 23 characters: this one is '%s'.", place.c_str(), kept.c_str());
    return kept;
}

}  // namespace

BUILD_NAMES::BUILD_NAMES(const fs::path& source)
{
    for (const INIFILE_ENUM* word = INIFILE_BOOL_WORDS; word->name; ++word)
        Add("truth_value", word->name);
    if (const fs::path armoury = BUILD_findInGame(source, "global/inis/armoury.ini"); !armoury.empty()) {
        for (const char* kind : {"box", "missile", "projectile", "weapon", "weapon_for_people"})
            m_names[kind];  // there may be none
        for (const BUILD_SECTION& section : BUILD_readSections(armoury))
            AddWeapon(section);
    }
    if (const fs::path cameras = BUILD_findInGame(source, "global/inis/cameras.ini"); !cameras.empty())
        for (const BUILD_SECTION& section : BUILD_readSections(cameras))
            Add(section.head.words[0], section.GetName());
    if (const fs::path materials = BUILD_findInGame(source, "global/inis/collis.ini"); !materials.empty())
        for (const BUILD_SECTION& section : BUILD_readSections(materials))
            Add("material", section.head.words[0]);
    if (m_names.contains("material"))
        Add("material", "default");
    if (const fs::path people = BUILD_findInGame(source, "places/global/chars.ini"); !people.empty())
        AddPeople(BUILD_readSections(people));
    if (const fs::path places = BUILD_findInGame(source, "places"); !places.empty())
        for (const fs::directory_entry& file : fs::recursive_directory_iterator(places.parent_path()))
            if (file.path().extension() == ".model" || file.path().extension() == ".scene")
                Add("model", BUILD_lower(file.path().stem()));
    m_names["path"];
    for (const fs::path& file :
         {BUILD_findInGame(source, "places/global/furniture.ini"), source.parent_path() / "furniture.ini"})
        if (fs::exists(file) && m_names.contains("model"))  // else nobody knows them all
            AddModelsElsewhere(BUILD_readSections(file));
    if (const fs::path clips = BUILD_findInGame(source, "chars/anim_db.animations"); !clips.empty()) {
        m_names["animal_clip"];  // there may be none
        for (const auto& [label, isAnimal] : BUILD_readLabels(clips)) {
            Add("clip", label);
            if (isAnimal)
                Add("animal_clip", label);
        }
    }
}

void BUILD_NAMES::AddPeople(const std::vector<BUILD_SECTION>& people)
{
    for (const BUILD_SECTION& section : people)
        Add("person", section.head.words[0]);
}

/// A section with a path finds its model there, and so do those that begin as it: "[taxi van]" is drawn as a van.
void BUILD_NAMES::AddModelsElsewhere(const std::vector<BUILD_SECTION>& furniture)
{
    for (const BUILD_SECTION& section : furniture)
        if (section.Find("path") || Has("path", section.head.Get(1)))
            for (const char* kind : {"path", "model"})
                Add(kind, section.head.words[0]);
}

void BUILD_NAMES::AddWeapon(const BUILD_SECTION& section)
{
    /// A person has no clips for other guns, and only throws what "grenades" gives him.
    const std::set<std::string> HELD = {"", "pistol", "duelpistols", "machinegun", "duelmachinegun", "shotgun",
                                        "machinegunandgrenadelauncher", "rifle"};
    const bool isWeapon = section.Is("gun") || section.Is("melee") || section.Is("missile");
    if (section.head.words[0].ends_with("box"))
        Add("box", section.GetName());
    Add(isWeapon ? "weapon" : "", section.GetName());
    Add(section.head.words[0], section.GetName());
    if (section.Is("melee") || (section.Is("gun") && HELD.contains(section.Get("type"))))
        Add("weapon_for_people", section.GetName());
}

void BUILD_NAMES::AddEntity(const BUILD_SECTION& section)
{
    const bool isThing = section.Is("furniture") || section.Is("pickup");
    const std::string given = section.Get(section.Is("warbubble") ? "id_tag" : isThing ? "name" : "");
    const std::string whole = given.empty() ? section.GetName() : given;
    const std::string name = isThing || section.Is("npc") ? cut(whole, section.head.place + ": ") : whole;
    Add(isThing ? "furniture" : section.head.words[0], name);
    for (const auto& [kind, key, group] :
         {std::tuple{"npc", "group", "group"}, {"waypoint", "group", "route"}, {"navnode", "set", "set"}})
        if (section.Is(kind))
            Add(group, section.Get(key));
}

void BUILD_NAMES::AddLevel(const LEVEL_LINES& rooms, const LEVEL_TEXTS& texts)
{
    // A level without such things has none of these names, whereas a game without an armoury has no say.
    for (const char* kind : {"animate", "camera", "cell", "cutscene", "fog", "furniture", "group", "light",
                             "monster_generator", "navnode", "npc", "objective", "portal", "projector", "route",
                             "screenfog", "section", "set", "sound", "speech", "timer", "trigger", "warbubble", "waypoint"})
        m_names[kind];
    Add("npc", "player");  // his double, in films
    Add("section", "0");   // objectives: any
    for (const LEVEL_CELL& cell : rooms.cells) {
        Add("cell", cell.name);
        for (const LEVEL_PIECE& piece : cell.pieces)
            Add("furniture", cut(BUILD_lower(piece.name.substr(0, piece.name.find(':'))), piece.place));
    }
    for (const LEVEL_DOOR& door : rooms.doors) {
        Add("portal", door.name);
        for (size_t i = 1; i <= door.leaves.size(); ++i)
            Add("furniture", cut(door.name + "_" + std::to_string(i), door.place));
    }
    for (const std::string& light : rooms.scene.GetProjectorNames())
        Add("light", BUILD_lower(light));
    for (const auto& [file, text] : texts.files)
        Add("text", file);
    AddPeople(texts.people);
    for (const LEVEL_TEXTS::TEXT& main : texts.mains)
        for (const BUILD_SECTION& section : main)
            if (!section.Is("portal") && !section.Is("furniture"))  // these name things that are there
                Add(section.head.words[0], section.GetName());
    for (const BUILD_SECTION& section : texts.entities)
        AddEntity(section);
    for (const BUILD_SECTION& section : texts.objectives)
        Add(section.head.words[0], section.GetName());
    for (const BUILD_SECTION& section : texts.timers)
        Add("timer", section.GetName());
    for (const fs::path& folder : texts.cutSceneFolders)
        for (const fs::path& scene : BUILD_findTexts(folder))
            Add("cutscene", BUILD_lower(scene.stem()));
    for (const BUILD_SECTION& section : texts.speech)
        for (const BUILD_TEXT_LINE& line : section.lines)
            Add("speech", line.words[0]);
}

bool BUILD_NAMES::Has(std::string_view kinds, const std::string& name) const
{
    std::istringstream list{std::string(kinds)};
    for (std::string kind; list >> kind;) {
        const auto names = m_names.find(kind);
        if ((kind == "all" || kind == "none") ? name == kind : names == m_names.end() || names->second.contains(name))
            return true;
    }
    return false;
}

bool BUILD_NAMES::Check(const BUILD_TEXT_LINE& line, std::string_view kinds, const std::string& name) const
{
    if (Has(kinds, name))
        return true;
    std::string kind(kinds.substr(0, kinds.find(' ')));
    std::ranges::replace(kind, '_', ' ');
    return BUILD_fail("%s: there is no %s '%s'.", line.place.c_str(), kind.c_str(), name.c_str());
}
