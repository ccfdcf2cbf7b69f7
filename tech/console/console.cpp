/*
 * Keeps one console in s_console, fed by keys and by the log and drawn once a frame.
 * CONSOLE_keyHandler turns key events into edits of the typed line, scrolling, or moves of the
 * window. Enter only sets a flag there; CONSOLE_frameSync runs the line later, then draws the
 * window if the console is still there and shown. CONSOLE_config has to come before CONSOLE_open,
 * and CONSOLE_close clears both the setup and s_console. Handlers and the log hook use s_console
 * without a check in most places, so they are installed after it is set and removed before it is
 * deleted.
 */
#include "console/console.h"

#include <algorithm>
#include <cstdarg>
#include <cstdio>
#include <span>
#include <utility>

#include "base/debug/reading.h"
#include "base/input/input.h"
#include "base/input/keyboard.h"
#include "base/messages/messages.h"
#include "base/startup/startup.h"
#include "base/startup/videomode.h"
#include "console/editline.h"
#include "console/log.h"
#include "render/contexts/contexts.h"
#include "render/debugdraw/text.h"
#include "render/immediate/immediate.h"

namespace {

constexpr char CURSOR = '_', PROMPT = '>', TOGGLE_KEY = '`';

/// What the game opens the console with.
struct CONSOLE_SETUP {
    bool isConfigured;
    uint32_t contextId;
};
constinit CONSOLE_SETUP s_setup{};

struct CONSOLE {
    CONSOLE_LOG log;
    CONSOLE_EDIT_LINE line;
    VQ_TEXT_WINDOW* window;
    void (*callback)(const char* line);
    // Enter sets isLineEntered and the next frame takes it back, so two presses within one frame
    // run the line once.
    bool isShown, isLineEntered;
    bool hasKeyboard;  ///< Until the key that hides it is up.
    float blinkTimer;  ///< Milliseconds.
};
constinit CONSOLE* s_console = nullptr;  ///< Null while the console is closed.

// ---- Keys -----------------------------------------------------------------------------------------------------------

void showEntry(bool isOlder)
{
    // Copied out only when an entry is found; otherwise what is being typed stays as it is.
    char text[CONSOLE_EDIT_LINE::SIZE];
    if (isOlder ? s_console->log.FindOlderEntry(text) : s_console->log.FindNewerEntry(text))
        s_console->line.SetText(text);
}

// clang-format off
constexpr struct { uint32_t key; void (*act)(bool withShift); } ACTIONS[] = {
    {KEY_INSERT,    [](bool) { s_console->line.SwitchInsertMode(); }},
    {KEY_DELETE,    [](bool) { s_console->line.Delete(); }},
    {KEY_BACKSPACE, [](bool) { s_console->line.DeleteBefore(); }},
    {KEY_HOME,      [](bool) { s_console->line.MoveToStart(); }},
    {KEY_END,       [](bool) { s_console->line.MoveToEnd(); }},
    {KEY_LEFT,      [](bool) { s_console->line.MoveCursor(-1); }},
    {KEY_RIGHT,     [](bool) { s_console->line.MoveCursor(1); }},
    {KEY_UP,        [](bool) { s_console->log.ScrollNewer(); }},
    {KEY_DOWN,      [](bool) { s_console->log.ScrollOlder(); }},
    {KEY_TAB,       [](bool withShift) { showEntry(!withShift); }},
    {KEY_ENTER,     [](bool) { s_console->isLineEntered = true; }},
};

/// With Shift the arrows move the window, with Control they resize it.
struct WINDOW_CHANGE { float VQ_TEXT_RECTANGLE::*side; float step; };
// The window hangs from its top edge, so a smaller height pulls the lower edge up, which is why
// the up arrow shrinks it.
constexpr struct { uint32_t key; WINDOW_CHANGE withShift, withControl; } ARROWS[] = {
    {KEY_UP,    {&VQ_TEXT_RECTANGLE::top,   0.01f}, {&VQ_TEXT_RECTANGLE::height, -0.01f}},
    {KEY_DOWN,  {&VQ_TEXT_RECTANGLE::top,  -0.01f}, {&VQ_TEXT_RECTANGLE::height,  0.01f}},
    {KEY_LEFT,  {&VQ_TEXT_RECTANGLE::left, -0.01f}, {&VQ_TEXT_RECTANGLE::width,  -0.01f}},
    {KEY_RIGHT, {&VQ_TEXT_RECTANGLE::left,  0.01f}, {&VQ_TEXT_RECTANGLE::width,   0.01f}},
};
// clang-format on

bool changeWindow(uint32_t key, uint32_t modifiers)
{
    constexpr float SMALLEST = 0.01f;
    const auto arrow = std::ranges::find_if(ARROWS, [key](const auto& row) { return row.key == key; });
    // Without a modifier the arrow falls through to ACTIONS, where it scrolls or moves the cursor.
    if (arrow == std::end(ARROWS) || !(modifiers & (KEYBOARD_SHIFT | KEYBOARD_CONTROL)))
        return false;
    // Shift wins when both modifiers are held.
    const bool isMove = modifiers & KEYBOARD_SHIFT;
    const auto& [side, step] = isMove ? arrow->withShift : arrow->withControl;
    float& length = s_console->window->rectangle.*side;
    // Only shrinking is limited. A height of 0.015 still goes down to 0.005, and from there
    // further shrinking is refused.
    if (isMove || step > 0 || length > SMALLEST)
        length += step;
    // True even when the size was at its limit, or the same key would scroll the log as well.
    return true;
}

void pressKey(uint32_t key, uint32_t modifiers)
{
    if (changeWindow(key, modifiers))
        return;
    for (const auto& action : ACTIONS) {
        if (action.key == key)
            action.act(modifiers & KEYBOARD_SHIFT);
    }
}

/// Keys come without Shift, whichever way the keyboard is read.
uint32_t applyShift(uint32_t key)
{
    constexpr char CONSOLE_SHIFT_TABLE[] = " !\"#$%&^()*+<_>?)!\"#$%^&*(.:+...";  // For those from 32 on.
    if (key >= 'a' && key <= 'z')
        return key - 'a' + 'A';
    // The table is indexed from the space: '1' is 49, so entry 17, which is '!'. Keys above '@'
    // that are not letters come back unchanged.
    return key >= ' ' && key <= '@' ? CONSOLE_SHIFT_TABLE[key - ' '] : key;
}

uint32_t CONSOLE_keyHandler(const MSG_HANDLE*, uint32_t type, void* record);

// Showing takes the keyboard at once, but hiding leaves the hook in place: hasKeyboard stays set,
// and the next key that goes up releases it in CONSOLE_keyHandler.
void toggle()
{
    s_console->isShown = !s_console->isShown;
    if (s_console->isShown)
        INPUT_setDeviceHook(INPUT_KEYBOARD, CONSOLE_keyHandler);
    s_console->hasKeyboard = true;
}

uint32_t CONSOLE_keyHandler(const MSG_HANDLE*, uint32_t type, void* record)
{
    const auto& [key, modifiers] = *static_cast<const KEYBOARD_EVENT*>(record);
    // Worked out before toggle() changes isShown. It also keeps the backquote that opened the
    // console from being typed into the line when its character event follows.
    const bool isToggle = key == TOGGLE_KEY || (key == KEY_ESCAPE && s_console->isShown);
    // The order of the conditions matters in the last branch: hasKeyboard is cleared only once the
    // console is known to be hidden, so keys released while it is shown do not give the keyboard
    // back.
    if (type == KEYBOARD_DOWN && isToggle)
        toggle();
    else if (type == KEYBOARD_DOWN && s_console->isShown)
        pressKey(key, modifiers);
    else if (type == KEYBOARD_CHARACTER && s_console->isShown && !isToggle)
        s_console->line.Insert(static_cast<char>(modifiers & KEYBOARD_SHIFT ? applyShift(key) : key));
    else if (type == KEYBOARD_UP && !s_console->isShown && std::exchange(s_console->hasKeyboard, false))
        INPUT_setDeviceHook(INPUT_KEYBOARD, nullptr);  // not before, or the game sees the key that closed it
    return 0;
}

// ---- Entered lines --------------------------------------------------------------------------------------------------

/// Cuts the line into words: a message and its arguments.
void CONSOLE_postLine(char* line)
{
    // A name and up to four arguments; further words are dropped and absent ones stay null. strtok
    // writes terminators into the line, so the caller must pass a buffer of its own.
    const char* words[5] = {};
    uint32_t count = 0;
    for (char* word = std::strtok(line, " "); word && count < std::size(words); word = std::strtok(nullptr, " "))
        words[count++] = word;
    if (count == 0)
        return;
    MSG_SLOT slots[std::size(words)];
    std::ranges::transform(words, slots, MSG_SLOT::text);
    // For "a b c d e", a message called a gets b, c, d and e. When there is none, "console" gets
    // a, b, c and d.
    const MSG_HANDLE* message = MSG_find(words[0]);
    if (!message)
        MSG_sendSlots("console", 0, slots, 4);
    else if (message->flags & MSG_SYSTEM || std::ranges::count(message->kinds, MSG_KIND::Handle))
        CONSOLE_printf("%s is for the system alone\n", message->name);  // It takes addresses.
    else
        MSG_sendSlots(message->name, MSG_MODE_NOW, slots + 1, 4);
}

void CONSOLE_enterLine()
{
    // A copy, because the edit line is emptied before the command runs, the command may delete the
    // whole console, and CONSOLE_postLine cuts the text up.
    char line[CONSOLE_EDIT_LINE::SIZE];
    std::ranges::copy(std::span(s_console->line.GetText(), sizeof line), line);
    // The ENTERED mark in front is what lets Tab find this line in the log again.
    CONSOLE_printf("%c%s\n", CONSOLE_LOG::ENTERED, line);
    // Printing has just put this line in view, so a Tab pressed before anything else is logged
    // brings it back.
    s_console->log.ForgetEntry();
    s_console->line.SetText("");
    // Last, because a command may close the console.
    s_console->callback ? s_console->callback(line) : CONSOLE_postLine(line);
}

// ---- Drawing --------------------------------------------------------------------------------------------------------

void drawBackground(const VQ_TEXT_RECTANGLE& area)
{
    constexpr int32_t PRIORITY = 128;
    constexpr D3DCOLOR COLOUR = VQ_packColour(0, 0, 0, 0.5f);
    VQ_RS_reset();
    VQ_RS_setBlendMode(VQ_BLEND_ALPHA);
    VQ_RS_setTexBlend(0, VQ_TEX_BLEND_OFF);
    VQ_RS_zTestOff();
    VQ_RS_zWriteOff();
    if (!VQ_IMMEDIATE_beginTemporary(VQ_IMMEDIATE_TRIANGLE_STRIP, true, 4, 0, nullptr, PRIORITY, 0, nullptr, true))
        return;
    // The corners come as left top, left bottom, right top, right bottom, the order in which a
    // strip of two triangles fills the rectangle.
    for (const float x : {area.left, area.left + area.width})
        for (const float y : {area.top, area.top - area.height}) {
            VQ_IMMEDIATE_positionXY(x, y);
            VQ_IMMEDIATE_colourPacked(COLOUR);
        }
    VQ_IMMEDIATE_end();
}

// The timer falls from 600 to 0 and the cursor shows while it is above 300. A long frame just
// restarts it at 600. It starts at 0, so the first frame that takes time shows the cursor.
bool blinkCursor()
{
    constexpr float PERIOD = 300;
    s_console->blinkTimer -= static_cast<float>(SYS_getFrameMilliseconds());
    if (s_console->blinkTimer < 0)
        s_console->blinkTimer = PERIOD * 2;
    return s_console->blinkTimer > PERIOD;
}

void CONSOLE_draw()
{
    constexpr size_t MAX_LOG = 501;
    const CONSOLE_EDIT_LINE& line = s_console->line;
    char edited[CONSOLE_EDIT_LINE::SIZE + 1], log[MAX_LOG];
    // The added space gives the cursor a place behind the last character: "abc" with the cursor at
    // 3 becomes "abc_", at 1 "a_c ". 127 characters, the space and the terminator just fill the
    // array.
    std::snprintf(edited, sizeof edited, "%s ", line.GetText());
    if (blinkCursor())
        edited[line.GetCursor()] = CURSOR;
    // Copied first: printing into the window may log, and then the log prints here.
    const auto length = static_cast<int>(s_console->log.CopyVisible(log));
    // Before the text, which would otherwise be darkened by it.
    drawBackground(s_console->window->rectangle);
    VQ_TEXT_printf(s_console->window, "%c%s\n%.*s", PROMPT, edited, length, log);
}

/// What is wrong then is the line's fault.
void runLine()
{
    const DEBUG_READING reading({"the console"});
    CONSOLE_enterLine();
}

uint32_t CONSOLE_frameSync(const MSG_HANDLE*)
{
    // The flag is cleared before the line runs, since s_console may be gone afterwards. If the
    // console is hidden first, the line waits until it is shown again.
    if (s_console->isShown && std::exchange(s_console->isLineEntered, false))
        runLine();
    // Tested again because the command may have closed or hidden the console.
    if (!s_console || !s_console->isShown)
        return 0;
    if (s_setup.contextId) {
        const VQ_CONTEXT_SCOPE context(s_setup.contextId);
        CONSOLE_draw();
    } else {
        CONSOLE_draw();
    }
    return 0;
}

// ---- Life cycle -----------------------------------------------------------------------------------------------------

VQ_TEXT_WINDOW* createWindow()
{
    constexpr uint32_t BUFFER_SIZE = 2048;
    // The lower edge starts at -0.03 - 0.57 = -0.60.
    constexpr VQ_TEXT_RECTANGLE PLACE = {-0.86f, -0.03f, 1.51f, 0.57f};
    // Dividing by the screen's size keeps letters equally large in pixels in each video mode: at a
    // width of 640, 32 / 640 = 0.05. This is worked out only here, when the console opens.
    const auto width = static_cast<float>(VIDMODE_getWidth()), height = static_cast<float>(VIDMODE_getHeight());
    const VQ_TEXT_STYLE style = {
        .characterWidth = 32 / width, .characterHeight = 38.4f / height, .characterGap = 0, .spaceWidth = 16 / width,
        .wrap = true};
    return VQ_TEXT_createWindow("$(VQ)/arial", style, BUFFER_SIZE, PLACE, true);
}

/// It stays registered when the console closes.
MSG_HANDLE* registerMessage()
{
    constexpr MSG_KIND WORD = MSG_KIND::Pointer;
    MSG_HANDLE* message = MSG_find("console");
    // A message left from an earlier opening is used again; only a missing one or a placeholder is
    // registered. The four words match the four slots that CONSOLE_postLine sends.
    if (!message || message->flags & MSG_PLACEHOLDER)
        message = MSG_register(MSG_IMMEDIATE, "console", nullptr, {WORD, WORD, WORD, WORD});
    return message;
}

void printLogLine(const char* text)
{
    s_console->log.Print(text);
}

}  // namespace

