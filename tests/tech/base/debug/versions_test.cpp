/*
 * Checks the table of library versions: a record enters it on construction, is found by its full
 * name and is refused once the table is full.
 */
#include "base/debug/versions.h"

#include "tests/support/platform_test.h"

using testing::HasSubstr;

using VersionsTest = PlatformTest;

TEST_F(VersionsTest, RecordsAreFoundAndLoggedUntilTheTableIsFull)
{
    const BLib added("Sample", "1.0", 0x01000000, nullptr);
    EXPECT_STREQ(BLib::GetVersion("video"), "1.1.5.2 - 12-AUG-2004");
    EXPECT_EQ(BLib::GetVersion("vide"), nullptr);

    BLib::log();
    EXPECT_THAT(log(), HasSubstr("\n       Base : '1.2.10.14 - 17th-AUGUST-2004', 0x01021014, "));
    EXPECT_THAT(log(), HasSubstr("\n     Sample : '1.0', 0x01000000\n"));

    // Three records are there already, so 29 more reach the limit of 32.
    for (int32_t count = 3; count < BLIB_MAX_LIBS; ++count)
        BLib("Many", "1.0", 0x01000000, nullptr);
    expectAssert("currently set to 32");
    BLib("One too many", "1.0", 0x01000000, nullptr);
    EXPECT_EQ(BLib::GetVersion("One too many"), nullptr);
}
