/// What a camera can see: planes in the world whose normals point out of the view volume. A point is outside a plane
/// when dot(normal, point) + w > 0.
#pragma once
#include <cstdint>

#include "base/maths/maths.h"

struct VQ_Camera;

/// In the order of the bits that VQ_FRUSTUM_outcode returns. Of an orthographic camera, Right and Left have changed
/// places.
enum VQ_FRUSTUM_PLANE : uint32_t {
    VQ_PLANE_TOP,
    VQ_PLANE_BOTTOM,
    VQ_PLANE_FAR,
    VQ_PLANE_NEAR,
    VQ_PLANE_RIGHT,
    VQ_PLANE_LEFT,
    VQ_PLANE_FOG,  ///< Where fog begins; only VQ_CAMERA_testExtraPlane looks at it.
};
constexpr uint32_t VQ_SIDES_OF_VIEW = 0x3F;  ///< The bits of all but the fog plane.

/// The planes side by side, so that a point is tested against all of them at once.
struct VQ_FRUSTUM {
    float x[8], y[8], z[8], w[8];

    VEC4 GetPlane(VQ_FRUSTUM_PLANE index) const { return {x[index], y[index], z[index], w[index]}; }
    void SetPlane(VQ_FRUSTUM_PLANE index, const VEC3& point, const VEC3& normal);
};

enum VQ_VISIBLE : uint32_t { VQ_OUTSIDE, VQ_INSIDE, VQ_CROSSING };

void VQ_FRUSTUM_build(const MTX* cameraMatrix, const VQ_Camera* camera, const MTX* projection, VQ_FRUSTUM* out);
uint32_t VQ_FRUSTUM_outcode(const VQ_Camera* camera, const VEC3* point);  ///< A bit for each plane it is outside of.
bool VQ_FRUSTUM_testBox(const VQ_Camera* camera, const VEC3 corners[8]);  ///< False: certainly out of view.
bool VQ_CAMERA_testCamera(const VQ_Camera* a, const VQ_Camera* b);        ///< Whether b may see a's view volume.

// ---- For scene managers ----
VQ_VISIBLE VQ_SM_testBox(const VEC3 corners[8], const VQ_Camera* camera);
bool VQ_CAMERA_testExtraPlane(const VQ_Camera* camera, const VEC3* centre, float radius);  ///< Whether fog touches it.
