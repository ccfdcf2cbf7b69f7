// Sounds that play, and their handles.
#include <algorithm>
#include <cmath>
#include <cstring>
#include <span>

#include "audio/sound_local.h"
#include "base/debug/debug.h"

namespace {

/// Holds the lock while there is sound.
class SOUND_LOCK
{
public:
    // Called without a test, so that the destructor's unlock has its match. Whether there is sound
    // is asked through the bool, with the lock already held.
    SOUND_LOCK() { SOUND_Lock(); }
    ~SOUND_LOCK() { SOUND_Unlock(); }
    // A copy would unlock a second time.
    SOUND_LOCK(const SOUND_LOCK&) = delete;
    SOUND_LOCK& operator=(const SOUND_LOCK&) = delete;
    explicit operator bool() const { return sound_state.isEnabled; }
};

bool IsVectorValid(const VEC3& vector)
{
    // Infinite values are refused as well as NaN.
    if (std::isfinite(vector.x) && std::isfinite(vector.y) && std::isfinite(vector.z))
        return true;
    SOUND_WARN("NAN passed in vector!");
    return false;
}

/// The channel that the handle was given for, which may have ended since. Null when another sound has it now.
SOUND_CHANNEL* findChannel(uint32_t handle)
{
    // The low byte is the channel's index and the rest a sequence number. Handle 0x503 means
    // channel 3, and it stops matching once that channel is given out with another number.
    const uint32_t index = handle & 0xFF;
    const bool isValid = index < SOUND_CHANNELS && sound_state.channels[index].handle == handle;
    return isValid ? &sound_state.channels[index] : nullptr;
}

/// Null while sound is off, too.
SOUND_CHANNEL* findPlayingChannel(uint32_t handle)
{
    SOUND_CHANNEL* channel = findChannel(handle);
    // A channel keeps its handle after its sound has ended, so the cue tells whether there is
    // still something to control.
    return sound_state.isEnabled && channel && channel->cue ? channel : nullptr;
}

/// Those for sounds with a place come first.
SOUND_CHANNEL* findFreeChannel(bool isPlaced)
{
    const std::span all(sound_state.channels);
    // The two parts do not help each other out: a sound with a place gets no channel when its own
    // part is full, even if plain ones are free.
    const auto range = isPlaced ? all.first(SOUND_PLACED_CHANNELS) : all.subspan(SOUND_PLACED_CHANNELS);
    // A channel without a cue is free.
    const auto channel = std::ranges::find(range, nullptr, &SOUND_CHANNEL::cue);
    return channel == range.end() ? nullptr : &*channel;
}

// Gives the channel a new handle, which makes the previous one invalid. The channel still counts
// as free until the caller sets its cue.
SOUND_CHANNEL* SOUND_AllocChannel(bool isPlaced)
{
    SOUND_CHANNEL* channel = findFreeChannel(isPlaced);
    if (!channel)
        return nullptr;
    // Index 3 and sequence 5 give 5 << 8 | 3, which is 0x503.
    const auto index = static_cast<uint32_t>(channel - sound_state.channels);
    *channel = {.handle = index | sound_state.sequence++ << 8};
    return channel;
}

// Prepares a cue, finds a channel for it and starts it. The caller holds the lock and has checked
// bank and index.
uint32_t play(SOUND_BANK* bank, int32_t cueIndex, BUFFER_MODE mode, const VEC3& position, const VEC3* followed)
{
    SoundCue* cue;
    if (FAILED(IXACTSoundBank_Prepare(&bank->sounds, cueIndex, mode, &cue))) {
        SOUND_WARN("IXACTSoundBank_Prepare failed");
        return SOUND_NONE;
    }
    // The cue decides, not the mode that was asked for: only one with a 3D interface needs a valid
    // position and a channel of the first part.
    const bool isPlaced = cue->place != nullptr;
    SOUND_CHANNEL* channel = !isPlaced || IsVectorValid(position) ? SOUND_AllocChannel(isPlaced) : nullptr;
    if (!channel) {
        SOUND_WARN("No free channels");
        // Prepare has already taken a cue record and a buffer, so a cue that will not play must be
        // stopped here.
        IXACTSoundBank_Stop(cue, true);
        return SOUND_NONE;
    }
    channel->bank = bank;
    channel->cue = cue;
    channel->followed = followed;
    if (SUCCEEDED(IXACTSoundBank_Play(cue, position)))
        return channel->handle;
    SOUND_WARN("IXACTSoundBank_Play failed");
    IXACTSoundBank_Stop(cue, true);
    return SOUND_NONE;
}

// The channel must have a cue, which the callers test.
void StopChannel(const SOUND_CHANNEL& channel, bool immediate)
{
    if (FAILED(IXACTSoundBank_Stop(channel.cue, immediate)))
        SOUND_WARN("IXACTSoundBank_Stop failed");
}

void StopSound(uint32_t handle, bool immediate)
{
    const SOUND_LOCK lock;
    if (!lock)
        return;
    if (handle == SOUND_NONE)
        DEBUG_printf("StopSound: WARNING : Sound handle is invalid\n");
    // One loop serves both a single handle and SOUND_ALL. The handle of a sound that has ended
    // matches nothing, and that is no error.
    for (const SOUND_CHANNEL& channel : sound_state.channels)
        if (channel.cue && (handle == SOUND_ALL || handle == channel.handle))
            StopChannel(channel, immediate);
}

void setPause(SOUND_CHANNEL* channel, SOUND_CHANNEL::PAUSE pause)
{
    const bool isPaused = pause != SOUND_CHANNEL::Playing;
    if (FAILED(IXACTSoundBank_PauseSoundCue(channel->cue, isPaused)))
        SOUND_WARN("IXACTSoundBank_PauseSoundCue(%s) failed", isPaused ? "TRUE" : "FALSE");
    // Noted even when the call fails, so that the matching resume still finds the channel.
    channel->pause = pause;
}

void changeAllPauses(SOUND_CHANNEL::PAUSE from, SOUND_CHANNEL::PAUSE to)
{
    // The lock lives as long as the whole if statement, and so covers the loop.
    if (const SOUND_LOCK lock; lock)
        for (SOUND_CHANNEL& channel : sound_state.channels)
            if (channel.cue && channel.pause == from)
                setPause(&channel, to);
}

}  // namespace

