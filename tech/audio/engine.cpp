/*
 * Plays a fixed pool of cues through DirectSound and carries them forward tick by tick.
 * IXACTSoundBank_Play turns a prepared cue into a playing one; after that XACTEngineDoWork refills
 * its ring buffer, advances its fade and sets its volume until the buffer is found silent, and
 * then empties the slot. A stop only halts the buffer or starts a falling fade, and a tick frees
 * the cue. 3D settings are deferred, so they take effect together at Listener_commit.
 */
#include "audio/engine.h"

#include <algorithm>

#include "base/debug/debug.h"

constinit XACTEngine xact_engine;

namespace {

constexpr int32_t FADE_FLOOR = -3500;  ///< Hundredths of a decibel, where every fade begins or ends.
constexpr int32_t HALF_VOLUME = 600;   ///< What sounds without the full-volume mark lose.
constexpr int32_t TICKS_PER_SECOND = 60;

/// A failure is told.
bool succeeds(HRESULT result, const char* call)
{
    if (FAILED(result))
        SOUND_WARN("%s failed %x", call, result);
    return SUCCEEDED(result);
}

// Categories 0 to 4 have slots of their own, and higher numbers share the last one, so 5 and 200
// both read slot 16. The slots are atomic because SOUND_SetCategoryVolume writes them without
// taking the lock.
std::atomic<int32_t>& categoryVolume(uint32_t category)
{
    return xact_engine.categoryVolumes[category < 5 ? category : CATEGORY_SLOTS - 1];
}

void applyVolume(const SoundCue* cue)
{
    // Both parts are attenuations and simply add: a cue at -800 in a category at -1200 is set to
    // -2000. The clamp keeps the sum within what SetVolume accepts.
    const int32_t volume = categoryVolume(cue->sound->category) + cue->volume;
    cue->buffer->SetVolume(std::clamp<int32_t>(volume, DSBVOLUME_MIN, DSBVOLUME_MAX));
}

/// Falls or rises to the target within the time, but never so slowly that it would not end.
int32_t fadeStep(int32_t way, uint32_t milliseconds)
{
    // At least one tick, so that a very short time cannot divide by zero. A way of 2700 in 500 ms
    // gives 30 ticks of 90.
    const int64_t ticks = std::max<int64_t>(1, int64_t{milliseconds} * TICKS_PER_SECOND / 1000);
    const auto step = static_cast<int32_t>(way / ticks);
    // The division gives 0 when the way is shorter than the number of ticks. A way of exactly 0
    // gives -10, so a stop that begins right at the floor still counts as falling and ends in
    // fade.
    return step != 0 ? step : way > 0 ? 10 : -10;
}

void startVolume(SoundCue* cue)
{
    const int32_t target = cue->sound->volume - (cue->sound->isFullVolume ? 0 : HALF_VOLUME);
    cue->volume = cue->fadeTarget = target;
    cue->fadeStep = 0;
    // What is softer than the start of every fade begins as it is.
    if (cue->sound->track.fadeInTime != 0 && target > FADE_FLOOR) {
        cue->volume = FADE_FLOOR;
        cue->fadeStep = fadeStep(target - FADE_FLOOR, cue->sound->track.fadeInTime);
    }
    applyVolume(cue);
}

// A step may overshoot, so the volume is set to the target once it is reached or passed. The sign
// of the step tells the two kinds of fade apart: only a falling one stops the buffer, which tick
// then notices.
void fade(SoundCue* cue)
{
    cue->volume += cue->fadeStep;
    const bool isFalling = cue->fadeStep < 0;
    if (isFalling ? cue->volume > cue->fadeTarget : cue->volume < cue->fadeTarget)
        return;
    cue->volume = cue->fadeTarget;
    cue->fadeStep = 0;
    if (isFalling)
        cue->buffer->Stop();
}

bool isHeard(const SoundCue* cue)
{
    DWORD status;
    cue->buffer->GetStatus(&status);
    return status & DSBSTATUS_PLAYING;
}

void tick(SoundCue* cue)
{
    if (cue->state == SoundCue::Prepared)
        DEBUG_printf("Cock!\n");
    // A paused cue has a stopped buffer too, so it is left out here; otherwise the test below
    // would take it for finished and release it.
    const bool isPlaying = cue->state == SoundCue::Playing && !cue->isPaused;
    if (isPlaying) {
        Cue_updateStream(cue);
        if (cue->fadeStep != 0)
            fade(cue);
        // Set on every tick, not only during a fade, so that a changed category volume reaches the
        // cues that already play.
        applyVolume(cue);
    }
    if ((isPlaying || cue->state == SoundCue::Stopping) && !isHeard(cue))
        Cue_release(cue);
}

}  // namespace

