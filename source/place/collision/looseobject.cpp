#include "collision/looseobject.h"

#include <algorithm>
#include <span>
#include <utility>

#include "collision/charactercollider.h"
#include "collision/constraints.h"
#include "collision/neighbours.h"
#include "collision/segmentcollider.h"
#include "world/cell.h"
#include "world/portal.h"

static constinit int32_t s_activeCount = 0;

int32_t LOOSE_OBJECT::GetActiveCount()
{
    return s_activeCount;
}

LOOSE_OBJECT::~LOOSE_OBJECT()
{
    Deactivate();
}

// ---- Shapes ---------------------------------------------------------------------------------------------------------

/// The middle of a shape and its ends, in its own axes.
struct CORE {
    float thickness;  ///< From there to the nearest side.
    size_t count;
    VEC3 points[5];
};
static CORE getCore(const CPrimitive& shape)
{
    if (shape.kind == PrimitiveKind::Sphere)
        return {shape.GetBoundingRadius(), 1, {}};
    if (shape.kind == PrimitiveKind::Capsule) {
        const auto& capsule = static_cast<const CCapsule&>(shape);
        const VEC3 end = {0, 0, capsule.length / 2};
        return {capsule.radius, 3, {{}, end, -end}};
    }
    const VEC3 half = static_cast<const CBox&>(shape).halfExtents;
    const float thickness = std::min({half.x, half.y, half.z});
    const VEC3 corner = half - VEC3{thickness, thickness, thickness};
    const VEC3 other = corner.x == 0 ? VEC3{0, corner.y, -corner.z} : VEC3{-corner.x, corner.y, corner.z};
    return {thickness, 5, {{}, corner, -corner, other, -other}};
}

/// What flies or swings farther in a step than it is thick could pass a wall or the floor between two steps: it ends
/// there, and bounces in the next one.
void LOOSE_OBJECT::MoveBody(float seconds)
{
    constexpr float GAP = 0.1f;  // of its thickness: it touches the wall, and is not behind a thin one
    const VEC3 position = body->position;
    const CMatrix33 rotation = body->rotation;
    body->Integrate(seconds);
    if (shapes.empty())
        return;
    const SHAPE& shape = bounds.primitive ? bounds : shapes[0];
    const CORE core = getCore(*shape.primitive);
    for (const VEC3& point : std::span(core.points, core.count)) {
        const VEC3 inBody = shape.offset + ToWorld(shape.rotation, point);
        const VEC3 start = position + ToWorld(rotation, inBody), end = body->position + ToWorld(body->rotation, inBody);
        if (VEC3_distanceSq(&start, &end) <= core.thickness * core.thickness)
            continue;
        SEGMENTCOLLIDER cast;
        if (cast.CollideSegment({.start = start, .end = end, .cell = cell, .seenBy = SEEN_BY_ALL}) &&
            dot(cast.hitNormal, end - start) < 0)
            body->SetPosition(body->position + cast.hitPoint - end + cast.hitNormal * (GAP * core.thickness));
    }
}

void LOOSE_OBJECT::SyncFromBody(float seconds)
{
    if (IsAwake())
        MoveBody(CONSTRAINTS::GetStep(seconds));
    if (IsAwake() || !cell)
        PlacePrimitivesOnBody(*body);
}

static BALL getBall(const CPrimitive& shape)
{
    if (shape.kind == PrimitiveKind::Box)  // a box around others keeps the diagonal of the largest
        return {shape.position, VEC3_length(&static_cast<const CBox&>(shape).halfExtents)};
    if (shape.kind != PrimitiveKind::Capsule)
        return {shape.position, shape.GetBoundingRadius()};
    const auto& capsule = static_cast<const CCapsule&>(shape);
    return {capsule.position + capsule.axis * (capsule.length / 2), capsule.length / 2 + capsule.radius};
}

/// A little too large for several shapes without bounds.
static BALL getBall(const LOOSE_OBJECT::SHAPE& bounds, std::span<const LOOSE_OBJECT::SHAPE> shapes)
{
    if (bounds.primitive || shapes.empty())
        return bounds.primitive ? getBall(*bounds.primitive) : BALL{};
    BALL ball = getBall(*shapes[0].primitive);
    for (const LOOSE_OBJECT::SHAPE& shape : shapes.subspan(1)) {
        const auto [centre, radius] = getBall(*shape.primitive);
        const VEC3 way = centre - ball.centre;
        ball = {ball.centre + way * 0.5f, VEC3_length(&way) / 2 + std::max(ball.radius, radius)};
    }
    return ball;
}

void LOOSE_OBJECT::PlacePrimitivesOnBody(const CRigidBody& on)
{
    if (bounds.primitive)
        bounds.primitive->PlaceOnBody(on, bounds.offset, bounds.rotation);
    for (const SHAPE& shape : shapes)
        shape.primitive->PlaceOnBody(on, shape.offset, shape.rotation);
    m_ball = getBall(bounds, shapes);
}