uint32_t SOUND_Play3DSound(SOUND_BANK* bank, int32_t cue, const VEC3* position, bool follow)
{
    const SOUND_LOCK lock;
    if (!lock)
        return SOUND_NONE;
    if (cue == -1 || !bank) {
        SOUND_WARN("%s", cue == -1 ? "Sound Index is invalid" : "SoundBank is invalid");
        return SOUND_NONE;
    }
    // To follow, the channel keeps the caller's pointer and not a copy. The vector must therefore
    // live until the sound has ended.
    return play(bank, cue, BUFFER_MODE::Placed, *position, follow ? position : nullptr);
}

uint32_t SOUND_PlayStereoSound(SOUND_BANK* bank, int32_t cue)
{
    const SOUND_LOCK lock;
    if (!lock)
        return SOUND_NONE;
    if (cue == -1 || !bank) {
        DEBUG_printf("SOUND_PlayStereoSound: WARNING : %s\n",
                     cue == -1 ? "Sound Index is invalid." : "Sound Bank is NULL");
        return SOUND_NONE;
    }
    // So many plain sounds at once are nothing to complain about.
    if (!findFreeChannel(false))
        return SOUND_NONE;
    // In this mode the cue gets no place, so the position is not checked.
    return play(bank, cue, BUFFER_MODE::Stereo, {0, 0, 0}, nullptr);
}

uint32_t SOUND_SetPosition(uint32_t handle, const VEC3* position)
{
    const SOUND_LOCK lock;
    if (!lock)
        return SOUND_NONE;
    const SOUND_CHANNEL* channel = findChannel(handle);
    if (!channel) {
        SOUND_WARN("Bad sound handle passed (%x)", handle);
        return SOUND_NONE;
    }
    if (!IsVectorValid(*position)) {
        SOUND_WARN("Sound position contains a NaN");
        return SOUND_NONE;
    }
    // If the sound follows a vector, the next SOUND_tickChannels moves it back there.
    IXACTSoundSource_SetPosition(channel->cue, *position);
    return handle;
}

void SOUND_StopSound(uint32_t handle)
{
    StopSound(handle, false);
}

void SOUND_StopSoundImmediate(uint32_t handle)
{
    StopSound(handle, true);
}

