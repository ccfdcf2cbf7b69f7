/// The link to a level editor, another program: it moves, creates and deletes the level's entities while the game runs,
/// and the game is its viewport. The mouse moves a cursor over the floor; Ctrl and a letter act on the selected entity:
/// A brings it to the player, D doubles it, M moves it with the mouse, R lets it go, Z takes back the last step. F1 to F6
/// show and hide what helps. Packets and messages: editorlink.h.
///
/// Main thread. Without an editor nothing here does anything.
#pragma once
#include "base/maths/maths.h"

class ENTITY;

namespace QVN_EDITOR {
/// What is drawn while one is connected.
enum VIEW : uint32_t {
    SHOW_PANEL = 1,
    SHOW_HUD = 2,
    SHOW_TRIGGERS = 4,
    SHOW_WAYPOINTS = 8,
    SHOW_NAVNODES = 0x10,
    SHOW_PARTICLE_BOUNDS = 0x20
};

void Update();    ///< Once a frame. The first one makes the link.
void Close();     ///< With the game.
bool IsActive();  ///< One is connected.
bool IsPaused();  ///< The editor holds the game.
bool Shows(VIEW view);
bool AllowsHud();
void ForgetEntity(const ENTITY* entity);  ///< When it goes.

struct COVER {
    VEC3 position;
    float angle, low, high, width;
};
void SendCoverUpdate(const ENTITY* entity, const COVER& cover);  ///< A cover point that the game has fitted.
}  // namespace QVN_EDITOR
