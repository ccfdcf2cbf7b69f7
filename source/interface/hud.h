/// Stands in for the HUD.
#pragma once

namespace HUD {
inline void SetFadeAlpha(float) {}
}  // namespace HUD