void CONSOLE_config(uint32_t contextId)
{
    // One call for each round of opening and closing; CONSOLE_close makes the next one possible.
    DEBUG_require(!s_setup.isConfigured, "!(console.flags&CONSOLE_CONFIGURED)",
                  "CONSOLE_config: config already called");
    s_setup = {true, contextId};
}

MSG_HANDLE* CONSOLE_open()
{
    if (!DEBUG_require(s_setup.isConfigured, "console.flags&CONSOLE_CONFIGURED", "CONSOLE_open: config not called"))
        return nullptr;
    VQ_TEXT_WINDOW* window = createWindow();
    if (!DEBUG_require(window, "console.mutex && mem_buffer", "Failed to allocate memory for console"))
        return nullptr;
    // Set before anything is registered below, because the handlers and the hook go straight to
    // it. A failure above leaves it null with nothing to undo.
    s_console = new CONSOLE{.window = window};
    INPUT_addDeviceHandler(INPUT_KEYBOARD, CONSOLE_keyHandler);
    MSG_addHandler(CONSOLE_frameSync, "SYSMSG_FRAMESYNC", MSG_MESSAGE_ONLY);
    DEBUG_setLogHook(printLogLine);
    return registerMessage();
}

void CONSOLE_close()
{
    if (!DEBUG_require(s_setup.isConfigured, "console.flags&CONSOLE_CONFIGURED",
                       "CONSOLE_close: console not initialised"))
        return;
    // Done even if the console was never opened, so that CONSOLE_config can be called again.
    s_setup = {};
    if (!s_console)
        return;
    // A hook that somebody else has set since is left in place.
    if (DEBUG_getLogHook() == printLogLine)
        DEBUG_setLogHook(nullptr);
    if (s_console->hasKeyboard)
        INPUT_clearDeviceHook(INPUT_KEYBOARD);
    INPUT_removeDeviceHandler(INPUT_KEYBOARD, CONSOLE_keyHandler);
    MSG_removeHandlerFn(CONSOLE_frameSync, "SYSMSG_FRAMESYNC");
    VQ_TEXT_deleteWindow(s_console->window);
    // Last, when nothing registered here can reach it any more.
    delete std::exchange(s_console, nullptr);
}

// The callback lives in the console, so it has to be set again after each opening and is ignored
// while closed. Null brings back the sending of messages.
void CONSOLE_setLineCallback(void (*callback)(const char* line))
{
    if (s_console)
        s_console->callback = callback;
}

void CONSOLE_printf(const char* format, ...)
{
    if (!s_console)
        return;
    // Longer text is cut to 1023 characters. It is formatted here, before the log takes its lock.
    char text[1024];
    va_list arguments;
    va_start(arguments, format);
    std::vsnprintf(text, sizeof text, format, arguments);
    va_end(arguments);
    s_console->log.Print(text);
}
