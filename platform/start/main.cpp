#include <exception>
#include <windows.h>

int WinMain(HINSTANCE instance, HINSTANCE previous, const char* commandLine, int showCommand);

/// The standard library throws when there is no more memory or no more threads, and nobody catches it.
[[noreturn]] static void giveUp()
{
    constexpr UINT ABORTED = 3;
    MessageBoxA(nullptr, "The system has no more memory or threads for the game.", "corvath", MB_ICONERROR);
    ExitProcess(ABORTED);
}

int main()
{
    std::set_terminate(giveUp);
    // Threads of the game may outlive its main loop, so the process ends without static destructors.
    ExitProcess(WinMain(GetModuleHandleA(nullptr), nullptr, GetCommandLineA(), 1));
}
