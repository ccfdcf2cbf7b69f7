/// Log lines, assertions and fatal stops. Every module reports through these calls, from any thread and in any state:
/// before the file module opens, text reaches only the debugger output and the log hook.
/// One line is written at a time: never log while you hold a lock that the log hook or the file module also takes.
/// Life cycle: DEBUG_config, DEBUG_open, DEBUG_close; the platform's start-up drives it.
#pragma once
#include <cstdint>

#define PRINTF_LIKE(formatIndex, firstArgument) __attribute__((format(printf, formatIndex, firstArgument)))

/// Reports a broken promise and returns whether the condition held. An assertion can be ignored, so the caller must
/// still leave safely:  if (!DEBUG_require(size <= free, "size<=free", "POOL_take: %d bytes\n", size)) return nullptr;
#define DEBUG_require(condition, expression, ...)                                                                      \
    (static_cast<bool>(condition) || DEBUG_fail(expression, __FILE__, __LINE__, "" __VA_ARGS__))

/// The same for what may happen in play or stand in a level's texts: told once, not in each frame, and the program goes on.
#define DEBUG_expect(condition, expression, ...)                                                                       \
    (static_cast<bool>(condition) || DEBUG_warn(expression, __FILE__, __LINE__, "" __VA_ARGS__))

/// Stops the program with a message; the place is reported too.
#define DEBUG_abortPrintf(...) DEBUG_abort(__FILE__, __LINE__, __VA_ARGS__)

constexpr int DEBUG_EXIT_CODE = 3;  ///< How the program ends after an assertion, an abort or a halt.

/// Argument of "SYSMSG_ASSERT". A handler sets `ignore` to 1 to let the program go on, or to 0 to end it.
struct DEBUG_ASSERT_INFO {
    const char* message;
    const char* expression;
    const char* file;
    int32_t line;
    int32_t ignore;
};

using DEBUG_LOG_HOOK = void (*)(const char* text);

void DEBUG_printf(const char* format, ...) PRINTF_LIKE(1, 2);
uint32_t DebugPrintf(const char* text);  ///< Returns the bytes written to the debug file.

void DEBUG_assertPrintf(const char* format, ...) PRINTF_LIKE(1, 2);
void DEBUG_assert(const char* expression, const char* file, int32_t line);
bool DEBUG_fail(const char* expression, const char* file, int32_t line, const char* format, ...) PRINTF_LIKE(4, 5);
bool DEBUG_warn(const char* expression, const char* file, int32_t line, const char* format, ...) PRINTF_LIKE(4, 5);
[[noreturn]] void DEBUG_abort(const char* file, int32_t line, const char* format, ...) PRINTF_LIKE(3, 4);
[[noreturn]] void DEBUG_halt();

DEBUG_LOG_HOOK DEBUG_getLogHook();
void DEBUG_setLogHook(DEBUG_LOG_HOOK hook);  ///< When it returns, the old hook is no longer running.

constexpr uint32_t DEBUG_OPTION_THREAD = 4;  ///< Each line begins with the calling thread's identity.
void DEBUG_setOptions(uint32_t options);
bool DEBUG_isOption(uint32_t mask);

/// Text and rectangles that the active renderer draws on a 640 x 480 virtual screen. Colour: red in the low byte.
void RENDSYS_printf(int32_t x, int32_t y, const char* format, ...) PRINTF_LIKE(3, 4);
void RENDSYS_drawRect(int32_t x, int32_t y, int32_t width, int32_t height, uint32_t colour);
void DEBUG_setTextOffset(int32_t x, int32_t y);

void DEBUG_config();
void DEBUG_open();
void DEBUG_close();
void DEBUG_setFile(const char* name);  ///< Begins a new debug file. Null closes it, and no later line opens it again.
struct BFILE* DEBUG_getFile();
uint32_t DEBUG_assertHandler(const struct MSG_HANDLE* message, DEBUG_ASSERT_INFO* info);
