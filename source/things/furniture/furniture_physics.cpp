// Where furniture is, its shapes, and its body. The body's place is the centre of gravity, the model's its origin.
#include <cmath>

#include "base/maths/angles.h"
#include "collision/constraints.h"
#include "developer/dbg.h"
#include "furniture/furniture.h"
#include "furniture/furniture_model.h"
#include "render/links/links.h"
#include "render/models/models.h"
#include "world/cell.h"

namespace {

constexpr VEC3 GRAVITY = {0, 0, -9.81f};

MTX makeRotation(const VEC3& degrees)
{
    const VEC3 turn = degrees * TO_RADIANS;
    MTX rotation;
    MTX_fromEuler(&rotation, turn.x, turn.y, turn.z);
    return rotation;
}

VEC3 multiply(const VEC3& a, const VEC3& b)
{
    return {a.x * b.x, a.y * b.y, a.z * b.z};
}

}  // namespace

// ---- Its place ------------------------------------------------------------------------------------------------------

void FURNITURE::Place(const INSTANCE& instance)
{
    const MTX rotation = makeRotation(instance.rotation);
    MTX matrix;
    MTX_scaling(&matrix, m_scale.x, m_scale.y, m_scale.z);
    MTX_mul(&matrix, &rotation, &matrix);
    MTX_setPosition(&matrix, instance.position);
    SetMatrix(matrix);
}

VEC3 FURNITURE::GetPosition() const
{
    return MTX_getRow(GetMatrix(), 3);
}

const MTX& FURNITURE::GetMatrix() const
{
    return m_renderModel->link.local;
}

void FURNITURE::SetMatrix(const MTX& matrix)
{
    // Far away nobody finds it, and its true place loses no millimetres.
    constexpr VEC3 OUT_OF_REACH = {100000, 100000, 100000};
    m_place = MTX_getRow(matrix, 3);
    VQ_MTXLINK& link = m_renderModel->link;
    link.local = matrix;
    if (flags & FURNITURE_HIDDEN)
        MTX_setPosition(&link.local, m_place + OUT_OF_REACH);
    VQ_MTXLINK_updateHierarchy(&link);
}

VEC3 FURNITURE::GetPoint(const VEC3& inModel) const
{
    const MTX& matrix = GetMatrix();
    const CMatrix33 axes = {{MTX_getRow(matrix, 0), MTX_getRow(matrix, 1), MTX_getRow(matrix, 2)}};
    return GetPosition() + ToWorld(axes, inModel);
}

VEC3 FURNITURE::GetCentre() const
{
    const bool isCar = type == CELLENTITY_CAR;
    return isCar ? VEC3{} : multiply(m_furnitureModel->centreOfGravity, m_scale);
}

CMatrix33 FURNITURE::GetAxes() const
{
    const MTX& matrix = GetMatrix();
    const auto getAxis = [&](int row, float scale) {
        return scale != 0 ? MTX_getRow(matrix, row) * (1 / scale) : kIdentityMatrix33.row[row];
    };
    return {{getAxis(0, m_scale.x), getAxis(1, m_scale.y), getAxis(2, m_scale.z)}};
}

void FURNITURE::MoveTo(CELL* itsCell, const VEC3& position)
{
    MTX matrix = GetMatrix();
    MTX_setPosition(&matrix, position);
    SetMatrix(matrix);
    UpdateCollision();
    Deactivate();
    if (cell != itsCell)
        EnterCell(itsCell);
}

void FURNITURE::MoveBy(const VEC3& way)
{
    MTX matrix = GetMatrix();
    MTX_setPosition(&matrix, m_place + way);
    SetMatrix(matrix);
    UpdateCollision();
}

void FURNITURE::RotateBy(const VEC3& degrees, const MTX* base)
{
    const MTX turn = makeRotation(degrees);
    const bool goesOn = flags & LOOSE_PHYSICAL || m_door;  // from where it is
    MTX matrix = GetMatrix();
    if (!goesOn)
        MTX_scaling(&matrix, m_scale.x, m_scale.y, m_scale.z);
    MTX_mul(&matrix, &turn, &matrix);
    if (base && !goesOn)
        MTX_mul(&matrix, base, &matrix);
    MTX_setPosition(&matrix, m_place);
    SetMatrix(matrix);
    UpdateCollision();
}