// Stops at once, because the cues point to sounds inside this bank. It takes no lock, unlike the
// calls for single sounds.
void SOUND_StopBankChannels(const SOUND_BANK* bank)
{
    for (const SOUND_CHANNEL& channel : sound_state.channels)
        if (channel.cue && channel.bank == bank)
            StopChannel(channel, true);
}

void SOUND_PauseIndividualSound(uint32_t handle)
{
    const SOUND_LOCK lock;
    if (SOUND_CHANNEL* channel = findPlayingChannel(handle))
        setPause(channel, SOUND_CHANNEL::PausedSingly);
}

void SOUND_ResumeIndividualSound(uint32_t handle)
{
    const SOUND_LOCK lock;
    SOUND_CHANNEL* channel = findPlayingChannel(handle);
    // A sound that was paused with all the others is left alone here.
    if (channel && channel->pause == SOUND_CHANNEL::PausedSingly)
        setPause(channel, SOUND_CHANNEL::Playing);
}

void SOUND_PauseAllSound()
{
    // Reaches the sounds that have a channel now; one that starts later is not paused by it.
    changeAllPauses(SOUND_CHANNEL::Playing, SOUND_CHANNEL::PausedWithAll);
}

void SOUND_ResumeAllSound()
{
    changeAllPauses(SOUND_CHANNEL::PausedWithAll, SOUND_CHANNEL::Playing);
}

void SOUND_RandomizePitch(uint32_t handle)
{
    const SOUND_LOCK lock;
    if (const SOUND_CHANNEL* channel = findPlayingChannel(handle))
        Cue_randomizePitch(channel->cue);
}

// Paused sounds are passed over, and the scale is not kept here for them.
void SOUND_SetFrequencyScale(float scale)
{
    if (const SOUND_LOCK lock; lock)
        for (const SOUND_CHANNEL& channel : sound_state.channels)
            if (channel.cue && channel.pause == SOUND_CHANNEL::Playing)
                Cue_setFrequencyScale(channel.cue, scale);
}

uint32_t SOUND_GetCurrentSample(uint32_t handle)
{
    const SOUND_LOCK lock;
    const SOUND_CHANNEL* channel = findPlayingChannel(handle);
    if (!channel)
        return 0;
    IDirectSoundBuffer8* buffer = channel->cue->buffer.get();
    uint16_t sample;
    DWORD position, size;
    void* memory;
    buffer->GetCurrentPosition(&position, nullptr);
    // Only two bytes at the play position are locked, and a shorter piece than that counts as a
    // failure.
    if (FAILED(buffer->Lock(position, sizeof sample, &memory, &size, nullptr, nullptr, 0)) || size != sizeof sample)
        return 0xFFFF;
    memcpy(&sample, memory, sizeof sample);
    buffer->Unlock(memory, size, nullptr, 0);
    // One more than the sample, so that silence gives 1 and differs from 0, which means that
    // nothing plays.
    return sample + 1u;
}

bool SOUND_IsCategoryPlaying(uint32_t category)
{
    const SOUND_LOCK lock;
    // False while sound is off. Paused sounds do not count as playing.
    return lock && std::ranges::any_of(sound_state.channels, [category](const SOUND_CHANNEL& channel) {
        return channel.cue && channel.pause == SOUND_CHANNEL::Playing && channel.cue->sound->category == category;
    });
}

// Moves the sounds that follow something to where it is now. It takes no lock of its own.
void SOUND_tickChannels()
{
    for (const SOUND_CHANNEL& channel : sound_state.channels) {
        if (!channel.cue || !channel.followed)
            continue;
        // With a bad position the sound stays where it was last.
        if (IsVectorValid(*channel.followed))
            IXACTSoundSource_SetPosition(channel.cue, *channel.followed);
        else
            SOUND_WARN("Trackable position is a NAN!");
    }
}

// Frees the channel of a cue but leaves its handle until the channel is given out again. A cue may
// have no channel, as when play found none free.
void SOUND_ReleaseCueChannel(const SoundCue* cue)
{
    const auto channel = std::ranges::find(sound_state.channels, cue, &SOUND_CHANNEL::cue);
    if (channel != std::end(sound_state.channels))
        channel->cue = nullptr;
}
