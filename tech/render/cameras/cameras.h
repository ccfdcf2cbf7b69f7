/// Cameras and viewports. A camera's owner sets `matrix`, its place in the world; whoever draws with the camera calls
/// VQ_CAMERA_update first. Both records come from `vqResources`. Main thread.
///
///     VQ_Camera* camera = VQ_CAMERA_init(vqResources.cameras.New<VQ_Camera>(), 1.0f, 0, 0.1f, 100.0f, true);
#pragma once
#include <cstdint>

#include "base/maths/maths.h"
#include "render/cameras/frustum.h"
#include "render/resources/resources.h"
#include "render/scenes/occluders.h"

struct VQ_Camera;
struct VQ_SURFACE;

enum VQ_VIEWPORT_TYPE : uint32_t {
    VQ_VIEWPORT_TYPE_FULL = 1,     ///< Shows the whole view in its rectangle.
    VQ_VIEWPORT_TYPE_SURFACE = 2,  ///< Shows the part of the surface's view that lies in its rectangle.
    VQ_VIEWPORT_TYPE_SQUASH = 3,   ///< Not implemented.
};

struct VQ_Viewport : VQ_BaseResource {
    float minZ, maxZ;
    uint32_t type;
    float x, y, width, height;  ///< As fractions of the target.
    VQ_Camera* camera;
};

enum VQ_CAMERA_FLAG : uint32_t {
    VQ_CAMERA_CLEAR_COLOUR = 1,  ///< VQ_RENDER_beginCamera clears the target,
    VQ_CAMERA_CLEAR_DEPTH = 2,   ///< and its depths.
    VQ_CAMERA_EMPTY = 4,         ///< The viewport lies outside the surface.
    VQ_CAMERA_DIRTY = 8,         ///< The projection must be made anew.
    VQ_CAMERA_SKY = 16,          ///< Draws the sky model.
    VQ_CAMERA_UNUSABLE = 32,     ///< Its distances or field of view allow no projection; the last one stays.
};
enum VQ_CAMERA_MODE : uint32_t { VQ_CAMERA_ORTHO = 1, VQ_CAMERA_HALF_WINDOW = 2, VQ_CAMERA_FOG = 4 };

constexpr int32_t VQ_VISIBILITY_ID_VOID = -1;
constexpr int32_t VQ_CAMERA_VISIBILITY_ID_SIZE = 4;  ///< Bits that each camera owns in a visibility word.
constexpr int32_t VQ_CAMERA_VISIBILITY_IDS = 16;

struct VQ_Camera : VQ_BaseResource {
    uint32_t flags;
    VQ_Viewport* viewport;
    VQ_SURFACE* surface;  ///< Null: the frame.
    uint16_t activeReferences;
    int32_t visibilityId;
    uint64_t visibleMask, crossingMask, spareMask, extraPlaneMask;
    uint64_t keepMask;  ///< All bits of the other cameras.
    float fovX, fovY;   ///< Radians. Only the horizontal one is used.
    float nearClip, farClip;
    uint32_t mode;
    float fogStart, fogEnd;
    float fogColour[4];  ///< Red, green, blue, alpha.
    uint8_t fogColourBytes[4];
    MTX matrix;  ///< Left, up, forward, position.
    MTX view;    ///< Made from it whenever the camera is bound for drawing.
    MTX projection;
    float orthoWidth, orthoHeight;  ///< Half sizes.
    float clearColour[4];           ///< VQ_CAMERA_setColourParams
    VQ_FRUSTUM frustum;
    VQ_HIDDEN_SPACES hidden;  ///< Scene managers keep it.
    VEC3 corners[8];  ///< Of the view volume; VQ_CAMERA_computeCorners makes them.
};

void VQ_VIEWPORT_init(VQ_Viewport* viewport, uint32_t type, float x, float y, float width, float height);
void VQ_VIEWPORT_attachCamera(VQ_Viewport* viewport, VQ_Camera* camera);
void VQ_VIEWPORT_detachCamera(VQ_Viewport* viewport, VQ_Camera* camera);
VQ_Camera* VQ_VIEWPORT_getCamera(VQ_Viewport* viewport);

VQ_Camera* VQ_CAMERA_init(VQ_Camera* camera, float fovX, float fovY, float nearClip, float farClip,
                          bool wantVisibilityId);
void VQ_CAMERA_destroy(VQ_Camera* camera);  ///< The caller gives the record back.

void VQ_CAMERA_setViewport(VQ_Camera* camera, VQ_Viewport* viewport);
void VQ_CAMERA_detachViewport(VQ_Camera* camera);
void VQ_CAMERA_setFovX(VQ_Camera* camera, float fovX);
float VQ_CAMERA_getFovX(const VQ_Camera* camera);
void VQ_CAMERA_setNearClip(VQ_Camera* camera, float distance);
void VQ_CAMERA_setFarClip(VQ_Camera* camera, float distance);
void VQ_CAMERA_setOrthoSize(VQ_Camera* camera, float halfWidth, float halfHeight);
void VQ_CAMERA_fogOn(VQ_Camera* camera);
void VQ_CAMERA_fogOff(VQ_Camera* camera);
void VQ_CAMERA_setFogStart(VQ_Camera* camera, float distance);
void VQ_CAMERA_setFogEnd(VQ_Camera* camera, float distance);
void VQ_CAMERA_setFogColour(VQ_Camera* camera, float r, float g, float b, float a);
void VQ_CAMERA_setColourParams(VQ_Camera* camera, float r, float g, float b, float a);

void VQ_CAMERA_update(VQ_Camera* camera);  ///< Projection and frustum.
void VQ_CAMERA_updateProjection(VQ_Camera* camera);
const MTX* VQ_CAMERA_getProjectionMatrix(VQ_Camera* camera);
void VQ_CAMERA_updateView(VQ_Camera* camera);  ///< The world's right is on the left of the screen.
void VQ_CAMERA_computeCorners(VQ_Camera* camera);
void VQ_CAMERA_worldToScreen(const VQ_Camera* camera, const VEC3* point, VEC3* out);

int32_t VQ_CAMERA_allocVisibilityId(VQ_Camera* camera);
void VQ_CAMERA_freeVisibilityId(int32_t id);
void VQ_CAMERA_resetVisibilityIds();
