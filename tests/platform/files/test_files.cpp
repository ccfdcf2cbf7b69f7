/*
 * Checks the Win32 file and folder calls against a file system that keeps upper and lower case
 * apart. The tests lay files down through the standard library in one spelling, then reach them
 * through calls such as CreateFileA in another, with slashes of either kind. They work in a
 * temporary folder of their own that is also the working folder. That folder belongs to the whole
 * process, so two of these tests cannot run side by side in one process.
 */
#include <windows.h>

#include <cstdlib>
#include <filesystem>
#include <fstream>
#include <gtest/gtest.h>
#include <string>
#include <sys/stat.h>

namespace {

/// A folder of its own, which is the working folder as long as the test runs.
class Files : public testing::Test
{
protected:
    Files()
    {
        // mkdtemp writes the final name over the six X, so this must be a writable array and not a
        // pointer to a literal.
        char name[] = "/tmp/filesXXXXXX";
        m_folder = mkdtemp(name);
        m_before = std::filesystem::current_path();
        std::filesystem::current_path(m_folder);
    }
    ~Files() override
    {
        // Leave the folder before deleting it, or the process would be left standing in a folder
        // that is gone.
        std::filesystem::current_path(m_before);
        std::filesystem::remove_all(m_folder);
    }

    static void write(const std::string& path, const std::string& text)
    {
        // The path needs a folder part, hence "./b.ini" in the tests: a bare name has an empty
        // parent, which cannot be created.
        std::filesystem::create_directories(std::filesystem::path(path).parent_path());
        std::ofstream(path) << text;
    }

    // Gives back the content or "error" with its number, so one comparison covers success and
    // failure alike.
    static std::string read(const std::string& name)
    {
        const HANDLE file =
            CreateFileA(name.c_str(), GENERIC_READ, FILE_SHARE_READ, nullptr, OPEN_EXISTING, 0, nullptr);
        if (file == INVALID_HANDLE_VALUE)
            return "error " + std::to_string(GetLastError());
        // Ten bytes more than the file holds, so the read meets the end of the file. For "level"
        // it asks for 15 bytes and must succeed with 5, to which the text is then cut.
        std::string text(GetFileSize(file, nullptr) + 10, 0);
        DWORD size = 0;
        EXPECT_TRUE(ReadFile(file, text.data(), static_cast<DWORD>(text.size()), &size, nullptr));
        CloseHandle(file);
        text.resize(size);
        return text;
    }

    std::filesystem::path m_folder, m_before;
};

}  // namespace

TEST_F(Files, OpenByEitherSlashAndAnyCase)
{
    // Global and global are two folders here. Both hold a b.ini, and its text tells which one was
    // opened.
    write("./Global/Inis/Level One.ini", "level");
    write("./global/b.ini", "small");
    write("./Global/b.ini", "big");
    // Opening a pipe without a writer would normally wait for one, so a lookup that does not
    // refuse it hangs the test.
    mkfifo("pipe", 0600);
    const std::string folder = m_folder;
    const struct {
        std::string name, text;
    } cases[] = {
        {"Global/Inis/Level One.ini", "level"},
        {"GLOBAL\\INIS/level one.INI", "level"},
        {".\\Global\\\\.\\inis\\..\\INIS\\Level One.ini", "level"},
        {folder + "\\Global\\inis\\LEVEL ONE.ini", "level"},
        {"global\\B.INI", "small"},  // the exact spelling wins where names differ in their case only
        {"Global\\B.INI", "big"},
        {"global\\missing.ini", "error 2"},
        {"missing\\b.ini", "error 2"},
        {"", "error 2"},
        {"global", "error 5"},  // a folder is no file
        {"pipe", "error 5"},
        {"global\\b.ini\\c", "error 3"},
        {std::string(5000, 'x'), "error 206"},
        {"global\\" + std::string(300, '\\') + "b.ini", "small"},
    };
    // Empty parts and "." drop out and ".." goes one up, so the third name comes down to
    // Global/Inis/Level One.ini, and 300 extra backslashes count as one. A missing folder gives 2,
    // but a file used as a folder gives 3.
    for (const auto& [name, text] : cases)
        EXPECT_EQ(read(name), text) << name;
}

TEST_F(Files, AreFoundAsSoonAsTheyAreThere)
{
    write("./data/first", "1");
    // This failed search comes first on purpose: whatever is remembered of the folder from it must
    // not hide the file made next, nor keep it alive after its removal.
    EXPECT_EQ(read("DATA\\SECOND"), "error 2");
    write("./data/second", "2");
    EXPECT_EQ(read("DATA\\SECOND"), "2");
    std::filesystem::remove("data/second");
    EXPECT_EQ(read("DATA\\SECOND"), "error 2");
}

