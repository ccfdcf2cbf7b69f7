#include "fullscreen/movieplayer.h"

#include "audio/sound.h"
#include "base/messages/messages.h"
#include "base/startup/startup.h"
#include "session/state.h"
#include "sounds/gameaudio.h"
#include "tests/support/whole_game_test.h"

namespace {

constexpr char MOVIE[] = "video/intro";

int s_frames = 0;

class MoviePlayerTest : public WholeGameTest
{
protected:
    MoviePlayerTest()
    {
        s_frames = 0;
        AUDIO_playStereoSound("STREAMS", "FIRE");  // a loop
    }
    static bool IsHeard()
    {
        constexpr uint32_t LOOPS = 2;
        return SOUND_IsCategoryPlaying(LOOPS);
    }
};

uint32_t onFrame(const MSG_HANDLE*)
{
    if (++s_frames == 3) {  // what the window's close box does
        FMVPlayer::Close();
        MAIN_setExitState(MAIN_QUIT);
    }
    return 0;
}

TEST_F(MoviePlayerTest, OtherSoundsWait)
{
    EXPECT_FALSE(FMVPLAYER_play("video/nowhere"));
    EXPECT_TRUE(IsHeard());
    EXPECT_TRUE(FMVPlayer::Play(MOVIE, 0));
    EXPECT_FALSE(FMVPLAYER_isFinished());
    EXPECT_FALSE(IsHeard());
    FMVPLAYER_stop();
    EXPECT_TRUE(FMVPLAYER_isFinished());
    EXPECT_TRUE(IsHeard());
}

TEST_F(MoviePlayerTest, TheCloseBoxEndsIt)
{
    MSG_addHandler(onFrame, "SYSMSG_FRAMESYNC", MSG_MESSAGE_ONLY);
    EXPECT_TRUE(FMVPLAYER_play(MOVIE));
    MSG_removeHandlerFn(onFrame, "SYSMSG_FRAMESYNC");
    EXPECT_EQ(s_frames, 3);
    EXPECT_TRUE(FMVPLAYER_isFinished());
    EXPECT_TRUE(IsHeard());
}

}  // namespace
