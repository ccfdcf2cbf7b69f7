/// The routines behind CPrimitive::Collide and Overlaps. The first shape is the contact's body A. They answer whether
/// the shapes touch; a contact between shapes with one centre may come without a normal.
#pragma once
#include "velomat/collision/primitives.h"

/// Angle, in radians and in metres of slope, below which two faces count as lying on each other.
constexpr float CONTACT_TOLERANCE = 0.1f;

/// `count` is the room for contacts, then how many there are.
bool BoxBoxContacts(const CBox& a, const CBox& b, CONTACT_POINT* contacts, int32_t* count);
bool BoxCapsuleContacts(const CBox& box, const CCapsule& capsule, CONTACT_POINT* contacts, int32_t* count);

bool BoxSphereContact(const CBox& box, const CSphere& sphere, CONTACT_POINT* contact);
bool SphereSphereContact(const CSphere& a, const CSphere& b, CONTACT_POINT* contact);
bool CapsuleSphereContact(const CCapsule& capsule, const CSphere& sphere, CONTACT_POINT* contact);
bool CapsuleCapsuleContact(const CCapsule& a, const CCapsule& b, CONTACT_POINT* contact);

/// Where the segment meets the shape; only the capsule's contact has a depth.
bool BoxSegmentContact(const CBox& box, const CLineSegment& segment, CONTACT_POINT* contact);
bool SphereSegmentContact(const CSphere& sphere, const CLineSegment& segment, CONTACT_POINT* contact);
bool CapsuleSegmentContact(const CCapsule& capsule, const CLineSegment& segment, CONTACT_POINT* contact);

bool BoxBoxOverlap(const CBox& a, const CBox& b);
bool CapsuleCapsuleOverlap(const CCapsule& a, const CCapsule& b);
bool BoxSegmentOverlap(const CBox& box, const CLineSegment& segment);
bool SphereSegmentOverlap(const CSphere& sphere, const CLineSegment& segment);
bool CapsuleSegmentOverlap(const CCapsule& capsule, const CLineSegment& segment);
