// One box around many shapes. Furniture is thrown about in it, so it follows the largest shape.
#include <algorithm>
#include <cfloat>

#include "velomat/collision/geometry.h"
#include "velomat/collision/primitives.h"

/// A box that may stick out this far still counts as inside.
constexpr float CONTAINMENT_MARGIN = 0.01f;
// Applied once, after all merging, so it does not build up with the number of shapes.
constexpr float GROWTH = 1.05f;

static float Volume(const CBox& box)
{
    return 8 * box.halfExtents.x * box.halfExtents.y * box.halfExtents.z;
}

static bool Contains(const CBox& outer, const CBox& inner)
{
    // Both boxes are convex, so the inner one lies inside as soon as its eight corners do.
    CVector3 corners[8];
    inner.GetCorners(corners);
    const CVector3 limit = outer.halfExtents + CVector3{CONTAINMENT_MARGIN, CONTAINMENT_MARGIN, CONTAINMENT_MARGIN};
    return std::ranges::all_of(corners, [&](const CVector3& corner) {
        const CVector3 point = ToLocal(outer.orientation, corner - outer.position);
        return std::fabs(point.x) <= limit.x && std::fabs(point.y) <= limit.y && std::fabs(point.z) <= limit.z;
    });
}

/// The box's axes in the order that comes nearest to another frame's.
static CMatrix33 MatchAxes(CMatrix33 axes, const CMatrix33& frame)
{
    for (int i = 0; i < 2; ++i) {
        // The sign does not matter, since a box reaches equally far both ways along an axis.
        const auto likeness = [&](const CVector3& axis) { return std::fabs(dot(axis, frame.row[i])); };
        std::swap(axes.row[i], *std::ranges::max_element(axes.row, {}, likeness));
    }
    return axes;
}

/// Halfway between two orientations.
static CMatrix33 Blend(CMatrix33 a, CMatrix33 b)
{
    QUAT q = MatrixToQuaternion(a);
    const QUAT p = MatrixToQuaternion(b);
    // A quaternion and its negative are the same rotation. Flipping one when they point apart
    // makes the sum lie halfway along the shorter turn.
    const float side = q.x * p.x + q.y * p.y + q.z * p.z + q.w * p.w < 0 ? -1.0f : 1.0f;
    q = {q.x + side * p.x, q.y + side * p.y, q.z + side * p.z, q.w + side * p.w};
    QUAT_normalise(&q);
    return QuaternionToMatrix(q);
}

/// Makes the first box enclose the second too.
static void Merge(CBox* box, const CBox& other)
{
    // Only the larger box is tested for holding the smaller. If it does, it is the result as it
    // stands, without a blended orientation.
    if (Volume(other) > Volume(*box) ? Contains(other, *box) : Contains(*box, other)) {
        if (Volume(other) > Volume(*box))
            *box = other;
        return;
    }
    const CMatrix33 axes = Blend(box->orientation, MatchAxes(other.orientation, box->orientation));
    // Just a reference point to measure from; the true centre follows from the extremes below.
    const CVector3 centre = (box->position + other.position) * 0.5f;
    CVector3 corners[2][8];
    box->GetCorners(corners[0]);
    other.GetCorners(corners[1]);

    COORDINATES low = {FLT_MAX, FLT_MAX, FLT_MAX}, high = {-FLT_MAX, -FLT_MAX, -FLT_MAX};
    for (const auto& set : corners)
        for (const CVector3& corner : set) {
            const COORDINATES point = ByAxis(ToLocal(axes, corner - centre));
            for (int i = 0; i < 3; ++i) {
                low[i] = std::min(low[i], point[i]);
                high[i] = std::max(high[i], point[i]);
            }
        }
    box->orientation = axes;
    // Extremes of -1 and 3 along an axis give a half extent of 2 and move the centre by 1.
    // halfDiagonal is not brought up to date here, which BoxBoxContacts allows for.
    box->halfExtents = ToVector((high - low) * 0.5f);
    box->position = centre + ToWorld(axes, ToVector((high + low) * 0.5f));
}

/// The box of a single shape; false for segments, which take no part.
static bool Convert(const CPrimitive& primitive, CBox* box, float* measure)
{
    if (primitive.kind == PrimitiveKind::Box) {
        *box = static_cast<const CBox&>(primitive);
    } else if (primitive.kind == PrimitiveKind::Sphere) {
        const float size = 2 * static_cast<const CSphere&>(primitive).radius;
        *box = CBox(primitive.position, {size, size, size});
    } else if (primitive.kind == PrimitiveKind::Capsule) {
        const auto& capsule = static_cast<const CCapsule&>(primitive);
        // The length covers the core alone, so each round end adds a radius: length 0.5 and radius
        // 0.1 give 0.7.
        const float size = 2 * capsule.radius;
        *box = CBox(primitive.position, {size, size, capsule.length + size});
        box->orientation = primitive.orientation;
    } else {
        return false;
    }
    *measure = Volume(*box);
    return true;
}

// Works in two passes: the first finds the shape with the largest volume and starts from its box,
// the second merges the others in. Small shapes that already fit then leave its axes untouched. Of
// equal volumes the first wins.
void CBox::Enclose(const CPrimitive* const* primitives, int32_t count)
{
    int32_t largest = -1;
    // Starts below zero so that a flat box, with a volume of 0, can be chosen too.
    float most = -FLT_MAX, measure;
    CBox box({}, {});
    for (int32_t i = 0; i < count; ++i)
        if (Convert(*primitives[i], &box, &measure) && measure > most) {
            largest = i;
            most = measure;
            *this = box;
        }
    // The order of the array matters here, because each merge may turn the box that the next one
    // is tested against.
    for (int32_t i = 0; i < count; ++i)
        if (i != largest && Convert(*primitives[i], &box, &measure))
            Merge(this, box);
    halfExtents *= GROWTH;
}
