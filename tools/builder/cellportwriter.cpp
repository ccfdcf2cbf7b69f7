#include "tools/builder/cellportwriter.h"

#include <algorithm>
#include <cmath>
#include <cstdio>
#include <cstring>

#include "tools/builder/bytewriter.h"
#include "tools/builder/levellines.h"
#include "world/cell_file.h"

namespace {

// ---- The maps of light: a point for each metre ----------------------------------------------------------------------

struct MAP_SIZE {
    int32_t width, height;
    int32_t GetCount() const { return width * height; }
};

MAP_SIZE getMapSize(const MODEL_BOX& room)
{
    const VEC3 size = room.maximum - room.minimum;
    return {static_cast<int32_t>(std::ceil(size.x)), static_cast<int32_t>(std::ceil(size.y))};
}

/// 5 bits red, 6 green, 5 blue. What moves takes only half of the light's hue: to our eyes, a coat keeps its colour from
/// room to room. Green is as coarse as the others, or grey would become green in the dark.
uint16_t packColour(uint32_t colour)
{
    const auto getChannel = [&](int shift) { return colour >> shift & 0xFF; };
    const uint32_t grey = (getChannel(16) + getChannel(8) + getChannel(0)) / 3;
    const auto pack = [&](int shift) { return std::min((getChannel(shift) + grey + 8) / 16, 31u); };
    return static_cast<uint16_t>(pack(16) << 11 | pack(8) << 6 | pack(0));
}

void writeMap(ByteWriter& out, std::span<const BUILD_LIGHT_PROBE> probes)
{
    for (const BUILD_LIGHT_PROBE& probe : probes)
        out.write<uint16_t>(packColour(probe.colour));
    out.align(sizeof(uint32_t));
}

// ---- Records --------------------------------------------------------------------------------------------------------

void setName(CELLPORT_NAME& field, const std::string& name)
{
    std::memcpy(field, name.c_str(), name.size() + 1);
}

// ---- The lights of what moves ---------------------------------------------------------------------------------------

constexpr VEC3 WHITE = {1, 1, 1};

CELLPORT_LIGHT makeLight(const std::string& name, const VEC3& colour)
{
    CELLPORT_LIGHT light{.colour = colour, .intensity = 1};
    setName(light.name, name);
    return light;
}

/// White, as the lamps, because the maps have the colour of the light at each place. Their shares make a model as bright as
/// the walls around it. Lamps take the place of the black ones, and the flash of a shot that of the last.
std::vector<CELLPORT_LIGHT> makeLevelLights(const BUILD_LIGHTS& lights)
{
    constexpr VEC3 BLACK = {};
    CELLPORT_LIGHT ambient = makeLight("ambient", WHITE), sun = makeLight("light1", WHITE),
                   lamp = makeLight("point", WHITE);
    ambient.radiusFactor = 1.2f;
    sun.radiusFactor = 0.7f;
    sun.direction = -lights.sunDirection;
    lamp.reflectionFactor = 0.55f;
    // It goes with the eye: over the viewer's left shoulder it shines on people, so that nobody is black before a dark wall.
    CELLPORT_LIGHT eye = makeLight("light2:lock", {0.406f, 0.419f, 0.432f});
    eye.direction = {-0.5f, 0.7f, -0.5f};
    eye.directionFactor = 1;
    eye.radiusFactor = 0;
    std::vector<CELLPORT_LIGHT> list = {ambient, sun, eye, makeLight("light3", BLACK), makeLight("light4", BLACK), lamp};
    list[3].isOverride = list[4].isOverride = true;
    return list;
}

std::vector<CELLPORT_LIGHT> makeLamps(const BUILD_LIGHTS& lights, const MODEL_BOX& room)
{
    constexpr float SHARE_OF_REACH = 0.7f;  // on models it gets weaker only near the end
    std::vector<CELLPORT_LIGHT> list;
    for (const BUILD_LAMP& lamp : lights.lamps) {
        if (!room.Contains(lamp.position))
            continue;
        char name[sizeof(CELLPORT_NAME)];
        std::snprintf(name, sizeof name, "lamp:%.2f", lamp.reach * SHARE_OF_REACH);
        list.push_back(makeLight(name, WHITE));
        list.back().position = lamp.position;
    }
    return list;
}

// ---- Cells and portals ----------------------------------------------------------------------------------------------

CELLPORT_CELL makeCell(const LEVEL_CELL& from)
{
    const auto [width, height] = getMapSize(from.box);
    CELLPORT_CELL cell{.size = (from.box.maximum - from.box.minimum) * 0.5f,
                       .position = from.box.GetCentre(),
                       .colourMapWidth = width,
                       .colourMapHeight = height};
    setName(cell.name, from.name);
    return cell;
}

CELLPORT_PORTAL makePortal(const LEVEL_LINES& level, const LEVEL_DOOR& door)
{
    const VEC3 size = (door.opening.maximum - door.opening.minimum) * 0.5f;
    CELLPORT_PORTAL portal{.size = size + door.direction * LEVEL_DOOR::REACH, .position = door.opening.GetCentre()};
    setName(portal.name, door.name);
    for (const int side : {0, 1})
        setName(portal.cells[side], level.cells[door.cells[side]].name);
    return portal;
}

/// A leaf's model hangs on its origin and reaches a metre along x and up. It is made as large as its part of the opening;
/// the second one hangs on the other side. Leaves turn clockwise when somebody comes from the first cell, so the first
/// one hangs where that leads away from him. One that slides goes towards lower x or y, and the second one the other way.
CELLPORT_INSTANCE makeLeaf(const LEVEL_LINES& level, const LEVEL_DOOR& door, size_t number)
{
    const VEC3 size = door.opening.maximum - door.opening.minimum;
    const bool isAlongX = door.direction.y != 0;
    const AXIS along = isAlongX ? &VEC3::x : &VEC3::y;
    VEC3 hinge = door.opening.GetCentre();
    const VEC3 way = level.cells[door.cells[1]].box.GetCentre() - hinge;
    const bool hangsLow = (door.slides || (isAlongX ? way.y < 0 : way.x > 0)) == (number == 0);
    hinge.z = door.opening.minimum.z;
    hinge.*along = hangsLow ? door.opening.minimum.*along : door.opening.maximum.*along;
    CELLPORT_INSTANCE leaf{.record = {.position = hinge,
                                      .scale = {size.*along / static_cast<float>(door.leaves.size()), 1, size.z},
                                      .rotation = {0, 0, (isAlongX ? 0.0f : 90.0f) + (hangsLow ? 0.0f : 180.0f)},
                                      .nameOffset = offsetof(CELLPORT_INSTANCE, name),
                                      .modelOffset = offsetof(CELLPORT_INSTANCE, model)}};
    std::snprintf(leaf.name, sizeof leaf.name, "%s_%zu", door.name.c_str(), number + 1);
    std::snprintf(leaf.model, sizeof leaf.model, "%s", door.leaves[number].c_str());
    return leaf;
}

/// Records, and behind all of them the blocks that they refer to.
class CELLPORT
{
public:
    explicit CELLPORT(const LEVEL_LINES& level);
    void AddSetup();
    void WriteCell(size_t number, std::span<const BUILD_LIGHT_PROBE> map);
    void WritePortal(const LEVEL_DOOR& door);
    std::string GetImage() const { return m_records.image() + m_blocks.image(); }

private:
    uint32_t GetOffset() const { return static_cast<uint32_t>(m_firstBlock + m_blocks.size()); }
    void AddLights(CELLPORT_CELL& cell, const std::vector<CELLPORT_LIGHT>& lights);