TEST_F(Files, AreFoundByAllThreadsWhileTheirFolderChanges)
{
    write("./Data/Steady", "1");
    // Captures nothing, so that it converts to the plain function pointer that CreateThread takes.
    const auto look = [](void*) {
        for (int count = 0; count < 200; ++count)
            EXPECT_EQ(read("data\\STEADY"), "1");
        return DWORD{0};
    };
    const HANDLE threads[] = {CreateThread(nullptr, 0, look, nullptr, 0, nullptr),
                              CreateThread(nullptr, 0, look, nullptr, 0, nullptr)};
    for (int count = 0; count < 200; ++count)
        write("./Data/" + std::to_string(count), "");
    // Both threads must end before the fixture deletes the folder they read from.
    for (const HANDLE thread : threads) {
        WaitForSingleObject(thread, INFINITE);
        CloseHandle(thread);
    }
}

TEST_F(Files, AreMadeInAnExistingSpelling)
{
    write("./SaveGames/Profile.dat", "old text");
    // OPEN_ALWAYS makes a file when it finds none, so a search that missed the other spelling
    // would show up as a second, empty file.
    const HANDLE file = CreateFileA("SAVEGAMES\\PROFILE.DAT", GENERIC_READ | GENERIC_WRITE, FILE_SHARE_READ, nullptr,
                                    OPEN_ALWAYS, 0, nullptr);
    ASSERT_NE(file, INVALID_HANDLE_VALUE);
    DWORD written = 0;
    // Overwrites the first three of eight bytes and leaves the position at 3. One back is 2, three
    // further back would be -1 and is refused, and the end is still at 8.
    EXPECT_TRUE(WriteFile(file, "new", 3, &written, nullptr));
    EXPECT_EQ(SetFilePointer(file, -1, nullptr, FILE_CURRENT), 2u);
    EXPECT_EQ(SetFilePointer(file, -3, nullptr, FILE_CURRENT), INVALID_SET_FILE_POINTER);
    EXPECT_EQ(SetFilePointer(file, 0, nullptr, FILE_END), 8u);
    CloseHandle(file);
    EXPECT_EQ(read("savegames/profile.dat"), "new text");

    EXPECT_FALSE(CreateDirectoryA("savegames", nullptr));
    // 183 is ERROR_ALREADY_EXISTS: SaveGames counts as the same folder.
    EXPECT_EQ(GetLastError(), 183u);
    EXPECT_TRUE(CreateDirectoryA("savegames\\Slot", nullptr));
    // Only the last part of a path is made, so the missing "a" makes this fail.
    EXPECT_FALSE(CreateDirectoryA("savegames\\a\\b", nullptr));
    EXPECT_TRUE(std::filesystem::is_directory("SaveGames/Slot"));

    EXPECT_TRUE(DeleteFileA("savegames\\profile.DAT"));
    EXPECT_FALSE(DeleteFileA("savegames\\profile.DAT"));
    EXPECT_FALSE(DeleteFileA("savegames\\slot"));
}

TEST_F(Files, FollowTheWorkingFolder)
{
    write("./One/x", "1");
    write("./Two/x", "2");
    EXPECT_TRUE(SetCurrentDirectoryA("ONE"));
    EXPECT_EQ(read("X"), "1");
    EXPECT_TRUE(SetCurrentDirectoryA("..\\TWO"));
    EXPECT_EQ(read("X"), "2");
    EXPECT_FALSE(SetCurrentDirectoryA("three"));

    char name[64];
    // The backslash is part of one folder name here, not a separator.
    std::filesystem::create_directory(m_folder / "a\\$(B)");
    EXPECT_TRUE(SetCurrentDirectoryA((m_folder / "a\\$(B)").c_str()));
    write("./y", "3");
    GetCurrentDirectoryA(sizeof name, name);
    EXPECT_EQ(read(std::string(name) + "/y"), "3") << "its name stands for other things in paths";
    EXPECT_TRUE(SetCurrentDirectoryA((m_folder / "Two").c_str()));
    const std::string expected = m_folder / "Two";
    // Without the closing zero when the buffer is large enough. When it is too small, the result
    // is the size needed with that zero: 20 characters give 20, then 21 for a buffer of 4.
    EXPECT_EQ(GetCurrentDirectoryA(sizeof name, name), expected.size());
    EXPECT_EQ(name, expected);
    EXPECT_EQ(GetCurrentDirectoryA(4, name), expected.size() + 1);
}
