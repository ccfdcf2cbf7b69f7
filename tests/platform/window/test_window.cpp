/*
 * Feeds SDL events into the platform's window and checks the Win32 messages that come out. Events
 * go into the SDL queue, pump fetches and dispatches them as messages, and procedure records each
 * in s_seen, which the fixture hands over and empties. Further tests cover the scaled picture, the
 * cursor, registered messages and message boxes.
 */
#include "platform/window/window.h"
#include "tests/support/layer_window.h"

#include <SDL.h>
#include <gmock/gmock.h>

namespace {

// Compared as a whole. PrintTo must stay in the same namespace, where GoogleTest finds it to print
// a mismatch.
struct SEEN {
    UINT message;
    WPARAM wParam;
    LPARAM lParam;
    bool operator==(const SEEN&) const = default;
};
void PrintTo(const SEEN& seen, std::ostream* out)
{
    *out << std::hex << "{" << seen.message << ", " << seen.wParam << ", " << seen.lParam << "}";
}

std::vector<SEEN> s_seen;

LRESULT procedure(HWND, UINT message, WPARAM wParam, LPARAM lParam)
{
    // Here lParam is an address that differs from run to run, so a zero is recorded in its place.
    if (message == WM_GETMINMAXINFO)
        lParam = 0;
    s_seen.push_back({message, wParam, lParam});
    return 0;
}

class Window : public testing::Test
{
protected:
    Window()
    {
        window = makeLayerWindow(procedure, 640, 480);
        ShowWindow(window, SW_SHOWMAXIMIZED);
        pump();
        // Sets aside the messages of creating and showing, so a test starts with an empty list.
        atStart = std::exchange(s_seen, {});
    }
    ~Window() override { DestroyWindow(window); }

    /// As the program does it, with the promise it relies on: a status says that a message follows.
    static void pump()
    {
        while (GetQueueStatus(0xFF)) {
            MSG message = {};
            // The assertion also leaves the loop: a status without a message could otherwise keep
            // it going forever.
            ASSERT_TRUE(PeekMessageA(&message, nullptr, 0, 0, PM_REMOVE));
            TranslateMessage(&message);
            DispatchMessageA(&message);
        }
    }

    static std::vector<SEEN> seenAfter(std::vector<SDL_Event> events)
    {
        for (SDL_Event& event : events)
            SDL_PushEvent(&event);
        pump();
        return std::exchange(s_seen, {});
    }

    HWND window;
    std::vector<SEEN> atStart;
};

SDL_Event key(Uint32 type, SDL_Scancode code, Uint8 repeat = 0)
{
    SDL_Event event = {.type = type};
    event.key.repeat = repeat;
    event.key.keysym = {.scancode = code, .sym = SDL_GetKeyFromScancode(code)};
    return event;
}

// Button events leave x and y out, so their messages can only get the place from the last motion.
// For the wheel, y is the distance turned and x is not used.
SDL_Event mouse(Uint32 type, int x, int y, Uint8 button = 0)
{
    SDL_Event event = {.type = type};
    if (type == SDL_MOUSEMOTION) {
        event.motion.x = x;
        event.motion.y = y;
    } else if (type == SDL_MOUSEWHEEL) {
        event.wheel.y = y;
    } else {
        event.button.button = button;
    }
    return event;
}

// Takes the code of any window event, as the tests also send SDL_WINDOWEVENT_MOVED with it.
SDL_Event focus(Uint8 change)
{
    SDL_Event event = {.type = SDL_WINDOWEVENT};
    event.window.event = change;
    return event;
}

SDL_Event text(const char* typed)
{
    SDL_Event event = {.type = SDL_TEXTINPUT};
    SDL_strlcpy(event.text.text, typed, sizeof event.text.text);
    return event;
}

}  // namespace

TEST_F(Window, TellsItsSizeAndActivationWhenShown)
{
    // Height in the high word and width in the low word: 0x01E00280.
    const LPARAM size = 480 << 16 | 640;
    EXPECT_THAT(atStart, testing::ElementsAre(SEEN{WM_CREATE, 0, 0}, SEEN{WM_GETMINMAXINFO, 0, 0},
                                              SEEN{WM_SIZE, SIZE_MAXIMIZED, size}, SEEN{WM_ACTIVATE, 1, 0},
                                              SEEN{WM_SETFOCUS, 0, 0}));
    ShowWindow(window, SW_SHOWNORMAL);
    // The window is visible already, so showing it again sends nothing.
    EXPECT_TRUE(s_seen.empty());
    DestroyWindow(window);
    EXPECT_THAT(s_seen, testing::ElementsAre(SEEN{WM_ACTIVATE, 0, 0}, SEEN{WM_DESTROY, 0, 0}));
    // A message to the destroyed window gives 0 and does not reach procedure, so the count stays
    // at 2.
    EXPECT_EQ(SendMessageA(window, WM_CLOSE, 0, 0), 0);
    EXPECT_EQ(s_seen.size(), 2u);
}

