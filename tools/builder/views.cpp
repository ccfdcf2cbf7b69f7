/*
 * Advises on level sections that do not load a cell which can be seen from their own cell, or that
 * keep too many in memory. From the section's cell, `addSeen` follows the doors, and `isOpen`
 * tries straight lines through the chain of doors passed so far. The cells found are then compared
 * with those that `findLoaded` gathers. It only advises: nothing is returned or changed.
 */
#include "tools/builder/views.h"

#include <algorithm>
#include <cstdlib>
#include <set>

#include "tools/builder/report.h"

namespace {

using CHAIN = std::vector<const LEVEL_DOOR*>;

/// Places all over a door's opening, half way through the wall.
std::vector<VEC3> getPlaces(const LEVEL_DOOR& door)
{
    constexpr int STEPS = 8;
    const VEC3 size = door.opening.maximum - door.opening.minimum, centre = door.opening.GetCentre();
    // The factors are crossed to get the direction along the wall: a door that faces (1, 0) gives
    // (0, `size.y`).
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
    // `start / way` is the share of the line at which it meets the door's plane: 2 of 8 is 0.25. A
    // `way` of 0 runs along the plane and must be sorted out before the division.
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
    // The lines run between places in the first and the last door, so only the doors between them
    // need `passes`. Two doors in the same plane see nothing of each other, as each line between
    // them runs along the wall.
    const std::vector<VEC3> ends = getPlaces(*chain.back());
    for (const VEC3& from : getPlaces(*chain.front()))
        for (const VEC3& to : ends)
            if (dot(to - from, chain.front()->direction) != 0 && dot(to - from, chain.back()->direction) != 0 &&
                std::all_of(chain.begin() + 1, chain.end() - 1,
                            [&](const LEVEL_DOOR* door) { return passes(from, to, *door); }))
                return true;
    return false;
}

// The chain holds the doors on the current way and is the same again on return. No door comes
// twice in it, which ends the recursion. A cell already seen is entered again on purpose, since
// another way to it may open a view to further cells.
void addSeen(const LEVEL_LINES& level, size_t cell, CHAIN& chain, std::set<size_t>& seen)
{
    seen.insert(cell);
    for (const LEVEL_DOOR& door : level.doors) {
        const bool leadsOn = std::ranges::count(door.cells, cell) && !std::ranges::count(chain, &door);
        if (!leadsOn)
            continue;
        chain.push_back(&door);
        // The comparison picks the door's other side: it is 1 when `cell` is the first of the two,
        // else 0.
        if (isOpen(chain))
            addSeen(level, door.cells[door.cells[0] == cell], chain, seen);
        chain.pop_back();
    }
}

int getNumber(const BUILD_SECTION& section)
{
    return section.Is("section") ? std::atoi(section.GetName().c_str()) : 0;
}

/// What is in memory while somebody is in the section: its cells, and those of the next one.
std::set<std::string> findLoaded(const LEVEL_TEXTS::TEXT& main, const BUILD_SECTION& section)
{
    std::set<std::string> cells;
    // `getNumber` gives 0 for what is no section, so the kind must be asked too, or such a part
    // could count as section 0.
    for (const BUILD_SECTION& other : main)
        if (const int ahead = getNumber(other) - getNumber(section); other.Is("section") && (ahead == 0 || ahead == 1))
            for (const BUILD_TEXT_LINE& line : other.lines)
                if (line.words[0] == "load")
                    cells.insert(line.Get(1));
    return cells;
}

/// The program shows no more of them at once.
void adviseOnCount(const std::string& place, size_t cells)
{
    constexpr size_t MOST = 100;
    if (cells > MOST)
        BUILD_advise("%s: it keeps %zu cells in memory, and only %zu of them can be seen.", place.c_str(), cells, MOST);
}

}  // namespace

void BUILD_checkSections(const LEVEL_LINES& rooms, const LEVEL_TEXTS& texts)
{
    for (const LEVEL_TEXTS::TEXT& main : texts.mains) {
        // A text without sections is counted as if it kept all cells of the level in memory.
        if (!main.empty() && std::ranges::none_of(main, [](const auto& section) { return section.Is("section"); }))
            adviseOnCount(main.front().head.place, rooms.cells.size());
        for (const BUILD_SECTION& section : main) {
            const std::string from = section.Get("cell");
            const auto cell = std::ranges::find(rooms.cells, from, &LEVEL_CELL::name);
            if (!section.Is("section") || cell == rooms.cells.end())
                continue;
            std::set<size_t> seen;
            CHAIN chain;
            addSeen(rooms, cell - rooms.cells.begin(), chain, seen);
            const std::set<std::string> loaded = findLoaded(main, section);
            adviseOnCount(section.head.place, loaded.size());
            // The section's own cell is among the seen ones, so it must be loaded as well.
            for (const size_t number : seen)
                if (const std::string& name = rooms.cells[number].name; !loaded.contains(name))
                    BUILD_advise("%s: it does not load '%s', which is seen from '%s' through open doors.",
                                 section.head.place.c_str(), name.c_str(), from.c_str());
        }
    }
}
