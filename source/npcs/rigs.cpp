/*
 * Lets the dead fall as ragdolls, with a fixed set of rigs that lasts for one level. Activate
 * hands out a slot, which takes its pose and speed from the animation; if none is to be had, a
 * death clip plays instead. Update then steps the rigs in use: it gathers what lies near, moves
 * the bodies, solves joints and contacts, and writes the pose back to the figure. Blows and shots
 * go to the part nearest to their line. All slots share one contact list in g_pConstraints, so it
 * is emptied before each use.
 */
#include "npcs/rigs.h"

#include <algorithm>
#include <iterator>
#include <memory>
#include <utility>

#include "animation/anim.h"
#include "base/startup/title.h"
#include "collision/constraints.h"
#include "developer/gameconsole.h"
#include "furniture/furniture.h"
#include "levels/level.h"
#include "levels/levelini.h"
#include "render/models/models.h"
#include "skeletons/animationfile.h"
#include "skeletons/players.h"
#include "velomat/rigs/rig.h"
#include "weapons/projectile.h"
#include "world/cell.h"
#include "world/portal.h"

namespace {

/// In the order of the rig's file: how much of a push each body takes.
constexpr float PUSH_FACTORS[] = {
    100,      // chest
    90,       // pelvis
    80,       // head
    30,  30,  // upper arms, the right one first, as below
    10,  10,  // forearms
    30,  30,  // upper legs
    10,  10,  // lower legs
};
constexpr int32_t PARTS = std::size(PUSH_FACTORS), MAX_POSSIBLE_CRIBS = 4, NO_PART = -1;

constexpr SimInfo OPTIONS = {
    .timestep = 0.01f,
    .projection_timestep_multiplier = 1.4f,
    .contacts_relaxation_timestep_multiplier = 5,
    .penetration_tolerance = 1e-6f,
    .angular_tolerance = 1e-5f,
    .contact_buffer_width = 0.01f,
    .max_linear_error_to_compensate = 0.45f,
    .max_angular_error_to_compensate = 0.3f,
    .implicit_force_to_constraint_error = 1,
    .implicit_force_to_constraint_velocity = 1,
    .iterations_coefficient = 8,
    .do_shock_propogation = 0,
    .pair_diagonal_scale = 1.1f,
};

struct COLLIDER {
    const CPrimitive* shape;
    LOOSE_OBJECT* object = nullptr;  ///< Null: a part of the cell.
    const PORTAL* portal = nullptr;  ///< Of a door.
};

// One slot: a rig that outlives its falls, and the man who has it for now. End leaves the handle's
// pointer as it was, so ask for the handle only while there is an owner.
class CRIB
{
public:
    bool IsFree() const { return !m_owner; }
    const CELLENTITY* GetOwner() const { return m_owner; }
    CRIB_HANDLE& GetHandle() const { return *m_handle; }

    void Begin(CRIB_HANDLE& handle, CELLENTITY& owner, const Cribs::FALL& fall);
    void Step(float seconds);
    void End() { m_owner = nullptr; }

    int32_t FindPartNearLine(const VEC3& point, const VEC3& direction) const;
    void Push(const VEC3& push, const VEC3& flight, int32_t part, float strength, float velocity);
    void PushFromPoint(const VEC3& centre, float radius, float strength);
    void ShareBlow();
    BALL GetBoundingSphere() const;

    CRig rig;

private:
    static constexpr size_t MAX_COLLIDERS = 256;

    void Move(float seconds);
    float FindSpeed() const;
    void Settle(float seconds);
    void StartFromPose(const VEC3& velocity);
    void Integrate(float seconds);
    void FindCells(const BALL& ball);
    void GatherColliders();
    void AddObjects(CELL& cell, const BALL& ball);
    void AddObject(LOOSE_OBJECT& object, const BALL& ball, const PORTAL* portal);
    void AddCollider(const COLLIDER& collider, const BALL& ball);
    void Collide(CRigidBody& body, const CPrimitive& shape);
    void CollideWith(CRigidBody& body, const CPrimitive& shape, const COLLIDER& collider);
    void WriteBack();
    void CheckLanding();

