#include "tests/tech/movies/movies_test.h"

TEST_F(MovieTest, AMissingOrForeignFileIsNoMovie)
{
    for (const std::string& name : {std::string("nowhere"), std::string(300, 'a'), Write("text", "no movie at all"),
                                    Write("list", "#EXTM3U\n#EXTINF:1,\nother.bik\n")})
    {
        clearLog();
        VIDEO_PC movie(name.c_str());
        EXPECT_FALSE(movie.Open());
        EXPECT_TRUE(movie.IsFinished());
        EXPECT_THAT(log(), testing::HasSubstr("BinkOpen error with file '"));
    }
}

TEST_F(MovieTest, ADamagedMovieEnds)
{
    const std::string& file = GetFile();
    for (size_t damage = 0; damage < 12; ++damage) {
        std::string damaged = file.substr(0, file.size() - damage * file.size() / 13);
        for (size_t place = 100 + damage * 7; damage % 2 && place < damaged.size(); place += 997)
            damaged[place] = static_cast<char>(damaged[place] + 1 + damage);
        VIDEO_PC movie(Write("damaged" + std::to_string(damage), damaged).c_str());
        const bool isOpen = movie.Open();
        for (int frame = 0; isOpen && frame < 200 && !movie.IsFinished(); ++frame) {
            movie.DecodeFrame();
            Wait(0.02);
        }
    }
}
