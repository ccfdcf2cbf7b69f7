#include "world/cell_file.h"

#include <algorithm>
#include <cstddef>
#include <initializer_list>

#include "base/debug/debug.h"
#include "base/debug/reading.h"
#include "base/files/bytereader.h"
#include "base/files/files.h"

constexpr uint32_t NAME_END = sizeof(CELLPORT_NAME) - 1;

template<class RECORD>
static bool readRecords(ByteReader& in, uint32_t count, std::vector<RECORD>& records)
{
    if (count > in.left() / sizeof(RECORD))
        return false;
    records.resize(count);
    return in.readArray(records.data(), count);
}

bool CELLPORT_FILE::Load(const char* fileName, uint32_t flags)
{
    const DEBUG_READING reading({fileName});
    *this = {};
    m_name = fileName;
    m_file.reset(static_cast<char*>(FILE_loadEx(fileName, flags, &m_size, 0)));
    ByteReader in(m_file.get(), m_file ? m_size : 0);
    const auto id = in.read<uint32_t>(), cellCount = in.read<uint32_t>(), portalCount = in.read<uint32_t>();
    if (!DEBUG_expect(in.ok() && id == CELLPORT_FILE_ID, "m_file && header->id==CELLPORT_FILE_ID",
                      "CELLPORT_FILE > Header ID is invalid\n") ||
        !readRecords(in, cellCount, m_cells) || !readRecords(in, portalCount, m_portals)) {
        DEBUG_printf("CELLPORT_FILE: '%s' is missing or damaged\n", fileName);
        *this = {};
        return false;
    }
    for (CELLPORT_CELL& cell : m_cells)
        CheckCell(cell);
    for (CELLPORT_PORTAL& portal : m_portals)
        CheckPortal(portal);
    m_name = nullptr;
    return true;
}

// ---- Checks, once and for all ---------------------------------------------------------------------------------------

/// What a record says of one of its blocks, and the last bytes of the texts in each entry.
struct CELLPORT_FILE::BLOCK {
    const char* kind;
    int32_t& count;
    CELLPORT_OFFSET offset;
    uint32_t entrySize;
    std::initializer_list<uint32_t> textEnds = {};
};

/// A block outside the file becomes an empty one, and every text gets an end.
void CELLPORT_FILE::CheckBlock(const char* owner, const BLOCK& block)
{
    const auto count = static_cast<uint32_t>(block.count);
    if (block.count < 0 || (count && block.offset + uint64_t{count} * block.entrySize > m_size)) {
        DEBUG_printf("CELLPORT_FILE: '%s' has damaged %s of '%s'\n", m_name, block.kind, owner);
        block.count = 0;
        return;
    }
    for (const uint32_t end : block.textEnds)
        for (uint64_t i = 0; i < count; ++i)
            m_file.get()[block.offset + i * block.entrySize + end] = '\0';
}

void CELLPORT_FILE::CheckCell(CELLPORT_CELL& cell)
{
    cell.name[NAME_END] = '\0';
    const BLOCK blocks[] = {
        {"volumes",          cell.volumeCount,         cell.volumes,         sizeof(CELLPORT_VOLUME)},
        {"negative volumes", cell.negativeVolumeCount, cell.negativeVolumes, sizeof(CELLPORT_VOLUME)},
        {"portals",          cell.portalCount,         cell.portalNames,     sizeof(CELLPORT_NAME),  {NAME_END}},
        {"lights",           cell.lightCount,          cell.lights,          sizeof(CELLPORT_LIGHT), {NAME_END}},
    };
    for (const BLOCK& block : blocks)
        CheckBlock(cell.name, block);

    if (cell.colourMapWidth <= 0)
        cell.colourMapHeight = 0;
    const uint32_t rowSize = static_cast<uint32_t>(cell.colourMapWidth) * 2;
    for (const CELLPORT_OFFSET map : {cell.diffuseMap, cell.vertexMap})
        CheckBlock(cell.name, {"colours", cell.colourMapHeight, map, rowSize});
    if (cell.colourMapHeight == 0)
        cell.colourMapWidth = 0;
}

void CELLPORT_FILE::CheckPortal(CELLPORT_PORTAL& portal)
{
    for (char* name : {portal.name, portal.cells[0], portal.cells[1]})
        name[NAME_END] = '\0';
    constexpr uint32_t NAME = offsetof(CELLPORT_INSTANCE, name), MODEL = offsetof(CELLPORT_INSTANCE, model),
                       SIZE = sizeof(CELLPORT_INSTANCE);
    CheckBlock(portal.name, {"doors", portal.instanceCount, portal.instances, SIZE, {MODEL - 1, SIZE - 1}});
    for (const CELLPORT_INSTANCE& door : GetBlock<CELLPORT_INSTANCE>(portal.instances, portal.instanceCount)) {
        const auto [first, last] = std::minmax(door.record.nameOffset, door.record.modelOffset);
        if (first >= NAME && last < SIZE)
            continue;
        DEBUG_printf("CELLPORT_FILE: '%s' has a door without a name\n", portal.name);
        portal.instanceCount = 0;
    }
}

