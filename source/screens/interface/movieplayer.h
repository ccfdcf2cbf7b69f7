/// Plays movies over the whole picture: at a level's beginning and end. Sounds and pictures in picture wait meanwhile.
/// Life cycle: FMVPLAYER_open, then plays, then FMVPlayer::Close (base/startup/startup.h).
#pragma once
#include <cstdint>

enum FMVPLAYER_FLAG : uint32_t {
    FMVPLAYER_SKIPPABLE = 0x10,  ///< By "accept".
    FMVPLAYER_BLOCKING = 0x20,   ///< The call comes back when the movie is over. Otherwise stop it then.
};

bool FMVPLAYER_open();  ///< False: it is open already.
/// To its end, or until "accept". Without extension. False: there is no such movie, and nothing has changed.
bool FMVPLAYER_play(const char* name);
bool FMVPLAYER_isFinished();  ///< Also when there is none.
void FMVPLAYER_stop();

/// The open player's own operations.
namespace FMVPlayer {
bool Open();  ///< Also the movies' manager.
bool Play(const char* name, uint32_t flags);  ///< As FMVPLAYER_play, with FMVPLAYER_FLAG.
bool IsFinished();
void Stop();
bool Shutdown();
}  // namespace FMVPlayer
