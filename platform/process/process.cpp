#include <windows.h>

#include <cstdio>
#include <unistd.h>

void OutputDebugStringA(const char* text)
{
    std::fputs(text, stderr);
}

void ExitProcess(UINT exitCode)
{
    std::fflush(nullptr);
    _exit(static_cast<int>(exitCode));
}
