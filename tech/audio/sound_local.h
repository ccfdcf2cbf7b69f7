/// The state of the sound interface. Everything in it but the switch is touched with the lock held.
#pragma once
#include "audio/engine.h"
#include "audio/sound.h"
#include "base/threads/threads.h"

struct SOUND_BANK {
    char name[32];
    uint32_t nameHash;
    uint32_t memory;  ///< Bytes of its files that lie in memory.
    std::unique_ptr<WaveBank> waves;
    SoundBankData sounds;
};

struct SOUND_CHANNEL {
    enum PAUSE { Playing, PausedSingly, PausedWithAll };

    uint32_t handle = SOUND_NONE;  ///< Its index, and above it a number that no other sound has.
    SOUND_BANK* bank = nullptr;
    SoundCue* cue = nullptr;         ///< Null: the channel is free.
    const VEC3* followed = nullptr;  ///< Where the sound goes, if it moves.
    PAUSE pause = Playing;
};

constexpr uint32_t SOUND_CHANNELS = 96, SOUND_PLACED_CHANNELS = 64, SOUND_BANKS = 50;
constexpr const char* SOUND_POOL = "sound_pool";

struct SOUND_STATE {
    bool isEnabled;
    bool isInitialised;
    SOUND_CHANNEL channels[SOUND_CHANNELS];
    uint32_t sequence;
    SOUND_BANK* banks[SOUND_BANKS];
    uint32_t usage;  ///< Bytes of all banks.
    int32_t reverb = -1;
    void* poolMemory;
    MUTEX* lock;
    THREAD* thread;
};
extern SOUND_STATE sound_state;

void SOUND_Lock();  ///< Nothing before there is a lock.
void SOUND_Unlock();
void SOUND_Free(void* block);  ///< What the sound system has allocated.
void DoTick();                 ///< What the sound thread does 60 times a second.
void SOUND_tickChannels();  ///< Sounds follow their positions.
void SOUND_StopBankChannels(const SOUND_BANK* bank);
