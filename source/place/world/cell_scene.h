/// Finds the cells that each camera sees, by walking from its cell through the portals, and shows what is in them.
#pragma once
#include <cstdint>

class CELL;
struct VQ_Camera;

namespace CELL_SCENE {
void Update();  ///< Once a frame, for the cameras that are on. The last one also hears.

// ---- Its steps: the second one for each camera ----
void BeginFrame();
/// The second cell is that of what the camera looks at. Without a first one, the camera's place decides.
void FindVisible(const VQ_Camera& camera, CELL* cell, CELL* secondCell);
void ApplyVisibility();
int32_t GetCameraCount();  ///< Of those that look in this frame.
}  // namespace CELL_SCENE
