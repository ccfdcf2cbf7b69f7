/*
 * Formats the builder's messages and writes them to the standard error stream, adding the line
 * end; BUILD_fail and BUILD_advise share one printer, and only the former returns a value.
 */
#include "tools/builder/report.h"

#include <cstdarg>
#include <cstdio>
#include <string>

/// In one piece, as several processes write at once.
static void print(const char* format, va_list arguments)
{
    vfprintf(stderr, (std::string(format) + '\n').c_str(), arguments);
}

bool BUILD_fail(const char* format, ...)
{
    va_list arguments;
    va_start(arguments, format);
    print(format, arguments);
    va_end(arguments);
    return false;
}

void BUILD_advise(const char* format, ...)
{
    va_list arguments;
    va_start(arguments, format);
    print(format, arguments);
    va_end(arguments);
}
