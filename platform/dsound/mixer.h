/// What is heard: every playing voice, mixed into stereo at 48 kHz. Movies and DirectSound buffers play through here.
///
/// One of three clocks moves the sound on: the sound card; without one, or in a driven program, the program's own
/// clock; or a test that asks for samples by hand. Every call below sees the voices as they are at this clock's
/// present.
#pragma once
#include "run.h"

#include <dsound.h>

#include <cstdint>
#include <memory>
#include <vector>

constexpr uint32_t MIXER_RATE = 48000;

void MIXER_open();  ///< Each call needs a MIXER_close.
void MIXER_close();

/// For tests and benchmarks: from now on only this call moves the sound. Two floats a frame.
void MIXER_render(float* samples, uint32_t frames);

/// A ring of PCM frames. Its memory may be written at any time, also while it plays.
class VOICE
{
public:
    VOICE(const WAVEFORMATEX& format, uint32_t size);
    ~VOICE() { Stop(); }
    VOICE(const VOICE&) = delete;
    VOICE& operator=(const VOICE&) = delete;

    uint8_t* GetMemory() const { return m_memory.get(); }  ///< Null when there was no memory for it.
    uint32_t GetSize() const { return m_frames * m_frameSize; }

    void Play(bool isLooping);
    void Stop();  ///< Keeps the position.
    bool IsPlaying() const;
    uint32_t GetPosition() const;  ///< In bytes: the frame that is heard next.
    void SetRate(uint32_t framesPerSecond);
    void SetGain(const GAIN& gain);  ///< Slides there within milliseconds while it plays.
    /// After so many heard frames it waits, silent, for the next limit. Returns how long it has waited for this one.
    uint32_t SetLimit(uint32_t frames);

    /// Adds a block of every voice in the list, and drops those that have ended.
    static void MixPlaying(std::vector<VOICE*>& voices, float* samples, uint32_t frames);

private:
    void Mix(float* samples, uint32_t frames);
    void SetFrameAfterLast();

    const uint32_t m_frameSize, m_frames;
    const uint16_t m_bits;
    const RUN_MIXER m_mixRun;
    const std::unique_ptr<uint8_t[]> m_memory;  ///< One frame longer than the ring.
    bool m_isPlaying = false, m_isLooping = false;
    uint32_t m_framesLeft = ~0u, m_framesWaited = 0;
    RUN m_run = {.gain = {1, 1}};
    GAIN m_wantedGain = {1, 1};
};
