#include "velomat/contactsolver.h"
#include "velomat/body.h"
#include "velomat/pairsolve.h"
#include <algorithm>
#include <cmath>
#include <utility>

constexpr float NEVER = -1e30f;         // The measure of a place without a contact, and of a pass that is switched off.
constexpr float SMALL_OVERLAP = 1e-7f;  // In metres.

void CONTACT_SOLVER::Add(const CContact& source, SOLVER_BODY& a, SOLVER_BODY& b)
{
    CVector3 axes[3] = {source.normal, {}, {}};
    if (dot(axes[0], axes[0]) == 0)
        axes[0] = {0, 0, 1};
    const bool hasFriction = source.friction > 0;
    if (hasFriction)
        MakeTangentBasis(axes[0], &axes[1], &axes[2]);

    CONTACT& contact = m_contacts[m_contactCount];
    for (int i = 0; i < 3; i++)
        contact.axis[i] = Load(axes[i]);
    contact.element[0] = FLOAT4{axes[0].x, axes[1].x, axes[2].x};
    contact.element[1] = FLOAT4{axes[0].y, axes[1].y, axes[2].y};
    contact.element[2] = FLOAT4{axes[0].z, axes[1].z, axes[2].z};
    contact.offsetA = source.bodyA ? Load(source.point - source.bodyA->position) : ZERO;
    contact.offsetB = source.bodyB ? Load(source.point - source.bodyB->position) : ZERO;
    contact.a = &a;
    contact.b = &b;
    contact.friction = hasFriction ? source.friction : 0;
    contact.pair = -1;

    const float gap = m_options.contact_buffer_width - source.depth;
    contact.start[POSITION] = FLOAT4{gap};
    contact.start[VELOCITY] = hasFriction ? InAxes(contact, a.halfFall - b.halfFall) : ZERO;
    contact.start[VELOCITY][0] += ApproachFor(gap);
    AddToBlock(contact);
    m_contactCount++;
}

/// An overlap counts as an approach, and a small gap as a parting.
float CONTACT_SOLVER::ApproachFor(float gap) const
{
    const float deepest = m_options.max_linear_error_to_compensate,
                steps = m_options.contacts_relaxation_timestep_multiplier;
    if (steps == 0 || gap > 0.5f * m_options.contact_buffer_width)
        return 0;
    return (deepest >= 0 ? std::max(gap, -deepest) : gap) / steps;
}

void CONTACT_SOLVER::AddToBlock(CONTACT& contact)
{
    BLOCK* block = m_blockCount ? &m_blocks[m_blockCount - 1] : nullptr;
    if (!block || block->count == 4 || block->a != contact.a || block->b != contact.b) {
        block = &m_blocks[m_blockCount++];
        *block = BLOCK{.a = contact.a, .b = contact.b};
    }
    const FLOAT4 normal = contact.axis[0], armA = cross(contact.offsetA, normal), armB = cross(contact.offsetB, normal);
    for (int i = 0; i < 3; i++) {
        block->normal[i][block->count] = normal[i];
        block->armA[i][block->count] = armA[i];
        block->armB[i][block->count] = armB[i];
    }
    contact.place = int16_t((block - m_blocks) * 4 + block->count);
    block->contact[block->count++] = int16_t(&contact - m_contacts);
}

int CONTACT_SOLVER::Measure(float* measures)
{
    // From the last to the first, so that the bodies list them in order.
    for (int i = m_blockCount - 1; i >= 0; i--) {
        BLOCK& block = m_blocks[i];
        block.next[0] = std::exchange(block.a->contactBlock[0], int16_t(i));
        block.next[1] = std::exchange(block.b->contactBlock[1], int16_t(i));
    }

    const bool isOn[PASSES] = {m_options.do_collision_resolution_for_contacts != 0,
                               m_options.do_error_resolution_for_contacts != 0};
    for (const PASS pass : {VELOCITY, POSITION}) {
        m_measures[pass] = measures + pass * Count();
        std::fill_n(m_measures[pass], Count(), NEVER);
        for (int i = 0; isOn[pass] && i < m_contactCount; i++)
            m_measures[pass][m_contacts[i].place] = -Rows(m_contacts[i], pass)[0];
    }
    return PASSES * Count();
}

