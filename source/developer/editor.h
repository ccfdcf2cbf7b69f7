/// Stands in until the real thing is there: no editor is connected.
/// The link to a level editor, another program: it moves, creates and deletes the level's entities while the game runs.
#pragma once
#include "base/maths/maths.h"

class ENTITY;

namespace QVN_EDITOR {
/// What the editor asks to be drawn.
enum VIEW : uint32_t { SHOW_WAYPOINTS = 8, SHOW_NAVNODES = 0x10, SHOW_PARTICLE_BOUNDS = 0x20, SHOW_TRIGGERS = 0x40 };

inline void Update() {}  ///< Makes the editor in the first frame.
inline bool IsActive()
{
    return false;
}  ///< One is connected.
inline bool IsPaused()
{
    return false;
}  ///< It holds the game.
inline bool Shows(VIEW)
{
    return false;
}
inline bool AllowsHud()
{
    return true;
}
inline void ForgetEntity(const ENTITY*) {}  ///< When it goes.

struct COVER {
    VEC3 position;
    float angle, low, high, width;
};
inline void SendCoverUpdate(const ENTITY*, const COVER&) {}  ///< A cover point that the game has fitted.
}  // namespace QVN_EDITOR
