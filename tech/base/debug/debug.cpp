/*
 * Sends log lines to the debugger output, the log hook and the debug file, and turns failed
 * assertions into log lines and a decision to go on or stop. The text of a failure is formatted
 * into a buffer of its thread; reportAssert then filters repeats, logs it and sends SYSMSG_ASSERT,
 * whose handler may change the proposed answer. Log lines pass through DebugPrintf, which holds a
 * recursive lock and marks its thread as writing. The debug file is opened on demand, once the
 * file module is open and a name is set.
 */
#include "base/debug/debug.h"
#include "base/debug/reading.h"

#include <algorithm>
#include <cstdarg>
#include <cstdio>
#include <cstring>
#include <functional>
#include <mutex>
#include <string_view>
#include <windows.h>

#include "base/files/files.h"
#include "base/messages/messages.h"
#include "base/startup/boot.h"
#include "base/startup/rendersystem.h"
#include "base/startup/startup.h"
#include "base/startup/videomode.h"
#include "base/threads/threads.h"

namespace {
constexpr size_t TEXT_SIZE = 1024, ABORT_TEXT_SIZE = 2048;

struct DEBUG_STATE {
    BFILE* file;
    DEBUG_LOG_HOOK hook;
    uint32_t options;
    int32_t textX, textY;
    bool textEnabled;
    bool missingFileReported;
};
constinit DEBUG_STATE debug;

// Not a MUTEX, because lines are written before and after those exist.
constinit std::recursive_mutex s_outputLock;

constinit thread_local char t_assertText[TEXT_SIZE];
constinit thread_local bool t_asserting;
constinit thread_local bool t_writing;
constinit thread_local DEBUG_PLACE t_reading = {};

/// Held around the log hook and the debug file. What these report themselves, on this thread, is dropped: the log would
/// never end.
class OUTPUT
{
public:
    // Output calls nest, as when DebugPrintf calls DEBUG_getFile and that DEBUG_setFile. Restoring
    // the outer value keeps the mark set until the outermost one ends.
    OUTPUT() : m_outer(t_writing) { t_writing = true; }
    ~OUTPUT() { t_writing = m_outer; }

private:
    std::scoped_lock<std::recursive_mutex> m_lock{s_outputLock};
    bool m_outer;
};

void formatAssertText(const char* format, va_list arguments)
{
    // While this thread writes, the buffer may be the very text being written, so a failure inside
    // the hook or the file module must not overwrite it.
    if (!t_writing)
        std::vsnprintf(t_assertText, sizeof t_assertText, format, arguments);
}

// The proposed answer travels in info.ignore: without a handler that changes it, a warning goes on
// and an assertion stops. A second failure during the message stops the program, even if it is a
// warning.
bool isIgnored(const char* expression, const char* file, int32_t line, bool unlessForbidden)
{
    // A handler that fails itself is not asked again.
    if (t_asserting)
        return false;
    t_asserting = true;
    DEBUG_ASSERT_INFO info = {t_assertText, expression, file, line, unlessForbidden};
    MSG_send("SYSMSG_ASSERT", &info);
    t_asserting = false;
    return info.ignore != 0;
}

/// What was told, and fails again within a second: it needs no other word.
struct TOLD {
    size_t message;
    uint32_t tellingFrame, lastFrame;
};
constinit TOLD s_told[64];

// Compares text, expression and reading place with the 64 remembered failures. The last frame is
// renewed at each failure, so one that recurs in every frame from 100 to 500 is told once, at 100;
// it is told again only after more than 60 quiet frames, from 561 on.
bool isToldAlready(const char* expression)
{
    constexpr uint32_t SECOND = 60;
    const std::hash<std::string_view> hash;
    const size_t place = t_reading.file ? hash(t_reading.file) + t_reading.line : 0;
    const size_t message = hash(t_assertText) ^ hash(expression) ^ place;
    const uint32_t frame = SYS_getFrameCount();
    const std::scoped_lock lock(s_outputLock);
    auto told = std::ranges::find(s_told, message, &TOLD::message);
    // Many lines of a file may have the same mistake. What the game runs into comes at once for all things in view.
    const auto isNew = [&] { return t_reading.file ? told->tellingFrame == frame : frame == 0; };
    // The test for the end must come first, because isNew may read the entry that was found.
    const bool isAgain = told != std::end(s_told) && frame - told->lastFrame <= SECOND && !isNew();
    // An unknown message replaces the one that has been silent longest; unused entries hold frame
    // 0 and so go early.
    if (told == std::end(s_told))
        told = std::ranges::min_element(s_told, {}, &TOLD::lastFrame);
    *told = {message, isAgain ? told->tellingFrame : frame, frame};
    return isAgain;
}

// Writes the log before it asks the handler, so the failure is on record if the program stops. It
// returns when the failure is dropped, repeated or ignored, so callers must cope with the broken
// condition.
void reportAssert(const char* expression, const char* file, int32_t line, bool unlessForbidden)
{
    // While a file is being read, plain assertions count as warnings too: a mistake in the file
    // need not end the program.
    unlessForbidden |= t_reading.file != nullptr;
    if (t_writing || (unlessForbidden && isToldAlready(expression)))
        return;
    DEBUG_printPlace();
    DebugPrintf(t_assertText);
    DEBUG_printf("\n%s (%d) : ASSERT : %s\n", file, line, expression);
    if (!isIgnored(expression, file, line, unlessForbidden))
        DEBUG_halt();
    DEBUG_printf("\nASSERT - Processed by user code\n");
}
}  // namespace

