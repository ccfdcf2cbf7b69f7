#include <cstdlib>
#include <exception>
#include <windows.h>

int WinMain(HINSTANCE instance, HINSTANCE previous, const char* commandLine, int showCommand);

constexpr UINT ABORTED = 3;

/// The standard library throws when there is no more memory or no more threads, and nobody catches it.
[[noreturn]] static void giveUp()
{
    MessageBoxA(nullptr, "The system has no more memory or threads for the game.", "corvath", MB_ICONERROR);
    ExitProcess(ABORTED);
}

int main()
{
    std::set_terminate(giveUp);
    // Threads of the game may outlive its main loop, so the process ends without static destructors: also when a library
    // ends it, because the display is gone.
    std::atexit([] { ExitProcess(ABORTED); });
    ExitProcess(WinMain(GetModuleHandleA(nullptr), nullptr, GetCommandLineA(), 1));
}
