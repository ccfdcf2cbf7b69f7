/// The system's window, message, file, thread and memory calls, as far as the program uses them.
/// Bodies: platform/window, platform/files, platform/threads, platform/process.
#pragma once
#include <cstddef>
#include <cstdint>
#include <memory>

using BOOL = int32_t;
using BYTE = uint8_t;
using WORD = uint16_t;
using SHORT = int16_t;
using ATOM = uint16_t;
using DWORD = uint32_t;
using UINT = uint32_t;
using LONG = int32_t;
using HRESULT = int32_t;
using ULONG = uint32_t;
using LPARAM = intptr_t;
using WPARAM = uintptr_t;
using LRESULT = intptr_t;

using HANDLE = void*;
using HWND = struct WINDOW_HANDLE*;  ///< Small numbers, so that they fit the 32-bit fields of editor packets.
using HINSTANCE = struct INSTANCE_HANDLE*;
using HMODULE = HINSTANCE;
using HKL = struct KEYBOARD_LAYOUT_HANDLE*;
using HICON = struct ICON_HANDLE*;
using HCURSOR = HICON;
using HBRUSH = struct BRUSH_HANDLE*;
using HMENU = struct MENU_HANDLE*;

constexpr BOOL FALSE = 0;
constexpr BOOL TRUE = 1;
constexpr DWORD INFINITE = 0xFFFFFFFF;
inline const HANDLE INVALID_HANDLE_VALUE = reinterpret_cast<HANDLE>(intptr_t{-1});

constexpr bool SUCCEEDED(HRESULT result)
{
    return result >= 0;
}
constexpr bool FAILED(HRESULT result)
{
    return result < 0;
}
constexpr WORD LOWORD(uintptr_t value)
{
    return static_cast<WORD>(value);
}
constexpr WORD HIWORD(uintptr_t value)
{
    return static_cast<WORD>(value >> 16);
}

constexpr HRESULT E_FAIL = static_cast<HRESULT>(0x80004005), E_OUTOFMEMORY = static_cast<HRESULT>(0x8007000E);

/// What the system's objects have in common: each counts its references and goes with the last one.
struct IUnknown {
    virtual ULONG AddRef() = 0;
    virtual ULONG Release() = 0;  ///< Returns the references that remain.

protected:
    virtual ~IUnknown() = default;
};
struct COM_RELEASE {
    void operator()(IUnknown* object) const { object->Release(); }
};
template<class Interface>
using COM_PTR = std::unique_ptr<Interface, COM_RELEASE>;  ///< Owns one reference.

/// Names interfaces and devices.
struct GUID {
    DWORD Data1;
    WORD Data2, Data3;
    BYTE Data4[8];
    bool operator==(const GUID&) const = default;
};

struct POINT {
    LONG x, y;
};
struct RECT {
    LONG left, top, right, bottom;
};

// ---- Window class, window, desktop ----------------------------------------------------------------------------------
// There is one window. Its client area has the size of the picture and lies at (0, 0) of the screen, whatever the
// desktop makes of it, so client and screen coordinates are the same.

using WNDPROC = LRESULT (*)(HWND window, UINT message, WPARAM wParam, LPARAM lParam);

struct WNDCLASSEXA {
    UINT cbSize, style;
    WNDPROC lpfnWndProc;
    int cbClsExtra, cbWndExtra;
    HINSTANCE hInstance;
    HICON hIcon;
    HCURSOR hCursor;
    HBRUSH hbrBackground;
    const char *lpszMenuName, *lpszClassName;
    HICON hIconSm;
};

constexpr UINT CS_VREDRAW = 0x1, CS_HREDRAW = 0x2;
constexpr DWORD WS_MINIMIZEBOX = 0x20000, WS_MAXIMIZEBOX = 0x10000, WS_THICKFRAME = 0x40000, WS_SYSMENU = 0x80000,
                WS_CAPTION = 0xC00000, WS_POPUP = 0x80000000;
