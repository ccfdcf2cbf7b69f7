/*
 * Checks the table of environment variables: which names and values it refuses, how it looks names
 * up, and how it counts them. A variable is added with ENV_addVar and read with ENV_getVar, and
 * what goes wrong is told by a status and a log line. The limits take effect when the module is
 * closed, configured and opened again, as reopen does.
 */
#include "base/startup/environment.h"

#include "base/startup/boot.h"
#include "tests/support/platform_test.h"

using testing::HasSubstr;
using EnvironmentTest = PlatformTest;

TEST_F(EnvironmentTest, ReportsWhatItRefuses)
{
    // The limits include the terminator: 31 + 1 characters of name and 127 + 1 of value just fit,
    // one more of either is refused.
    const struct {
        std::string name, value;
        ENV_STATUS status;
        const char* log;
    } cases[] = {
        {std::string(31, 'n'), std::string(127, 'v'), ENV_OK, ""},
        {std::string(32, 'n'), "", ENV_NAME_TOO_LONG, "it is 33 chars, the max is 32 (including the terminator)\n"},
        {"LONG", std::string(128, 'v'), ENV_VALUE_TOO_LONG, "it is 129 chars, the max is 128"},
        {"", "value", ENV_NO_NAME, "Variable name is zero length\n"},
    };
    for (const auto& [name, value, status, text] : cases) {
        clearLog();
        EXPECT_EQ(ENV_addVar(name.c_str(), value.c_str()), status) << name;
        EXPECT_THAT(log(), HasSubstr(text));
    }
}

TEST_F(EnvironmentTest, FindsAndReplacesNamesInAnyLetterCase)
{
    EXPECT_EQ(ENV_addVar("Inis", "global/inis"), ENV_OK);
    EXPECT_STREQ(ENV_getVar("iNIS"), "global/inis");
    // A null value replaces the old one with an empty text, which is not the same as an unknown
    // name: that gives null.
    EXPECT_EQ(ENV_addVar("INIS", nullptr), ENV_OK);
    EXPECT_STREQ(ENV_getVar("inis"), "");

    EXPECT_EQ(ENV_getVar("nowhere"), nullptr);
    EXPECT_THAT(log(), HasSubstr("ENV_getVar(): Can't find the Environment variable 'NOWHERE'\n"));
    // Far longer than a name can be; the lookup has to come back with null all the same.
    EXPECT_EQ(ENV_getVar(std::string(300, 'x').c_str()), nullptr);
}

static void reopen(uint32_t count, uint32_t nameLength, uint32_t valueLength)
{
    ENV_close();
    BOOTUP_setEnvCount(count, nameLength, valueLength);
    ENV_config();
    ENV_open();
}

TEST_F(EnvironmentTest, CountsAReplacedNameOnce)
{
    // Room for three. Ten values for SAME use one place, so SECOND and THIRD still fit and FOURTH
    // does not.
    reopen(3, 8, 8);
    for (int i = 0; i < 10; ++i)
        EXPECT_EQ(ENV_addVar("SAME", std::to_string(i).c_str()), ENV_OK);
    EXPECT_EQ(ENV_addVar("SECOND", "2"), ENV_OK);
    EXPECT_STREQ(ENV_getVar("SAME"), "9");
    EXPECT_EQ(ENV_addVar("THIRD", "3"), ENV_OK);
    EXPECT_EQ(ENV_addVar("FOURTH", "4"), ENV_FULL);
    EXPECT_THAT(log(), HasSubstr("Maximum number of environment variables reached '3'\n"));
    // Restores limits large enough for the tests that follow in this process.
    reopen(50, 32, 128);
}
