/// The drop-down console: not built yet, so its lines go to the log.
#pragma once
#include <cstdarg>
#include <cstdio>

#include "base/debug/debug.h"

inline void CONSOLE_printf(const char* format, ...)
{
    char text[1024];
    va_list arguments;
    va_start(arguments, format);
    std::vsnprintf(text, sizeof text, format, arguments);
    va_end(arguments);
    DEBUG_printf("%s", text);
}
inline void CONSOLE_config() {}
inline void CONSOLE_open() {}
inline void CONSOLE_setLineCallback(void (*)(const char*)) {}
inline void CONSOLE_close() {}
