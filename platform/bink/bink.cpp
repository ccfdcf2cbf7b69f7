#include "movie.h"

namespace {

MOVIE* getMovie(BINK* handle)
{
    return static_cast<MOVIE*>(handle);
}

}  // namespace

BINK* BinkOpen(const char* fileName)
{
    auto movie = std::make_unique<MOVIE>();
    return movie->Open(fileName) ? movie.release() : nullptr;
}

void BinkClose(BINK* movie)
{
    delete getMovie(movie);
}

int32_t BinkWait(BINK* movie)
{
    return !getMovie(movie)->IsDue();
}

void BinkDoFrame(BINK* movie)
{
    getMovie(movie)->DecodeFrame();
}

int32_t BinkCopyToBuffer(BINK* movie, void* pixels, int32_t pitch)
{
    return !getMovie(movie)->CopyPicture(pixels, pitch);
}

void BinkNextFrame(BINK* movie)
{
    ++movie->FrameNum;
}

void BinkGoto(BINK* movie)
{
    getMovie(movie)->Restart();
}

void BinkPause(BINK* movie, bool isPaused)
{
    getMovie(movie)->Pause(isPaused);
}
