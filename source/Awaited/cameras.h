/// The game's cameras and viewports: not built yet.
#pragma once

struct VQ_Camera;

namespace CAMERAS {
inline VQ_Camera* GetPlayerRenderCamera() { return nullptr; }
}
inline void VIEWPORT_mainOpen() {}
inline void VIEWPORT_mainClose() {}
inline void CAMERA_mainOpen(const char*) {}
inline void CAMERA_mainClose() {}