/// How the speeds of four contacts along their normals follow a body.
static FLOAT4 Follow(const FLOAT4 (&normal)[3], const FLOAT4 (&arm)[3], const MOTION& change)
{
    const FLOAT4 &linear = change.linear, &angular = change.angular;
    return normal[0] * linear[0] + normal[1] * linear[1] + normal[2] * linear[2] +
           (arm[0] * angular[0] + arm[1] * angular[1] + arm[2] * angular[2]);
}

void CONTACT_SOLVER::Spread(const SOLVER_BODY& body, const MOTION& change, PASS pass)
{
    FLOAT4* const measures = reinterpret_cast<FLOAT4*>(m_measures[pass]);
    for (int i = body.contactBlock[0]; i >= 0; i = m_blocks[i].next[0])
        measures[i] -= Follow(m_blocks[i].normal, m_blocks[i].armA, change);
    for (int i = body.contactBlock[1]; i >= 0; i = m_blocks[i].next[1])
        measures[i] += Follow(m_blocks[i].normal, m_blocks[i].armB, change);
}

FLOAT4 CONTACT_SOLVER::InAxes(const CONTACT& contact, FLOAT4 v)
{
    return contact.element[0] * v[0] + contact.element[1] * v[1] + contact.element[2] * v[2];
}

/// Speeds or gaps along the contact's axes.
FLOAT4 CONTACT_SOLVER::Rows(const CONTACT& contact, PASS pass) const
{
    const FLOAT4 motion =
        PointMotion(contact.a->motion[pass], contact.offsetA) - PointMotion(contact.b->motion[pass], contact.offsetB);
    return contact.start[pass] + InAxes(contact, motion);
}

ROWS CONTACT_SOLVER::Rows(const PAIR& pair, PASS pass) const
{
    // Along the normals the measures decide: what they show must end when it is resolved.
    const auto rows = [&](const CONTACT& contact) {
        FLOAT4 speeds = Rows(contact, pass);
        speeds[0] = -m_measures[pass][contact.place];
        return speeds;
    };
    return {rows(m_contacts[pair.contact[0]]), pair.contact[1] < 0 ? ZERO : rows(m_contacts[pair.contact[1]])};
}

CHANGES CONTACT_SOLVER::ResolveCollision(int place)
{
    const PAIR& pair = PairOf(place);
    const ROWS speeds = Rows(pair, VELOCITY);
    if (pair.contact[1] < 0)
        return Push(pair, {StopAlone(pair, speeds.first), ZERO});
    // Two contacts that each stopped all of it would overshoot.
    const int lead = pair.contact[0] == ContactAt(place) ? 0 : 1;
    return Push(pair, StopPair(pair, speeds * 0.9f, lead, m_options.timestep));
}

const CONTACT_SOLVER::PAIR& CONTACT_SOLVER::PairOf(int place)
{
    CONTACT& contact = m_contacts[ContactAt(place)];
    if (contact.pair >= 0)
        return m_pairs[contact.pair];

    const int partner = m_options.pair_contacts ? FindPartner(contact) : -1;
    PAIR& pair = m_pairs[m_pairCount];
    pair.contact[0] = int16_t(&contact - m_contacts);
    pair.contact[1] = int16_t(partner);

    ROW_AXES rows[6];
    std::fill_n(rows, 6, ROW_AXES{ZERO, ZERO, ZERO});
    for (int i = 0; i < (partner < 0 ? 1 : 2); i++) {
        CONTACT& member = m_contacts[pair.contact[i]];
        member.pair = int16_t(m_pairCount);
        for (int axis = 0; axis < 3; axis++)
            rows[i * 3 + axis] = {member.axis[axis], cross(member.offsetA, member.axis[axis]),
                                  cross(member.offsetB, member.axis[axis])};
    }
    pair.mass = EffectiveMass(rows, *contact.a, *contact.b);
    for (int i = 0; partner >= 0 && i < 6; i++)
        pair.mass.at(i, i) *= m_options.pair_diagonal_scale;
    pair.response = Inverse(pair.mass);
    m_pairCount++;
    return pair;
}

