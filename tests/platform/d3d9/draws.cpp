// Draws that a program has made before it needs them.
#include "device_test.h"

#include <sstream>

/// What the calls write for the developer.
template<class CALLS>
static std::string readMessages(CALLS call)
{
    // Only one capture of stderr can be open at a time, so the call must not start another one.
    // Reading the text also ends the capture.
    testing::internal::CaptureStderr();
    call();
    return testing::internal::GetCapturedStderr();
}

TEST_F(DeviceTest, ListedDrawsAreMadeWithoutATrace)
{
    D3DDRAWS_setList(device, "");
    const std::string messages = readMessages([&] {
        DrawColour(GREEN);
        DrawColour(RED);
        device->SetRenderState(D3DRS_ALPHABLENDENABLE, TRUE);
        DrawColour(RED);
    });
    // Three draws count as two: green and red differ only in their vertices, while blending makes
    // the third one new.
    EXPECT_EQ(D3DTEST_getUnlistedDrawCount(device), 2u);

    std::string list = "1 2 3\n";  // damaged
    std::istringstream lines(messages);
    // Keeps what follows the last colon of a line. A line without ": " is kept whole, because npos
    // + 1 is 0.
    for (std::string line; std::getline(lines, line);)
        list += line.substr(line.rfind(": ") + 1) + "\n";
    D3DDRAWS_setList(device, list.c_str());
    device->Clear(0, nullptr, D3DCLEAR_TARGET, WHITE, 1, 0);
    // Two listed draws are made and the damaged line yields none, so the third call finds nothing
    // left.
    EXPECT_TRUE(D3DDRAWS_makeNext(device));
    EXPECT_TRUE(D3DDRAWS_makeNext(device));
    EXPECT_FALSE(D3DDRAWS_makeNext(device));
    EXPECT_EQ(std::ranges::count(ReadBackBuffer().pixels, WHITE), SIDE * SIDE);
    EXPECT_EQ(DrawColour(GREEN), GREEN);
    EXPECT_EQ(D3DTEST_getUnlistedDrawCount(device), 0u);
    EXPECT_EQ(D3DTEST_getOpenGLError(), 0u);
}
