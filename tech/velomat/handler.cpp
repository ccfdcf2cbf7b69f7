/*
 * Runs one solver step: bodies are copied into working entries, the worst violation is resolved
 * again and again within a budget, and the outcome is written back as velocities and pose
 * corrections. Motions are lengths and angles per step, with speeds in the first half of each
 * vector and pose changes in the second. Solve sets the order: hinges are repaired, jointed bodies
 * marked, contacts added, then joints, whose violations lie behind the contact blocks. Every
 * change passes through Move, which also renews the violations it affects. A body's solverIndex
 * ties it to its entry until MoveBodies clears it.
 */
#include "velomat/body.h"
#include "velomat/handler.h"
#include "base/debug/debug.h"
#include "velomat/contactsolver.h"
#include "velomat/hinge.h"
#include "velomat/joint.h"
#include "velomat/universal.h"
#include "velomat/violations.h"
#include <algorithm>
#include <cstddef>
#include <limits>
#include <new>
#include <utility>

using namespace ConstraintHandler;

enum FAMILY { JOINTS, HINGES, UNIVERSALS };

/// How many constraints of each family a body takes as their body A, and as many as their body B.
constexpr int MOST_ON_A_BODY[] = {1, 1, 4};

/// One call of Solve.
class STEP
{
public:
    explicit STEP(const SimInfo& options);

    void EnterJointed(const CConstraint& constraint);
    void AddContacts(std::span<const CContact> contacts);
    void AddJoint(FAMILY family, CConstraint& constraint, bool resolveErrors, bool resolveCollisions);
    bool Iterate(int budget);
    void MoveBodies();

private:
    struct JOINT {
        CConstraint* constraint;
        SOLVER_BODY *a, *b;
        FLOAT4 isOn;  ///< 0 in the half of a pass that is switched off.
    };

    SOLVER_BODY& Enter(CRigidBody* body);
    bool List(FAMILY family, CConstraint& constraint, SOLVER_BODY& a, SOLVER_BODY& b);
    void ResolveOthers(int budget);
    void Resolve(int worst);
    void Move(SOLVER_BODY& a, SOLVER_BODY& b, const CHANGES& changes);
    void MoveBody(SOLVER_BODY& body, const MOTION& change);
    void Measure(int joint);

    const SimInfo& m_options;
    const FLOAT4 m_mostLinear, m_mostAngular;
    VIOLATIONS m_violations;  ///< First of the blocks of contacts, then of each joint, hinge and universal.
    CONTACT_SOLVER m_contacts;
    int m_contactBlocks = 0, m_jointCount = 0, m_bodyCount = 0;
    JOINT m_joints[MAX_JOINTS];
    uint8_t m_turns[4 * MAX_CONTACTS];  ///< Of each violation, in ResolveOthers.
    SOLVER_BODY m_bodies[1 + 2 * (MAX_CONTACTS + MAX_JOINTS)];  ///< The first is the fixed world.
};

constexpr float NO_LIMIT = std::numeric_limits<float>::infinity();

// The limits are speeds times the timestep, as motions are kept per step; pose changes, in the
// second half, have no limit. Entry 0, the world, has to be there before Enter hands out indices,
// since a solverIndex of 0 means not entered.
STEP::STEP(const SimInfo& options)
    : m_options(options),
      m_mostLinear(Halves(MAX_LINEAR_SPEED * options.timestep, NO_LIMIT)),
      m_mostAngular(Halves(MAX_ANGULAR_SPEED * options.timestep, NO_LIMIT)),
      m_contacts(options, m_violations)
{
    m_bodies[m_bodyCount++] = SOLVER_BODY();
}

