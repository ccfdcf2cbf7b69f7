/*
 * Turns the text of a level into cells, doors and pieces, and goes on after a fault so that one
 * run can report several. Read takes line after line, puts numbers in place of their names and
 * lets ReadLine pick a reader by the keyword; words unknown here go to the scene. Order counts:
 * sides and pieces go to the last cell, doors need both their cells first, and a wall's thickness
 * holds for the lines after it. Cells and scene objects grow together, each cell noting where its
 * objects begin, and the advice at the end rests on that.
 */
#include "tools/builder/levellines.h"

#include <algorithm>
#include <cctype>
#include <cmath>
#include <span>

#include "tools/builder/report.h"
#include "tools/builder/values.h"
#include "world/cell_file.h"

namespace {

/// Centres and half sizes are stored: rooms that touch must still do so when these have been rounded.
void align(MODEL_BOX& box)
{
    // 3.3 becomes 106 / 32 = 3.3125. Such steps are exact in binary, and so are the halves of
    // their sums; findWall can therefore compare the faces of two rooms with ==.
    constexpr float STEPS = 32;
    for (VEC3* corner : {&box.minimum, &box.maximum})
        for (const auto axis : {&VEC3::x, &VEC3::y, &VEC3::z})
            corner->*axis = std::round(corner->*axis * STEPS) / STEPS;
}

constexpr char LONG_NAME[] = "a name has at most 23 characters.";
constexpr char BAD_NAME[] = "a name consists of letters, digits, \"_\" and \"-\".";
constexpr char TAKEN_NAME[] = "this name is taken.";
constexpr char THIN_WALL[] = "people would pass: a wall is at least 0.05 thick on each side.";
constexpr char MISSING[] = "this says nothing about a level, or lacks a value.";

/// Names become those of files, which the game finds in any letter case.
const char* checkName(std::string& name)
{
    const auto isAllowed = [](unsigned char letter) { return std::isalnum(letter) || letter == '_' || letter == '-'; };
    name = BUILD_lower(name);
    return name.size() >= sizeof(CELLPORT_NAME) ? LONG_NAME : std::ranges::all_of(name, isAllowed) ? nullptr : BAD_NAME;
}

/// With the walls round it, which are so thick.
bool holds(const MODEL_BOX& box, const VEC3& point, float wall)
{
    return std::ranges::all_of(std::initializer_list<AXIS>{&VEC3::x, &VEC3::y, &VEC3::z}, [&](AXIS axis) {
        return point.*axis >= box.minimum.*axis - wall && point.*axis <= box.maximum.*axis + wall;
    });
}

// Touching is not overlapping: rooms from 0 to 4 and from 4 to 8 share a face and pass, as 4 < 4
// is false.
bool overlap(const MODEL_BOX& a, const MODEL_BOX& b)
{
    const auto overlapAlong = [&](AXIS axis) {
        return a.minimum.*axis < b.maximum.*axis && b.minimum.*axis < a.maximum.*axis;
    };
    return overlapAlong(&VEC3::x) && overlapAlong(&VEC3::y) && overlapAlong(&VEC3::z);
}

/// The mesh of a room whose faces look outwards: it fills the room, and nobody could stand on it.
bool isTurned(const MODEL_OBJECT& object, const MODEL_BOX& room)
{
    constexpr float HEAD_ROOM = 1.5f;
    const VEC3 size = room.maximum - room.minimum;
    float volume = 0, ground = 0;
    for (const MODEL_BATCH& batch : object.batches) {
        for (size_t i = 0; i + 2 < batch.indices.size(); i += 3) {
            const auto getCorner = [&](size_t corner) { return batch.vertices[batch.indices[i + corner]].position; };
            const VEC3 a = getCorner(0), outward = cross(getCorner(1) - a, getCorner(2) - a);
            // Adds the signed volume between the triangle and the room's highest corner: positive
            // if the face looks away from that corner, negative if towards it. A top lies in the
            // plane of that corner and adds nothing, so a missing one changes nothing.
            volume += dot(outward, a - room.maximum) / 6;  // it may lack a top
            // The cross product is twice as long as the triangle is large, so half its z is the
            // ground covered. Faces within 1.5 of the top are no floor.
            if (a.z < room.maximum.z - HEAD_ROOM)
                ground += std::max(outward.z, 0.0f) / 2;
        }
    }
    // For a room of 4 by 4 by 3 the limits are 24 and 8. A box that looks outwards gives 48 of
    // volume and no ground, one that looks inwards a volume below zero.
    return volume > size.x * size.y * size.z / 2 && ground < size.x * size.y / 2;
}

}  // namespace

