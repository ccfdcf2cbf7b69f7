/// The list of levels. The settings say which can be chosen, before the list is made.
#pragma once
#include "base/ini/ini.h"

namespace FE_LevelSelect {
/// 0: can be chosen; 2: is not shown; others: is shown only, as all are at first. The level by the name of its folder;
/// returns whether it is in the list.
int32_t SetLevelState(const char* name, int32_t state);
extern const INIFILE_KEYWORD SETTINGS[6];  ///< The section "levelselect".
}  // namespace FE_LevelSelect
