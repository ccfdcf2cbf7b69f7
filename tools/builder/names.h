/// What the texts of the game and of a level call things, so that the checks find the names that are misspelt.
#pragma once
#include <filesystem>
#include <map>
#include <set>
#include <string>
#include <string_view>

#include "tools/builder/leveltexts.h"

class BUILD_NAMES
{
public:
    /// Weapons, boxes, cameras, materials, people, furniture and clips of the game that the source belongs to.
    explicit BUILD_NAMES(const std::filesystem::path& source);
    void AddLevel(const LEVEL_LINES& rooms, const LEVEL_TEXTS& texts);

    /// Whether one of the kinds, such as "npc all", has the name. "all" stands for that very word, and kinds whose texts
    /// the game lacks have every name.
    bool Has(std::string_view kinds, const std::string& name) const;
    /// Has it, or says that there is no such thing.
    bool Check(const BUILD_TEXT_LINE& line, std::string_view kinds, const std::string& name) const;

private:
    void Add(const std::string& kind, const std::string& name) { m_names[kind].insert(name); }
    void AddPeople(const std::vector<BUILD_SECTION>& people);
    void AddModelsElsewhere(const std::vector<BUILD_SECTION>& furniture);
    void AddWeapon(const BUILD_SECTION& section);
    void AddEntity(const BUILD_SECTION& section);

    std::map<std::string, std::set<std::string>, std::less<>> m_names;
};
