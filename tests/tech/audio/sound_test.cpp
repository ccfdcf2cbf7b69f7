// The interface, beside its thread. The test renders the sound, so nothing ends before it says so.
#include "audio/sound.h"

#include <cmath>

#include "audio/sound_local.h"
#include "platform/dsound/mixer.h"
#include "tests/support/platform_test.h"
#include "tests/tech/audio/bank_image.h"

namespace {

// For sounds whose place does not matter to the test.
constexpr VEC3 HERE = {0, 0, 0};

// Starts the sound system with a pool of 1 MiB, writes banks to files and loads them through the
// public calls. DoTick is called by the test, and requests such as a stop are checked after it,
// which is what ends is for.
class SoundTest : public PlatformTest
{
protected:
    SoundTest()
    {
        MIXER_render(nullptr, 0);
        SOUND_SetEnabled(true);
        EXPECT_GE(SOUND_Initialise(1 << 20), 0);
    }
    ~SoundTest() override { SOUND_ShutDown(); }

    // Writes a sound bank and a wave bank under the same name, built from m_image, so a test
    // changes m_image before it calls this. The length counts 16-bit samples, not bytes.
    SOUND_BANK* loadBank(const char* path, bool isStreamed = false, size_t length = 1000)
    {
        const std::vector<int16_t> samples(length, 12345);
        writeFile(std::string(path) + ".wsb", m_image.Sounds());
        std::string file = writeFile(std::string(path) + ".wwb", m_image.Waves(BANK_IMAGE::Bytes(samples)));
        // Takes ".wwb" off again, as the loaders are given the path without an extension.
        file.resize(file.size() - 4);
        return isStreamed ? SOUND_LoadStreamedBank(file.c_str()) : SOUND_LoadBank(file.c_str());
    }
    // A current sample of 0 means that the handle has no sound.
    static bool lasts(uint32_t handle) { return SOUND_GetCurrentSample(handle) != 0; }
    // Runs one tick first, because a sound is given up there and not in the call that stops it.
    static bool ends(uint32_t handle)
    {
        DoTick();
        return !lasts(handle);
    }

