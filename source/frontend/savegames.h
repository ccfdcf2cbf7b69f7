/// Saved games: three slots, a file each, "SaveGame\GAME 1.dat". A file holds a record, its CRC and a version; what is
/// damaged does not load. Whatever happens while one is written, it stays whole.
#pragma once
#include "player/playersave.h"

/// As it lies in the file.
struct SAVE_RECORD {
    int32_t spare = 0;
    uint32_t level = 0;  ///< The name's hash; 0: the slot is empty.
    PLAYER_SAVE player;
    int32_t musicVolume = 0, effectsVolume = 0;  ///< Percent.
    int32_t invertsY = 0, rumbles = 0;
    int16_t difficulty = 0, detail = 0;
    float mouseSensitivity = 0;
};
static_assert(sizeof(SAVE_RECORD) == 164);

struct SAVE_SLOT {
    int32_t nameText;  ///< The same in every language: the file is called so.
    SAVE_RECORD record;
    bool isDamaged = false;  ///< There is a file, but it did not load.
};

namespace FE_SaveGame {
constexpr int32_t SLOTS = 3;
SAVE_SLOT& GetSlot(int32_t index);
void ReadSlots();  ///< From the files. A slot without a good one is empty.

bool Write(SAVE_SLOT& slot, const SAVE_RECORD& record);  ///< False: slot and file keep what they had.
void TellNotSaved();                                     ///< And why that may be.
void DeletePrompt(SAVE_SLOT& slot);                      ///< Asks first. Does nothing for an empty slot.
bool HaveSlotsChanged();                                 ///< Since the last call.

/// The slot that a new game of the player goes on from: the next start of a level gives him what it holds.
void Select(SAVE_SLOT* slot);
void StartNewGame();  ///< Nothing is saved by itself until he has chosen a slot.
}  // namespace FE_SaveGame

namespace FE_Profile {
bool HasSlot();            ///< The player has loaded or saved one since his game began.
bool IsSaved();            ///< That slot holds his last checkpoint.
bool AutoSave();           ///< Into that slot. False: there is none, or nothing was written.
bool ApplySelectedSlot();  ///< Makes it the game's last checkpoint, once. False: no slot is selected.
}  // namespace FE_Profile
