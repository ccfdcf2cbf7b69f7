/*
 * Tests the DirectSound layer and its mixer by rendering a chosen number of frames and comparing
 * the samples, so sound advances only as a test asks for it. The base fixture makes the device and
 * the buffers and keeps the right ear of the latest rendering. A second fixture adds a listener
 * and checks how loud a placed sound is at each ear. The last test starts a driven process instead
 * and examines the sound file it leaves behind.
 */
#include <dsound.h>
#include <gmock/gmock.h>

#include <cmath>
#include <cstdlib>
#include <cstring>
#include <drive.h>
#include <filesystem>
#include <fstream>

#include "platform/dsound/mixer.h"
#include "tests/support/read_file.h"

namespace {

using testing::AllOf;
using testing::ElementsAre;
using testing::FloatNear;
using testing::Gt;
using testing::Lt;

class DirectSoundTest : public testing::Test
{
protected:
    DirectSoundTest()
    {
        render(0);  // the test is the clock
        IDirectSound8* device;
        EXPECT_EQ(DirectSoundCreate8(nullptr, &device, nullptr), DS_OK);
        m_device.reset(device);
    }
    /// The left ear's samples, as 16-bit numbers, and the right ear's.
    std::vector<float> render(uint32_t frames)
    {
        std::vector<float> both(size_t{2} * frames), left;
        MIXER_render(both.data(), frames);
        // Holds the latest rendering only, so look at it before the next call.
        m_right.clear();
        for (uint32_t i = 0; i < frames; ++i) {
            // Left and right alternate in the mixer's output, where 1.0 is full scale; times 32768
            // gives back the 16-bit number.
            left.push_back(both[2 * i] * 32768);
            m_right.push_back(both[2 * i + 1] * 32768);
        }
        return left;
    }
    // The sample type decides the format: uint8_t makes 8 bits and int16_t 16. Rates other than
    // MIXER_RATE make the mixer resample.
    template<class Sample>
    COM_PTR<IDirectSoundBuffer> makeBuffer(const std::vector<Sample>& samples, DWORD rate = MIXER_RATE,
                                           WORD channels = 1, DWORD flags = 0)
    {
        const auto frameSize = static_cast<WORD>(channels * sizeof(Sample));
        const WAVEFORMATEX format = {WAVE_FORMAT_PCM, channels, rate, rate * frameSize, frameSize, 8 * sizeof(Sample)};
        const auto size = static_cast<DWORD>(samples.size() * sizeof(Sample));
        const DSBUFFERDESC description = {sizeof description, flags, size, 0, &format};
        IDirectSoundBuffer* buffer = nullptr;
        EXPECT_EQ(m_device->CreateSoundBuffer(&description, &buffer, nullptr), DS_OK);
        void* memory;
        DWORD locked;
        // A lock that starts at 0 does not wrap around the end, so one piece of memory is enough
        // and the second is null.
        EXPECT_EQ(buffer->Lock(0, size, &memory, &locked, nullptr, nullptr, 0), DS_OK);
        EXPECT_EQ(locked, size);
        memcpy(memory, samples.data(), size);
        buffer->Unlock(memory, size, nullptr, 0);
        return COM_PTR<IDirectSoundBuffer>(buffer);
    }
    // Counted in bytes, not in frames.
    static DWORD position(IDirectSoundBuffer& buffer)
    {
        DWORD position;
        buffer.GetCurrentPosition(&position, nullptr);
        return position;
    }
    static bool isPlaying(IDirectSoundBuffer& buffer)
    {
        DWORD status;
        buffer.GetStatus(&status);
        return status & DSBSTATUS_PLAYING;
    }

