/// The front end's knowledge of the game's levels: their order in the story, and how they are started. A level that is
/// not listed can be played, too; nothing follows it.
///
///     FE::StartLevelFromDetails(FE::GetLevelDetails(0), 1);   // the first level; its request, the next step loads it
#pragma once
#include <cstdint>

#include "base/containers/hashname.h"
#include "levels/level.h"

namespace FE {

struct LevelDetails {
    const char *code, *folder;
    int32_t button;  ///< In the list of levels.
    int32_t nameText, timeText;
    int32_t mission;  ///< 1 is the first of the story; -1: no part of it.
    HASHNAME name = HASHNAME(code);

    bool IsOfStory() const { return mission > 0; }
};
constexpr int32_t LEVELS = 19;

const LevelDetails* GetLevelDetails(int32_t index);   ///< In the story's order; null outside of the table.
const LevelDetails* FindLevelDetails(HASHNAME name);  ///< Null: it is not in the table.
const LevelDetails* GetCurrentLevel();                ///< Asked for last; null before the first one.
const LevelDetails* GetListedLevel();                 ///< Null also when the table doesn't have the current one.
const LevelDetails* GetNextLevel();                   ///< Of the story; null after the last one.

// ---- All return whether there is such a level, and change nothing when there is none ----
bool StartLevel(const char* path);
bool StartLevelFromDetails(const LevelDetails* level, int32_t section, LEVEL_MODE mode = LEVEL_NORMAL);

/// The one that is seen behind the menus, if none is there already; null: that of the harbour. Returns it, or null when
/// there is no such level.
const LevelDetails* StartFrontEndLevel(const LevelDetails* level = nullptr);

bool IsLevelInBackground();  ///< It is only seen behind the menus.
void CloseMenus();           ///< The next level is played, whoever has asked for it.
/// Whoever asked for the level: it is the current one now. The section "frontend" of its ini file says which part of it
/// the menus show.
void LevelOpen();
void ClearCurrentLevel();    ///< When a level closes.

/// How far a level is built, as the list of levels shows it. Both take the name of a level's folder, and return whether
/// they know it.
enum LEVEL_STATUS : int32_t { STATUS_NONE, STATUS_GEOMETRY, STATUS_FIRST_PASS, STATUS_ALPHA };
int32_t SetLevelStatus(const char* name, int32_t status);
int32_t GetLevelStatus(HASHNAME name);

}  // namespace FE
