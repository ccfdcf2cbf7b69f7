#include "platform/window/window.h"

#include <SDL.h>
#include <chrono>
#include <csignal>
#include <functional>
#include <future>
#include <iterator>
#include <pthread.h>
#include <string>
#include <sys/prctl.h>
#include <unistd.h>

namespace {

constexpr SDL_MessageBoxButtonData OK[] = {{SDL_MESSAGEBOX_BUTTON_RETURNKEY_DEFAULT, IDOK, "OK"}};
constexpr SDL_MessageBoxButtonData NO_UNLESS_YES[] = {
    {0, IDYES, "Yes"},
    {SDL_MESSAGEBOX_BUTTON_RETURNKEY_DEFAULT | SDL_MESSAGEBOX_BUTTON_ESCAPEKEY_DEFAULT, IDNO, "No"},
};
constexpr SDL_MessageBoxButtonData YES_UNLESS_NO[] = {
    {SDL_MESSAGEBOX_BUTTON_RETURNKEY_DEFAULT, IDYES, "Yes"},
    {SDL_MESSAGEBOX_BUTTON_ESCAPEKEY_DEFAULT, IDNO, "No"},
};

/// The button, or -1 without an answer.
int show(const SDL_MessageBoxData& box)
{
    int button = -1;
    return SDL_ShowMessageBox(&box, &button) == 0 ? button : -1;
}

/// The window's close box and signals end the program while a box stands: nobody may come to answer it.
int endWhenClosed(void*, SDL_Event* event)
{
    constexpr UINT ENDED = 3;
    if (event->type == SDL_QUIT)
        ExitProcess(ENDED);
    return 0;
}

/// Our window answers meanwhile: where the main thread asks, another one waits for the box.
int ask(const SDL_MessageBoxData& box)
{
    // The desktop shows the box by a process of its own, which must not outlive this one.
    static const int s_isFollowed = pthread_atfork(nullptr, nullptr, [] { prctl(PR_SET_PDEATHSIG, SIGKILL); });
    const bool isMain = s_isFollowed == 0 && gettid() == getpid();
    SDL_AddEventWatch(endWhenClosed, nullptr);
    std::future<int> button = std::async(isMain ? std::launch::async : std::launch::deferred, show, std::cref(box));
    while (isMain && button.wait_for(std::chrono::milliseconds(20)) != std::future_status::ready)
        SDL_PumpEvents();
    const int answer = button.get();
    SDL_DelEventWatch(endWhenClosed, nullptr);
    return answer;
}

}  // namespace

int MessageBoxA(HWND, const char* text, const char* caption, UINT type)
{
    const bool isQuestion = type & MB_YESNO;
    const bool proposesNo = type & MB_DEFBUTTON2;
    int answer = !isQuestion ? IDOK : proposesNo ? IDNO : IDYES;
    if (!WINDOW_isWatched()) {
        OutputDebugStringA((std::string(caption) + "\n" + text + "\n").c_str());
        return answer;
    }
    const SDL_MessageBoxData box = {
        .flags = (type & MB_ICONWARNING) == MB_ICONWARNING ? SDL_MESSAGEBOX_WARNING : SDL_MESSAGEBOX_ERROR,
        .window = WINDOW_getSdl(),  // which stays behind it
        .title = caption,
        .message = text,
        .numbuttons = static_cast<int>(isQuestion ? std::size(NO_UNLESS_YES) : std::size(OK)),
        .buttons = !isQuestion ? OK : proposesNo ? NO_UNLESS_YES : YES_UNLESS_NO,
    };
    const int button = ask(box);
    return button >= 0 ? button : answer;
}
