/// Stands in for the game's cameras: one flies through the level. W, S, A and D move it, the mouse and the arrow keys
/// turn it, and Shift makes it fast.
#pragma once
#include "world/entity.h"

struct VQ_Camera;

class CAMERA : public ENTITY
{
public:
    explicit CAMERA(ENTITY_MANAGER& manager);
    ~CAMERA() override;
    void Update(float seconds) override;
    VEC3 GetPosition() const override { return m_position; }

    bool IsActive() const { return true; }
    void UpdateCells();  ///< Finds the cells of its place and of what it looks at.
    CELL* GetCell() const { return m_cell; }
    CELL* GetTargetCell() const { return m_cell; }
    VQ_Camera* GetRenderCamera() const { return m_camera; }
    float GetHeading() const { return m_heading; }    ///< In degrees: 0 looks north, 90 east.
    void Place(const VEC3& position, float heading);

private:
    void Aim();  ///< The render camera where this one is.

    VQ_Camera* m_camera;
    CELL* m_cell = nullptr;
    VEC3 m_position = {};
    float m_heading = 0, m_pitch = 0;  ///< Degrees.
};

namespace CAMERAS {
CAMERA* GetPlayerCamera();  ///< Null while no level is open.
VQ_Camera* GetPlayerRenderCamera();
void Update(float seconds);
}  // namespace CAMERAS
void CAMERA_levelOpen();
void CAMERA_levelClose();
inline void CAMERA_mainOpen(const char*) {}
inline void CAMERA_mainClose() {}
