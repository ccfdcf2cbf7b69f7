/*
 * Derives the planes and corners of a view volume and tests points, boxes and other volumes
 * against them. The window is read back from the finished projection, so the planes follow
 * whatever cropping and fitting went into it. The tests use the planes stored in the camera, so
 * VQ_CAMERA_update must come before them.
 */
#include "render/cameras/frustum.h"

#include <initializer_list>

#include "render/cameras/cameras.h"
#include "render/cameras/distances.h"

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

    // Solves for the places that land on the picture's edges: y * m[1][1] + m[2][1] = 1 gives the
    // top. The view mirrors x, so the shift m[2][0] counts the other way round. With m[0][0] = 2
    // and no shift, left is -0.5 and right 0.5.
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

// Each side holds the camera's position and the directions to two corners of the window. The order
// of the two turns the normal outwards: for a window from -1 to 1, the right side's normal leans
// right and backwards. Swapped, it would point into the view.
void buildPerspectiveSides(const PLACEMENT& place, const WINDOW& window, VQ_FRUSTUM* out)
{
    const auto towards = [&](float x, float y) { return x * place.right + y * place.up + place.forward; };
    const VEC3 topRight = towards(window.right, window.top), topLeft = towards(window.left, window.top);
    const VEC3 bottomRight = towards(window.right, window.bottom), bottomLeft = towards(window.left, window.bottom);
    const auto setSide = [&](VQ_FRUSTUM_PLANE index, const VEC3& a, const VEC3& b) {
        VEC3 normal = cross(a, b);
        // Unit length makes the results distances, which the sphere tests compare with a radius.
        VEC3_normalise(&normal, &normal);
        out->SetPlane(index, place.position, normal);
    };
    setSide(VQ_PLANE_RIGHT, topRight, bottomRight);
    setSide(VQ_PLANE_LEFT, bottomLeft, topLeft);
    setSide(VQ_PLANE_TOP, topLeft, topRight);
    setSide(VQ_PLANE_BOTTOM, bottomRight, bottomLeft);
}

/// Only cameras with the projection of a light meet the tests below. Its window's bottom lies on top.
void buildOrthographicSides(const PLACEMENT& place, const WINDOW& window, VQ_FRUSTUM* out)
{
    out->SetPlane(VQ_PLANE_RIGHT, place.position + window.left * place.right, -place.right);
    out->SetPlane(VQ_PLANE_LEFT, place.position + window.right * place.right, place.right);
    out->SetPlane(VQ_PLANE_TOP, place.position + window.bottom * place.up, place.up);
    out->SetPlane(VQ_PLANE_BOTTOM, place.position + window.top * place.up, -place.up);
}

}  // namespace

void VQ_FRUSTUM::SetPlane(VQ_FRUSTUM_PLANE index, const VEC3& point, const VEC3& normal)
{
    x[index] = normal.x;
    y[index] = normal.y;
    z[index] = normal.z;
    // Makes the result 0 on the plane: with normal (0, 0, 1) through z = 5, w is -5, and a point
    // at z = 8 gives 3, outside.
    w[index] = -dot(normal, point);
}

void VQ_FRUSTUM_build(const MTX* cameraMatrix, const VQ_Camera* camera, const MTX* projection, VQ_FRUSTUM* out)
{
    const PLACEMENT place(*cameraMatrix);
    const WINDOW window(camera, projection);
    if (camera->mode & VQ_CAMERA_ORTHO)
        buildOrthographicSides(place, window, out);
    else
        buildPerspectiveSides(place, window, out);

    // The forward row serves as a normal without being normalised, so the matrix needs rows of
    // unit length.
    const auto ahead = [&](float distance) { return place.position + distance * place.forward; };
    out->SetPlane(VQ_PLANE_NEAR, ahead(camera->nearClip), -place.forward);
    out->SetPlane(VQ_PLANE_FAR, ahead(camera->farClip), place.forward);
    out->SetPlane(VQ_PLANE_FOG, ahead(camera->fogStart), place.forward);
}

// A point exactly on a plane gives 0 and doesn't count as outside.
uint32_t VQ_FRUSTUM_outcode(const VQ_Camera* camera, const VEC3* point)
{
    return VQ_DISTANCES(camera->frustum, *point).Above(0);
}

bool VQ_FRUSTUM_testBox(const VQ_Camera* camera, const VEC3 corners[8])
{
    return VQ_SM_testBox(corners, camera) != VQ_OUTSIDE;
}

// Outside is certain when all corners lie beyond the same plane. If four have code 1 and four code
// 16, no bit is common and the answer is crossing, even if the box misses the view.
VQ_VISIBLE VQ_SM_testBox(const VEC3 corners[8], const VQ_Camera* camera)
{
    uint32_t all = VQ_SIDES_OF_VIEW, any = 0;
    for (int i = 0; i < 8; ++i) {
        const uint32_t code = VQ_FRUSTUM_outcode(camera, &corners[i]);
        all &= code;
        any |= code;
    }
    return all ? VQ_OUTSIDE : any ? VQ_CROSSING : VQ_INSIDE;
}

// With fog from 10, a sphere at depth 9 with radius 2 gives -1 >= -2, so it is touched. Whether
// VQ_CAMERA_FOG is set isn't looked at.
bool VQ_CAMERA_testExtraPlane(const VQ_Camera* camera, const VEC3* centre, float radius)
{
    const VEC4 plane = camera->frustum.GetPlane(VQ_PLANE_FOG);
    return dot({plane.x, plane.y, plane.z}, *centre) + plane.w >= -radius;
}

// Needs VQ_CAMERA_computeCorners for a and VQ_CAMERA_update for b beforehand.
bool VQ_CAMERA_testCamera(const VQ_Camera* a, const VQ_Camera* b)
{
    return VQ_FRUSTUM_testBox(b, a->corners);
}

// The near four come first, then the far four, each as top left, top right, bottom left, bottom
// right of the window.
void VQ_CAMERA_computeCorners(VQ_Camera* camera)
{
    VQ_CAMERA_updateProjection(camera);
    const PLACEMENT place(camera->matrix);
    const WINDOW window(camera, &camera->projection);
    VEC3* corner = camera->corners;
    for (const float depth : {camera->nearClip, camera->farClip}) {
        const VEC3 centre = place.position + depth * place.forward;
        // A perspective window grows with depth: a right edge of 0.5 lies at 5 when the depth is
        // 10.
        const float size = camera->mode & VQ_CAMERA_ORTHO ? 1 : depth;
        for (const float y : {window.top, window.bottom})
            for (const float x : {window.left, window.right})
                *corner++ = centre + size * (x * place.right + y * place.up);
    }
}