    CELLENTITY* m_owner = nullptr;
    CRIB_HANDLE* m_handle = nullptr;
    float m_floorHeight = 0;
    float m_age = 0;  ///< Of the fall, in seconds.
    bool m_hasLanded = false;
    bool m_isAtRest = false;      ///< Until somebody pushes him.
    bool m_ignoresDoors = false;  ///< Once one has moved against him.
    MTX m_pose[RIG_BONES];        ///< In the world. The rig writes only the bones that its parts name.
    size_t m_cellCount = 0, m_colliderCount = 0;
    CELL* m_cells[4];  ///< His own one first.
    COLLIDER m_colliders[MAX_COLLIDERS];
};

struct CRIBS {
    CRIB slots[MAX_POSSIBLE_CRIBS];
    int32_t limit = 0;
    int32_t m_NumActive = 0;  ///< Those in reserve don't count.
    AUDIO_PARAMS fallSound;
};
constinit CRIBS* s_cribs = nullptr;

bool areTouching(const BALL& a, const BALL& b)
{
    const float reach = a.radius + b.radius;
    return VEC3_distanceSq(&a.centre, &b.centre) <= reach * reach;
}

bool isNear(const BALL& ball, const CELL_BOX& box)
{
    const auto way = [&](float VEC3::*axis) {
        return ball.centre.*axis - std::clamp(ball.centre.*axis, box.minimum.*axis, box.maximum.*axis);
    };
    const VEC3 nearest = {way(&VEC3::x), way(&VEC3::y), way(&VEC3::z)};
    return VEC3_lengthSq(&nearest) <= ball.radius * ball.radius;
}

/// Null, also when the rig's file is not complete: who falls plays a clip.
CRIB* getCrib(const CRIB_HANDLE& handle)
{
    return s_cribs && handle.state == CRIB_RAGDOLL ? &s_cribs->slots[handle.slot] : nullptr;
}

// ---- The fall -------------------------------------------------------------------------------------------------------

void CRIB::Begin(CRIB_HANDLE& handle, CELLENTITY& owner, const Cribs::FALL& fall)
{
    m_owner = &owner;
    m_handle = &handle;
    m_floorHeight = fall.floorHeight;
    m_age = 0;
    m_hasLanded = m_isAtRest = m_ignoresDoors = false;
    StartFromPose(fall.velocity);
}

/// Each limb goes on as it moved in the animation.
void CRIB::StartFromPose(const VEC3& velocity)
{
    constexpr float LINEAR_DAMPING = 10, ANGULAR_DAMPING = 0.1f, MOMENT = 1.0f / 60;
    ANIM& character = *m_handle->character;
    // The pose is kept before the animation moves on: it places the bodies, and it is what the
    // speed is measured from.
    for (int32_t bone = 0; bone < RIG_BONES; ++bone)
        m_pose[bone] = character.GetBoneWorldMatrix(bone);
    rig.SetBodiesFromBones(m_pose);
    rig.AnchorAtBones(m_pose);
    {
        const ANM_TIME_SCOPE time(MOMENT);  // most die while no animation's time runs
        character.Update(nullptr);
    }
    for (const CRigPartDesc& part : rig.parts) {
        if (!part.isActive)
            continue;
        const int32_t bone = part.bones[0].index;
        // How far the part's first bone went in that sixtieth of a second: 0.05 becomes a speed of
        // 3, on top of the velocity that the fall was given.
        const VEC3 way = character.GetBoneWorldPosition(bone) - MTX_getRow(m_pose[bone], 3);
        CRigidBody& body = rig.bodies[part.bodyIndex];
        body.SetLinearVelocity(way * (1 / MOMENT) + velocity);
        body.SetAngularVelocity({});
        body.linearDampingTime = LINEAR_DAMPING;
        body.angularDampingTime = ANGULAR_DAMPING;
    }
    Integrate(0);  // the shapes still lie where the last man fell
}

void CRIB::Step(float seconds)
{
    constexpr float FAST = 1;  // sinks in too far in a whole step
    const auto isPushed = [](const CRigidBody& body) {
        return VEC3_lengthSq(&body.linearVelocity) + VEC3_lengthSq(&body.linearImpulse) > 0;
    };
    // One who rests costs no simulation but must still be shown in his cell. A waiting impulse
    // counts as well as a speed, so a push that has not yet moved anything wakes him.
    if (m_isAtRest && std::ranges::none_of(rig.bodies, isPushed))
        return m_handle->character->Show(m_owner->cell);
    m_isAtRest = false;
    GatherColliders();
    if (FindSpeed() > FAST) {
        Move(seconds / 2);
        Move(seconds / 2);
    } else {
        Move(seconds);
    }
    Settle(seconds);
    WriteBack();
    CheckLanding();
    VEC3 sum = {};
    for (const auto& primitive : rig.primitives)
        sum += primitive->position;
    m_handle->centre = sum * (1.0f / static_cast<float>(rig.primitives.size()));
    m_owner->UpdateCell(m_handle->centre);
}

/// Of his fastest part.
float CRIB::FindSpeed() const
{
    float fastest = 0;
    for (const CRigidBody& body : rig.bodies)
        fastest = std::max(fastest, VEC3_length(&body.linearVelocity));
    return fastest;
}

/// Slow limbs fade in his last moments, so that he lies still before his time is up. Who slips off a wall so late gets
/// more of it.
void CRIB::Settle(float seconds)
{
    constexpr float BEGIN = 2, END = 1, SLOW = 0.5f, STILL = 0.03f, LONGEST_FALL = 15;
    m_age += seconds;
    if (m_handle->timer > BEGIN)
        return;
    // Goes from 1 to 0 while the timer goes from 2 to 1: at 1.5, half of the speed is kept in each
    // step. Below 1 it is negative, so the product is less than STILL and a slow man comes to
    // rest.
    const float kept = (m_handle->timer - END) / (BEGIN - END), fastest = FindSpeed();
    if (fastest > SLOW) {
        // Still moving fast, he gets his last two seconds anew. After 15 seconds of falling the
        // timer runs on regardless, so endless sliding can't hold a rig.
        m_handle->timer = m_age < LONGEST_FALL ? BEGIN : m_handle->timer;
        return;
    }
    m_isAtRest = fastest * kept < STILL;
    const float scale = m_isAtRest ? 0 : kept;
    for (CRigidBody& body : rig.bodies) {
        body.SetLinearVelocity(body.linearVelocity * scale);
        body.SetAngularVelocity(body.angularVelocity * scale);
    }
}

/// A limp limb swings out in a moment: its joints are of flesh.
void stiffen(const CConstraint& joint, float seconds)
{
    constexpr float STIFFNESS = 0.45f;  // newton metres for a radian a second
    if (!joint.bodyA || !joint.bodyB)  // tied to the world
        return;
    CRigidBody &a = *joint.bodyA, &b = *joint.bodyB;
    const VEC3 turning = a.angularVelocity - b.angularVelocity;
    const VEC3 change = ToLocal(a.inverseInertia, turning) + ToLocal(b.inverseInertia, turning);
    const float square = VEC3_lengthSq(&turning), answer = dot(turning, change);
    // Zero when the two turn alike or neither can be turned. Asked this way round, it also stops a
    // value that is not a number before the division below.
    if (!(answer > 0))
        return;
    // The second limit keeps light limbs from being thrown back the other way. With a summed
    // inverse inertia of 40, alike about all axes, and a 180th of a second, the impulse is 0.0025
    // for each unit of turning and takes off a tenth; at 400 the limit of 0.00125 holds, and half
    // is left.
    const VEC3 impulse = turning * std::min(STIFFNESS * seconds, 0.5f * square / answer);
    a.SetAngularVelocity(a.angularVelocity - ToLocal(a.inverseInertia, impulse));
    b.SetAngularVelocity(b.angularVelocity + ToLocal(b.inverseInertia, impulse));
}

// The bodies move first, then the joints are stiffened, then contacts are found where the shapes
// now lie, and last everything is solved. Contacts left in the list from another man would be
// solved again for this one.
void CRIB::Move(float seconds)
{
    constexpr float CLOTH = 0.4f;  // with all of the rig's friction some stay on their feet, leaning
    Integrate(seconds);
    for (const CHinge& hinge : rig.hinges)
        stiffen(hinge, seconds);
    for (const CUniversal& universal : rig.universals)
        stiffen(universal, seconds);
    g_pConstraints->m_pOptions = &OPTIONS;
    g_pConstraints->m_cp_n = 0;
    for (size_t i = 0; i < rig.bodies.size(); ++i)
        Collide(rig.bodies[i], *rig.primitives[i]);
    for (CContact& contact : g_pConstraints->GetContacts())
        contact.friction *= CLOTH;
    g_pConstraints->SolveContacts(seconds, &rig);
    for (CRigidBody& body : rig.bodies)
        body.Refresh();
}

// Bodies and shapes go by the same number. A time of 0 moves nobody on but brings the shapes to
// their bodies.
void CRIB::Integrate(float seconds)
{
    for (size_t i = 0; i < rig.bodies.size(); ++i) {
        rig.bodies[i].Integrate(seconds);
        rig.primitives[i]->TakeBodyPosition(rig.bodies[i]);
    }
}

/// Takes over the figure: its root goes to the hips.
void CRIB::WriteBack()
{
    ANIM& character = *m_handle->character;
    VQ_MODEL* const model = character.model.GetRenderModel();
    anm_Skeleton* const skeleton = character.GetSkeleton();
    if (!model || !skeleton)
        return;
    rig.WriteBoneMatrices(m_pose);
    for (int32_t part = 0; part < character.model.GetPartCount(); ++part) {
        const int32_t bone = character.model.GetPartBone(part);
        MTX* const place = character.model.GetSubModelMatrix(part);
        if (place && bone >= 0)
            *place = m_pose[bone];
    }
    VQ_MTXLINK* const link = VQ_MODEL_getMtxLink(model);
    link->local = m_pose[ANIM_BONE_SKEL_HIPS];
    MTX inverse;
    MTX_invertOrtho(&link->local, &inverse);
    // The bones hang from the root that was just put at the hips, so the hips' place is taken out
    // of each: with unturned hips at height 0.2, a head at 0.8 is written as 0.6. Bone 0 is not
    // written.
    for (int32_t bone = 1; bone < RIG_BONES; ++bone)
        MTX_mul(&m_pose[bone], &inverse, skeleton->GetBoneMatrixPtr(bone));
    VQ_MTXLINK_updateHierarchy(link);
    character.model.Update(character, false);
    character.model.Update(m_owner->cell, nullptr, true);
}

// Plays the sound once in a fall, when the owner's height first comes within 0.4 of the given
// floor, from above or below.
void CRIB::CheckLanding()
{
    constexpr float NEAR = 0.4f;
    if (m_hasLanded || std::fabs(m_owner->GetPosition().z - m_floorHeight) > NEAR)
        return;
    m_hasLanded = true;
    s_cribs->fallSound.PlayAtEntity(m_owner);
}

// ---- What he falls on -----------------------------------------------------------------------------------------------

BALL CRIB::GetBoundingSphere() const
{
    constexpr float MARGIN = 0.25f;
    VEC3 low = rig.primitives[0]->position, high = low;
    for (const auto& primitive : rig.primitives)
        for (const auto axis : {&VEC3::x, &VEC3::y, &VEC3::z}) {
            low.*axis = std::min(low.*axis, primitive->position.*axis);
            high.*axis = std::max(high.*axis, primitive->position.*axis);
        }
    const VEC3 diagonal = high - low;
    // The whole diagonal is the radius, not half of it, since the box holds only the shapes'
    // middles and not their size: 1.2 by 0.5 gives 1.3, and 1.55 with the margin.
    return {(low + high) * 0.5f, VEC3_length(&diagonal) + MARGIN};
}

void CRIB::AddCollider(const COLLIDER& collider, const BALL& ball)
{
    // When the list is full the rest is left out. The order in GatherColliders therefore matters:
    // the cells' own shapes come first, then objects, and doors last.
    if (m_colliderCount < MAX_COLLIDERS &&
        areTouching(ball, {collider.shape->position, collider.shape->GetBoundingRadius()}))
        m_colliders[m_colliderCount++] = collider;
}

void CRIB::AddObject(LOOSE_OBJECT& object, const BALL& ball, const PORTAL* portal)
{
    if (object.IsDying() || object.holder || !areTouching(ball, object.GetBoundingSphere()))
        return;
    for (const LOOSE_OBJECT::SHAPE& shape : object.shapes)
        AddCollider({shape.primitive.get(), &object, portal}, ball);
}

void CRIB::AddObjects(CELL& cell, const BALL& ball)
{
    for (ENTITY* at = cell.contents.GetFirst(); at; at = at->GetNextInLocation()) {
        auto& entity = static_cast<CELLENTITY&>(*at);
        const bool isSolid = entity.type == CELLENTITY_FURNITURE || entity.type == CELLENTITY_CAR;
        // The type is asked before the cast to a loose object. The mask has one bit for each type:
        // for type 3 it is the one worth 8.
        if (isSolid && m_owner->collisionTypeMask >> entity.type & 1)
            AddObject(static_cast<LOOSE_OBJECT&>(entity), ball, nullptr);
    }
}

/// Who lies before a doorway may have his legs in the next room.
void CRIB::FindCells(const BALL& ball)
{
    m_cellCount = 0;
    CELL* const cell = m_owner->cell;
    if (!cell)
        return;
    // His own cell must be the first, as GatherColliders takes the doors from there. That leaves
    // room for three neighbours, those directly behind a portal that his sphere reaches.
    m_cells[m_cellCount++] = cell;
    for (const PORTAL* portal : cell->portals)
        if (portal && m_cellCount < std::size(m_cells) && portal->GetOther(cell) && isNear(ball, portal->box))
            m_cells[m_cellCount++] = portal->GetOther(cell);
}

/// Once for all of him: few things are so near.
void CRIB::GatherColliders()
{
    m_colliderCount = 0;
    const BALL ball = GetBoundingSphere();
    FindCells(ball);
    const std::span cells(m_cells, m_cellCount);
    for (CELL* at : cells)
        for (const auto& primitive : at->primitives)
            AddCollider({primitive.shape.get()}, ball);
    for (CELL* at : cells)
        AddObjects(*at, ball);
    if (m_ignoresDoors || cells.empty())
        return;
    for (const PORTAL* portal : cells[0]->portals)
        if (portal)
            for (FURNITURE* door : portal->GetDoors())
                AddObject(*door, ball, portal);
}

void CRIB::Collide(CRigidBody& body, const CPrimitive& shape)
{
    // Without its direction: a leg that rises may still turn its foot into the ground.
    for (const CELL* cell : std::span(m_cells, m_cellCount))
        g_pConstraints->CollidePrimitiveMesh(shape, *cell);
    for (const COLLIDER& collider : std::span(m_colliders, m_colliderCount))
        CollideWith(body, shape, collider);
}

/// What he touches is as firm as the ground to him; loose things get a push.
void CRIB::CollideWith(CRigidBody& body, const CPrimitive& shape, const COLLIDER& collider)
{
    // Other parts' contacts are in the list already; only those from this number on belong to this
    // pair.
    const int32_t first = g_pConstraints->m_cp_n;
    if (!g_pConstraints->AddPrimitiveContacts(shape, *collider.shape))
        return;
    VEC3 push = {};
    for (CContact& contact : g_pConstraints->GetContacts().subspan(static_cast<size_t>(first))) {
        // The normal is turned by which side of the contact the body is on, so that all contacts
        // add up to one direction. Taking the other body out of the contact is what makes it
        // immovable to the solver.
        const bool isFirst = contact.bodyA == &body;
        push += isFirst ? -contact.normal : contact.normal;
        (isFirst ? contact.bodyB : contact.bodyA) = nullptr;
    }
    // Open but not fully open counts as a door on its way. From the next step on, GatherColliders
    // leaves all doors out until another fall begins in this slot.
    if (collider.portal)
        m_ignoresDoors |= (collider.portal->flags & (PORTAL_OPEN | PORTAL_FULLY_OPEN)) == PORTAL_OPEN;
    else if (collider.object && collider.object->type == CELLENTITY_FURNITURE && collider.object->IsDynamic())
        collider.object->AddForce(Unit(push));
}

// ---- Pushes ---------------------------------------------------------------------------------------------------------

int32_t CRIB::FindPartNearLine(const VEC3& point, const VEC3& direction) const
{
    // A squared distance: parts further than about 0.71 from the line are not found.
    float nearest = 0.5f;
    int32_t found = NO_PART;
    const float length = VEC3_lengthSq(&direction);
    for (int32_t part = 0; part < PARTS; ++part) {
        const VEC3 way = point - rig.bodies[part].position;
        // Takes the share along the line out of the way to the part, so the line has no ends. From
        // the origin along (2, 0, 0) to a part at (3, 0.4, 0) the factor is -1.5, and 0.4 remains,
        // 0.16 squared. Without a direction the plain distance counts.
        const VEC3 across = length > 0 ? way - direction * (dot(way, direction) / length) : way;
        if (VEC3_lengthSq(&across) < nearest) {
            nearest = VEC3_lengthSq(&across);
            found = part;
        }
    }
    return found;
}

/// A blow meets one part: before anything moves, the joints pass it on to the others.
void CRIB::ShareBlow()
{
    for (CRigidBody& body : rig.bodies)
        body.Integrate(0);
    // The options found here are put back afterwards. With no contacts in the list, only the rig's
    // joints are solved.
    const SimInfo* const before = std::exchange(g_pConstraints->m_pOptions, &OPTIONS);
    g_pConstraints->m_cp_n = 0;
    g_pConstraints->SolveContacts(OPTIONS.timestep, &rig);
    g_pConstraints->m_pOptions = before;
}

// The strength goes to one part along the push, the velocity to all along the flight. The spin is
// set, not added, so a later blow replaces it. The part must be a valid number; pushPart sees to
// that.
void CRIB::Push(const VEC3& push, const VEC3& flight, int32_t part, float strength, float velocity)
{
    const VEC3 along = Unit(flight);
    rig.bodies[part].AddForce(Unit(push) * strength);
    for (CRigidBody& body : rig.bodies) {
        body.SetLinearVelocity(body.linearVelocity + along * velocity);
        body.SetAngularVelocity(along * strength);
    }
    ShareBlow();
}

void CRIB::PushFromPoint(const VEC3& centre, float radius, float strength)
{
    // The first body in the rig's order that lies within the radius, not the nearest, gives the
    // direction for all of them. Each gets the same force, however far away it is.
    const auto first = std::ranges::find_if(rig.bodies, [&](const CRigidBody& body) {
        return VEC3_distanceSq(&body.position, &centre) <= radius * radius;
    });
    if (first == rig.bodies.end())
        return;
    const VEC3 push = Unit(first->position - centre) * strength;
    for (CRigidBody& body : rig.bodies)
        body.AddForce(push);
    ShareBlow();
}

void pushPart(const CRIB_HANDLE& handle, const Cribs::PUSH& push, const VEC3& flight, float strength, float velocity)
{
    CRIB* const crib = getCrib(handle);
    const int32_t part = crib ? crib->FindPartNearLine(push.point, push.direction) : NO_PART;
    // Strength is scaled by the part: 0.3 becomes 30 on the chest but 3 on a forearm. The velocity
    // is not.
    if (part != NO_PART)
        crib->Push(push.direction, flight, part, PUSH_FACTORS[part] * strength, velocity);
}

// ---- Who gets a rig -------------------------------------------------------------------------------------------------

void readLimit()
{
    // A definition that is missing or 0 leaves the limit as it is, and 6 would be cut to the 4
    // slots that exist.
    const int32_t limit = GAMECONSOLE_isDefinedHash("MAX_CRIBS"_name);
    if (!limit)
        return;
    DEBUG_expect(limit >= 0 && limit <= MAX_POSSIBLE_CRIBS, "NewMax >= 0 && NewMax <= MAX_POSSIBLE_CRIBS");
    s_cribs->limit = std::clamp(limit, 0, MAX_POSSIBLE_CRIBS);
}

/// The number of a free slot, or -1.
int32_t findSlot(CRIB_REQUEST request)
{
    const auto isFree = [](int32_t slot) { return s_cribs->slots[slot].IsFree(); };
    if (request == CRIB_NEVER)
        return -1;
    // Below the limit, a request gets the first free slot. Beyond it only a priority request does,
    // from the top down to the limit: with a limit of 2 it tries slot 3, then 2.
    if (s_cribs->m_NumActive < s_cribs->limit) {
        for (int32_t slot = 0; slot < MAX_POSSIBLE_CRIBS; ++slot)
            if (isFree(slot))
                return slot;
        DEBUG_require(false, "i < MAX_POSSIBLE_CRIBS");
    } else if (request == CRIB_PRIORITY) {
        for (int32_t slot = MAX_POSSIBLE_CRIBS - 1; slot >= s_cribs->limit; --slot)
            if (isFree(slot))
                return slot;
    }
    return -1;
}

void playDeath(CRIB_HANDLE& handle, ANIM& character, int32_t clip)
{
    // Both are set, but Release changes only the state: the other still tells afterwards how he
    // fell.
    handle.state = handle.fall = CRIB_ANIMATION;
    handle.character = &character;
    character.base.Play(clip, {.flags = ANIM_PLAY_RESTART, .blendSeconds = 0.1f});
}

}  // namespace

