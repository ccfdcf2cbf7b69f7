/// Stands in until the real thing is there.
#include "player/player.h"

#include "base/strings/strings.h"
#include "cameras/camera.h"
#include "levels/level.h"
#include "levels/levelini.h"
#include "world/cell.h"
#include "world/cell_section.h"

namespace {

constexpr VEC3 EYES = {0, 0, 1.7f};  ///< Above the feet.

void readLine(bool isHead, INIFILE_LINE_DATA* line)
{
    static VEC3 s_position;
    static float s_angle;
    if (isHead)
        s_position = {}, s_angle = 0;
    else if (STRING_isSame(line->GetKeyword(), "position"))
        s_position = {line->GetFloat(0), line->GetFloat(1), line->GetFloat(2)};
    else if (STRING_isSame(line->GetKeyword(), "angle"))
        s_angle = line->GetFloat(0);
    CAMERAS::GetPlayerCamera()->Place(s_position + EYES, s_angle);
}

}  // namespace

void PLAYER::LevelOpen()
{
    LEVEL::GetIni()->AddSectionHandler("player", readLine, true);
}

void PLAYER::PlaceAtStart(const CELL_SECTION& section)
{
    CAMERAS::GetPlayerCamera()->Place(section.GetStartPosition() + EYES, section.GetStartAngle());
}

void PLAYER::EnterCell(const CELL& cell)
{
    for (int32_t number = 1; const CELL_SECTION* section = CELL_SECTION::FindSection(number); ++number)
        if (HASHNAME(section->GetMainCell()) == cell.nameHash)
            CELL_SECTION::ChangeSection(number, true, true);
}
