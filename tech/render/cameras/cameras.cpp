/*
 * Fills camera records, changes their settings, ties them to viewports and hands out their bits in
 * visibility words. Setters that affect the projection just raise VQ_CAMERA_DIRTY, and the next
 * VQ_CAMERA_update does the work. The view matrix is separate: VQ_CAMERA_updateView makes it from
 * `matrix`. The table of used visibility ids is shared by all cameras.
 */
#include "render/cameras/cameras.h"

#include <algorithm>

#include "base/debug/debug.h"
#include "render/drawing/drawing.h"

namespace {

// One entry for each group of four bits: entry 2 stands for id 8. Sixteen groups fill a 64-bit
// word.
constinit bool s_visibilityIdUsed[VQ_CAMERA_VISIBILITY_IDS]{};

// Together the checks ask for a near distance below the far one, a fovX above 0 and below MATH_PI,
// and a fovY of exactly 0.
void checkView(float a_fovX, float a_fovY, float a_nClip, float a_fClip)
{
    DEBUG_expect(a_nClip < a_fClip, "a_nClip < a_fClip", "[VQ] Near Clip Plane isn't nearer than Far Clip Plane!");
    DEBUG_expect(a_fovX >= 0, "a_fovX >= 0.0f", "[VQ] FovX is negative!");
    DEBUG_expect(a_fovX < MATH_PI, "a_fovX < MATH_PI", "[VQ] FovX is 180 degrees or more!");
    DEBUG_expect(a_fovY >= 0, "a_fovY >= 0.0f", "[VQ] FovY is negative!");
    DEBUG_expect(a_fovY < MATH_PI, "a_fovY < MATH_PI", "[VQ] FovY is 180 degrees or more!");
    DEBUG_expect(a_fovX != 0 || a_fovY != 0, "(a_fovX != 0.0f) || (a_fovY != 0.0f)", "[VQ] Both FovX and FovY are zero!");
    DEBUG_expect(a_fovX > 0, "a_fovX > 0.0f", "[VQ] NOT IMPLEMENTED: FovX isn't greater than zero!");
    DEBUG_expect(a_fovY == 0, "a_fovY == 0.0f", "[VQ] NOT IMPLEMENTED: FovY is greater than zero!");
    DEBUG_expect(a_fovX == 0 || a_fovY == 0, "(a_fovX == 0.0f) || (a_fovY == 0.0f)",
                 "[VQ] NOT IMPLEMENTED: Both FovX and FovY are none zero!");
}

}  // namespace

// For a record that holds no viewport or visibility id, as both are overwritten without being
// given back. The orthographic half sizes are not set here; VQ_CAMERA_setOrthoSize must supply
// them before such a camera is updated.
VQ_Camera* VQ_CAMERA_init(VQ_Camera* camera, float fovX, float fovY, float nearClip, float farClip,
                          bool wantVisibilityId)
{
    checkView(fovX, fovY, nearClip, farClip);
    camera->flags = VQ_CAMERA_CLEAR_COLOUR | VQ_CAMERA_CLEAR_DEPTH | VQ_CAMERA_DIRTY | VQ_CAMERA_SKY;
    camera->viewport = nullptr;
    camera->surface = nullptr;
    camera->activeReferences = 0;
    MTX_identity(&camera->matrix);
    MTX_identity(&camera->view);
    MTX_identity(&camera->projection);
    camera->mode = 0;
    camera->nearClip = nearClip;
    camera->farClip = farClip;
    // Without an id the camera owns no bits, so no word matches its masks.
    camera->visibleMask = camera->crossingMask = camera->spareMask = camera->extraPlaneMask = camera->keepMask = 0;
    camera->visibilityId = VQ_VISIBILITY_ID_VOID;
    if (wantVisibilityId)
        VQ_CAMERA_allocVisibilityId(camera);
    camera->fogStart = 1;
    camera->fogEnd = 100;
    VQ_CAMERA_setFogColour(camera, 0, 0, 0, 0);
    VQ_CAMERA_setColourParams(camera, 0, 0, 0, 0);
    camera->fovX = fovX;
    camera->fovY = fovY;
    return camera;
}