constexpr DWORD WS_OVERLAPPEDWINDOW = WS_CAPTION | WS_SYSMENU | WS_THICKFRAME | WS_MINIMIZEBOX | WS_MAXIMIZEBOX;
constexpr int SW_SHOWNORMAL = 1, SW_SHOWMAXIMIZED = 3;
constexpr int GWL_STYLE = -16, GWL_EXSTYLE = -20;
constexpr UINT SWP_NOSIZE = 0x1, SWP_NOMOVE = 0x2, SWP_NOZORDER = 0x4, SWP_FRAMECHANGED = 0x20;
inline const HWND HWND_NOTOPMOST = reinterpret_cast<HWND>(intptr_t{-2});
inline const HWND HWND_MESSAGE = reinterpret_cast<HWND>(intptr_t{-3});  ///< Parent of windows that only get messages.
constexpr int SM_CXSCREEN = 0, SM_CYSCREEN = 1, SM_CYCAPTION = 4;
constexpr UINT SPI_GETWORKAREA = 0x30;
constexpr int BLACK_BRUSH = 4;
inline const char* const IDC_ARROW = reinterpret_cast<const char*>(uintptr_t{32512});

ATOM RegisterClassExA(const WNDCLASSEXA* windowClass);
HWND CreateWindowExA(DWORD extendedStyle, const char* className, const char* caption, DWORD style, int x, int y,
                     int width, int height, HWND parent, HMENU menu, HINSTANCE instance, void* parameter);
BOOL AdjustWindowRect(RECT* rectangle, DWORD style, BOOL hasMenu);  ///< Windows have no frame of their own here.
BOOL ShowWindow(HWND window, int command);  ///< Calls the window procedure with the size and the activation.
BOOL UpdateWindow(HWND window);
BOOL SetWindowTextA(HWND window, const char* caption);
BOOL DestroyWindow(HWND window);
LRESULT DefWindowProcA(HWND window, UINT message, WPARAM wParam, LPARAM lParam);
HCURSOR LoadCursorA(HINSTANCE instance, const char* name);
HICON LoadIconA(HINSTANCE instance, const char* name);  ///< The picture NAME.bmp beside the program.
HBRUSH GetStockObject(int object);
int GetSystemMetrics(int metric);
BOOL SystemParametersInfoA(UINT action, UINT parameter, void* result, UINT flags);
void DragAcceptFiles(HWND window, BOOL accept);

BOOL GetWindowRect(HWND window, RECT* rectangle);
BOOL GetClientRect(HWND window, RECT* rectangle);
BOOL ScreenToClient(HWND window, POINT* point);
LONG GetWindowLongA(HWND window, int index);  ///< The styles, which are only kept.
LONG SetWindowLongA(HWND window, int index, LONG value);
/// Changes nothing: the window takes the size of its device's picture by itself.
BOOL SetWindowPos(HWND window, HWND after, int x, int y, int width, int height, UINT flags);

int ShowCursor(BOOL show);          ///< A counter: the cursor is visible while it is 0 or more.
HCURSOR SetCursor(HCURSOR cursor);  ///< Null hides it.
BOOL GetCursorPos(POINT* point);
BOOL SetCursorPos(int x, int y);
BOOL ClipCursor(const RECT* rectangle);
BOOL ReleaseCapture();

// ---- Window messages ------------------------------------------------------------------------------------------------

struct MSG {
    HWND hwnd;
    UINT message;
    WPARAM wParam;
    LPARAM lParam;
    DWORD time;
    POINT pt;
};
struct MINMAXINFO {
    POINT ptReserved, ptMaxSize, ptMaxPosition, ptMinTrackSize, ptMaxTrackSize;
};
struct COPYDATASTRUCT {
    uintptr_t dwData;
    DWORD cbData;
    void* lpData;
};

