#include <cstdlib>

#include <gmock/gmock.h>

#include <windows.h>

int main(int argumentCount, char** arguments)
{
    setenv("SDL_VIDEODRIVER", "offscreen", 1);  // no window on a desktop, which would want hands
    testing::InitGoogleMock(&argumentCount, arguments);
    GTEST_FLAG_SET(death_test_style, "threadsafe");
    // Threads of the platform are still running, so the process ends without static destructors, as the game does.
    ExitProcess(static_cast<UINT>(RUN_ALL_TESTS()));
}