void Cribs::LevelOpen()
{
    constexpr int32_t LIMITS[] = {1, 2, 2};  ///< By the machine's detail level.
    LevelClose();
    LEVEL::GetIni()->AddSectionHandler("cribs", std::make_unique<INIFILE_READER>(), true);
    s_cribs = new CRIBS;
    // Detail level 0 allows one rig and the higher ones two; the number of slots above that is the
    // reserve for priority requests.
    s_cribs->limit = LIMITS[std::min(REG_getDetailLevel(), 2u)];
    s_cribs->fallSound.Set("GLOBAL_EFFECTS", "BODYFALL");
    CRIB* const slots = s_cribs->slots;
    constexpr char FILE_NAME[] = "chars/global/cribs.ini";
    if (!slots[0].rig.Load(FILE_NAME)) {
        DEBUG_printf("CRIBS > Cannot load file %s\n", FILE_NAME);
        DEBUG_require(false, "res");
    }
    for (int32_t slot = 1; slot < MAX_POSSIBLE_CRIBS; ++slot)
        slots[slot].rig.Copy(slots[slot - 1].rig);
    // FindPartNearLine walks PARTS bodies without asking how many there are, so a rig with another
    // number must not get past here.
    if (slots[0].rig.bodies.size() != PARTS) {
        DEBUG_printf("CRIBS > %s has %d bodies instead of %d: who dies plays a clip\n", FILE_NAME,
                     static_cast<int32_t>(slots[0].rig.bodies.size()), PARTS);
        delete std::exchange(s_cribs, nullptr);
    }
}