    COM_PTR<IDirectSound8> m_device;
    std::vector<float> m_right;
};

TEST_F(DirectSoundTest, PlaysEverySampleOnce)
{
    // Neighbours differ by one, so a lost or doubled sample shows, and the level is high enough
    // for a hard stop to make a large jump.
    std::vector<int16_t> samples(2000);
    for (int i = 0; i < 2000; ++i)
        samples[i] = static_cast<int16_t>(20000 - i);
    const auto buffer = makeBuffer(samples);
    EXPECT_THAT(render(2), ElementsAre(0, 0));
    buffer->Play(0, 0, 0);
    EXPECT_THAT(render(3), ElementsAre(20000, 19999, 19998));
    EXPECT_EQ(m_right[1], 19999);
    // Three frames of two bytes.
    EXPECT_EQ(position(*buffer), 6u);
    buffer->Stop();
    // The sound fades after Stop instead of breaking off, but the position stays where Stop found
    // it.
    std::vector<float> heard = render(1000);
    EXPECT_EQ(position(*buffer), 6u);
    EXPECT_EQ(heard.back(), 0);
    buffer->Play(0, 0, 0);
    // Three of the 2000 samples are gone, so 1997 are left: index 1996 holds the last, 20000 -
    // 1999 = 18001, and silence follows.
    const std::vector<float> rest = render(1998);
    EXPECT_EQ(rest[1996], 18001);
    EXPECT_EQ(rest[1997], 0);
    // Joins the fade after Stop to the restart, the two places where a click could arise. The end
    // of the buffer is left out, since there 18001 drops straight to 0.
    heard.insert(heard.end(), rest.begin(), rest.begin() + 1000);
    for (size_t i = 1; i < heard.size(); ++i)
        EXPECT_LT(std::abs(heard[i] - heard[i - 1]), 200) << i << ": a jump is heard as a click";
    EXPECT_FALSE(isPlaying(*buffer));
    // A buffer that ran to its end goes back to the start, unlike one that was stopped.
    EXPECT_EQ(position(*buffer), 0u);
}

TEST_F(DirectSoundTest, LoopsWithoutAGap)
{
    const auto buffer = makeBuffer<int16_t>({10, 20, 30}, MIXER_RATE / 2);
    buffer->Play(0, 0, DSBPLAY_LOOPING);
    // At half the rate a mean goes between any two samples, and across the seam as well: (30 + 10)
    // / 2 = 20 leads from the last to the first.
    EXPECT_THAT(render(9), ElementsAre(10, 15, 20, 25, 30, 20, 10, 15, 20));
    EXPECT_TRUE(isPlaying(*buffer));

    std::vector<int16_t> samples(1000);
    for (int i = 0; i < 1000; ++i)
        samples[i] = static_cast<int16_t>(i * 7);
    const auto longer = makeBuffer(samples);
    buffer->Stop();
    // Lets the first buffer fade away, as its rest would spoil the exact comparison below.
    render(1000);
    longer->Play(0, 0, DSBPLAY_LOOPING);
    const std::vector<float> heard = render(5000);
    for (int i = 0; i < 5000; ++i)
        ASSERT_EQ(heard[i], samples[i % 1000]) << i;
}

TEST_F(DirectSoundTest, PlaysEveryFormat)
{
    const auto bytes = makeBuffer<uint8_t>({0x80, 0x81, 0x20, 0xE0});
    bytes->Play(0, 0, 0);
    // Eight-bit samples are unsigned with silence at 0x80, and a step is worth 256: 0x20 gives (32
    // - 128) * 256.
    EXPECT_THAT(render(4), ElementsAre(0, 256, -96 * 256, 96 * 256));
    const auto stereo = makeBuffer<int16_t>({1, 2, 3, 4, 5, 6, 7, 8}, MIXER_RATE * 2, 2);
    stereo->Play(0, 0, 0);
    // At twice the mixer's rate every second frame is skipped, so four frames last for two.
    EXPECT_THAT(render(3), ElementsAre(1, 5, 0));
    EXPECT_THAT(m_right, ElementsAre(2, 6, 0));

    const auto byteStereo = makeBuffer<uint8_t>({0x80, 0x81, 0x82, 0x83}, MIXER_RATE, 2);
    byteStereo->SetFrequency(MIXER_RATE / 2);
    byteStereo->Play(0, 0, 0);
    // The frames are (0, 256) and (512, 768). At half speed their mean, (256, 512), comes between
    // them, each ear mixed for itself.
    EXPECT_THAT(render(3), ElementsAre(0, 256, 512));
    EXPECT_THAT(m_right, ElementsAre(256, 512, 768));
}

TEST_F(DirectSoundTest, RefusesWhatItCannotPlay)
{
    const WAVEFORMATEX good = {WAVE_FORMAT_PCM, 1, 22050, 44100, 2, 16};
    // Each format has one wrong field, so a refusal can be traced to it.
    WAVEFORMATEX formats[] = {good, good, good, good};
    formats[0].nChannels = 3;
    formats[1].wBitsPerSample = 24;
    formats[2].nSamplesPerSec = 99;
    formats[3].nBlockAlign = 0;
    for (const WAVEFORMATEX& format : formats) {
        const DSBUFFERDESC description = {.dwBufferBytes = 100, .lpwfxFormat = &format};
        IDirectSoundBuffer* buffer;
        EXPECT_EQ(m_device->CreateSoundBuffer(&description, &buffer, nullptr), DSERR_INVALIDPARAM);
        // The pointer starts with no value, so null proves that the failing call has written it.
        EXPECT_EQ(buffer, nullptr);
    }
    const auto buffer = makeBuffer<int16_t>({1, 2}, 22050);
    // The values lie one step outside what is allowed: 100 to 200000 for the frequency, and -10000
    // to 0 for the volume.
    for (const DWORD frequency : {99u, 200001u})
        EXPECT_EQ(buffer->SetFrequency(frequency), DSERR_INVALIDPARAM);
    for (const LONG volume : {1, -10001})
        EXPECT_EQ(buffer->SetVolume(volume), DSERR_INVALIDPARAM);
    buffer->SetFrequency(1000);
    buffer->SetFrequency(DSBFREQUENCY_ORIGINAL);
    DWORD frequency;
    buffer->GetFrequency(&frequency);
    EXPECT_EQ(frequency, 22050u);
}

TEST_F(DirectSoundTest, VolumeChangesSlide)
{
    const auto buffer = makeBuffer(std::vector<int16_t>(4000, 10000));
    buffer->SetVolume(-600);
    buffer->Play(0, 0, DSBPLAY_LOOPING);
    // Volumes are hundredths of a decibel: -600 is 10 to the power of -6 / 20, or 0.50119 of
    // 10000. Set before Play, it holds from the first sample without a slide.
    EXPECT_THAT(render(1), ElementsAre(FloatNear(5011.9f, 0.1f)));
    buffer->SetVolume(DSBVOLUME_MIN);
    const std::vector<float> sliding = render(1000);
    // From 5011.9 to silence in steps of at most 30 takes some 168 frames or more, and 1000 are
    // allowed.
    for (size_t i = 1; i < sliding.size(); ++i)
        ASSERT_LE(std::abs(sliding[i] - sliding[i - 1]), 30) << i;
    EXPECT_EQ(sliding.back(), 0);
}

TEST_F(DirectSoundTest, MixesAndRoundsPeaks)
{
    const auto one = makeBuffer<int16_t>({20000, 1000}), two = makeBuffer<int16_t>({20000, 200});
    one->Play(0, 0, 0);
    two->Play(0, 0, 0);
    // The sum of 40000 does not fit into 16 bits and is bent to just below the limit, while 1200
    // passes unchanged.
    EXPECT_THAT(render(2), ElementsAre(AllOf(Gt(31000), Lt(32768)), 1200));
}

class PlacedSoundTest : public DirectSoundTest
{
protected:
    PlacedSoundTest()
    {
        // The listener is reached through the primary buffer, which can be released once the query
        // has succeeded.
        const DSBUFFERDESC primary = {.dwFlags = DSBCAPS_PRIMARYBUFFER | DSBCAPS_CTRL3D};
        IDirectSoundBuffer* buffer;
        EXPECT_EQ(m_device->CreateSoundBuffer(&primary, &buffer, nullptr), DS_OK);
        EXPECT_EQ(DSOUND_query(buffer, IID_IDirectSound3DListener8, m_listener), DS_OK);
        buffer->Release();
        // Stands away from the origin, so that a position taken as relative by mistake is noticed.
        // Facing +y with the top towards -z puts +x on the right.
        m_listener->SetPosition(100, 0, 0, DS3D_IMMEDIATE);
        m_listener->SetOrientation(0, 1, 0, 0, 0, -1, DS3D_IMMEDIATE);
        m_listener->SetRolloffFactor(0.5f, DS3D_IMMEDIATE);
    }
    static COM_PTR<IDirectSound3DBuffer8> getPlace(IDirectSoundBuffer& buffer)
    {
        COM_PTR<IDirectSound3DBuffer8> place;
        DSOUND_query(&buffer, IID_IDirectSound3DBuffer8, place);
        return place;
    }
    // The arguments are factors of the 10000 that the test buffers hold throughout. Changes of
    // volume slide, so 256 frames pass before one is measured.
    void expectHeard(float left, float right)
    {
        render(256);
        EXPECT_THAT(render(1), ElementsAre(FloatNear(left * 10000, 1)));
        EXPECT_THAT(m_right, ElementsAre(FloatNear(right * 10000, 1)));
    }

