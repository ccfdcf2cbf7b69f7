#include <algorithm>

#include "velomat/collision/pairs.h"

namespace {
using CONTACTS = bool (*)(const CPrimitive& a, const CPrimitive& b, CONTACT_POINT* contacts, int32_t* count);
using TOUCH = bool (*)(const CPrimitive& a, const CPrimitive& b);

/// Two boxes give the most: one deepest point, four corners of each face, and where their sixteen pairs of edges cross.
constexpr int32_t MOST_CONTACTS = 1 + 4 + 4 + 16;

template<class A, class B, bool (*FIND)(const A&, const B&, CONTACT_POINT*, int32_t*)>
bool Several(const CPrimitive& a, const CPrimitive& b, CONTACT_POINT* contacts, int32_t* count)
{
    return FIND(static_cast<const A&>(a), static_cast<const B&>(b), contacts, count);
}

template<class A, class B, bool (*FIND)(const A&, const B&, CONTACT_POINT*)>
bool One(const CPrimitive& a, const CPrimitive& b, CONTACT_POINT* contacts, int32_t* count)
{
    *count = 1;
    return FIND(static_cast<const A&>(a), static_cast<const B&>(b), contacts);
}

template<class A, class B, bool (*OVERLAP)(const A&, const B&)>
bool Ask(const CPrimitive& a, const CPrimitive& b)
{
    return OVERLAP(static_cast<const A&>(a), static_cast<const B&>(b));
}

template<CONTACTS FIND>
bool Find(const CPrimitive& a, const CPrimitive& b)
{
    CONTACT_POINT contacts[MOST_CONTACTS];
    int32_t count = MOST_CONTACTS;
    return FIND(a, b, contacts, &count);
}

constexpr CONTACTS BoxBoxCD = Several<CBox, CBox, BoxBoxContacts>;
constexpr CONTACTS CapsuleBoxCD = Several<CBox, CCapsule, BoxCapsuleContacts>;
constexpr CONTACTS BoxSphereCD = One<CBox, CSphere, BoxSphereContact>;
constexpr CONTACTS SphereSphereCD = One<CSphere, CSphere, SphereSphereContact>;
constexpr CONTACTS CapsuleSphereCD = One<CCapsule, CSphere, CapsuleSphereContact>;
constexpr CONTACTS CapsuleCapsuleCD = One<CCapsule, CCapsule, CapsuleCapsuleContact>;
constexpr CONTACTS BoxSegmentCD = One<CBox, CLineSegment, BoxSegmentContact>;
constexpr CONTACTS SphereSegmentCD = One<CSphere, CLineSegment, SphereSegmentContact>;
constexpr CONTACTS CapsuleSegmentCD = One<CCapsule, CLineSegment, CapsuleSegmentContact>;

constexpr TOUCH BOX_SEGMENT = Ask<CBox, CLineSegment, BoxSegmentOverlap>;
constexpr TOUCH SPHERE_SEGMENT = Ask<CSphere, CLineSegment, SphereSegmentOverlap>;
constexpr TOUCH CAPSULE_SEGMENT = Ask<CCapsule, CLineSegment, CapsuleSegmentOverlap>;
constexpr TOUCH CAPSULE_CAPSULE = Ask<CCapsule, CCapsule, CapsuleCapsuleOverlap>;

struct PAIR {
    CONTACTS find;
    TOUCH touch;   ///< Null: never.
    bool swapped;  ///< The shape that was asked is body B.
};

/// By the kind of the shape that is asked, then of the other. Callers rely on boxes that see no solids.
constexpr PAIR PAIRS[4][4] = {
    {
        {BoxBoxCD, nullptr, false},
        {BoxSphereCD, nullptr, false},
        {CapsuleBoxCD, nullptr, false},
        {BoxSegmentCD, BOX_SEGMENT, false},
    },
    {
        {BoxSphereCD, Find<BoxSphereCD>, true},
        {SphereSphereCD, Find<SphereSphereCD>, false},
        {CapsuleSphereCD, Find<CapsuleSphereCD>, true},
        {SphereSegmentCD, SPHERE_SEGMENT, false},
    },
    {
        {CapsuleBoxCD, Find<CapsuleBoxCD>, true},
        {CapsuleSphereCD, Find<CapsuleSphereCD>, false},
        {CapsuleCapsuleCD, CAPSULE_CAPSULE, true},
        {CapsuleSegmentCD, CAPSULE_SEGMENT, false},
    },
    {
        {BoxSegmentCD, BOX_SEGMENT, true},
        {SphereSegmentCD, SPHERE_SEGMENT, true},
        {CapsuleSegmentCD, CAPSULE_SEGMENT, true},
        {},
    },
};

PAIR FindPair(const CPrimitive& asked, const CPrimitive& other)
{
    const auto row = static_cast<uint32_t>(asked.kind), column = static_cast<uint32_t>(other.kind);
    return row < 4 && column < 4 ? PAIRS[row][column] : PAIR{};
}
}  // namespace

bool CPrimitive::Overlaps(const CPrimitive& other) const
{
    const PAIR pair = FindPair(*this, other);
    return pair.touch && (pair.swapped ? pair.touch(other, *this) : pair.touch(*this, other));
}

bool CPrimitive::Collide(const CPrimitive& other, CContact* contacts, int32_t* count) const
{
    const PAIR pair = FindPair(*this, other);
    const CPrimitive &a = pair.swapped ? other : *this, &b = pair.swapped ? *this : other;

    CONTACT_POINT points[MOST_CONTACTS];
    int32_t found = std::min(*count, MOST_CONTACTS);
    *count = 0;
    if (!pair.find || found < 1 || !pair.find(a, b, points, &found))
        return false;

    for (int32_t i = 0; i < found; ++i) {
        // Two shapes with one centre have no direction to part in, but the solver needs one.
        if (dot(points[i].normal, points[i].normal) == 0)
            points[i].normal = {0, 0, 1};
        contacts[i] = {points[i], a.body, b.body, a.coefficientB * b.coefficientB, a.coefficientA * b.coefficientA};
    }
    *count = found;
    return true;
}