void Cribs::LevelClose()
{
    delete std::exchange(s_cribs, nullptr);
}

// The slot keeps the addresses of the handle and the owner, and the handle that of the figure, so
// all must stay in place until Release or ForgetOwner.
void Cribs::Activate(CRIB_HANDLE& handle, CELLENTITY& owner, ANIM& character, const FALL& fall)
{
    constexpr float PLAYER_SECONDS = 25, SECONDS = 5;
    if (s_cribs)
        readLimit();
    handle.centre = owner.GetPosition();
    handle.character = &character;
    handle.timer = owner.type == CELLENTITY_PLAYER ? PLAYER_SECONDS : SECONDS;
    const int32_t slot = s_cribs ? findSlot(fall.request) : -1;
    if (slot < 0)
        return playDeath(handle, character, fall.clip);
    // Adds 1 only below the limit, so a rig from the reserve is not counted.
    s_cribs->m_NumActive += s_cribs->m_NumActive < s_cribs->limit;
    handle.slot = slot;
    handle.state = handle.fall = CRIB_RAGDOLL;
    s_cribs->slots[slot].Begin(handle, owner, fall);
}

void Cribs::StartDeathAnimation(CRIB_HANDLE& handle, ANIM& character, int32_t clip)
{
    handle.timer = 5;
    playDeath(handle, character, clip);
}

