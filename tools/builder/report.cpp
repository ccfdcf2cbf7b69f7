#include "tools/builder/report.h"

#include <cstdarg>
#include <cstdio>

bool BUILD_fail(const char* format, ...)
{
    va_list arguments;
    va_start(arguments, format);
    vfprintf(stderr, format, arguments);
    va_end(arguments);
    fputc('\n', stderr);
    return false;
}
