/*
 * Checks the search for texts by identifier and the order of the module's calls. The fixture
 * configures and opens the module before a test and closes it afterwards, so a test must leave it
 * open. Load writes rows to a file and adds them as a database, or puts them in place of what was
 * loaded before, and Get searches what is loaded then.
 */
#include "text/language.h"

#include "base/strings/strings.h"
#include "tests/support/platform_test.h"
#include "tests/tech/text/database_file.h"

using testing::HasSubstr;

namespace {

class LanguageTest : public PlatformTest
{
protected:
    LanguageTest()
    {
        LANGUAGE_config();
        LANGUAGE_open();
    }
    ~LanguageTest() override { LANGUAGE_close(); }

    TEXT_DATABASE* Load(const char* name, const std::vector<TEXT_ROW>& rows, bool replace)
    {
        return LANGUAGE_loadDatabase(writeFile(name, makeDatabase(rows)), replace);
    }
    std::string Get(int32_t identifier)
    {
        const char16_t* text = LANGUAGE_findString(identifier);
        // "none" tells a missing text from an empty one. Each character is narrowed to a char,
        // which is enough for ASCII.
        return text ? std::string(text, text + UNICODE_strlen(text)) : "none";
    }
};

}  // namespace

TEST_F(LanguageTest, SearchesTheCurrentDatabaseAndThenTheOthers)
{
    EXPECT_EQ(Get(1), "none");
    // Identifier 1 stands here twice, and the first row wins.
    EXPECT_TRUE(Load("current.tdb", {{7, u"current"}, {1, u"one"}, {1, u"later"}, {0, u""}}, true));
    EXPECT_TRUE(Load("first.tdb", {{2, u"first"}}, false));
    const TEXT_DATABASE* third = Load("third.tdb", {{7, u"third"}, {8, u"eight"}}, false);
    EXPECT_EQ(LANGUAGE_findString(1, third), nullptr);
    EXPECT_EQ(UNICODE_strcmp(LANGUAGE_findString(7, third), u"third"), 0);
    // 2 is also in first.tdb, which was added earlier and so wins, while 3 is found here.
    EXPECT_TRUE(Load("second.tdb", {{7, u"second"}, {2, u"second"}, {3, u"three"}}, false));
    EXPECT_TRUE(Load("empty.tdb", {}, false));
    EXPECT_EQ(Get(0), "");
    EXPECT_EQ(Get(1), "one");
    EXPECT_EQ(Get(2), "first");
    EXPECT_EQ(Get(3), "three");
    EXPECT_EQ(Get(7), "current");
    EXPECT_TRUE(Load("current2.tdb", {{9, u"nine"}}, true));
    for (const int32_t identifier : {1, 3, 7})
        EXPECT_EQ(Get(identifier), "none") << "all of the old language are gone";
    EXPECT_EQ(Get(9), "nine");

    constexpr char16_t NOT_FOUND[] = u"Error: String not Found";
    expectAssert("string");
    EXPECT_EQ(UNICODE_strcmp(LANGUAGE_getString(-5), NOT_FOUND), 0);
    EXPECT_THAT(log(), HasSubstr("Can't find string with ID(-5) in text database\n"));

    EXPECT_FALSE(LANGUAGE_loadDatabase("nowhere.tdb", true));
    EXPECT_THAT(log(), HasSubstr("'nowhere.tdb' is missing"));
    EXPECT_EQ(Get(9), "nine") << "a missing file changes nothing";
}

TEST_F(LanguageTest, CallsOutOfOrderAreReported)
{
    // Asserts are announced before the call that raises them. The module is open at this point, so
    // one call of LANGUAGE_config() raises two.
    expectAssert("LANGUAGE_config() called when module already configured");
    expectAssert("LANGUAGE_config() called when module already opened");
    LANGUAGE_config();
    expectAssert("!(language.flags & LANGUAGE_FLAG_OPENED)");
    LANGUAGE_open();
    LANGUAGE_close();
    expectAssert("LANGUAGE_close() called when module hasn't been configured");
    expectAssert("LANGUAGE_close() called when module hasn't been opened");
    LANGUAGE_close();
    expectAssert("language.flags & LANGUAGE_FLAG_CONFIGURED");
    LANGUAGE_open();
    // Configured and opened again, or the close in the destructor would raise asserts.
    LANGUAGE_config();
    LANGUAGE_open();
}
