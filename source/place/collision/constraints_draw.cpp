// What the debug labels show of collision.
#include "base/debug/debug.h"
#include "collision/constraints.h"
#include "developer/dbg.h"
#include "render/debugdraw/plot.h"
#include "world/cell.h"

namespace {

DBG_COLOUR getColour(DRAW_COLOUR colour)
{
    const auto part = [&](uint32_t bit) { return static_cast<uint8_t>(colour & bit ? 255 : 0); };
    return {part(DRAW_RED), part(DRAW_GREEN), part(DRAW_BLUE)};
}

void drawBox(const CBox& box, DRAW_COLOUR colour)
{
    constexpr float MARKER = 0.3f;
    constexpr int EDGES[12][2] = {{0, 1}, {1, 2}, {2, 3}, {3, 0}, {4, 5}, {5, 6},
                                  {6, 7}, {7, 4}, {0, 4}, {1, 5}, {2, 6}, {3, 7}};
    VEC3 corners[8];
    box.GetCorners(corners);
    for (const auto& [from, to] : EDGES)
        DBG_drawLine(getColour(colour), corners[from], corners[to]);
    for (const VEC3& axis : box.orientation.row)
        DBG_drawLine(getColour(colour), box.position, box.position + axis * MARKER);
}

void drawCapsule(const CCapsule& capsule, float radius, DRAW_COLOUR colour)
{
    constexpr uint32_t SEGMENTS = 20;
    const VEC3 end = capsule.position + capsule.axis * capsule.length;
    CONSTRAINTS::DrawSphere(capsule.position, radius, SEGMENTS, colour);
    CONSTRAINTS::DrawSphere(end, radius, SEGMENTS, colour);
    DBG_drawLine(getColour(colour), capsule.position, end);
}

}  // namespace

void CONSTRAINTS::DrawSphere(const VEC3& centre, float radius, uint32_t segments, DRAW_COLOUR colour)
{
    const DBG_COLOUR bytes = getColour(colour);
    VQ_PLOT_setColour(bytes.r / 255.0f, bytes.g / 255.0f, bytes.b / 255.0f);
    VQ_PLOT_sphereNumSegments(centre, segments, radius);
}

void CONSTRAINTS::DrawPrimitive(const CPrimitive& primitive, DRAW_COLOUR colour, float inflate, DRAW_COLOUR inflated)
{
    constexpr uint32_t SEGMENTS = 6;
    if (primitive.kind == PrimitiveKind::Box) {
        drawBox(static_cast<const CBox&>(primitive), colour);
    } else if (primitive.kind == PrimitiveKind::Sphere) {
        const float radius = static_cast<const CSphere&>(primitive).radius;
        DrawSphere(primitive.position, radius, SEGMENTS, colour);
        if (inflate != 0)
            DrawSphere(primitive.position, radius * inflate, SEGMENTS, inflated);
    } else if (primitive.kind == PrimitiveKind::Capsule) {
        const auto& capsule = static_cast<const CCapsule&>(primitive);
        drawCapsule(capsule, capsule.radius, colour);
        if (inflate != 0)
            drawCapsule(capsule, capsule.radius * inflate, inflated);
    } else {
        DEBUG_abortPrintf("Unknown CPrimitive");
    }
}

void CONSTRAINTS::DrawPrimitives(const LOOSE_OBJECT& object, DRAW_COLOUR colour)
{
    for (const LOOSE_OBJECT::SHAPE& shape : object.shapes)
        DrawPrimitive(*shape.primitive, colour);
    if (object.bounds.primitive)
        DrawPrimitive(*object.bounds.primitive, DRAW_BLUE);
}

int32_t CONSTRAINTS::DrawPrimitives(std::span<const CELL_PRIMITIVE> primitives, float inflate, DRAW_COLOUR inflated)
{
    constexpr float COLOURS_A_MATERIAL = 0.07f;
    for (const auto& [shape, material] : primitives) {
        const auto colour = static_cast<uint32_t>(static_cast<float>(material->GetIndex()) * COLOURS_A_MATERIAL);
        DrawPrimitive(*shape, static_cast<DRAW_COLOUR>(colour & DRAW_WHITE), inflate, inflated);
    }
    return static_cast<int32_t>(primitives.size());
}

void CONSTRAINTS::DrawSegment(const CLineSegment& segment, DRAW_COLOUR colour)
{
    DBG_drawLine(getColour(colour), segment.position, segment.position + segment.segmentVector);
}

void CONSTRAINTS::DrawContact(const VEC3& point, const VEC3& normal, float depth, DRAW_COLOUR colour)
{
    constexpr float RADIUS = 0.0125f;
    constexpr uint32_t SEGMENTS = 4;
    DrawSphere(point, RADIUS, SEGMENTS, colour);
    DBG_drawLine(getColour(colour), point, point + normal * depth);
}

void CONSTRAINTS::DrawTriangle(const MeshInterface& mesh, uint32_t triangle, float lift, DRAW_COLOUR colour)
{
    const VEC3* corners[3];
    mesh.GetTriangle(triangle, corners);
    const VEC3 offset = mesh.triangles[triangle].GetNormal(mesh.vertices) * lift;
    for (int i = 0; i < 3; ++i)
        DBG_drawLine(getColour(colour), *corners[i] + offset, *corners[(i + 1) % 3] + offset);
}

void CONSTRAINTS::DrawMeshInterface(const MeshInterface& mesh)
{
    for (uint32_t triangle = 0; triangle < mesh.triangleCount; ++triangle)
        DrawTriangle(mesh, triangle, 0, DRAW_BLUE);
}
