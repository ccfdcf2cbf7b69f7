/*
 * Plays the fixture's movie through the Bink calls, through VIDEO_PC and through the list of
 * VIDEO_MANAGER. Time moves on in Wait, which renders sound and returns its loudest sample, so
 * picture and sound are compared without a real clock. The manager is open when a test begins and
 * the fixture closes it at the end, so a test that closes it has to open it again.
 */
#include "tests/tech/movies/movies_test.h"

#include <bink.h>

using testing::HasSubstr;

TEST_F(MovieTest, PictureAndSoundKeepStep)
{
    BINK* movie = BinkOpen((Write("cards", GetFile()) + ".bik").c_str());  // names find files in any letter case
    ASSERT_TRUE(movie);
    EXPECT_EQ(movie->Width, 320u);
    EXPECT_EQ(movie->Frames, FRAMES);

    constexpr double STEP = 0.01;
    double time = 0, secondCard = 0, secondTone = 0;
    float before = 1;
    for (; movie->FrameNum < movie->Frames; time += STEP) {
        if (BinkWait(movie) == 0) {
            BinkDoFrame(movie);
            BinkNextFrame(movie);
        }
        // The 26th frame is the first of the second card; the comparison with 0 keeps the earliest
        // time it is seen.
        if (movie->FrameNum == FRAME_RATE + 1 && secondCard == 0)
            secondCard = time;
        const float loudness = Wait(STEP);
        // A jump to more than double marks a new tone, and the last such jump is the one that
        // stays.
        if (loudness > 2 * before)
            secondTone = time;
        before = loudness;
    }
    EXPECT_NEAR(secondTone, 1, 0.02);
    EXPECT_NEAR(secondCard, 1, 0.03);
    EXPECT_NEAR(time, 2, 0.05);

    BinkGoto(movie);
    EXPECT_EQ(movie->FrameNum, 0u);
    EXPECT_EQ(Wait(0.1), 0) << "what was ahead is not heard any more";
    BinkDoFrame(movie);
    BinkNextFrame(movie);
    Wait(0.5);
    BinkWait(movie);
    BinkDoFrame(movie);
    BinkNextFrame(movie);
    // Two frames were decoded since the return to the start, yet the number has to be near 0.6 *
    // 25 = 15.
    EXPECT_NEAR(movie->FrameNum, 0.6 * FRAME_RATE, 1) << "a slow game leaves frames out";
    BinkPause(movie, true);
    Wait(0.02);
    EXPECT_EQ(Wait(0.5), 0);
    BinkPause(movie, false);
    EXPECT_GT(Wait(0.1), 0);
    Wait(1.9);
    EXPECT_EQ(Wait(2), 0) << "while the game stalls nothing is heard twice";
    BinkClose(movie);
}

TEST_F(MovieTest, GoesOnAfterAStall)
{
    std::string file;
    EXPECT_FALSE(BUILD_movie(writeFile("endless.movie", "99999999999 one\n"), file));
    ASSERT_TRUE(BUILD_movie(writeFile("long.movie", "1 one\n5 two\n"), file));
    BINK* movie = BinkOpen((Write("long", file) + ".bik").c_str());
    ASSERT_TRUE(movie);
    const auto showNext = [&] {
        if (BinkWait(movie) != 0)
            return;
        BinkDoFrame(movie);
        BinkNextFrame(movie);
    };
    showNext();
    Wait(4);  // twice the sound that is ready
    for (int i = 0; i < 5; ++i)
        showNext();
    // The movie lasts 6 s, so after 4 s it should be near frame 100 of 150, although few frames
    // were shown.
    EXPECT_NEAR(movie->FrameNum, 4 * FRAME_RATE, 2);
    EXPECT_GT(Wait(0.1), 0) << "it is heard again";
    BinkClose(movie);
}

