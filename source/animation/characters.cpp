/// Stands in until the real thing is there.
#include "animation/characters.h"

void CHARS_Open() {}
void CHARS_Close() {}
void CHARS_LevelOpen() {}
void CHARS_LevelClose() {}

const CHARS_ENTRY* CHARS_Find(HASHNAME)
{
    // Static, so the pointer stays valid after the call. Every name gets this same entry, and
    // callers never see null.
    static constexpr CHARS_ENTRY ANYBODY = {.scale = 1};
    return &ANYBODY;
}

int32_t CHARS_GetBindPoseIndex(HASHNAME)
{
    return 0;
}

void CHARS_BuildModel(CELLENTITY*, ANIM&, Arsenal*, const CHARS_ENTRY&) {}
void CHARS_LoadModel(CELLENTITY*, ANIM&, Arsenal*, HASHNAME) {}
