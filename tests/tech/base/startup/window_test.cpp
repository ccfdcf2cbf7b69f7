/*
 * Checks the window procedure by calling it directly with messages, without a real window. Mouse
 * messages come out as MOUSE_INPUT events, which noteMouse collects; size messages change the
 * video mode; an editor's messages swap the window that the program draws to. What happens depends
 * on the shared g_platform and INPUT_MODE, so the fixture resets both for each test.
 */
#include "base/input/input.h"
#include "base/input/mouse.h"
#include "base/messages/messages.h"
#include "base/startup/startup_local.h"
#include "base/startup/videomode.h"
#include "tests/support/platform_test.h"

namespace {

// Packs two numbers the way Windows does. The step through uint16_t keeps a negative one in its
// own half: -120 becomes 0xFF88 and does not spill into the other.
constexpr LPARAM pair(int low, int high)
{
    return static_cast<uint16_t>(low) | static_cast<LPARAM>(static_cast<uint16_t>(high)) << 16;
}

// One entry for each event: type, place, movement and wheel, or the type alone if the event came
// without data.
std::vector<std::vector<int32_t>> s_events;

uint32_t noteMouse(const MSG_HANDLE*, int32_t type, const MOUSE_EVENT* event)
{
    if (event)
        s_events.push_back({type, event->x, event->y, event->dx, event->dy, event->wheel});
    else
        s_events.push_back({type});
    return 0;
}

class WindowTest : public PlatformTest
{
protected:
    WindowTest()
    {
        // Members that are not named here become zero, so a state left by another test is gone.
        g_platform = {.active = true, .running = true};
        INPUT_MODE = 0;
        s_events.clear();
        MSG_addHandler(noteMouse, "MOUSE_INPUT");
    }
    // The message outlives the fixture; a handler left behind would be called twice for each event
    // in the next test.
    ~WindowTest() override { MSG_removeHandlerFn(noteMouse, "MOUSE_INPUT"); }

    static LRESULT send(UINT message, WPARAM wParam = 0, LPARAM lParam = 0)
    {
        return PLATFORM_windowProc(nullptr, message, wParam, lParam);
    }
};

TEST_F(WindowTest, FollowsTheWindowsSizeOnlyWhenThereIsSomethingToSee)
{
    // The rows build on each other: the first sets a width of 800, which the others must leave
    // alone because the window is minimized, hidden, without area or not running.
    const struct {
        bool running;
        WPARAM kind;
        int width, height, expectedWidth;
    } cases[] = {
        {true, 0, 800, 600, 800}, {true, SIZE_MINIMIZED, 100, 100, 800}, {true, SIZE_MAXHIDE, 100, 100, 800},
        {true, 0, 0, 600, 800},   {true, 0, 100, 0, 800},                {false, 0, 100, 100, 800},
    };
    for (const auto& [running, kind, width, height, expectedWidth] : cases) {
        g_platform.running = running;
        send(WM_SIZE, kind, pair(width, height));
        EXPECT_EQ(VIDMODE_getWidth(), expectedWidth) << width << " x " << height;
    }
}

TEST_F(WindowTest, ReportsTheMouseFromItsSecondPlaceOn)
{
    // The first move just fixes the starting place, as there is nothing to measure a movement
    // from. The second then gives 90 - 100 = -10 and 70 - 50 = 20.
    send(WM_MOUSEMOVE, 0, pair(100, 50));
    EXPECT_TRUE(s_events.empty());
    send(WM_MOUSEMOVE, 0, pair(90, 70));
    // The left button reports the last place of the mouse, 90, 70, and not the 1, 1 of its
    // message. The middle button reports its own 3, 4, which does not become the last place: the
    // wheel's movement of 1 is still counted from 90.
    send(WM_LBUTTONDOWN, MK_LBUTTON, pair(1, 1));
    send(WM_LBUTTONUP);
    send(WM_MBUTTONDOWN, MK_MBUTTON, pair(3, 4));
    send(WM_MOUSEWHEEL, static_cast<WPARAM>(pair(0, -120)), pair(91, 70));
    const std::vector<std::vector<int32_t>> expected = {
        {MOUSE_MOVE, 90, 70, -10, 20, 0},   {MOUSE_LEFT_DOWN, 90, 70, 0, 0, 0},  {MOUSE_LEFT_UP},
        {MOUSE_MIDDLE_DOWN, 3, 4, 0, 0, 0}, {MOUSE_WHEEL, 91, 70, 1, 0, -120},
    };
    EXPECT_EQ(s_events, expected);
}

TEST_F(WindowTest, LeavesMostOfTheMouseToDirectInput)
{
    INPUT_MODE = 3;
    // With this mode the window ignores moves and the left and right buttons; of the five messages
    // one leads to an event.
    for (const UINT message : {WM_MOUSEMOVE, WM_MOUSEMOVE, WM_LBUTTONDOWN, WM_RBUTTONUP, WM_MBUTTONUP})
        send(message);
    EXPECT_EQ(s_events, std::vector<std::vector<int32_t>>{{MOUSE_MIDDLE_UP}});

    // A zero in wParam means that the window was deactivated.
    send(WM_ACTIVATE, 0);
    send(WM_MOUSEWHEEL);
    send(WM_MOUSEWHEEL);
    EXPECT_EQ(s_events.size(), 1u) << "the window is not active";
}

TEST_F(WindowTest, LendsThePictureToAnEditor)
{
    PLATFORM_registerEditorMessages();
    // Windows gives the same number for the same text, so these match the ones that the module
    // registered.
    const UINT connect = RegisterWindowMessageA("UWM_CONNECT"), disconnect = RegisterWindowMessageA("UWM_DISCONNECT");
    constexpr WPARAM EDITOR = 7;
    const auto editor = reinterpret_cast<HWND>(EDITOR);

    g_platform.running = false;
    // The answer is the message's own number even when the request is not carried out, so it does
    // not tell the editor whether it got the picture.
    EXPECT_EQ(send(connect, EDITOR), connect);
    EXPECT_EQ(PLATFORM_getWindow(), nullptr) << "too early";

    g_platform.running = true;
    EXPECT_EQ(send(connect, EDITOR), connect);
    EXPECT_EQ(PLATFORM_getWindow(), editor);
    // The mode has to be set again for the new window.
    EXPECT_TRUE(VIDMODE_getFlags() & VIDMODE_REAPPLY);
    EXPECT_EQ(send(disconnect), disconnect);
    EXPECT_EQ(PLATFORM_getWindow(), nullptr);
}

int s_hookCalls;
void hook(HWND, uint32_t, WPARAM, LPARAM) { ++s_hookCalls; }

TEST_F(WindowTest, ShowsEveryMessageToSixteenHooks)
{
    // One more than there is room for; the seventeenth is dropped, and the sixteen before it still
    // get the message.
    for (int i = 0; i < 17; ++i)
        PLATFORM_addWindowHook(nullptr, hook);
    EXPECT_EQ(send(WM_SYSCOMMAND), 0);
    EXPECT_EQ(s_hookCalls, 16);
}

}  // namespace
