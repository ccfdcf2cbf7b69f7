// The program itself, driven by a script and judged by its exit status and its log.
#include "tests/program/pictures.h"
#include "tests/program/program_test.h"

using testing::ContainsRegex;
using testing::HasSubstr;
using testing::Not;

namespace {

/// The harbour is there, and its picture no longer dark.
constexpr int LOADED = 160;
// One frame after LOADED, so that a picture asked for at frame 160 is taken before F12 ends the
// program. It has no line break at its end and so must be the last line of a script.
constexpr char QUIT[] = "161 key f12 tap";

TEST_F(ProgramTest, LivesFromStartToF12AndLogsItInOrder)
{
    // The script is run with the default words of run(), which is where the 160 by 120 in the
    // expected log comes from.
    EXPECT_EQ(run("30 key f12 tap"), 0);
    // The ^ ties the first line to the very start of the log, and .* has to run across line
    // breaks. So other messages may stand between these, but a message that is missing or out of
    // order fails the match.
    EXPECT_THAT(log(), ContainsRegex("^\\*-+\\*\n Registry\n.*"
                                     "MEM_open: Memory configured with 67108864 bytes.*"
                                     "Library versions.*"
                                     "MAIN_open: Start\n.*"
                                     " Registry Updated\n.*"
                                     "MAIN_open: End\n.*"
                                     "QUORVANE Main Loop -+\n.*"
                                     "SCREENSIZE: x=160 y=120\n.*"
                                     "MAIN_exec: End\n"));
    expectCleanLog();
}

TEST_F(ProgramTest, EndsByTheCloseBox)
{
    // Without F12 in the script, only the close box can end the run before its time limit. The
    // last log line shows that the main loop was left in the ordinary way.
    EXPECT_EQ(run("30 close"), 0);
    EXPECT_THAT(log(), HasSubstr("MAIN_exec: End\n"));
}

TEST_F(ProgramTest, ShowsItsWorld)
{
    EXPECT_EQ(run(shot(30, "logo") + shot(LOADED, "title") + QUIT), 0);
    EXPECT_TRUE(showsSame(getPicture("logo"), "../../tests/program/logo.png"));
    EXPECT_TRUE(showsSame(getPicture("title"), "../../tests/program/title.png"));
}

TEST_F(ProgramTest, ShowsItsFrameRateWhenAsked)
{
    const std::string words = "windowed yes width 320 height 240";
    // Both runs take their picture at the same frame and differ only in SHOW_FPS, so what differs
    // between the pictures is the label. The two names keep the second from overwriting the first.
    EXPECT_EQ(run(shot(LOADED, "plain") + QUIT, words), 0);
    EXPECT_EQ(run(shot(LOADED, "labelled") + QUIT, words + " define SHOW_FPS"), 0);
    const PICTURE_AREA text = findDifference(getPicture("plain"), getPicture("labelled"));
    EXPECT_FALSE(text.IsEmpty());
    // The label must lie in the top left corner, 52 pixels wide and 10 high. A single other pixel
    // that differed, say at x=100, would stretch the area to right=101 and fail this.
    EXPECT_TRUE(text.IsInside({0, 0, 52, 10})) << text;
}

TEST_F(ProgramTest, ListensOnItsConsole)
{
    const std::string words = "windowed yes width 320 height 240", label = " define SHOW_FPS";
    // The gap before each Return leaves time for the typing: the 14 characters of the first
    // command get 17 frames. Escape then closes the console before the picture at frame 60.
    EXPECT_EQ(run("5 key ` tap\n" + shot(9, "open") +
                      "10 type undef show_fps\n27 key return tap\n"
                      "30 type health #\n48 key return tap\n52 key escape tap\n" +
                      shot(60, "used") + "61 key f12 tap",
                  words + label),
              0);
    // Read before the next run, which logs into the same folder.
    EXPECT_THAT(log(), HasSubstr("[health]\nhealth_initial = 100.00\n"));

    // The same frame without label or commands, for comparison with "used".
    EXPECT_EQ(run("5 key ` tap\n52 key escape tap\n" + shot(60, "unused") + "61 key f12 tap", words), 0);
    EXPECT_TRUE(findDifference(getPicture("used"), getPicture("unused")).IsEmpty())
        << "the label is gone and the console closed";

    // The label is on here as it was for "open", and the frame is the same, so that only the
    // console can differ.
    EXPECT_EQ(run(shot(9, "closed") + "10 key f12 tap", words + label), 0);
    const PICTURE_AREA console = findDifference(getPicture("open"), getPicture("closed"));
    EXPECT_FALSE(console.IsEmpty());
    // Left, top, right and bottom in a picture of 320 by 240: the console keeps to the lower half,
    // from row 123 to row 192.
    EXPECT_TRUE(console.IsInside({22, 123, 265, 193})) << console;
}

TEST_F(ProgramTest, TakesPicturesOfWhatItShows)
{
    fs::create_directory(m_folder / "SCREENSHOT");
    // Takes number 1 beforehand, so the first F9 must write 0000 and the second must pass over
    // 0001 to 0002.
    write("SCREENSHOT/screen_0001.bmp", "of an earlier run");
    // F9 and the script's own picture fall on the same frame, so the two files must agree pixel
    // for pixel.
    EXPECT_EQ(run("90 key f9 tap\n" + shot(90, "a") + "110 key f9 tap\n" + shot(110, "b") + QUIT), 0);
    EXPECT_TRUE(findDifference(getPicture("a"), m_folder / "SCREENSHOT/screen_0000.bmp").IsEmpty());
    EXPECT_TRUE(findDifference(getPicture("b"), m_folder / "SCREENSHOT/screen_0002.bmp").IsEmpty());
    EXPECT_FALSE(findDifference(getPicture("a"), getPicture("b")).IsEmpty()) << "the camera moves";
    EXPECT_EQ(fs::file_size(m_folder / "SCREENSHOT/screen_0001.bmp"), 17u) << "the earlier picture stays";
}

TEST_F(ProgramTest, TellsAndLogsWhyItCouldNotStart)
{
    // The program inherits this from the test's environment. It is taken back after the run, so
    // that later tests in this process start normally.
    setenv("MESA_GL_VERSION_OVERRIDE", "3.3", 1);  // older than the layer needs
    // An empty script never ends the program, so the status 1 must be its own. If it hung, timeout
    // would end it with 124.
    EXPECT_EQ(run(""), 1);
    unsetenv("MESA_GL_VERSION_OVERRIDE");
    EXPECT_THAT(log(), HasSubstr("D3DERR_NOTAVAILABLE"));
    EXPECT_THAT(log(), Not(HasSubstr("ASSERT")));
}

TEST_F(ProgramTest, StartsWithWrongSettingsAndNamesThem)
{
    write("settings.ini", "[pc]\nwidth\nheight = high\nwindowed yes\n");
    // The quotes are for the shell, which would otherwise end the command at the semicolon.
    EXPECT_EQ(run("5 key f12 tap", "width 0 depth 24 level 'a;b,c'"), 0);
    // The order shows that the file is read before the command line. None of the refused sizes is
    // used, and the screen opens with 1024 by 768.
    EXPECT_THAT(log(), ContainsRegex("width cannot be ''.*height cannot be 'high'.*width cannot be '0'.*depth cannot "
                                     "be '24'.*SCREENSIZE: x=1024 y=768.*There is no level 'a;b,c'"));
}

}  // namespace
