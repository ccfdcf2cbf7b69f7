/// Stands in for the game's cameras: "player1" flies through the level. W, S, A and D move it, the mouse and the arrow
/// keys turn it, and Shift makes it fast.
///
/// A camera looks from its source, the eye, to its destination, and steers the render camera of the viewport that it is
/// bound to. `cameras.ini` has the cameras that stay for the whole run, `entities.ini` those of a level.
#pragma once
#include "world/entity.h"

class CELL;
class INIFILE_LINE_DATA;
class VIEWPORT;
struct VQ_Camera;

struct CAMERA_FOG {
    float red, green, blue, alpha;
    float near, far;
};

class CAMERA : public ENTITY
{
public:
    explicit CAMERA(ENTITY_MANAGER& manager);
    ~CAMERA() override;
    void Update(float seconds) override;
    VEC3 GetPosition() const override { return m_position; }  ///< The source.
    VEC3 GetDestination() const { return m_position + MTX_getRow(m_matrix, 2); }
    const MTX& GetMatrix() const { return m_matrix; }  ///< Its axes point left, up and forward.

    bool IsActive() const { return m_isActive; }  ///< It is updated, and drawn where it has an enabled viewport.
    void SetActive(bool on) { m_isActive = on; }
    VIEWPORT* GetViewport() const { return m_viewport; }  ///< Null: it is bound to none.
    void SetViewport(VIEWPORT* viewport);                 ///< For VIEWPORT::SetCamera, which also makes it active.
    VQ_Camera* GetRenderCamera() const;                   ///< Its viewport's. Null without one.

    bool IsDrawn() const;  ///< It is active, in a viewport that is enabled.

    void ForgetCell() { m_cell = nullptr; }  ///< When the level closes.
    void UpdateCells();                             ///< Finds the cells of source and destination.
    CELL* GetCell() const { return m_cell; }        ///< Of the source: the last one, when it is outside of all.
    CELL* GetTargetCell() const { return m_cell; }  ///< Of the destination.

    void Shake(float /*amount*/, float /*seconds*/) {}  ///< Does nothing while one is going on.
    static void SetFogAll(const CAMERA_FOG* fog);       ///< On all active cameras. Null: no fog.
    void DebugDraw() {}

    void Place(const VEC3& position, float heading);  ///< Goes with the flying camera.
    float GetHeading() const { return m_heading; }    ///< In degrees: 0 looks north, 90 east.

private:
    void Aim();

    MTX m_matrix;
    VIEWPORT* m_viewport = nullptr;
    CELL* m_cell = nullptr;
    VEC3 m_position = {};
    float m_heading = 0, m_pitch = 0;  ///< Degrees.
    bool m_isActive = false;
};

namespace CAMERAS {
CAMERA* GetPlayerCamera();           ///< "player1". Asserts that it is there, and is null when it is not.
VQ_Camera* GetPlayerRenderCamera();  ///< Null without it.
void Update(float seconds);
}  // namespace CAMERAS

void CAMERA_mainOpen(const char* file);  ///< After the viewports.
void CAMERA_mainClose();
void CAMERA_levelOpen();  ///< Cameras that stay begin anew, those of the last level are gone.
void CAMERA_levelClose();
void CAMERA_adjustCallback(bool isHead, INIFILE_LINE_DATA* line);  ///< The sections "camera" of entities.ini.
