// Layouts of the interface: what is written, and what the builder says of mistakes.
#include <filesystem>
#include <fstream>

#include "tests/support/platform_test.h"
#include "tools/builder/screen.h"

namespace fs = std::filesystem;
using testing::ContainsRegex;
using testing::HasSubstr;

namespace {

// Gives each test a small interface folder of its own with one font, two languages and a few
// styles. Tests pass a layout to Build and look at the one string it returns, image or messages.
// What a layout refers to must have been written before.
class ScreenWriterTest : public PlatformTest
{
protected:
    ScreenWriterTest()
    {
        fs::create_directories(m_folder / "text");
        fs::create_directories(m_folder / "fonts");
        Write("fonts/sans.font", "/usr/share/fonts/truetype/dejavu/DejaVuSans.ttf 20\n");
        Write("text/english.texts", "[menus]\n1 Go\n2 A rather long line\n");
        // German has a longer text 2, which overflows where it is given little width, and a text 3
        // that English lacks.
        Write("text/german.texts", "[menus]\n1 Los\n2 Eine noch viel laengere Zeile\n3 Nur hier\n");
        // row takes over all of text, so both are 240 x 24. The font is named by its finished file
        // in capitals, yet has to be found as fonts/sans.font.
        Write("styles.ini", "[text]\nobjecttype = TEXT_EX\nfontpath = \\FONTS\\\nfname = sans.wff\nwidth = 240\n"
                            "height = 24\n[row text]\n[shape]\nobjecttype = RECTANGLE\n");
    }
    // Removes the folder named after the test, one above "ui", and leaves those of other tests
    // alone.
    ~ScreenWriterTest() override { fs::remove_all(m_folder.parent_path()); }

    // The stream is a temporary and closes at the end of the statement, so the file is complete
    // before a build reads it.
    void Write(const char* name, std::string_view text) { std::ofstream(m_folder / name) << text; }
    /// What is written, or what was said.
    std::string Build(std::string_view text, const char* name = "some.screen")
    {
        Write(name, text);
        std::string image;
        testing::internal::CaptureStderr();
        const bool isBuilt = BUILD_screen(m_folder / name, image);
        const std::string said = testing::internal::GetCapturedStderr();
        // Every message counts as a failure here: a layout is either built in silence or refused
        // with a reason.
        EXPECT_EQ(said.empty(), isBuilt) << said;
        return isBuilt ? image : said;
    }

    // Named after the running test, so tests run side by side do not delete each other's files.
    const fs::path m_folder =
        fs::absolute("scratch") / testing::UnitTest::GetInstance()->current_test_info()->name() / "ui";
};

}  // namespace

TEST_F(ScreenWriterTest, EverySectionSaysAllOfItsObject)
{
    Write("frame.screen", "[shape ground]\nwidth = 9\n");
    const std::string image =
        Build("; a comment\n[include frame]\n[row go]\ntext = 1 ; another\n[shape line]\nwidth = 1\n"
              "tween = 1\n[key 8]\nwidth = 200\nhideafter = 1\n[key 9]\n[shape slow]\nfade = 6\n"
              "rectcolour = 1 2 3 4\n");
    // The dots stand for brackets, and .* runs across line ends. A key carries on what the one
    // before it set: [key 9] is empty and still has width 200. "fade = 6" becomes two keyframes,
    // with the last number of rectcolour going from 0 at frame 0 to 4 at frame 6.
    EXPECT_THAT(image, ContainsRegex("object 1.\nobjectname = ground\n.*width = 9\n.*"
                                     "object 2.\nobjectname = go\n.*text = 1\n.*"
                                     "object 3.\nobjectname = line\nnumkeyframes = 3\n.*"
                                     "object 3 KEYFRAME 1.\n.*framenum = 0\n.*tween = 1\n.*width = 1\n.*"
                                     "object 3 KEYFRAME 2.\n.*framenum = 8\n.*hideafter = 1\n.*width = 200\n.*"
                                     "object 3 KEYFRAME 3.\n.*framenum = 9\n.*width = 200\n.*"
                                     "object 4 KEYFRAME 1.\n.*rectcolour = 1 2 3 0\n.*"
                                     "object 4 KEYFRAME 2.\n.*framenum = 6\n.*rectcolour = 1 2 3 4\n"));
    EXPECT_THAT(image.substr(image.find("KEYFRAME 3")), testing::Not(HasSubstr("hideafter"))) << "it holds for one key";
}

TEST_F(ScreenWriterTest, SaysWhatAPlayerWouldSeeAsAMistake)
{
    // Faults of a whole object name the line of its heading, since size and place are known only
    // after all its keys. Row b at 23 overlaps row a, which is 24 high, by one. At 500 a text of
    // width 240 ends at 740, beyond 640. With textwrap the German text fits the width but needs
    // two lines of 20, more than 24.
    const struct { const char *text, *fault; } cases[] = {
        {"width = 3\n",                                    "line 1: an object must come first"},
        {"[circle a]\n",                                   "line 1: there is no style 'circle'"},
        {"[shape a]\nwidht = 3\n",                         "line 2: there is no key 'widht'"},
        {"[shape a]\n[key 9]\ntext = 1\n",                  "line 3: a .key. cannot change 'text'"},
        {"[key 3]\n",                                      "line 1: .key N. stands behind an object"},
        {"[shape a]\n[key 9]\n[key 3]\n",                  "line 1: .key 3. stands behind a later one"},
        {"[include nothing]\n",                            "nothing.screen cannot be read"},
        {"[text a]\ntext = 3\n",                           "line 1: english has no text 3"},
        {"[text a]\ntext = 2\nwidth = 180\n",              "line 1: the german text 2 takes [0-9]* x 20, and has 180 x 24"},
        {"[text a]\ntext = 2\nwidth = 180\ntextwrap = 1\n", "line 1: the german text 2 takes [0-9]* x 40"},
        {"[row a]\ntext = 1\n[row b]\ntext = 1\nyposition = 23\n", "line 3: the row 'b' lies over 'a'"},
        {"[text a]\ntext = 1\nxposition = 500\n",          "line 1: 'a' lies outside of the 640 x 480"},
        {"[text a]\nfname = serif.wff\n",                  "line 1: there is no .*fonts/serif"},
        {"[shape a]\nfname = ship.wim\nvpath = \\X\\\n",   "line 1: there is no .*x/ship"},
    };
    for (const auto& [text, fault] : cases)
        EXPECT_THAT(Build(text), ContainsRegex(fault)) << text;
    // An object may start outside of the screen, here at 500 of 480, if a later key brings it in.
    EXPECT_THAT(Build("[text a]\ntext = 1\nyposition = 500\n[key 9]\nyposition = 0\n"), HasSubstr("KEYFRAME 2"));
    // This check depends on the name of the file: language.screen must have an object for each
    // language.
    EXPECT_THAT(Build("[row easy]\ntext = 1\n", "language.screen"), HasSubstr("looks for an object 'english'"));
}
