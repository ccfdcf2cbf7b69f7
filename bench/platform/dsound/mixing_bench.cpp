// 96 voices at 48 kHz, as in a busy level: effects of several rates around the listener, and stereo sounds.
#include <cmath>
#include <cstring>

#include "bench/support/comparison.h"
#include "platform/dsound/mixer.h"

#if __has_include(<AL/alext.h>)
#include <AL/al.h>
#include <AL/alc.h>
#include <AL/alext.h>
#endif

namespace {

constexpr uint32_t VOICES = 96, MONO_VOICES = 64, FRAMES = MIXER_RATE / 100;

struct SOUND {
    uint32_t rate;
    uint16_t channels;
    std::vector<int16_t> samples;

    uint32_t size() const { return static_cast<uint32_t>(samples.size() * sizeof(int16_t)); }
};

SOUND makeSound(uint32_t number)
{
    constexpr uint32_t RATES[] = {22050, 44100, 32000, 48000};
    SOUND sound{RATES[number % 4], static_cast<uint16_t>(number < MONO_VOICES ? 1 : 2), {}};
    sound.samples.resize(size_t{2} * sound.rate * sound.channels);
    for (size_t i = 0; i < sound.samples.size(); ++i)
        sound.samples[i] = static_cast<int16_t>(300 * std::sin(static_cast<double>(i) * 0.01 * (number + 1)));
    return sound;
}

void mixOurs(benchmark::State& state)
{
    float output[2 * FRAMES];
    MIXER_render(output, FRAMES);
    std::unique_ptr<VOICE> voices[VOICES];
    for (uint32_t i = 0; i < VOICES; ++i) {
        const SOUND sound = makeSound(i);
        const auto frameSize = static_cast<WORD>(sound.channels * sizeof(int16_t));
        const WAVEFORMATEX format = {WAVE_FORMAT_PCM, sound.channels, sound.rate, sound.rate * frameSize, frameSize, 16};
        voices[i] = std::make_unique<VOICE>(format, sound.size());
        memcpy(voices[i]->GetMemory(), sound.samples.data(), sound.size());
        voices[i]->SetGain({0.5f, 0.25f});
        voices[i]->Play(true);
    }
    for (auto _ : state)
        MIXER_render(output, FRAMES);
}

#if __has_include(<AL/alext.h>)
template<class Function>
Function find(const char* name)
{
    return reinterpret_cast<Function>(alcGetProcAddress(nullptr, name));
}

void playInOpenAl(uint32_t number)
{
    const SOUND sound = makeSound(number);
    ALuint buffer, source;
    alGenBuffers(1, &buffer);
    alBufferData(buffer, sound.channels == 1 ? AL_FORMAT_MONO16 : AL_FORMAT_STEREO16, sound.samples.data(),
                 static_cast<ALsizei>(sound.size()), static_cast<ALsizei>(sound.rate));
    alGenSources(1, &source);
    alSourcei(source, AL_BUFFER, static_cast<ALint>(buffer));
    alSourcei(source, AL_LOOPING, AL_TRUE);
    alSource3f(source, AL_POSITION, 1, 0, 1);
    alSourcePlay(source);
}

void mixOpenAl(benchmark::State& state)
{
    const auto render = find<LPALCRENDERSAMPLESSOFT>("alcRenderSamplesSOFT");
    ALCdevice* device = find<LPALCLOOPBACKOPENDEVICESOFT>("alcLoopbackOpenDeviceSOFT")(nullptr);
    const ALCint attributes[] = {ALC_FORMAT_CHANNELS_SOFT, ALC_STEREO_SOFT, ALC_FORMAT_TYPE_SOFT, ALC_FLOAT_SOFT,
                                 ALC_FREQUENCY, MIXER_RATE, ALC_HRTF_SOFT, ALC_FALSE, 0};
    ALCcontext* context = alcCreateContext(device, attributes);
    alcMakeContextCurrent(context);
    for (uint32_t i = 0; i < VOICES; ++i)
        playInOpenAl(i);
    if (alGetError() != AL_NO_ERROR)
        state.SkipWithError("OpenAL does not play");
    float output[2 * FRAMES];
    for (auto _ : state)
        render(device, output, FRAMES);
    alcMakeContextCurrent(nullptr);
    alcDestroyContext(context);
    alcCloseDevice(device);
}
#endif

const COMPARISON s_mixing("mix 10 ms of 96 voices", {
    {"VOICE", mixOurs},
#if __has_include(<AL/alext.h>)
    {"OpenAL Soft", mixOpenAl},
#endif
});

}  // namespace
