/// A movie of two cards, a second each, and a clock that moves by hand.
#pragma once
#include "movies/movies.h"
#include "platform/dsound/mixer.h"
#include "render/immediate/immediate.h"
#include "tests/support/contexts.h"
#include "tests/support/render_test.h"
#include "tools/builder/movie.h"

class MovieTest : public RenderTest
{
protected:
    static constexpr uint32_t FRAME_RATE = 25, FRAMES = 2 * FRAME_RATE;

    MovieTest()
    {
        VQ_IMMEDIATE_open({.handles = 10, .temporaryBytes = 4000, .persistentBytes = 0}, {}, 10);
        VIDEO_MANAGER::Get()->Open();
        VIDEO_MANAGER::Get()->contextId = openInterfaceContext();
        Wait(0);
    }
    ~MovieTest() override
    {
        VIDEO_MANAGER::Get()->Close();
        VQ_CONTEXT_closeAll();
        VQ_IMMEDIATE_close();
    }

    const std::string& GetFile()
    {
        static std::string s_file;
        if (s_file.empty()) {
            EXPECT_TRUE(BUILD_movie(writeFile("cards.movie", "1 one\n1 two\n"), s_file));
        }
        return s_file;
    }
    std::string Write(const std::string& name, const std::string& file)
    {
        const std::string path = writeFile(name + ".BIK", file);
        return path.substr(0, path.rfind('.'));
    }
    /// Returns the loudest sample of that time.
    static float Wait(double seconds)
    {
        std::vector<float> samples(2 * static_cast<size_t>(seconds * MIXER_RATE) + 2);
        MIXER_render(samples.data(), static_cast<uint32_t>(samples.size() / 2));
        return std::ranges::max(samples);
    }
    /// The colour in the middle of the movie's first row, where there is no text.
    uint32_t DrawPixel()
    {
        VQ_IMMEDIATE_newFrame();
        VIDEO_MANAGER::Get()->Update();
        VQ_RENDER_beginFrame();
        VQ_RENDER_beginCamera(nullptr);
        VQ_RENDER_clear(1, 0, 0, 1, 1, 1);
        VQ_CONTEXT_renderById(0);
        return ReadFrame()[WIDTH / 2] & 0xFFFFFF;
    }
};
