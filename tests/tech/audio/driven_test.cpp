// A driven program's sounds move with its frames.
#include <cstdlib>
#include <fstream>

#include "audio/sound.h"
#include "base/startup/startup.h"
#include "tests/support/platform_test.h"
#include "tests/tech/audio/bank_image.h"

namespace {

class DrivenSoundTest : public PlatformTest
{
protected:
    /// In a process of its own, whose environment says where the sound goes.
    static void play(const char* bankPath)
    {
        SOUND_SetEnabled(true);
        SOUND_Initialise(1 << 20);
        SOUND_BANK* bank = SOUND_LoadBank(bankPath);
        uint32_t handle = SOUND_NONE;
        for (int frame = 1; frame <= 60; ++frame) {
            SYS_frameSync();
            if (frame == 10)
                handle = SOUND_PlayStereoSound(bank, 0);
            if (frame == 40)
                SOUND_StopSound(handle);
        }
        ExitProcess(SOUND_GetCurrentSample(handle) != 0);
    }
};

TEST_F(DrivenSoundTest, WriteTheSameSamplesEachTime)
{
    BANK_IMAGE image;
    image.track = {.waveCount = 1, .fadeInTime = 200, .fadeOutTime = 100, .isLooping = 1};
    image.wave.loopLength = 1;
    std::vector<int16_t> samples(700);
    for (size_t i = 0; i < samples.size(); ++i)
        samples[i] = static_cast<int16_t>(i * 40);
    writeFile("bank.wsb", image.Sounds());
    std::string bank = writeFile("bank.wwb", image.Waves(BANK_IMAGE::Bytes(samples)));
    bank.resize(bank.size() - 4);

    std::string heard[2];
    setenv("CORVATH_DRIVE", writeFile("drive.txt", "# nobody watches\n"), 1);
    for (std::string& sound : heard) {
        const char* file = writeFile("heard.wav", "");
        setenv("CORVATH_SOUND", file, 1);
        EXPECT_EXIT(play(bank.c_str()), testing::ExitedWithCode(0), "");
        std::ifstream in(file, std::ios::binary);
        sound.assign(std::istreambuf_iterator<char>(in), {});
    }
    unsetenv("CORVATH_DRIVE");
    unsetenv("CORVATH_SOUND");
    EXPECT_EQ(heard[0], heard[1]);

    constexpr size_t HEAD = 44, FRAME = 800 * 4;
    ASSERT_GE(heard[0].size(), HEAD + 45 * FRAME);
    EXPECT_LT(heard[0].size(), HEAD + 50 * FRAME);  // nothing is written after the last sound
    const auto loudest = [&](size_t frame) {
        const auto* at = reinterpret_cast<const int16_t*>(heard[0].data() + HEAD + frame * FRAME);
        return *std::max_element(at, at + FRAME / 2);
    };
    EXPECT_EQ(loudest(8), 0);
    EXPECT_GT(loudest(20), loudest(12));
    EXPECT_EQ(loudest(35), 699 * 40);
    EXPECT_LT(loudest(43), 699 * 40);
}

}  // namespace
