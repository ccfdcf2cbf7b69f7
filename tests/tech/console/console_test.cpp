/*
 * Drives the console through keyboard events, as a player would, and looks at what comes out. The
 * fixture opens the drawing parts the console needs; Press sends the events of one key, and Enter
 * types a line, lets a frame message pass and returns s_entered. That string is filled either by
 * the line callback or by message handlers, so a test installs one of these before it expects any
 * output.
 */
#include "console/console.h"

#include "base/input/input.h"
#include "base/input/keyboard.h"
#include "base/messages/messages.h"
#include "render/contexts/contexts.h"
#include "render/debugdraw/text.h"
#include "render/immediate/immediate.h"
#include "tests/support/render_test.h"

namespace {

// Global because the handlers and the callback are plain functions without a context; the
// constructor and Enter clear it.
std::string s_entered;  ///< Lines, or what a message brought.

uint32_t notePointers(const MSG_HANDLE*, const char* a, const char* b, const char* c, const char* d)
{
    // A null pointer shows as "-", which tells a missing word from an empty one.
    for (const char* word : {a, b, c, d})
        s_entered += std::string(word ? word : "-") + "|";
    return 0;
}

uint32_t noteNumbers(const MSG_HANDLE*, int32_t whole, float part, const char* word)
{
    s_entered += std::to_string(whole) + "|" + std::to_string(part) + "|" + (word ? word : "-");
    return 0;
}

class ConsoleTest : public RenderTest
{
protected:
    ConsoleTest()
    {
        // The font image has to exist before VQ_TEXT_open asks for it; 1600 is its 40 by 40
        // pixels. The destructor closes things in the opposite order.
        writeFile("arial.tga", makeTga(40, 40, std::vector(1600, WHITE)));
        VQ_IMMEDIATE_open({}, {.handles = 10, .temporaryBytes = 1 << 18, .persistentBytes = 0}, 10);
        VQ_CONTEXT_openChain();
        VQ_TEXT_open("$(VQ)/arial", {}, 2048, 100);
        CONSOLE_config();
        CONSOLE_open();
        s_entered.clear();
    }
    ~ConsoleTest() override
    {
        CONSOLE_close();
        VQ_TEXT_close();
        VQ_CONTEXT_closeAll();
        VQ_IMMEDIATE_close();
    }

    static void Press(uint32_t key, uint32_t modifiers = 0)
    {
        KEYBOARD_EVENT event = {key, modifiers};
        INPUT_messageHandler(KEYBOARD_DOWN, &event);
        // Only keys from space to tilde also bring a character; editing keys such as Enter come as
        // down and up alone.
        if (key >= ' ' && key <= '~')
            INPUT_messageHandler(KEYBOARD_CHARACTER, &event);
        INPUT_messageHandler(KEYBOARD_UP, &event);
    }
    /// Enters a line, and returns what came of it.
    static std::string Enter(std::string_view keys)
    {
        s_entered.clear();
        for (const char key : keys)
            Press(key);
        Press(KEY_ENTER);
        // Sent before the result is read, so that work the console leaves to the frame is
        // included.
        MSG_send("SYSMSG_FRAMESYNC");
        return s_entered;
    }
    static void ListenToLines()
    {
        CONSOLE_setLineCallback([](const char* line) { s_entered = line; });
    }
};

}  // namespace

TEST_F(ConsoleTest, EditsALine)
{
    ListenToLines();
    EXPECT_EQ(Enter("hidden"), "");
    Press('`');
    EXPECT_EQ(Enter("say it"), "say it");

    Press('1', KEYBOARD_SHIFT);
    Press('2', KEYBOARD_SHIFT);
    Press('x', KEYBOARD_SHIFT);
    // The text typed so far must survive hiding and showing, and the toggle key itself must not
    // end up in the line.
    Press('`', KEYBOARD_CONTROL);  // hides it
    Press('`');
    EXPECT_EQ(Enter(""), "!\"X");

    // Backspace and Left do nothing on the empty line. Then b, d, Left and c give "bcd", and Home
    // and a give "abcd". Insert lets B replace b, and a second Insert ends that. At the end e is
    // added and erased, Left and Delete remove d, and the last Delete finds nothing.
    for (const uint32_t key : {uint32_t{KEY_BACKSPACE}, uint32_t{KEY_LEFT}, uint32_t{'b'}, uint32_t{'d'},
                               uint32_t{KEY_LEFT}, uint32_t{'c'}, uint32_t{KEY_HOME}, uint32_t{'a'}, uint32_t{KEY_INSERT},
                               uint32_t{'B'}, uint32_t{KEY_INSERT}, uint32_t{KEY_END}, uint32_t{KEY_RIGHT},
                               uint32_t{'e'}, uint32_t{KEY_BACKSPACE}, uint32_t{KEY_LEFT}, uint32_t{KEY_DELETE},
                               uint32_t{KEY_DELETE}})
        Press(key);
    EXPECT_EQ(Enter(""), "aBc");

    const std::string longest(127, 'a');
    // A line holds 127 characters, so the b is dropped.
    EXPECT_EQ(Enter(longest + "b"), longest);
    // The first Tab brings back the long line, the second the one before it.
    Press(KEY_TAB);
    Press(KEY_TAB);
    EXPECT_EQ(Enter(""), "aBc");
}

