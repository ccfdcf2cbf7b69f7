// From a cue's name for a sound to a buffer that is filled while it plays.
#include <algorithm>
#include <cstring>

#include "audio/engine.h"
#include "base/debug/debug.h"

namespace {

/// 0 to 32767: the widest variation of a pitch, in hertz.
int32_t XACT_random()
{
    // The fixed start makes the sequence the same in each run.
    static uint32_t s_state = 1;
    // The product is meant to wrap around; with unsigned numbers that is well defined.
    s_state = s_state * 1103515245 + 12345;
    // The low bits of such a generator repeat after few steps, so higher ones are used.
    return static_cast<int32_t>(s_state >> 16 & 0x7FFF);
}

template<class Record>
Record recordAt(const SoundBankData& bank, uint32_t offset, uint32_t index)
{
    Record record;
    // Copied, since an offset from the file need not be aligned for the record. No bounds are
    // tested here: the offsets were checked when the bank was loaded.
    memcpy(&record, bank.image.get() + offset + size_t{index} * sizeof record, sizeof record);
    return record;
}

uint32_t pick(uint32_t count)
{
    // The count must not be 0, or this divides by zero. pickSound makes sure of that for sounds
    // and for waves.
    return static_cast<uint32_t>(XACT_random()) % count;
}

/// One of the cue's sounds. Null when the bank does not lead to one that has waves.
SOUND* pickSound(const SoundBankData& bank, int32_t cueIndex)
{
    // As unsigned, -1 becomes 4294967295, so one comparison refuses negative indices too.
    if (static_cast<uint32_t>(cueIndex) >= bank.cueCount)
        return nullptr;
    const CUE& cue = bank.cues.get()[cueIndex];
    if (cue.soundCount == 0)
        return nullptr;
    const auto number = recordAt<uint32_t>(bank, cue.sounds, pick(cue.soundCount));
    // Loading checked only where the number lies, not what it says.
    if (number >= bank.soundCount)
        return nullptr;
    SOUND* sound = bank.sounds.get() + number;
    return sound->trackCount > 0 && sound->track.waveCount > 0 ? sound : nullptr;
}

const WAVE_RECORD* findWave(const WaveBank& bank, uint32_t index)
{
    if (index >= bank.waveCount)
        return nullptr;
    const WAVE_RECORD* wave = bank.waves.get() + index;
    // These values come unchecked from the file. Later code divides by the frame size, which
    // cannot be 0 with these channels and bits.
    const bool isPlayable = (wave->channels == 1 || wave->channels == 2) && (wave->bits == 8 || wave->bits == 16) &&
                            wave->rate >= DSBFREQUENCY_MIN && wave->rate <= DSBFREQUENCY_MAX;
    // Added in 64 bits, so that a large offset cannot wrap around and seem to lie inside the bank.
    // This also keeps the 32-bit sum in openWave within range.
    return isPlayable && uint64_t{wave->offset} + wave->length <= bank.size ? wave : nullptr;
}

SoundCue* FindSpareSoundCue()
{
    const auto cue = std::ranges::find(xact_engine.cues, SoundCue::Free, &SoundCue::state);
    if (cue != std::end(xact_engine.cues))
        return &*cue;
    SOUND_WARN("FindSpareSoundCue failed");
    return nullptr;
}

bool createBuffer(SoundCue* cue, const WAVE_RECORD& wave, bool isPlaced)
{
    constexpr DWORD FLAGS = DSBCAPS_GLOBALFOCUS | DSBCAPS_CTRLFX | DSBCAPS_CTRLVOLUME | DSBCAPS_CTRLFREQUENCY;
    // Bytes for one sample of each channel: 2 channels of 16 bits make 4.
    const auto frameSize = static_cast<WORD>(wave.channels * wave.bits / 8);
    const WAVEFORMATEX format = {WAVE_FORMAT_PCM,       wave.channels, wave.rate,
                                 wave.rate * frameSize, frameSize,     wave.bits};
    // The buffer lasts two seconds, one for each half: 22050 Hz, mono, 16 bits give 44100 bytes a
    // second and 88200 in all. DirectSound does not allow 3D and panning in the same buffer, hence
    // the choice.
    const DSBUFFERDESC description = {.dwSize = sizeof description,
                                      .dwFlags = FLAGS | (isPlaced ? DSBCAPS_CTRL3D : DSBCAPS_CTRLPAN),
                                      .dwBufferBytes = 2 * format.nAvgBytesPerSec,
                                      .lpwfxFormat = &format};
    IDirectSoundBuffer* created = nullptr;
    const HRESULT result = xact_engine.device->CreateSoundBuffer(&description, &created, nullptr);
    if (FAILED(result)) {
        SOUND_WARN("IDirectSound8_CreateSoundBuffer failed 0x%x", result);
        return false;
    }
    DSOUND_query(created, IID_IDirectSoundBuffer8, cue->buffer);
    // The query took a reference of its own for cue->buffer, so the first one is given back.
    created->Release();
    cue->halfSize = format.nAvgBytesPerSec;
    return true;
}

/// A frequency from the track's range around the recorded one.
void setRandomPitch(SoundCue* cue)
{
    const TRACK_RECORD& track = cue->sound->track;
    // At 44100 Hz a unit is 36 after rounding down. A track from 0 to 100 then gives a range of
    // 3600, and a pitch from 44100 to 47699.
    const int64_t frequency = cue->sound->frequency, unit = frequency / 1200;
    const int64_t low = track.pitchDown * unit, range = track.pitchUp * unit - low;
    // Tested because a range of 0 cannot be a divisor; the pitch is then fixed at the lower limit.
    const int64_t pitch = frequency + low + (range > 0 ? XACT_random() % range : 0);
    cue->buffer->SetFrequency(static_cast<DWORD>(std::clamp<int64_t>(pitch, DSBFREQUENCY_ORIGINAL, DSBFREQUENCY_MAX)));
}

bool hasPitchRange(const SoundCue* cue)
{
    return cue->sound->track.pitchDown != 0 || cue->sound->track.pitchUp != 0;
}

/// Waves of two channels have no place, and neither have their sounds then.
void findPlace(SoundCue* cue)
{
    if (const HRESULT result = DSOUND_query(cue->buffer.get(), IID_IDirectSound3DBuffer8, cue->place); FAILED(result))
        SOUND_WARN("QueryInterface IID_IDirectSound3DBuffer8 failed %x", result);
    if (!hasPitchRange(cue))
        return;
    DWORD frequency;
    cue->buffer->GetFrequency(&frequency);
    // Read before the first change and kept with the sound, so that each new pitch varies around
    // the recorded one and not around the last.
    cue->sound->frequency = frequency;
    setRandomPitch(cue);
}

/// The next bytes of the wave; at its end it begins again, or silence follows. Returns the bytes that are not silence.
uint32_t readWave(SoundCue* cue, uint8_t* to, uint32_t size)
{
    BFILE* const file = cue->waveBank->file.get();
    uint32_t done = 0;
    while (done < size && !cue->hasEnded) {
        const uint32_t wanted = std::min(size - done, cue->end - cue->position);
        // All cues of a bank share one file, so its position may have been moved by another since
        // the last read.
        FILE_seek(file, static_cast<int32_t>(cue->position), FILE_FROM_START);
        const uint32_t read = FILE_read(file, to + done, static_cast<int32_t>(wanted));
        done += read;
        cue->position += read;
        // A looping wave of 100 bytes fills 250 as 100, 100 and 50. A read that brings nothing
        // ends the wave, or the loop would never finish.
        const bool isAtEnd = cue->position == cue->end;
        if (isAtEnd && cue->isLooping)
            cue->position = cue->start;
        else
            cue->hasEnded = isAtEnd || read == 0;
    }
    // Silence is not counted in the result, by which Cue_updateStream notices the end.
    memset(to + done, cue->silence, size - done);
    return done;
}

void fillHalf(SoundCue* cue, uint32_t half)
{
    void* memory;
    DWORD size;
    // Exactly one half is locked, which cannot wrap around the buffer's end, so no second piece is
    // asked for.
    cue->buffer->Lock(half * cue->halfSize, cue->halfSize, &memory, &size, nullptr, nullptr, 0);
    cue->filled[half] = readWave(cue, static_cast<uint8_t*>(memory), size);
    cue->buffer->Unlock(memory, size, nullptr, 0);
}

void openWave(SoundCue* cue, const WAVE_RECORD& wave)
{
    cue->start = cue->position = wave.offset;
    // Drops an incomplete last frame: 1003 bytes in frames of 4 end after 1000.
    cue->end = wave.offset + wave.length - wave.length % (wave.channels * wave.bits / 8);
    // An empty wave must count as ended from the start, since readWave would go round forever if
    // it looped.
    cue->hasEnded = cue->start == cue->end;
    // Samples of 8 bits are unsigned with their middle at 0x80; those of 16 bits are signed around
    // 0.
    cue->silence = wave.bits == 8 ? 0x80 : 0;

    // Sounds rely on it: the wave says whether the first second wraps, the track whether the later ones do.
    cue->isLooping = wave.loopLength != 0;
    fillHalf(cue, 0);
    // If the wave already ended in the first half, hasEnded stays set and this no longer makes it
    // loop.
    cue->isLooping = cue->sound->track.isLooping;
    cue->nextHalf = 1;
}

/// Null when there is no record or no buffer for the wave.
SoundCue* CreateSoundCueBuffer(BUFFER_MODE mode, const WAVE_RECORD& wave, SOUND* sound, WaveBank* waveBank)
{
    SoundCue* cue = FindSpareSoundCue();
    if (!cue)
        return nullptr;
    // Only with Any do the sound and the wave decide; the other modes settle it themselves.
    const bool isPlaced =
        mode == BUFFER_MODE::Placed || (mode == BUFFER_MODE::Any && sound->isPlaced && wave.channels == 1);
    if (!createBuffer(cue, wave, isPlaced))
        return nullptr;
    // Set only after the buffer exists, so that a failure before this leaves the record free for
    // the next sound.
    cue->state = SoundCue::Prepared;
    cue->sound = sound;
    cue->waveBank = waveBank;
    // Needs cue->sound, whose track has the range of pitches.
    if (isPlaced)
        findPlace(cue);
    openWave(cue, wave);
    return cue;
}

}  // namespace

