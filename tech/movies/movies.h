/// Movies over the whole screen, with sound. They are made for a screen of 4:3, whatever the size of their picture. The
/// manager shows those in its list, frame by frame, while they play.
///
///     VIDEO_PC* movie = new VIDEO_PC("$(ROOT)/video/intro");
///     if (movie->Open()) {
///         movie->flags |= VIDEO_PLAYING;
///         VIDEO_MANAGER::Get()->AddMovie(movie);
///     }
///     ...                        // until movie->IsFinished()
///     delete movie;
///
/// Life cycle: VIDEO_MANAGER::Open, VIDEO_MANAGER::Close. Main thread.
#pragma once
#include <cstdint>

#include "base/files/files.h"

struct BINK;
struct VQ_SURFACE;
struct VQ_Texture;

enum VIDEO_FLAG : uint32_t {
    VIDEO_REPEATS = 4,  ///< Begins again at its end.
    VIDEO_PAUSED = 8,
    VIDEO_OPENED = 0x10,
    VIDEO_PLAYING = 0x20,  ///< The owner sets it.
};

class VIDEO_PC
{
public:
    explicit VIDEO_PC(const char* name);  ///< Without ".BIK".
    ~VIDEO_PC();                          ///< Closes it and takes it out of the manager's list.
    VIDEO_PC(const VIDEO_PC&) = delete;
    VIDEO_PC& operator=(const VIDEO_PC&) = delete;

    bool Open();  ///< A missing or damaged file is logged.
    void Close();
    void Pause();
    void Resume();
    bool IsFinished() const;
    bool Restart();
    uint32_t GetWidth() const;
    uint32_t GetHeight() const;
    bool DecodeFrame();  ///< False when none was due.
    bool Draw(uint32_t contextId);

    uint32_t flags = 0;

private:
    bool CheckOpened() const;
    void CopyFrame();

    char m_name[FILE_MAX_FILENAME];
    BINK* m_bink = nullptr;
    VQ_SURFACE* m_surface = nullptr;
    VQ_Texture* m_texture = nullptr;
};

/// What the manager asks of the platform. The decoder looks after itself, so there is little to do.
struct VIDEO_PLATFORM_HOOKS {
    bool (*open)();
    void (*reset)();
    bool (*close)();
    void (*update)();
};

class VIDEO_MANAGER
{
public:
    explicit constexpr VIDEO_MANAGER(const VIDEO_PLATFORM_HOOKS& hooks) : m_hooks(hooks) {}
    static VIDEO_MANAGER* Get();

    uint32_t Open();   ///< 0, or 1 when the platform refuses.
    uint32_t Close();  ///< The same. The movies stay their owners'.
    uint32_t Reset();  ///< 0
    bool AddMovie(VIDEO_PC* movie);
    void RemoveMovie(VIDEO_PC* movie);
    void RemoveAllMovies();
    uint32_t Update();  ///< Every frame sync calls it. 0, or 2 when the manager is closed.

    uint32_t contextId = 0;  ///< The render context that shows the movies.

private:
    friend class VIDEO_PC;
    static constexpr uint32_t MAX_MOVIES = 8;

    VIDEO_PC** FindMovie(const VIDEO_PC* movie);  ///< Its place, or null; also that of null, which is a free one.

    VIDEO_PLATFORM_HOOKS m_hooks;
    bool m_isOpen = false;
    VIDEO_PC* m_movies[MAX_MOVIES] = {};
};
