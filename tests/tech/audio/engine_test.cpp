/*
 * Plays a cue from small banks built by the test and compares what the mixer gives out with the
 * samples that went in. A cue comes from prepare or play, and hear then moves time on by ticks of
 * 1/60 second, so a change of state can be pinned to an exact tick. A stop needs XACTEngineDoWork,
 * by itself or through hear, before the cue's state shows it.
 */
#include "tests/tech/audio/engine_test.h"

namespace {

// Counts 1 to 29000 and starts again, so frame 28999 holds 29000 and frame 29000 holds 1. No
// sample is 0, which lets silence be told from sound, and the top stays within 16 bits.
std::vector<int16_t> ramp(uint32_t frames)
{
    std::vector<int16_t> samples(frames);
    for (uint32_t i = 0; i < frames; ++i)
        samples[i] = static_cast<int16_t>(1 + i % 29000);
    return samples;
}

TEST_F(EngineTest, PlaysAWaveOnceFromMemoryOrFile)
{
    // The lengths lie on both sides of one second, and the shortest is exactly one tick.
    for (const uint32_t frames : {TICK, RATE / 2, RATE, RATE * 5 / 2}) {
        for (const bool isStreamed : {false, true}) {
            SCOPED_TRACE(frames);
            const std::vector<int16_t> samples = ramp(frames);
            const SoundCue* cue = play({}, BANK_IMAGE::Bytes(samples), isStreamed);
            ASSERT_TRUE(cue);
            // Five seconds is twice the longest wave, so the end of each is heard, and then the
            // silence behind it.
            const std::vector<int> heard = hear(60 * 5);
            for (uint32_t i = 0; i < heard.size(); ++i)
                ASSERT_EQ(heard[i], i < frames ? samples[i] : 0) << i;
            EXPECT_EQ(cue->state, SoundCue::Free);
        }
    }
}

TEST_F(EngineTest, LoopsOfAnyLengthHaveNoGap)
{
    BANK_IMAGE image;
    // Both values are needed: with isLooping alone the wave is heard once, as
    // TheFirstSecondLoopsAsTheWaveSays shows.
    image.track.isLooping = image.wave.loopLength = 1;
    // Seven frames repeat many times within one tick; the others wrap at, below or above one
    // second.
    for (const uint32_t frames : {7u, RATE / 3, RATE, RATE * 3 / 2}) {
        const std::vector<int16_t> samples = ramp(frames);
        SoundCue* cue = play(image, BANK_IMAGE::Bytes(samples));
        ASSERT_TRUE(cue);
        const std::vector<int> heard = hear(60 * 5);
        for (uint32_t i = 0; i < heard.size(); ++i)
            ASSERT_EQ(heard[i], samples[i % frames]) << frames << " " << i;
        IXACTSoundBank_Stop(cue, true);
        XACTEngineDoWork();
        hear(1);  // It slides out.
        EXPECT_EQ(cue->state, SoundCue::Free);
    }
}

TEST_F(EngineTest, TheFirstSecondLoopsAsTheWaveSays)
{
    BANK_IMAGE image;
    image.track.isLooping = 1;
    const std::vector<int16_t> samples = ramp(RATE / 2);
    play(image, BANK_IMAGE::Bytes(samples));
    const std::vector<int> heard = hear(60 * 3);
    // The last sample is checked as well as the silence after it, so a wave cut short by one frame
    // fails too.
    EXPECT_EQ(heard[RATE / 2 - 1], samples.back());
    EXPECT_THAT(std::vector<int>(heard.begin() + RATE / 2, heard.end()), testing::Each(0));
}

TEST_F(EngineTest, BytesAreSilentInTheMiddle)
{
    BANK_IMAGE image;
    image.wave.bits = 8;
    play(image, std::string(100, '\xE0'));
    const std::vector<int> heard = hear(120);
    // Eight-bit samples are unsigned with 128 as silence: 0xE0 is 224, 224 - 128 = 96, and 256
    // brings that to 16 bits.
    EXPECT_EQ(heard[99], 96 * 256);
    EXPECT_THAT(std::vector<int>(heard.begin() + 100, heard.end()), testing::Each(0));
}

TEST_F(EngineTest, FadesInAndOut)
{
    BANK_IMAGE image;
    image.sound.isFullVolume = 0;
    image.sound.volume = -600;
    image.track.fadeInTime = 1000;
    image.track.fadeOutTime = 500;
    image.track.isLooping = image.wave.loopLength = 1;
    const std::vector<int16_t> samples(RATE, 10000);
    SoundCue* cue = play(image, BANK_IMAGE::Bytes(samples));
    // No tick has run yet, so this is where the fade starts.
    EXPECT_EQ(cue->volume, -3500);
    hear(60);
    // From -3500 to -1200 are 2300 steps over 60 ticks, 38 a tick in whole numbers. Sixty ticks
    // reach only -1220, and the next one stops at -1200 instead of passing it.
    EXPECT_EQ(cue->volume, -3500 + 60 * 38);
    hear(1);
    EXPECT_EQ(cue->volume, -1200);
    // -1200 is -12 dB, a factor of about 0.251, which turns 10000 into about 2512.
    EXPECT_NEAR(hear(2).back(), 2511, 2);

    IXACTSoundBank_Stop(cue, false);
    // 500 ms are 30 ticks. The cue still plays after the thirtieth and is free after the next.
    hear(30);
    EXPECT_EQ(cue->state, SoundCue::Playing);
    hear(1);
    EXPECT_EQ(cue->state, SoundCue::Free);
}

TEST_F(EngineTest, SoundsThatCannotBeHeardStillStop)
{
    BANK_IMAGE image;
    image.track.isLooping = image.wave.loopLength = 1;
    image.track.fadeInTime = image.track.fadeOutTime = 100;
    const std::vector<int16_t> samples(100, 10000);
    // Too quiet by the sound, by the category, and by both. At -50 dB a sample of 10000 is about
    // 32, just under the limit of 40.
    const struct {
        int32_t sound, category;
    } cases[] = {{-5000, 0}, {0, -6400}, {-9000, -6400}};
    for (const auto& [sound, category] : cases) {
        Category_setVolume(category, CATEGORY_ALL);
        image.sound.volume = sound;
        SoundCue* cue = play(image, BANK_IMAGE::Bytes(samples));
        EXPECT_LT(hear(60).back(), 40) << sound;
        // Being inaudible does not end a cue by itself; it plays on until it is stopped.
        EXPECT_EQ(cue->state, SoundCue::Playing) << sound;
        IXACTSoundBank_Stop(cue, false);
        // The fade of 100 ms would take six ticks, but with nothing to hear one tick must be
        // enough.
        hear(1);
        EXPECT_EQ(cue->state, SoundCue::Free) << sound;
    }
}

TEST_F(EngineTest, APausedSoundGoesOnWhereItWas)
{
    const std::vector<int16_t> samples = ramp(RATE);
    SoundCue* cue = play({}, BANK_IMAGE::Bytes(samples));
    hear(10);
    IXACTSoundBank_PauseSoundCue(cue, true);
    // What this tick gives is not checked; silence is asked for only from the next one.
    hear(1);
    EXPECT_THAT(hear(100), testing::Each(0));
    IXACTSoundBank_PauseSoundCue(cue, false);
    // Ten ticks before the pause and one after it make eleven. Had the position moved on during
    // the pause, a later sample would be heard.
    EXPECT_EQ(hear(1).back(), samples[11 * TICK - 1]);
}

TEST_F(EngineTest, PausedSoundsGiveTheirRecordsBack)
{
    BANK_IMAGE image;
    image.track.fadeOutTime = 100;
    // Twice SOUND_CUES rounds, so records that stopped cues kept would run out and prepare would
    // give no cue.
    for (uint32_t i = 0; i < 2 * SOUND_CUES; ++i) {
        SoundCue* cue = play(image, "12345678");
        ASSERT_TRUE(cue) << i;
        IXACTSoundBank_PauseSoundCue(cue, true);
        // Even rounds ask for the fade, odd ones for an immediate stop. Nothing is rendered here,
        // so the release cannot depend on the sound moving on.
        IXACTSoundBank_Stop(cue, i % 2);
        XACTEngineDoWork();
    }
}

TEST_F(EngineTest, PitchVariesWithinItsRange)
{
    BANK_IMAGE image;
    const struct {
        // The frequencies fit 48000 * (1 + pitch / 1200): 120 gives a tenth more, 60 gives 50400.
        // The top of a range is not reached, hence 52799. Where down is not below up, down is
        // taken.
        int32_t down, up;
        DWORD low, high;
    } cases[] = {{-120, 120, 43200, 52799}, {60, 60, 50400, 50400}, {60, -60, 50400, 50400}, {0, 0, 48000, 48000}};
    for (const auto& [down, up, low, high] : cases) {
        image.track.pitchDown = down;
        image.track.pitchUp = up;
        SoundCue* cue = prepare(image, "1234", BUFFER_MODE::Placed);
        DWORD lowest = ~0u, highest = 0;
        for (int i = 0; i < 1000; ++i) {
            DWORD frequency;
            // Read before the next draw, so the pitch that prepare gave counts too.
            cue->buffer->GetFrequency(&frequency);
            lowest = std::min(lowest, frequency);
            highest = std::max(highest, frequency);
            Cue_randomizePitch(cue);
        }
        EXPECT_GE(lowest, low);
        EXPECT_LE(highest, high);
        // A thousand draws must come within a fiftieth of both ends, 191 Hz for the wide range.
        // For a fixed pitch the margin is 0.
        EXPECT_LE(lowest - low, (high - low) / 50);
        EXPECT_LE(high - highest, (high - low) / 50);
    }
}

}  // namespace
