#include "frontend/leveltable.h"

#include <algorithm>
#include <cstdio>
#include <iterator>

#include "base/strings/strings.h"
#include "display/textnames.h"
#include "interface/screens.h"
#include "levels/levelini.h"
#include "player/game.h"
#include "sections/section.h"
#include "session/state.h"

namespace {

constexpr FE::LevelDetails m_levelDetails[] = {
    {"m02",      "places/docks/m02",      22, 3,   23,  1},
    {"m19",      "places/breakwater/m19", 27, 39,  31,  2},
    {"m26",      "places/docks/m26",      31, 383, 32,  3},
    {"m27",      "places/market/m27",     32, 384, 34,  4},
    {"m01",      "places/quay/m01",       21, 2,   36,  5},
    {"m05",      "places/market/m05",     23, 7,   38,  6},
    {"m07",      "places/station/m07",    24, 24,  43,  7},
    {"m28",      "places/tower/m28",      33, 157, 48,  8},
    {"m08",      "places/mill/m08",       25, 27,  49,  9},
    {"m11",      "places/station/m11",    26, 30,  52,  10},
    {"m29",      "places/tower/m29",      34, 379, 81,  11},
    {"m23",      "places/breakwater/m23", 29, 44,  89,  12},
    {"m20",      "places/tunnel/m20",     28, 41,  90,  13},
    {"m30",      "places/castle/m30",     35, 380, 91,  14},
    {"m24",      "places/quay/m24",       30, 45,  92,  15},
    {"m31",      "places/tower/m06",      36, 8,   93,  16},
    {"m25",      "places/castle/m25",     37, 46,  94,  17},
    {"test",     "places/test",           19, 137, 137, -1},
    {"research", "places/research",       20, 136, 136, -1},
};
static_assert(std::size(m_levelDetails) == FE::LEVELS, "leveltable.h has their number");

struct FE_STATE {
    const FE::LevelDetails* current;  ///< Stays when its level closes: the story goes on from there.
    bool isInBackground;
    FE::LevelDetails unlisted;  ///< A level that is not in the table,
    char unlistedFolder[FILE_MAX_FILENAME];
};
constinit FE_STATE s_frontEnd{};

constinit int32_t s_statuses[FE::LEVELS]{};  ///< In the order of the table.

/// The next step closes the level that is open.
bool request(const FE::LevelDetails& level, int32_t section, LEVEL_MODE mode)
{
    if (!LEVEL::SetLevel(level.folder, section, mode))
        return false;
    s_frontEnd.isInBackground = mode & LEVEL_QUIET;
    s_frontEnd.current = &level;
    return true;
}

/// By its name; the table does not have all.
const FE::LevelDetails& identify(const char* path)
{
    char name[FILE_MAX_FILENAME];
    FILE_stripPath(path, name);
    if (const FE::LevelDetails* level = FE::FindLevelDetails(name)) {
        if (!STRING_isSame(level->folder, path))  // such as a copy of it that keeps the name
            DEBUG_printf("FE: '%s' has the name of the table's level '%s', and counts as that one\n", path, level->folder);
        return *level;
    }
    DEBUG_printf("%s: WARNING: Level '%s' does not exist in FE::m_levelDetails table\n", "FE::StartLevel", path);
    STRING_copyBounded(s_frontEnd.unlistedFolder, path, sizeof s_frontEnd.unlistedFolder);
    s_frontEnd.unlisted = {"", s_frontEnd.unlistedFolder, 0, TEXTS::UNLISTED_LEVEL, TEXTS::UNLISTED_LEVEL, -1, HASHNAME(name)};
    return s_frontEnd.unlisted;
}

/// Only the level behind the menus listens.
class SECTION_READER : public INIFILE_READER
{
public:
    void OnLine(INIFILE_LINE_DATA* line) override
    {
        if (!s_frontEnd.isInBackground || !STRING_isSame(line->GetKeyword(), "section") || !line->HasValues(1))
            return;
        const int32_t section = line->GetInt(0);
        if (CELL_SECTION::FindSection(section))
            CELL_SECTION::ChangeSection(section, true, true);
        else
            DEBUG_printf("%s(%d): FE::_LevelIniSection: Can't find frontend section index(%d)\n", __FILE__, __LINE__,
                         section);
    }
};

}  // namespace

