/*
 * Holds one record of startup settings: setters fill it, and modules that open later read it
 * through the getters. Both need only BOOTUP_config(), not BOOTUP_open(), so the game can store
 * its choices early. A setter changes nothing when the check answers false, while the getters of
 * plain values report it and still hand out what the record holds. BOOTUP_setVideoRes() stores
 * nothing here and goes straight to the video mode. BOOTUP_close() zeroes the record, so
 * BOOTUP_config() has to come first again.
 */
#include "base/startup/boot.h"

#include "base/startup/module.h"
#include "base/startup/title.h"
#include "base/startup/videomode.h"

namespace {

constexpr MODULE_NAMES BOOTUP = {"BOOTUP", "bootup.flags", "BOOTUPFLAG_"};

struct BOOTUP_STATE {
    uint32_t flags;
    uint32_t firstValue;  ///< Kept for the game; nothing here reads it.
    uint32_t mainSize, memoryFlags;
    MEM_POOL_BLIST* mainLists;
    uint32_t mainListCount;
    uint32_t reserveSize;
    void* reserve;
    const char* debugFile;
    bool hasEnvironment;
    uint32_t envCount, envNameLength, envValueLength;
    bool hasTitle;
    REG_VALUES title;
};
constinit BOOTUP_STATE s_boot{};

bool isConfigured(const char* operation)
{
    return MODULE_isConfigured(BOOTUP, s_boot.flags, operation);
}

}  // namespace

void BOOTUP_config()
{
    // The record is rebuilt whole, so what is not named becomes 0 or null. 16 << 20 is 16,777,216,
    // the main size until BOOTUP_setMemoryConfig() replaces it.
    if (MODULE_mayConfig(BOOTUP, s_boot.flags))
        s_boot = {.flags = MODULE_CONFIGURED, .mainSize = 16 << 20};
}

void BOOTUP_open()
{
    if (MODULE_mayOpen(BOOTUP, s_boot.flags))
        s_boot.flags |= MODULE_OPENED;
}

void BOOTUP_close()
{
    if (MODULE_mayClose(BOOTUP, s_boot.flags))
        s_boot = {};
}

bool BOOTUP_isConfigured()
{
    return s_boot.flags & MODULE_CONFIGURED;
}

void BOOTUP_setMemoryConfig(uint32_t first, uint32_t mainSize, uint32_t memoryFlags)
{
    if (!isConfigured(__func__))
        return;
    s_boot.firstValue = first;
    s_boot.mainSize = mainSize;
    s_boot.memoryFlags = memoryFlags;
}

void BOOTUP_getMemoryConfig(uint32_t* mainSize, uint32_t* memoryFlags)
{
    // Only reports here: both outputs are written in any case, with whatever the record holds.
    isConfigured(__func__);
    *mainSize = s_boot.mainSize;
    *memoryFlags = s_boot.memoryFlags;
}

void BOOTUP_getMemoryConfig2(MEM_POOL_BLIST** table, uint32_t* count)
{
    isConfigured(__func__);
    *table = s_boot.mainLists;
    *count = s_boot.mainListCount;
}

uint32_t BOOTUP_getReserveMemSize()
{
    isConfigured(__func__);
    return s_boot.reserveSize;
}

void BOOTUP_setReserveMemPtr(void* memory)
{
    if (isConfigured(__func__))
        s_boot.reserve = memory;
}

void BOOTUP_setDebugFile(const char* name)
{
    if (isConfigured(__func__))
        s_boot.debugFile = name;
}

const char* BOOTUP_getDebugFile()
{
    isConfigured(__func__);
    return s_boot.debugFile;
}

void BOOTUP_setEnvCount(uint32_t count, uint32_t nameLength, uint32_t valueLength)
{
    if (!isConfigured(__func__))
        return;
    // The mark by which BOOTUP_getEnvConfig() tells a choice of the game, even one of zeros, from
    // no choice.
    s_boot.hasEnvironment = true;
    s_boot.envCount = count;
    s_boot.envNameLength = nameLength;
    s_boot.envValueLength = valueLength;
}

bool BOOTUP_getEnvConfig(uint32_t* count, uint32_t* nameLength, uint32_t* valueLength)
{
    // Leaves the outputs alone on false; ENV_open() counts on that to keep its own defaults.
    if (!isConfigured(__func__) || !s_boot.hasEnvironment)
        return false;
    *count = s_boot.envCount;
    *nameLength = s_boot.envNameLength;
    *valueLength = s_boot.envValueLength;
    return true;
}

void BOOTUP_setRegConfig(const REG_VALUES& values)
{
    if (!isConfigured(__func__))
        return;
    s_boot.hasTitle = true;
    s_boot.title = values;
}

const REG_VALUES* BOOTUP_getRegConfig()
{
    // Points into the record itself, so BOOTUP_close() empties what the caller holds.
    return isConfigured(__func__) && s_boot.hasTitle ? &s_boot.title : nullptr;
}

void BOOTUP_setVideoRes(int32_t width, int32_t height)
{
    if (!isConfigured(__func__))
        return;
    VIDMODE_STATE state;
    // Starts from the present state, so that writing it back changes only the position and the
    // sizes.
    VIDMODE_getState(&state);
    state.x = state.y = 0;
    // Sizes pass through int16_t, so neither may exceed 32767.
    state.frontWidth = state.backWidth = static_cast<int16_t>(width);
    state.frontHeight = state.backHeight = static_cast<int16_t>(height);
    VIDMODE_setState(&state);
}
