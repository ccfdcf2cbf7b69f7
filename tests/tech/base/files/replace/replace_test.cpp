// The file calls of the layer pass through here: a test can end the process in the middle of any of them, or let it
// fail.
#include <csignal>
#include <dlfcn.h>
#include <filesystem>
#include <sys/resource.h>
#include <sys/wait.h>
#include <unistd.h>
#include <windows.h>

#include "base/files/files.h"
#include "tests/support/platform_test.h"

namespace {

// The first three end the process before, during or after the chosen call; Fails lets it live and
// makes the call return FALSE.
enum class ACCIDENT { None, DiesBefore, DiesHalfway, DiesAfter, Fails };
ACCIDENT s_accident = ACCIDENT::None;
// How many calls still go through before the accident strikes.
int s_callsBefore = 0;

/// Calls the layer's function of that name, or what is left of it.
template<class... ARGUMENTS>
BOOL pass(const char* name, BOOL (*halfway)(std::type_identity_t<ARGUMENTS>...), ARGUMENTS... arguments)
{
    // RTLD_NEXT finds the next definition behind the one in this program, that is, the layer's
    // own.
    const auto original = reinterpret_cast<BOOL (*)(ARGUMENTS...)>(dlsym(RTLD_NEXT, name));
    // With 2 here, two calls pass and the third finds 0. The counter then goes on to -1, so calls
    // after a failed one pass again. Without an accident it does not move.
    if (s_accident == ACCIDENT::None || s_callsBefore-- != 0)
        return original(arguments...);
    if (s_accident == ACCIDENT::Fails)
        return FALSE;
    // Calls without a halfway version end here as in DiesBefore.
    if (s_accident == ACCIDENT::DiesHalfway && halfway)
        halfway(arguments...);
    if (s_accident == ACCIDENT::DiesAfter)
        original(arguments...);
    // Leaves at once, without destructors or exit handlers, as a sudden death would. RunApart
    // reads the 0 as \"not replaced\".
    _exit(0);
}

BOOL writeHalf(HANDLE file, const void* data, DWORD size, DWORD* written, void*)
{
    // The WriteFile below comes back through pass(), and without an accident it reaches the real
    // function.
    s_accident = ACCIDENT::None;
    return WriteFile(file, data, size / 2, written, nullptr);
}

}  // namespace

BOOL WriteFile(HANDLE file, const void* data, DWORD size, DWORD* written, void* overlapped)
{
    *written = 0;
    // The string is the mangled name for exactly these parameter types and has to change with
    // them, or the lookup finds nothing.
    return pass("_Z9WriteFilePvPKvjPjS_", writeHalf, file, data, size, written, overlapped);
}

BOOL FlushFileBuffers(HANDLE file)
{
    return pass("_Z16FlushFileBuffersPv", nullptr, file);
}

BOOL MoveFileExA(const char* name, const char* newName, DWORD flags)
{
    return pass("_Z11MoveFileExAPKcS0_j", nullptr, name, newName, flags);
}

BOOL DeleteFileA(const char* name)
{
    return pass("_Z11DeleteFileAPKc", nullptr, name);
}

namespace {

class ReplaceTest : public PlatformTest
{
protected:
    static std::vector<std::string> FindDrafts()
    {
        std::vector<std::string> drafts;
        for (const auto& file : std::filesystem::directory_iterator("scratch"))
            if (file.path().extension() == ".new")
                drafts.push_back(file.path().string());
        return drafts;
    }
    static std::string Read(const char* name)
    {
        // A missing file has size 0 and so gives an empty text, which is neither the old nor the
        // new content.
        std::string content(FILE_size(name), '\0');
        FILE_loadAt(name, content.data(), static_cast<uint32_t>(content.size()));
        return content;
    }
    static bool Replace(const std::string& content) { return FILE_replace(NAME, std::as_bytes(std::span(content))); }
    /// In a process of its own, which may not come to its end. Returns whether it said that the file is replaced.
    template<class FUNCTION>
    static bool RunApart(FUNCTION function)
    {
        // The accident is set in the child's copy of the memory, so the parent's calls stay
        // undisturbed.
        const pid_t child = fork();
        if (child == 0)
            _exit(function() ? 1 : 0);
        int status = 0;
        waitpid(child, &status, 0);
        // Death by a signal is no planned accident and fails the test.
        EXPECT_TRUE(WIFEXITED(status));
        return WEXITSTATUS(status);
    }

    static constexpr char NAME[] = "scratch/replaced.dat";
    const std::string OLD = "The old content.", NEW = std::string(5000, 'n');
};

}  // namespace

TEST_F(ReplaceTest, WhateverHappensTheFileIsWhole)
{
    for (const ACCIDENT accident : {ACCIDENT::DiesBefore, ACCIDENT::DiesHalfway, ACCIDENT::DiesAfter, ACCIDENT::Fails})
    {
        bool isReplaced = false;
        // Each round lets one more call through, until the accident would come after the last call
        // and the replacement completes. The bound of 20 ends the loop if that does not happen.
        for (int calls = 0; !isReplaced && calls < 20; ++calls) {
            ASSERT_TRUE(Replace(OLD));
            isReplaced = RunApart([&] {
                s_accident = accident;
                s_callsBefore = calls;
                return Replace(NEW);
            });
            const std::string content = Read(NAME);
            // New content is right even without a reported success, as the process may die between
            // replacing and returning. Old content is right just as long as no success was
            // reported.
            EXPECT_TRUE(content == NEW || (!isReplaced && content == OLD)) << calls << " calls: " << content.size();
        }
        EXPECT_TRUE(isReplaced) << "some day it works";
    }
}

TEST_F(ReplaceTest, OnlyDraftsOfTheDeadGo)
{
    // Lets one call pass and dies in the second, which leaves a draft behind that belongs to a
    // dead process.
    RunApart([&] {
        s_accident = ACCIDENT::DiesHalfway;
        s_callsBefore = 1;
        return Replace(NEW);
    });
    // A draft's name carries a process id. The parent of this process is alive, so a draft under
    // its id has to stay.
    const std::string living = NAME + ("." + std::to_string(getppid())) + ".new";
    ASSERT_TRUE(FILE_replace(living.c_str(), std::as_bytes(std::span(OLD))));
    ASSERT_EQ(FindDrafts().size(), 2);
    FILE_removeDrafts(NAME);
    EXPECT_THAT(FindDrafts(), testing::ElementsAre(living));
    std::remove(living.c_str());
}

TEST_F(ReplaceTest, OnAFullDiskTheOldContentStays)
{
    ASSERT_TRUE(Replace(OLD));
    EXPECT_FALSE(RunApart([&] {
        // Writing past the limit raises this signal, which would end the process; ignored, it lets
        // the write fail instead. The limit of 1000 bytes is below the 5000 of the new content and
        // holds in the child alone.
        std::signal(SIGXFSZ, SIG_IGN);
        const rlimit limit = {1000, 1000};
        setrlimit(RLIMIT_FSIZE, &limit);
        return Replace(NEW);
    }));
    EXPECT_EQ(Read(NAME), OLD);
    EXPECT_THAT(FindDrafts(), testing::IsEmpty());
    EXPECT_TRUE(FILE_replace("scratch/REPLACED.DAT", std::as_bytes(std::span(NEW))));
    EXPECT_EQ(Read(NAME), NEW) << "letter case makes no second file";
    EXPECT_FALSE(FILE_replace("scratch/nowhere/a.dat", std::as_bytes(std::span(NEW))));
    EXPECT_THAT(log(), testing::HasSubstr("'scratch/nowhere/a.dat' could not be written"));
}
