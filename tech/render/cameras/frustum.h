/// What a camera can see: planes in the world whose normals point out of the view volume.
#pragma once
#include <cstdint>

#include "base/maths/maths.h"

struct VQ_Camera;

/// Of an orthographic camera, the planes Right and Left have changed places.
enum VQ_FRUSTUM_PLANE : uint32_t {
    VQ_PLANE_RIGHT,
    VQ_PLANE_LEFT,
    VQ_PLANE_NEAR,
    VQ_PLANE_TOP,
    VQ_PLANE_BOTTOM,
    VQ_PLANE_FAR,
    VQ_PLANE_FOG,  ///< Where fog begins; the tests below leave it out.
    VQ_PLANES
};
struct VQ_FRUSTUM {
    VEC4 planes[VQ_PLANES];  ///< A point is outside when dot(normal, point) + w > 0.
};

void VQ_FRUSTUM_build(const MTX* cameraMatrix, const VQ_Camera* camera, const MTX* projection, VQ_FRUSTUM* out);
/// Bits of the planes that the point is outside of: top, bottom, far, near, right, left.
uint32_t VQ_FRUSTUM_outcode(const VQ_Camera* camera, const VEC3* point);
bool VQ_FRUSTUM_testBox(const VQ_Camera* camera, const VEC3 corners[8]);  ///< False: certainly out of view.
bool VQ_CAMERA_testCamera(const VQ_Camera* a, const VQ_Camera* b);        ///< Whether b may see a's view volume.