TEST_F(Window, TurnsEventsIntoMessages)
{
    const LPARAM place = 20 << 16 | 10;
    // The lParam of a key holds the repeat count in its low word, the scan code from bit 16, and
    // the extended mark in bit 24. Bit 30 says that the key was down before and bit 31 that it is
    // released. So W, with scan code 0x11, gives 0x110001 when pressed, 0x40110001 when repeated
    // and 0xC0110001 when released; the up arrow has 0x48 and the extended mark, hence 0x1480001.
    const struct {
        std::vector<SDL_Event> events;
        std::vector<SEEN> messages;
    } cases[] = {
        {{key(SDL_KEYDOWN, SDL_SCANCODE_W), key(SDL_KEYDOWN, SDL_SCANCODE_W, 1), key(SDL_KEYUP, SDL_SCANCODE_W)},
         {{WM_KEYDOWN, 'W', 0x110001}, {WM_KEYDOWN, 'W', 0x40110001}, {WM_KEYUP, 'W', 0xC0110001}}},
        {{key(SDL_KEYDOWN, SDL_SCANCODE_UP), key(SDL_KEYDOWN, SDL_SCANCODE_F12)},
         {{WM_KEYDOWN, 0, 0x1480001}, {WM_KEYDOWN, 0x7B, 0x580001}}},
        {{key(SDL_KEYDOWN, SDL_SCANCODE_RETURN), text("\xC3\xA4"), text("\xE2\x82\xAC")},
         {{WM_KEYDOWN, 13, 0x1C0001}, {WM_CHAR, 13, 0x1C0001}, {WM_CHAR, 0xE4, 1}}},  // no euro in these tables
        {{key(SDL_KEYDOWN, SDL_SCANCODE_LALT), key(SDL_KEYDOWN, SDL_SCANCODE_X), key(SDL_KEYUP, SDL_SCANCODE_LALT)},
         {{WM_SYSKEYDOWN, VK_MENU, 0x380001}, {WM_SYSKEYDOWN, 'X', 0x2D0001}, {WM_KEYUP, VK_MENU, 0xC0380001}}},
        {{mouse(SDL_MOUSEMOTION, 10, 20), mouse(SDL_MOUSEBUTTONDOWN, 0, 0, SDL_BUTTON_LEFT),
          mouse(SDL_MOUSEBUTTONUP, 0, 0, SDL_BUTTON_RIGHT), mouse(SDL_MOUSEBUTTONDOWN, 0, 0, SDL_BUTTON_X1)},
         {{WM_MOUSEMOVE, 0, place}, {WM_LBUTTONDOWN, 0, place}, {WM_RBUTTONUP, 0, place}}},
        {{key(SDL_KEYDOWN, SDL_SCANCODE_LSHIFT), mouse(SDL_MOUSEWHEEL, 0, -1), key(SDL_KEYUP, SDL_SCANCODE_LSHIFT)},
         {{WM_KEYDOWN, VK_SHIFT, 0x2A0001}, {WM_MOUSEWHEEL, 0xFF880004, place}, {WM_KEYUP, VK_SHIFT, 0xC02A0001}}},
        {{focus(SDL_WINDOWEVENT_FOCUS_GAINED), focus(SDL_WINDOWEVENT_FOCUS_LOST), focus(SDL_WINDOWEVENT_MOVED),
          focus(SDL_WINDOWEVENT_FOCUS_GAINED)},
         {{WM_ACTIVATE, 0, 0}, {WM_ACTIVATE, 1, 0}, {WM_SETFOCUS, 0, 0}}},
        {{{.type = SDL_QUIT}}, {{WM_CLOSE, 0, 0}}},
    };
    // The cases share one window and depend on their order: the wheel message carries the place
    // from the mouse case before it. Its wParam has -120 as 0xFF88 in the high word and the Shift
    // key as 4 in the low word. In the focus case the first gain sends nothing, because the window
    // is active already.
    for (const auto& [events, messages] : cases)
        EXPECT_EQ(seenAfter(events), messages);
}

