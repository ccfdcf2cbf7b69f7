/*
 * Checks how file names become platform paths and how paths are taken apart. The fixture defines
 * environment variables, and its helper expands a name and strips the program folder, so that
 * expectations are short and do not depend on where the tests run. Names that cannot be built come
 * back as \"refused\". The tables cover variables, devices, both slashes, steps upwards and names
 * that are too long.
 */
#include "base/files/files.h"
#include "base/startup/environment.h"
#include "tests/support/platform_test.h"

namespace {

class FileNamesTest : public PlatformTest
{
protected:
    FileNamesTest()
    {
        ENV_addVar("GLOBAL", "global");
        ENV_addVar("NESTED", "$(global)/deep");
        // Each expansion of this one brings up the same variable again, so it has no end and has
        // to be refused.
        ENV_addVar("SELF", "x$(SELF)");
        ENV_addVar("LONG", std::string(100, 'l').c_str());
    }
    /// The path below the program folder, or in full when it lies elsewhere.
    std::string path(const char* name)
    {
        char full[FILE_MAX_FILENAME];
        if (!FILE_getFilename(name, full))
            return "refused";
        FILE_stripDevice(nullptr, full, full);
        return full;
    }
};

TEST_F(FileNamesTest, BecomePathsOfThePlatform)
{
    const std::string folder = FILE_getThreadDevice();
    std::string otherSlashes = folder;
    for (char& character : otherSlashes)
        character = character == '\\' ? '/' : character;

    // An unset variable expands to nothing, and an unterminated one is cut off. Steps upwards stop
    // at the device's folder, so \"a/../../../x\" is just \"x\". Only parts that are exactly \".\"
    // or \"..\" are steps; \"b..\" and \"..c\" are ordinary names.
    const struct {
        std::string name, path;
    } cases[] = {
        {"$(GLOBAL)/inis/a.ini", "global\\inis\\a.ini"},
        {"$(nested)/a.ini", "global\\deep\\a.ini"},
        {"$(MISSING)/x.ini", "\\x.ini"},
        {"a.ini$(GLOBAL", "a.ini"},
        {"a/b/../c/./d.txt", "a\\c\\d.txt"},
        {"../x", "x"},
        {"a/../../../x", "x"},
        {"a./b../..c/d", "a.\\b..\\..c\\d"},
        {"a/b/..", "a\\"},
        {"//exec/a", "a"},
        {"\\\\HOST\\a\\..\\..\\b", "b"},
        {"//hd_memcard/profile.dat", "SAVEGAMES\\profile.dat"},
        {"//hd_temp/../../x", "TEMP\\x"},
        {folder + "a\\b", "a\\b"},
        {otherSlashes + "../../etc/x", "etc\\x"},
        {"/etc/x", "\\etc\\x"},
    };
    for (const auto& [name, expected] : cases)
        EXPECT_EQ(path(name.c_str()), expected) << name;
    EXPECT_TRUE(DIR_exists("//exec/SAVEGAMES"));
    EXPECT_TRUE(DIR_exists("//hd_temp"));
    for (const char* line :
         {"Couldn't find environment variable 'MISSING'", "Referenced by filename string: '$(MISSING)/x.ini''",
          "Unterminated environment variable $(...) in filename string: 'a.ini$(GLOBAL'"})
        EXPECT_THAT(log(), testing::HasSubstr(line));
}

TEST_F(FileNamesTest, ThatCannotBeBuiltAreRefused)
{
    const std::string tooLong(FILE_MAX_FILENAME, 'a');
    // Short enough for the buffer by itself, but not once the folder is put in front.
    const std::string tooLongInItsFolder(FILE_MAX_FILENAME - 2, 'a');
    const struct {
        const char *name, *line;
    } cases[] = {
        {"$(SELF)", "refer to themselves in filename string: '$(SELF)'"},
        {tooLong.c_str(), "expanded filename is too long"},
        {tooLongInItsFolder.c_str(), "expanded filename is too long"},
    };
    for (const auto& [name, line] : cases) {
        clearLog();
        EXPECT_EQ(path(name), "refused") << name;
        EXPECT_THAT(log(), testing::HasSubstr(line));
        // Opening for writing must not get round the refusal and create a file.
        EXPECT_EQ(FILE_open(name, FILEFLAG_WRITE | FILEFLAG_IGNOREASSERTS), nullptr) << name;
    }
    // Expected twice: once from path() and once from FILE_exists().
    expectAssert("Unknown device specified in '//etc/passwd'", 2);
    EXPECT_EQ(path("//etc/passwd"), "\\\\etc\\passwd") << "below the program's folder";
    EXPECT_FALSE(FILE_exists("//etc/passwd"));
    // Two copies make 200 characters; the third is dropped, yet the \"/b\" behind it is kept.
    EXPECT_EQ(path("$(LONG)$(LONG)$(LONG)/b"), std::string(200, 'l') + "\\b");  // what does not fit is left out
}

TEST_F(FileNamesTest, SplitIntoParts)
{
    // A colon separates like either slash. A path without a folder gives \".\", and so does
    // \"dir/\". The stem loses just the last extension, and a dot in a folder's name is none:
    // \"a/b.c/d\" stays as it is.
    const struct {
        const char *path, *name, *folder, *stem;
    } cases[] = {
        {"dir\\file.txt", "file.txt", "dir", "dir\\file"},
        {"C:file.txt", "file.txt", "C:", "C:file"},
        {"dir/", "", ".", "dir/"},
        {"a/b.c/d", "d", "a/b.c", "a/b.c/d"},
        {"file.tar.gz", "file.tar.gz", ".", "file.tar"},
        {"", "", ".", ""},
    };
    for (const auto& [path, name, folder, stem] : cases) {
        char part[FILE_MAX_FILENAME];
        FILE_stripPath(path, part);
        EXPECT_STREQ(part, name) << path;
        FILE_stripFilename(path, part);
        EXPECT_STREQ(part, folder) << path;
        // FILE_stripExtension works in place, so it gets a copy.
        strcpy(part, path);
        FILE_stripExtension(part);
        EXPECT_STREQ(part, stem) << path;
    }
}

}  // namespace
