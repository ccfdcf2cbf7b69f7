/// Weapons, bullet holes and what they hit: not built yet.
#pragma once
#include <cstdint>

namespace Armoury {
inline void Open(const char*) {}
inline void Close() {}
}  // namespace Armoury
inline void DECAL_open(uint32_t) {}
inline void DECAL_close() {}
namespace COLLISMATERIAL {
inline void Open() {}
inline void Close() {}
}  // namespace COLLISMATERIAL
