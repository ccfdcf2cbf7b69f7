/*
 * Carries the mixed sound out of the program. OUTPUT_open picks the way: with a WAV file or in a
 * driven program no card is opened, and without a card OUTPUT_catchUp pulls frames from the source
 * by the program's clock. With a card, SDL's thread pulls them through feedCard, and
 * OUTPUT_catchUp does nothing. All of this shares s_output, where no source means closed and card
 * 0 means none.
 */
#include "output.h"

#include "mixer.h"

#include <SDL.h>
#include <algorithm>
#include <cmath>
#include <cstdlib>
#include <drive.h>
#include <fcntl.h>
#include <unistd.h>

namespace {

// Written to the file byte for byte, so order and sizes of the fields are the format itself. The
// first size leaves out its own eight bytes: 36 while there is no data.
struct WAVE_HEADER {
    char riff[4] = {'R', 'I', 'F', 'F'};
    uint32_t riffSize = sizeof(WAVE_HEADER) - 8;
    char wave[8] = {'W', 'A', 'V', 'E', 'f', 'm', 't', ' '};
    uint32_t formatSize = 16;
    uint16_t format = 1, channels = 2;
    uint32_t rate = MIXER_RATE, bytesPerSecond = MIXER_RATE * 4;
    uint16_t frameSize = 4, bits = 16;
    char data[4] = {'d', 'a', 't', 'a'};
    uint32_t dataSize = 0;
};
static_assert(sizeof(WAVE_HEADER) == 44);

/// A file of sound that is complete after each write, because the program may end at any time.
class WAVE_FILE
{
public:
    explicit WAVE_FILE(const char* name)
    {
        // Without a name m_file stays -1, and IsOpen tells the others that no file is wanted.
        if (!name || !*name)
            return;
        m_file = open(name, O_RDWR | O_CREAT | O_TRUNC | O_CLOEXEC, 0666);
        if (m_file < 0 || pwrite(m_file, &m_header, sizeof m_header, 0) != sizeof m_header) {
            OutputDebugStringA("CORVATH_SOUND: the file cannot be written\n");
            ExitProcess(2);
        }
    }
    bool IsOpen() const { return m_file >= 0; }
    void Write(const float* samples, uint32_t frames);

private:
    int m_file = -1;
    WAVE_HEADER m_header;
};

constexpr uint32_t BLOCK = 1024;

// Opened while the layer is loaded, because the program changes its working folder first of all.
WAVE_FILE s_file(std::getenv("CORVATH_SOUND"));

struct OUTPUT {
    OUTPUT_SOURCE source;
    SDL_AudioDeviceID card;
    int64_t start;  ///< On the program's clock.
    int64_t done;   ///< Frames since then.
} s_output;

void WAVE_FILE::Write(const float* samples, uint32_t frames)
{
    // Room for one BLOCK: callers may not pass more frames.
    int16_t integers[2 * BLOCK];
    // Full scale, 1.0, would become 32768, one too many for 16 bits; -1.0 fits exactly. The
    // mixer's rounded peaks stay within these two.
    std::transform(samples, samples + 2 * frames, integers,
                   [](float sample) { return static_cast<int16_t>(std::lrint(std::min(sample * 32768, 32767.f))); });
    const auto size = static_cast<uint32_t>(frames * sizeof(int16_t) * 2);
    if (pwrite(m_file, integers, size, sizeof m_header + m_header.dataSize) != static_cast<ssize_t>(size))
        return;
    // The header grows only after its data is written, so it never promises more than is there.
    // After a failed write the next block takes the same place.
    m_header.riffSize += size;
    m_header.dataSize += size;
    [[maybe_unused]] const ssize_t written = pwrite(m_file, &m_header, sizeof m_header, 0);
}

void feedCard(void*, Uint8* bytes, int size)
{
    s_output.source(reinterpret_cast<float*>(bytes), static_cast<uint32_t>(size) / sizeof(float[2]));
}

SDL_AudioDeviceID openCard()
{
    if (SDL_InitSubSystem(SDL_INIT_AUDIO) != 0)
        return 0;
    // No changes to this format are allowed, so SDL converts for the card and feedCard can count
    // on stereo floats.
    const SDL_AudioSpec wanted = {
        .freq = MIXER_RATE, .format = AUDIO_F32SYS, .channels = 2, .samples = BLOCK, .callback = feedCard};
    return SDL_OpenAudioDevice(nullptr, 0, &wanted, nullptr, 0);
}

int64_t framesByClock()
{
    LARGE_INTEGER now, frequency;
    QueryPerformanceCounter(&now);
    QueryPerformanceFrequency(&frequency);
    // Multiplied first: at 10 MHz, 10000 ticks give 48 frames, where dividing first would give
    // none. Counting from the start keeps rounding from adding up.
    return (now.QuadPart - s_output.start) * MIXER_RATE / frequency.QuadPart;
}

}  // namespace

void OUTPUT_open(OUTPUT_SOURCE source)
{
    LARGE_INTEGER now;
    QueryPerformanceCounter(&now);
    s_output = {.source = source, .start = now.QuadPart};
    if (s_file.IsOpen() || DRIVE_isOn())
        return;
    s_output.card = openCard();
    if (s_output.card)
        SDL_PauseAudioDevice(s_output.card, 0);
    else
        OutputDebugStringA("There is no sound card to play on: sounds run in silence\n");
}

void OUTPUT_close()
{
    // SDL waits here for a running callback, which still needs the source; only then is it
    // cleared.
    if (s_output.card)
        SDL_CloseAudioDevice(s_output.card);
    s_output = {};
}

void OUTPUT_catchUp()
{
    if (!s_output.source || s_output.card)
        return;
    float samples[2 * BLOCK];
    // What is due is read once and taken in blocks: 2500 frames go as 1024, 1024 and 452.
    for (int64_t due = framesByClock(); s_output.done < due;) {
        const auto frames = static_cast<uint32_t>(std::min<int64_t>(due - s_output.done, BLOCK));
        s_output.source(samples, frames);
        if (s_file.IsOpen())
            s_file.Write(samples, frames);
        s_output.done += frames;
    }
}