bool LEVEL_LINES::Read()
{
    std::string keyword;
    std::istringstream values;
    while (m_in.Next(keyword, values)) {
        ReplaceNames(values);
        const char* const fault = ReadLine(keyword, values);
        BUILD_setPlace(scene.objects, m_in.GetPlace());
        if (fault) {
            m_in.Fail(fault);
            continue;
        }
        // A reader that tried for an optional value leaves the stream failed; without this, the
        // word it stumbled over would go unnoticed.
        values.clear();
        if (std::string rest; values >> rest)
            m_in.Fail(("'" + rest + "' is not understood here.").c_str());
    }
    // The object of a room may stay empty, as its sides are kept in its cell. This waits for the
    // end of the text because a block's sides come after it.
    for (size_t i = 0; i < scene.objects.size(); ++i)
        if (scene.objects[i].batches.empty() && !std::ranges::count(cells, i, &LEVEL_CELL::firstObject))
            m_in.Fail(scene.objects[i].place, "this block has no sides.");
    // A faulty cell line leaves the list empty, too, and has been reported already.
    if (m_in.IsFine() && cells.empty())
        m_in.Fail("a level needs a cell.");
    if (m_in.IsFine())
        AdviseOnStrays();
    return m_in.IsFine();
}

/// Only who is in the room of a block stands on it.
void LEVEL_LINES::AdviseOnStrays() const
{
    size_t own = 0;
    for (size_t i = 0; i < scene.objects.size(); ++i) {
        // Cells stand in the order of their first objects, so one step per object is enough. With
        // cells that begin at 0 and 4, objects 0 to 3 belong to the first cell and the rest to the
        // second.
        own += own + 1 < cells.size() && cells[own + 1].firstObject == i;
        const MODEL_OBJECT& object = scene.objects[i];
        if (object.batches.empty())
            continue;
        const MODEL_BOX box = BUILD_getBox(object);
        for (const LEVEL_CELL& cell : cells)
            if (&cell != &cells[own] && !overlap(box, cells[own].box) && cell.box.Contains(box.GetCentre()))
                BUILD_advise("%sthis lies in '%s', and belongs to '%s': nobody stands on it.", object.place.c_str(),
                             cell.name.c_str(), cells[own].name.c_str());
    }
    for (size_t i = 0; i < cells.size(); ++i) {
        // The room itself is left out: with cells that begin at 0 and 4, the first one holds
        // objects 1 to 3.
        const size_t first = cells[i].firstObject + 1;
        const size_t end = i + 1 < cells.size() ? cells[i + 1].firstObject : scene.objects.size();
        const std::span objects = std::span(scene.objects).subspan(first, end - first);
        const auto isInside = [&](const MODEL_OBJECT& its) { return overlap(BUILD_getBox(its), cells[i].box); };
        if (cells[i].sides.empty() && !objects.empty() && std::ranges::none_of(objects, isInside))
            BUILD_advise("%s'%s' is empty: it has no sides, and this lies outside. z points up.",
                         objects.front().place.c_str(), cells[i].name.c_str());
        for (const MODEL_OBJECT& object : objects)
            if (cells[i].sides.empty() && isTurned(object, cells[i].box))
                BUILD_advise("%sits faces look outwards, so that nobody in '%s' sees them.", object.place.c_str(),
                             cells[i].name.c_str());
    }
}

bool LEVEL_LINES::IsInside(const VEC3& place) const
{
    // Rounding moves a corner by up to 1/64, about 0.016, so a place written right on it may lie
    // that far outside.
    constexpr float ROUNDED = 0.02f;
    return std::ranges::any_of(cells, [&](const LEVEL_CELL& cell) { return holds(cell.box, place, ROUNDED); });
}

/// "FRONT+2" is the number "FRONT" and 2 more.
void LEVEL_LINES::ReplaceNames(std::istringstream& values) const
{
    std::string line;
    for (std::string word; values >> word; line += word + ' ') {
        // The search starts at the second letter, so that the sign of "-3" is not taken for the
        // middle of a sum.
        const size_t end = std::min(word.find_first_of("+-", 1), word.size());
        const auto number = m_numbers.find(word.substr(0, end));
        // With FRONT as 4, "FRONT+2" becomes "6.000000" and "FRONT-1" becomes "3.000000", as
        // strtof reads the sign with the digits. Words that begin with no known number stay as
        // they are.
        if (number != m_numbers.end())
            word = std::to_string(number->second + (end < word.size() ? std::strtof(word.c_str() + end, nullptr) : 0));
    }
    values = std::istringstream(line);
}

