/*
 * Checks what a program learns from the platform about its surroundings: language, memory pages,
 * its own file name and command line, debug output, services and registry. The tests call the
 * Win32 functions directly and compare the results with what POSIX calls or the test itself set
 * up. Where a failure would kill or block the process, the code runs in a child process through
 * the death tests of GoogleTest.
 */
#include <windows.h>

#include <cstdlib>
#include <fcntl.h>
#include <gtest/gtest.h>
#include <string>
#include <unistd.h>

TEST(Language, FollowsTheUsualVariables)
{
    const struct {
        const char *all, *messages, *lang, *digits;
    } cases[] = {
        {"", "", "", "0409"},   {"C", "", "de_DE.UTF-8", "0409"}, {"", "fr_CA@euro", "de_DE.UTF-8", "040c"},
        {"", "", "de", "0407"}, {"", "", "pl_PL.UTF-8", "007f"},  // a language that the program does not speak
    };
    // The first variable that is not empty decides, in the order LC_ALL, LC_MESSAGES, LANG. So "C"
    // beats de_DE and gives 0409, and fr_CA@euro gives 040c, as only the language counts and not
    // the country.
    for (const auto& [all, messages, lang, digits] : cases) {
        setenv("LC_ALL", all, 1);
        setenv("LC_MESSAGES", messages, 1);
        setenv("LANG", lang, 1);
        // Four digits and the closing zero, which the returned 5 includes.
        char text[5];
        EXPECT_EQ(GetLocaleInfoA(LOCALE_USER_DEFAULT, LOCALE_ILANGUAGE, text, sizeof text), 5);
        EXPECT_STREQ(text, digits);
    }
}

TEST(VirtualMemory, IsZeroedAndCanBeMadeReadOnly)
{
    SYSTEM_INFO system;
    GetSystemInfo(&system);
    const size_t page = system.dwPageSize;
    const auto memory = static_cast<char*>(VirtualAlloc(nullptr, 3 * page, MEM_COMMIT, PAGE_READWRITE));
    ASSERT_NE(memory, nullptr);
    EXPECT_EQ(memory[3 * page - 1], 0);

    MEMORY_BASIC_INFORMATION info;
    // An address inside a page is rounded down to the start of that page.
    VirtualQuery(memory + page + 5, &info, sizeof info);
    EXPECT_EQ(info.BaseAddress, memory + page);

    DWORD before;
    EXPECT_TRUE(VirtualProtect(memory + page, page, PAGE_READONLY, &before));
    // The pages on both sides of the protected one must stay writable.
    memory[0] = memory[2 * page] = 1;
    // The write happens in a child process, so this one lives on with its memory unchanged.
    // Without volatile the compiler could drop the write.
    EXPECT_DEATH(const_cast<volatile char*>(memory)[page] = 1, "");
    EXPECT_TRUE(VirtualProtect(memory + page, page, PAGE_READWRITE, &before));
    memory[page] = 1;
    EXPECT_EQ(VirtualAlloc(nullptr, ~size_t{0} / 2, MEM_COMMIT, PAGE_READWRITE), nullptr);
}

TEST(Process, KnowsItsFileAndCommandLine)
{
    char name[260];
    const DWORD length = GetModuleFileNameA(GetModuleHandleA(nullptr), name, sizeof name);
    ASSERT_EQ(std::string(name).size(), length);
    EXPECT_TRUE(std::string(name).ends_with("/test_platform_process"));
    EXPECT_NE(std::string(GetCommandLineA()).find("test_platform_process"), std::string::npos);

    char cut[4];
    // A short buffer is filled with three characters and a zero, and the result equals its size
    // instead of the length.
    EXPECT_EQ(GetModuleFileNameA(nullptr, cut, sizeof cut), sizeof cut);
    EXPECT_EQ(std::string(cut), std::string(name, 3));
}

/// Ends with status 0 unless a line holds it up.
[[noreturn]] static void writeLines(int output)
{
    // A write that blocks is ended by this signal, so the test fails instead of hanging.
    alarm(60);
    dup2(output, STDERR_FILENO);
    const std::string line(1000, 'x');
    for (int i = 0; i < 200; ++i)  // more than a pipe or a terminal holds
        OutputDebugStringA(line.c_str());
    _exit(0);
}

TEST(Process, OutputThatNobodyReadsIsDropped)
{
    int ends[2];
    // The reading end stays open: if it were closed, writes would fail at once instead of filling
    // the pipe.
    ASSERT_EQ(pipe(ends), 0);
    EXPECT_EXIT(writeLines(ends[1]), testing::ExitedWithCode(0), "");
    const int master = posix_openpt(O_RDWR | O_NOCTTY);
    // The other side of the terminal can be opened only after these two calls.
    ASSERT_TRUE(grantpt(master) == 0 && unlockpt(master) == 0);
    const int terminal = open(ptsname(master), O_RDWR | O_NOCTTY);
    ASSERT_GE(terminal, 0);
    EXPECT_EXIT(writeLines(terminal), testing::ExitedWithCode(0), "");
}

TEST(Process, ThereAreNeitherServicesNorARegistry)
{
    HKEY key = nullptr;
    EXPECT_EQ(OpenSCManagerA(nullptr, nullptr, SC_MANAGER_ALL_ACCESS), nullptr);
    // The registry call returns its error directly, unlike the one above, which returns null.
    EXPECT_EQ(RegOpenKeyExA(HKEY_LOCAL_MACHINE, "SOFTWARE", 0, KEY_ALL_ACCESS, &key), ERROR_FILE_NOT_FOUND);
}
