/// Stands in for the armoury: nobody has a weapon.
#pragma once

namespace Armoury {
inline void Open(const char*) {}
inline void Close() {}
}  // namespace Armoury
