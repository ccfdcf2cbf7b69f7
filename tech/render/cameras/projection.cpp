/*
 * Makes a camera's projection from its target, viewport and field of view when VQ_CAMERA_DIRTY is
 * set. The viewport is rounded to pixels and cut to the target, and what was cut off becomes a
 * scale and a shift in the matrix. When nothing can be made, the dirty flag stays, so each later
 * call tries again.
 */
#include <algorithm>
#include <cmath>

#include "base/debug/debug.h"
#include "base/startup/videomode.h"
#include "render/cameras/cameras.h"
#include "render/surfaces/surfaces.h"

namespace {

constexpr float SCREEN_ASPECT = 4.0f / 3;
constexpr VQ_Viewport WHOLE_TARGET = {{}, 0, 1, VQ_VIEWPORT_TYPE_FULL, 0, 0, 1, 1, nullptr};

/// What the camera draws on.
struct TARGET {
    float width, height;
    float aspect;   ///< Width over height of the picture; 0: its texels are square.
    float breadth;  ///< Of the screen: how many times it is as broad as one of 4:3.
};

/// How a view is enlarged and moved when only a part of it is drawn.
struct CROP {
    float scale, offset;
};

/// One side of the viewport, in pixels.
struct SIDE {
    float target;
    float start, size;
    float visibleStart, visibleSize;  ///< What lies on the target.

    // The last two members read those declared before them, so the order of declaration matters.
    // On 640 pixels, a start of -0.25 and a size of 0.5 give -160 and 320, of which 0 to 160 is
    // visible. Wholly outside, visibleSize is 0 or less.
    SIDE(float targetSize, float startFraction, float sizeFraction)
        : target(targetSize),
          start(std::nearbyint(targetSize * startFraction)),
          size(std::nearbyint(targetSize * sizeFraction)),
          visibleStart(std::max(start, 0.0f)),
          visibleSize(std::min(start + size, target) - visibleStart)
    {
    }
    // Stretches the visible part over the whole picture. For a view of 320 from -160 with 160
    // visible from 0, the scale is 2 and the offset -1: the view's middle moves to the left edge,
    // and its right edge stays.
    CROP crop(float viewStart, float viewSize) const
    {
        const float cut = viewSize - visibleSize;
        if (cut <= 0)
            return {1, 0};
        return {viewSize / visibleSize, (cut - 2 * (visibleStart - viewStart)) / visibleSize};
    }
};

TARGET getTarget(const VQ_Camera* camera)
{
    if (const VQ_SURFACE* surface = camera->surface)
        return {static_cast<float>(surface->desc.width), static_cast<float>(surface->desc.height), 0, 1};
    const auto width = static_cast<float>(VIDMODE_getBWidth()), height = static_cast<float>(VIDMODE_getBHeight());
    // A screen of 1920 by 1080 has a breadth of 1.33.
    return {width, height, SCREEN_ASPECT, width / height / SCREEN_ASPECT};
}

/// Cameras are set up for a picture of 4:3. A broader screen shows more at the sides, a narrower one above and below.
void fitToScreen(float breadth, MTX* projection)
{
    // A breadth of 1.33 shows a third more at the sides. A surface has breadth 1 and is left as it
    // is.
    if (breadth > 1)
        projection->m[0][0] /= breadth;
    else
        projection->m[1][1] *= breadth;
}

/// Both return false when the camera allows no projection.
bool makeOrthographic(const VQ_Camera* camera, MTX* out)
{
    const float nearClip = camera->nearClip, farClip = camera->farClip;
    // Equal distances would divide by zero below.
    if (nearClip == farClip)
        return false;
    *out = {{{1 / camera->orthoWidth, 0, 0, 0},
             {0, 1 / camera->orthoHeight, 0, 0},
             {0, 0, 1 / (farClip - nearClip), 0},
             {0, 0, nearClip / (nearClip - farClip), 1}}};
    return true;
}

bool makePerspective(const VQ_Camera* camera, float aspect, CROP x, CROP y, MTX* out)
{
    const float nearClip = camera->nearClip, farClip = camera->farClip;
    // The angle spans the full width, so half of it reaches the edge.
    const float slope = std::tan(camera->fovX / 2);
    if (nearClip == farClip || slope == 0)
        return false;
    // Brings depths to 0 at the near plane and 1 at the far one after the division: for 1 and 11,
    // q is 1.1, and depth 11 gives (12.1 - 1.1) / 11 = 1. The y offset is negated because pixels
    // count downwards.
    const float q = farClip / (farClip - nearClip);
    *out = {{{x.scale / slope, 0, 0, 0},
             {0, y.scale * aspect / slope, 0, 0},
             {x.offset, -y.offset, q, 1},
             {0, 0, -q * nearClip, 0}}};
    return true;
}

bool makeProjection(const VQ_Camera* camera, uint32_t viewportType, float targetAspect, const SIDE& x, const SIDE& y,
                    MTX* out)
{
    if (camera->mode & VQ_CAMERA_ORTHO)
        return makeOrthographic(camera, out);
    if (viewportType == VQ_VIEWPORT_TYPE_FULL) {
        // A viewport of full width and half height has a share of 2, so on the screen its aspect
        // is 8:3.
        const float share = x.size / x.target / (y.size / y.target);
        const float aspect = targetAspect == 0 ? x.size / y.size : share * targetAspect;
        return makePerspective(camera, aspect, x.crop(x.start, x.size), y.crop(y.start, y.size), out);
    }
    if (viewportType == VQ_VIEWPORT_TYPE_SURFACE) {
        const float aspect = targetAspect == 0 ? x.target / y.target : targetAspect;
        // The view spans the whole target here, so the viewport cuts its part out of that picture
        // instead of showing a smaller one.
        return makePerspective(camera, aspect, x.crop(0, x.target), y.crop(0, y.target), out);
    }
    DEBUG_require(viewportType == VQ_VIEWPORT_TYPE_SQUASH, "vp_type == VQ_VIEWPORT_TYPE_SQUASH",
                  "[VQ] Incorrect viewport type!");
    DEBUG_abortPrintf("[VQ] Squash viewport type not implemented yet!");
}

}  // namespace