// All constraints on a body get the same entry and so share its motion. The array suffices because
// a constraint brings in at most two bodies.
SOLVER_BODY& STEP::Enter(CRigidBody* body)
{
    if (!body || body->solverIndex)
        return m_bodies[body ? body->solverIndex : 0];

    if (body->stale)
        body->Refresh();
    const float time = m_options.timestep;
    const FLOAT4 speed = Halves(time, 0);
    const auto& [x, y, z] = body->inverseInertia.row;
    SOLVER_BODY& entry = m_bodies[m_bodyCount];
    // At a timestep of 0.1 a speed of 3 is entered as 0.3 in the first half; the second half
    // starts at 0, as no pose has been corrected yet. Six elements of the inverse inertia are
    // enough because it is symmetric.
    entry = SOLVER_BODY{.motion = {All(body->linearVelocity) * speed, All(body->angularVelocity) * speed},
                        .inverseMass = All(body->InverseMass()),
                        .xx = All(x.x),
                        .yy = All(y.y),
                        .zz = All(z.z),
                        .xy = All(x.y),
                        .yz = All(y.z),
                        .zx = All(z.x),
                        .halfFall = body->mass > 0 ? body->gravity * (0.5f * time * time) : CVector3{},
                        .body = body};
    body->solverIndex = m_bodyCount++;
    return entry;
}

/// It is told once in its life.
static void LeaveOut(FAMILY family, CConstraint& constraint, const CRigidBody* body)
{
    if (std::exchange(constraint.isLeftOut, true))
        return;
    if (family == UNIVERSALS)
        DEBUG_printf("[VM] Attempt to add univeral to body %08x\n", unsigned(uintptr_t(body)));
    else
        DEBUG_expect(false, "0", "There is no space to store all %s on a body", family == JOINTS ? "joints" : "hinges");
}

/// Counts a constraint on both bodies. False when neither can be moved, or when one has no room: then it takes no part.
bool STEP::List(FAMILY family, CConstraint& constraint, SOLVER_BODY& a, SOLVER_BODY& b)
{
    if (a.IsFixed() && b.IsFixed())
        return false;

    // The side matters: a body can be body A of one hinge and body B of another, but not body A of
    // two. Fixed bodies have no such limit.
    SOLVER_BODY* const bodies[2] = {&a, &b};
    bool hasRoom = true;
    for (int side = 0; side < 2; side++) {
        if (bodies[side]->IsFixed() || bodies[side]->listed[family][side] < MOST_ON_A_BODY[family])
            continue;
        hasRoom = false;
        LeaveOut(family, constraint, bodies[side]->body);
    }
    // Counted only after both sides were checked, so that a constraint that is left out takes no
    // room on the other body.
    a.listed[family][0] += hasRoom;
    b.listed[family][1] += hasRoom;
    return hasRoom;
}

// Runs for all joints before the first contact, so that isJointed is final when the contacts are
// added. A constraint that List leaves out later still marks its bodies.
void STEP::EnterJointed(const CConstraint& constraint)
{
    for (CRigidBody* body : {constraint.bodyA, constraint.bodyB})
        if (body)
            Enter(body).isJointed = true;
}

void STEP::AddContacts(std::span<const CContact> contacts)
{
    for (const CContact& contact : contacts) {
        SOLVER_BODY &a = Enter(contact.bodyA), &b = Enter(contact.bodyB);
        if (!a.IsFixed() || !b.IsFixed())
            m_contacts.Add(contact, a, b);
    }
    // Fixes the number of blocks, and with it the place where the violations of the joints begin.
    // No contact may be added afterwards.
    m_contactBlocks = m_contacts.Link();
}

void STEP::AddJoint(FAMILY family, CConstraint& constraint, bool resolveErrors, bool resolveCollisions)
{
    SOLVER_BODY &a = Enter(constraint.bodyA), &b = Enter(constraint.bodyB);
    if (!List(family, constraint, a, b))
        return;
    // Move reads these lists to measure again only the joints of the two bodies it has moved.
    // Fixed bodies get none, as they stay where they are.
    for (SOLVER_BODY* body : {&a, &b})
        if (!body->IsFixed())
            body->joints[body->jointCount++] = int16_t(m_jointCount);
    m_joints[m_jointCount] =
        JOINT{&constraint, &a, &b, FLOAT4{resolveCollisions ? 1.0f : 0, 0, resolveErrors ? 1.0f : 0, 0}};
    constraint.Prepare(a, b, m_options);
    m_violations.Add(ZERO);
    Measure(m_jointCount++);
}

