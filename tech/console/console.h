/// A text window over the game that the backquote key shows and hides: the log, newest line first, and a line to type
/// commands in. While it is shown it has the whole keyboard.
///
/// | key | alone | with Shift | with Control |
/// |---|---|---|---|
/// | Enter, Tab | runs the line; brings back an earlier one | Tab: a later one | |
/// | up, down | scroll the log | move the window | resize it |
/// | left, right | move the cursor | move the window | resize it |
/// | Insert | overwrite or insert | | |
///
/// Life cycle: CONSOLE_config, CONSOLE_open behind the debug text, CONSOLE_close before it. Main thread, but for
/// printing.
#pragma once
#include <cstdint>

#include "base/debug/debug.h"

void CONSOLE_config(uint32_t contextId = 0);  ///< The render context that draws it; 0: the one that is current then.
struct MSG_HANDLE* CONSOLE_open();            ///< Returns the message "console".
void CONSOLE_close();

/// Gets each line that is entered. Without it, a line is sent as a message: its first word is the name, the others are
/// the arguments; or, when there is no such message, as the arguments of "console".
void CONSOLE_setLineCallback(void (*callback)(const char* line));

/// Log lines come here by themselves. Any thread.
void CONSOLE_printf(const char* format, ...) PRINTF_LIKE(1, 2);