// ---- For those who make levels --------------------------------------------------------------------------------------

/// What cells and portals have in common.
template<class RECORD>
static void dumpPlace(const char* kind, const RECORD& record, int32_t index)
{
    if (index < 0)
        DEBUG_printf("  %s -> %s\n", kind, record.name);
    else
        DEBUG_printf("  %s %d -> %s\n", kind, index, record.name);
    const VEC3 &size = record.size, &position = record.position, &rotation = record.rotation;
    DEBUG_printf("    Size=%f,%f,%f\n", size.x, size.y, size.z);
    DEBUG_printf("    Pos=%f,%f,%f\n", position.x, position.y, position.z);
    DEBUG_printf("    Rot=%f,%f,%f\n", rotation.x, rotation.y, rotation.z);
}

static void dumpVolumes(const char* title, const std::vector<CELLPORT_VOLUME>& volumes)
{
    DEBUG_printf("    %s=%d\n", title, static_cast<int32_t>(volumes.size()));
    for (int32_t i = 0; const auto& [position, size] : volumes)
        DEBUG_printf("      %d : pos=%f,%f,%f  size=%f,%f,%f\n", i++, position.x, position.y, position.z, size.x,
                     size.y, size.z);
}

static void dumpLight(const CELLPORT_LIGHT& light, int32_t index)
{
    const auto& [name, position, direction, colour, intensity, directionFactor, radiusFactor, reflection, over] = light;
    DEBUG_printf("      %d : name=%s (over=%d)\n", index, name, over);
    DEBUG_printf("           pos=%f,%f,%f  dir=%f,%f,%f  col=%f,%f,%f\n", position.x, position.y, position.z,
                 direction.x, direction.y, direction.z, colour.x, colour.y, colour.z);
    DEBUG_printf("           intensity=%f dir*=%f rad*=%f ref*=%f\n", intensity, directionFactor, radiusFactor,
                 reflection);
}

void CELLPORT_FILE::DumpCell(const CELLPORT_CELL& cell, int32_t index) const
{
    struct PORTAL_NAME { CELLPORT_NAME text; };
    dumpPlace("CELL", cell, index);
    DEBUG_printf("    Portals=%d\n", cell.portalCount);
    for (int32_t i = 0; const PORTAL_NAME& name : GetBlock<PORTAL_NAME>(cell.portalNames, cell.portalCount))
        DEBUG_printf("      %d : %s\n", i++, name.text);
    DEBUG_printf("    ColourMap = %d x %d (diffuse=%08x vertex=%08x)\n", cell.colourMapWidth, cell.colourMapHeight,
                 cell.diffuseMap, cell.vertexMap);
    dumpVolumes("Volumes", GetBlock<CELLPORT_VOLUME>(cell.volumes, cell.volumeCount));
    dumpVolumes("Volumes -ive", GetBlock<CELLPORT_VOLUME>(cell.negativeVolumes, cell.negativeVolumeCount));
    DEBUG_printf("    Lights = %d\n", cell.lightCount);
    for (int32_t i = 0; const CELLPORT_LIGHT& light : GetBlock<CELLPORT_LIGHT>(cell.lights, cell.lightCount))
        dumpLight(light, i++);
}

void CELLPORT_FILE::DumpPortal(const CELLPORT_PORTAL& portal, int32_t index) const
{
    dumpPlace("PORTAL", portal, index);
    DEBUG_printf("    Cell0=%s\n", portal.cells[0]);
    DEBUG_printf("    Cell1=%s\n", portal.cells[1]);
    DEBUG_printf("    Instances=%d\n", portal.instanceCount);
    for (int32_t i = 0;
         const CELLPORT_INSTANCE& door : GetBlock<CELLPORT_INSTANCE>(portal.instances, portal.instanceCount)) {
        const auto& [position, scale, rotation, nameOffset, modelOffset] = door.record;
        DEBUG_printf("      %d : name=%s (model=%s)\n", i++, door.name, door.model);
        DEBUG_printf("           pos=%f,%f,%f scale=%f,%f,%f rot=%f,%f,%f\n", position.x, position.y, position.z,
                     scale.x, scale.y, scale.z, rotation.x, rotation.y, rotation.z);
    }
}
