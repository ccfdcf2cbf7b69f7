/// The front end, which knows the game's levels: not built yet.
#pragma once
#include <cstdint>

#include "base/debug/debug.h"

struct FE_LEVEL_DETAILS;

namespace FE {
inline int32_t SetLevelStatus(const char*, int32_t) { return 0; }
// Null means that no level follows. The type is only declared here, so its contents cannot be read
// through this header.
inline const FE_LEVEL_DETAILS* GetNextLevel() { return nullptr; }
inline void StartLevelFromDetails(const FE_LEVEL_DETAILS*, int32_t) {}
inline void StartLevel(const char* name)
{
    // Without a table every name counts as missing: the call logs it and starts nothing.
    DEBUG_printf("%s: WARNING: Level '%s' does not exist in FE::m_levelDetails table\n", "FE::StartLevel", name);
}
inline bool IsLevelInBackground() { return false; }
}  // namespace FE
namespace FE_LevelSelect {
inline int32_t SetLevelState(const char*, int32_t) { return 0; }
}
namespace LanguageSelect {
inline void LoadDatabase() {}
}
