// The library talks to a machine of the test's own, which writes down what is done to it.
#include <gtest/gtest.h>
#include <windows.h>

#include <cstring>
#include <string>

extern "C" int SetZeroConfigAutoStartAndUncheck(const char* interfaceName);

namespace {

struct MACHINE {
    DWORD state;          ///< Of the service; 0: there is none.
    int stopQueries = 0;  ///< So often it says that it still stops.
    int lateQueries = 0;  ///< So often before that it says that it still runs.
    bool saysRunning = false;  ///< When it is told to stop.
    bool hasKey = true;
    DWORD flags = 0;
    std::string done = {};
};
MACHINE s_machine;

const auto MANAGER = reinterpret_cast<SC_HANDLE>(1), SERVICE = reinterpret_cast<SC_HANDLE>(2);
const auto KEY = reinterpret_cast<HKEY>(3);

}  // namespace

SC_HANDLE OpenSCManagerA(const char*, const char*, DWORD)
{
    return MANAGER;
}

SC_HANDLE OpenServiceA(SC_HANDLE, const char* name, DWORD)
{
    return s_machine.state && std::strcmp(name, "WZCSVC") == 0 ? SERVICE : nullptr;
}

BOOL QueryServiceStatus(SC_HANDLE, SERVICE_STATUS* status)
{
    if (s_machine.state == SERVICE_STOP_PENDING && s_machine.lateQueries-- > 0) {
        status->dwCurrentState = SERVICE_RUNNING;
        return true;
    }
    if (s_machine.state == SERVICE_STOP_PENDING && s_machine.stopQueries-- <= 0)
        s_machine.state = SERVICE_STOPPED;
    status->dwCurrentState = s_machine.state;
    return true;
}

BOOL ControlService(SC_HANDLE, DWORD control, SERVICE_STATUS* status)
{
    EXPECT_EQ(control, SERVICE_CONTROL_STOP);
    s_machine.done += "stop ";
    s_machine.state = SERVICE_STOP_PENDING;
    status->dwCurrentState = s_machine.saysRunning ? SERVICE_RUNNING : SERVICE_STOP_PENDING;
    return true;
}

BOOL StartServiceA(SC_HANDLE, DWORD, const char**)
{
    s_machine.done += s_machine.state == SERVICE_STOPPED ? "start " : "start too early ";
    return true;
}

BOOL ChangeServiceConfigA(SC_HANDLE, DWORD type, DWORD start, DWORD errors, const char*, const char*, DWORD*,
                          const char*, const char*, const char*, const char*)
{
    EXPECT_EQ(type & errors, SERVICE_NO_CHANGE);
    s_machine.done += start == SERVICE_AUTO_START ? "automatic " : "manual ";
    return true;
}

BOOL CloseServiceHandle(SC_HANDLE handle)
{
    s_machine.done += handle == SERVICE ? "close " : "end";
    return true;
}

LONG RegOpenKeyExA(HKEY parent, const char* path, DWORD, DWORD, HKEY* key)
{
    EXPECT_EQ(parent, HKEY_LOCAL_MACHINE);
    EXPECT_STREQ(path, "SOFTWARE\\Microsoft\\WZCSVC\\Parameters\\Interfaces\\{wlan}");
    *key = KEY;
    return s_machine.hasKey ? ERROR_SUCCESS : ERROR_FILE_NOT_FOUND;
}

LONG RegQueryValueExA(HKEY, const char* name, DWORD*, DWORD* type, BYTE* value, DWORD* size)
{
    EXPECT_STREQ(name, "ControlFlags");
    EXPECT_EQ(*size, sizeof s_machine.flags);
    *type = 4;
    std::memcpy(value, &s_machine.flags, sizeof s_machine.flags);
    return ERROR_SUCCESS;
}

LONG RegSetValueExA(HKEY, const char*, DWORD, DWORD type, const BYTE* value, DWORD size)
{
    EXPECT_EQ(type, 4u);
    std::memcpy(&s_machine.flags, value, size);
    s_machine.done += "write ";
    return ERROR_SUCCESS;
}

LONG RegCloseKey(HKEY)
{
    s_machine.done += "key ";
    return ERROR_SUCCESS;
}

TEST(InstallTest, LeavesTheInterfaceAloneAndStartsTheService)
{
    const struct {
        MACHINE machine;
        const char* done;
        DWORD flags = 0;
    } cases[] = {
        {{.state = 0}, "end"},
        {{.state = SERVICE_RUNNING}, "stop key start automatic close end"},
        {{.state = SERVICE_START_PENDING, .stopQueries = 2}, "stop key start automatic close end"},
        {{.state = SERVICE_RUNNING, .lateQueries = 1}, "stop key start automatic close end"},
        {{.state = SERVICE_STOPPED}, "key start automatic close end"},
        {{.state = SERVICE_RUNNING, .hasKey = false}, "stop start automatic close end"},
        {{.state = SERVICE_RUNNING, .flags = 0xC002}, "stop write key start automatic close end", 0x4002},
        {{.state = SERVICE_RUNNING, .saysRunning = true, .flags = 0x8000},
         "stop stop write key start automatic close end",
         0},
        {{.state = SERVICE_STOPPED, .flags = 0x4002}, "key start automatic close end", 0x4002},
    };
    for (const auto& [machine, done, flags] : cases) {
        s_machine = machine;
        EXPECT_NE(SetZeroConfigAutoStartAndUncheck("{wlan}"), 0);
        EXPECT_EQ(s_machine.done, done);
        EXPECT_EQ(s_machine.flags, flags);
    }
}
