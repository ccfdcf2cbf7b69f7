#include <windows.h>

int WinMain(HINSTANCE instance, HINSTANCE previous, const char* commandLine, int showCommand);

int main()
{
    // Threads of the game may outlive its main loop, so the process ends without static destructors.
    ExitProcess(WinMain(GetModuleHandleA(nullptr), nullptr, GetCommandLineA(), 1));
}
