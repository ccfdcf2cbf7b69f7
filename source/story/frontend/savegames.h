/// Saved games: three slots, a file each, "SaveGame\GAME 1.dat". A file holds a record, its CRC and a version; what is
/// damaged does not load. Whatever happens while one is written, it stays whole.
#pragma once
#include "display/textnames.h"
#include "player/playersave.h"

class OVERLAY;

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
constexpr int32_t SLOTS = 3, NAME_SIZE = 128;
SAVE_SLOT& GetSlot(int32_t index);
void ReadSlots();  ///< From the files. A slot without a good one is empty.

/// The files that are there, by the names of their slots. False: there is no other.
bool FindFirstSaveGame(char (&name)[NAME_SIZE]);
bool FindNextSaveGame(char (&name)[NAME_SIZE]);
void EndFind();

/// The player, his level and his settings as they are now. Without a level when the table of levels doesn't have it:
/// such a game could not be loaded.
SAVE_RECORD MakeRecord();
/// False: slot and file keep what they had. So does a record without a level.
bool Write(SAVE_SLOT& slot, const SAVE_RECORD& record);
/// By the name of its slot. False: there is no such file, or it is damaged; then the record stays as it is.
bool Load(const char* name, SAVE_RECORD& record);
bool ReadSaveFile(const char* folder, const char* name, SAVE_RECORD& record);  ///< As Load, from another folder.
void TellNotSaved(int32_t reason = TEXTS::DISK_FAULT);  ///< 0: without one.
void DeletePrompt(SAVE_SLOT& slot);              ///< Asks first. Does nothing for an empty slot.
bool DeletePromptCallback(OVERLAY& prompt);
bool HaveSlotsChanged();  ///< Since the last call.

/// The slot that a new game of the player goes on from: the next start of a level gives him what it holds.
void Select(SAVE_SLOT* slot);
void StartNewGame();  ///< Nothing is saved by itself until the player has chosen a slot.
}  // namespace FE_SaveGame

namespace FE_Profile {
bool AutoSave();           ///< Into the slot last loaded or saved. False: there is none, or it fails and is forgotten.
bool ApplySelectedSlot();  ///< Makes it the game's last checkpoint, once. False: no slot is selected.
}  // namespace FE_Profile