// Without a rig this only makes the handle idle. As getCrib finds nothing through an idle handle,
// a second call changes nothing.
void Cribs::Release(CRIB_HANDLE& handle)
{
    if (CRIB* crib = getCrib(handle)) {
        if (handle.slot < s_cribs->m_NumActive)
            --s_cribs->m_NumActive;
        crib->End();
        handle.slot = -1;
    }
    handle.state = CRIB_IDLE;
}

void Cribs::ForgetOwner(const CELLENTITY& owner)
{
    for (int32_t slot = 0; s_cribs && slot < MAX_POSSIBLE_CRIBS; ++slot)
        if (s_cribs->slots[slot].GetOwner() == &owner)
            s_cribs->slots[slot].End();
}

/// In few steps of a fixed length, so that a slow frame shows less of the fall.
void Cribs::Update(float seconds)
{
    constexpr int32_t MOST_STEPS = 3;
    constexpr float SHORTEST = 0.01f, LONGEST = 1.0f / 90, LEAST_LEFT = 0.0055555f;
    // With no time the loop below would still make one step of 0.01, so a standing clock has to be
    // caught here.
    if (!s_cribs || seconds == 0)
        return;
    float left = seconds;
    // A frame of 0.1 makes three steps of a 90th, a 30th of a second in all, and the rest is
    // dropped. One of 0.02 makes steps of 0.0111 and 0.01; one of 0.002 makes a single step of
    // 0.01.
    for (int32_t count = 0; count < MOST_STEPS && (count == 0 || left > LEAST_LEFT); ++count) {
        const float step = std::clamp(left, SHORTEST, LONGEST);
        for (CRIB& crib : s_cribs->slots) {
            if (crib.IsFree() || crib.GetOwner()->IsDying())
                continue;
            crib.Step(step);
            CRIB_HANDLE& handle = crib.GetHandle();
            handle.timer -= step;
            if (handle.timer <= 0)
                Release(handle);
        }
        left -= step;
    }
}

