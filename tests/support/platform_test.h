/// Tests of code that stands on the platform services derive from PlatformTest:
///
///     using IniTest = PlatformTest;
///     TEST_F(IniTest, ReportsALineWithTooFewItems) {
///         expectAssert("Too few items");
///         INIFILE file(writeFile("short.ini", "[section]\nspeed = 1\n"));
///         ...
///         EXPECT_THAT(log(), testing::HasSubstr("speed"));
///     }
///
/// The first such test opens the platform, without window or sound; it stays open until the program ends. An assertion
/// that the test does not expect fails it, and the code under test goes on after it. Plain functions need only TEST().
/// Death tests run in a process of their own: EXPECT_EXIT(DEBUG_halt(), testing::ExitedWithCode(DEBUG_EXIT_CODE), "").
#pragma once
#include <gmock/gmock.h>

#include <list>
#include <string>
#include <string_view>

class PlatformTest : public testing::Test
{
protected:
    PlatformTest();
    ~PlatformTest() override;

    static constexpr int ANY_NUMBER = -1;
    /// The test raises this many assertions whose message or expression contains the text.
    void expectAssert(std::string_view text, int times = 1);

    /// From now on any assertion is fine, as long as the log holds the text before it: whoever must give up because of a
    /// damaged file has to name it first.
    void expectAssertsBehind(std::string_view logged);

    std::string log() const;  ///< Every line logged since the test began, or since clearLog.
    void clearLog();
    static void watchLog();  ///< Again, after the console has taken the log.

    /// Writes a file that only this test program sees, and returns the name to open it by.
    const char* writeFile(std::string_view name, std::string_view content);

private:
    std::list<std::string> m_files;
};
