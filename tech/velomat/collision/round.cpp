// Pairs of which one shape is a sphere, and two capsules.
#include "velomat/collision/geometry.h"
#include "velomat/collision/pairs.h"

bool SphereSphereContact(const CSphere& a, const CSphere& b, CONTACT_POINT* contact)
{
    const CVector3 offset = a.position - b.position;
    const float reach = a.radius + b.radius;
    // Spheres that just touch do not count, which also keeps a reach of 0 from the division below.
    if (dot(offset, offset) >= reach * reach)
        return false;
    const float distance = VEC3_normalise(&offset, &contact->normal);
    contact->depth = reach - distance;
    // Splits the line between the centres by the radii, so the point lies inside both spheres.
    // With radii 3 for a and 1 for b and centres 3 apart, it is 0.75 from b and the depth is 1.
    contact->point = b.position + offset * (b.radius / reach);
    return true;
}

/// The face that is nearest to a point inside the box.
static void LeaveBox(const CBox& box, const CSphere& sphere, const COORDINATES& centre, CONTACT_POINT* contact)
{
    const COORDINATES half = ByAxis(box.halfExtents);
    // How far the sphere must move to leave through this axis's nearer face. With half extents (1,
    // 2, 3), centre (0.5, 0, 0) and radius 0.25 the depths are 0.75, 2.25 and 3.25: it leaves
    // through +x, and the normal is -x, from the sphere towards the box.
    const auto depth = [&](int axis) { return half[axis] - std::fabs(centre[axis]) + sphere.radius; };
    const float x = depth(0), y = depth(1), z = depth(2);
    const int axis = x < y && x < z ? 0 : y < x && y < z ? 1 : 2;
    const float side = SignOf(centre[axis]);

    COORDINATES point = centre;
    point[axis] = side * half[axis];
    *contact = {box.position + ToWorld(box.orientation, ToVector(point)), depth(axis),
                box.orientation.row[axis] * -side};
}

bool BoxSphereContact(const CBox& box, const CSphere& sphere, CONTACT_POINT* contact)
{
    const CVector3 centre = ToLocal(box.orientation, sphere.position - box.position), &half = box.halfExtents;
    const CVector3 nearest = {std::min(std::max(centre.x, -half.x), half.x),
                              std::min(std::max(centre.y, -half.y), half.y),
                              std::min(std::max(centre.z, -half.z), half.z)};
    const CVector3 offset = nearest - centre;
    const float square = dot(offset, offset);
    if (square > sphere.radius * sphere.radius)
        return false;
    // Clamping leaves a centre inside the box unchanged, so the offset is exactly 0 and has no
    // direction to normalise.
    if (square == 0) {
        LeaveBox(box, sphere, ByAxis(centre), contact);
        return true;
    }
    const float distance = std::sqrt(square);
    *contact = {box.position + ToWorld(box.orientation, nearest), sphere.radius - distance,
                ToWorld(box.orientation, offset * (1 / distance))};
    return true;
}

bool CapsuleSphereContact(const CCapsule& capsule, const CSphere& sphere, CONTACT_POINT* contact)
{
    const float along = dot(capsule.axis, sphere.position - capsule.position);
    const CVector3 core = capsule.position + capsule.axis * std::min(std::max(along, 0.0f), capsule.length);
    const CVector3 offset = core - sphere.position;
    const float reach = capsule.radius + sphere.radius;
    if (dot(offset, offset) > reach * reach)
        return false;
    contact->depth = reach - VEC3_normalise(&offset, &contact->normal);
    // Uses the normal that the line above writes. It points from the sphere to the core, so
    // stepping back by the radius reaches the capsule's surface.
    contact->point = core - contact->normal * capsule.radius;
    return true;
}

/// From the core of b to that of a, where they are closest.
static CVector3 BetweenCores(const CCapsule& a, const CCapsule& b, CVector3* onA)
{
    float s, t;
    // With b first, parallel cores use the closest pair nearest to b's start; swapping them would
    // move the contact.
    ClosestPoints({b.position, b.axis, b.length}, {a.position, a.axis, a.length}, &s, &t);
    *onA = a.position + a.axis * t;
    return *onA - (b.position + b.axis * s);
}

bool CapsuleCapsuleContact(const CCapsule& a, const CCapsule& b, CONTACT_POINT* contact)
{
    const float reach = a.radius + b.radius;
    // Endless lines are never farther apart than the cores on them, so this drops no touching
    // pair. Parallel axes give a gap of 0 and go on to the full test.
    if (LinesPassFarther(a.position, a.axis, b.position, b.axis, reach))
        return false;
    CVector3 onA;
    const CVector3 offset = BetweenCores(a, b, &onA);
    if (dot(offset, offset) > reach * reach)
        return false;
    contact->depth = reach - VEC3_normalise(&offset, &contact->normal);
    contact->point = onA - contact->normal * a.radius;
    return true;
}

bool CapsuleCapsuleOverlap(const CCapsule& a, const CCapsule& b)
{
    const float reach = a.radius + b.radius;
    if (LinesPassFarther(a.position, a.axis, b.position, b.axis, reach))
        return false;
    CVector3 onA;
    const CVector3 offset = BetweenCores(a, b, &onA);
    // A distance equal to the reach counts, as in CapsuleCapsuleContact; the two must keep the
    // same limit to agree.
    return dot(offset, offset) <= reach * reach;
}
