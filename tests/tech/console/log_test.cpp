/*
 * Checks the text store behind the console: the order in which lines are shown, scrolling, the
 * loss of old text and the search for typed entries. The fixture turns the copying calls into
 * strings, so a test alternates between printing or moving and comparing. The view and the search
 * keep their positions between calls, which makes the order of the steps within a test matter.
 */
#include "console/log.h"

#include <gmock/gmock.h>

#include <memory>
#include <string>

namespace {

class ConsoleLogTest : public testing::Test
{
protected:
    std::string Show()
    {
        char text[200];
        // CopyVisible fills the buffer and returns the length before the string is built from
        // both, so no terminator is needed.
        return {text, m_log->CopyVisible(text)};
    }
    std::string FindEntry(bool (CONSOLE_LOG::*find)(std::span<char>))
    {
        // Keeps "none" if nothing is found. Eight places leave room for seven characters, which is
        // why a long entry comes back as "two, an".
        char text[8] = "none";
        (m_log.get()->*find)(std::span(text));
        return text;
    }
    std::unique_ptr<CONSOLE_LOG> m_log = std::make_unique<CONSOLE_LOG>();
};

}  // namespace

TEST_F(ConsoleLogTest, ShowsTheNewestLineFirst)
{
    EXPECT_EQ(Show(), "");
    m_log->Print("x1\ny2\n");
    EXPECT_EQ(Show(), "y2\nx1\n");
    m_log->Print("be");
    m_log->Print("gun");
    EXPECT_EQ(Show(), "begun\ny2\nx1\n");
    m_log->Print(" and ended\n\nz");
    EXPECT_EQ(Show(), "z\n\nbegun and ended\ny2\nx1\n");

    m_log->ScrollNewer();
    // Three steps pass "z", the empty line and "begun and ended". ScrollNewer before them had no
    // effect, as the newest line was already in view.
    for (int i = 0; i < 3; ++i)
        m_log->ScrollOlder();
    EXPECT_EQ(Show(), "y2\nx1\n");
    m_log->ScrollOlder();
    m_log->ScrollOlder();
    EXPECT_EQ(Show(), "x1\n");
    m_log->ScrollNewer();
    EXPECT_EQ(Show(), "y2\nx1\n");
    // Printing brings the view back to the newest line.
    m_log->Print("!");
    EXPECT_EQ(Show().substr(0, 3), "z!\n");
}

TEST_F(ConsoleLogTest, ForgetsTheOldest)
{
    for (int i = 0; i < 4000; ++i)
        m_log->Print(std::to_string(1000 + i) + "\n");  // 20000 characters
    EXPECT_EQ(Show().substr(0, 10), "4999\n4998\n");
    for (int i = 0; i < 4000; ++i)
        m_log->ScrollOlder();
    // Of 20000 characters the first 3616 are lost, which is 723 lines of five and one character
    // more. The oldest line left is therefore "1723" without its 1.
    EXPECT_EQ(Show(), "723\n") << "the last 16384 characters begin within a line";
    m_log->Print(std::string(20000, 'a'));
    EXPECT_EQ(Show(), std::string(200, 'a'));
}

TEST_F(ConsoleLogTest, FindsWhatWasTyped)
{
    constexpr auto OLDER = &CONSOLE_LOG::FindOlderEntry, NEWER = &CONSOLE_LOG::FindNewerEntry;
    EXPECT_EQ(FindEntry(OLDER), "none");
    // The character 0x7F at the start of a line marks it as typed; it is not shown, and the search
    // passes over lines without it.
    m_log->Print("\x7F" "one\n");
    m_log->Print("an answer\n\x7Ftwo, and much more\n");
    EXPECT_EQ(Show(), "two, and much more\nan answer\none\n");
    EXPECT_EQ(FindEntry(OLDER), "two, an");
    EXPECT_EQ(FindEntry(OLDER), "one");
    // A failed search leaves the position at "one", so the next newer entry is "two".
    EXPECT_EQ(FindEntry(OLDER), "none");
    EXPECT_EQ(FindEntry(NEWER), "two, an");
    EXPECT_EQ(FindEntry(NEWER), "none");
    EXPECT_EQ(FindEntry(OLDER), "two, an") << "begins anew";
    m_log->ForgetEntry();
    m_log->ScrollOlder();
    EXPECT_EQ(FindEntry(OLDER), "one") << "begins at the line in view";
}
