/// Version records: each library has one, and start-up logs them all.
#pragma once
#include <cstdint>

constexpr int32_t BLIB_MAX_LIBS = 32;

/// static BLib s_version("Video", "1.1.5.2", 0x01010502, "note");
struct BLib {
    BLib(const char* name, const char* version, uint32_t number, const char* note);
    static const char* GetVersion(const char* name);
    static void log();
};