void FURNITURE::UpdateCollision()
{
    CMatrix33 axes = GetAxes();
    CRigidBody pose;
    CRigidBody& on = body ? *body : pose;
    on.SetPosition(GetPosition() + ToWorld(axes, GetCentre()));
    on.SetOrientation(axes);
    on.Refresh();
    PlacePrimitivesOnBody(on);
}

/// The model goes where the body went.
void FURNITURE::FollowBody()
{
    MTX matrix;
    MTX_scaling(&matrix, m_scale.x, m_scale.y, m_scale.z);
    const MTX transform = body->GetTransform();
    MTX_mul(&matrix, &transform, &matrix);
    MTX_setPosition(&matrix, body->position - ToWorld(body->rotation, GetCentre()));
    SetMatrix(matrix);
    if (!cell)
        return;
    UpdateCell(body->position);
    // Into the sea, or past the edge of the world.
    constexpr float LOST_DEPTH = 10;
    if (body->position.z < cell->box.minimum.z - LOST_DEPTH)
        TakeAway();
}

void FURNITURE::SetHidden(bool hidden)
{
    if (hidden == ((flags & FURNITURE_HIDDEN) != 0))
        return;
    if (hidden && !holder)
        WakeTouching();
    MTX matrix = GetMatrix();
    MTX_setPosition(&matrix, m_place);
    flags ^= FURNITURE_HIDDEN;
    SetVisible(!hidden);
    SetMatrix(matrix);
    UpdateCollision();
    Deactivate();
    if (m_door)
        ShowWayThrough();
}

// ---- Its body -------------------------------------------------------------------------------------------------------

namespace {

/// Of a solid one.
VEC3 getInertia(const CPrimitive& shape, const VEC3& scale, float mass)
{
    if (shape.kind == PrimitiveKind::Box) {
        const VEC3 size = multiply(static_cast<const CBox&>(shape).halfExtents * 2, scale), square = multiply(size, size);
        return VEC3{square.y + square.z, square.x + square.z, square.x + square.y} * (mass / 12);
    }
    if (shape.kind == PrimitiveKind::Sphere) {
        const float radius = static_cast<const CSphere&>(shape).radius * scale.x, moment = 0.4f * mass * radius * radius;
        return {moment, moment, moment};
    }
    const auto& capsule = static_cast<const CCapsule&>(shape);
    const float radius = capsule.radius * scale.x, length = capsule.length * scale.x;
    const float across = mass * (length * length / 12 + radius * radius / 2), along = mass * radius * radius / 2;
    const VEC3& axis = capsule.orientation.row[2];  // with the moments of an upright one, a lying pole would whirl for ever
    return VEC3{across, across, across} + multiply(axis, axis) * (along - across);
}

struct MASS {
    float mass;
    VEC3 inertia;
};

/// The weight is that of the model as it was made: a larger piece is heavier.
MASS ComputeMass(const FURNITURE_MODEL& model, const VEC3& scale)
{
    const float weight = model.definition.weight;
    if (model.shapes.empty())
        return {weight, VEC3{1, 1, 1} * (0.4f * weight)};
    const auto getVolume = [](const CELL_PRIMITIVE& part, const VEC3& size) {
        return CONSTRAINTS::GetPrimitiveVolume(*part.shape, size);
    };
    float volume = 0;
    for (const CELL_PRIMITIVE& part : model.shapes)
        volume += getVolume(part, {1, 1, 1});
    const float density = volume > 0 ? weight / volume : 1;
    MASS sum = {0, {}};
    for (const CELL_PRIMITIVE& part : model.shapes) {
        const float mass = std::abs(getVolume(part, scale)) * density;  // mirrored things have a weight, too
        sum.mass += mass;
        sum.inertia += getInertia(*part.shape, scale, mass);
    }
    return sum;
}

}  // namespace

