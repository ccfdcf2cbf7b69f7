/// Plays movies over the whole picture: at a level's beginning and end. Sounds and pictures in picture wait meanwhile.
/// Life cycle: FMVPLAYER_open, then plays, then FMVPlayer::Close (base/startup/startup.h).
#pragma once
#include <cstdint>

enum FMVPLAYER_FLAG : uint32_t {
    FMVPLAYER_SKIPPABLE = 0x10,  ///< By "accept".
    FMVPLAYER_BLOCKING = 0x20,   ///< The call comes back when the movie is over. Otherwise stop it then.
};

void FMVPLAYER_open();
/// To its end, or until "accept". Without extension. False: there is no such movie, and nothing has changed.
bool FMVPLAYER_play(const char* name);

/// The one player.
namespace FMVPlayer {
void Open();  ///< The movies' manager, which draws them over the interface.
void Shutdown();
bool Play(const char* name, uint32_t flags);  ///< With FMVPLAYER_FLAG.
bool IsFinished();                            ///< Also when there is no movie.
void Stop();
}  // namespace FMVPlayer

inline bool FMVPLAYER_isFinished()
{
    return FMVPlayer::IsFinished();
}

inline void FMVPLAYER_stop()
{
    FMVPlayer::Stop();
}
