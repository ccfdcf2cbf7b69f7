#include "levels/levelini.h"

#include "tests/support/platform_test.h"

using testing::ElementsAre;
using testing::HasSubstr;

namespace {

std::vector<std::string> s_lines;  ///< What the handlers were given.

struct KEEPER : INIFILE_READER {
    void OnSection(INIFILE_LINE_DATA* line) override { Keep("[", line); }
    void OnLine(INIFILE_LINE_DATA* line) override { Keep("", line); }
    static void Keep(const std::string& before, INIFILE_LINE_DATA* line)
    {
        s_lines.push_back(before + line->GetKeyword() + (line->GetCount() ? line->GetArg(0) : ""));
    }
};

/// Names without a folder lie in a folder of this test, so that it can bring its own "places\global\setup.ini".
class LevelIniTest : public PlatformTest
{
protected:
    LevelIniTest()
    {
        writeFile("places/global/setup.ini", "");
        FILE_setThreadDevice((std::string("scratch/") + program_invocation_short_name + "/").c_str());
    }
    ~LevelIniTest() override { FILE_setThreadDevice("//exec"); }
};

TEST_F(LevelIniTest, CollectsFilesAndFoldersOfBothFiles)
{
    const std::string longName(260, 'x');
    writeFile("places/global/setup.ini", "[files]\nvideo shared\n[FOLDERS]\nfurn places/furn\nfurn .\n");
    writeFile("a.ini", "[FILES]\nvideo own\nVideo SHARED\nvideo\nvideo " + longName + "\nother x\n[player]\nvideo no\n"
              "[folders]\ncutscene places/furn\ncutscene lost");
    writeFile("places/furn/chair.vqd", "x");
    const LEVELINI ini("a.ini", 16, 20);
    EXPECT_EQ(ini.Count("VIDEO", LEVELINI_FILES), 2u);
    EXPECT_STREQ(ini.Lookup("video", 0, LEVELINI_FILES), "shared");
    EXPECT_STREQ(ini.Lookup("video", 1, LEVELINI_FILES), "own");
    EXPECT_EQ(ini.Lookup("video", 2, LEVELINI_FILES), nullptr);
    EXPECT_THAT(log(), HasSubstr("a.ini (4): video needs 1 value"));
    EXPECT_THAT(log(), HasSubstr("a.ini (11): there is no such folder: 'cutscene lost'"));
    EXPECT_THAT(log(), Not(HasSubstr("(10)")));

    char path[FILE_MAX_FILENAME] = "";
    EXPECT_TRUE(ini.FindInFolders("furn", ".", "chair", ".vqd", path));
    EXPECT_STREQ(path, "./places/furn/");
    EXPECT_FALSE(ini.FindInFolders("furn", ".", "table", ".vqd", path));
}

TEST_F(LevelIniTest, HandsSectionsToTheirHandlers)
{
    writeFile("places/global/setup.ini", "[fog]\nshared 1\n[sky]\nshared 2\n[portal]\nshared 3\n");
    writeFile("a.ini", "[FOG day]\nown 1\n[strange]\nown 2\n[fog]\nown 3\n");
    LEVELINI ini("a.ini", 3, 20);
    ini.AddSectionHandler("fog", std::make_unique<KEEPER>(), true);
    ini.AddSectionHandler("sky", std::make_unique<KEEPER>(), true);
    ini.AddSectionHandler("portal", std::make_unique<KEEPER>(), false);
    s_lines.clear();
    ini.ReadSections();
    EXPECT_THAT(s_lines, ElementsAre("[FOGday", "own1", "[fog", "own3", "[sky", "shared2"));
    EXPECT_THAT(log(), HasSubstr("a.ini (3): LEVELINI: Unknown section found 'strange'\n"));

    expectAssert("LEVELINI: Section name is too long 'a name of 19 letter'");
    expectAssert("LEVELINI: Too many handlers!");
    ini.AddSectionHandler("a name of 19 letter", std::make_unique<KEEPER>(), true);
    ini.AddSectionHandler("fourth", std::make_unique<KEEPER>(), true);
}

TEST_F(LevelIniTest, KeepsAsManyEntriesAsThereIsRoomFor)
{
    std::string text = "[FILES]\n";
    for (int i = 0; i < 21; ++i)
        text += "a_key_that_is_longer_than_its_field n" + std::to_string(i) + "\n";
    writeFile("many.ini", text);
    expectAssert("LEVELINI: Too many files");
    const LEVELINI ini("many.ini", 16, 20);
    EXPECT_STREQ(ini.Lookup("a_key_that_is_longe", 19, LEVELINI_FILES), "n19");
}

}  // namespace
