#include "sound.h"

#include <mmsystem.h>

#include <algorithm>

namespace {

constexpr WAVEFORMATEX FORMAT = {.wFormatTag = WAVE_FORMAT_PCM,
                                 .nChannels = MOVIE_SOUND::CHANNELS,
                                 .nSamplesPerSec = MIXER_RATE,
                                 .nBlockAlign = 2 * MOVIE_SOUND::CHANNELS,
                                 .wBitsPerSample = 16};

double getSystemTime()
{
    LARGE_INTEGER count, frequency;
    QueryPerformanceCounter(&count);
    QueryPerformanceFrequency(&frequency);
    return static_cast<double>(count.QuadPart) / static_cast<double>(frequency.QuadPart);
}

}  // namespace

MOVIE_SOUND::MOVIE_SOUND()
    : m_voice(FORMAT, FRAMES * FORMAT.nBlockAlign), m_samples(reinterpret_cast<int16_t*>(m_voice.GetMemory()))
{
    MIXER_open();
    std::fill_n(m_samples, size_t{FRAMES} * CHANNELS, int16_t{0});
}

/// Counts what has been heard, and silences it: the ring comes round.
void MOVIE_SOUND::Update()
{
    const int64_t position = m_voice.GetPosition() / FORMAT.nBlockAlign;
    for (; m_heard % FRAMES != position; ++m_heard)
        std::fill_n(GetFrame(m_heard), CHANNELS, int16_t{0});
    // Should the program stall, the ring must not come round unseen.
    if (const uint32_t missed = m_voice.SetLimit(FRAMES / 10 * 9))
        Skip(missed);
}

/// The movie has gone on, unheard: what was written comes so much earlier, or not at all.
void MOVIE_SOUND::Skip(int64_t frames)
{
    constexpr int16_t SILENCE[CHANNELS] = {};
    for (int64_t frame = m_heard; frame < m_written; ++frame)
        std::copy_n(frame + frames < m_written ? GetFrame(frame + frames) : SILENCE, CHANNELS, GetFrame(frame));
    m_start -= frames;
    m_written -= frames;
}

void MOVIE_SOUND::Play()
{
    GetTime();  // The time in which it did not play does not count.
    m_voice.Play(true);
}

void MOVIE_SOUND::Restart()
{
    Update();
    for (; m_written > m_heard; --m_written)
        std::fill_n(GetFrame(m_written - 1), CHANNELS, int16_t{0});
    m_start = m_written = m_heard;
    m_time = 0;
}

double MOVIE_SOUND::GetTime()
{
    // A sound card takes samples in steps. Between them the system's clock goes on.
    constexpr double STEP = 0.022;
    Update();
    const double heard = static_cast<double>(m_heard - m_start) / MIXER_RATE;
    const double now = getSystemTime(), passed = m_voice.IsPlaying() ? now - m_systemTime : 0;
    m_systemTime = now;
    return m_time = std::clamp(m_time + passed, heard, heard + STEP);
}

double MOVIE_SOUND::GetTimeLeft()
{
    Update();
    return static_cast<double>(m_written - m_heard) / MIXER_RATE;
}

void MOVIE_SOUND::Write(const int16_t* samples, uint32_t frames)
{
    for (; frames > 0; --frames, ++m_written, samples += CHANNELS) {
        if (m_written >= m_heard)
            std::copy_n(samples, CHANNELS, GetFrame(m_written));
    }
}
