/// The sound engine: plays cues of sound banks through DirectSound. The sound interface is its one client, and holds
/// the sound lock around every call.
#pragma once
#include <atomic>
#include <dsound.h>

#include "audio/formats.h"
#include "base/files/files.h"
#include "base/maths/maths.h"

/// A log line that names its operation.
#define SOUND_WARN(format, ...)                                                                                        \
    DEBUG_printf("%s(%d) : %s: WARNING: " format "\n", __FILE__, __LINE__, __func__ __VA_OPT__(, ) __VA_ARGS__)

// ---- Banks ----------------------------------------------------------------------------------------------------------

/// The waves of a ".wwb" file, in memory or still in the file. Cues find it by its name.
struct WaveBank {
    MEM_PTR<uint8_t> image;
    FILE_PTR file;  ///< Reads the image, when there is one.
    uint32_t size;
    uint32_t nameHash;
    uint32_t waveCount;
    MEM_PTR<WAVE_RECORD> waves;
    WaveBank* next;
};

std::unique_ptr<WaveBank> WaveBank_createStreamed(FILE_PTR file);
std::unique_ptr<WaveBank> WaveBank_createInMemory(MEM_PTR<uint8_t> image, uint32_t size);
void WaveBank_register(WaveBank* bank);
void WaveBank_unlink(WaveBank* bank);
void WaveBank_release(WaveBank* bank);  ///< Ends the cues that play from it.
WaveBank* WaveBank_find(uint32_t nameHash);

/// A sound with its first track.
struct SOUND : SOUND_RECORD {
    TRACK_RECORD track;
    uint32_t waves;  ///< Offset of the track's waves.
};
struct CUE : CUE_RECORD {
    uint32_t sounds;  ///< Offset of the numbers of its sounds.
};

/// A ".wsb" file.
struct SoundBankData {
    MEM_PTR<uint8_t> image;
    uint32_t soundCount, cueCount;
    MEM_PTR<SOUND> sounds;
    MEM_PTR<CUE> cues;
};

/// False for a file that points outside itself.
bool SoundBankData_create(MEM_PTR<uint8_t> image, uint32_t size, SoundBankData* bank);

void SoundBankData_free(SoundBankData* bank);

// ---- The listener. Changes wait for the commit ----------------------------------------------------------------------

void Listener_setPosition(const VEC3& position);
void Listener_setVelocity(const VEC3& velocity);
void Listener_setOrientation(const VEC3& front, const VEC3& top);
void Listener_commit();

// ---- Cues -----------------------------------------------------------------------------------------------------------

/// A sound that plays. Its buffer is a ring of two seconds, and one half is filled while the other is heard.
struct SoundCue {
    enum STATE : uint32_t { Free, Prepared, Playing, Stopping } state = Free;
    bool isPaused = false;
    SOUND* sound = nullptr;
    WaveBank* waveBank = nullptr;
    COM_PTR<IDirectSoundBuffer8> buffer;
    COM_PTR<IDirectSound3DBuffer8> place;  ///< Null for sounds without one.

    uint32_t halfSize = 0;
    uint32_t nextHalf = 0;        ///< To be filled next.
    uint32_t filled[2] = {};      ///< Bytes of sound, not silence, in each half.
    uint32_t start = 0, end = 0;  ///< The wave in its file.
    uint32_t position = 0;        ///< The next byte to be read.
    uint8_t silence = 0;
    bool isLooping = false, hasEnded = false;

    int32_t volume = 0;  ///< Hundredths of a decibel, without the category's.
    int32_t fadeStep = 0, fadeTarget = 0;
};

constexpr uint32_t SOUND_CUES = 96, CATEGORY_SLOTS = 17, CATEGORY_ALL = 255;

struct XACTEngine {
    COM_PTR<IDirectSound8> device;
    COM_PTR<IDirectSound3DListener8> listener;
    SoundCue cues[SOUND_CUES];
    std::atomic<int32_t> categoryVolumes[CATEGORY_SLOTS];  ///< Hundredths of a decibel.
};
extern XACTEngine xact_engine;

HRESULT XACTEngineCreate(HWND window);
void XACTEngineClose();
void SOUND_FreeAllCues();
void XACTEngineDoWork();  ///< 60 times a second.

enum class BUFFER_MODE { Any, Stereo, Placed };
HRESULT IXACTSoundBank_Prepare(SoundBankData* bank, int32_t cueIndex, BUFFER_MODE mode, SoundCue** cue);
HRESULT IXACTSoundBank_Play(SoundCue* cue, const VEC3& position);
HRESULT IXACTSoundBank_Stop(SoundCue* cue, bool immediate);  ///< Else with the sound's fade.
HRESULT IXACTSoundBank_PauseSoundCue(SoundCue* cue, bool pause);
void IXACTSoundSource_SetPosition(SoundCue* cue, const VEC3& position);
void Cue_setFrequencyScale(SoundCue* cue, float scale);
void Cue_randomizePitch(SoundCue* cue);  ///< Nothing for a sound without a pitch range.

void Category_clear();  ///< All at full volume.
void Category_setVolume(int32_t volume, uint32_t category);
int32_t Category_getVolume(uint32_t category);

void Cue_updateStream(SoundCue* cue);  ///< Fills the half that is not heard, and stops the buffer in one that is silent.
void Cue_release(SoundCue* cue);
void SOUND_ReleaseCueChannel(const SoundCue* cue);  ///< The interface forgets the cue.
