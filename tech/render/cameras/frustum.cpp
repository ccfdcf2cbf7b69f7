#include "render/cameras/frustum.h"

#include <initializer_list>

#include "render/cameras/cameras.h"

namespace {

/// The camera's place in the world.
struct PLACEMENT {
    VEC3 right, up, forward, position;

    explicit PLACEMENT(const MTX& matrix)
        : right(row(matrix, 0)), up(row(matrix, 1)), forward(row(matrix, 2)), position(row(matrix, 3))
    {
    }
    static VEC3 row(const MTX& matrix, int index)
    {
        const float* m = matrix.m[index];
        return {m[0], m[1], m[2]};
    }
};

/// What the projection shows at unit depth, along the camera's right and up. An orthographic camera sees it at all
/// depths. The projections of lights are mirrored: their window's left lies on the right, or its top below its bottom.
struct WINDOW {
    float left, right, bottom, top;

    WINDOW(const VQ_Camera* camera, const MTX* projection)
    {
        const auto& m = projection->m;
        const float size = camera->mode & VQ_CAMERA_HALF_WINDOW ? 0.5f : 1.0f;
        const float x = size / m[0][0], y = size / m[1][1];
        left = x * (m[2][0] - 1);
        right = x * (m[2][0] + 1);
        bottom = y * (-1 - m[2][1]);
        top = y * (1 - m[2][1]);
    }
};

VEC4 planeThrough(const VEC3& point, const VEC3& normal)
{
    return {normal.x, normal.y, normal.z, -dot(normal, point)};
}

void buildPerspectiveSides(const PLACEMENT& place, const WINDOW& window, VEC4* planes)
{
    const auto towards = [&](float x, float y) { return x * place.right + y * place.up + place.forward; };
    const VEC3 topRight = towards(window.right, window.top), topLeft = towards(window.left, window.top);
    const VEC3 bottomRight = towards(window.right, window.bottom), bottomLeft = towards(window.left, window.bottom);
    const auto planeOf = [&](const VEC3& a, const VEC3& b) {
        VEC3 normal = cross(a, b);
        VEC3_normalise(&normal, &normal);
        return planeThrough(place.position, normal);
    };
    planes[VQ_PLANE_RIGHT] = planeOf(topRight, bottomRight);
    planes[VQ_PLANE_LEFT] = planeOf(bottomLeft, topLeft);
    planes[VQ_PLANE_TOP] = planeOf(topLeft, topRight);
    planes[VQ_PLANE_BOTTOM] = planeOf(bottomRight, bottomLeft);
}

/// Only cameras with the projection of a light meet the tests below. Its window's bottom lies on top.
void buildOrthographicSides(const PLACEMENT& place, const WINDOW& window, VEC4* planes)
{
    planes[VQ_PLANE_RIGHT] = planeThrough(place.position + window.left * place.right, -place.right);
    planes[VQ_PLANE_LEFT] = planeThrough(place.position + window.right * place.right, place.right);
    planes[VQ_PLANE_TOP] = planeThrough(place.position + window.bottom * place.up, place.up);
    planes[VQ_PLANE_BOTTOM] = planeThrough(place.position + window.top * place.up, -place.up);
}

}  // namespace

void VQ_FRUSTUM_build(const MTX* cameraMatrix, const VQ_Camera* camera, const MTX* projection, VQ_FRUSTUM* out)
{
    const PLACEMENT place(*cameraMatrix);
    const WINDOW window(camera, projection);
    if (camera->mode & VQ_CAMERA_ORTHO)
        buildOrthographicSides(place, window, out->planes);
    else
        buildPerspectiveSides(place, window, out->planes);

    const auto ahead = [&](float distance) { return place.position + distance * place.forward; };
    out->planes[VQ_PLANE_NEAR] = planeThrough(ahead(camera->nearClip), -place.forward);
    out->planes[VQ_PLANE_FAR] = planeThrough(ahead(camera->farClip), place.forward);
    out->planes[VQ_PLANE_FOG] = planeThrough(ahead(camera->fogStart), place.forward);
}

uint32_t VQ_FRUSTUM_outcode(const VQ_Camera* camera, const VEC3* point)
{
    constexpr VQ_FRUSTUM_PLANE PLANES[] = {VQ_PLANE_TOP,  VQ_PLANE_BOTTOM, VQ_PLANE_FAR,
                                           VQ_PLANE_NEAR, VQ_PLANE_RIGHT,  VQ_PLANE_LEFT};
    uint32_t code = 0, bit = 1;
    for (const VQ_FRUSTUM_PLANE index : PLANES) {
        const VEC4& plane = camera->frustum.planes[index];
        if (plane.x * point->x + plane.y * point->y + plane.z * point->z + plane.w > 0)
            code |= bit;
        bit <<= 1;
    }
    return code;
}

bool VQ_FRUSTUM_testBox(const VQ_Camera* camera, const VEC3 corners[8])
{
    uint32_t shared = ~0u;
    for (int i = 0; i < 8 && shared; ++i)
        shared &= VQ_FRUSTUM_outcode(camera, &corners[i]);
    return !shared;
}

bool VQ_CAMERA_testCamera(const VQ_Camera* a, const VQ_Camera* b)
{
    return VQ_FRUSTUM_testBox(b, a->corners);
}

void VQ_CAMERA_computeCorners(VQ_Camera* camera)
{
    VQ_CAMERA_updateProjection(camera);
    const PLACEMENT place(camera->matrix);
    const WINDOW window(camera, &camera->projection);
    VEC3* corner = camera->corners;
    for (const float depth : {camera->nearClip, camera->farClip}) {
        const VEC3 centre = place.position + depth * place.forward;
        const float size = camera->mode & VQ_CAMERA_ORTHO ? 1 : depth;
        for (const float y : {window.top, window.bottom})
            for (const float x : {window.left, window.right})
                *corner++ = centre + size * (x * place.right + y * place.up);
    }
}