/// The contact of the same bodies, this one included, that a push here brings together most: on a box, the opposite
/// corner. None when that is this one, or when it faces another way.
int CONTACT_SOLVER::FindPartner(const CONTACT& contact) const
{
    const FLOAT4 normal = contact.axis[0];
    const MOTION a = contact.a->Response(normal, cross(contact.offsetA, normal));
    const MOTION b = contact.b->Response(normal, cross(contact.offsetB, normal));

    const int side = contact.a->inverseMass > 0 ? 0 : 1;
    int partner = -1;
    float least = 1e30f;
    for (int i = (side ? contact.b : contact.a)->contactBlock[side]; i >= 0; i = m_blocks[i].next[side]) {
        const BLOCK& block = m_blocks[i];
        if (block.a != contact.a || block.b != contact.b)
            continue;
        const FLOAT4 speeds = Follow(block.normal, block.armA, a) + Follow(block.normal, block.armB, b);
        for (int j = 0; j < block.count; j++)
            if (speeds[j] < least) {
                least = speeds[j];
                partner = block.contact[j];
            }
    }
    const bool isOther = partner >= 0 && &m_contacts[partner] != &contact;
    return isOther && dot(normal, m_contacts[partner].axis[0]) > 0.8f ? partner : -1;
}

FLOAT4 CONTACT_SOLVER::StopAlone(const PAIR& pair, FLOAT4 speeds) const
{
    const float friction = m_contacts[pair.contact[0]].friction;
    const MATRIX6& mass = pair.mass;
    const FLOAT4 sticking = (pair.response * ROWS{speeds * -0.9f, ZERO}).first;
    const float across = std::hypot(sticking[1], sticking[2]);
    if (across > 0 && across <= friction * sticking[0])
        return sticking;

    if (across > 0) {
        const float x = sticking[1] / across, y = sticking[2] / across;
        const float normal = -speeds[0] / (mass.at(0, 0) + friction * (mass.at(0, 1) * x + mass.at(0, 2) * y));
        if (normal >= 0)
            return FLOAT4{normal, friction * normal * x, friction * normal * y};
    }
    return FLOAT4{-speeds[0] / mass.at(0, 0)};
}

/// Whether a contact can give an impulse: it does not pull, and friction is not larger than it may be.
static bool IsPossible(FLOAT4 impulse, float friction)
{
    const float most = friction * impulse[0];
    return impulse[0] >= 0 && impulse[1] * impulse[1] + impulse[2] * impulse[2] <= most * most;
}

/// `lead` is the contact to satisfy first; the speeds are those of one `time`.
ROWS CONTACT_SOLVER::StopPair(const PAIR& pair, const ROWS& speeds, int lead, float time) const
{
    const float frictions[2] = {m_contacts[pair.contact[lead]].friction, m_contacts[pair.contact[1 - lead]].friction};
    ROWS impulses = pair.response * (speeds * -1);
    if (IsPossible(impulses.first, frictions[lead]) && IsPossible(impulses.second, frictions[1 - lead]))
        return impulses;

    // The solver has absolute limits, so it works on speeds a second and for a mass of about 1.
    const float scale = 1 / pair.mass.at(lead * 3, lead * 3);
    float matrix[6][6], left[6], found[6];
    for (int i = 0; i < 6; i++) {
        const int row = (i + lead * 3) % 6;
        left[i] = (row < 3 ? speeds.first[row] : speeds.second[row - 3]) / time;
        for (int j = 0; j < 6; j++)
            matrix[i][j] = pair.mass.at(row, (j + lead * 3) % 6) * scale;
    }
    ContactPairSolve(found, matrix, left, frictions);
    const FLOAT4 first = FLOAT4{found[0], found[1], found[2]} * (scale * time);
    const FLOAT4 second = FLOAT4{found[3], found[4], found[5]} * (scale * time);
    return lead ? ROWS{second, first} : ROWS{first, second};
}

