// The program itself, driven by a script and judged by its exit status and its log.
#include <gmock/gmock.h>

#include <cstdlib>
#include <filesystem>
#include <fstream>
#include <iterator>
#include <string>

#include "tests/program/pictures.h"

using testing::ContainsRegex;
using testing::HasSubstr;
using testing::Not;
namespace fs = std::filesystem;

namespace {

/// A program folder of its own for each test, so that they can run side by side.
class ProgramTest : public testing::Test
{
protected:
    ProgramTest()
    {
        fs::remove_all(m_folder);
        fs::create_directories(m_folder);
        for (const char* file : {"corvath", "libplatform.so"})
            fs::create_hard_link(file, m_folder / file);
        for (const char* folder : {"global", "ui"})
            fs::create_directory_symlink(fs::absolute(folder), m_folder / folder);
    }

    void write(const char* name, const std::string& text) { std::ofstream(m_folder / name) << text; }

    /// Starts the program from another folder and returns its exit status.
    int run(const std::string& script, const std::string& words = "")
    {
        write("script", script);
        const std::string command = "cd / && CORVATH_DRIVE='" + (m_folder / "script").string() + "' timeout 60 '" +
                                    (m_folder / "corvath").string() + "' " + words + " 2>/dev/null";
        return WEXITSTATUS(std::system(command.c_str()));
    }

    std::string log() const
    {
        std::ifstream file(m_folder / "DebugLog.wri");
        return {std::istreambuf_iterator<char>(file), {}};
    }

    const fs::path m_folder =
        fs::absolute("scratch") / testing::UnitTest::GetInstance()->current_test_info()->name() / "Program Folder";
};

TEST_F(ProgramTest, LivesFromStartToF12AndLogsItInOrder)
{
    EXPECT_EQ(run("30 key f12 tap"), 0);
    EXPECT_THAT(log(), ContainsRegex("^\\*-+\\*\n Registry\n.*"
                                     "MEM_open: Memory configured with 67108864 bytes.*"
                                     "Library versions.*"
                                     "MAIN_open: Start\n.*"
                                     " Registry Updated\n.*"
                                     "MAIN_open: End\n"));
    EXPECT_THAT(log(), Not(HasSubstr("ASSERT")));
}

TEST_F(ProgramTest, EndsByTheCloseBox)
{
    EXPECT_EQ(run("30 close"), 0);
}

TEST_F(ProgramTest, ShowsItsWorld)
{
    const fs::path picture = m_folder / "picture.png";
    EXPECT_EQ(run("30 shot " + picture.string() + "\n31 key f12 tap", "windowed yes width 160 height 120"), 0);
    EXPECT_TRUE(showsSame(picture, "../../tests/program/showcase.png"));
    EXPECT_THAT(log(), Not(HasSubstr("never released")));
}

TEST_F(ProgramTest, PlaysOnWithoutFontsAndTexts)
{
    fs::remove(m_folder / "ui");
    EXPECT_EQ(run("30 key f12 tap"), 0);
    EXPECT_THAT(log(), HasSubstr("English.tdb' is missing"));
}

TEST_F(ProgramTest, TellsAndLogsWhyItCouldNotStart)
{
    EXPECT_EQ(run("", "width 0"), 1);
    EXPECT_THAT(log(), HasSubstr("WinMain: Unable to open the window\n"));

    setenv("MESA_GL_VERSION_OVERRIDE", "3.3", 1);  // older than the layer needs
    EXPECT_EQ(run(""), 1);
    unsetenv("MESA_GL_VERSION_OVERRIDE");
    EXPECT_THAT(log(), Not(HasSubstr("ASSERT")));

    write("settings.ini", "[pc]\nwidth\n");
    EXPECT_EQ(run(""), 3);
    EXPECT_THAT(log(), HasSubstr("width"));
}

}  // namespace
