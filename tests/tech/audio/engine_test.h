/// The engine without its thread: the test ticks it, and looks at every sample.
#pragma once
#include "audio/engine.h"
#include "platform/dsound/mixer.h"
#include "tests/support/platform_test.h"
#include "tests/tech/audio/bank_image.h"

// Frames in one tick of 1/60 second; a stereo buffer for a tick needs twice as many floats.
constexpr uint32_t RATE = MIXER_RATE, TICK = RATE / 60;

// Holds one wave bank and one sound bank at a time. Calling prepare again replaces both while the
// engine stays up, so a test can go through several images in a loop.
class EngineTest : public PlatformTest
{
protected:
    EngineTest()
    {
        MIXER_render(nullptr, 0);
        EXPECT_EQ(XACTEngineCreate(nullptr), DS_OK);
    }
    // The bank is released while the engine still exists. The unique_ptr deletes the object only
    // after this body has run.
    ~EngineTest() override
    {
        if (m_waves)
            WaveBank_release(m_waves.get());
        XACTEngineClose();
    }
    SoundCue* prepare(const BANK_IMAGE& image, std::string_view samples, BUFFER_MODE mode = BUFFER_MODE::Stereo,
                      bool isStreamed = false)
    {
        const std::string sounds = image.Sounds();
        // Must come before m_waves is assigned, because the assignment deletes the old bank.
        if (m_waves)
            WaveBank_release(m_waves.get());
        const std::string waves = image.Waves(samples);
        m_waves = isStreamed ? WaveBank_createStreamed(FILE_PTR(FILE_open(writeFile("waves.wwb", waves), 0)))
                             : WaveBank_createInMemory(copyImage(waves), static_cast<uint32_t>(waves.size()));
        EXPECT_TRUE(m_waves);
        WaveBank_register(m_waves.get());
        EXPECT_TRUE(SoundBankData_create(copyImage(sounds), static_cast<uint32_t>(sounds.size()), &m_sounds));
        SoundCue* cue;
        IXACTSoundBank_Prepare(&m_sounds, 0, mode, &cue);
        return cue;
    }
    SoundCue* play(const BANK_IMAGE& image, std::string_view samples, bool isStreamed = false)
    {
        SoundCue* cue = prepare(image, samples, BUFFER_MODE::Stereo, isStreamed);
        // A missing cue is passed on as null, for the test to check.
        if (cue)
            IXACTSoundBank_Play(cue, {0, 0, 0});
        return cue;
    }
    /// What is heard during so many ticks, as 16-bit numbers.
    static std::vector<int> hear(uint32_t ticks)
    {
        std::vector<int> heard;
        float samples[2 * TICK];
        for (uint32_t i = 0; i < ticks; ++i) {
            // The mixer goes first, so what the engine changes in this tick is heard from the next
            // one on.
            MIXER_render(samples, TICK);
            XACTEngineDoWork();
            // Keeps only the left channel, so an index into the result is a frame number.
            // Multiplying by 32768 undoes the scaling to floats: 0.5 becomes 16384.
            for (uint32_t j = 0; j < TICK; ++j)
                heard.push_back(static_cast<int>(samples[2 * j] * 32768));
        }
        return heard;
    }

    std::unique_ptr<WaveBank> m_waves;
    // A member, since Prepare is given its address and the cue is used after prepare returns.
    SoundBankData m_sounds{};
};