// Places nest: the destructor brings back the outer one, so a file read from within another
// reports correctly. The file name is kept as a pointer and must outlive this object.
DEBUG_READING::DEBUG_READING(const DEBUG_PLACE& place) : m_outer(t_reading)
{
    t_reading = place;
}

DEBUG_READING::~DEBUG_READING()
{
    t_reading = m_outer;
}

void DEBUG_printPlace()
{
    if (t_reading.line)
        DEBUG_printf("While reading %s (%d):\n", t_reading.file, t_reading.line);
    else if (t_reading.file)
        DEBUG_printf("While reading %s:\n", t_reading.file);
}

// Clears the hook, the options, the text offset and the file pointer together; screen text stays
// off until DEBUG_open.
void DEBUG_config()
{
    const std::scoped_lock lock(s_outputLock);
    debug = {};
}

void DEBUG_open()
{
    debug.textEnabled = true;
}

void DEBUG_close()
{
    DEBUG_config();
}

// ---- Log ----

void DEBUG_printf(const char* format, ...)
{
    if (t_writing)
        return;
    char text[TEXT_SIZE];
    int length = 0;
    // The prefix takes 10 characters, so the message starts at text[10] and has 1014 bytes left
    // with its terminator. What does not fit is cut off.
    if (DEBUG_isOption(DEBUG_OPTION_THREAD))
        length = std::snprintf(text, sizeof text, "[%08x]",
                               static_cast<uint32_t>(reinterpret_cast<uintptr_t>(THREAD_getCurrent())));

    va_list arguments;
    va_start(arguments, format);
    std::vsnprintf(text + length, sizeof text - length, format, arguments);
    va_end(arguments);
    DebugPrintf(text);
}

uint32_t DebugPrintf(const char* text)
{
    // Must be read before OUTPUT sets the mark, or the hook would not be called at all.
    const bool isInHook = t_writing;  // It stops the program: asked again, it would do so for ever.
    const OUTPUT output;
    PLATFORM_debugOutput(text);
    if (debug.hook && !isInHook)
        debug.hook(text);

    // While there is no file, each line tries again to open one, but the complaint below appears
    // once until DEBUG_config clears the flag.
    if (BFILE* file = DEBUG_getFile())
        return FILE_write(file, text, static_cast<uint32_t>(std::strlen(text)));
    if (!debug.missingFileReported)
        PLATFORM_debugOutput("\nDebugPrintf: Unable to open debug output file for access\n\n");
    debug.missingFileReported = true;
    return 0;
}

BFILE* DEBUG_getFile()
{
    const OUTPUT output;
    if (!debug.file && FILE_isOpen()) {
        if (const char* name = BOOTUP_getDebugFile())
            DEBUG_setFile(name);
    }
    return debug.file;
}

void DEBUG_setFile(const char* name)
{
    const OUTPUT output;
    if (debug.file)
        FILE_close(debug.file);
    debug.file = nullptr;
    if (!name) {
        // Without this, DEBUG_getFile would find the old name and open the file again at the next
        // line.
        BOOTUP_setDebugFile(nullptr);
        return;
    }
    if (FILE_exists(name))
        FILE_delete(name);
    debug.file = FILE_open(name, FILEFLAG_WRITE);
}

DEBUG_LOG_HOOK DEBUG_getLogHook()
{
    return debug.hook;
}

void DEBUG_setLogHook(DEBUG_LOG_HOOK hook)
{
    // DebugPrintf calls the hook under this lock, so the change waits for a call on another thread
    // to end. A hook may replace itself, because the lock is recursive.
    const std::scoped_lock lock(s_outputLock);
    debug.hook = hook;
}

