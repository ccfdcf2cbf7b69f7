#include "world/cell_file.h"

#include "tests/support/platform_test.h"
#include "tools/builder/bytewriter.h"

using testing::HasSubstr;

namespace {

template<class RECORD>
void setName(RECORD& field, std::string_view name)
{
    name.copy(field, sizeof field);  // may fill the whole field
}

/// A cell with a portal, a light and a map of 2 x 1, and a portal with a door.
struct SAMPLE {
    static constexpr uint32_t BLOCKS = 12 + sizeof(CELLPORT_CELL) + sizeof(CELLPORT_PORTAL);

    CELLPORT_CELL cell{.colourMapWidth = 2, .colourMapHeight = 1, .portalCount = 1, .lightCount = 1,
                       .diffuseMap = BLOCKS, .vertexMap = BLOCKS + 4, .portalNames = BLOCKS + 8, .lights = BLOCKS + 32};
    CELLPORT_PORTAL portal{.instanceCount = 1, .instances = BLOCKS + 112};
    CELLPORT_INSTANCE door{.record = {.nameOffset = 44, .modelOffset = 304}};
    uint32_t id = CELLPORT_FILE_ID, cellCount = 1, portalCount = 1;

    std::string GetImage() const
    {
        ByteWriter out;
        for (const uint32_t word : {id, cellCount, portalCount})
            out.write<uint32_t>(word);
        out.write<CELLPORT_CELL>(cell);
        out.write<CELLPORT_PORTAL>(portal);
        for (const uint16_t colour : {1, 2, 3, 4})
            out.write<uint16_t>(colour);
        out.write(std::string(24, 'p'));
        out.write(std::string(80, 'l'));
        out.write<CELLPORT_INSTANCE>(door);
        return out.image();
    }
};

using CellFileTest = PlatformTest;

TEST_F(CellFileTest, ReadsCellsPortalsAndTheirBlocks)
{
    SAMPLE sample;
    setName(sample.cell.name, std::string(24, 'c'));
    setName(sample.portal.name, "gate");
    setName(sample.door.name, "leaf:1");
    setName(sample.door.model, std::string(260, 'm'));
    CELLPORT_FILE file;
    ASSERT_TRUE(file.Load(writeFile("a.bin", sample.GetImage()), 0));
    ASSERT_EQ(file.GetCells().size(), 1u);
    const CELLPORT_CELL& cell = file.GetCells()[0];
    EXPECT_EQ(cell.name, std::string(23, 'c'));
    EXPECT_EQ(file.GetBlock<uint16_t>(cell.vertexMap, 2), (std::vector<uint16_t>{3, 4}));
    EXPECT_EQ(file.GetBlock<CELLPORT_LIGHT>(cell.lights, cell.lightCount)[0].name, std::string(23, 'l'));
    file.DumpCell(cell, 0);
    file.DumpPortal(file.GetPortals()[0], -1);
    EXPECT_THAT(log(), HasSubstr("  CELL 0 -> " + std::string(23, 'c') + "\n"));
    EXPECT_THAT(log(), HasSubstr("      0 : " + std::string(23, 'p') + "\n    ColourMap = 2 x 1"));
    EXPECT_THAT(log(), HasSubstr("  PORTAL -> gate\n"));
    EXPECT_THAT(log(), HasSubstr("      0 : name=leaf:1 (model=" + std::string(259, 'm') + ")\n"));
}

TEST_F(CellFileTest, LeavesOutWhatIsDamaged)
{
    const struct { const char* complaint; void (*damage)(SAMPLE&); } cases[] = {
        {"damaged volumes",   [](SAMPLE& sample) { sample.cell.volumeCount = -1; }},
        {"damaged portals",   [](SAMPLE& sample) { sample.cell.portalNames = 0xFFFFFFF0; }},
        {"damaged lights",    [](SAMPLE& sample) { sample.cell.lightCount = 0x10000000; }},  // 0 bytes in 32 bits
        {"damaged colours",   [](SAMPLE& sample) { sample.cell.colourMapWidth = 0x7FFFFFFF; }},
        {"damaged colours",   [](SAMPLE& sample) { sample.cell.colourMapHeight = -2; }},
        {"damaged doors",     [](SAMPLE& sample) { sample.portal.instanceCount = 2; }},
        {"door without a name", [](SAMPLE& sample) { sample.door.record.modelOffset = 564; }},
    };
    for (const auto& [complaint, damage] : cases) {
        SAMPLE sample;
        damage(sample);
        clearLog();
        CELLPORT_FILE file;
        ASSERT_TRUE(file.Load(writeFile("a.bin", sample.GetImage()), 0));
        EXPECT_THAT(log(), HasSubstr(complaint));
        file.DumpCell(file.GetCells()[0], 0);
        file.DumpPortal(file.GetPortals()[0], 0);
    }
}

TEST_F(CellFileTest, RefusesFilesWithoutAllTheirRecords)
{
    const struct { int asserts; size_t size; void (*damage)(SAMPLE&); } cases[] = {
        {1, 9999, [](SAMPLE& sample) { sample.id = 0x304C4543; }},
        {0, 9999, [](SAMPLE& sample) { sample.cellCount = 0x80000000; }},
        {0, 9999, [](SAMPLE& sample) { sample.portalCount = 0x7FFFFFFF; }},
        {0, 235,  [](SAMPLE&) {}},
        {1, 11,   [](SAMPLE&) {}},
        {1, 0,    [](SAMPLE&) {}},
    };
    for (const auto& [asserts, size, damage] : cases) {
        SAMPLE sample;
        damage(sample);
        clearLog();
        if (asserts)
            expectAssert("Header ID is invalid");
        CELLPORT_FILE file;
        EXPECT_FALSE(file.Load(writeFile("bad.bin", sample.GetImage().substr(0, size)), 0));
        EXPECT_THAT(log(), HasSubstr("bad.bin' is missing or damaged"));
        EXPECT_TRUE(file.GetCells().empty() && file.GetPortals().empty());
    }
}

}  // namespace