// ---- Pushes ---------------------------------------------------------------------------------------------------------

void Cribs::ApplyImpulse(const CRIB_HANDLE& handle, const PUSH& push, float strength, float velocity)
{
    pushPart(handle, push, push.direction, strength, velocity);
}

constexpr float HIT_STRENGTH = 0.15f, HIT_VELOCITY = 0.5f;

void Cribs::ApplyHitImpulse(const CRIB_HANDLE& handle, const PUSH& push, const Projectile& projectile, float scale)
{
    // A mass of 2 gives a strength of 0.3, and a blast of 4 at scale 1 gives all parts a velocity
    // of 2.
    pushPart(handle, push, push.direction, projectile.mass * HIT_STRENGTH, projectile.blast * scale * HIT_VELOCITY);
}

void Cribs::ApplyHitImpulseDir(const CRIB_HANDLE& handle, const PUSH& push, const Projectile& projectile,
                               const VEC3& flight, float velocity, float scale)
{
    // The push still finds the part and directs the force on it, while the flight directs the
    // velocity and the spin, so he may be thrown another way than he was struck.
    pushPart(handle, push, flight, projectile.mass * HIT_STRENGTH, velocity * scale * HIT_VELOCITY);
}

void Cribs::ApplyExplosion(const VEC3& centre, float radius, float strength)
{
    for (int32_t slot = 0; s_cribs && slot < MAX_POSSIBLE_CRIBS; ++slot)
        if (CRIB& crib = s_cribs->slots[slot]; !crib.IsFree() && !crib.GetOwner()->IsDying())
            crib.PushFromPoint(centre, radius, strength);
}