void DEBUG_setOptions(uint32_t options)
{
    debug.options = options;
}

bool DEBUG_isOption(uint32_t mask)
{
    return (debug.options & mask) != 0;
}

// ---- Assertions and fatal stops ----

void DEBUG_assertPrintf(const char* format, ...)
{
    va_list arguments;
    va_start(arguments, format);
    formatAssertText(format, arguments);
    va_end(arguments);
}

// Reports whatever text this thread formatted last, so DEBUG_assertPrintf belongs directly before
// it.
void DEBUG_assert(const char* expression, const char* file, int32_t line)
{
    reportAssert(expression, file, line, false);
}

bool DEBUG_fail(const char* expression, const char* file, int32_t line, const char* format, ...)
{
    va_list arguments;
    va_start(arguments, format);
    formatAssertText(format, arguments);
    va_end(arguments);
    reportAssert(expression, file, line, false);
    return false;
}

// Differs from DEBUG_fail in proposing to go on and in staying silent on repeats. Both return
// false, which becomes the value of the macro's condition.
bool DEBUG_warn(const char* expression, const char* file, int32_t line, const char* format, ...)
{
    va_list arguments;
    va_start(arguments, format);
    formatAssertText(format, arguments);
    va_end(arguments);
    reportAssert(expression, file, line, true);
    return false;
}

uint32_t DEBUG_assertHandler(const MSG_HANDLE*, DEBUG_ASSERT_INFO* info)
{
    // Outside a window no box is shown and the proposed answer stands.
    if (!VIDMODE_isWindowed())
        return 0;
    char text[TEXT_SIZE];
    std::snprintf(text, sizeof text, "%s%sASSERT in file %s at line %d\n-> DEBUG_assert(%s)\n", info->message,
                  *info->message ? "\n" : "", info->file, info->line, info->expression);
    ShowCursor(TRUE);
    // The default button follows the proposal: No, which ends the program, for an assertion, and
    // Yes for a warning.
    const UINT proposal = info->ignore ? 0 : MB_DEFBUTTON2;
    const int answer = MessageBoxA(nullptr, text, "DEBUG_assert() failed. IGNORE IT?",
                                   MB_YESNO | MB_ICONWARNING | proposal | MB_SYSTEMMODAL | MB_TOPMOST);
    info->ignore = answer == IDYES;
    return 0;
}

void DEBUG_abort(const char* file, int32_t line, const char* format, ...)
{
    char message[ABORT_TEXT_SIZE];
    va_list arguments;
    va_start(arguments, format);
    std::vsnprintf(message, sizeof message, format, arguments);
    va_end(arguments);
    // DEBUG_printf would drop the message if the abort came from inside the log hook; DebugPrintf
    // still writes it, and takes percent signs in it literally.
    DebugPrintf(message);

    if (VIDMODE_isWindowed()) {
        char text[TEXT_SIZE];
        std::snprintf(text, sizeof text, "\nABORT in file %s at line %d\n\n  %s\n", file, line, message);
        MessageBoxA(nullptr, text, "DEBUG_abortPrintf().", MB_OK | MB_ICONWARNING | MB_SYSTEMMODAL | MB_TOPMOST);
    }
    DEBUG_halt();
}

void DEBUG_halt()
{
    PLATFORM_halt();
}

// ---- Text and rectangles on the screen ----

void RENDSYS_printf(int32_t x, int32_t y, const char* format, ...)
{
    if (!debug.textEnabled)
        return;
    char text[TEXT_SIZE];
    va_list arguments;
    va_start(arguments, format);
    std::vsnprintf(text, sizeof text, format, arguments);
    va_end(arguments);
    // The argument points into this function's buffer, so the text is valid only during the call.
    RENDSYS_TEXT_ARGUMENT argument = {x, y, text};
    RENDSYS_call(RENDSYS_TEXT, &argument);
}

void RENDSYS_drawRect(int32_t x, int32_t y, int32_t width, int32_t height, uint32_t colour)
{
    // The offset is added here for rectangles; RENDSYS_printf passes its coordinates on unchanged.
    RENDSYS_RECT_ARGUMENT argument = {x + debug.textX, y + debug.textY, width, height, colour};
    RENDSYS_call(RENDSYS_RECT, &argument);
}

void DEBUG_setTextOffset(int32_t x, int32_t y)
{
    debug.textX = x;
    debug.textY = y;
}
