#include "fullscreen/movieplayer.h"

#include <memory>

#include "audio/sound.h"
#include "base/startup/startup.h"
#include "controls/control.h"
#include "display/gamecontext.h"
#include "fullscreen/fades.h"
#include "interface/screens.h"
#include "movies/movies.h"
#include "render/debugdraw/plot.h"
#include "render/immediate/immediate.h"
#include "session/state.h"

namespace {

struct MOVIE_PLAYER {
    std::unique_ptr<VIDEO_PC> movie;
    bool isBlocking = false;  ///< Its loop runs.
};
constinit MOVIE_PLAYER* s_player = nullptr;

/// The movies' manager draws the picture in each frame sync.
void runFrame()
{
    MAIN_updateScreenFades(SYS_FRAMETIME.seconds);
    GAMECONTEXT_render();
    VQ_PLOT_depthTestOn();
    VQ_PLOT_resetFrame();
    VQ_IMMEDIATE_newFrame();
    SYS_frameSync();
    CONTROL_update();
    MAIN_quitIfAsked();
}

void runToItsEnd(bool isSkippable)
{
    MAIN_screenFadeIn(FADE_BLACK_2, 0, 0.5f);
    s_player->isBlocking = true;
    bool isSkipped = false;
    while (!isSkipped && !FMVPlayer::IsFinished() && !(MAIN_getExitState() & MAIN_QUIT)) {
        runFrame();
        isSkipped = isSkippable && CONTROL_readActionAny(CONTROL_ACTION::ACCEPT, CONTROL_PRESSED);
    }
    s_player->isBlocking = false;
    FMVPlayer::Stop();
}

}  // namespace

void FMVPLAYER_open()
{
    if (s_player)
        return;
    s_player = new MOVIE_PLAYER;
    FMVPlayer::Open();
}

void FMVPlayer::Open()
{
    VIDEO_MANAGER::Get()->Open();
    VIDEO_MANAGER::Get()->contextId = GAMECONTEXT_getId(GAMECONTEXT_INTERFACE);
}

/// The window's close box calls it, too: then a movie's loop ends by itself, since the program shall quit.
int32_t FMVPlayer::Close()
{
    if (!s_player || s_player->isBlocking)
        return 1;
    Shutdown();
    delete s_player;
    s_player = nullptr;
    return 1;
}

void FMVPlayer::Shutdown()
{
    Stop();
    VIDEO_MANAGER::Get()->Close();
}

bool FMVPLAYER_play(const char* name)
{
    return FMVPlayer::Play(name, FMVPLAYER_BLOCKING | FMVPLAYER_SKIPPABLE);
}

bool FMVPlayer::Play(const char* name, uint32_t flags)
{
    if (!s_player)
        return false;
    Stop();
    auto movie = std::make_unique<VIDEO_PC>(name);
    if (!movie->Open())
        return false;
    UIManager::PausePIP(true);
    SOUND_PauseAllSound();
    movie->flags |= VIDEO_PLAYING;
    VIDEO_MANAGER::Get()->AddMovie(movie.get());
    s_player->movie = std::move(movie);
    if (flags & FMVPLAYER_BLOCKING)
        runToItsEnd(flags & FMVPLAYER_SKIPPABLE);
    return true;
}

bool FMVPlayer::IsFinished()
{
    return !s_player || !s_player->movie || s_player->movie->IsFinished();
}

void FMVPlayer::Stop()
{
    if (!s_player || !s_player->movie)
        return;
    s_player->movie.reset();
    SOUND_ResumeAllSound();
    UIManager::PausePIP(false);
}
