/// The player and the game's characters: not built yet.
#pragma once

class PLAYER
{
public:
    static PLAYER* Find(const char*) { return nullptr; }
    void SetFade(float) {}
};
inline void CHARS_open(int, const char*) {}
inline void CHARS_close() {}
inline void ANIM_setGlobalFolder(const char*) {}
inline void MORPH_MAP_open(const char*) {}
inline void MORPH_MAP_close() {}