TEST_F(MovieTest, TheManagerShowsWhatPlays)
{
    constexpr uint32_t RED_GROUND = 0xFF0000, GREY = 0x202020;
    VIDEO_PC movie(Write("shown", GetFile()).c_str());
    ASSERT_TRUE(movie.Open());
    EXPECT_FALSE(movie.Open());
    EXPECT_THAT(log(), HasSubstr("Already opened"));
    EXPECT_TRUE(VIDEO_MANAGER::Get()->AddMovie(&movie));
    // Red is what DrawPixel clears to: a movie in the list is not drawn until it is flagged as
    // playing.
    EXPECT_EQ(DrawPixel(), RED_GROUND);
    movie.flags |= VIDEO_PLAYING;
    EXPECT_EQ(DrawPixel(), 0u) << "the first card comes out of the dark";
    Wait(0.5);
    EXPECT_EQ(DrawPixel(), GREY);

    movie.Pause();
    Wait(1);
    EXPECT_EQ(DrawPixel(), GREY);
    movie.Resume();
    // The second spent in the pause must not count: 0.5 + 0.5 s is where the second card starts,
    // and another 1.1 s lead past the end at 2 s.
    Wait(0.5);
    EXPECT_LT(DrawPixel() & 0xFF, 8u) << "the second one does, too";
    Wait(1.1);
    // Drawing updates the manager, which lets the movie reach its end before the next check.
    DrawPixel();
    EXPECT_TRUE(movie.IsFinished());
    EXPECT_EQ(DrawPixel(), RED_GROUND);
    movie.flags |= VIDEO_REPEATS;
    EXPECT_EQ(DrawPixel(), 0u);
    EXPECT_FALSE(movie.IsFinished());
    movie.Close();
    EXPECT_EQ(DrawPixel(), RED_GROUND);
    expectAssert("Video not been opened yet!", 2);
    EXPECT_FALSE(movie.DecodeFrame());
    EXPECT_FALSE(movie.Draw(0));
    expectAssert("Width unknown as bink not yet opened!");
    EXPECT_EQ(movie.GetWidth(), 0u);
}

TEST_F(MovieTest, TheListHasRoomForEight)
{
    VIDEO_PC movies[] = {VIDEO_PC("1"), VIDEO_PC("2"), VIDEO_PC("3"), VIDEO_PC("4"), VIDEO_PC("5"),
                         VIDEO_PC("6"), VIDEO_PC("7"), VIDEO_PC("8"), VIDEO_PC("9")};
    // The ninth movie alone is turned away. None of them is open, which the list does not mind.
    for (VIDEO_PC& movie : movies)
        EXPECT_EQ(VIDEO_MANAGER::Get()->AddMovie(&movie), &movie != &movies[8]);
    EXPECT_THAT(log(), HasSubstr("No free slots left in movie list. Increase default array size!\n"));
    VIDEO_MANAGER::Get()->RemoveMovie(&movies[3]);
    EXPECT_TRUE(VIDEO_MANAGER::Get()->AddMovie(&movies[8]));
    VIDEO_MANAGER::Get()->RemoveMovie(&movies[3]);
    EXPECT_THAT(log(), HasSubstr("Movie not in the movie list\n"));
}

TEST_F(MovieTest, CallsOutOfOrderAreReported)
{
    VIDEO_MANAGER* manager = VIDEO_MANAGER::Get();
    expectAssert("Manager already open!");
    EXPECT_EQ(manager->Open(), 1u);
    EXPECT_EQ(manager->Close(), 0u);
    expectAssert("Mananger closed before being open!");
    EXPECT_EQ(manager->Close(), 1u);
    expectAssert("Cannot update a closed video manager!");
    EXPECT_EQ(manager->Update(), 2u);
    // Without this the fixture would close a manager that is closed already and raise the assert
    // again.
    EXPECT_EQ(manager->Open(), 0u);
    expectAssert("NULL movie pointer!", 2);
    EXPECT_FALSE(manager->AddMovie(nullptr));
    manager->RemoveMovie(nullptr);
}
