#include "velomat/handler.h"
#include "base/debug/debug.h"
#include "velomat/contactsolver.h"
#include "velomat/hinge.h"
#include "velomat/joint.h"
#include "velomat/universal.h"
#include <algorithm>
#include <bit>
#include <immintrin.h>

using namespace ConstraintHandler;

enum FAMILY { CONTACTS, JOINTS, HINGES, UNIVERSALS };

/// How many constraints of each family a body takes as its body A, and as many as its body B.
constexpr int MOST_ON_A_BODY[] = {80, 1, 1, 4};

constexpr float SMALL_VIOLATION = 1e-7f;  // In metres: rounding alone keeps some constraint above 0.

static FLOAT4 Clamped(FLOAT4 v, float limit)
{
    const FLOAT4 most = ZERO + limit;
    const FLOAT4 below = v > most ? most : v;
    return below < -most ? -most : below;
}

/// One call of Solve. Violations are lengths in one array, in the order in which equal ones are resolved: the speeds
/// and the overlaps of contacts, then the errors and the speeds of joints, of hinges and of universals.
class STEP
{
public:
    explicit STEP(const SimInfo& options);

    void AddContacts(std::span<const CContact> contacts);
    template<class T>
    void AddJoints(std::span<T> joints, FAMILY family, bool resolveErrors, bool resolveCollisions);
    bool Iterate(int budget);
    void MoveBodies();

private:
    struct JOINT {
        CConstraint* constraint;
        SOLVER_BODY *a, *b;
        int measure[PASSES];  ///< -1 when the pass is switched off.
    };
    struct MEASURED {
        int16_t joint;
        int16_t pass;
    };

    SOLVER_BODY& Enter(CRigidBody* body);
    bool List(FAMILY family, SOLVER_BODY& a, SOLVER_BODY& b);
    void Measure(const JOINT& joint);
    int FindWorst() const;
    void Resolve(int measure);
    void Move(SOLVER_BODY& a, SOLVER_BODY& b, const CHANGES& changes, PASS pass);

    const SimInfo& m_options;
    CONTACT_SOLVER m_contacts;
    int m_contactMeasures = 0, m_measureCount = 0, m_bodyCount = 0, m_jointCount = 0;
    SOLVER_BODY m_bodies[1 + 2 * (MAX_CONTACTS + MAX_JOINTS)];  ///< The first is the fixed world.
    JOINT m_joints[MAX_JOINTS];
    MEASURED m_measured[PASSES * MAX_JOINTS];
    alignas(16) float m_measures[PASSES * (4 * MAX_CONTACTS + MAX_JOINTS) + 4];
};

STEP::STEP(const SimInfo& options) : m_options(options), m_contacts(options)
{
    m_bodies[m_bodyCount++] = SOLVER_BODY{.contactBlock = {-1, -1}};
}

SOLVER_BODY& STEP::Enter(CRigidBody* body)
{
    if (!body || body->solverIndex)
        return m_bodies[body ? body->solverIndex : 0];

    if (body->stale)
        body->Refresh();
    const float time = m_options.timestep;
    const CMatrix33& inertia = body->inverseInertia;
    SOLVER_BODY& entry = m_bodies[m_bodyCount];
    entry =
        SOLVER_BODY{.motion = {{Load(body->linearVelocity) * time, Load(body->angularVelocity) * time}, {ZERO, ZERO}},
                    .inverseInertia = {Load(inertia.row[0]), Load(inertia.row[1]), Load(inertia.row[2])},
                    .halfFall = body->mass > 0 ? Load(body->gravity) * (0.5f * time * time) : ZERO,
                    .inverseMass = body->InverseMass(),
                    .body = body,
                    .contactBlock = {-1, -1}};
    body->solverIndex = m_bodyCount++;
    return entry;
}

