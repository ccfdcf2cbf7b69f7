/// Stands in until the real thing is there: nobody has any.
/// The player's own keys, which he chooses in the options.
#pragma once

namespace FE_ControlRedefine {
/// Puts them in place of those of the control file. False: there are none.
inline bool Load()
{
    return false;
}
inline void RefreshKeyGlyphs() {}
}  // namespace FE_ControlRedefine
