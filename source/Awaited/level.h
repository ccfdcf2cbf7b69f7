/// Levels, their cells and portals: not built yet.
#pragma once

namespace LEVEL {
inline void OpenCommands() {}
inline bool IsOpen() { return false; }
inline const char* GetFolder() { return ""; }
inline void Close() {}
}  // namespace LEVEL
namespace CELL {
inline void OpenCommands() {}
}
namespace PORTAL {
inline void OpenCommands() {}
}
