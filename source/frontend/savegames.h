/// Stands in until the real thing is there: nothing is saved.
/// Saved games: three slots, a file each.
#pragma once

namespace FE_Profile {
/// Gives the player what the chosen saved game holds, once. For his start in a level.
inline void ApplySelectedSlot() {}
inline bool AutoSave()
{
    return false;
}
}  // namespace FE_Profile