TEST_F(ConsoleTest, HasTheKeyboardWhileItIsShown)
{
    Press(KEY_ESCAPE);
    Press('a');
    EXPECT_TRUE(KEYBOARD_getKey());
    Press('`');
    Press('a');
    EXPECT_FALSE(KEYBOARD_getKey());
    Press(KEY_ESCAPE);
    EXPECT_TRUE(KEYBOARD_getKey());
    // Closes the console once while it is shown and once just after it was hidden with the key
    // still held; the release then arrives while it is closed.
    for (const bool isHidden : {false, true}) {
        Press('`');
        KEYBOARD_EVENT toggle = {'`', 0};
        if (isHidden)
            INPUT_messageHandler(KEYBOARD_DOWN, &toggle);  // its key is still down
        CONSOLE_close();
        CONSOLE_config();
        EXPECT_TRUE(KEYBOARD_getKey()) << "closing it gives the keyboard back";
        INPUT_messageHandler(KEYBOARD_UP, &toggle);
        CONSOLE_open();
    }
    CONSOLE_close();
    CONSOLE_config();
    MSG_send("SYSMSG_FRAMESYNC");
    // Opened again because the destructor of the fixture closes it.
    CONSOLE_open();
}

TEST_F(ConsoleTest, SendsLinesAsMessages)
{
    MSG_register(MSG_IMMEDIATE, "numbers", nullptr, {MSG_KIND::Int, MSG_KIND::Float, MSG_KIND::Pointer});
    MSG_register(MSG_IMMEDIATE | MSG_SYSTEM, "system", nullptr, {MSG_KIND::Pointer, MSG_KIND::Pointer});
    MSG_register(MSG_IMMEDIATE, "handle", nullptr, {MSG_KIND::Handle});
    MSG_register(MSG_IMMEDIATE, "block", nullptr, {MSG_KIND::Memory});
    MSG_addHandler(noteNumbers, "numbers");
    MSG_addHandler(notePointers, "block");
    MSG_addHandler(notePointers, "console");
    MSG_addHandler(notePointers, "system");
    MSG_addHandler(notePointers, "handle");
    Press('`');
    // Words are converted to the declared kinds in order, and the surplus y is dropped. Missing
    // words become zero or null, as the next case shows.
    EXPECT_EQ(Enter("numbers 3 0.5 x y"), "3|0.500000|x");
    EXPECT_EQ(Enter("numbers"), "0|0.000000|-");
    // No message is called "one", so the words go to the message "console", which carries up to
    // four. Extra blanks between them do not count.
    EXPECT_EQ(Enter(" one  two"), "one|two|-|-|");
    EXPECT_EQ(Enter("1 2 3 4 5 6"), "1|2|3|4|");
    EXPECT_EQ(Enter("system a b"), "");
    EXPECT_EQ(Enter("handle a"), "") << "a function or window, which nobody can type";
    EXPECT_EQ(Enter("block a"), "-|-|-|-|");
    EXPECT_EQ(Enter("  "), "");
    MSG_removeHandlerFn(notePointers, "console");
}

TEST_F(ConsoleTest, TakesLogLinesAsTheyAre)
{
    ListenToLines();
    Press('`');
    // The literal is split because the digits after \x7F would otherwise be read as part of the
    // escape. The percent signs must pass untouched, so the text may not serve as a format on its
    // way.
    DEBUG_printf("%s", "\x7F" "100%s sure, 50%n\n");  // as if it had been typed
    Press(KEY_TAB);
    EXPECT_EQ(Enter(""), "100%s sure, 50%n");
}
