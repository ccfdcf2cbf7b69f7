/// Stands in until the real thing is there: every label is known, and nobody moves.
#include "animation/database.h"

void ANIM_DB_Open() {}
void ANIM_DB_Close() {}
void ANIM_DB_LevelOpen() {}
void ANIM_DB_LevelClose() {}

int32_t ANIM_DB_LoadClass(const char*)
{
    return 0;
}

int32_t ANIM_DB_findLabel(const char*)
{
    constexpr int32_t FIRST = 11;
    return FIRST;
}

int32_t ANIM_DB_findIndex(HASHNAME)
{
    return ANIM_DB_findLabel(nullptr);
}

const ANIM_DB_ENTRY* ANIM_DB_getEntry(int32_t)
{
    return nullptr;
}

float ANIM_DB_getLength(int32_t)
{
    return 1;
}

void ANIM_SetFolder(const char*) {}

DATABASE_ASSET* ANIM_LoadFile(const char*)
{
    return nullptr;
}