bool Cribs::HitTest(const CRIB_HANDLE& handle, const VEC3& start, const VEC3& end, VEC3* point)
{
    const CRIB* const crib = getCrib(handle);
    if (!crib)
        return false;
    const VEC3 way = end - start;
    // FindPartNearLine takes the line as endless, so the sphere must first show that the stretch
    // from start to end reaches him. A line that stops well short of him would otherwise hit.
    const BALL ball = crib->GetBoundingSphere();
    const int32_t part = CSphere(ball.centre, ball.radius, nullptr).Overlaps(CLineSegment(start, way, 1))
                             ? crib->FindPartNearLine(start, way)
                             : NO_PART;
    if (part == NO_PART)
        return false;
    *point = crib->rig.bodies[part].position;
    return true;
}

void Cribs::ApplyShot(CRIB_HANDLE& handle, const PUSH& shot, const Projectile& projectile)
{
    constexpr float SHORT_TIME = 2;
    CRIB* const crib = getCrib(handle);
    const int32_t part = crib ? crib->FindPartNearLine(shot.point, shot.direction) : NO_PART;
    if (part == NO_PART)
        return;
    // Unlike Push, this adds no velocity to the whole body. A forearm hit with a mass of 2 gets 10
    // * 0.15 * 2 = 3.
    crib->rig.bodies[part].AddForce(Unit(shot.direction) * (PUSH_FACTORS[part] * HIT_STRENGTH * projectile.mass));
    crib->ShareBlow();
    // Gives the blow time to show, as Settle damps slow limbs once the timer is at 2 or less. 1.5
    // becomes 3.5, while 2 or more stays.
    if (handle.timer < SHORT_TIME)
        handle.timer += SHORT_TIME;
}