constexpr UINT WM_CREATE = 0x1, WM_DESTROY = 0x2, WM_SIZE = 0x5, WM_ACTIVATE = 0x6, WM_SETFOCUS = 0x7, WM_CLOSE = 0x10,
               WM_QUIT = 0x12, WM_SETCURSOR = 0x20, WM_GETMINMAXINFO = 0x24, WM_COPYDATA = 0x4A, WM_KEYDOWN = 0x100,
               WM_KEYUP = 0x101, WM_CHAR = 0x102, WM_DEADCHAR = 0x103, WM_SYSKEYDOWN = 0x104, WM_SYSKEYUP = 0x105,
               WM_SYSCOMMAND = 0x112, WM_MOUSEMOVE = 0x200, WM_LBUTTONDOWN = 0x201, WM_LBUTTONUP = 0x202,
               WM_RBUTTONDOWN = 0x204, WM_RBUTTONUP = 0x205, WM_MBUTTONDOWN = 0x207, WM_MBUTTONUP = 0x208,
               WM_MOUSEWHEEL = 0x20A, WM_EXITSIZEMOVE = 0x232;
constexpr WPARAM SIZE_MINIMIZED = 1, SIZE_MAXIMIZED = 2, SIZE_MAXHIDE = 4;
constexpr WPARAM MK_LBUTTON = 0x1, MK_RBUTTON = 0x2, MK_SHIFT = 0x4, MK_CONTROL = 0x8, MK_MBUTTON = 0x10;
constexpr UINT PM_REMOVE = 1;

DWORD GetQueueStatus(UINT flags);  ///< Non-zero only when the next PeekMessageA delivers a message.
BOOL PeekMessageA(MSG* message, HWND window, UINT first, UINT last, UINT remove);
BOOL TranslateMessage(const MSG* message);
LRESULT DispatchMessageA(const MSG* message);
LRESULT SendMessageA(HWND window, UINT message, WPARAM wParam, LPARAM lParam);
void PostQuitMessage(int exitCode);
UINT RegisterWindowMessageA(const char* name);

/// Letters and digits are their own virtual keys.
constexpr int VK_SHIFT = 0x10, VK_CONTROL = 0x11, VK_MENU = 0x12, VK_CAPITAL = 0x14, VK_F1 = 0x70;
SHORT GetKeyState(int virtualKey);  ///< Negative while the key is down; the lowest bit is set while it is locked.
SHORT GetAsyncKeyState(int virtualKey);

// ---- Process, message boxes, language -------------------------------------------------------------------------------

constexpr UINT MB_OK = 0, MB_YESNO = 4, MB_ICONERROR = 0x10, MB_ICONWARNING = 0x30, MB_DEFBUTTON2 = 0x100,
               MB_SYSTEMMODAL = 0x1000, MB_TOPMOST = 0x40000;
constexpr int IDOK = 1, IDYES = 6, IDNO = 7;
constexpr DWORD LOCALE_USER_DEFAULT = 0x400, LOCALE_ILANGUAGE = 1;
constexpr DWORD COINIT_MULTITHREADED = 0;

const char* GetCommandLineA();
DWORD GetModuleFileNameA(HMODULE module, char* name, DWORD size);
HMODULE GetModuleHandleA(const char* name);
void OutputDebugStringA(const char* text);
void DebugBreak();  ///< Traps while a debugger is attached, else returns.
int MessageBoxA(HWND owner, const char* text, const char* caption, UINT type);
WORD GetUserDefaultLangID();          ///< The low 10 bits are the language.
HKL GetKeyboardLayout(DWORD thread);  ///< The same, of the letters on the keys.
int GetLocaleInfoA(DWORD locale, DWORD type, char* data, int size);
HRESULT CoInitializeEx(void* reserved, DWORD mode);
void CoUninitialize();
/// Ends the process at once: no static destructor runs, because threads may still live.
[[noreturn]] void ExitProcess(UINT exitCode);

// ---- Virtual memory -------------------------------------------------------------------------------------------------

