/// Stands in for the editor in the game.
#pragma once

namespace QVN_EDITOR {
inline void Update() {}  ///< Makes the editor in the first frame.
inline bool IsActive() { return false; }
inline bool AllowsHud() { return true; }
}  // namespace QVN_EDITOR
