/// Settings that the game's BASE_config makes before anything opens.
#pragma once
#include <cstddef>
#include <cstdint>

struct REG_VALUES;

void BOOTUP_config();
void BOOTUP_open();
void BOOTUP_close();
bool BOOTUP_isConfigured();
void BOOTUP_setMemoryConfig(uint32_t first, uint32_t mainSize, uint32_t memoryFlags);
void BOOTUP_getMemoryConfig(uint32_t* mainSize, uint32_t* memoryFlags);
void BOOTUP_getMemoryConfig2(struct MEM_POOL_BLIST** table, uint32_t* count);  ///< Block lists of the main pool.
uint32_t BOOTUP_getReserveMemSize();
void BOOTUP_setReserveMemPtr(void* memory);
void BOOTUP_setDebugFile(const char* name);  ///< The text must stay.
const char* BOOTUP_getDebugFile();
bool BOOTUP_getEnvConfig(uint32_t* count, uint32_t* nameLength, uint32_t* valueLength);
REG_VALUES* BOOTUP_getRegConfig();
void BOOTUP_setVideoRes(int32_t width, int32_t height);
