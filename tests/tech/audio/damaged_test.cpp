// Banks that lie about what they hold.
#include <random>

#include "tests/tech/audio/engine_test.h"

namespace {

using DamagedBankTest = EngineTest;

TEST_F(DamagedBankTest, AWaveThatCannotBePlayedFailsOnlyItsOwnCue)
{
    const struct {
        const char* what;
        void (*damage)(BANK_IMAGE& image);
        bool isPlayable;
    } cases[] = {
        {"nothing", [](BANK_IMAGE&) {}, true},
        {"half a frame", [](BANK_IMAGE& image) { image.wave.length = 7; }, true},
        {"less than a frame",
         [](BANK_IMAGE& image) { image.wave.length = image.track.isLooping = image.wave.loopLength = 1; }, true},
        {"channels", [](BANK_IMAGE& image) { image.wave.channels = 0; }, false},
        {"bits", [](BANK_IMAGE& image) { image.wave.bits = 24; }, false},
        {"rate", [](BANK_IMAGE& image) { image.wave.rate = 0; }, false},
        {"length", [](BANK_IMAGE& image) { image.wave.length = 9; }, false},
        {"offset", [](BANK_IMAGE& image) { image.wave.offset = 0xFFFFFFFF; }, false},
        {"wave number", [](BANK_IMAGE& image) { image.waveNumber = 1; }, false},
        {"sound number", [](BANK_IMAGE& image) { image.soundNumber = 1; }, false},
        {"no sounds", [](BANK_IMAGE& image) { image.cue.soundCount = 0; }, false},
        {"no tracks", [](BANK_IMAGE& image) { image.sound.trackCount = 0; }, false},
        {"no waves", [](BANK_IMAGE& image) { image.track.waveCount = 0; }, false},
    };
    for (const auto& [what, damage, isPlayable] : cases) {
        BANK_IMAGE image;
        damage(image);
        EXPECT_EQ(play(image, "12345678") != nullptr, isPlayable) << what;
        hear(2);
        SoundCue* cue;
        EXPECT_EQ(IXACTSoundBank_Prepare(&m_sounds, 1, BUFFER_MODE::Any, &cue), E_FAIL);
    }
}

TEST_F(DamagedBankTest, CutFilesAreRefused)
{
    const std::string sounds = BANK_IMAGE().Sounds(), waves = BANK_IMAGE().Waves("");
    for (uint32_t size = 1; size < sounds.size(); ++size) {
        SoundBankData bank{};
        EXPECT_FALSE(SoundBankData_create(copyImage(sounds.substr(0, size)), size, &bank)) << size;
    }
    for (uint32_t size = 1; size < waves.size(); ++size)
        EXPECT_FALSE(WaveBank_createInMemory(copyImage(waves.substr(0, size)), size)) << size;

    std::string other = waves;
    other[36] = 1;  // a kind that is never in memory
    EXPECT_FALSE(WaveBank_createInMemory(copyImage(other), static_cast<uint32_t>(other.size())));
    other = waves;
    std::ranges::fill_n(other.begin(), 32, 'n');
    EXPECT_FALSE(WaveBank_createInMemory(copyImage(other), static_cast<uint32_t>(other.size())));
}

TEST_F(DamagedBankTest, AnyBytesAreSafe)
{
    Cue_release(play({}, "12345678"));
    const std::string original = BANK_IMAGE().Sounds();
    std::mt19937 random(1);
    for (int i = 0; i < 5000; ++i) {
        std::string image = original;
        for (int j = 0; j < 3; ++j)
            image[random() % image.size()] = static_cast<char>(random() % 4 ? random() % 3 : random());
        if (!SoundBankData_create(copyImage(image), static_cast<uint32_t>(image.size()), &m_sounds))
            continue;
        for (uint32_t number = 0; number < m_sounds.cueCount; ++number) {
            SoundCue* cue;
            if (FAILED(IXACTSoundBank_Prepare(&m_sounds, static_cast<int32_t>(number), BUFFER_MODE::Any, &cue)))
                continue;
            IXACTSoundBank_Play(cue, {1, 2, 3});
            XACTEngineDoWork();
            Cue_release(cue);
        }
    }
}

}  // namespace