void VQ_CAMERA_updateProjection(VQ_Camera* camera)
{
    // A new viewport rectangle, surface or screen size goes unnoticed unless the flag is raised.
    if (!(camera->flags & VQ_CAMERA_DIRTY))
        return;
    const TARGET target = getTarget(camera);
    const VQ_Viewport& viewport = camera->viewport ? *camera->viewport : WHOLE_TARGET;
    const SIDE x(target.width, viewport.x, viewport.width), y(target.height, viewport.y, viewport.height);
    // Less than one visible pixel leaves nothing to draw, and cropping would divide by zero or a
    // negative size.
    if (x.visibleSize < 1 || y.visibleSize < 1) {
        camera->flags |= VQ_CAMERA_EMPTY;
        MTX_identity(&camera->projection);
        return;
    }
    camera->flags &= ~VQ_CAMERA_EMPTY;
    // On failure the matrix hasn't been written to. VQ_CAMERA_UNUSABLE then keeps the message from
    // being repeated until a projection succeeds.
    if (makeProjection(camera, viewport.type, target.aspect, x, y, &camera->projection)) {
        // Orthographic sizes are taken as given, without fitting.
        if (!(camera->mode & VQ_CAMERA_ORTHO))
            fitToScreen(target.breadth, &camera->projection);
        camera->flags &= ~(VQ_CAMERA_DIRTY | VQ_CAMERA_UNUSABLE);
    } else if (!(camera->flags & VQ_CAMERA_UNUSABLE)) {
        DEBUG_printf("[VQ] Camera has no depth or no field of view, so its last projection stays\n");
        camera->flags |= VQ_CAMERA_UNUSABLE;
    }
}
