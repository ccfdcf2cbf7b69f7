/// The movie codec's interface, as far as the program uses it. Bodies: platform/bink, over FFmpeg's libraries. Movies
/// are known by their content, whatever they are called: Bink, AVI or Matroska.
///
///     while (movie->FrameNum < movie->Frames) {
///         if (BinkWait(movie) == 0) {
///             BinkDoFrame(movie);
///             BinkCopyToBuffer(movie, pixels, pitch);
///             BinkNextFrame(movie);
///         }
///         ...draw...
///     }
///
/// The sound plays by itself from the first frame on, as long as BinkWait is called several times a second. Main
/// thread.
#pragma once
#include <cstdint>

struct BINK {
    uint32_t Width, Height;
    uint32_t Frames;
    uint32_t FrameNum;  ///< Of the next frame, from 0. At the end, the movie can begin again.
};

BINK* BinkOpen(const char* fileName);  ///< Null when there is no such file, or it is no movie.
void BinkClose(BINK* movie);
int32_t BinkWait(BINK* movie);                                       ///< 0: the next frame is due.
void BinkDoFrame(BINK* movie);                                       ///< Leaves frames out to keep up with the sound.
int32_t BinkCopyToBuffer(BINK* movie, void* pixels, int32_t pitch);  ///< A8R8G8B8. Not 0: there was no picture.
void BinkNextFrame(BINK* movie);
void BinkGoto(BINK* movie);  ///< The first frame: the program goes to no other.
void BinkPause(BINK* movie, bool isPaused);
