// What a shot or a line of sight meets. Most calls miss, so they end before any square root.
#include "velomat/collision/geometry.h"
#include "velomat/collision/pairs.h"

// A separating axis test in the box's own axes, with half vectors measured from the middle of the
// segment. The three face directions come first, then the cross products of the box's axes with
// the segment. Touching counts as overlap, and a segment without length is tested as a point.
bool BoxSegmentOverlap(const CBox& box, const CLineSegment& segment)
{
    const CVector3 half = segment.segmentVector * 0.5f;
    const COORDINATES size = ByAxis(box.halfExtents), h = ByAxis(ToLocal(box.orientation, half));
    const COORDINATES d = ByAxis(ToLocal(box.orientation, segment.position + half - box.position));
    const COORDINATES reach = {std::fabs(h[0]), std::fabs(h[1]), std::fabs(h[2])};
    for (int i = 0; i < 3; ++i)
        if (std::fabs(d[i]) > size[i] + reach[i])
            return false;
    // A slanted segment can pass a corner although every face direction overlaps. With sizes of 1,
    // d = (1.5, 1.5, 0) and h = (1, -1, 0) pass above, as 1.5 <= 2, but here 3 > 2 parts them.
    for (int i = 0; i < 3; ++i) {
        const int j = Next(i), k = Next(j);
        if (std::fabs(d[j] * h[k] - d[k] * h[j]) > size[j] * reach[k] + size[k] * reach[j])
            return false;
    }
    return true;
}

bool BoxSegmentContact(const CBox& box, const CLineSegment& segment, CONTACT_POINT* contact)
{
    const COORDINATES start = ByAxis(ToLocal(box.orientation, segment.position - box.position));
    const COORDINATES way = ByAxis(ToLocal(box.orientation, segment.segmentVector)), half = ByAxis(box.halfExtents);
    // Needs no division. Where the way is zero along an axis this is the whole test for it, so the
    // next loop may skip that axis.
    for (int i = 0; i < 3; ++i)
        if (std::fabs(start[i] + way[i] / 2) > half[i] + std::fabs(way[i] / 2))
            return false;

    float enter = 0, leave = 1;
    int enterAxis = -1, leaveAxis = -1;
    for (int i = 0; i < 3; ++i) {
        if (way[i] == 0)
            continue;
        // The face that the segment runs towards. Half size 1, start 3 and way -4 give ahead = -1,
        // in = 0.5 and out = 1.
        const float ahead = std::copysign(half[i], way[i]);
        const float in = (-ahead - start[i]) / way[i], out = (ahead - start[i]) / way[i];
        if (in > enter) {
            enter = in;
            enterAxis = i;
        }
        if (out < leave) {
            leave = out;
            leaveAxis = i;
        }
    }
    if (enter > leave || (enterAxis < 0 && leaveAxis < 0))
        return false;  // beside the box, wholly inside, or in a face's plane

    // A start inside has no entry face, so the exit counts. If both shares are equal below 1, the
    // segment only grazes the box and the exit face counts too. leaveAxis is set in both cases, so
    // axis is never -1.
    const bool fromOutside = enterAxis >= 0 && (enter < leave || leave == 1);
    const int axis = fromOutside ? enterAxis : leaveAxis;
    // Outward for either face: against the way on entry, along it on exit.
    const float side = std::copysign(1.0f, way[axis]) * (fromOutside ? -1 : 1);
    *contact = {segment.position + segment.segmentVector * (fromOutside ? enter : leave), 0,
                box.orientation.row[axis] * side};
    return true;
}

bool SphereSegmentOverlap(const CSphere& sphere, const CLineSegment& segment)
{
    return segment.DistanceSquaredToPoint(sphere.position) <= sphere.radius * sphere.radius;
}

bool SphereSegmentContact(const CSphere& sphere, const CLineSegment& segment, CONTACT_POINT* contact)
{
    const CVector3& way = segment.segmentVector;
    const float square = dot(way, way);
    if (square == 0)
        return false;
    const float middle = dot(way, sphere.position - segment.position) / square;
    const CVector3 offset = segment.position + way * middle - sphere.position;
    const float room = sphere.radius * sphere.radius - dot(offset, offset);
    if (room < 0)
        return false;

    // Dividing by square turns half the chord into a share of the way. Radius 1 and a way of 6
    // through the centre give sqrt(1 / 36), a sixth on each side of middle.
    const float half = std::sqrt(room / square), enter = middle - half, leave = middle + half;
    if (enter > 1 || leave < 0)
        return false;
    const CVector3 hit = segment.position + way * (enter >= 0 ? enter : leave);
    *contact = {hit, 0, Unit(hit - sphere.position)};
    return true;
}

/// Where the segment passes the capsule's core; the result is what is left of the squared radius there.
static float PassCore(const CCapsule& capsule, const CLineSegment& segment, CVector3* onSegment, CVector3* onCore)
{
    // On this exit both points stay unset, so a caller must look at the sign before it reads them.
    if (LinesPassFarther(capsule.position, capsule.axis, segment.position, segment.segmentVector, capsule.radius))
        return -1;
    float s, t;
    ClosestPoints({segment.position, segment.segmentVector, 1}, {capsule.position, capsule.axis, capsule.length}, &s,
                  &t);
    *onSegment = segment.position + segment.segmentVector * s;
    *onCore = capsule.position + capsule.axis * t;
    return capsule.radius * capsule.radius - VEC3_distanceSq(onSegment, onCore);
}

bool CapsuleSegmentOverlap(const CCapsule& capsule, const CLineSegment& segment)
{
    CVector3 onSegment, onCore;
    return PassCore(capsule, segment, &onSegment, &onCore) >= 0;
}

bool CapsuleSegmentContact(const CCapsule& capsule, const CLineSegment& segment, CONTACT_POINT* contact)
{
    CVector3 onSegment, onCore;
    const float room = PassCore(capsule, segment, &onSegment, &onCore);
    if (room < 0 || dot(segment.segmentVector, segment.segmentVector) == 0)
        return false;
    // Steps from the nearest point back to the surface. With radius 5 and the core passed at a
    // distance of 3, room is 16 and the hit lies 4 before that point.
    const float back = std::sqrt(room);
    const CVector3 hit = onSegment - Unit(segment.segmentVector) * back;
    *contact = {hit, back, Unit(hit - onCore)};
    return true;
}

// Fits a contact search to the HitSphere and HitCapsule signature. The depth is dropped, and on a
// miss point and normal keep their old values.
template<class SHAPE>
static bool Hit(bool (*find)(const SHAPE&, const CLineSegment&, CONTACT_POINT*), const SHAPE& shape,
                const CLineSegment& segment, CVector3* point, VEC4* normal)
{
    CONTACT_POINT contact;
    if (!find(shape, segment, &contact))
        return false;
    *point = contact.point;
    *normal = {contact.normal.x, contact.normal.y, contact.normal.z, 0};
    return true;
}

bool CLineSegment::HitSphere(const CSphere& sphere, CVector3* point, VEC4* normal) const
{
    return Hit(SphereSegmentContact, sphere, *this, point, normal);
}

bool CLineSegment::HitCapsule(const CCapsule& capsule, CVector3* point, VEC4* normal) const
{
    return Hit(CapsuleSegmentContact, capsule, *this, point, normal);
}