/// Returns what is wrong, or null.
const char* LEVEL_LINES::ReadLine(const std::string& keyword, std::istringstream& values)
{
    if (keyword == "cell")
        return ReadCell(values);
    if (keyword == "door")
        return ReadDoor(values);
    if (keyword == "wall")
        return !(values >> wall) ? MISSING : wall < 0.05f ? THIN_WALL : nullptr;
    if (keyword == "let")
        return ReadNumber(values);
    if (keyword == "piece" && !cells.empty()) {
        std::vector<LEVEL_PIECE>& pieces = cells.back().pieces;
        // These refer to the piece in the list itself, so nothing may be added to the list while
        // they are in use.
        auto& [name, model, position, degrees, place] = pieces.emplace_back();
        place = m_in.GetPlace();
        if (!BUILD_read(values, name, model, position, degrees))
            return MISSING;
        for (const LEVEL_PIECE& other : std::span(pieces).first(pieces.size() - 1))
            if (const VEC3 way = other.position - position; other.model == model && dot(way, way) == 0)
                BUILD_advise("%s'%s' stands in the same place.", place.c_str(), other.name.c_str());
        return holds(cells.back().box, position, wall) ? nullptr : "this stands outside the cell above it, and would not be seen.";
    }
    const bool isSide = std::ranges::any_of(BOX_SIDES, [&](const BOX_SIDE& side) { return side.IsMeant(keyword); });
    if (isSide && m_isInCell)
        return ReadSide(keyword, values);
    // From a block on, the words for sides go to the scene, until the next cell sets this again.
    m_isInCell &= keyword != "block";
    return scene.Read(keyword, values) ? nullptr : MISSING;
}

// Names in the line have been replaced before, so one number can build on another: with FRONT as
// 4, "let BACK FRONT+2" keeps 6.
const char* LEVEL_LINES::ReadNumber(std::istringstream& values)
{
    std::string name;
    float number;
    if (!BUILD_read(values, name, number))
        return MISSING;
    // ReplaceNames looks at every word after the keyword, names of cells and models included: a
    // number called "hall" would turn a cell of that name into digits.
    if (std::ranges::any_of(name, [](char letter) { return letter >= 'a' && letter <= 'z'; }))
        return "write the names of numbers in capitals, so that they are not taken for others.";
    m_numbers[name] = number;
    return nullptr;
}

const char* LEVEL_LINES::ReadCell(std::istringstream& values)
{
    LEVEL_CELL cell{.firstObject = scene.objects.size()};
    size_t other;
    if (!BUILD_read(values, cell.name, cell.box))
        return "a cell needs a name, its low corner and its high one.";
    if (const char* fault = checkName(cell.name))
        return fault;
    if (FindCell(cell.name, other) || cell.name == "setup")
        return TAKEN_NAME;
    align(cell.box);
    if (std::ranges::any_of(cells, [&](const LEVEL_CELL& known) { return overlap(known.box, cell.box); }))
        return "this cell reaches into another one.";
    // Both are added only after the last check, so that a refused cell leaves nothing behind and
    // firstObject stays the number of the room's own object.
    scene.objects.push_back({.name = cell.name});
    cells.push_back(cell);
    m_isInCell = true;
    return nullptr;
}

const char* LEVEL_LINES::ReadSide(const std::string& keyword, std::istringstream& values)
{
    LEVEL_SIDE read{};
    if (!BUILD_readMaterial(values, read.material))
        return "a side needs a material.";
    // A failed reading writes 0; with a variable of its own, the side keeps its height of 1000.
    float height;
    if (values >> height)
        read.height = height;
    for (const BOX_SIDE& side : BOX_SIDES) {
        if (!side.IsMeant(keyword))
            continue;
        // "walls" is for those that have no line of their own.
        std::vector<LEVEL_SIDE>& sides = cells.back().sides;
        const auto known = std::ranges::find(sides, &side, &LEVEL_SIDE::side);
        read.side = &side;
        // A side's own line wins on either side of "walls": if it came before, it is left alone,
        // and if it comes later, it replaces what "walls" put there.
        if (known == sides.end())
            sides.push_back(read);
        else if (keyword != "walls")
            *known = read;
    }
    return nullptr;
}

