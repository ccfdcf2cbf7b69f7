/// Settings that the game's BASE_config makes before anything opens. Texts are kept by pointer.
#pragma once
#include <cstdint>

struct REG_VALUES;
struct MEM_POOL_BLIST;

void BOOTUP_config();
void BOOTUP_setMemoryConfig(uint32_t first, uint32_t mainSize, uint32_t memoryFlags);
void BOOTUP_setDebugFile(const char* name);
void BOOTUP_setEnvCount(uint32_t count, uint32_t nameLength, uint32_t valueLength);  ///< Lengths with terminator.
void BOOTUP_setRegConfig(const REG_VALUES& values);
void BOOTUP_open();
void BOOTUP_close();

bool BOOTUP_isConfigured();
void BOOTUP_getMemoryConfig(uint32_t* mainSize, uint32_t* memoryFlags);
void BOOTUP_getMemoryConfig2(MEM_POOL_BLIST** table, uint32_t* count);  ///< Block lists of the main pool.
uint32_t BOOTUP_getReserveMemSize();
void BOOTUP_setReserveMemPtr(void* memory);
const char* BOOTUP_getDebugFile();
bool BOOTUP_getEnvConfig(uint32_t* count, uint32_t* nameLength, uint32_t* valueLength);  ///< False: not set.
const REG_VALUES* BOOTUP_getRegConfig();                                                 ///< Null: not set.

void BOOTUP_setVideoRes(int32_t width, int32_t height);  ///< Shrinks the video mode to what the desktop has room for.
