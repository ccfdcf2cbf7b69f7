/*
 * Makes the random shapes for the collision tests and measures distances between them in a simple
 * way that does not call Collide or Overlaps, so that it can serve as a check on them. make places
 * a shape through a body; gapBetween walks along the core of the round shape and calls distanceTo
 * at each point it tries.
 */
#include "tests/tech/velomat/collision/shapes.h"
#include "velomat/body.h"

std::unique_ptr<CPrimitive> ANY_SHAPE::make(PrimitiveKind kind, const CVector3& centre, const CMatrix33& axes)
{
    std::unique_ptr<CPrimitive> shape;
    if (kind == PrimitiveKind::Box)
        shape = std::make_unique<CBox>(centre, CVector3{number(0.2f, 2), number(0.2f, 2), number(0.2f, 2)});
    else if (kind == PrimitiveKind::Sphere)
        shape = std::make_unique<CSphere>(centre, number(0.05f, 0.8f), nullptr);
    else if (kind == PrimitiveKind::Capsule)
        shape = std::make_unique<CCapsule>(centre, number(0.05f, 0.5f), number(0, 2), nullptr);
    else
        return std::make_unique<CLineSegment>(centre, axes.row[2], number(0, 4));
    // Placing by a body centres a capsule's core on the centre. A segment has returned already: it
    // starts at the centre and runs along the third axis.
    CRigidBody place;
    place.position = centre;
    place.rotation = axes;
    shape->TakeBodyPosition(place);
    return shape;
}

float distanceTo(const CPrimitive& shape, const CVector3& point)
{
    const CVector3 offset = point - shape.position;
    if (shape.kind == PrimitiveKind::Sphere)
        return VEC3_length(&offset) - static_cast<const CSphere&>(shape).radius;
    if (shape.kind == PrimitiveKind::Capsule) {
        const auto& capsule = static_cast<const CCapsule&>(shape);
        const CLineSegment core(capsule.position, capsule.axis, capsule.length);
        return std::sqrt(core.DistanceSquaredToPoint(point)) - capsule.radius;
    }
    const CVector3 local = ToLocal(shape.orientation, offset), half = static_cast<const CBox&>(shape).halfExtents;
    // What sticks out beyond each half size: with halves of 1, a point at (1.3, 0.4, -1.4) gives
    // (0.3, 0, 0.4) and a distance of 0.5.
    const CVector3 beyond = {std::max(std::fabs(local.x) - half.x, 0.0f), std::max(std::fabs(local.y) - half.y, 0.0f),
                             std::max(std::fabs(local.z) - half.z, 0.0f)};
    return VEC3_length(&beyond);
}

/// By trying: along a core the distance has one lowest place.
float gapBetween(const CPrimitive& shape, const CPrimitive& round)
{
    // For a sphere this stays zero, so the search tries the same point each time.
    CVector3 way = {};
    float radius = 0, low = 0, high = 1;
    if (round.kind == PrimitiveKind::Sphere)
        radius = static_cast<const CSphere&>(round).radius;
    else if (round.kind == PrimitiveKind::Segment)
        way = static_cast<const CLineSegment&>(round).segmentVector;
    else if (round.kind == PrimitiveKind::Capsule) {
        const auto& capsule = static_cast<const CCapsule&>(round);
        way = capsule.axis * capsule.length;
        radius = capsule.radius;
    }
    const auto distance = [&](float t) { return distanceTo(shape, round.position + way * t); };
    // Each round drops a third of the range, so 40 rounds leave about a ten-millionth of the core.
    // On equal distances a lowest place still lies at or after a, so raising low does not lose it.
    for (int i = 0; i < 40; ++i) {
        const float a = low + (high - low) / 3, b = high - (high - low) / 3;
        if (distance(a) < distance(b))
            high = b;
        else
            low = a;
    }
    // With the core inside a box the distance is 0, so the result is then -radius, however deep
    // the core lies.
    return distance(low) - radius;
}