CHANGES CONTACT_SOLVER::Push(const PAIR& pair, const ROWS& impulses) const
{
    FLOAT4 linear = ZERO, torqueA = ZERO, torqueB = ZERO;
    const auto add = [&](const CONTACT& contact, FLOAT4 impulse) {
        const FLOAT4 push = contact.axis[0] * impulse[0] + contact.axis[1] * impulse[1] + contact.axis[2] * impulse[2];
        linear += push;
        torqueA += cross(contact.offsetA, push);
        torqueB += cross(contact.offsetB, push);
    };
    const CONTACT& first = m_contacts[pair.contact[0]];
    add(first, impulses.first);
    if (pair.contact[1] >= 0)
        add(m_contacts[pair.contact[1]], impulses.second);
    return {first.a->Response(linear, torqueA), -first.b->Response(linear, torqueB)};
}

bool CONTACT_SOLVER::HasPairError(int place) const
{
    const PAIR& pair = m_pairs[m_contacts[ContactAt(place)].pair];
    const auto overlap = [&](int contact) { return contact < 0 ? 0 : m_measures[POSITION][m_contacts[contact].place]; };
    return std::max(overlap(pair.contact[0]), overlap(pair.contact[1])) > SMALL_OVERLAP;
}

CHANGES CONTACT_SOLVER::ResolvePairError(int place) const
{
    const int contact = ContactAt(place);
    const PAIR& pair = m_pairs[m_contacts[contact].pair];
    if (pair.contact[1] < 0)
        return ResolveError(place);

    const ROWS gaps = Rows(pair, POSITION);
    const float difference = gaps.first[0] - gaps.second[0];
    const int lead = difference == 0 ? (pair.contact[0] == contact ? 1 : 0) : difference > 0 ? 1 : 0;
    return Push(pair, StopPair(pair, gaps, lead, m_options.projection_timestep_multiplier * m_options.timestep));
}

CHANGES CONTACT_SOLVER::ResolveError(int place) const
{
    const CONTACT& contact = m_contacts[ContactAt(place)];
    const FLOAT4 normal = contact.axis[0];
    struct SIDE {
        const SOLVER_BODY& body;
        FLOAT4 arm;
        float square;   ///< Of the arm's length.
        float turning;  ///< How easily the point gives way by turning; by moving it does so by the inverse mass.
    };
    const auto side = [&](const SOLVER_BODY& body, FLOAT4 offset) {
        const FLOAT4 arm = cross(offset, normal);
        const float square = dot(arm, arm);
        const float resistance = body.inverseMass > 0 ? dot(arm, Load(ToLocal(body.body->inertia, Store(arm)))) : 0;
        return SIDE{body, arm, square, resistance > 0 ? square * square / resistance : 0};
    };
    const SIDE a = side(*contact.a, contact.offsetA), b = side(*contact.b, contact.offsetB);
    const float overlap = m_measures[POSITION][place];
    const float force = overlap / (a.body.inverseMass + a.turning + b.body.inverseMass + b.turning);

    // What a body must not turn, it moves.
    const float mostTurn = m_options.max_angular_error_to_compensate;
    const auto change = [&](const SIDE& side) {
        const float wanted = side.turning * force, most = mostTurn * std::sqrt(side.square);
        const float turn = mostTurn >= 0 ? std::min(wanted, most) : wanted;
        return MOTION{normal * (side.body.inverseMass * force + wanted - turn),
                      side.square > 0 ? side.arm * (turn / side.square) : ZERO};
    };
    return {change(a), -change(b)};
}
