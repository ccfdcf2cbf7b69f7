/*
 * Tests from end to end how a script drives a program. The outer tests write a script into a
 * temporary folder and start this executable again, with CORVATH_DRIVE naming the script. That
 * child runs the disabled test, which goes through the frames and writes down what its window and
 * pad receive as one text. It compares the text, the clock and the pictures itself, and its exit
 * code carries the verdict back.
 */
#include "tests/support/layer_window.h"

#include <SDL.h>
#include <cstdlib>
#include <drive.h>
#include <filesystem>
#include <fstream>
#include <gmock/gmock.h>
#include <mmsystem.h>
#include <png.h>
#include <sys/wait.h>

namespace {

std::string s_heard;  ///< What the window and the pad received, as a text with the frames in it.

// Passes nothing on to DefWindowProcA, so WM_CLOSE leaves the window as it is and shows only in
// the text.
LRESULT procedure(HWND, UINT message, WPARAM wParam, LPARAM lParam)
{
    switch (message) {
    case WM_KEYDOWN:
        s_heard += std::string("+") + static_cast<char>(wParam);
        break;
    case WM_KEYUP:
        s_heard += std::string("-") + static_cast<char>(wParam);
        break;
    case WM_CHAR:
        s_heard += static_cast<char>(wParam);
        break;
    case WM_MOUSEMOVE:
        s_heard += "move" + std::to_string(LOWORD(lParam)) + "," + std::to_string(HIWORD(lParam));
        break;
    case WM_SIZE:
        s_heard += "size" + std::to_string(LOWORD(lParam)) + "," + std::to_string(HIWORD(lParam));
        break;
    case WM_CLOSE:
        s_heard += "close";
        break;
    }
    return 0;
}

int watchPad(void*, SDL_Event* event)
{
    if (event->type == SDL_CONTROLLERBUTTONDOWN)
        s_heard += "+pad";
    if (event->type == SDL_CONTROLLERBUTTONUP)
        s_heard += "-pad";
    if (event->type == SDL_CONTROLLERAXISMOTION && event->caxis.value != 0)
        s_heard += "axis" + std::to_string(event->caxis.value);
    return 0;
}

void runFrame(int frame)
{
    DRIVE_frameSync();
    s_heard += " " + std::to_string(frame) + ":";
    MSG message;
    while (GetQueueStatus(0xFF) && PeekMessageA(&message, nullptr, 0, 0, PM_REMOVE))
        DispatchMessageA(&message);
    // SDL reports the buttons of a controller only while it is open, so this has to come ahead of
    // the pad events that the script sends from frame 5 on.
    if (frame == 1)
        if (const auto pad = SDL_GameControllerOpen(0))
            SDL_AddEventWatch(watchPad, pad);
}

/// Starts this program again as one that is driven, in a folder of its own.
int runDriven(const std::string& script)
{
    char folder[] = "/tmp/driveXXXXXX";
    // The stream is a temporary and closes at the end of the statement, so the child finds the
    // whole script. mkdtemp writes the real name into folder.
    std::ofstream(mkdtemp(folder) + std::string("/walk.txt")) << script;
    // Resolved here, because within the shell command /proc/self/exe would name another program,
    // and a relative path would break after the cd.
    const std::string program = std::filesystem::read_symlink("/proc/self/exe");
    const std::string command = std::string("cd ") + folder + " && CORVATH_DRIVE=walk.txt '" + program +
                                "' --gtest_also_run_disabled_tests --gtest_filter=Driven.DISABLED_* 2>&1";
    const int status = std::system(command.c_str());
    std::filesystem::remove_all(folder);
    // A child that was killed by a signal gives -1, which no exit code can be.
    return WIFEXITED(status) ? WEXITSTATUS(status) : -1;
}

// Checks the size as well. The last pixel is the bottom right one, in the order red, green, blue.
std::array<uint8_t, 3> lastPixel(const std::string& file, unsigned width, unsigned height)
{
    png_image image = {.version = PNG_IMAGE_VERSION};
    EXPECT_TRUE(png_image_begin_read_from_file(&image, file.c_str())) << file;
    EXPECT_EQ(image.width, width);
    EXPECT_EQ(image.height, height);
    image.format = PNG_FORMAT_RGB;
    std::vector<uint8_t> pixels(PNG_IMAGE_SIZE(image));
    png_image_finish_read(&image, nullptr, pixels.data(), 0, nullptr);
    return {pixels.end()[-3], pixels.end()[-2], pixels.end()[-1]};
}

}  // namespace

TEST(Driven, ProgramReceivesWhatTheScriptSays)
{
    EXPECT_EQ(runDriven("2 key w down\n3 key w up\n3 type a_\n4 mouse 30 20\n5 pad a tap\n6 pad rightx 0.5\n"
                        "7 shot black.png\n8 shot shown.png\n9 window 100 50\n9 close\n"),
              0);
}

TEST(Driven, ProgramEndsOnAScriptThatMakesNoSense)
{
    // The code 2 sets this apart from a failed check in the child, for which GoogleTest returns 1.
    EXPECT_EQ(runDriven("2 key w down\nhello\n"), 2);
}

// The program that the tests above start.
TEST(Driven, DISABLED_ReceivesEvents)
{
    ShowWindow(makeLayerWindow(procedure, 64, 48), SW_SHOWMAXIMIZED);

    const std::vector<uint8_t> picture(4 * 32 * 16, 200);
    const DWORD start = timeGetTime();
    for (int frame = 1; frame <= 60; ++frame) {
        runFrame(frame);
        // Nothing is handed over for the shot of frame 7, which therefore comes out black in the
        // size of the window. The one of frame 8 has the size of the picture given here.
        if (frame == 8 && DRIVE_wantsPicture())
            DRIVE_takePicture(picture.data(), 32, 16);
        if (s_heard.ends_with("close"))
            break;
    }
    // Frame 4 types the underscore: Shift down (\x10), the minus key down, the character, then
    // both keys up in reverse. The axis is 0.5 * 32767, cut to 16383.
    EXPECT_EQ(s_heard, "size64,48 1: 2:+W 3:-W+Aa-A 4:+\x10+-_---\x10move30,20+pad-pad 5: 6:axis16383 7: 8: 9:size100,50close");
    // The clock follows the frames and not real time: nine of 16,666 microseconds are 149,994, or
    // 149 whole milliseconds.
    EXPECT_EQ(timeGetTime() - start, 9 * 16'666 / 1000u);
    EXPECT_EQ(lastPixel("black.png", 64, 48), (std::array<uint8_t, 3>{0, 0, 0}));
    EXPECT_EQ(lastPixel("shown.png", 32, 16), (std::array<uint8_t, 3>{200, 200, 200}));
    // Nobody is there to answer, so the default button does, here the second.
    EXPECT_EQ(MessageBoxA(nullptr, "Ignore it?", "Assertion", MB_YESNO | MB_DEFBUTTON2), IDNO);
}
