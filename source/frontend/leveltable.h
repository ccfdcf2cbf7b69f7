/// Stands in for the front end, which knows the game's levels.
#pragma once
#include <cstdint>

#include "levels/level.h"

struct FE_LEVEL_DETAILS;

namespace FE {
inline int32_t SetLevelStatus(const char*, int32_t) { return 0; }
inline const FE_LEVEL_DETAILS* GetNextLevel() { return nullptr; }
inline void StartLevelFromDetails(const FE_LEVEL_DETAILS*, int32_t) {}
inline bool StartLevel(const char* name)  ///< False: there is no such level.
{
    return LEVEL::SetLevel(name, 1, LEVEL_NORMAL);
}
inline bool IsLevelInBackground() { return false; }
}  // namespace FE
namespace FE_LevelSelect {
inline int32_t SetLevelState(const char*, int32_t) { return 0; }
}
namespace LanguageSelect {
inline void LoadDatabase() {}
}
