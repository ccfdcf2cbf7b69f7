/// Stands in until the real thing is there: there is no table, and every level can be started by its folder.
/// The front end's knowledge of the game's levels: their order in the story, and how they are started.
#pragma once
#include "levels/level.h"

namespace FE {
struct LevelDetails;

inline int32_t SetLevelStatus(const char*, int32_t) { return 0; }
inline const LevelDetails* GetNextLevel() { return nullptr; }  ///< Of the story; null after the last one.
inline bool StartLevelFromDetails(const LevelDetails*, int32_t) { return false; }
inline bool StartLevel(const char* name)  ///< False: there is no such level.
{
    return LEVEL::SetLevel(name, 1, LEVEL_NORMAL);
}
inline bool IsLevelInBackground() { return false; }  ///< It is only seen behind the menus.
inline void LevelOpen() {}
inline void ClearCurrentLevel() {}  ///< When a level closes.
}  // namespace FE

namespace FE_LevelSelect {
inline int32_t SetLevelState(const char*, int32_t) { return 0; }
}
namespace LanguageSelect {
inline void LoadDatabase() {}  ///< The texts of the title record's language.
}
