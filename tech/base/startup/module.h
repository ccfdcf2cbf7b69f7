/// The common life of the platform modules: configured, then opened, then closed. Each module's record keeps these
/// flags; the checks report an operation that comes out of order, and answer whether it may go on.
#pragma once
#include <cstdint>

constexpr uint32_t MODULE_CONFIGURED = 1, MODULE_OPENED = 2;

/// How a module appears in reports, such as {"VIDMODE", "vidsys.flags", "VIDMODE_FLAG_"}.
struct MODULE_NAMES {
    const char *prefix, *flags, *flagPrefix;
    const char* missing = "hasn't been";
};

bool MODULE_mayConfig(const MODULE_NAMES& module, uint32_t flags);
bool MODULE_mayOpen(const MODULE_NAMES& module, uint32_t flags);
bool MODULE_mayClose(const MODULE_NAMES& module, uint32_t flags);
/// For the other operations, which pass their own name.
bool MODULE_isConfigured(const MODULE_NAMES& module, uint32_t flags, const char* operation);
bool MODULE_isOpened(const MODULE_NAMES& module, uint32_t flags, const char* operation);