/// Counts a constraint on both bodies. False when neither can be moved, or when one has no room: then it takes no part.
bool STEP::List(FAMILY family, SOLVER_BODY& a, SOLVER_BODY& b)
{
    if (a.inverseMass + b.inverseMass == 0)
        return false;

    SOLVER_BODY* const bodies[2] = {&a, &b};
    bool hasRoom = true;
    for (int side = 0; side < 2; side++) {
        if (bodies[side]->inverseMass == 0 || bodies[side]->listed[family][side] < MOST_ON_A_BODY[family])
            continue;
        hasRoom = false;
        if (family == JOINTS)
            DEBUG_require(false, "0", "There is no space to store all joints on a body");
        if (family == HINGES)
            DEBUG_require(false, "0", "There is no space to store all hinges on a body");
        if (family == UNIVERSALS)
            DEBUG_printf("[VM] Attempt to add univeral to body %08x\n", unsigned(uintptr_t(bodies[side]->body)));
    }
    a.listed[family][0] += hasRoom;
    b.listed[family][1] += hasRoom;
    return hasRoom;
}

void STEP::AddContacts(std::span<const CContact> contacts)
{
    for (const CContact& contact : contacts) {
        SOLVER_BODY &a = Enter(contact.bodyA), &b = Enter(contact.bodyB);
        if (List(CONTACTS, a, b))
            m_contacts.Add(contact, a, b);
    }
    m_contactMeasures = m_measureCount = m_contacts.Measure(m_measures);
}

template<class T>
void STEP::AddJoints(std::span<T> joints, FAMILY family, bool resolveErrors, bool resolveCollisions)
{
    const int first = m_measureCount, count = int(joints.size());
    std::fill_n(m_measures + first, 2 * count, 0.0f);
    m_measureCount += 2 * count;

    for (int i = 0; i < count; i++) {
        SOLVER_BODY &a = Enter(joints[i].bodyA), &b = Enter(joints[i].bodyB);
        if (!List(family, a, b))
            continue;
        const int error = first + i, speed = first + count + i;
        m_measured[error - m_contactMeasures] = {int16_t(m_jointCount), POSITION};
        m_measured[speed - m_contactMeasures] = {int16_t(m_jointCount), VELOCITY};
        for (SOLVER_BODY* body : {&a, &b})
            if (body->inverseMass > 0)
                body->joints[body->jointCount++] = int16_t(m_jointCount);
        JOINT& joint = m_joints[m_jointCount++];
        joint = {&joints[i], &a, &b, {resolveCollisions ? speed : -1, resolveErrors ? error : -1}};
        joints[i].Prepare(a, b, m_options);
        Measure(joint);
    }
}

void STEP::Measure(const JOINT& joint)
{
    if (joint.measure[VELOCITY] >= 0)
        m_measures[joint.measure[VELOCITY]] = joint.constraint->VelocityError();
    if (joint.measure[POSITION] >= 0)
        m_measures[joint.measure[POSITION]] = joint.constraint->PositionError();
}

/// The first of the largest, or -1 when none matters.
int STEP::FindWorst() const
{
    const int blocks = (m_measureCount + 3) / 4;
    __m128 most = _mm_set1_ps(SMALL_VIOLATION);
    for (int i = 0; i < blocks; i++)
        most = _mm_max_ps(_mm_load_ps(m_measures + 4 * i), most);  // In this order a NaN is passed over.
    most = _mm_max_ps(most, _mm_shuffle_ps(most, most, _MM_SHUFFLE(1, 0, 3, 2)));
    most = _mm_max_ps(most, _mm_shuffle_ps(most, most, _MM_SHUFFLE(2, 3, 0, 1)));
    if (_mm_cvtss_f32(most) <= SMALL_VIOLATION)
        return -1;

    for (int i = 0;; i++)
        if (const int equal = _mm_movemask_ps(_mm_cmpeq_ps(_mm_load_ps(m_measures + 4 * i), most)))
            return 4 * i + std::countr_zero(unsigned(equal));
}

bool STEP::Iterate(int budget)
{
    const float coefficient = m_options.iterations_coefficient, error = m_options.max_linear_error_to_compensate;
    const float late = (coefficient - 1) / coefficient * float(budget);
    std::fill_n(m_measures + m_measureCount, 4, 0.0f);

    bool isFarApart = false;
    for (int i = 1; i <= budget; i++) {
        const int worst = FindWorst();
        if (worst < 0)
            break;
        isFarApart |= float(i) == late && error > 0 && m_measures[worst] >= 5 * error;
        Resolve(worst);
    }
    return isFarApart;
}

