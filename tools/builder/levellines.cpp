#include "tools/builder/levellines.h"

#include <algorithm>
#include <cmath>

#include "tools/builder/values.h"
#include "Util/Pipelines/cell_file.h"

namespace {

/// Centres and half sizes are stored: rooms that touch must still do so when these have been rounded.
void align(MODEL_BOX& box)
{
    constexpr float STEPS = 32;
    for (VEC3* corner : {&box.minimum, &box.maximum})
        for (const auto axis : {&VEC3::x, &VEC3::y, &VEC3::z})
            corner->*axis = std::round(corner->*axis * STEPS) / STEPS;
}

bool isTooLong(const std::string& name)
{
    return name.size() >= sizeof(CELLPORT_NAME);
}

constexpr char LONG_NAME[] = "a name has at most 23 characters.";

}  // namespace

bool LEVEL_LINES::Read()
{
    std::string keyword;
    std::istringstream values;
    while (m_in.Next(keyword, values)) {
        ReplaceNames(values);
        if (const char* fault = ReadLine(keyword, values))
            m_in.Fail(fault);
    }
    if (m_in.IsFine() && cells.empty())
        m_in.Fail("a level needs a cell.");
    return m_in.IsFine();
}

/// "front+2" is the number "front" and 2 more.
void LEVEL_LINES::ReplaceNames(std::istringstream& values) const
{
    std::string line;
    for (std::string word; values >> word; line += word + ' ') {
        const size_t end = std::min(word.find_first_of("+-", 1), word.size());
        const auto number = m_numbers.find(word.substr(0, end));
        if (number != m_numbers.end())
            word = std::to_string(number->second + (end < word.size() ? std::strtof(word.c_str() + end, nullptr) : 0));
    }
    values = std::istringstream(line);
}

/// Returns what is wrong, or null.
const char* LEVEL_LINES::ReadLine(const std::string& keyword, std::istringstream& values)
{
    constexpr char MISSING[] = "this says nothing about a level, or lacks a value.";
    if (keyword == "cell")
        return ReadCell(values);
    if (keyword == "door")
        return ReadDoor(values);
    if (keyword == "wall")
        return values >> wall ? nullptr : MISSING;
    if (keyword == "let") {
        std::string name;
        return values >> name && values >> m_numbers[name] ? nullptr : MISSING;
    }
    if (keyword == "piece" && !cells.empty()) {
        auto& [name, model, position, degrees] = cells.back().pieces.emplace_back();
        return values >> name >> model && BUILD_read(values, position) && values >> degrees ? nullptr : MISSING;
    }
    const bool isSide = std::ranges::any_of(BOX_SIDES, [&](const BOX_SIDE& side) { return side.IsMeant(keyword); });
    if (isSide && m_isInCell)
        return ReadSide(keyword, values);
    m_isInCell &= keyword != "block";
    return scene.Read(keyword, values) ? nullptr : MISSING;
}

const char* LEVEL_LINES::ReadCell(std::istringstream& values)
{
    LEVEL_CELL cell{.firstObject = scene.objects.size()};
    size_t other;
    if (!(values >> cell.name) || !BUILD_read(values, cell.box))
        return "a cell needs a name, its low corner and its high one.";
    if (isTooLong(cell.name))
        return LONG_NAME;
    if (FindCell(cell.name, other) || cell.name == "setup")
        return "this name is taken.";
    align(cell.box);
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
        if (known == sides.end())
            sides.push_back(read);
        else if (keyword != "walls")
            *known = read;
    }
    return nullptr;
}

bool LEVEL_LINES::FindCell(const std::string& name, size_t& number) const
{
    number = std::ranges::find(cells, name, &LEVEL_CELL::name) - cells.begin();
    return number < cells.size();
}

const char* LEVEL_LINES::ReadDoor(std::istringstream& values)
{
    LEVEL_DOOR door;
    std::string names[2];
    float middle, width, height;
    if (!(values >> door.name >> names[0] >> names[1] >> middle >> width >> height))
        return "a door needs a name, two cells, its place along their wall, its width and its height.";
    if (!FindCell(names[0], door.cells[0]) || !FindCell(names[1], door.cells[1]))
        return "the door's cells must come before it.";
    if (isTooLong(door.name))
        return LONG_NAME;
    if (std::ranges::find(doors, door.name, &LEVEL_DOOR::name) != doors.end())
        return "this name is taken.";
    const MODEL_BOX &a = cells[door.cells[0]].box, &b = cells[door.cells[1]].box;
    for (const auto axis : {&VEC3::x, &VEC3::y}) {
        if (a.maximum.*axis != b.minimum.*axis && a.minimum.*axis != b.maximum.*axis)
            continue;
        const float plane = a.maximum.*axis == b.minimum.*axis ? a.maximum.*axis : a.minimum.*axis;
        const auto along = axis == &VEC3::x ? &VEC3::y : &VEC3::x;
        auto& [low, high] = door.opening;
        low.*axis = plane - wall;
        high.*axis = plane + wall;
        low.*along = middle - width / 2;
        high.*along = middle + width / 2;
        low.z = std::max(a.minimum.z, b.minimum.z);
        high.z = low.z + height;
        for (const MODEL_BOX* box : {&a, &b})
            if (low.*along < box->minimum.*along + wall || high.*along > box->maximum.*along - wall || high.z > box->maximum.z)
                return "the door does not fit into the wall.";
        doors.push_back(door);
        return nullptr;
    }
    return "these cells do not touch.";
}
