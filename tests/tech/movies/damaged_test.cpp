/*
 * Gives the movie player files that are absent, foreign, cut short or altered, and small pictures
 * in plain codings. Most are made from the fixture's two-card movie by changing bytes in its
 * header or body. A VIDEO_PC must count as finished after a failure, so that whoever waits for its
 * end can go on.
 */
#include "tests/tech/movies/movies_test.h"

#include <bink.h>

TEST_F(MovieTest, AMissingOrForeignFileIsNoMovie)
{
    constexpr size_t FRAME_TIME = 20;  // behind "vids"
    std::string slow = GetFile();
    // The number is little-endian, so its fourth byte is the highest and makes the frame time
    // enormous.
    slow[slow.find("vids") + FRAME_TIME + 3] = 0x7F;
    for (const std::string& name : {std::string("nowhere"), std::string(300, 'a'), Write("text", "no movie at all"),
                                    Write("list", "#EXTM3U\n#EXTINF:1,\nother.bik\n"), Write("slow", slow)})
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
        // Damage 0 keeps the whole file and 11 leaves about 2/13 of it; odd numbers also change
        // one byte in 997.
        std::string damaged = file.substr(0, file.size() - damage * file.size() / 13);
        for (size_t place = 100 + damage * 7; damage % 2 && place < damaged.size(); place += 997)
            damaged[place] = static_cast<char>(damaged[place] + 1 + damage);
        VIDEO_PC movie(Write("damaged" + std::to_string(damage), damaged).c_str());
        const bool isOpen = movie.Open();
        // 200 steps of 0.02 s are 4 s, twice the length of the undamaged movie.
        for (int frame = 0; isOpen && frame < 200 && !movie.IsFinished(); ++frame) {
            movie.DecodeFrame();
            Wait(0.02);
        }
        EXPECT_TRUE(movie.IsFinished()) << damage;
    }
}

TEST_F(MovieTest, PicturesOfAnySizeFillTheirPixelsAndNoMore)
{
    constexpr uint32_t BEHIND = 64, UNTOUCHED = 0x12345678;
    const std::string withAlpha(4, '\0');
    const struct { std::string coding; uint8_t bits, width, height; } cases[] = {
        {"I420", 12, 9, 5}, {"I420", 12, 24, 4}, {withAlpha, 32, 9, 5}};
    for (const auto& [coding, bits, width, height] : cases) {
        // Plain pixels: the cards' files are long enough for a few of them.
        std::string file = GetFile();
        const size_t place = file.find("MPNG");
        // The width lies 12 bytes before the coding, the height 8 and the bits 2. The old width
        // 320 is 0x140, so its second byte has to be cleared too.
        file[place - 12] = width, file[place - 11] = 0, file[place - 8] = height, file[place - 2] = bits;
        file.replace(place, 4, coding);
        BINK* movie = BinkOpen((Write("plain" + std::to_string(bits * width), file) + ".BIK").c_str());
        ASSERT_TRUE(movie);
        const uint32_t size = width * height;
        ASSERT_EQ(movie->Width * movie->Height, size);
        std::vector<uint32_t> pixels(size + BEHIND, UNTOUCHED);
        BinkDoFrame(movie);
        EXPECT_EQ(BinkCopyToBuffer(movie, pixels.data(), width * 4), 0);
        // UNTOUCHED has 0x12 on top, so it is not counted: 9 by 5 must give 45 opaque pixels and
        // leave 64 as they were.
        EXPECT_EQ(std::ranges::count_if(pixels, [](uint32_t pixel) { return pixel >> 24 == 0xFF; }), size);
        EXPECT_EQ(std::ranges::count(pixels, UNTOUCHED), BEHIND);
        BinkClose(movie);
    }
}
