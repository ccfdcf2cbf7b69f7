#include "tools/builder/views.h"

#include <algorithm>
#include <set>

#include "base/strings/strings.h"
#include "tools/builder/report.h"

namespace {

using CHAIN = std::vector<const LEVEL_DOOR*>;

/// Places all over a door's opening, half way through the wall.
std::vector<VEC3> getPlaces(const LEVEL_DOOR& door)
{
    constexpr int STEPS = 8;
    const VEC3 size = door.opening.maximum - door.opening.minimum, centre = door.opening.GetCentre();
    const VEC3 along = {size.x * door.direction.y, size.y * door.direction.x, 0};
    std::vector<VEC3> places;
    for (int column = 0; column <= STEPS; ++column)
        for (int row = 0; row <= STEPS; ++row)
            places.push_back(centre + along * (float(column) / STEPS - 0.5f) +
                             VEC3{0, 0, size.z * (float(row) / STEPS - 0.5f)});
    return places;
}

/// Whether the line through both points passes the door, the points being on both sides of it.
bool passes(const VEC3& from, const VEC3& to, const LEVEL_DOOR& door)
{
    const VEC3 centre = door.opening.GetCentre();
    const float start = dot(centre - from, door.direction), way = dot(to - from, door.direction);
    if (way == 0 || start / way < 0 || start / way > 1)
        return false;
    const VEC3 point = from + (to - from) * (start / way);
    return door.opening.Contains(point);
}

/// Whether any line passes all the doors of a way.
bool isOpen(const CHAIN& chain)
{
    if (chain.size() < 2)
        return true;
    const std::vector<VEC3> ends = getPlaces(*chain.back());
    for (const VEC3& from : getPlaces(*chain.front()))
        for (const VEC3& to : ends)
            if (dot(to - from, chain.front()->direction) != 0 && dot(to - from, chain.back()->direction) != 0 &&
                std::all_of(chain.begin() + 1, chain.end() - 1,
                            [&](const LEVEL_DOOR* door) { return passes(from, to, *door); }))
                return true;
    return false;
}

void addSeen(const LEVEL_LINES& level, size_t cell, CHAIN& chain, std::set<size_t>& seen)
{
    seen.insert(cell);
    for (const LEVEL_DOOR& door : level.doors) {
        const bool leadsOn = std::ranges::count(door.cells, cell) && !std::ranges::count(chain, &door);
        if (!leadsOn)
            continue;
        chain.push_back(&door);
        if (isOpen(chain))
            addSeen(level, door.cells[door.cells[0] == cell], chain, seen);
        chain.pop_back();
    }
}

struct SECTION {
    std::string number, mainCell;
    std::vector<std::string> loads;

    bool Loads(const std::string& cell) const
    {
        return std::ranges::any_of(loads,
                                   [&](const std::string& load) { return STRING_isSame(load.c_str(), cell.c_str()); });
    }
};

std::vector<SECTION> readSections(const std::filesystem::path& file)
{
    std::vector<SECTION> sections;
    LINE_READER in(file, ';');
    std::string keyword, value;
    bool isInSection = false;
    for (std::istringstream values; in.Next(keyword, values);) {
        values >> value;
        if (keyword.front() == '[') {
            isInSection = keyword == "[section";
            if (isInSection)
                sections.push_back({.number = value.substr(0, value.find(']'))});
            continue;
        }
        if (value == "=")
            values >> value;
        value = value.substr(0, value.find(','));
        if (isInSection && keyword == "cell")
            sections.back().mainCell = value;
        else if (isInSection && keyword == "load")
            sections.back().loads.push_back(value);
    }
    return sections;
}

}  // namespace

bool BUILD_checkSections(const std::filesystem::path& source, const LEVEL_LINES& level)
{
    const std::filesystem::path file = std::filesystem::path(source).replace_filename("setup.ini");
    if (!std::filesystem::exists(file))
        return true;
    bool isComplete = true;
    for (const SECTION& section : readSections(file)) {
        const auto mainCell = std::ranges::find_if(level.cells, [&](const LEVEL_CELL& cell) {
            return STRING_isSame(cell.name.c_str(), section.mainCell.c_str());
        });
        if (mainCell == level.cells.end())
            continue;  // the game says that
        std::set<size_t> seen;
        CHAIN chain;
        addSeen(level, mainCell - level.cells.begin(), chain, seen);
        for (const size_t cell : seen)
            if (const std::string& name = level.cells[cell].name; !section.Loads(name))
                isComplete = BUILD_fail("%s: section %s must load '%s', which is seen from '%s'.", file.c_str(),
                                        section.number.c_str(), name.c_str(), section.mainCell.c_str());
    }
    return isComplete;
}
