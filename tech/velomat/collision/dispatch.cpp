#include <algorithm>

#include "velomat/collision/pairs.h"

namespace {
/// Two boxes give the most: one deepest point, four corners of each face, and where their sixteen pairs of edges cross.
constexpr int32_t MOST_CONTACTS = 1 + 4 + 4 + 16;

// The pair routines come in three kinds.
template<class A, class B>
bool Call(bool (*find)(const A&, const B&, CONTACT_POINT*, int32_t*), const CPrimitive& a, const CPrimitive& b,
          CONTACT_POINT* contacts, int32_t* count)
{
    return find(static_cast<const A&>(a), static_cast<const B&>(b), contacts, count);
}

template<class A, class B>
bool Call(bool (*find)(const A&, const B&, CONTACT_POINT*), const CPrimitive& a, const CPrimitive& b,
          CONTACT_POINT* contacts, int32_t* count)
{
    *count = 1;
    return find(static_cast<const A&>(a), static_cast<const B&>(b), contacts);
}

template<class A, class B>
bool Call(bool (*overlap)(const A&, const B&), const CPrimitive& a, const CPrimitive& b, CONTACT_POINT*, int32_t*)
{
    return overlap(static_cast<const A&>(a), static_cast<const B&>(b));
}

template<auto ROUTINE>
bool Find(const CPrimitive& a, const CPrimitive& b, CONTACT_POINT* contacts, int32_t* count)
{
    return Call(ROUTINE, a, b, contacts, count);
}

template<auto ROUTINE>
bool Touch(const CPrimitive& a, const CPrimitive& b)
{
    CONTACT_POINT contacts[MOST_CONTACTS];
    int32_t count = MOST_CONTACTS;
    return Call(ROUTINE, a, b, contacts, &count);
}

struct PAIR {
    bool (*find)(const CPrimitive& a, const CPrimitive& b, CONTACT_POINT* contacts, int32_t* count);
    bool (*touch)(const CPrimitive& a, const CPrimitive& b);  ///< Null: never.
    bool swapped;                                             ///< The shape that was asked is body B.
};

/// By the kind of the shape that is asked, then of the other. Callers rely on boxes that see no solids.
constexpr PAIR PAIRS[4][4] = {
    {
        {Find<BoxBoxContacts>, nullptr, false},
        {Find<BoxSphereContact>, nullptr, false},
        {Find<BoxCapsuleContacts>, nullptr, false},
        {Find<BoxSegmentContact>, Touch<BoxSegmentOverlap>, false},
    },
    {
        {Find<BoxSphereContact>, Touch<BoxSphereContact>, true},
        {Find<SphereSphereContact>, Touch<SphereSphereContact>, false},
        {Find<CapsuleSphereContact>, Touch<CapsuleSphereContact>, true},
        {Find<SphereSegmentContact>, Touch<SphereSegmentOverlap>, false},
    },
    {
        {Find<BoxCapsuleContacts>, Touch<BoxCapsuleContacts>, true},
        {Find<CapsuleSphereContact>, Touch<CapsuleSphereContact>, false},
        {Find<CapsuleCapsuleContact>, Touch<CapsuleCapsuleOverlap>, true},
        {Find<CapsuleSegmentContact>, Touch<CapsuleSegmentOverlap>, false},
    },
    {
        {Find<BoxSegmentContact>, Touch<BoxSegmentOverlap>, true},
        {Find<SphereSegmentContact>, Touch<SphereSegmentOverlap>, true},
        {Find<CapsuleSegmentContact>, Touch<CapsuleSegmentOverlap>, true},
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
