// Visible files: what a level says of the view from each cell. The level's ini file names them.
//
//     [hall]                          ; a cell
//     on = yard, tower                ; always drawn with it
//     off = cellar                    ; never
//     scenemanagement = portals
#include <algorithm>

#include "base/files/files.h"
#include "base/ini/ini.h"
#include "base/maths/bits.h"
#include "base/strings/strings.h"
#include "render/database/database.h"
#include "world/cells.h"

namespace {

void setFlag(CELL& cell, uint32_t flag, bool on)
{
    setBits(cell.flags, flag, on);
}

void readSky(CELL& cell, INIFILE_LINE_DATA* line)
{
    cell.flags |= CELL_HAS_SKY;
    setFlag(cell, CELL_SKY, line->GetBool(0));
}

void readObjectCulling(CELL& cell, INIFILE_LINE_DATA* line)
{
    setFlag(cell, CELL_SHOWS_OBJECTS, line->GetBool(0));
}

void readSceneManagement(CELL& cell, INIFILE_LINE_DATA* line)
{
    const bool usesPortals = STRING_isSame(line->GetString(0), "portals");
    setFlag(cell, CELL_USES_PORTALS, usesPortals);
    if (!usesPortals)
        line->Report("any word but \"portals\" means the usual way");
}

void readCollision(CELL& cell, INIFILE_LINE_DATA* line)
{
    if (line->GetBool(0, true) || cell.volumes.empty())  // a mistyped word empties no room
        return;
    cell.volumes.clear();
    cell.box.extents = {};
    cell.box.SetupBox();
}

void readShadowIntensity(CELL& cell, INIFILE_LINE_DATA* line)
{
    cell.shadowIntensity = line->GetFloat(0);
}

void readProjectors(CELL& cell, INIFILE_LINE_DATA* line, HASHNAME (&slots)[2], const char* verb)
{
    for (uint32_t i = 0; i < line->GetCount(); ++i) {
        // One that is missing may still come with a section.
        if (cell.flags & CELL_PRESENT && !VQ_DB_findLight(HASHNAME(line->GetString(i))))
            line->Log("There is no light '%s'", line->GetString(i));
        HASHNAME* const slot = std::ranges::find(slots, 0u, &HASHNAME::value);
        if (slot == std::end(slots))
            line->Log("[CELL] Warning too many projectors %s in cell %s", verb, cell.name);
        else
            *slot = line->GetString(i);
    }
}

void readProjectorsOn(CELL& cell, INIFILE_LINE_DATA* line)
{
    readProjectors(cell, line, cell.projectorsOn, "enabled");
}

void readProjectorsOff(CELL& cell, INIFILE_LINE_DATA* line)
{
    readProjectors(cell, line, cell.projectorsOff, "disabled");
}

/// bloom = red, green, blue, and perhaps "dir", x, y, z or "point", x, y, z, w.
void readBloom(CELL& cell, INIFILE_LINE_DATA* line)
{
    constexpr uint32_t WORD = 3, FIRST = WORD + 1;
    cell.bloom = {.values = {line->GetFloat(0), line->GetFloat(1), line->GetFloat(2)}};
    const char* const word = line->GetArg(WORD);
    const uint32_t numbers = line->GetCount() > FIRST ? line->GetCount() - FIRST : 0;
    if (!word)
        return;
    if (numbers == 3 && STRING_isSame(word, "dir"))
        cell.bloom.mode = CELL_BLOOM::DIRECTION;
    else if (numbers == 4 && STRING_isSame(word, "point"))
        cell.bloom.mode = CELL_BLOOM::POINT;
    else
        return line->Report("behind the colour there may be \"dir\" and 3 numbers, or \"point\" and 4");
    cell.bloom.source = {line->GetFloat(FIRST), line->GetFloat(FIRST + 1), line->GetFloat(FIRST + 2),
                         numbers == 4 ? line->GetFloat(FIRST + 3) : 0};
    if (cell.bloom.mode == CELL_BLOOM::DIRECTION)
        VEC4_normalise3(&cell.bloom.source);
}

/// For other machines and older levels.
void ignore(CELL&, INIFILE_LINE_DATA*) {}

struct SETTING {
    const char* key;
    uint32_t values;  ///< It needs at least so many.
    void (*read)(CELL& cell, INIFILE_LINE_DATA* line);
};
constexpr SETTING SETTINGS[] = {
    {"skybox",           1, readSky},
    {"objectportalcull", 1, readObjectCulling},
    {"collision",        1, readCollision},
    {"scenemanagement",  1, readSceneManagement},
    {"shadowintensity",  1, readShadowIntensity},
    {"projectors",       0, readProjectorsOn},
    {"projectors_pc",    0, readProjectorsOn},
    {"projectors_off",   0, readProjectorsOff},
    {"bloom",            3, readBloom},
    {"projectors_ps2",   0, ignore},
    {"colourmap",        0, ignore},
};
constexpr struct { const char* key; uint32_t bits; } LISTS[] = {
    {"on", 7}, {"off", 1}, {"update_cell", 3}, {"update_contents", 5},
};

void listCells(CELL& cell, INIFILE_LINE_DATA* line, uint32_t bits)
{
    line->HasValues(1);
    for (uint32_t i = 0; i < line->GetCount(); ++i) {
        CELL* const other = CELL::FindByNameHash(line->GetString(i));
        const bool isNew = std::ranges::find(cell.views, other, &CELL_VIEW::cell) == cell.views.end();
        if (!other && bits & CELL_VIEW::DRAWN)
            DEBUG_expect(other, "cell", "Cell is attempting to enable none existant cell in visible.ini\n");
        if (!other)
            line->Log("There is no cell '%s'", line->GetString(i));
        else if (isNew)
            cell.views.push_back({other, bits});
    }
}

class READER : public INIFILE_READER
{
public:
    void OnSection(INIFILE_LINE_DATA* line) override
    {
        m_cell = CELL::FindByNameHash(line->GetKeyword());
        DEBUG_expect(m_cell, "s_ini_cell", "%s:Cannot find cell %s\n", "CELL::VisibleSection", line->GetKeyword());
    }
    void OnLine(INIFILE_LINE_DATA* line) override;

private:
    CELL* m_cell = nullptr;
};

void READER::OnLine(INIFILE_LINE_DATA* line)
{
    if (!m_cell)
        return;
    const auto isKey = [&](const auto& row) { return STRING_isSame(line->GetKeyword(), row.key); };
    const auto setting = std::ranges::find_if(SETTINGS, isKey);
    const auto list = std::ranges::find_if(LISTS, isKey);
    if (list != std::end(LISTS))
        listCells(*m_cell, line, list->bits);
    else if (setting == std::end(SETTINGS))
        line->ReportUnknown();
    else if (line->HasValues(setting->values))
        setting->read(*m_cell, line);
}

}  // namespace

void CELL_readVisibleFile(const char* fileName)
{
    READER reader;
    if (DEBUG_expect(FILE_exists(fileName), "FILE_exists(filename)", "Visibility file (%s) not found\n", fileName))
        INIFILE(fileName, MEM_TOPDOWN).Process(reader);
}