TEST_F(Window, PromisesAMessageOnlyWhenOneFollows)
{
    SDL_Event moved = focus(SDL_WINDOWEVENT_MOVED);
    SDL_PushEvent(&moved);
    // An event is waiting, but no message comes of it, so the status has to look beyond the mere
    // presence of events.
    EXPECT_EQ(GetQueueStatus(0xFF), 0u);
    MSG message;
    EXPECT_FALSE(PeekMessageA(&message, nullptr, 0, 0, PM_REMOVE));
    PostQuitMessage(7);
    EXPECT_NE(GetQueueStatus(0xFF), 0u);
    EXPECT_TRUE(PeekMessageA(&message, nullptr, 0, 0, PM_REMOVE));
    EXPECT_EQ(message.message, WM_QUIT);
    // The exit code given to PostQuitMessage.
    EXPECT_EQ(message.wParam, 7u);
}

TEST_F(Window, ScalesItsPictureAndTheCursorWithIt)
{
    // Full screen, on an offscreen desktop of 1024 x 768.
    const struct {
        POINT size;
        // The picture keeps its proportions and is centred. 2048 x 768 is halved to 1024 x 384,
        // which leaves 192 above and below. 100 x 200 grows by 3.84 to 384 x 768, which leaves 320
        // on either side.
        RECT area;
    } cases[] = {
        {{640, 480}, {0, 0, 1024, 768}},
        {{2048, 768}, {0, 192, 1024, 576}},
        {{100, 200}, {320, 0, 704, 768}},
    };
    for (const auto& [size, area] : cases) {
        WINDOW_setPicture(size.x, size.y, true);
        const RECT shown = WINDOW_getPictureArea();
        // RECT and POINT have no comparison of their own, so their values go into arrays.
        EXPECT_EQ((std::array{shown.left, shown.top, shown.right, shown.bottom}),
                  (std::array{area.left, area.top, area.right, area.bottom}));
        const POINT corners[] = {{0, 0}, {size.x - 1, size.y - 1}}, outside = WINDOW_toPicture(-5, 5000);
        // Points beside the picture are moved to its nearest edge: -5 becomes 0, and 5000 the last
        // row.
        EXPECT_EQ((std::array{outside.x, outside.y}), (std::array{0, size.y - 1}));
        for (const POINT corner : corners) {
            const POINT inWindow = WINDOW_fromPicture(corner.x, corner.y);
            const POINT back = WINDOW_toPicture(inWindow.x, inWindow.y);
            // One pixel of tolerance, as a halved picture puts two of its columns on one of the
            // window.
            EXPECT_NEAR(back.x, corner.x, 1);
            EXPECT_NEAR(back.y, corner.y, 1);
        }
        RECT client;
        EXPECT_TRUE(GetClientRect(window, &client));
        // The program is told the size of its picture, not that of the desktop.
        EXPECT_EQ(client.right, size.x);
    }
    WINDOW_setPicture(800, 600, false);
    // In a window nothing is scaled, so the area is as wide as the picture.
    EXPECT_EQ(WINDOW_getPictureArea().right, 800);
}

TEST_F(Window, HasOneNumberForEachRegisteredMessage)
{
    const UINT first = RegisterWindowMessageA("UWM_CONNECT"), second = RegisterWindowMessageA("UWM_DISCONNECT");
    // Registered messages have numbers from 0xC000 up, apart from the fixed ones.
    EXPECT_GE(first, 0xC000u);
    EXPECT_NE(first, second);
    EXPECT_EQ(RegisterWindowMessageA("UWM_CONNECT"), first);
}

TEST_F(Window, AnswersQuestionsThatNobodySeesAsTheyPropose)
{
    // The default button is the answer: the second one, No, if the flag says so, and otherwise the
    // first.
    EXPECT_EQ(MessageBoxA(nullptr, "Ignore it?", "Assertion", MB_YESNO | MB_DEFBUTTON2), IDNO);
    EXPECT_EQ(MessageBoxA(nullptr, "Ignore it?", "Assertion", MB_YESNO), IDYES);
    EXPECT_EQ(MessageBoxA(nullptr, "Too bad.", "Error", MB_OK), IDOK);
}

TEST_F(Window, ShowsTheCursorByCount)
{
    // The count starts at 0 and the cursor shows while it is not negative. After two hides, one
    // show brings it to -1 and the cursor stays hidden; the next brings it to 0 and the cursor is
    // back.
    EXPECT_EQ(ShowCursor(FALSE), -1);
    EXPECT_EQ(ShowCursor(FALSE), -2);
    EXPECT_EQ(ShowCursor(TRUE), -1);
    EXPECT_EQ(SDL_ShowCursor(SDL_QUERY), SDL_DISABLE);
    EXPECT_EQ(ShowCursor(TRUE), 0);
    EXPECT_EQ(SDL_ShowCursor(SDL_QUERY), SDL_ENABLE);
    SetCursorPos(5, 6);
    POINT place;
    GetCursorPos(&place);
    EXPECT_EQ(place.y, 6);
}
