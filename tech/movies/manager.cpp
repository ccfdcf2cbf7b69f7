/*
 * Keeps a fixed list of movies and, while open, decodes and draws the playing ones at each frame
 * sync. Open registers a message handler that calls Update on the one static manager, and Close
 * removes it before emptying the list. The list holds plain pointers that it does not own, so a
 * movie must leave it before its memory goes; the movie's destructor sees to that.
 */
#include <algorithm>

#include "base/debug/debug.h"
#include "base/messages/messages.h"
#include "movies/movies.h"

namespace {

bool VIDEO_PLATFORM_open()
{
    return true;
}

bool VIDEO_PLATFORM_close()
{
    return true;
}

// Initialised at compile time, so it can be used whatever the order in which other statics are
// built. Its reset and update hooks do nothing.
constinit VIDEO_MANAGER s_manager({VIDEO_PLATFORM_open, [] {}, VIDEO_PLATFORM_close, [] {}});

uint32_t onFrameSync(const MSG_HANDLE*)
{
    s_manager.Update();
    return 0;
}

}  // namespace

VIDEO_MANAGER* VIDEO_MANAGER::Get()
{
    return &s_manager;
}

uint32_t VIDEO_MANAGER::Open()
{
    if (!DEBUG_require(!m_isOpen, "!(Bmanagerabstract::GetFlags()&BMANAGERABSTRACT::tStatusINITIALISED)",
                       "Manager already open!\n"))
        return 1;
    const bool isReady = m_hooks.open();
    if (isReady)
        MSG_addHandler(onFrameSync, "SYSMSG_FRAMESYNC", MSG_MESSAGE_ONLY);
    m_isOpen = true;
    return isReady ? 0 : 1;
}

uint32_t VIDEO_MANAGER::Close()
{
    if (!DEBUG_require(m_isOpen, "(Bmanagerabstract::GetFlags()&BMANAGERABSTRACT::tStatusINITIALISED)",
                       "Mananger closed before being open!\n"))
        return 1;
    MSG_removeHandlerFn(onFrameSync, "SYSMSG_FRAMESYNC");
    RemoveAllMovies();
    m_isOpen = false;
    return m_hooks.close() ? 0 : 1;
}

uint32_t VIDEO_MANAGER::Reset()
{
    if (DEBUG_require(m_isOpen, "(Bmanagerabstract::GetFlags()&BMANAGERABSTRACT::tStatusINITIALISED)",
                      "Cannot Reset a closed Manager!\n"))
        m_hooks.reset();
    return 0;
}

VIDEO_PC** VIDEO_MANAGER::FindMovie(const VIDEO_PC* movie)
{
    VIDEO_PC** const place = std::ranges::find(m_movies, movie);
    return place == std::end(m_movies) ? nullptr : place;
}

bool VIDEO_MANAGER::AddMovie(VIDEO_PC* movie)
{
    if (!DEBUG_require(movie, "movie", "NULL movie pointer!"))
        return false;
    // Free places hold null, so looking for null finds the first of them.
    VIDEO_PC** const place = FindMovie(nullptr);
    if (!place) {
        DEBUG_printf("No free slots left in movie list. Increase default array size!\n");
        return false;
    }
    *place = movie;
    return true;
}

void VIDEO_MANAGER::RemoveMovie(VIDEO_PC* movie)
{
    if (!DEBUG_require(movie, "movie", "NULL movie pointer!"))
        return;
    if (VIDEO_PC** const place = FindMovie(movie))
        *place = nullptr;
    else
        DEBUG_printf("Movie not in the movie list\n");
}

void VIDEO_MANAGER::RemoveAllMovies()
{
    std::ranges::fill(m_movies, nullptr);
}

uint32_t VIDEO_MANAGER::Update()
{
    if (!DEBUG_require(m_isOpen, "( Bmanagerabstract::GetFlags() & BMANAGERABSTRACT::tStatusINITIALISED )",
                       "Cannot update a closed video manager!"))
        return 2;
    m_hooks.update();
    constexpr uint32_t SHOWN = VIDEO_OPENED | VIDEO_PLAYING;
    for (VIDEO_PC* movie : m_movies) {
        if (!movie || (movie->flags & SHOWN) != SHOWN)
            continue;
        const bool isPaused = movie->flags & VIDEO_PAUSED;
        // A finished movie disappears from the screen but keeps its place in the list until it is
        // removed. A paused one gets past this test, so its picture stays even at the end.
        if (!isPaused && !(movie->flags & VIDEO_REPEATS) && movie->IsFinished())
            continue;
        // The result is not needed: when no frame is due, Draw shows the last picture again.
        if (!isPaused)
            movie->DecodeFrame();
        movie->Draw(contextId);
    }
    return 0;
}
