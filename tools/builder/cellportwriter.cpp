#include "tools/builder/cellportwriter.h"

#include <cmath>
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

/// 5 bits red, 6 green, 5 blue.
uint16_t packColour(uint32_t colour, float share)
{
    const auto pack = [&](int shift, int bits) {
        return static_cast<uint32_t>(static_cast<float>(colour >> shift & 0xFF) * share) >> (8 - bits);
    };
    return static_cast<uint16_t>(pack(16, 5) << 11 | pack(8, 6) << 5 | pack(0, 5));
}

void writeMap(ByteWriter& out, std::span<const BUILD_LIGHT_PROBE> probes, float share)
{
    for (const BUILD_LIGHT_PROBE& probe : probes)
        out.write<uint16_t>(packColour(probe.colour, share));
    out.align(sizeof(uint32_t));
}

// ---- Records --------------------------------------------------------------------------------------------------------

void setName(CELLPORT_NAME& field, const std::string& name)
{
    std::memcpy(field, name.c_str(), name.size() + 1);
}

CELLPORT_LIGHT makeLight(const char* name, const VEC3& colour, const VEC3& direction)
{
    CELLPORT_LIGHT light{.direction = direction, .colour = colour, .intensity = 1};
    light.directionFactor = light.radiusFactor = light.reflectionFactor = 1;
    setName(light.name, name);
    return light;
}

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
    ByteWriter records, blocks;  // all blocks lie behind all records
    const size_t cellCount = level.cells.size() + 1;
    for (const size_t word : {size_t{CELLPORT_FILE_ID}, cellCount, level.doors.size()})
        records.write<uint32_t>(static_cast<uint32_t>(word));
    const size_t firstBlock =
        records.size() + cellCount * sizeof(CELLPORT_CELL) + level.doors.size() * sizeof(CELLPORT_PORTAL);
    const auto getOffset = [&] { return static_cast<uint32_t>(firstBlock + blocks.size()); };

    // The first cell holds the light of what moves.
    const BUILD_LIGHTS& lights = level.scene.lights;
    CELLPORT_CELL setup{.lightCount = 2, .lights = getOffset()};
    setName(setup.name, "setup");
    blocks.write<CELLPORT_LIGHT>(makeLight("ambient", lights.ambient, {}));
    blocks.write<CELLPORT_LIGHT>(makeLight("light1", lights.sun, lights.sunDirection));
    records.write<CELLPORT_CELL>(setup);

    for (size_t i = 0; i < level.cells.size(); ++i) {
        CELLPORT_CELL cell = makeCell(level.cells[i]);
        const auto map = probes.first(getMapSize(level.cells[i].box).GetCount());
        probes = probes.subspan(map.size());
        cell.diffuseMap = getOffset();
        writeMap(blocks, map, 1);
        cell.vertexMap = getOffset();
        writeMap(blocks, map, 0.5f);  // the middle, which leaves a model's own colours as they are
        cell.portalNames = getOffset();
        for (const LEVEL_DOOR& door : level.doors) {
            if (door.cells[0] != i && door.cells[1] != i)
                continue;
            ++cell.portalCount;
            blocks.write(door.name);
            blocks.fill(sizeof(CELLPORT_NAME) - door.name.size());
        }
        records.write<CELLPORT_CELL>(cell);
    }
    for (const LEVEL_DOOR& door : level.doors)
        records.write<CELLPORT_PORTAL>(makePortal(level, door));
    return records.image() + blocks.image();
}