constexpr DWORD MEM_COMMIT = 0x1000, PAGE_READONLY = 2, PAGE_READWRITE = 4;
struct MEMORY_BASIC_INFORMATION {
    void* BaseAddress;
};
struct SYSTEM_INFO {
    DWORD dwPageSize;
};

void* VirtualAlloc(void* address, size_t size, DWORD type, DWORD protection);  ///< Zeroed pages.
size_t VirtualQuery(const void* address, MEMORY_BASIC_INFORMATION* info, size_t size);
BOOL VirtualProtect(void* address, size_t size, DWORD protection, DWORD* oldProtection);  ///< The last one is unused.
void GetSystemInfo(SYSTEM_INFO* info);

// ---- Files: names in the program's form (either slash, any letter case) ---------------------------------------------

constexpr DWORD GENERIC_READ = 0x80000000, GENERIC_WRITE = 0x40000000, FILE_SHARE_READ = 1;
constexpr DWORD OPEN_EXISTING = 3, OPEN_ALWAYS = 4;
constexpr DWORD FILE_BEGIN = 0, FILE_CURRENT = 1, FILE_END = 2;
constexpr DWORD INVALID_FILE_SIZE = 0xFFFFFFFF, INVALID_SET_FILE_POINTER = 0xFFFFFFFF;
constexpr DWORD MOVEFILE_REPLACE_EXISTING = 1, MOVEFILE_WRITE_THROUGH = 8;
constexpr DWORD FILE_ATTRIBUTE_DIRECTORY = 0x10, FILE_ATTRIBUTE_NORMAL = 0x80;
struct WIN32_FIND_DATAA {
    DWORD dwFileAttributes;
    char cFileName[260];
};

HANDLE CreateFileA(const char* name, DWORD access, DWORD share, void* security, DWORD creation, DWORD flags,
                   HANDLE pattern);  ///< Regular files only.
BOOL ReadFile(HANDLE file, void* data, DWORD size, DWORD* read, void* overlapped);
BOOL WriteFile(HANDLE file, const void* data, DWORD size, DWORD* written, void* overlapped);
DWORD SetFilePointer(HANDLE file, LONG distance, LONG* distanceHigh, DWORD method);
DWORD GetFileSize(HANDLE file, DWORD* sizeHigh);
BOOL FlushFileBuffers(HANDLE file);  ///< Returns when everything is on the disk.
BOOL CloseHandle(HANDLE handle);
BOOL DeleteFileA(const char* name);
BOOL MoveFileExA(const char* name, const char* newName, DWORD flags);  ///< With both flags; at once, or not at all.
BOOL CreateDirectoryA(const char* name, void* security);
HANDLE FindFirstFileA(const char* name, WIN32_FIND_DATAA* data);  ///< The last part may hold one "*".
BOOL FindNextFileA(HANDLE find, WIN32_FIND_DATAA* data);
BOOL FindClose(HANDLE find);
DWORD GetCurrentDirectoryA(DWORD size, char* name);
BOOL SetCurrentDirectoryA(const char* name);
DWORD GetLastError();

// ---- Threads --------------------------------------------------------------------------------------------------------

using LPTHREAD_START_ROUTINE = DWORD (*)(void* argument);
struct CRITICAL_SECTION {
    alignas(16) unsigned char storage[48];
};

constexpr DWORD CREATE_SUSPENDED = 4, WAIT_OBJECT_0 = 0, WAIT_TIMEOUT = 258, WAIT_FAILED = 0xFFFFFFFF;
constexpr int THREAD_PRIORITY_LOWEST = -2, THREAD_PRIORITY_BELOW_NORMAL = -1, THREAD_PRIORITY_NORMAL = 0,
              THREAD_PRIORITY_ABOVE_NORMAL = 1, THREAD_PRIORITY_HIGHEST = 2;

HANDLE CreateThread(void* security, size_t stackSize, LPTHREAD_START_ROUTINE start, void* argument, DWORD flags,
                    DWORD* id);