HRESULT XACTEngineCreate(HWND window)
{
    IDirectSound8* device = nullptr;
    if (const HRESULT result = DirectSoundCreate8(nullptr, &device, nullptr); FAILED(result)) {
        SOUND_WARN("DirectSoundCreate8 failed %x", result);
        return E_FAIL;
    }
    // Stored before anything else can fail, so that XACTEngineClose releases the device on the
    // error paths below.
    xact_engine.device.reset(device);
    device->SetCooperativeLevel(window, DSSCL_NORMAL);

    const DSBUFFERDESC description = {.dwSize = sizeof description, .dwFlags = DSBCAPS_PRIMARYBUFFER | DSBCAPS_CTRL3D};
    IDirectSoundBuffer* primary;
    if (const HRESULT result = device->CreateSoundBuffer(&description, &primary, nullptr); FAILED(result)) {
        SOUND_WARN("CreateSoundBuffer failed %x", result);
        XACTEngineClose();
        return E_FAIL;
    }
    const HRESULT result = DSOUND_query(primary, IID_IDirectSound3DListener8, xact_engine.listener);
    // The listener interface holds its own reference, so the primary buffer's first one can be
    // given back whether or not the query succeeded.
    primary->Release();
    if (FAILED(result)) {
        SOUND_WARN("QueryInterface IID_IDirectSound3DListener8 failed %x", result);
        XACTEngineClose();
        return E_FAIL;
    }
    Category_clear();
    return DS_OK;
}

void SOUND_FreeAllCues()
{
    for (SoundCue& cue : xact_engine.cues)
        Cue_release(&cue);
}

// Cues and listener belong to the device and must go before it.
void XACTEngineClose()
{
    SOUND_FreeAllCues();
    xact_engine.listener.reset();
    xact_engine.device.reset();
}

void XACTEngineDoWork()
{
    for (SoundCue& cue : xact_engine.cues)
        tick(&cue);
}

HRESULT IXACTSoundBank_Play(SoundCue* cue, const VEC3& position)
{
    const SOUND& sound = *cue->sound;
    if (cue->place && !succeeds(cue->place->SetMode(sound.mode, DS3D_DEFERRED), "IDirectSound3DBuffer_SetMode")) {
        // The buffer was never started, so the next tick finds it silent and frees the slot.
        cue->state = SoundCue::Stopping;
        return E_FAIL;
    }
    // Comes before Play, so that a sound with a fade-in does not start with a moment at the wrong
    // volume.
    startVolume(cue);
    if (cue->place) {
        IXACTSoundSource_SetPosition(cue, position);
        succeeds(cue->place->SetMinDistance(sound.minimumDistance * sound.distanceScale, DS3D_DEFERRED),
                 "IDirectSound3DBuffer_SetMinDistance");
        succeeds(cue->place->SetMaxDistance(sound.maximumDistance * sound.distanceScale, DS3D_DEFERRED),
                 "IDirectSound3DBuffer_SetMaxDistance");
    }
    // Looping even for sounds that play once, because the buffer is a ring that is refilled while
    // it runs.
    succeeds(cue->buffer->Play(0, 0, DSBPLAY_LOOPING), "IDirectSoundBuffer_Play");
    cue->state = SoundCue::Playing;
    return DS_OK;
}