bool LOOSE_OBJECT::HitTest(const VEC3& start, const VEC3& end, const Projectile*, HIT_RESULT* result)
{
    const CLineSegment segment(start, end - start, 1);
    if (IsDying() || (cell && !(cell->flags & CELL_PRESENT)) ||
        (bounds.primitive && !bounds.primitive->Overlaps(segment)))
        return false;
    for (const SHAPE& shape : shapes) {
        CContact contact;
        int32_t count = 1;
        if (shape.primitive->Overlaps(segment) && shape.primitive->Collide(segment, &contact, &count) && count > 0) {
            *result = {contact.point, contact.normal};
            return true;
        }
    }
    return false;
}

/// Nobody stands on a bottle.
static bool isLarge(const CPrimitive& shape)
{
    constexpr float SMALL_VOLUME = 0.002f;
    return CONSTRAINTS::GetPrimitiveVolume(shape, {1, 1, 1}) > SMALL_VOLUME;
}

bool LOOSE_OBJECT::FindFloor(const VEC3& from, float lowest, float* height) const
{
    const CLineSegment way(from, {0, 0, -1}, from.z - lowest);
    const CSphere start(from, 0.001f, nullptr);
    if (holder || (bounds.primitive && (!isLarge(*bounds.primitive) || !bounds.primitive->Overlaps(way))))
        return false;
    *height = lowest;
    for (const SHAPE& shape : shapes) {
        CContact contact;
        int32_t count = 1;
        if (isLarge(*shape.primitive) && !CONSTRAINTS::PrimitivesTouch(*shape.primitive, start) &&
            shape.primitive->Collide(way, &contact, &count) && count > 0)
            *height = std::max(*height, contact.point.z);
    }
    return *height > lowest;
}

bool COLLIS_objectsTouch(const LOOSE_OBJECT& a, const LOOSE_OBJECT& b)
{
    if (a.bounds.primitive && b.bounds.primitive &&
        !CONSTRAINTS::PrimitivesTouch(*a.bounds.primitive, *b.bounds.primitive))
        return false;
    const auto touchesB = [&](const LOOSE_OBJECT::SHAPE& shape) {
        return std::ranges::any_of(b.shapes, [&](const LOOSE_OBJECT::SHAPE& other) {
            return CONSTRAINTS::PrimitivesTouch(*shape.primitive, *other.primitive);
        });
    };
    return std::ranges::any_of(a.shapes, touchesB);
}

// ---- Awake and asleep -----------------------------------------------------------------------------------------------

void LOOSE_OBJECT::Activate()
{
    if (s_activeCount >= MAX_ACTIVE || holder || !body)
        return;
    if (IsFastened()) {
        body->ClearForce();
        body->ClearTorque();
        body->ClearContinuousForce();
    } else if (!(flags & LOOSE_ACTIVE)) {
        flags |= LOOSE_ACTIVE;
        ++s_activeCount;
        WakeTouching();
    }
}

void LOOSE_OBJECT::Deactivate()
{
    if (flags & LOOSE_ACTIVE)
        --s_activeCount;
    flags &= ~LOOSE_ACTIVE;
    m_restTime = 0;
}

bool LOOSE_OBJECT::IsAtRest(float seconds)
{
    constexpr float REST_SECONDS = 1.5f;
    const VEC3 &speed = body->linearVelocity, &spin = body->angularVelocity;
    const bool isSlow = std::max(dot(speed, speed), dot(spin, spin)) <= restSpeed * restSpeed;
    m_restTime = isSlow ? m_restTime + seconds : 0;
    return m_restTime >= REST_SECONDS;
}

static bool areNear(const BALL& a, const BALL& b)
{
    const VEC3 way = a.centre - b.centre;
    const float reach = a.radius + b.radius;
    return dot(way, way) <= reach * reach;
}

void LOOSE_OBJECT::StartlePeopleIn(const CELL& room)
{
    const auto startleIn = [&](const CELL& side) {
        for (ENTITY* entity = side.contents.GetFirstBody(); entity; entity = entity->GetNextBody()) {
            CharacterCollider* const person = static_cast<CELLENTITY*>(entity)->GetCollider();
            if (person && areNear(GetBoundingSphere(), getBall(*person->shape)))
                person->isStartled = true;
        }
    };
    startleIn(room);
    COLLIS_visitNeighbours(room, GetBoundingSphere(), startleIn);
}

