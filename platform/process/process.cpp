#include <windows.h>

#include <csignal>
#include <cstdio>
#include <cstdlib>
#include <cstring>
#include <fstream>
#include <string>
#include <string_view>
#include <unistd.h>

namespace {

// Small, because editor packets carry it in 32 bits.
const HINSTANCE PROGRAM = reinterpret_cast<HINSTANCE>(uintptr_t{1});

std::string readCommandLine()
{
    std::ifstream file("/proc/self/cmdline", std::ios::binary);
    std::string line, word;
    while (std::getline(file, word, '\0')) {
        if (!line.empty())
            line += ' ';
        const bool quoted = word.empty() || word.find_first_of(" \t") != word.npos;
        line += quoted ? '"' + word + '"' : word;
    }
    return line;
}

bool isTraced()
{
    std::ifstream status("/proc/self/status");
    std::string word;
    while (status >> word)
        if (word == "TracerPid:")
            return status >> word && word != "0";
    return false;
}

}  // namespace

const char* GetCommandLineA()
{
    // Never freed: threads may still ask while the process ends.
    static const std::string& line = *new std::string(readCommandLine());
    return line.c_str();
}

HMODULE GetModuleHandleA(const char* name)
{
    return name ? nullptr : PROGRAM;
}

DWORD GetModuleFileNameA(HMODULE, char* name, DWORD size)
{
    if (size == 0)
        return 0;
    const ssize_t length = readlink("/proc/self/exe", name, size);
    if (length < 0)
        return 0;
    const bool cut = static_cast<DWORD>(length) == size;
    name[cut ? size - 1 : length] = 0;
    return static_cast<DWORD>(length);
}

void OutputDebugStringA(const char* text)
{
    std::fputs(text, stderr);
}

void DebugBreak()
{
    if (isTraced())
        std::raise(SIGTRAP);
}

void ExitProcess(UINT exitCode)
{
    std::fflush(nullptr);
    _exit(static_cast<int>(exitCode));
}

HRESULT CoInitializeEx(void*, DWORD)
{
    return 0;
}

void CoUninitialize() {}
