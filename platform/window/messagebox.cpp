#include "platform/window/window.h"

#include <SDL.h>
#include <iterator>
#include <string>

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
        .title = caption,
        .message = text,
        .numbuttons = static_cast<int>(isQuestion ? std::size(NO_UNLESS_YES) : std::size(OK)),
        .buttons = !isQuestion ? OK : proposesNo ? NO_UNLESS_YES : YES_UNLESS_NO,
    };
    int button = -1;
    if (SDL_ShowMessageBox(&box, &button) == 0 && button >= 0)
        answer = button;
    return answer;
}
