/// "entities.ini" in the level's folder places the level's entities. The editor hands over texts of the same form.
///
///     [furniture crate12]       ; the kind, and the entity's name
///     refname = crate
///     pos = 2, 5.5, 0
#pragma once
#include <string_view>

namespace LEVELFILES {
void LevelOpen();
void ReadFile(const char* fileName);
void ProcessText(std::string_view text);
}  // namespace LEVELFILES
