#include <windows.h>

#include <algorithm>
#include <cctype>
#include <climits>
#include <csignal>
#include <cstdio>
#include <cstdlib>
#include <cstring>
#include <fstream>
#include <poll.h>
#include <string>
#include <string_view>
#include <unistd.h>

namespace {

// Small, because editor packets carry it in 32 bits.
const HINSTANCE PROGRAM = reinterpret_cast<HINSTANCE>(uintptr_t{1});

/// The program takes the line apart again: at blanks, and at marks that only quotes protect.
std::string quote(const std::string& word)
{
    return word.empty() || word.find_first_of(" \t;,=") != word.npos ? '"' + word + '"' : word;
}

/// "key=value" stays two words.
std::string quoteWord(const std::string& word)
{
    const auto isLetter = [](unsigned char character) { return std::isalnum(character) || character == '_'; };
    const size_t end = std::ranges::find_if_not(word, isLetter) - word.begin();
    if (end == 0 || end == word.size() || word[end] != '=')
        return quote(word);
    return word.substr(0, end + 1) + quote(word.substr(end + 1));
}

std::string readCommandLine()
{
    std::ifstream file("/proc/self/cmdline", std::ios::binary);
    std::string line, word;
    while (std::getline(file, word, '\0')) {
        if (!line.empty())
            line += ' ';
        line += quoteWord(word);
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

/// What nobody reads is dropped: neither a stopped terminal nor a closed pipe may hold or end the program.
void OutputDebugStringA(const char* text)
{
    static const auto s_oldHandler = std::signal(SIGPIPE, SIG_IGN);
    static_cast<void>(s_oldHandler);
    const char* const end = text + std::strlen(text);
    while (text < end) {
        pollfd output = {.fd = STDERR_FILENO, .events = POLLOUT, .revents = 0};
        if (poll(&output, 1, 0) <= 0 || !(output.revents & POLLOUT))
            return;
        // A pipe that takes anything takes this much at once.
        const ssize_t written = write(STDERR_FILENO, text, std::min<size_t>(end - text, PIPE_BUF));
        if (written <= 0)
            return;
        text += written;
    }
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
