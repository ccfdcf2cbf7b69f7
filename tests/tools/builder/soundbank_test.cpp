/*
 * Builds a sound bank and its wave bank from a text and small WAV files made in memory, then loads
 * both with the audio engine's own readers. Settings, names and samples must come back as written.
 * The other test gives one faulty text after another and looks for the message. The fixture keeps
 * the two images of the latest build, which the readers get as copies.
 */
#include "tools/builder/soundbank.h"

#include "audio/engine.h"
#include "base/containers/hashname.h"
#include "tests/support/platform_test.h"
#include "tests/tech/audio/bank_image.h"

using namespace std::string_literals;

namespace {

class SoundBankWriterTest : public PlatformTest
{
protected:
    std::string wave(uint32_t rate, std::string_view samples, uint16_t bits = 16)
    {
        ByteWriter out;
        // The dashes fill the size field of the file, so the builder must find its way by the
        // chunks. The "note" chunk in front of the format has to be skipped.
        out.write("RIFF----WAVEnote");
        out.write<uint32_t>(3);  // an odd size is padded
        // The suffix s keeps the zero bytes; as a plain literal the text would end at the first.
        // The first zero is the padding after "abc", then comes a format chunk of 16 bytes for PCM
        // with one channel.
        out.write("abc\0fmt \x10\0\0\0\x01\0\x01\0"s);
        out.write<uint32_t>(rate);
        // Takes the place of the byte rate and the block size, 4 and 2 bytes.
        out.fill(6);
        out.write<uint16_t>(bits);
        out.write("data");
        out.write<uint32_t>(static_cast<uint32_t>(samples.size()));
        out.write(samples);
        return out.image();
    }
    // The file's name without its ending becomes the name of the wave bank, "effects".
    bool build(std::string_view text) { return BUILD_soundBank(writeFile("effects.sounds", text), m_sounds, m_waves); }

    std::string m_sounds, m_waves;
};
TEST_F(SoundBankWriterTest, TheProgramReadsBackWhatWasWritten)
{
    writeFile("one.wav", wave(22050, "11"));
    writeFile("two.wav", wave(44100, "222", 8));
    ASSERT_TRUE(build("[shot]\nwave one.wav two.wav\nvolume -6\ndistance 2 40\npitch -60 61\nfade 7 8\n"
                      "[hum]\nwave two.wav\nloop yes\ncategory 3"));

    SoundBankData bank{};
    ASSERT_TRUE(SoundBankData_create(copyImage(m_sounds), static_cast<uint32_t>(m_sounds.size()), &bank));
    const auto waves = WaveBank_createInMemory(copyImage(m_waves), static_cast<uint32_t>(m_waves.size()));
    ASSERT_TRUE(waves);
    EXPECT_EQ(waves->nameHash, HASH_hashString("effects"));
    // two.wav is stored twice, because looping belongs to the wave record: once it plays through
    // for shot, once it loops for hum.
    ASSERT_EQ(waves->waveCount, 3u);

    const struct {
        uint32_t rate;
        uint16_t bits;
        const char* samples;
        bool isLooping;
    } expected[] = {{22050, 16, "11", false}, {44100, 8, "222", false}, {44100, 8, "222", true}};
    for (int i = 0; i < 3; ++i) {
        const WAVE_RECORD& wave = waves->waves.get()[i];
        EXPECT_EQ(wave.rate, expected[i].rate);
        EXPECT_EQ(wave.bits, expected[i].bits);
        // Offsets count from the start of the whole image, not from the first sample.
        EXPECT_EQ(m_waves.substr(wave.offset, wave.length), expected[i].samples);
        EXPECT_EQ(wave.loopLength != 0, expected[i].isLooping);
    }
    ASSERT_EQ(bank.cueCount, 2u);
    EXPECT_EQ(bank.cues.get()[1].name, HASH_hashString("hum"));
    const SOUND &shot = bank.sounds.get()[0], &hum = bank.sounds.get()[1];
    // Stored in hundredths: -6 becomes -600.
    EXPECT_EQ(shot.volume, -600);
    EXPECT_EQ(shot.maximumDistance, 40);
    // A sound is placed in the world because it has a distance. hum has none.
    EXPECT_TRUE(shot.isPlaced);
    EXPECT_EQ(shot.track.waveCount, 2u);
    EXPECT_EQ(shot.track.pitchUp, 61);
    EXPECT_EQ(shot.track.fadeOutTime, 8u);
    EXPECT_FALSE(hum.isPlaced);
    EXPECT_TRUE(hum.track.isLooping);
    EXPECT_EQ(hum.category, 3u);
}

TEST_F(SoundBankWriterTest, SaysWhatIsWrong)
{
    writeFile("deep.wav", wave(22050, "123", 24));
    // "fade" needs two values, neither negative, and "volume" just one, so too few, too many and
    // wrong values share a message. The sounds file itself serves as a file that exists but is no
    // WAV.
    const struct {
        const char *text, *problem;
    } cases[] = {
        {"[shot]\nvolume 0", "\"shot\" names no wave"},
        {"[shot]\nwave missing.wav", "missing.wav cannot be read"},
        {"[shot]\nwave effects.sounds", "effects.sounds is no WAV file"},
        {"[shot]\nwave deep.wav", "Save it as 16-bit PCM"},
        {"[shot]\nvolum 0", "line 2: there is no such setting"},
        {"[shot]\nfade 500", "line 2: there is no such setting, or not with these values"},
        {"[shot]\nfade -500 0", "line 2: there is no such setting, or not with these values"},
        {"[shot]\nvolume -6 5", "line 2: there is no such setting, or not with these values"},
        {"[shot]\n[shot]", "line 2: there are two sounds of this name"},
        {"volume 0", "line 1: a [sound] must come first"},
    };
    for (const auto& [text, problem] : cases) {
        testing::internal::CaptureStderr();
        EXPECT_FALSE(build(text));
        EXPECT_THAT(testing::internal::GetCapturedStderr(), testing::HasSubstr(problem));
    }
}

}  // namespace
