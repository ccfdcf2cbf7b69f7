#include "frontend/savegames.h"

#include <cstdio>
#include <utility>

#include "base/files/bytereader.h"
#include "base/files/files.h"
#include "base/input/pads.h"
#include "base/startup/title.h"
#include "base/strings/strings.h"
#include "controls/control.h"
#include "frontend/leveltable.h"
#include "interface/overlay.h"
#include "interface/screens.h"
#include "player/game.h"
#include "player/playersave.h"
#include "session/settings.h"
#include "session/state.h"
#include "text/language.h"

namespace {

constexpr uint32_t VERSION = 1;
constexpr char FOLDER[] = "SaveGame\\";

/// What a file consists of.
struct PLAYER_SAVE_FILE {
    SAVE_RECORD record;
    uint32_t crc, version;
};
static_assert(sizeof(PLAYER_SAVE_FILE) == 172);

struct SAVE_STATE {
    SAVE_SLOT slots[FE_SaveGame::SLOTS];
    SAVE_SLOT* selected;  ///< The next start of a level restores it.
    SAVE_SLOT* used;      ///< Last loaded or saved.
    SAVE_SLOT* doomed;    ///< The player is asked about it.
    bool haveChanged;
    int32_t nextToFind;
};
constinit SAVE_STATE s_save = {.slots = {{TEXTS::SLOT_0, {}}, {TEXTS::SLOT_1, {}}, {TEXTS::SLOT_2, {}}}};

/// Without texts the slots have names, too: they must not share a file.
void getName(const SAVE_SLOT& slot, char (&name)[FE_SaveGame::NAME_SIZE])
{
    if (const char16_t* text = LANGUAGE_findString(slot.nameText))
        UNICODE_unicode2ascii(text, name, sizeof name);
    else
        std::snprintf(name, sizeof name, "GAME %d", static_cast<int>(&slot - s_save.slots) + 1);
}

void makePath(const SAVE_SLOT& slot, char (&path)[FILE_MAX_FILENAME])
{
    char name[FE_SaveGame::NAME_SIZE];
    getName(slot, name);
    std::snprintf(path, sizeof path, "%s%s.dat", FOLDER, name);
}

}  // namespace

SAVE_SLOT& FE_SaveGame::GetSlot(int32_t index)
{
    return s_save.slots[index];
}

void FE_SaveGame::ReadSlots()
{
    for (SAVE_SLOT& slot : s_save.slots) {
        slot.record = {};
        slot.isDamaged = false;
        char path[FILE_MAX_FILENAME];
        makePath(slot, path);
        FILE_removeDrafts(path);
    }
    char found[NAME_SIZE], name[NAME_SIZE];
    for (bool isFound = FindFirstSaveGame(found); isFound; isFound = FindNextSaveGame(found)) {
        for (SAVE_SLOT& slot : s_save.slots) {
            getName(slot, name);
            if (!STRING_isSame(name, found))
                continue;
            slot.isDamaged = !Load(name, slot.record);
            if (slot.isDamaged)
                DEBUG_printf("SAVE: '%s%s.dat' is damaged\n", FOLDER, name);
        }
    }
    EndFind();
}

bool FE_SaveGame::FindFirstSaveGame(char (&name)[NAME_SIZE])
{
    EndFind();
    return FindNextSaveGame(name);
}

/// No other file can be loaded.
bool FE_SaveGame::FindNextSaveGame(char (&name)[NAME_SIZE])
{
    while (s_save.nextToFind < SLOTS) {
        const SAVE_SLOT& slot = s_save.slots[s_save.nextToFind++];
        char path[FILE_MAX_FILENAME];
        makePath(slot, path);
        if (!FILE_exists(path))
            continue;
        getName(slot, name);
        DEBUG_printf("%s(%d): %s: %s\n", __FILE__, __LINE__, "FE_SaveGame::FindNextSaveGame", name);
        return true;
    }
    return false;
}

void FE_SaveGame::EndFind()
{
    s_save.nextToFind = 0;
}

SAVE_RECORD FE_SaveGame::MakeRecord()
{
    const FE::LevelDetails* level = FE::GetListedLevel();
    return {.level = level ? level->name.value : 0,
            .player = MAIN_getGame()->GetPlayerSave(),
            .musicVolume = g_settings.musicVolume,
            .effectsVolume = g_settings.effectsVolume,
            .invertsY = CONTROL_getInvertY(),
            .rumbles = INPUT_padIsRumbleEnabled(),
            .difficulty = static_cast<int16_t>(REG_getDifficulty()),
            .detail = static_cast<int16_t>(REG_getDetailLevel()),
            .mouseSensitivity = CONTROL_getMouseSensitivity()};
}

