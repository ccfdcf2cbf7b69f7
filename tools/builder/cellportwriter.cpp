#include "tools/builder/cellportwriter.h"

#include <cstring>

#include "Util/Pipelines/cell_file.h"
#include "tools/builder/bytewriter.h"
#include "tools/builder/levellines.h"

namespace {

/// The records come first, and behind them the blocks that they refer to.
class CELLPORT_WRITER
{
public:
    explicit CELLPORT_WRITER(const LEVEL_LINES& level);

    void AddCell(CELLPORT_CELL cell, const std::vector<CELLPORT_LIGHT>& lights,
                 const std::vector<std::string>& portals);
    void AddPortal(const CELLPORT_PORTAL& portal) { m_records.write<CELLPORT_PORTAL>(portal); }
    std::string GetImage() const { return m_records.image() + m_blocks.image(); }

private:
    uint32_t GetOffset() const { return m_firstBlock + static_cast<uint32_t>(m_blocks.size()); }

    ByteWriter m_records, m_blocks;
    uint32_t m_firstBlock;
};

void setName(CELLPORT_NAME& field, const std::string& name)
{
    std::memcpy(field, name.c_str(), name.size() + 1);
}

CELLPORT_WRITER::CELLPORT_WRITER(const LEVEL_LINES& level)
{
    const auto cells = static_cast<uint32_t>(level.cells.size() + 1), doors = static_cast<uint32_t>(level.doors.size());
    for (const uint32_t word : {CELLPORT_FILE_ID, cells, doors})
        m_records.write<uint32_t>(word);
    m_firstBlock =
        static_cast<uint32_t>(m_records.size() + cells * sizeof(CELLPORT_CELL) + doors * sizeof(CELLPORT_PORTAL));
}

void CELLPORT_WRITER::AddCell(CELLPORT_CELL cell, const std::vector<CELLPORT_LIGHT>& lights,
                              const std::vector<std::string>& portals)
{
    cell.lightCount = static_cast<int32_t>(lights.size());
    cell.lights = GetOffset();
    for (const CELLPORT_LIGHT& light : lights)
        m_blocks.write<CELLPORT_LIGHT>(light);
    cell.portalCount = static_cast<int32_t>(portals.size());
    cell.portalNames = GetOffset();
    for (const std::string& portal : portals) {
        m_blocks.write(portal);
        m_blocks.fill(sizeof(CELLPORT_NAME) - portal.size());
    }
    m_records.write<CELLPORT_CELL>(cell);
}

CELLPORT_LIGHT makeLight(const char* name, const VEC3& colour, const VEC3& direction)
{
    CELLPORT_LIGHT light{.direction = direction,
                         .colour = colour,
                         .intensity = 1,
                         .directionFactor = 1,
                         .radiusFactor = 1,
                         .reflectionFactor = 1};
    setName(light.name, name);
    return light;
}

}  // namespace

std::string BUILD_cellport(const LEVEL_LINES& level)
{
    const BUILD_LIGHTS& lights = level.scene.lights;
    CELLPORT_WRITER writer(level);
    CELLPORT_CELL setup{};
    setName(setup.name, "setup");  // holds the light of models
    writer.AddCell(
        setup, {makeLight("ambient", lights.ambient, {}), makeLight("light1", lights.sun, lights.sunDirection)}, {});
    for (size_t i = 0; i < level.cells.size(); ++i) {
        const auto& [name, box, sides, pieces, firstObject] = level.cells[i];
        CELLPORT_CELL cell{.size = (box.maximum - box.minimum) * 0.5f, .position = box.GetCentre()};
        setName(cell.name, name);
        std::vector<std::string> portals;
        for (const LEVEL_DOOR& door : level.doors)
            if (door.cells[0] == i || door.cells[1] == i)
                portals.push_back(door.name);
        writer.AddCell(cell, {}, portals);
    }
    for (const LEVEL_DOOR& door : level.doors) {
        // Who walks through is in the door before he leaves his room.
        constexpr float REACH = 0.25f;
        VEC3 size = (door.opening.maximum - door.opening.minimum) * 0.5f;
        (size.x == level.wall ? size.x : size.y) += REACH;
        CELLPORT_PORTAL portal{.size = size, .position = door.opening.GetCentre()};
        setName(portal.name, door.name);
        for (const int side : {0, 1})
            setName(portal.cells[side], level.cells[door.cells[side]].name);
        writer.AddPortal(portal);
    }
    return writer.GetImage();
}
