/*
 * Ties a camera to a viewport and hands it out again. The camera's own viewport pointer must
 * already name this viewport before attaching, and must still do so when detaching. While a camera
 * is attached, the viewport holds one extra reference on itself.
 */
#include "base/debug/debug.h"
#include "render/cameras/cameras.h"

static bool isSetUpFor(const VQ_Camera* camera, const VQ_Viewport* viewport)
{
    return DEBUG_require(camera->viewport == viewport, "camera->getViewport() == this",
                         "[VQ] Camera is not setup to use this viewport!");
}

void VQ_VIEWPORT_init(VQ_Viewport* viewport, uint32_t type, float x, float y, float width, float height)
{
    viewport->minZ = 0;
    viewport->maxZ = 1;
    viewport->type = type;
    viewport->x = x;
    viewport->y = y;
    viewport->width = width;
    viewport->height = height;
    viewport->camera = nullptr;
}

void VQ_VIEWPORT_attachCamera(VQ_Viewport* viewport, VQ_Camera* camera)
{
    if (!isSetUpFor(camera, viewport))
        return;
    if (viewport->camera)
        DEBUG_abortPrintf("[VQ] No more cameras can be attached to this viewport!\n"
                          "You need to increase the VQ_MAX_CAMERAS_PER_VIEWPORT setting.");
    viewport->camera = camera;
    viewport->addRef();
}

void VQ_VIEWPORT_detachCamera(VQ_Viewport* viewport, VQ_Camera* camera)
{
    if (!isSetUpFor(camera, viewport))
        return;
    if (viewport->camera != camera)
        DEBUG_abortPrintf("[VQ] Camera was not attached to this viewport!");
    viewport->camera = nullptr;
    // This may be the last reference, so the viewport is not touched after it.
    viewport->release();
}

// Null when no camera is attached. Each call also marks the camera dirty, as the caller gets a
// pointer through which it can change it.
VQ_Camera* VQ_VIEWPORT_getCamera(VQ_Viewport* viewport)
{
    VQ_Camera* camera = viewport->camera;
    if (!camera)
        return nullptr;
    DEBUG_require(camera->viewport == viewport, "m_cameras[idx]->getViewport() == this",
                  "[VQ] Camera is not setup to use this viewport!");
    camera->flags |= VQ_CAMERA_DIRTY;
    return camera;
}
