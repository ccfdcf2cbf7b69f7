/// The player and the game's characters: not built yet. Until then the camera stands where the player would.
#pragma once

class CELL;
class CELL_SECTION;

class PLAYER
{
public:
    static void LevelOpen();  ///< The section "player" of the level's ini file says where to start.
    static void PlaceAtStart(const CELL_SECTION& section);
    static void EnterCell(const CELL& cell);  ///< Without triggers, a section begins at its main cell.

    static PLAYER* Find(const char*) { return nullptr; }
    void SetFade(float) {}
};
inline void CHARS_open(int, const char*) {}
inline void CHARS_close() {}
inline void ANIM_setGlobalFolder(const char*) {}
inline void MORPH_MAP_open(const char*) {}
inline void MORPH_MAP_close() {}