void VQ_CAMERA_destroy(VQ_Camera* camera)
{
    if (!DEBUG_require(camera, "camera", "[VQ] Camera pointer is NULL!"))
        return;
    // Done first, while the camera still knows which viewport to leave.
    VQ_CAMERA_detachViewport(camera);
    DEBUG_require(camera->activeReferences == 0, "ref == 0",
                  "[VQ] Cannot delete camera as it still has %d active references", camera->activeReferences);
    if (camera->visibilityId != VQ_VISIBILITY_ID_VOID)
        VQ_CAMERA_freeVisibilityId(camera->visibilityId);
}

// The old viewport is left before the new one is entered. Detaching also raises the dirty flag,
// which is why it isn't raised here. With null the camera draws on its whole target.
void VQ_CAMERA_setViewport(VQ_Camera* camera, VQ_Viewport* viewport)
{
    VQ_CAMERA_detachViewport(camera);
    camera->viewport = viewport;
    if (viewport)
        VQ_VIEWPORT_attachCamera(viewport, camera);
}

void VQ_CAMERA_detachViewport(VQ_Camera* camera)
{
    if (camera->viewport)
        VQ_VIEWPORT_detachCamera(camera->viewport, camera);
    // Raised even if there was no viewport, because VQ_CAMERA_setViewport relies on it.
    camera->flags |= VQ_CAMERA_DIRTY;
    camera->viewport = nullptr;
}

// The range isn't checked here. An angle of 0 makes the next update mark the camera
// VQ_CAMERA_UNUSABLE and keep its last projection.
void VQ_CAMERA_setFovX(VQ_Camera* camera, float fovX)
{
    camera->fovX = fovX;
    camera->fovY = 0;
    camera->flags |= VQ_CAMERA_DIRTY;
}

float VQ_CAMERA_getFovX(const VQ_Camera* camera)
{
    return camera->fovX;
}

void VQ_CAMERA_setNearClip(VQ_Camera* camera, float distance)
{
    camera->nearClip = distance;
    camera->flags |= VQ_CAMERA_DIRTY;
}

void VQ_CAMERA_setFarClip(VQ_Camera* camera, float distance)
{
    camera->farClip = distance;
    camera->flags |= VQ_CAMERA_DIRTY;
}

// A half width of 10 shows 20 units across. The sizes count once VQ_CAMERA_ORTHO is set in `mode`,
// which this doesn't do.
void VQ_CAMERA_setOrthoSize(VQ_Camera* camera, float halfWidth, float halfHeight)
{
    camera->orthoWidth = halfWidth;
    camera->orthoHeight = halfHeight;
    camera->flags |= VQ_CAMERA_DIRTY;
}

void VQ_CAMERA_fogOn(VQ_Camera* camera)
{
    camera->mode |= VQ_CAMERA_FOG;
}

void VQ_CAMERA_fogOff(VQ_Camera* camera)
{
    camera->mode &= ~VQ_CAMERA_FOG;
}

// Moves the fog plane at the next VQ_CAMERA_update. The dirty flag isn't needed, as the planes are
// built in every update.
void VQ_CAMERA_setFogStart(VQ_Camera* camera, float distance)
{
    camera->fogStart = distance;
}

void VQ_CAMERA_setFogEnd(VQ_Camera* camera, float distance)
{
    camera->fogEnd = distance;
}

void VQ_CAMERA_setFogColour(VQ_Camera* camera, float r, float g, float b, float a)
{
    const float colour[] = {r, g, b, a};
    std::ranges::copy(colour, camera->fogColour);
    std::ranges::transform(colour, camera->fogColourBytes,
                           [](float value) { return static_cast<uint8_t>(std::clamp(value, 0.0f, 1.0f) * 255); });
}

