#include "tools/builder/report.h"

#include <cstdarg>
#include <cstdio>

static void print(const char* format, va_list arguments)
{
    vfprintf(stderr, format, arguments);
    fputc('\n', stderr);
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