void STEP::Resolve(int measure)
{
    if (measure >= m_contactMeasures) {
        const MEASURED& measured = m_measured[measure - m_contactMeasures];
        const JOINT& joint = m_joints[measured.joint];
        const bool isError = measured.pass == POSITION;
        const CHANGES changes = isError ? joint.constraint->ResolveError() : joint.constraint->ResolveCollision();
        if (isError)
            Move(*joint.a, *joint.b, changes * m_options.projection_timestep_multiplier, POSITION);
        return Move(*joint.a, *joint.b, changes, VELOCITY);
    }

    const int place = measure % m_contacts.Count();
    SOLVER_BODY &a = m_contacts.BodyA(place), &b = m_contacts.BodyB(place);
    if (measure != place)
        return Move(a, b, m_contacts.ResolveError(place), POSITION);
    Move(a, b, m_contacts.ResolveCollision(place), VELOCITY);
    if (m_contacts.HasPairError(place))
        Move(a, b, m_contacts.ResolvePairError(place), POSITION);
}

void STEP::Move(SOLVER_BODY& a, SOLVER_BODY& b, const CHANGES& changes, PASS pass)
{
    const auto move = [&](SOLVER_BODY& body, const MOTION& change) {
        if (body.inverseMass == 0)
            return;
        body.motion[pass] = body.motion[pass] + change;
        if (pass == VELOCITY)
            body.motion[pass] = {Clamped(body.motion[pass].linear, MAX_LINEAR_SPEED * m_options.timestep),
                                 Clamped(body.motion[pass].angular, MAX_ANGULAR_SPEED * m_options.timestep)};
        m_contacts.Spread(body, change, pass);
    };
    move(a, changes.a);
    move(b, changes.b);
    for (const SOLVER_BODY* body : {&a, &b})
        for (int i = 0; i < body->jointCount; i++)
            Measure(m_joints[body->joints[i]]);
}

void STEP::MoveBodies()
{
    for (int i = 1; i < m_bodyCount; i++) {
        const SOLVER_BODY& entry = m_bodies[i];
        CRigidBody& body = *entry.body;
        body.solverIndex = 0;
        if (entry.inverseMass == 0)
            continue;
        const MOTION &speed = entry.motion[VELOCITY], &way = entry.motion[POSITION];
        body.SetLinearVelocity(Store(speed.linear / m_options.timestep));
        body.SetAngularVelocity(Store(speed.angular / m_options.timestep));
        body.SetPosition(body.position + Store(way.linear));
        body.Turn(Store(way.angular), 1);
    }
}

bool ConstraintHandler::Solve(std::span<const CContact> contacts, std::span<CJoint> joints, std::span<CHinge> hinges,
                              std::span<CUniversal> universals, const SimInfo& options)
{
    const size_t count = contacts.size() + joints.size() + hinges.size() + universals.size();
    const int budget = int(float(count) * options.iterations_coefficient);
    if (budget < 1 || !(options.timestep > 0))
        return false;
    if (!DEBUG_require(contacts.size() <= MAX_CONTACTS && count - contacts.size() <= MAX_JOINTS, "count <= MAX"))
        return false;

    for (CHinge& hinge : hinges)
        hinge.RepairFlip();
    STEP step(options);
    step.AddContacts(contacts);
    step.AddJoints(joints, JOINTS, options.do_error_resolution_for_joints, options.do_collision_resolution_for_joints);
    step.AddJoints(hinges, HINGES, options.do_error_resolution_for_hinges, options.do_collision_resolution_for_hinges);
    step.AddJoints(universals, UNIVERSALS, options.do_error_resolution_for_universals,
                   options.do_collision_resolution_for_universals);
    const bool isFarApart = step.Iterate(budget);
    step.MoveBodies();
    return isFarApart;
}
