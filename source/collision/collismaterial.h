/// Stands in for the materials that things are made of.
#pragma once

namespace COLLISMATERIAL {
inline void Open() {}
inline void Close() {}
}  // namespace COLLISMATERIAL
