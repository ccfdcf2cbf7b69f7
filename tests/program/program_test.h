/// Tests of the program itself: a script drives it, and its exit status, its log and its pictures tell what it did.
#pragma once
#include <cstdlib>
#include <filesystem>
#include <string>

#include <gmock/gmock.h>

#include "tests/support/read_file.h"

namespace fs = std::filesystem;

/// A program folder of its own for each test, so that they can run side by side.
class ProgramTest : public testing::Test
{
protected:
    ProgramTest()
    {
        fs::remove_all(m_folder);
        fs::create_directories(m_folder);
        for (const char* file : {"corvath", "pilot", "libplatform.so"})
            fs::create_hard_link(file, m_folder / file);
        for (const char* folder : {"ai", "chars", "effects", "global", "places", "ui"})
            fs::create_directory_symlink(fs::absolute(folder), m_folder / folder);
    }

    void write(const char* name, const std::string& text) { std::ofstream(m_folder / name) << text; }

    /// A script's line that keeps the picture of a frame as NAME.png in the program's folder.
    std::string shot(int frame, const std::string& name) const
    {
        return std::to_string(frame) + " shot " + getPicture(name).string() + "\n";
    }
    fs::path getPicture(const std::string& name) const { return m_folder / (name + ".png"); }

    /// Starts the program from another folder and returns its exit status.
    int run(const std::string& script, const std::string& words = "windowed yes width 160 height 120")
    {
        write("script", script);
        return start("CORVATH_DRIVE='" + (m_folder / "script").string() + "' timeout 150", "corvath", words);
    }
    /// The same with a pilot, who plays by a plan (tools/pilot) and takes pictures.
    int play(const std::string& plan, const std::string& words = "", const std::string& hands = "keys")
    {
        fs::copy_file("settings.ini", m_folder / "settings.ini", fs::copy_options::skip_existing);
        const std::string device = hands == "pad" ? " keyboard no" : " keyboard yes";
        return start("PICTURES='" + m_folder.string() + "' HANDS=" + hands + " PLAN=" + plan + " timeout 400", "pilot",
                     "windowed yes width 160 height 120 " + words + device);
    }

    std::string log() const { return readFile(m_folder / "DebugLog.wri"); }

    /// The program ran without an assertion and released all that it had.
    void expectCleanLog() const
    {
        EXPECT_THAT(log(), testing::Not(testing::HasSubstr("ASSERT")));
        EXPECT_THAT(log(), testing::Not(testing::HasSubstr("never released")));
        EXPECT_THAT(log(), testing::Not(testing::HasSubstr("MISSING TEXTURE")));
    }

private:
    int start(const std::string& before, const char* program, const std::string& words)
    {
        const std::string log = (m_folder / "terminal").string();
        const std::string command =
            "cd / && " + before + " '" + (m_folder / program).string() + "' " + words + " 2>'" + log + "'";
        const int status = WEXITSTATUS(std::system(command.c_str()));
        std::system(("grep PILOT '" + log + "' >&2").c_str());
        return status;
    }

protected:
    const fs::path m_folder =
        fs::absolute("scratch") / testing::UnitTest::GetInstance()->current_test_info()->name() / "Program Folder";
};
