/// A camera looks from its source, the eye, to its destination, and steers the render camera of the viewport that it is
/// bound to. "cameras.ini" has the cameras that stay for the whole run, "entities.ini" those of a level. The one named
/// "player1" is the player's: his look step turns it about him.
#pragma once
#include "cameras/cameraposition.h"
#include "cameras/camerasettings.h"
#include "cameras/obstruction.h"
#include "cameras/specialcamera.h"
#include "world/entity.h"

class CELL;
class VIEWPORT;
struct VQ_Camera;

struct CAMERA_FOG {
    float red, green, blue, alpha;
    float near, far;
};

/// How the view turns about the player in one frame. Degrees.
struct CAMERA_TURN {
    float heading;                         ///< Of the player.
    float azimuth, polar;                  ///< Steps, or the angles themselves where `isAbsolute`.
    float azimuthMinimum, azimuthMaximum;  ///< About the direction behind the player. Both 0: no limits.
    float polarMinimum, polarMaximum;      ///< Both 0: no limits.
    bool isAbsolute = false;
    bool isFromHim = false;  ///< The eye is at the player's own place, and not behind him.
};

class CAMERA : public ENTITY
{
public:
    CAMERA(ENTITY_MANAGER& manager, const CAMERA_SETTINGS& settings);
    ~CAMERA() override;
    void Initialise(CAMERA_SETTINGS settings);  ///< As if it was new.
    void Update(float seconds) override;

    VEC3 GetPosition() const override { return MTX_getRow(m_view, 3); }  ///< Of the eye.
    void PlaceByEditor(const VEC3& position) override
    {
        UpdateByEditor();
        LookFromTo(position, m_destinationPoint + (position - GetPosition()));
        UpdateByEditor();
    }
    void UpdateByEditor();  ///< Also while it is not active: then it stands where it would.
    const VEC3& GetDestination() const { return m_destinationPoint; }
    const MTX& GetMatrix() const { return m_view; }  ///< Its axes point left, up and forward.
    const CAMERA_SETTINGS& GetSettings() const { return m_settings; }

    bool IsActive() const { return m_isActive; }  ///< It is updated, and drawn where it has an enabled viewport.
    void SetActive(bool on);
    VIEWPORT* GetViewport() const { return m_viewport; }  ///< Null: it is bound to none.
    void SetViewport(VIEWPORT* viewport);                 ///< For VIEWPORT::SetCamera, which also makes it active.
    VQ_Camera* GetRenderCamera() const;                   ///< Its viewport's. Null without one.
    void SetFov(float radians);                           ///< Until ResetFov.
    void ResetFov();

    bool IsDrawn() const;                                 ///< It is active, in a viewport that is enabled.

    void UpdateCells();                                   ///< Finds the cells of source and destination.
    CELL* GetCell() const { return m_cell; }              ///< Of the eye: the last one, when it is outside of all.
    CELL* GetTargetCell() const { return m_targetCell; }  ///< Of the destination.

    void Shake(float amount, float seconds);       ///< Does nothing while one is going on.
    void BeginAnew();                              ///< In the next update it is where it should be.
    void LookFromTo(const VEC3& from, const VEC3& to);  ///< Two fixed points, from the next update on.
    void Rewind() { source.splineParameter = destination.splineParameter = 0; }  ///< To its splines' starts.
    void FlyTo(const MTX& view) { m_view = view; }      ///< While it flies by itself.
    void FlyTo(const VEC3& place) { MTX_setPosition(&m_view, place); }
    static void SetFogAll(const CAMERA_FOG* fog);  ///< On all active cameras. Null: no fog.
    void DebugDraw();

    // ---- The player's ----
    void SetPlayerOrbit(const CAMERA_TURN& turn, float seconds);
    void SetOrbitFromHeading(float heading);  ///< Behind the player.
    void LeaveHisPlace();  ///< After `isFromHim`: behind him again, it looks in the same direction.
    void SetCoverOrbit(bool isHiding, float seconds);  ///< Nearer, and from a set height while the player hides.
    void EndCoverOrbit() { m_isCoverDriven = false; }
    void ResetOrbitOffsets();
    void StartDeathCamera();
    void StartNormalCamera() { m_special.StartNormal(*this); }
    CAMERA_CONTROL GetControl() const { return m_special.GetControl(); }
    const CAMERA_OFFSET& GetOrbit() const { return source.defaultOffset; }

    CameraPositionMode source, destination;
    float floorHeight = -10000;  ///< The eye is never lower: water.
    float approach = 0;          ///< So many metres the eye comes nearer to what it looks at.
    bool isHeldByEditor = false;

private:
    friend void CAMERA_levelOpen();
    friend void CAMERA_levelClose();

    void EaseSniperView(float seconds);
    void LookAlong(const VEC3& eye, VEC3 way);
    void KeepClear(float seconds);
    void UpdateShake(float seconds);
    void EndShake();
    void ReportPlace(const CELL* room);

    CAMERA_SETTINGS m_settings;
    MTX m_view;
    VEC3 m_sourcePoint = {}, m_destinationPoint = {};
    CAMERA_OBSTRUCTION m_obstruction;
    SPECIAL_CAMERA m_special;
    VIEWPORT* m_viewport = nullptr;
    CELL *m_cell = nullptr, *m_targetCell = nullptr;
    bool m_isActive = false, m_isDistanceTold = false, m_isLossTold = false, m_isPlaceTold = false;
    const bool m_isPersistent;
    struct { float amount, elapsed, duration; } m_shake = {};  ///< Duration 0: none.
    struct { VEC3 point; bool hasStarted; } m_sniper = {};

    // Of the player's view.
    float m_zoom = 1, m_zoomTarget = 1;
    float m_coverRadius = 0;
    bool m_isCoverDriven = false;
};

namespace CAMERAS {
ENTITY_MANAGER& GetManager();
bool IsMakingPersistent();           ///< Cameras that are made now stay for the whole run.
CAMERA* GetPlayerCamera();           ///< "player1". Null when the files have none, which is told once.
VQ_Camera* GetPlayerRenderCamera();  ///< Null without it.
void Update(float seconds);
bool HaveTurned();  ///< Farther than anybody's eye forgives since the rooms were looked for.
// A step looks for rooms before the cameras move. When a script puts a view, or whom it follows, somewhere else at once,
// the cameras go there first in the next step, and until then the last picture stays.
void NoteJump();
void NoteMove(const VEC3& from, const VEC3& to);  ///< Of somebody, by a script: a jump, unless it is short.
bool HasJumped();   ///< The cameras haven't followed yet.
void FollowJump();
bool IsViewNew();   ///< They have followed one in this frame.
bool IsPictureKept();  ///< Asked once a frame. Never twice in a row, whatever scripts do.
void ForgetViewport(const VIEWPORT* viewport);  ///< It is being deleted.
void ApplyGlobals();  ///< Field of view and clip distances, after they changed.
}  // namespace CAMERAS

void CAMERA_mainOpen(const char* file);  ///< After the viewports.
void CAMERA_mainClose();
void CAMERA_levelOpen();  ///< Cameras that stay begin anew, those of the last level are gone.
void CAMERA_levelClose();