void LOOSE_OBJECT::WakeTouchingIn(const CELL* room)
{
    constexpr float BODY_RADIUS = 0.5f, BACK_RADIUS = 0.15f;
    constexpr float GAP = 0.03f;  // levels put things on each other with a little air between them
    constexpr VEC3 UNDER_HIPS = {0, 0, -0.25f};
    const auto touches = [&](const VEC3& place, float radius) {
        const CSphere ball(place, radius, nullptr);
        return std::ranges::any_of(shapes, [&](const SHAPE& shape) { return ball.Overlaps(*shape.primitive); });
    };
    const auto raise = [&](float height) {
        for (const SHAPE& shape : shapes)
            shape.primitive->position.z += height;
        if (bounds.primitive)
            bounds.primitive->position.z += height;
    };
    const auto carries = [&](const LOOSE_OBJECT& other) {
        raise(GAP);
        const bool isOnIt = COLLIS_objectsTouch(*this, other);
        raise(-GAP);
        return isOnIt;
    };
    const auto wakeIn = [&](const CELL& side) {
        for (ENTITY* entity = side.contents.GetFirstBody(); entity; entity = entity->GetNextBody()) {
            const CELLENTITY_TYPE kind = static_cast<CELLENTITY*>(entity)->type;
            if (const VEC3 place = entity->GetPosition(); kind == CELLENTITY_CORPSE && touches(place, BODY_RADIUS))
                static_cast<CELLENTITY*>(entity)->LoseGround(touches(place + UNDER_HIPS, BACK_RADIUS));
            if (kind != CELLENTITY_WEAPON && kind != CELLENTITY_FURNITURE)
                continue;
            auto& other = static_cast<LOOSE_OBJECT&>(*entity);
            if (&other == this || !other.IsDynamicObject() || !areNear(GetBoundingSphere(), other.GetBoundingSphere()) ||
                (!COLLIS_objectsTouch(*this, other) && !carries(other)))
                continue;
            other.m_restTime = 0;  // else it may fall asleep before it has fallen
            if (!other.IsAwake())
                other.Activate();
        }
    };
    if (!room)
        return;
    StartlePeopleIn(*room);
    wakeIn(*room);
    COLLIS_visitNeighbours(*room, GetBoundingSphere(), wakeIn);
}

void LOOSE_OBJECT::TakeAway()
{
    if (holder || IsDying())
        return;
    flags |= ENTITY_FLAG_DELETE;
    WakeTouching();
}

void LOOSE_OBJECT::AddForce(const VEC3& impulse)
{
    if (!body)
        return;
    if (!IsAwake()) {
        if (s_activeCount >= MAX_ACTIVE)
            return;
        Activate();
    }
    body->AddForce(impulse);
}

void LOOSE_OBJECT::RequestWake()
{
    if (s_activeCount < MAX_ACTIVE)
        contacts |= CONTACT_WAKES;
    if (!CheckActivateBudget())
        contacts &= ~CONTACT_WAKES;
}

namespace {

/// The sleepers around an object that touch it or anything awake, or one another. All will wake.
class TOUCHING_SLEEPERS
{
public:
    explicit TOUCHING_SLEEPERS(const LOOSE_OBJECT& first)
    {
        Add(first.cell);
        if (first.portal)
            Add(first.portal->GetOther(first.cell));
        const auto isAwake = [&](const ENTRY& entry) {
            return entry.object == &first || entry.object->IsAwake() || entry.object->contacts & CONTACT_WAKES;
        };
        ENTRY* const end = m_entries + m_count;
        m_first = m_end = static_cast<size_t>(std::partition(m_entries, end, isAwake) - m_entries);
        for (size_t i = 0; i < m_end; ++i)  // the end moves on with those that join
            for (size_t j = m_end; j < m_count; ++j)
                if (DoTouch(m_entries[i], m_entries[j]))
                    std::swap(m_entries[j], m_entries[m_end++]);
    }
    size_t GetCount() const { return m_end - m_first; }
    void Wake(bool wakes)
    {
        for (const ENTRY& entry : std::span(m_entries + m_first, GetCount())) {
            entry.object->contacts &= ~CONTACT_WAKES;
            if (wakes)
                entry.object->contacts |= CONTACT_WAKES;
        }
    }

private:
    static constexpr size_t MOST = 512;
    struct ENTRY {
        LOOSE_OBJECT* object;
        BALL ball;
    };

    static bool DoTouch(const ENTRY& a, const ENTRY& b)
    {
        return areNear(a.ball, b.ball) && COLLIS_objectsTouch(*a.object, *b.object);
    }
    void Add(const CELL* cell)
    {
        for (ENTITY* entity = cell ? cell->contents.GetFirstBody() : nullptr; entity; entity = entity->GetNextBody())
        {
            if (static_cast<CELLENTITY*>(entity)->type != CELLENTITY_FURNITURE || m_count == MOST)
                continue;
            auto* const object = static_cast<LOOSE_OBJECT*>(entity);
            if (object->IsDynamicObject())
                m_entries[m_count++] = {object, object->GetBoundingSphere()};
        }
    }

    size_t m_count = 0, m_first, m_end;
    ENTRY m_entries[MOST];
};

}  // namespace

bool LOOSE_OBJECT::CheckActivateBudget()
{
    TOUCHING_SLEEPERS sleepers(*this);
    const bool isWithin = sleepers.GetCount() == 0 || sleepers.GetCount() + s_activeCount < MAX_ACTIVE;
    sleepers.Wake(isWithin && s_activeCount < MAX_ACTIVE);
    return isWithin;
}