const FE::LevelDetails* FE::GetLevelDetails(int32_t index)
{
    return index >= 0 && index < LEVELS ? &m_levelDetails[index] : nullptr;
}

const FE::LevelDetails* FE::FindLevelDetails(HASHNAME name)
{
    const auto level = std::ranges::find(m_levelDetails, name, &LevelDetails::name);
    return level == std::end(m_levelDetails) ? nullptr : level;
}

const FE::LevelDetails* FE::GetCurrentLevel()
{
    return s_frontEnd.current;
}

const FE::LevelDetails* FE::GetListedLevel()
{
    return s_frontEnd.current ? FindLevelDetails(s_frontEnd.current->name) : nullptr;
}

const FE::LevelDetails* FE::GetNextLevel()
{
    const LevelDetails* current = GetListedLevel();
    const LevelDetails* next = current ? GetLevelDetails(static_cast<int32_t>(current - m_levelDetails) + 1) : nullptr;
    return next && next->IsOfStory() ? next : nullptr;
}

bool FE::StartLevel(const char* path)
{
    return StartLevelFromDetails(&identify(path), 1);
}

bool FE::StartLevelFromDetails(const LevelDetails* level, int32_t section, LEVEL_MODE mode)
{
    if (!request(*level, std::max(section, 1), mode))
        return false;
    MAIN_getGame()->ResetPlayerSave();
    MAIN_getGameUI()->SetScreen(nullptr);
    return true;
}

const FE::LevelDetails* FE::StartFrontEndLevel(const LevelDetails* level)
{
    if (!level)
        level = FindLevelDetails("m01"_name);
    if (!DEBUG_expect(level, "level", "FE: The table of levels has no 'm01', so nothing is seen behind the menus\n"))
        return nullptr;
    return s_frontEnd.isInBackground || request(*level, 1, LEVEL_QUIET) ? level : nullptr;
}

bool FE::IsLevelInBackground()
{
    return s_frontEnd.isInBackground;
}

void FE::CloseMenus()
{
    s_frontEnd.isInBackground = false;
    if (UI* menus = UIManager::FindUI("FEUI"_name))
        menus->RequestDelete();
}

void FE::LevelOpen()
{
    LEVEL::GetIni()->AddSectionHandler("frontend", std::make_unique<SECTION_READER>(), false);
    char path[FILE_MAX_FILENAME];
    STRING_copyBounded(path, LEVEL::GetFolder(), sizeof path);
    if (!STRING_isSame(LEVEL::GetName(), "setup"))
        std::snprintf(path, sizeof path, "%s/%s", LEVEL::GetFolder(), LEVEL::GetName());
    if (!s_frontEnd.current || !STRING_isSame(s_frontEnd.current->folder, path))
        s_frontEnd.current = &identify(path);
}

/// One that was asked for meanwhile takes its place.
void FE::ClearCurrentLevel()
{
    if (!LEVEL::IsChangeRequested())
        s_frontEnd.isInBackground = false;
}

int32_t FE::SetLevelStatus(const char* name, int32_t status)
{
    const LevelDetails* level = FindLevelDetails(name);
    if (!level || !level->IsOfStory())
        return 0;
    s_statuses[level - m_levelDetails] = status;
    return 1;
}

int32_t FE::GetLevelStatus(HASHNAME name)
{
    const LevelDetails* level = FindLevelDetails(name);
    return level ? s_statuses[level - m_levelDetails] : STATUS_NONE;
}
