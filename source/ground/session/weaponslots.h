/// The places for what a character carries: his arsenal has them, and the HUD shows the player's.
#pragma once
#include <cstdint>

namespace WEAPON_SLOTS {
enum SLOT : int32_t {
    NO_SLOT = -1,
    HELD_SLOTS = 3,  ///< So many come first, for what his hands hold.
    THROWN_SLOT = 3,
    MOUNTED_SLOT = 4,  ///< The heavy gun that he stands behind.
    SLOTS
};
}  // namespace WEAPON_SLOTS
