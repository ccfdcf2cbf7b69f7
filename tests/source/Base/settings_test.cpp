/*
 * Loads a missing file, a written one and a command line in turn into the shared g_settings, where
 * each step overrides what it names and leaves the rest.
 */
#include "Base/settings.h"

#include "tests/support/platform_test.h"

using SettingsTest = PlatformTest;

TEST_F(SettingsTest, ReadsTheFileAndThenTheCommandLine)
{
    g_settings = {};
    g_settings.Load("no such file.ini");
    EXPECT_EQ(g_settings.videoMode.width, 1024);

    // The width under [other] must not count, and Width must be found despite its capital.
    g_settings.Load(writeFile("settings.ini", "[other]\nwidth = 1\n[PC]\nWidth = 800\nheight = 600\nspeed 3\n"));
    EXPECT_EQ(g_settings.videoMode.width, 800);
    EXPECT_EQ(g_settings.videoMode.height, 600);
    EXPECT_EQ(g_settings.windowed, 0);

    // The last word, depth, has no value.
    g_settings.ParseCommandLine("speed 5 windowed yes width 640 depth");
    EXPECT_EQ(g_settings.videoMode.width, 640);
    EXPECT_EQ(g_settings.videoMode.height, 600);
    EXPECT_EQ(g_settings.windowed, 1);
}
