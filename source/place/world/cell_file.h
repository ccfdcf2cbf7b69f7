/// CELLPORT.BIN: the cells of a level and the portals between them. The game reads it, the builder writes it.
#pragma once
#include <cstdint>
#include <cstring>
#include <span>
#include <vector>

#include "base/maths/maths.h"
#include "base/memory/memory.h"
#include "world/instance_file.h"

constexpr uint32_t CELLPORT_FILE_ID = 0x43454C30;

/// Where a block begins, from the first byte of the file.
using CELLPORT_OFFSET = uint32_t;

struct CELLPORT_VOLUME {
    VEC3 position, size;  ///< Centre and half extents, as everywhere in these files.
};
using CELLPORT_NAME = char[24];

struct CELLPORT_LIGHT {
    CELLPORT_NAME name;
    VEC3 position, direction, colour;
    float intensity, directionFactor, radiusFactor, reflectionFactor;
    int32_t isOverride;
};

struct CELLPORT_CELL {
    CELLPORT_NAME name;
    VEC3 size, position, rotation;  ///< Degrees.
    int32_t colourMapWidth, colourMapHeight;
    int32_t volumeCount, negativeVolumeCount, portalCount, lightCount;
    CELLPORT_OFFSET volumes, negativeVolumes, diffuseMap, vertexMap, portalNames, lights;
};

struct CELLPORT_PORTAL {
    CELLPORT_NAME name;
    VEC3 size, position, rotation;
    CELLPORT_NAME cells[2];
    int32_t instanceCount;
    CELLPORT_OFFSET instances;
};

/// A door. Its texts are counted from its own first byte.
struct CELLPORT_INSTANCE {
    INSTANCE_RECORD record;
    char name[260], model[260];
};

static_assert(sizeof(CELLPORT_LIGHT) == 80 && sizeof(CELLPORT_CELL) == 108 && sizeof(CELLPORT_PORTAL) == 116 &&
              sizeof(CELLPORT_INSTANCE) == 564);

class CELLPORT_FILE
{
public:
    /// False, and empty, when the file cannot be used. A record whose block is damaged has none.
    bool Load(const char* fileName, uint32_t flags);

    std::span<const CELLPORT_CELL> GetCells() const { return m_cells; }
    std::span<const CELLPORT_PORTAL> GetPortals() const { return m_portals; }
    uint32_t GetNumCells() const { return static_cast<uint32_t>(m_cells.size()); }
    uint32_t GetNumPortals() const { return static_cast<uint32_t>(m_portals.size()); }
    const CELLPORT_CELL* GetCell(uint32_t index) const { return index < m_cells.size() ? &m_cells[index] : nullptr; }
    const CELLPORT_PORTAL* GetPortal(uint32_t index) const
    {
        return index < m_portals.size() ? &m_portals[index] : nullptr;
    }
    /// A copy of a record's block: GetBlock<CELLPORT_LIGHT>(cell.lights, cell.lightCount).
    template<class RECORD>
    std::vector<RECORD> GetBlock(CELLPORT_OFFSET offset, int32_t count) const
    {
        std::vector<RECORD> block(count);
        if (count)
            std::memcpy(block.data(), m_file.get() + offset, block.size() * sizeof(RECORD));
        return block;
    }

    void DumpCell(const CELLPORT_CELL& cell, int32_t index) const;  ///< To the log. An index below 0 is not shown.
    void DumpPortal(const CELLPORT_PORTAL& portal, int32_t index) const;

private:
    struct BLOCK;
    void CheckBlock(const char* owner, const BLOCK& block);
    void CheckCell(CELLPORT_CELL& cell);
    void CheckPortal(CELLPORT_PORTAL& portal);

    const char* m_name = nullptr;  ///< While it is read.
    MEM_PTR<char> m_file;
    uint32_t m_size = 0;
    std::vector<CELLPORT_CELL> m_cells;
    std::vector<CELLPORT_PORTAL> m_portals;
};