HRESULT IXACTSoundBank_Stop(SoundCue* cue, bool immediate)
{
    if (!cue || !cue->buffer) {
        SOUND_WARN("%s", cue ? "Cue is not playing" : "Passed a NULL Cue pointer");
        SOUND_WARN("function failed");
        return E_FAIL;
    }
    LONG heard;
    cue->buffer->GetVolume(&heard);
    const uint32_t time = cue->sound->track.fadeOutTime;
    // A paused sound is not ticked, and one below the floor has no way to fall.
    if (!immediate && time != 0 && !cue->isPaused && heard >= FADE_FLOOR) {
        // The state stays Playing, since tick advances fades only for playing cues. A fade-in
        // still under way is replaced by this fall.
        cue->fadeStep = fadeStep(FADE_FLOOR - heard, time);
        cue->fadeTarget = FADE_FLOOR;
        return DS_OK;
    }
    cue->buffer->Stop();
    cue->state = SoundCue::Stopping;
    return DS_OK;
}

// Fade step and target are left alone, so a fade halted by a pause goes on from the same volume
// after the resume.
HRESULT IXACTSoundBank_PauseSoundCue(SoundCue* cue, bool pause)
{
    if (!DEBUG_require(cue, "_pSoundCue", "Sound cue passed is NULL") ||
        !DEBUG_require(cue->buffer, "_pSoundCue->Buffer", "Sound cue has a NULL beffer pointer"))
        return E_FAIL;
    // One that was stopped while it was paused must not begin again.
    if (cue->state != SoundCue::Playing)
        return DS_OK;
    const bool isDone = pause ? succeeds(cue->buffer->Stop(), "IDirectSoundBuffer_Stop")
                              : succeeds(cue->buffer->Play(0, 0, DSBPLAY_LOOPING), "IDirectSoundBuffer_Play");
    cue->isPaused = pause;
    return isDone ? DS_OK : E_FAIL;
}

void IXACTSoundSource_SetPosition(SoundCue* cue, const VEC3& position)
{
    if (cue && cue->place)
        cue->place->SetPosition(position.x, position.y, position.z, DS3D_DEFERRED);
}

void Cue_setFrequencyScale(SoundCue* cue, float scale)
{
    // Scales the sound's own frequency, not the current one, so repeated calls do not add up. The
    // clamp comes before the cast because a negative or too large float has no defined value as a
    // DWORD.
    const float frequency = scale * static_cast<float>(cue->sound->frequency);
    cue->buffer->SetFrequency(static_cast<DWORD>(std::clamp(frequency, 0.f, 1e9f)));
}

// The interface is told while the cue still has its contents. The assignment then drops the
// buffers and marks the slot Free, so releasing a free slot does no harm.
void Cue_release(SoundCue* cue)
{
    if (cue->state != SoundCue::Free)
        SOUND_ReleaseCueChannel(cue);
    *cue = {};
}

void Category_clear()
{
    Category_setVolume(0, CATEGORY_ALL);
}

void Category_setVolume(int32_t volume, uint32_t category)
{
    if (category != CATEGORY_ALL) {
        categoryVolume(category) = volume;
        return;
    }
    for (std::atomic<int32_t>& slot : xact_engine.categoryVolumes)
        slot = volume;
}

int32_t Category_getVolume(uint32_t category)
{
    return categoryVolume(category);
}

void Listener_setPosition(const VEC3& position)
{
    xact_engine.listener->SetPosition(position.x, position.y, position.z, DS3D_DEFERRED);
}

void Listener_setVelocity(const VEC3& velocity)
{
    xact_engine.listener->SetVelocity(velocity.x, velocity.y, velocity.z, DS3D_DEFERRED);
}

void Listener_setOrientation(const VEC3& front, const VEC3& top)
{
    xact_engine.listener->SetOrientation(front.x, front.y, front.z, top.x, top.y, top.z, DS3D_DEFERRED);
}

void Listener_commit()
{
    xact_engine.listener->CommitDeferredSettings();
}
