/// Stands in for the player: the camera stands where he would.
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
