/// The textures of a level in one file, so that they need not be searched for one by one. Levels do without it, too.
#pragma once
#include <cstdint>

void MAIN_loadTextureCache(int32_t section);       ///< Of the level that is opening, from its start section on.
bool MAIN_readTextureCache(const char* fileName);  ///< False, with a log line and no textures, for a damaged file.