    const LEVEL_LINES& m_level;
    ByteWriter m_records, m_blocks;
    size_t m_firstBlock;
};

CELLPORT::CELLPORT(const LEVEL_LINES& level) : m_level(level)
{
    const size_t cellCount = level.cells.size() + 1;
    for (const size_t word : {size_t{CELLPORT_FILE_ID}, cellCount, level.doors.size()})
        m_records.write<uint32_t>(static_cast<uint32_t>(word));
    m_firstBlock = m_records.size() + cellCount * sizeof(CELLPORT_CELL) + level.doors.size() * sizeof(CELLPORT_PORTAL);
}

void CELLPORT::AddLights(CELLPORT_CELL& cell, const std::vector<CELLPORT_LIGHT>& lights)
{
    cell.lightCount = static_cast<int32_t>(lights.size());
    cell.lights = GetOffset();
    for (const CELLPORT_LIGHT& light : lights)
        m_blocks.write<CELLPORT_LIGHT>(light);
}

/// The first cell holds the lights of all.
void CELLPORT::AddSetup()
{
    CELLPORT_CELL setup{};
    setName(setup.name, "setup");
    AddLights(setup, makeLevelLights(m_level.scene.lights));
    m_records.write<CELLPORT_CELL>(setup);
}

void CELLPORT::WriteCell(size_t number, std::span<const BUILD_LIGHT_PROBE> map)
{
    CELLPORT_CELL cell = makeCell(m_level.cells[number]);
    cell.diffuseMap = cell.vertexMap = GetOffset();
    writeMap(m_blocks, map);
    AddLights(cell, makeLamps(m_level.scene.lights, m_level.cells[number].box));
    cell.portalNames = GetOffset();
    for (const LEVEL_DOOR& door : m_level.doors) {
        if (door.cells[0] != number && door.cells[1] != number)
            continue;
        ++cell.portalCount;
        m_blocks.write(door.name);
        m_blocks.fill(sizeof(CELLPORT_NAME) - door.name.size());
    }
    m_records.write<CELLPORT_CELL>(cell);
}

void CELLPORT::WritePortal(const LEVEL_DOOR& door)
{
    CELLPORT_PORTAL portal = makePortal(m_level, door);
    portal.instanceCount = static_cast<int32_t>(door.leaves.size());
    portal.instances = GetOffset();
    for (size_t i = 0; i < door.leaves.size(); ++i)
        m_blocks.write<CELLPORT_INSTANCE>(makeLeaf(m_level, door, i));
    m_records.write<CELLPORT_PORTAL>(portal);
}

}  // namespace