    BANK_IMAGE m_image;
};

TEST_F(SoundTest, PlaysUntilTheEndOfTheWave)
{
    SOUND_BANK* bank = loadBank("effects");
    const int32_t cue = SOUND_GetIndexFromName(bank, "cue");
    ASSERT_EQ(cue, 0);
    for (const bool isPlaced : {false, true}) {
        const uint32_t handle =
            isPlaced ? SOUND_Play3DSound(bank, cue, &HERE, false) : SOUND_PlayStereoSound(bank, cue);
        ASSERT_NE(handle, SOUND_NONE);
        // One more than the sample of 12345, which keeps 0 free for handles without a sound.
        EXPECT_EQ(SOUND_GetCurrentSample(handle), 12346u);
        float samples[2 * 4800];
        // Twelve times 4800 frames is far more than the 1000 of the wave, and the tick after each
        // part lets the end be noticed.
        for (int i = 0; i < 12; ++i) {
            MIXER_render(samples, 4800);
            DoTick();
        }
        EXPECT_TRUE(ends(handle));
        EXPECT_EQ(SOUND_SetPosition(handle, &HERE), handle);  // no other sound has it yet
    }
}

TEST_F(SoundTest, HandlesOfEndedSoundsSteerNoOther)
{
    SOUND_BANK* bank = loadBank("effects");
    const uint32_t old = SOUND_Play3DSound(bank, 0, &HERE, false);
    SOUND_StopSoundImmediate(old);
    ASSERT_TRUE(ends(old));
    const uint32_t fresh = SOUND_Play3DSound(bank, 0, &HERE, false);
    // The low byte is the channel. Both sounds had the same one, so only the rest of the handle
    // tells them apart.
    EXPECT_EQ(old & 0xFF, fresh & 0xFF);
    // Must not reach the fresh sound, although it sits on the same channel; the last line checks
    // that.
    SOUND_StopSoundImmediate(old);
    EXPECT_EQ(SOUND_SetPosition(old, &HERE), SOUND_NONE);
    EXPECT_THAT(log(), testing::HasSubstr("Bad sound handle passed"));
    // A position that is not a number is refused, but the sound goes on.
    const VEC3 nowhere = {0, NAN, 0};
    EXPECT_EQ(SOUND_SetPosition(fresh, &nowhere), SOUND_NONE);
    EXPECT_TRUE(lasts(fresh));
}

TEST_F(SoundTest, ChannelsRunOut)
{
    SOUND_BANK* bank = loadBank("effects");
    // There are 64 channels for placed sounds. The next request gets SOUND_NONE and a line in the
    // log.
    for (int i = 0; i < 64; ++i)
        EXPECT_NE(SOUND_Play3DSound(bank, 0, &HERE, false), SOUND_NONE);
    EXPECT_EQ(SOUND_Play3DSound(bank, 0, &HERE, false), SOUND_NONE);
    EXPECT_THAT(log(), testing::HasSubstr("No free channels"));
    DoTick();  // takes the refused cue back
    std::vector<uint32_t> handles;
    // Plain sounds have 32 channels of their own, which the full placed ones do not use up.
    for (int i = 0; i < 32; ++i)
        handles.push_back(SOUND_PlayStereoSound(bank, 0));
    EXPECT_THAT(handles, testing::Each(testing::Ne(SOUND_NONE)));
    clearLog();
    EXPECT_EQ(SOUND_PlayStereoSound(bank, 0), SOUND_NONE);
    EXPECT_EQ(log(), "");  // for plain sounds this is nothing unusual
    SOUND_StopSoundImmediate(SOUND_ALL);
    // One tick after the stop the channels can be taken again.
    EXPECT_TRUE(ends(handles.back()));
    EXPECT_NE(SOUND_PlayStereoSound(bank, 0), SOUND_NONE);
}

TEST_F(SoundTest, TwoChannelsPlayWithoutAPlace)
{
    m_image.wave.channels = 2;
    SOUND_BANK* bank = loadBank("music", true);
    const uint32_t handle = SOUND_Play3DSound(bank, 0, &HERE, false);
    // Channels below 64 are the placed ones. A wave of two channels asked for with a place ends up
    // among the plain ones.
    EXPECT_GE(handle & 0xFF, 64u);
    EXPECT_TRUE(lasts(handle));
}

TEST_F(SoundTest, PausedSinglyIsNotResumedWithAll)
{
    // A category of its own lets SOUND_IsCategoryPlaying tell whether these sounds run.
    m_image.sound.category = 3;
    SOUND_BANK* bank = loadBank("effects");
    const uint32_t one = SOUND_PlayStereoSound(bank, 0);
    SOUND_PauseIndividualSound(one);
    SOUND_PauseAllSound();
    SOUND_ResumeAllSound();
    // The first sound was paused by itself, so resuming all leaves it paused.
    EXPECT_FALSE(SOUND_IsCategoryPlaying(3));
    const uint32_t two = SOUND_PlayStereoSound(bank, 0);
    EXPECT_TRUE(SOUND_IsCategoryPlaying(3));
    SOUND_PauseAllSound();
    EXPECT_FALSE(SOUND_IsCategoryPlaying(3));
    SOUND_ResumeAllSound();
    EXPECT_TRUE(SOUND_IsCategoryPlaying(3));
    SOUND_StopSoundImmediate(two);
    // Only its own resume starts it again.
    SOUND_ResumeIndividualSound(one);
    EXPECT_TRUE(SOUND_IsCategoryPlaying(3));
    EXPECT_FALSE(SOUND_IsCategoryPlaying(2));

    // A stop that comes during the general pause still has to take effect after the resume.
    SOUND_PauseAllSound();
    SOUND_StopSound(one);
    SOUND_ResumeAllSound();
    EXPECT_TRUE(ends(one));
}

TEST_F(SoundTest, FollowsAPosition)
{
    // Looped, so the sound cannot end while its position is moved about.
    m_image.track.isLooping = m_image.wave.loopLength = 1;
    SOUND_BANK* bank = loadBank("effects");
    static VEC3 position;  // The sound thread follows it until the platform closes.
    position = {0, 5, 0};
    SOUND_Play3DSound(bank, 0, &position, true);
    const auto hear = [] {
        // The tick comes before the render, so that the new position is already in what is heard.
        DoTick();
        float samples[2 * 512];
        MIXER_render(samples, 512);
        // The last of the 512 frames: 2 * 511 = 1022 is its left sample and 1023 its right.
        return std::pair(samples[1022], samples[1023]);
    };
    auto [left, right] = hear();
    EXPECT_FLOAT_EQ(left, right);
    position = {5, 0, 0};
    std::tie(left, right) = hear();
    EXPECT_LT(left, right / 2);
    // A position that is not finite is logged and the last good one, {5, 0, 0}, stays in force, so
    // the sound does not change.
    position.x = INFINITY;
    EXPECT_EQ(hear(), std::pair(left, right));
    EXPECT_THAT(log(), testing::HasSubstr("Trackable position is a NAN!"));

    MTX camera = {};  // turned round
    // With the listener turned round, the sound on the right comes from the left, and the two
    // levels change places exactly.
    camera.m[2][1] = -1;
    SOUND_SetListenerFromCamera(&camera);
    EXPECT_EQ(hear(), std::pair(right, left));
}

TEST_F(SoundTest, BanksLoadOnce)
{
    SOUND_BANK* bank = loadBank("one/effects");
    // A bank is known by its name without the directory, so the second load gives back the first
    // bank.
    EXPECT_EQ(loadBank("two/effects"), bank);
    EXPECT_EQ(SOUND_FindBankByName("effects"), bank);
    // Cue names are compared with their case.
    EXPECT_EQ(SOUND_GetIndexFromName(bank, "Cue"), -1);
    const uint32_t handle = SOUND_PlayStereoSound(bank, 0);
    SOUND_UnloadBank(bank);
    // Unloading ends the bank's sounds at once, without a tick.
    EXPECT_FALSE(lasts(handle));
    EXPECT_EQ(SOUND_FindBankByName("effects"), nullptr);
    EXPECT_EQ(SOUND_LoadBank("missing"), nullptr);
    const std::string longPath(300, 'n');
    EXPECT_EQ(SOUND_LoadBank(longPath.c_str()), nullptr);
    // 1 << 20 samples of two bytes are 2 MiB, twice the pool.
    EXPECT_EQ(loadBank("larger than the pool", false, 1 << 20), nullptr);
    EXPECT_THAT(log(), testing::HasSubstr("larger than the pool'"));

    // The names differ only in the number at their end. Were two taken for the same bank, a place
    // would stay free and the fifty-first would load. The failed loads above must not have kept a
    // place either.
    for (int i = 0; i < 50; ++i)
        EXPECT_TRUE(loadBank(("a bank with a name that fills its field " + std::to_string(i)).c_str(), i % 2));
    EXPECT_EQ(loadBank("fifty-first"), nullptr);
    EXPECT_THAT(log(), testing::HasSubstr("Cant make new bank handle 'fifty-first'"));
}

TEST_F(SoundTest, VolumesComeInSteps)
{
    const struct {
        // The percentage is limited to 0 to 100 and returned; the volume is in hundredths of a
        // decibel, with -6400 for nothing.
        int32_t percent, result, volume;
    } cases[] = {{150, 100, 0}, {55, 55, -900}, {49, 49, -1200}, {-5, 0, -6400}};
    for (const auto& [percent, result, volume] : cases) {
        EXPECT_EQ(SOUND_SetCategoryVolume(1, percent), result);
        EXPECT_EQ(Category_getVolume(1), volume);
    }
    EXPECT_EQ(SOUND_GetReverbIndexFromName("cave"), 9);
    // The whole name has to match, not just its beginning.
    EXPECT_EQ(SOUND_GetReverbIndexFromName("caves"), -1);
}

TEST_F(SoundTest, WithoutMemoryItIsSwitchedOff)
{
    // The fixture has already started the system, so it is shut down before the failing start. The
    // destructor then shuts down a system that never came up.
    SOUND_ShutDown();
    expectAssert("audio.Pool");
    EXPECT_LT(SOUND_Initialise(1 << 30), 0);
    // After a failed start the calls must still return, here without a pool behind them.
    SOUND_SetListener(&HERE, &HERE, &HERE);
    EXPECT_EQ(loadBank("effects"), nullptr);
}

TEST_F(SoundTest, SwitchedOffDoesNothing)
{
    // Loaded and played while sound is still on, so the calls below get a real bank and a real
    // handle.
    SOUND_BANK* bank = loadBank("effects");
    const uint32_t handle = SOUND_PlayStereoSound(bank, 0);
    SOUND_SetEnabled(false);
    clearLog();
    EXPECT_FALSE(lasts(handle));
    EXPECT_FALSE(SOUND_IsCategoryPlaying(m_image.sound.category));
    EXPECT_EQ(SOUND_FindBankByName("missing"), nullptr);
    EXPECT_EQ(SOUND_PlayStereoSound(bank, 0), SOUND_NONE);
    EXPECT_EQ(SOUND_Play3DSound(bank, 0, &HERE, false), SOUND_NONE);
    EXPECT_EQ(loadBank("other"), nullptr);
    // The limit to 100 applies even when switched off.
    EXPECT_EQ(SOUND_SetCategoryVolume(1, 150), 100);
    // None of the calls may complain, not even about the missing bank.
    EXPECT_EQ(log(), "");
}

}  // namespace