void FURNITURE::CreateBody()
{
    body.reset();
    if (!(flags & LOOSE_PHYSICAL))
        return;
    const FURNITURE_DEF& definition = GetDefinition();
    const auto [mass, inertia] = ComputeMass(*m_furnitureModel, m_scale);
    body = std::make_unique<CRigidBody>();
    body->SetMassProperties(GRAVITY, inertia, mass, false);
    body->linearDampingTime = definition.velocityDamping;
    body->angularDampingTime = definition.rotationDamping * definition.weight * 0.01f;
    DBG_channelPrintf(DBG_CHANNEL::FURN_INSTANCE_INFO, " linear damping=%.5f angular damping=%.5f\n",
                      body->linearDampingTime, body->angularDampingTime);
    DBG_channelPrintf(DBG_CHANNEL::FURN_INSTANCE_INFO,
                      " mass= %.2f TOI=(%4.5f,%4.5f,%4.5f ) gravity=(%5.2f,%5.2f,%5.2f )\n", mass, inertia.x, inertia.y,
                      inertia.z, GRAVITY.x, GRAVITY.y, GRAVITY.z);
}

void FURNITURE::CreatePrimitives()
{
    const FURNITURE_DEF& definition = GetDefinition();
    const auto create = [&](const CPrimitive& from) {
        std::unique_ptr<CPrimitive> shape;
        if (from.kind == PrimitiveKind::Box) {
            shape = std::make_unique<CBox>(VEC3{}, multiply(static_cast<const CBox&>(from).halfExtents * 2, m_scale));
        } else if (from.kind == PrimitiveKind::Sphere) {
            shape = std::make_unique<CSphere>(VEC3{}, static_cast<const CSphere&>(from).radius * m_scale.x, nullptr);
        } else {
            const auto& capsule = static_cast<const CCapsule&>(from);
            shape = std::make_unique<CCapsule>(VEC3{}, capsule.radius * m_scale.x, capsule.length * m_scale.x, nullptr);
        }
        shape->body = body.get();
        shape->coefficientA = definition.bounce;
        shape->coefficientB = definition.friction;
        g_pConstraints->CheckPrimitiveSize(*shape, true);
        return SHAPE{std::move(shape), multiply(from.position, m_scale), from.orientation};
    };
    shapes.clear();
    for (const CELL_PRIMITIVE& part : m_furnitureModel->shapes)
        shapes.push_back(create(*part.shape));
    bounds = m_furnitureModel->bounds ? create(*m_furnitureModel->bounds) : SHAPE{};
    UpdateCollision();
}

/// Ball joints at the model's origin, which tie it to the world.
void FURNITURE::SetupJoints()
{
    constexpr size_t ROOM = 14;
    const FURNITURE_DEF& definition = GetDefinition();
    if (!cell || !body || definition.joints + definition.hinges + definition.universals == 0)
        return;
    if (!cell->jointedSystem)
        cell->CreateJointedSystem(0, ROOM, 0, 0);
    m_jointCell = cell;
    std::vector<CJoint>& joints = cell->jointedSystem->joints;
    for (int32_t i = 0; i < definition.joints && joints.size() < ROOM; ++i)
        joints.emplace_back().Setup(nullptr, body.get(), m_place);
}

void FURNITURE::RemoveJoints()
{
    if (m_jointCell && body)
        m_jointCell->RemoveJointsOfBody(body.get());
    m_jointCell = nullptr;
}

/// After the model has changed. It moves on as before, and hangs on nothing any more.
void FURNITURE::RebuildPhysics()
{
    WakeTouching();  // while it still has the shapes that they lean on
    RemoveJoints();
    const std::unique_ptr<CRigidBody> old = std::move(body);
    CreateBody();
    CreatePrimitives();
    if (body && old) {
        body->mass = GetDefinition().weight;  // whatever its scale
        body->SetLinearVelocity(old->linearVelocity);
        body->SetAngularVelocity(old->angularVelocity);
    }
}