inline void STEP::Measure(int joint)
{
    m_violations.Set(m_contactBlocks + joint, m_joints[joint].constraint->Measure() * m_joints[joint].isOn);
}

bool STEP::Iterate(int budget)
{
    const float coefficient = m_options.iterations_coefficient, error = m_options.max_linear_error_to_compensate;
    // The iteration in which the remaining violation is judged: 10 constraints with a coefficient
    // of 6 give a budget of 60, and late is 50.
    const float late = (coefficient - 1) / coefficient * float(budget);

    bool isFarApart = false;
    for (int i = 1; i <= budget; i++) {
        const int worst = m_violations.FindWorst();
        if (worst < 0)
            break;
        isFarApart |= float(i) == late && error > 0 && m_violations.At(worst) >= 5 * error;
        Resolve(worst);
        if (i == budget && m_jointCount == 0)  // limbs would jump
            ResolveOthers(budget);
    }
    return isFarApart;
}

/// What is squeezed between things that nobody can move has taken all turns. The others get theirs, or they would fall
/// through the floor.
void STEP::ResolveOthers(int budget)
{
    const int most = int(m_options.iterations_coefficient);
    std::fill_n(m_turns, 4 * m_contactBlocks, uint8_t{0});
    for (; budget > 0; budget--) {
        const int worst = m_violations.FindWorst();
        if (worst < 0)
            break;
        // A violation gets this many turns in the second round and is then forgotten, so that
        // FindWorst can offer another. Forgetting uses up budget too, so the loop ends in any
        // case.
        if (m_turns[worst] == most) {
            m_violations.Forget(worst);
        } else {
            m_turns[worst]++;
            Resolve(worst);
        }
    }
}

void STEP::Resolve(int worst)
{
    // Four places make one element. With 5 contact blocks, place 13 lies in block 3 and goes to
    // the contacts, while place 22 lies in element 5, which is the first joint.
    const int element = worst / 4;
    if (element < m_contactBlocks)
        return Move(m_contacts.BodyA(worst), m_contacts.BodyB(worst), m_contacts.Resolve(worst));

    // A body that has just been let go has fallen exactly as far as it will in the next step: the error comes first.
    const JOINT& joint = m_joints[element - m_contactBlocks];
    const bool isError = m_violations[element][2] >= m_violations[element][0];
    Move(*joint.a, *joint.b, isError ? joint.constraint->ResolveError() : joint.constraint->ResolveCollision());
}

void STEP::Move(SOLVER_BODY& a, SOLVER_BODY& b, const CHANGES& changes)
{
    MoveBody(a, changes.a);
    MoveBody(b, changes.b);
    for (int i = 0; i < a.jointCount; i++)
        Measure(a.joints[i]);
    for (int i = 0; i < b.jointCount; i++) {
        const JOINT& joint = m_joints[b.joints[i]];
        // A joint between a and b was measured in the first loop, after both had moved. With a
        // fixed a this does not hold, since a fixed body lists no joints.
        const bool isDone = !a.IsFixed() && (joint.a == &a || joint.b == &a);
        if (!isDone)
            Measure(b.joints[i]);
    }
}

static WIDE_VECTOR Within(FLOAT4 most, const WIDE_VECTOR& v)
{
    // In this order a NaN stays one, for the owner to see.
    const auto within = [most](FLOAT4 x) { return _mm_max_ps(-most, _mm_min_ps(most, x)); };
    return {within(v.x), within(v.y), within(v.z)};
}

/// Keeps the axis, unlike limits for each component, which would turn a long body's spin and give it energy.
static WIDE_VECTOR Shortened(FLOAT4 most, const WIDE_VECTOR& v)
{
    // A turn of 4 under a limit of 2 is halved in all components. The infinite limit of the second
    // half is never exceeded, so pose corrections pass unchanged.
    const FLOAT4 square = dot(v, v);
    return v * (square > most * most ? most / _mm_sqrt_ps(square) : All(1));
}

