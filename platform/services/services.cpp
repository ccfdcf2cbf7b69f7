// This system has neither a manager of services nor a registry. Without the one there are no handles for the others.
#include <windows.h>

SC_HANDLE OpenSCManagerA(const char*, const char*, DWORD)
{
    return nullptr;
}
SC_HANDLE OpenServiceA(SC_HANDLE, const char*, DWORD)
{
    return nullptr;
}
BOOL QueryServiceStatus(SC_HANDLE, SERVICE_STATUS*)
{
    return false;
}
BOOL ControlService(SC_HANDLE, DWORD, SERVICE_STATUS*)
{
    return false;
}
BOOL StartServiceA(SC_HANDLE, DWORD, const char**)
{
    return false;
}
BOOL ChangeServiceConfigA(SC_HANDLE, DWORD, DWORD, DWORD, const char*, const char*, DWORD*, const char*, const char*,
                          const char*, const char*)
{
    return false;
}
BOOL CloseServiceHandle(SC_HANDLE)
{
    return false;
}

LONG RegOpenKeyExA(HKEY, const char*, DWORD, DWORD, HKEY*)
{
    return ERROR_FILE_NOT_FOUND;
}
LONG RegQueryValueExA(HKEY, const char*, DWORD*, DWORD*, BYTE*, DWORD*)
{
    return ERROR_FILE_NOT_FOUND;
}
LONG RegSetValueExA(HKEY, const char*, DWORD, DWORD, const BYTE*, DWORD)
{
    return ERROR_FILE_NOT_FOUND;
}
LONG RegCloseKey(HKEY)
{
    return ERROR_FILE_NOT_FOUND;
}
