#include "mixer.h"

#include "output.h"

#include <algorithm>
#include <cmath>
#include <cstring>
#include <mutex>
#include <new>
#include <utility>

namespace {

/// Gains slide over one block, and the samples of a block stay in the processor's cache.
constexpr uint32_t BLOCK = 256;
constexpr uint64_t ONE_FRAME = uint64_t{1} << 32;

struct MIXER {
    std::recursive_mutex lock;
    std::vector<VOICE*> playing;
    float tails[2 * BLOCK] = {};  ///< Of voices that were stopped: cut off at once, they would click.
    int users = 0;
    bool isManual = false;
} s_mixer;

using LOCK = std::scoped_lock<std::recursive_mutex>;

/// Held for every look at a voice: what should have been heard by now is mixed first.
class PRESENT
{
public:
    PRESENT() : m_lock(s_mixer.lock) { OUTPUT_catchUp(); }

private:
    LOCK m_lock;
};

/// Moves the beginning of the tails into the samples.
void takeTails(float* samples, uint32_t frames)
{
    std::copy_n(s_mixer.tails, 2 * frames, samples);
    float* const rest = std::copy(s_mixer.tails + 2 * frames, std::end(s_mixer.tails), s_mixer.tails);
    std::fill(rest, std::end(s_mixer.tails), 0.f);
}

/// Where many loud sounds meet, their peaks are rounded: cut off, they would rattle.
float roundPeak(float sample)
{
    constexpr float KNEE = 0.9f, ROOM = 1 - KNEE;
    const float beyond = std::abs(sample) - KNEE;
    return beyond > 0 ? std::copysign(KNEE + ROOM * beyond / (beyond + ROOM), sample) : sample;
}

void mix(float* samples, uint32_t frames)
{
    const LOCK lock(s_mixer.lock);
    for (uint32_t done = 0; done < frames; done += BLOCK) {
        float* const block = samples + size_t{2} * done;
        const uint32_t length = std::min(BLOCK, frames - done);
        takeTails(block, length);
        VOICE::MixPlaying(s_mixer.playing, block, length);
    }
    std::transform(samples, samples + size_t{2} * frames, samples, roundPeak);
}

}  // namespace

void MIXER_open()
{
    if (s_mixer.users++ > 0)
        return;
    std::ranges::fill(s_mixer.tails, 0.f);
    if (!s_mixer.isManual)
        OUTPUT_open(mix);
}

void MIXER_close()
{
    if (--s_mixer.users == 0)
        OUTPUT_close();
}

void MIXER_render(float* samples, uint32_t frames)
{
    if (!s_mixer.isManual)
        OUTPUT_close();
    s_mixer.isManual = true;
    mix(samples, frames);
}

VOICE::VOICE(const WAVEFORMATEX& format, uint32_t size)
    : m_frameSize(format.nBlockAlign),
      m_frames(size / format.nBlockAlign),
      m_bits(format.wBitsPerSample),
      m_mixRun(RUN_getMixer(format.nChannels, format.wBitsPerSample)),
      m_memory(new (std::nothrow) uint8_t[size_t{m_frames + 1} * m_frameSize])
{
    m_run.memory = m_memory.get();
    SetRate(format.nSamplesPerSec);
}

void VOICE::Play(bool isLooping)
{
    const PRESENT present;
    m_isLooping = isLooping;
    if (std::exchange(m_isPlaying, true))
        return;
    m_run.gain = m_run.position > 0 ? GAIN{0, 0} : m_wantedGain;  // What goes on slides in; what begins has its own way.
    s_mixer.playing.push_back(this);
}

void VOICE::Stop()
{
    const PRESENT present;
    if (!m_isPlaying)
        return;
    const uint64_t position = m_run.position;
    const GAIN gain = std::exchange(m_wantedGain, GAIN{0, 0});
    Mix(s_mixer.tails, BLOCK);
    m_run.position = position;
    m_run.gain = m_wantedGain = gain;
    m_isPlaying = false;
    std::erase(s_mixer.playing, this);
}

bool VOICE::IsPlaying() const
{
    const PRESENT present;
    return m_isPlaying;
}

uint32_t VOICE::GetPosition() const
{
    const PRESENT present;
    return static_cast<uint32_t>(m_run.position >> 32) * m_frameSize;
}

void VOICE::SetRate(uint32_t framesPerSecond)
{
    const PRESENT present;
    m_run.step = framesPerSecond * ONE_FRAME / MIXER_RATE;
}

void VOICE::SetGain(const GAIN& gain)
{
    const PRESENT present;
    // One gain that is no number would silence everything.
    const bool isNumber = std::isfinite(gain.left) && std::isfinite(gain.right);
    m_wantedGain = isNumber ? gain : GAIN{0, 0};
    if (!m_isPlaying)
        m_run.gain = m_wantedGain;
}

uint32_t VOICE::SetLimit(uint32_t frames)
{
    const PRESENT present;
    m_framesLeft = frames;
    return std::exchange(m_framesWaited, 0);
}

void VOICE::MixPlaying(std::vector<VOICE*>& voices, float* samples, uint32_t frames)
{
    for (VOICE* voice : voices)
        voice->Mix(samples, frames);
    std::erase_if(voices, [](const VOICE* voice) { return !voice->m_isPlaying; });
}

void VOICE::Mix(float* samples, uint32_t frames)
{
    const auto length = static_cast<float>(frames);
    m_run.change = {(m_wantedGain.left - m_run.gain.left) / length, (m_wantedGain.right - m_run.gain.right) / length};
    const uint64_t end = m_frames * ONE_FRAME;
    while (frames > 0 && m_isPlaying && m_framesLeft > 0) {
        const uint64_t left = (end - m_run.position + m_run.step - 1) / m_run.step;
        const auto count = static_cast<uint32_t>(std::min<uint64_t>(std::min(frames, m_framesLeft), left));
        if (m_run.position + count * m_run.step > end - ONE_FRAME)
            SetFrameAfterLast();
        m_mixRun(m_run, samples, count);
        m_framesLeft -= m_framesLeft == ~0u ? 0 : count;
        samples += 2 * count;
        frames -= count;
        if (m_run.position >= end) {
            m_run.position = m_isLooping ? m_run.position % end : 0;
            m_isPlaying = m_isLooping;
        }
    }
    m_framesWaited += m_isPlaying ? frames : 0;
    m_run.gain = m_wantedGain;
}

/// The samples behind the last frame lead back to the first, or to silence.
void VOICE::SetFrameAfterLast()
{
    uint8_t* const after = m_memory.get() + size_t{m_frames} * m_frameSize;
    if (m_isLooping)
        memcpy(after, m_memory.get(), m_frameSize);
    else
        memset(after, m_bits == 8 ? 0x80 : 0, m_frameSize);
}
