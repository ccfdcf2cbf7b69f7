/// Stands in until the real thing is there.
#include "player/player.h"

#include "cameras/camera.h"
#include "levels/level.h"
#include "levels/levelini.h"
#include "world/cell.h"
#include "world/cell_section.h"

namespace {

constexpr VEC3 EYES = {0, 0, 1.7f};  ///< Above the feet.

struct START {
    float position[3], angle;
};
constexpr INIFILE_KEYWORD START_KEYS[] = {
    {"position", INI_TYPE::Float, 3, offsetof(START, position)},
    {"angle",    INI_TYPE::Float, 1, offsetof(START, angle)},
    {},
};

class START_READER : public INIFILE_READER
{
public:
    void OnLine(INIFILE_LINE_DATA* line) override
    {
        line->TryProcess(&m_start, START_KEYS);
        const auto& [x, y, z] = m_start.position;
        CAMERAS::GetPlayerCamera()->Place(VEC3{x, y, z} + EYES, m_start.angle);
    }

private:
    START m_start = {};
};

}  // namespace

void PLAYER::LevelOpen()
{
    LEVEL::GetIni()->AddSectionHandler("player", std::make_unique<START_READER>(), true);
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
