// What programs read, computed from what was set.
#include "device.h"
#include <bit>
#include <cmath>
#include <d3dx9.h>

namespace direct3d {

static ROW asRow(const D3DCOLORVALUE& colour)
{
    return {colour.r, colour.g, colour.b, colour.a};
}
// A D3DCOLOR holds alpha, red, green and blue from the highest byte down: 0xFF0080FF becomes {0,
// 0.502, 1, 1}.
ROW asRow(D3DCOLOR colour)
{
    const auto channel = [&](int shift) { return static_cast<float>(colour >> shift & 0xFF) / 255; };
    return {channel(16), channel(8), channel(0), channel(24)};
}

// Direct3D multiplies a row vector by the matrix, so a point's dot product with one column gives
// one coordinate.
static ROW getColumn(const D3DMATRIX& matrix, int column)
{
    return {matrix.m[0][column], matrix.m[1][column], matrix.m[2][column], matrix.m[3][column]};
}

/// In the order in which the program multiplies for its own vertex programs, so that both place a vertex alike.
static PROJECTION_VALUES describeProjection(const DEVICE_STATE& state)
{
    D3DMATRIX product;
    D3DXMatrixMultiply(&product, &state.world, &state.view);
    D3DXMatrixMultiply(&product, &product, &state.projection);
    return {{getColumn(product, 0), getColumn(product, 1), getColumn(product, 2), getColumn(product, 3)}};
}

static ROW cross(const float a[4], const float b[4], float scale)
{
    return {(a[1] * b[2] - a[2] * b[1]) * scale, (a[2] * b[0] - a[0] * b[2]) * scale,
            (a[0] * b[1] - a[1] * b[0]) * scale, 0};
}

/// Normals go through the inverse of the matrix that moves points: they stay upright on scaled objects.
static CAMERA_VALUES describeCamera(const DEVICE_STATE& state)
{
    D3DMATRIX product;
    D3DXMatrixMultiply(&product, &state.world, &state.view);
    const auto& rows = product.m;
    const ROW volume = cross(rows[1], rows[2], 1);
    const float determinant = rows[0][0] * volume.x + rows[0][1] * volume.y + rows[0][2] * volume.z;
    // An object flattened to a plane has determinant 0 and no inverse; its normals become 0
    // instead of infinite.
    const float scale = determinant ? 1 / determinant : 0;
    // The cross products over the determinant are the rows of the inverse's transpose. An x scale
    // of 2 gives a determinant of 2 and halves a normal's x, where a point's x doubles.
    const ROW x = cross(rows[1], rows[2], scale), y = cross(rows[2], rows[0], scale),
              z = cross(rows[0], rows[1], scale);
    return {.columns = {getColumn(product, 0), getColumn(product, 1), getColumn(product, 2)},
            .normalColumns = {{x.x, y.x, z.x, 0}, {x.y, y.y, z.y, 0}, {x.z, y.z, z.z, 0}}};
}

static LIGHT_VALUES describeLight(const D3DLIGHT9& light, const D3DMATRIX& view)
{
    const bool isPoint = light.Type == D3DLIGHT_POINT;
    // Direct3D's direction is the way the light travels, and the position's row holds the way
    // back: (0, -1, 0) becomes (0, 1, 0). Every type but a point light is handled like this.
    const D3DVECTOR toLight = {-light.Direction.x, -light.Direction.y, -light.Direction.z};
    const D3DVECTOR place = isPoint ? light.Position : toLight;
    // Only a place moves with the view's translation; a direction is merely turned.
    const auto inCameraSpace = [&](int axis) {
        return place.x * view.m[0][axis] + place.y * view.m[1][axis] + place.z * view.m[2][axis] +
               (isPoint ? view.m[3][axis] : 0);
    };
    // Factors 1, 0, 0 and an endless range leave a distant light undimmed.
    return {
        .diffuse = asRow(light.Diffuse),
        .specular = asRow(light.Specular),
        .ambient = asRow(light.Ambient),
        .position = {inCameraSpace(0), inCameraSpace(1), inCameraSpace(2), isPoint ? 1.0f : 0.0f},
        .attenuation = isPoint ? ROW{light.Attenuation0, light.Attenuation1, light.Attenuation2, light.Range}
                               : ROW{1, 0, 0, INFINITY},
    };
}

/// A program takes the same time for each light, and most models have black ones.
static bool isBlack(const D3DLIGHT9& light)
{
    const auto isZero = [](const D3DCOLORVALUE& colour) { return colour.r == 0 && colour.g == 0 && colour.b == 0; };
    return isZero(light.Diffuse) && isZero(light.Specular) && isZero(light.Ambient);
}

static LIGHTING_VALUES describeLighting(const DEVICE_STATE& state)
{
    LIGHTING_VALUES values = {
        .diffuse = asRow(state.material.Diffuse),
        .ambient = asRow(state.material.Ambient),
        .specular = asRow(state.material.Specular),
        .emissive = asRow(state.material.Emissive),
        .globalAmbient = asRow(state.render[D3DRS_AMBIENT]),
        .power = state.material.Power,
    };
    int count = 0;
    // Lights that are on and not black are packed to the front: with 0 and 2 lit, they land in
    // slots 0 and 1 and the count is 2. The slots after them stay zero.
    for (UINT i = 0; i < LIGHT_COUNT; ++i) {
        if (state.areLightsOn[i] && !isBlack(state.lights[i]))
            values.lights[count++] = describeLight(state.lights[i], state.view);
    }
    values.lightCount = static_cast<float>(count);
    return values;
}

static PIXEL_VALUES describePixel(const DEVICE_STATE& state)
{
    // Render states are whole numbers that carry these floats bit for bit; a numeric conversion
    // would turn 1.0 into 1065353216.
    const float start = std::bit_cast<float>(state.render[D3DRS_FOGSTART]);
    const float end = std::bit_cast<float>(state.render[D3DRS_FOGEND]);
    // A start of 10 and an end of 50 give a scale of 0.025; equal ones would divide by 0. A zero
    // in the projection's [2][3] means that w does not depend on z, as in a parallel projection.
    return {
        .textureFactor = asRow(state.render[D3DRS_TEXTUREFACTOR]),
        .fogColour = asRow(state.render[D3DRS_FOGCOLOR]),
        .fogEnd = end,
        .fogScale = end == start ? 1e30f : 1 / (end - start),  // A wall of fog.
        .fogByDepth = state.projection.m[2][3] == 0 ? 1.0f : 0.0f,
        .alphaReference = static_cast<float>(state.render[D3DRS_ALPHAREF] & 0xFF),
    };
}

// Fills only the union's member that belongs to the group, so the caller must read that same one.
void describeValues(const DEVICE_STATE& state, UNIFORM_GROUP group, UNIFORM_VALUES* values)
{
    const D3DVIEWPORT9& viewport = state.viewport;
    switch (group) {
    case GROUP_VIEWPORT:
        values->viewport = VIEWPORT_VALUES(viewport.X, viewport.Y, viewport.Width, viewport.Height);
        break;
    case GROUP_PROJECTION:
        values->projection = describeProjection(state);
        break;
    case GROUP_CAMERA:
        values->camera = describeCamera(state);
        break;
    case GROUP_COORDINATES:
        // Copied bit for bit, with no exchange of rows and columns; bit_cast compiles only while
        // both types have the same size.
        values->coordinates = std::bit_cast<COORDINATES_VALUES>(state.coordinates);
        break;
    case GROUP_LIGHTING:
        values->lighting = describeLighting(state);
        break;
    case GROUP_CONSTANTS:
        values->constants = state.constants;
        break;
    default:
        values->pixel = describePixel(state);
        break;
    }
}

}  // namespace direct3d