// Without a match the number is one past the last cell and must not be used. The name must have
// gone through checkName, as the known ones have.
bool LEVEL_LINES::FindCell(const std::string& name, size_t& number) const
{
    number = std::ranges::find(cells, name, &LEVEL_CELL::name) - cells.begin();
    return number < cells.size();
}

namespace {

/// Where two rooms touch: a line across an axis.
struct SHARED_WALL {
    AXIS across, along;
    float place;
};

// With a from 0 to 4 and b from 4 to 8 in x, the wall is at 4 and runs along y. Only the planes
// are compared, not whether the rooms stand side by side there; that comes out in fits, as the
// opening must lie within both.
bool findWall(const MODEL_BOX& a, const MODEL_BOX& b, SHARED_WALL& wall)
{
    for (const auto& [across, along] : {std::pair{&VEC3::x, &VEC3::y}, std::pair{&VEC3::y, &VEC3::x}}) {
        const bool isBehind = a.maximum.*across == b.minimum.*across;
        wall = {across, along, isBehind ? a.maximum.*across : a.minimum.*across};
        if (isBehind || a.minimum.*across == b.maximum.*across)
            return true;
    }
    return false;
}

// Leaves a wall's thickness at both ends: in a room from 0 to 4 with walls of 0.25, an opening may
// run from 0.25 to 3.75. The bottom needs no test, as ReadDoor starts at the higher floor.
bool fits(const MODEL_BOX& opening, const MODEL_BOX& room, AXIS along, float wall)
{
    return opening.minimum.*along >= room.minimum.*along + wall &&
           opening.maximum.*along <= room.maximum.*along - wall && opening.maximum.z <= room.maximum.z;
}

}  // namespace

const char* LEVEL_LINES::ReadDoor(std::istringstream& values)
{
    LEVEL_DOOR door{.place = m_in.GetPlace()};
    std::string names[2];
    float middle, width, height;
    if (!BUILD_read(values, door.name, names[0], names[1], middle, width, height))
        return "a door needs a name, two cells, its place along their wall, its width and its height.";
    for (std::string leaf; values >> leaf;)
        door.leaves.push_back(leaf);
    if (door.leaves.size() > 2)
        return "a door has one leaf or two.";
    for (std::string* name : {&door.name, &names[0], &names[1]})
        if (const char* fault = checkName(*name))
            return fault;
    if (std::ranges::find(doors, door.name, &LEVEL_DOOR::name) != doors.end())
        return TAKEN_NAME;
    if (!FindCell(names[0], door.cells[0]) || !FindCell(names[1], door.cells[1]))
        return "the door's cells must come before it.";

    const MODEL_BOX &a = cells[door.cells[0]].box, &b = cells[door.cells[1]].box;
    SHARED_WALL shared;
    if (!findWall(a, b, shared))
        return "these cells do not touch.";
    // The other parts are zero from the start. This points towards higher x or y, whichever cell
    // was named first.
    door.direction.*shared.across = 1;
    // With the shared wall at 4, walls of 0.25, a middle of 2 and a width of 1.2, the opening runs
    // from 3.75 to 4.25 across and from 1.4 to 2.6 along.
    auto& [low, high] = door.opening;
    low.*shared.across = shared.place - wall;
    high.*shared.across = shared.place + wall;
    low.*shared.along = middle - width / 2;
    high.*shared.along = middle + width / 2;
    // With floors at 0 and 0.5, a door 2 high reaches from 0.5 to 2.5.
    low.z = std::max(a.minimum.z, b.minimum.z);
    high.z = low.z + height;
    // With walls of 0.25 and a reach of 0.25, width and height must both be more than 1.
    if (std::min(width, height) <= 2 * (wall + LEVEL_DOOR::REACH))
        return "the door must be larger than its wall is thick.";
    if (!fits(door.opening, a, shared.along, wall) || !fits(door.opening, b, shared.along, wall))
        return "the door does not fit into the wall.";
    if (std::ranges::any_of(doors, [&](const LEVEL_DOOR& known) { return overlap(known.opening, door.opening); }))
        return "this door reaches into another one.";
    doors.push_back(door);
    return nullptr;
}