/// A thread that suspends itself may be resumed before: that is remembered, and ends its next suspension at once.
DWORD SuspendThread(HANDLE thread);
DWORD ResumeThread(HANDLE thread);
BOOL SetThreadPriority(HANDLE thread, int priority);
DWORD GetCurrentThreadId();
DWORD GetCurrentProcessId();
constexpr DWORD SYNCHRONIZE = 0x100000;
HANDLE OpenProcess(DWORD access, BOOL inherit, DWORD id);  ///< Null when there is none; nothing can be done with others.
void Sleep(DWORD milliseconds);
void InitializeCriticalSection(CRITICAL_SECTION* section);
void EnterCriticalSection(CRITICAL_SECTION* section);  ///< A thread may enter again what it holds.
BOOL TryEnterCriticalSection(CRITICAL_SECTION* section);
void LeaveCriticalSection(CRITICAL_SECTION* section);
void DeleteCriticalSection(CRITICAL_SECTION* section);
HANDLE CreateEventA(void* security, BOOL manualReset, BOOL signalled, const char* name);
BOOL SetEvent(HANDLE event);
DWORD WaitForSingleObject(HANDLE handle, DWORD milliseconds);  ///< Events and threads.

// ---- Clock ----------------------------------------------------------------------------------------------------------

union LARGE_INTEGER {
    int64_t QuadPart;
};
BOOL QueryPerformanceCounter(LARGE_INTEGER* count);
BOOL QueryPerformanceFrequency(LARGE_INTEGER* frequency);  ///< 10 MHz: products with 1000 stay far from overflowing.

// ---- Services and the registry: there are none here, and every call says so -----------------------------------------

using SC_HANDLE = struct SERVICE_HANDLE*;
using HKEY = struct KEY_HANDLE*;
inline const HKEY HKEY_LOCAL_MACHINE = reinterpret_cast<HKEY>(0x80000002);

constexpr LONG ERROR_SUCCESS = 0, ERROR_FILE_NOT_FOUND = 2;
constexpr DWORD SC_MANAGER_ALL_ACCESS = 0xF003F, SERVICE_ALL_ACCESS = 0xF01FF, KEY_ALL_ACCESS = 0xF003F;
constexpr DWORD SERVICE_STOPPED = 1, SERVICE_START_PENDING = 2, SERVICE_STOP_PENDING = 3, SERVICE_RUNNING = 4;
constexpr DWORD SERVICE_CONTROL_STOP = 1, SERVICE_AUTO_START = 2, SERVICE_NO_CHANGE = 0xFFFFFFFF;
struct SERVICE_STATUS {
    DWORD dwServiceType, dwCurrentState, dwControlsAccepted, dwWin32ExitCode, dwServiceSpecificExitCode, dwCheckPoint,
        dwWaitHint;
};

SC_HANDLE OpenSCManagerA(const char* machine, const char* database, DWORD access);
SC_HANDLE OpenServiceA(SC_HANDLE manager, const char* name, DWORD access);
BOOL QueryServiceStatus(SC_HANDLE service, SERVICE_STATUS* status);
BOOL ControlService(SC_HANDLE service, DWORD control, SERVICE_STATUS* status);
BOOL StartServiceA(SC_HANDLE service, DWORD count, const char** arguments);
BOOL ChangeServiceConfigA(SC_HANDLE service, DWORD type, DWORD start, DWORD errors, const char* path, const char* group,
                          DWORD* tag, const char* dependencies, const char* user, const char* password,
                          const char* caption);
BOOL CloseServiceHandle(SC_HANDLE handle);
LONG RegOpenKeyExA(HKEY parent, const char* path, DWORD options, DWORD access, HKEY* key);
LONG RegQueryValueExA(HKEY key, const char* name, DWORD* reserved, DWORD* type, BYTE* value, DWORD* size);
LONG RegSetValueExA(HKEY key, const char* name, DWORD reserved, DWORD type, const BYTE* value, DWORD size);
LONG RegCloseKey(HKEY key);