inline void STEP::MoveBody(SOLVER_BODY& body, const MOTION& change)
{
    if (body.IsFixed())
        return;
    const MOTION moved = body.motion + change;
    const MOTION kept = {Within(m_mostLinear, moved.linear), Shortened(m_mostAngular, moved.angular)};
    // Contacts would go on pushing against what the limits take.
    const MOTION lost = {moved.linear - kept.linear, moved.angular - kept.angular};
    body.motion = kept;
    // Only what was really added is passed on: starting from 1, a change of 4 under a limit of 3
    // loses 2, so the contacts are told 2.
    m_contacts.Follow(body, {change.linear - lost.linear, change.angular - lost.angular});
}

void STEP::MoveBodies()
{
    for (int i = 1; i < m_bodyCount; i++) {
        const SOLVER_BODY& entry = m_bodies[i];
        CRigidBody& body = *entry.body;
        // Cleared for fixed bodies too, or the next step would take the old index for a valid
        // entry.
        body.solverIndex = 0;
        if (entry.IsFixed())
            continue;
        const auto& [linear, angular] = entry.motion;
        body.SetLinearVelocity(First(linear) * (1 / m_options.timestep));
        body.SetAngularVelocity(First(angular) * (1 / m_options.timestep));
        // Only the second half moves the pose here. The speeds set above act on it when the caller
        // integrates the body.
        const CVector3 way = {linear.x[2], linear.y[2], linear.z[2]}, turn = {angular.x[2], angular.y[2], angular.z[2]};
        if (dot(way, way) + dot(turn, turn) == 0)
            continue;
        body.SetPosition(body.position + way);
        body.IntegrateOrientation(turn, 1);
    }
}

bool ConstraintHandler::Solve(std::span<const CContact> contacts, std::span<CJoint> joints, std::span<CHinge> hinges,
                              std::span<CUniversal> universals, const SimInfo& options)
{
    const size_t count = contacts.size() + joints.size() + hinges.size() + universals.size();
    const int budget = int(float(count) * options.iterations_coefficient);
    // This also ends a step without constraints. The negated test refuses a timestep that is NaN
    // as well as one of 0 or less.
    if (budget < 1 || !(options.timestep > 0))
        return false;
    if (!DEBUG_require(contacts.size() <= MAX_CONTACTS, "contacts.size()<=MAX_CONTACTS") ||
        !DEBUG_require(count - contacts.size() <= MAX_JOINTS, "joints<=MAX_JOINTS"))
        return false;

    // Changes poses, so it has to come before Enter copies anything from the bodies.
    for (CHinge& hinge : hinges)
        hinge.RepairFlip();
    alignas(STEP) static std::byte memory[sizeof(STEP)];  // 2 MB, too much for a thread's stack.
    STEP& step = *new (memory) STEP(options);
    std::ranges::for_each(joints, [&](const CJoint& joint) { step.EnterJointed(joint); });
    std::ranges::for_each(hinges, [&](const CHinge& hinge) { step.EnterJointed(hinge); });
    std::ranges::for_each(universals, [&](const CUniversal& universal) { step.EnterJointed(universal); });
    step.AddContacts(contacts);
    const auto add = [&](FAMILY family, auto& members, bool resolveErrors, bool resolveCollisions) {
        for (CConstraint& member : members)
            step.AddJoint(family, member, resolveErrors, resolveCollisions);
    };
    add(JOINTS, joints, options.do_error_resolution_for_joints, options.do_collision_resolution_for_joints);
    add(HINGES, hinges, options.do_error_resolution_for_hinges, options.do_collision_resolution_for_hinges);
    add(UNIVERSALS, universals, options.do_error_resolution_for_universals,
        options.do_collision_resolution_for_universals);
    const bool isFarApart = step.Iterate(budget);
    step.MoveBodies();
    return isFarApart;
}
