#include "levels/level.h"
#include "loading/loading.h"

#include "tests/support/platform_test.h"

using testing::HasSubstr;

using LevelTest = PlatformTest;

TEST_F(LevelTest, FindsLevelsByFileAndByFolder)
{
    const std::string file = writeFile("level_a/m01.ini", ""), folder = file.substr(0, file.rfind('/'));
    writeFile("level_a/cells/CELLPORT.BIN", "");
    const std::string settings = writeFile("settings.ini", "");
    const struct { std::string path; const char* name; } cases[] = {
        {folder + "/m01",     "m01"},
        {folder + "/M01.txt", "M01"},
        {folder,              "setup"},
        {folder + "\\",       "setup"},
    };
    for (const auto& [path, name] : cases) {
        EXPECT_TRUE(LEVEL::SetLevel(path.c_str(), 1, LEVEL_NORMAL)) << path;
        EXPECT_FALSE(LEVEL::Update(0)) << "it will be loaded two steps later";
        EXPECT_EQ(LEVEL::GetFolder(), folder) << path;
        EXPECT_STREQ(LEVEL::GetName(), name) << path;
    }
    // What is not there changes nothing.
    for (const std::string& path : {folder + "/m02", std::string(), std::string(400, 'x'),
                                    folder + std::string(250, '/'), folder + "/cells", settings}) {
        clearLog();
        EXPECT_FALSE(LEVEL::SetLevel(path.c_str(), 1, LEVEL_NORMAL));
        EXPECT_THAT(log(), HasSubstr("There is no level"));
    }
}