// Goes from the cue to a random sound, from its track to a random wave, and from there to a bank
// and a filled buffer. On failure the cue is null.
HRESULT IXACTSoundBank_Prepare(SoundBankData* bank, int32_t cueIndex, BUFFER_MODE mode, SoundCue** cue)
{
    *cue = nullptr;
    SOUND* sound = pickSound(*bank, cueIndex);
    if (!sound) {
        SOUND_WARN("Cue %d leads to no sound", cueIndex);
        return E_FAIL;
    }
    const auto reference = recordAt<WAVE_REFERENCE>(*bank, sound->waves, pick(sound->track.waveCount));
    // Looked up for each sound by the hash of its name, so the wave bank may be registered after
    // the sound bank was loaded.
    WaveBank* waveBank = WaveBank_find(reference.bankName);
    if (!waveBank)
        return E_FAIL;
    const WAVE_RECORD* wave = findWave(*waveBank, reference.wave);
    if (!wave) {
        SOUND_WARN("Cue %d leads to no wave that can be played", cueIndex);
        return E_FAIL;
    }
    *cue = CreateSoundCueBuffer(mode, *wave, sound, waveBank);
    if (!*cue) {
        SOUND_WARN("No free cue available");
        return E_FAIL;
    }
    return DS_OK;
}

void Cue_randomizePitch(SoundCue* cue)
{
    if (hasPitchRange(cue))
        setRandomPitch(cue);
}

// Refills the half that is not being heard. It must run more than once a second, the length of a
// half, or old data is heard again.
void Cue_updateStream(SoundCue* cue)
{
    DWORD position = 0;
    cue->buffer->GetCurrentPosition(&position, nullptr);
    const uint32_t heard = position < cue->halfSize ? 0 : 1;
    // At the start half 0 is heard and nextHalf is 1, so half 1 is filled and nextHalf becomes 0.
    // Nothing more happens until the position enters half 1, when half 0 is filled anew.
    if (heard != cue->nextHalf) {
        fillHalf(cue, cue->nextHalf);
        cue->nextHalf = heard;
    }
    // The half being heard has nothing of the wave, so the rest was played in the one before.
    if (!cue->filled[heard])
        cue->buffer->Stop();
}
