// 96 voices as a busy level plays them: mono effects of several rates around the listener, and stereo music.
#include <AL/al.h>
#include <AL/alc.h>
#include <AL/alext.h>
#include <benchmark/benchmark.h>

#include <cmath>
#include <cstring>
#include <vector>

#include "platform/dsound/mixer.h"

namespace {

constexpr int VOICES = 96, MONO_VOICES = 64;
constexpr uint32_t FRAMES = 480;  // 10 milliseconds

struct SOUND {
    uint32_t rate;
    uint16_t channels;
    std::vector<int16_t> samples;
};

SOUND makeSound(int number)
{
    constexpr uint32_t RATES[] = {22050, 44100, 32000, 48000};
    SOUND sound{RATES[number % 4], static_cast<uint16_t>(number < MONO_VOICES ? 1 : 2), {}};
    sound.samples.resize(size_t{2} * sound.rate * sound.channels);
    for (size_t i = 0; i < sound.samples.size(); ++i)
        sound.samples[i] = static_cast<int16_t>(300 * std::sin(static_cast<double>(i) * 0.01 * (number + 1)));
    return sound;
}

void ours(benchmark::State& state)
{
    std::vector<std::unique_ptr<VOICE>> voices;
    std::vector<float> output(size_t{2} * FRAMES);
    MIXER_render(output.data(), FRAMES);
    for (int i = 0; i < VOICES; ++i) {
        const SOUND sound = makeSound(i);
        const WAVEFORMATEX format = {WAVE_FORMAT_PCM, sound.channels, sound.rate, 0, static_cast<WORD>(2 * sound.channels), 16};
        auto& voice = voices.emplace_back(new VOICE(format, static_cast<uint32_t>(sound.samples.size() * 2)));
        memcpy(voice->GetMemory(), sound.samples.data(), sound.samples.size() * 2);
        voice->SetGain({0.5f, 0.25f});
        voice->Play(true);
    }
    for (auto _ : state)
        MIXER_render(output.data(), FRAMES);
    benchmark::DoNotOptimize(output.data());
}
BENCHMARK(ours);

void openAl(benchmark::State& state)
{
    const auto openLoopback = reinterpret_cast<LPALCLOOPBACKOPENDEVICESOFT>(alcGetProcAddress(nullptr, "alcLoopbackOpenDeviceSOFT"));
    const auto render = reinterpret_cast<LPALCRENDERSAMPLESSOFT>(alcGetProcAddress(nullptr, "alcRenderSamplesSOFT"));
    ALCdevice* device = openLoopback(nullptr);
    const ALCint attributes[] = {ALC_FORMAT_CHANNELS_SOFT, ALC_STEREO_SOFT, ALC_FORMAT_TYPE_SOFT, ALC_FLOAT_SOFT,
                                 ALC_FREQUENCY, 48000, ALC_HRTF_SOFT, 0, ALC_MONO_SOURCES, 96, ALC_STEREO_SOURCES, 96, 0};
    ALCcontext* context = alcCreateContext(device, attributes);
    alcMakeContextCurrent(context);
    for (int i = 0; i < VOICES; ++i) {
        const SOUND sound = makeSound(i);
        ALuint buffer, source;
        alGenBuffers(1, &buffer);
        alBufferData(buffer, sound.channels == 1 ? AL_FORMAT_MONO16 : AL_FORMAT_STEREO16, sound.samples.data(),
                     static_cast<ALsizei>(sound.samples.size() * 2), static_cast<ALsizei>(sound.rate));
        alGenSources(1, &source);
        alSourcei(source, AL_BUFFER, static_cast<ALint>(buffer));
        alSourcei(source, AL_LOOPING, 1);
        alSource3f(source, AL_POSITION, 1, 0, 1);
        alSourcePlay(source);
        if (alGetError()) state.SkipWithError("al");
    }
    std::vector<float> output(size_t{2} * FRAMES);
    for (auto _ : state)
        render(device, output.data(), FRAMES);
    benchmark::DoNotOptimize(output.data());
    alcMakeContextCurrent(nullptr);
    alcDestroyContext(context);
    alcCloseDevice(device);
}
BENCHMARK(openAl);

}  // namespace

BENCHMARK_MAIN();