std::vector<BUILD_LIGHT_PROBE> BUILD_makeProbes(const LEVEL_LINES& level)
{
    constexpr float ABOVE_FLOOR = 1, FIRST = 0.5f;
    std::vector<BUILD_LIGHT_PROBE> probes;
    for (const LEVEL_CELL& cell : level.cells) {
        const MAP_SIZE map = getMapSize(cell.box);
        const VEC3 size = cell.box.maximum - cell.box.minimum;
        for (int32_t i = 0; i < map.GetCount(); ++i) {
            const float column = static_cast<float>(i % map.width) / static_cast<float>(map.width);
            const float row = static_cast<float>(i / map.width) / static_cast<float>(map.height);
            const VEC3 offset = {FIRST + column * size.x, FIRST + row * size.y, ABOVE_FLOOR};
            probes.push_back({.place = cell.box.minimum + offset});
        }
    }
    return probes;
}

std::string BUILD_cellport(const LEVEL_LINES& level, std::span<const BUILD_LIGHT_PROBE> probes)
{
    CELLPORT file(level);
    file.AddSetup();
    for (size_t i = 0; i < level.cells.size(); ++i) {
        const auto map = probes.first(getMapSize(level.cells[i].box).GetCount());
        probes = probes.subspan(map.size());
        file.WriteCell(i, map);
    }
    for (const LEVEL_DOOR& door : level.doors)
        file.WritePortal(door);
    return file.GetImage();
}