// Sets `clearColour`, with each channel limited to 0 to 1.
void VQ_CAMERA_setColourParams(VQ_Camera* camera, float r, float g, float b, float a)
{
    std::ranges::transform(std::initializer_list<float>{r, g, b, a}, camera->clearColour,
                           [](float value) { return std::clamp(value, 0.0f, 1.0f); });
}

// The planes are derived from the projection, so it comes first. They are built even when it is
// unchanged, since `matrix` may have moved without raising a flag.
void VQ_CAMERA_update(VQ_Camera* camera)
{
    VQ_CAMERA_updateProjection(camera);
    VQ_FRUSTUM_build(&camera->matrix, camera, &camera->projection, &camera->frustum);
}

void VQ_CAMERA_updateView(VQ_Camera* camera)
{
    MTX_invertOrtho(&camera->matrix, &camera->view);
    // Points are row vectors, so column 0 makes the x of the result. Negating it in all rows
    // mirrors directions and positions alike.
    for (auto& row : camera->view.m)
        row[0] = -row[0];
}

// The pointer leads into the record, so a later update changes what it shows.
const MTX* VQ_CAMERA_getProjectionMatrix(VQ_Camera* camera)
{
    VQ_CAMERA_updateProjection(camera);
    return &camera->projection;
}

// Uses the view and projection as they stand, so both must be up to date. The resulting x and y
// are not in pixels.
void VQ_CAMERA_worldToScreen(const VQ_Camera* camera, const VEC3* point, VEC3* out)
{
    VEC3 seen;
    VQ_transformPoint(&camera->view, point, &seen);
    // In a perspective projection this cancels the shift by nearClip, so that z comes out
    // proportional to the depth seen from the camera.
    seen.z += camera->nearClip;
    VQ_transformPoint(&camera->projection, &seen, out);
    // A z of 0 gives 0 instead of a division by zero.
    out->x = out->z != 0 ? out->x / out->z : 0;
    out->y = out->z != 0 ? out->y / out->z : 0;
}

// For a camera without an id: one it already had would stay marked as used.
int32_t VQ_CAMERA_allocVisibilityId(VQ_Camera* camera)
{
    bool* free = std::ranges::find(s_visibilityIdUsed, false);
    if (free == s_visibilityIdUsed + VQ_CAMERA_VISIBILITY_IDS)
        DEBUG_abortPrintf("Out of camera visibility IDs");
    *free = true;
    // The id is the group's lowest bit. Entry 2 gives id 8, so the masks are bits 8, 9, 10 and 11,
    // and keepMask is everything else.
    const auto id = static_cast<int32_t>(free - s_visibilityIdUsed) * VQ_CAMERA_VISIBILITY_ID_SIZE;
    camera->visibilityId = id;
    camera->visibleMask = 1ull << id;
    camera->crossingMask = 2ull << id;
    camera->spareMask = 4ull << id;
    camera->extraPlaneMask = 8ull << id;
    camera->keepMask = ~(15ull << id);
    return id;
}

// The camera's own id and masks stay as they are. It must stop using them, because the next
// allocation may hand out the same bits.
void VQ_CAMERA_freeVisibilityId(int32_t visibilityID)
{
    if (!DEBUG_require(visibilityID != VQ_VISIBILITY_ID_VOID, "visibilityID != VQ_VISIBILITY_ID_VOID",
                       "[VQ] Trying to free void visability ID!"))
        return;
    bool& used = s_visibilityIdUsed[visibilityID / VQ_CAMERA_VISIBILITY_ID_SIZE];
    DEBUG_require(used, "visibilityIDUsages[visibilityID/VQ_CAMERA_VISIBILITY_ID_SIZE]",
                  "[VQ] Trying to free camera visability ID that isn't allocated!");
    used = false;
}

// Cameras that still hold an id keep their masks, so they would share bits with cameras that are
// given ids later.
void VQ_CAMERA_resetVisibilityIds()
{
    std::ranges::fill(s_visibilityIdUsed, false);
}