    COM_PTR<IDirectSound3DListener8> m_listener;
};

TEST_F(PlacedSoundTest, AreHeardFromTheirSide)
{
    const auto buffer = makeBuffer(std::vector<int16_t>(100, 10000), MIXER_RATE, 1, DSBCAPS_CTRL3D);
    const auto place = getPlace(*buffer);
    place->SetMinDistance(2, DS3D_IMMEDIATE);
    place->SetMaxDistance(10, DS3D_IMMEDIATE);
    buffer->Play(0, 0, DSBPLAY_LOOPING);

    // Straight to one side, the far ear keeps a quarter. At half the minimum distance it loses
    // half as much: 1 - 0.75 / 2 = 0.625. Beyond the maximum the distance counts as 10, so 500
    // gives 2 / (2 + 0.5 * 8) = 1 / 3.
    const struct {
        float x, y, left, right;
    } cases[] = {
        {100, 2, 1, 1},
        {102, 0, 0.25f, 1},
        {98, 0, 1, 0.25f},
        {101, 0, 0.625f, 1},   // so near that it moves to the middle
        {100, 6, 0.5f, 0.5f},  // 2 / (2 + 0.5 * (6 - 2))
        {100, 500, 1 / 3.f, 1 / 3.f},
    };
    for (const auto& [x, y, left, right] : cases) {
        SCOPED_TRACE(x);
        place->SetPosition(x, y, 0, DS3D_IMMEDIATE);
        expectHeard(left, right);
    }
    // The position is now measured from the head, so -2 is on the left although the listener
    // stands at 100.
    place->SetMode(DS3DMODE_HEADRELATIVE, DS3D_IMMEDIATE);
    place->SetPosition(-2, 0, 0, DS3D_IMMEDIATE);
    expectHeard(1, 0.25f);
    place->SetMode(DS3DMODE_DISABLE, DS3D_IMMEDIATE);
    expectHeard(1, 1);
}

TEST_F(PlacedSoundTest, DeferredSettingsWaitForTheCommit)
{
    const auto buffer = makeBuffer(std::vector<int16_t>(100, 10000), MIXER_RATE, 1, DSBCAPS_CTRL3D);
    const auto place = getPlace(*buffer);
    place->SetPosition(100, 1, 0, DS3D_IMMEDIATE);
    buffer->Play(0, 0, DSBPLAY_LOOPING);
    place->SetPosition(101, 0, 0, DS3D_DEFERRED);
    // This turns the listener round, which puts +x on the left. The commit must bring both
    // settings: the new position alone would give 0.25 and 1, the new direction alone 1 and 1.
    m_listener->SetOrientation(0, -1, 0, 0, 0, -1, DS3D_DEFERRED);
    expectHeard(1, 1);
    m_listener->CommitDeferredSettings();
    expectHeard(1, 0.25f);
    // Front and top are parallel, so no right side can be worked out from them and the one from
    // before has to serve.
    m_listener->SetOrientation(0, 0, -1, 0, 0, -1, DS3D_IMMEDIATE);  // straight down: right stays right
    expectHeard(1, 0.25f);
}

TEST_F(PlacedSoundTest, DamagedPlacesLeaveTheOtherSoundsAlone)
{
    // An ordinary sound beside the placed one: an infinity or NaN in the gain of one voice would
    // spread to the sum of both.
    const auto other = makeBuffer(std::vector<int16_t>(100, 10000));
    const auto buffer = makeBuffer(std::vector<int16_t>(100, 10000), MIXER_RATE, 1, DSBCAPS_CTRL3D);
    const auto place = getPlace(*buffer);
    other->Play(0, 0, DSBPLAY_LOOPING);
    buffer->Play(0, 0, DSBPLAY_LOOPING);
    place->SetMinDistance(INFINITY, DS3D_IMMEDIATE);
    // A factor of 1 is the other sound alone; the placed one is silent while its numbers are
    // damaged.
    expectHeard(1, 1);
    place->SetMinDistance(1, DS3D_IMMEDIATE);
    m_listener->SetPosition(NAN, 0, 0, DS3D_IMMEDIATE);
    expectHeard(1, 1);
    // With sound numbers again the placed buffer returns. It lies at the origin, one unit straight
    // ahead and so at its minimum distance, which makes two full voices.
    m_listener->SetPosition(0, -1, 0, DS3D_IMMEDIATE);
    expectHeard(2, 2);
}

TEST_F(PlacedSoundTest, OfTwoChannelsHaveNoPlace)
{
    const auto buffer = makeBuffer<int16_t>({1, 2}, MIXER_RATE, 2, DSBCAPS_CTRL3D);
    // The buffer itself is made even though the flag asks for a place; only the query for it finds
    // nothing.
    EXPECT_EQ(getPlace(*buffer), nullptr);
}

/// In a process of its own, whose environment says where the sound goes.
void playForTenFrames()
{
    IDirectSound8* device;
    DirectSoundCreate8(nullptr, &device, nullptr);
    const WAVEFORMATEX format = {WAVE_FORMAT_PCM, 1, MIXER_RATE, 2 * MIXER_RATE, 2, 16};
    // 2000 bytes hold the 1000 samples of the ramp written below.
    VOICE voice(format, 2000);
    for (int i = 0; i < 1000; ++i)
        reinterpret_cast<int16_t*>(voice.GetMemory())[i] = static_cast<int16_t>(i);
    for (int frame = 0; frame < 10; ++frame) {
        DRIVE_frameSync();
        // Five frames have been counted when the voice starts, and the five that follow are more
        // than it needs to reach its end.
        if (frame == 4)
            voice.Play(false);
    }
    // The exit code is 0 only if the voice has finished and the driven clock has moved.
    ExitProcess(voice.IsPlaying() || DRIVE_getTime() == 0);
}

TEST(SoundFileTest, ADrivenProgramWritesTheSameSamplesEachTime)
{
    const std::string file = "scratch/sound.wav";
    std::filesystem::create_directories("scratch");
    // The script holds nothing but a note: it makes the process a driven one without sending it
    // any event.
    std::ofstream("scratch/sound.txt") << "# nobody watches\n";
    // Both variables must be set before the child starts, as it inherits them, and are removed
    // afterwards so that later tests run undriven.
    setenv("CORVATH_DRIVE", "scratch/sound.txt", 1);
    setenv("CORVATH_SOUND", file.c_str(), 1);
    EXPECT_EXIT(playForTenFrames(), testing::ExitedWithCode(0), "");
    unsetenv("CORVATH_DRIVE");
    unsetenv("CORVATH_SOUND");

    const std::string image = readFile(file);
    // Ten frames of 16,666 microseconds, and the voice begins after five.
    constexpr size_t HEAD = 44, FRAMES = 7999, START = 3999;
    // A frame is four bytes, two ears of 16 bits. At 48,000 frames a second, 166,660 microseconds
    // hold 7999 whole frames and 83,330 hold 3999.
    ASSERT_EQ(image.size(), HEAD + FRAMES * 4);
    uint32_t size;
    // Byte 40 of this 44-byte WAV header is where the length of the sample data stands.
    memcpy(&size, image.data() + 40, sizeof size);
    EXPECT_EQ(size, FRAMES * 4);
    const auto* const samples = reinterpret_cast<const int16_t*>(image.data() + HEAD);
    // The ramp has to come back number for number from frame 3999 on, with silence before and
    // after it. The odd indices are the right ear.
    for (size_t i = 0; i < FRAMES; ++i)
        ASSERT_EQ(samples[2 * i + 1], i >= START && i < START + 1000 ? i - START : 0) << i;
}

}  // namespace
