#include "main/screenshot.h"

#include "base/files/files.h"
#include "tests/support/read_file.h"
#include "tests/support/render_test.h"

using testing::HasSubstr;

namespace {

class ScreenshotTest : public RenderTest
{
protected:
    /// What the file of a picture with whole words in each row should hold.
    std::string makeBmp(const std::vector<uint32_t>& pixels, char width, char height)
    {
        std::string file("BM\0\0\0\0\0\0\0\0\x36\0\0\0\x28\0\0\0w\0\0\0h\0\0\0\x01\0\x18\0", 30);
        file[18] = width;
        file[22] = height;
        file.append(24, '\0');
        for (int row = height; row-- > 0;)
            for (int column = 0; column < width; ++column)
                file.append(reinterpret_cast<const char*>(&pixels[row * width + column]), 3);
        return file;
    }
};

TEST_F(ScreenshotTest, TheFileHoldsTheLastFrame)
{
    SCREENSHOT screenshot("scratch/shots", "one");
    VQ_RENDER_clear(1, 0.5f, 0.25f, 1, 1, 0);
    for (const auto& [width, height] : {std::pair<char, char>(WIDTH, HEIGHT), {WIDTH, HEIGHT}, {100, 60}, {40, 20}}) {
        ResizeWindow(width, height);
        for (int frame = 0; frame < 4; ++frame)
            EXPECT_TRUE(VQ_DEVICE_checkLost());  // The device waits until the window has settled.
        const char* name = writeFile("shot.bmp", std::string(20000, 'x'));
        EXPECT_TRUE(screenshot.WriteBmp(name));
        EXPECT_EQ(readFile(name), makeBmp(ReadFrame(), width, height));
        VQ_RENDER_clear(0, 0, 1, 1, 1, 0);
    }
    EXPECT_FALSE(screenshot.WriteBmp("scratch/no such folder/a.bmp"));
    EXPECT_THAT(log(), HasSubstr("SCREENSHOT: Cannot write 'scratch/no such folder/a.bmp'"));
}

TEST_F(ScreenshotTest, SequencesNeverReplaceFiles)
{
    for (const char* name :
         {"seq__0000_000000.bmp", "seq__0001_000001.bmp", "seq__0001_000002.bmp", "seq__0002_000003.bmp"})
        FILE_delete((std::string("scratch/shots/") + name).c_str());
    for (int run = 0; run < 2; ++run) {
        SCREENSHOT screenshot("scratch/shots", "seq");
        screenshot.SetSequence(true);
        screenshot.Update();
        if (run == 0)
            continue;
        screenshot.Update();
        screenshot.SetSequence(false);
        screenshot.Update();
        screenshot.SetSequence(true);
        screenshot.Update();
    }
    for (const char* name :
         {"seq__0000_000000.bmp", "seq__0001_000001.bmp", "seq__0001_000002.bmp", "seq__0002_000003.bmp"})
        EXPECT_TRUE(FILE_exists((std::string("scratch/shots/") + name).c_str())) << name;
}

}  // namespace
