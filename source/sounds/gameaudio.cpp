#include "sounds/gameaudio.h"

#include <cstdio>
#include <iterator>

#include "audio/sound.h"
#include "base/files/files.h"
#include "program/settings.h"

namespace {

constexpr uint32_t POOL_SIZE = 15 << 20;

constexpr struct { const char* name; bool isStreamed; } BANKS[] = {
    {"GLOBAL_EFFECTS", false}, {"STREAMS", true}, {"MUSICBANK", true}, {"CUTSCENES", true}, {"VEHICLE", true},
};
constinit SOUND_BANK* s_banks[std::size(BANKS)] = {};

}  // namespace

void AUDIO_setVolumes(int32_t effects, int32_t music)
{
    constexpr struct { uint32_t category; bool isMusic; } CATEGORIES[] = {
        {0, false}, {1, true}, {2, false}, {3, true}, {4, false}, {5, false},
    };
    for (const auto& [category, isMusic] : CATEGORIES)
        SOUND_SetCategoryVolume(category, isMusic ? music : effects);
}

void AUDIO_open()
{
    SOUND_SetEnabled(g_settings.audio);
    SOUND_Initialise(POOL_SIZE);
    AUDIO_setVolumes(g_settings.effectsVolume, g_settings.musicVolume);
    for (size_t i = 0; g_settings.audio && i < std::size(BANKS); ++i) {
        char path[FILE_MAX_FILENAME];
        std::snprintf(path, sizeof path, "AUDIO/%s", BANKS[i].name);
        s_banks[i] = BANKS[i].isStreamed ? SOUND_LoadStreamedBank(path) : SOUND_LoadBank(path);
    }
}

void AUDIO_close()
{
    for (SOUND_BANK*& bank : s_banks) {
        if (bank)
            SOUND_UnloadBank(bank);
        bank = nullptr;
    }
    SOUND_ShutDown();
}

// ---- Effects, rooms: stand in until the real thing is there ---------------------------------------------------------

void AUDIO_update(float) {}
void AUDIO::LevelOpen() {}
void AUDIO::LevelClose() {}
uint32_t AUDIO_startRepeatEffect(const AUDIO_PARAMS&, const VEC3&) { return 0; }
void AUDIO_extendRepeatEffect(uint32_t, bool, float) {}
void AUDIO_setRepeatEffectPosition(uint32_t, const VEC3&) {}
void AUDIO_stopRepeatEffect(uint32_t, bool) {}
bool AUDIO_isEffectHandleValid(uint32_t) { return false; }
void AUDIO_stopAllEffects() {}
void AUDIO_setLevelSoundsPlaying(bool, bool) {}
void AUDIO_swapCellSettings(HASHNAME, HASHNAME) {}
