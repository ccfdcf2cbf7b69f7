/*
 * Checks the registry of title and region: the defaults it takes from the user's locale, the
 * values it keeps or derives in an update, and its report. Defaults are worked out when the module
 * is opened, so the first case closes, configures and opens it again for each locale. The later
 * cases change the open module through its setters.
 */
#include "base/startup/title.h"

#include <cstdlib>

#include "tests/support/platform_test.h"

using testing::HasSubstr;
using TitleTest = PlatformTest;

TEST_F(TitleTest, TakesItsRegionFromTheUsersLanguage)
{
    // Country and language get the same number, while the video standard follows the region: Japan
    // has 0 where Italy has 1. The plain "C" locale gives the same as American English.
    const struct {
        const char* language;
        uint32_t country, video;
    } cases[] = {
        {"en_US.UTF-8", 0, 1}, {"C", 0, 1}, {"ja_JP.UTF-8", 6, 0}, {"it_IT", 3, 1}, {"nl_NL.UTF-8", 11, 0},
    };
    for (const auto& [language, country, video] : cases) {
        // LC_ALL goes before the other locale variables, so the settings of the machine that runs
        // the test do not matter.
        setenv("LC_ALL", language, true);
        REG_close();
        REG_config();
        REG_open();
        EXPECT_EQ(REG_getCountry(), country) << language;
        EXPECT_EQ(REG_getLanguage(), country) << language;
        EXPECT_EQ(REG_getVideo(), video) << language;
    }
}

TEST_F(TitleTest, KeepsValuesAndDerivesTheVideoStandard)
{
    // Gives REG_KEEP something to keep: the report below must still say Germany although the
    // country changes to Japan.
    REG_setLanguage(2);
    const REG_VALUES values = {.titleName = "Harbour",
                               .territory = 2,
                               .country = 6,
                               .language = REG_KEEP,
                               .video = REG_KEEP,
                               .titleCode = "H-1"};
    REG_update(&values);
    EXPECT_EQ(log(), "Registry: Setting video type to default for region: NTSC\n"
                     "*--------------------------------------------*\n"
                     " Registry Updated\n\n"
                     "   Title Name: Harbour\n"
                     "   Territory:  Japanese\n"
                     "   Country:    Japan\n"
                     "   Language:   Germany\n"
                     "      Video:   NTSC\n"
                     "   Title Code: H-1\n"
                     "*--------------------------------------------*\n");
}

TEST_F(TitleTest, StoresALanguageOutOfRangeAfterReportingIt)
{
    expectAssert("REG_setLanguage() Language value out of range 13");
    // The value is reported but stored nevertheless, so a caller gets back what it set.
    REG_setLanguage(13);
    EXPECT_EQ(REG_getLanguage(), 13u);
    // Ends with a value that is accepted without a report.
    REG_setLanguage(12);
}