bool FE_SaveGame::Write(SAVE_SLOT& slot, const SAVE_RECORD& record)
{
    if (!record.level)
        return false;
    const PLAYER_SAVE_FILE file = {record, CRC_calc(&record, sizeof record), VERSION};
    char path[FILE_MAX_FILENAME];
    makePath(slot, path);
    if ((!DIR_exists("SaveGame") && !DIR_create("SaveGame")) || !FILE_replace(path, std::as_bytes(std::span(&file, 1))))
        return false;
    slot.record = record;
    s_save.used = &slot;
    s_save.haveChanged = true;
    return true;
}

bool FE_SaveGame::Load(const char* name, SAVE_RECORD& record)
{
    return ReadSaveFile(FOLDER, name, record);
}

bool FE_SaveGame::ReadSaveFile(const char* folder, const char* name, SAVE_RECORD& record)
{
    char path[FILE_MAX_FILENAME];
    std::snprintf(path, sizeof path, "%s%s.dat", folder, name);
    PLAYER_SAVE_FILE file;
    if (FILE_loadAt(path, &file, sizeof file) != sizeof file || file.version != VERSION ||
        file.crc != CRC_calc(&file.record, sizeof file.record))
        return false;
    record = file.record;
    return true;
}

void FE_SaveGame::TellNotSaved(int32_t reason)
{
    auto* notice = new OVERLAY([](OVERLAY& overlay) { return overlay.GetAnswer() == OVERLAY::None; });
    notice->SetLine1(TEXTS::NOTHING_SAVED);
    if (reason)
        notice->SetLine2(reason);
    notice->SetOptions(TEXTS::GO_ON);
}

bool FE_SaveGame::HaveSlotsChanged()
{
    return std::exchange(s_save.haveChanged, false);
}

void FE_SaveGame::Select(SAVE_SLOT* slot)
{
    s_save.selected = slot;
    if (slot)
        s_save.used = slot;
}

void FE_SaveGame::StartNewGame()
{
    s_save.selected = s_save.used = nullptr;
}

// ---- The game that is played ----------------------------------------------------------------------------------------

/// The settings stay as the slot has them, if its file is still there.
bool FE_Profile::AutoSave()
{
    if (!s_save.used)
        return false;
    const SAVE_RECORD now = FE_SaveGame::MakeRecord();
    SAVE_RECORD record = s_save.used->record.level ? s_save.used->record : now;
    record.player = now.player;
    record.level = now.level;
    if (FE_SaveGame::Write(*s_save.used, record))
        return true;
    s_save.used = nullptr;
    return false;
}

bool FE_Profile::ApplySelectedSlot()
{
    const SAVE_SLOT* slot = std::exchange(s_save.selected, nullptr);
    if (!slot || !slot->record.level)
        return false;
    MAIN_getGame()->GetPlayerSave() = slot->record.player;
    return true;
}

// ---- Deleting -------------------------------------------------------------------------------------------------------

namespace {

void deleteSlot(SAVE_SLOT& slot)
{
    char path[FILE_MAX_FILENAME];
    makePath(slot, path);
    if (!FILE_delete(path))
        return;
    slot.record = {};
    if (s_save.used == &slot)
        s_save.used = nullptr;
}

}  // namespace

bool FE_SaveGame::DeletePromptCallback(OVERLAY& prompt)
{
    const OVERLAY::ANSWER answer = prompt.GetAnswer();
    if (answer != OVERLAY::First && answer != OVERLAY::Second)
        return true;
    if (answer == OVERLAY::First)
        deleteSlot(*s_save.doomed);
    s_save.haveChanged = true;
    return false;
}

void FE_SaveGame::DeletePrompt(SAVE_SLOT& slot)
{
    const FE::LevelDetails* level = FE::FindLevelDetails(HASHNAME(slot.record.level));
    if (!level || UIManager::GetOverlay())
        return;
    s_save.doomed = &slot;
    auto* prompt = new OVERLAY(DeletePromptCallback);
    char16_t line[256], key[64];
    UNICODE_snprintf(line, std::size(line), u"Delete previous save file. %s", LANGUAGE_getString(TEXTS::NOT_BROUGHT_BACK));
    prompt->SetLine(0, line);
    UNICODE_snprintf(line, std::size(line), u"%s \"%s\"", LANGUAGE_getString(slot.nameText),
                     LANGUAGE_getString(level->nameText));
    prompt->SetLine(1, line);
    const auto& bindings = CONTROL_getRecord(0).bindings;
    const auto getKeys = [&](CONTROL_ACTION action) {
        return CONTROL_bindingToText(bindings[static_cast<int32_t>(action)]);
    };
    UNICODE_snprintf(key, std::size(key), u"%s", getKeys(CONTROL_ACTION::ACCEPT));  // the next text takes its place
    UNICODE_snprintf(line, std::size(line), u"%s DELETE %s CANCEL", key, getKeys(CONTROL_ACTION::CANCEL));
    prompt->SetLine(2, line);
}
