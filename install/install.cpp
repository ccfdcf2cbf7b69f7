/// A library for installers. Wireless networks work best when the system's service for them runs, starts by itself, and
/// leaves one interface alone: SetZeroConfigAutoStartAndUncheck sees to that. The game does not use it.
#include <windows.h>

#include <cstdio>

namespace {

bool isActive(const SERVICE_STATUS& status)
{
    return status.dwCurrentState == SERVICE_RUNNING || status.dwCurrentState == SERVICE_START_PENDING;
}

struct SERVICE {
    SC_HANDLE handle;
    SERVICE_STATUS status;    ///< As it last said.
    bool isStopping = false;  ///< It was told to, even if it says "running" for a moment.
};

void stop(SERVICE& service)
{
    if (isActive(service.status) && ControlService(service.handle, SERVICE_CONTROL_STOP, &service.status))
        service.isStopping = true;
}

/// Clears the flag by which the service manages the interface. One that still runs is told to stop again.
void uncheck(HKEY key, SERVICE& service)
{
    constexpr char FLAGS[] = "ControlFlags";
    constexpr DWORD IS_MANAGED = 0x8000;
    DWORD flags = 0, size = sizeof flags, type = 0;
    auto* const value = reinterpret_cast<BYTE*>(&flags);
    if (RegQueryValueExA(key, FLAGS, nullptr, &type, value, &size) != ERROR_SUCCESS || !(flags & IS_MANAGED))
        return;
    stop(service);
    flags &= ~IS_MANAGED;
    RegSetValueExA(key, FLAGS, 0, type, value, size);
}

void uncheckInterface(const char* name, SERVICE& service)
{
    char path[512];  // names of keys have 255 characters at most
    const int length =
        std::snprintf(path, sizeof path, "SOFTWARE\\Microsoft\\WZCSVC\\Parameters\\Interfaces\\%s", name);
    HKEY key;
    if (length >= static_cast<int>(sizeof path) ||
        RegOpenKeyExA(HKEY_LOCAL_MACHINE, path, 0, KEY_ALL_ACCESS, &key) != ERROR_SUCCESS)
        return;
    uncheck(key, service);
    RegCloseKey(key);
}

/// It cannot start while it still stops.
void restart(SERVICE& service)
{
    constexpr DWORD PAUSE = 100, PATIENCE = 30'000;
    const bool isStopping = service.isStopping || service.status.dwCurrentState == SERVICE_STOP_PENDING;
    for (DWORD waited = 0; isStopping && QueryServiceStatus(service.handle, &service.status) &&
                           service.status.dwCurrentState != SERVICE_STOPPED && waited < PATIENCE;
         waited += PAUSE)
        Sleep(PAUSE);
    if (!isActive(service.status))
        StartServiceA(service.handle, 0, nullptr);
}

void configure(SC_HANDLE handle, const char* interfaceName)
{
    SERVICE service = {.handle = handle, .status = {}};
    if (!QueryServiceStatus(handle, &service.status))
        return;
    stop(service);
    uncheckInterface(interfaceName, service);
    restart(service);
    ChangeServiceConfigA(handle, SERVICE_NO_CHANGE, SERVICE_AUTO_START, SERVICE_NO_CHANGE, nullptr, nullptr, nullptr,
                         nullptr, nullptr, nullptr, nullptr);
}

}  // namespace

/// Returns 0 when there are no services at all.
extern "C" int SetZeroConfigAutoStartAndUncheck(const char* interfaceName)
{
    const SC_HANDLE manager = OpenSCManagerA(nullptr, nullptr, SC_MANAGER_ALL_ACCESS);
    if (!manager)
        return 0;
    if (const SC_HANDLE service = OpenServiceA(manager, "WZCSVC", SERVICE_ALL_ACCESS)) {
        configure(service, interfaceName);
        CloseServiceHandle(service);
    }
    return CloseServiceHandle(manager);
}

#ifdef _WIN32
BOOL WINAPI DllMain(HINSTANCE, DWORD, void*)
{
    return TRUE;
}
#endif
