/// The texts that code shows, by their numbers in the language's databases (data/ui/text). Tables have their own: the
/// levels, the weapons, the keys.
#pragma once
#include <cstdint>

/// The databases of a language that the game loads: sections of its text. The last one names keys.
constexpr const char* TEXT_DATABASES[] = {"GLOBAL",  "MENUS", "OPTIONS", "CONTROLS", "SAVEGAME", "LEVEL", "HUD",
                                          "WEAPONS", "HINTS", "PC",      "XBOX",     "PS2",      "WARN",  "DEBUG",
                                          "KEYBOARD"};

namespace TEXTS {
enum NUMBER : int32_t {
    // ---- Menus ----
    ON = 4,
    OFF = 5,
    UNLISTED_LEVEL = 6,
    LOADING = 12,
    ESCAPE_KEY = 505,
    NO_KEY = 590,

    // ---- Questions ----
    ARE_YOU_SURE = 20,
    NOT_BROUGHT_BACK = 63,  ///< What is deleted.
    HOW_TO_ANSWER = 144,
    LEAVE_STAY_SAVE = 500,
    RESTART_CANCEL = 501,
    GO_ON = 702,

    // ---- Saved games ----
    SAVE_GAME = 265,
    LOAD_GAME = 266,
    SLOT_0 = 453,
    SLOT_1 = 454,
    SLOT_2 = 455,
    EMPTY_SLOT = 456,
    NOTHING_SAVED = 701,
    DISK_FAULT = 705,

    // ---- What the player can do: how, and what ----
    ACTION_KEY = 153,  ///< With the keyboard. The pad has a text for doors, and one for things.
    ACTION_PAD_DOOR = 457,
    ACTION_PAD_THING = 451,
    HOLD_ACTION = 450,
    SWAP_KEY = 152,
    SWAP_PAD = 449,
    FINISH_KEY = 387,
    MOUNT_KEY = 452,
    OPEN_DOOR = 289,
    FINISH_WOUNDED = 439,
    MOUNT_GUN = 427,
    TAKE_HEALTH = 440,
    IN_EXCHANGE = 643,
    BELOW_DEED = 645,
    BELOW_GUN = 652,

    // ---- What the player has got, and what he meets ----
    CHECKPOINT = 84,
    DOOR_LOCKED = 386,
    HEALTH = 441,
    ARMOUR = 443,
    SLOW_MOTION = 426,
    TOOK_ROUNDS = 434,
    TAKEN = 445,
    GUN_FULL = 503,
    TOOK_SECOND_GUN = 428,
};
}  // namespace TEXTS
