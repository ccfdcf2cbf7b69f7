#include "platform/process/handles.h"

#include <algorithm>
#include <cctype>
#include <cerrno>
#include <csignal>
#include <cstdio>
#include <cstring>
#include <fcntl.h>
#include <fstream>
#include <string>
#include <sys/socket.h>
#include <sys/stat.h>
#include <unistd.h>

namespace {

// Small, because editor packets carry it in 32 bits.
const HINSTANCE PROGRAM = reinterpret_cast<HINSTANCE>(uintptr_t{1});

/// The program takes the line apart again: at blanks, and at marks that only quotes protect.
std::string quote(const std::string& word)
{
    return word.empty() || word.find_first_of(" \t;,=") != word.npos ? '"' + word + '"' : word;
}

/// "key=value" stays two words, and "=" none.
std::string quoteWord(const std::string& word)
{
    const auto isLetter = [](unsigned char character) { return std::isalnum(character) || character == '_'; };
    const size_t end = std::ranges::find_if_not(word, isLetter) - word.begin();
    if (end == word.size() || word[end] != '=')
        return quote(word);
    return word.substr(0, end + 1) + (end + 1 < word.size() ? quote(word.substr(end + 1)) : "");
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

DWORD GetCurrentProcessId()
{
    return static_cast<DWORD>(getpid());
}

HANDLE OpenProcess(DWORD, BOOL, DWORD id)
{
    const bool isThere = kill(static_cast<pid_t>(id), 0) == 0 || errno == EPERM;  // or somebody else's
    return isThere ? toHandle(new KERNEL_OBJECT) : nullptr;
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

/// The terminal or pipe once more, by a handle that never waits. Others keep theirs as it is.
static int openOutput()
{
    std::signal(SIGPIPE, SIG_IGN);
    struct stat kind;
    if (fstat(STDERR_FILENO, &kind) == 0 && S_ISREG(kind.st_mode))
        return STDERR_FILENO;  // Whoever else writes into this file shares its place.
    const int output = open("/proc/self/fd/2", O_WRONLY | O_NONBLOCK | O_NOCTTY | O_CLOEXEC);
    return output >= 0 ? output : STDERR_FILENO;
}

/// Sockets cannot be opened once more, but each call may say that it does not wait.
static ssize_t put(int output, const char* text, size_t length)
{
    const ssize_t sent = send(output, text, length, MSG_DONTWAIT | MSG_NOSIGNAL);
    return sent < 0 && errno == ENOTSOCK ? write(output, text, length) : sent;
}

/// What nobody reads is dropped: neither a stopped terminal nor a closed pipe may hold or end the program.
void OutputDebugStringA(const char* text)
{
    static const int s_output = openOutput();
    const char* const end = text + std::strlen(text);
    for (ssize_t written = 0; text < end && (written = put(s_output, text, end - text)) > 0;)
        text += written;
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
