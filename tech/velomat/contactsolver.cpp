#include "velomat/contactsolver.h"
#include "velomat/body.h"
#include "velomat/pairsolve.h"
#include <algorithm>
#include <cmath>
#include <utility>

constexpr float NEVER = -1e30f;         // The measure of a missing contact, and of a pass that is switched off.
constexpr float SMALL_OVERLAP = 1e-7f;  // In metres.

void CONTACT_SOLVER::Add(const CContact& source, SOLVER_BODY& a, SOLVER_BODY& b)
{
    CONTACT contact = {.axis = {source.normal},
                       .offsetA = source.bodyA ? source.point - source.bodyA->position : CVector3{},
                       .offsetB = source.bodyB ? source.point - source.bodyB->position : CVector3{},
                       .a = &a,
                       .b = &b,
                       .friction = std::max(source.friction, 0.0f)};
    if (dot(source.normal, source.normal) == 0)
        contact.axis[0] = {0, 0, 1};
    if (contact.friction > 0)
        MakeTangentBasis(contact.axis[0], &contact.axis[1], &contact.axis[2]);

    const auto speed = [](const SOLVER_BODY& body, const CVector3& offset) {
        return First(body.motion.linear) + cross(First(body.motion.angular), offset);
    };
    const CVector3 fall = contact.friction > 0 ? a.halfFall - b.halfFall : CVector3{};
    const float parting = dot(contact.axis[0], speed(a, contact.offsetA) - speed(b, contact.offsetB) + fall);
    const float gap = m_options.contact_buffer_width - source.depth;
    AddToBlock(contact, m_options.do_collision_resolution_for_contacts ? -parting - PartingFor(gap) : NEVER,
               m_options.do_error_resolution_for_contacts ? -gap - GetAllowance(a, b) : NEVER);
}

/// Resting bodies sink a little in each step. Those with joints are not lifted for that, which would tug at the joints:
/// the relaxation holds them before they are twice as deep.
float CONTACT_SOLVER::GetAllowance(const SOLVER_BODY& a, const SOLVER_BODY& b) const
{
    if (!a.isJointed && !b.isJointed)
        return 0;
    const CVector3 fall = a.halfFall - b.halfFall;
    return std::min(2 * m_options.contacts_relaxation_timestep_multiplier * VEC3_length(&fall),
                    m_options.contact_buffer_width);
}

/// An overlap counts as an approach, and a small gap as a parting.
float CONTACT_SOLVER::PartingFor(float gap) const
{
    const float deepest = m_options.max_linear_error_to_compensate;
    const float steps = m_options.contacts_relaxation_timestep_multiplier;
    if (steps == 0 || gap > 0.5f * m_options.contact_buffer_width)
        return 0;
    return (deepest >= 0 ? std::max(gap, -deepest) : gap) / steps;
}

void CONTACT_SOLVER::AddToBlock(const CONTACT& contact, float approach, float overlap)
{
    const CONTACT* const last = m_blockCount ? m_contacts[m_blockCount - 1] : nullptr;
    const bool isSecond = last && !last[1].a && last->a == contact.a && last->b == contact.b;
    const int block = isSecond ? m_blockCount - 1 : m_blockCount++;
    m_contacts[block][isSecond] = contact;
    if (!isSecond) {
        m_contacts[block][1].a = nullptr;
        for (CONTACT_FOLLOWER& follower : m_followers[block])
            follower = {NOWHERE, NOWHERE, nullptr, block};
        m_violations.Add(FLOAT4{approach, NEVER, overlap, NEVER});
    } else {
        m_violations.Set(block, FLOAT4{m_violations[block][0], approach, m_violations[block][2], overlap});
    }

    // Violations grow when body A moves against the normal, and when body B moves along it.
    const FLOAT4 place = isSecond ? FLOAT4{0, 1, 0, 1} : FLOAT4{1, 0, 1, 0};
    const auto add = [place](CONTACT_FOLLOWER& follower, const CVector3& normal, const CVector3& arm) {
        follower.linear = follower.linear + All(normal) * place;
        follower.angular = follower.angular + All(arm) * place;
    };
    const CVector3& normal = contact.axis[0];
    add(m_followers[block][0], -normal, cross(normal, contact.offsetA));
    add(m_followers[block][1], normal, cross(contact.offsetB, normal));
}

int CONTACT_SOLVER::Link()
{
    // From the last to the first, so that the bodies list them in order.
    for (int i = m_blockCount - 1; i >= 0; i--) {
        m_followers[i][0].next = std::exchange(m_contacts[i][0].a->followers, &m_followers[i][0]);
        m_followers[i][1].next = std::exchange(m_contacts[i][0].b->followers, &m_followers[i][1]);
    }
    return m_blockCount;
}

void CONTACT_SOLVER::Follow(const SOLVER_BODY& body, const MOTION& change)
{
    const MOTION moved = change;  // A copy stays in registers, whatever the measures may overlap.
    for (const CONTACT_FOLLOWER* i = body.followers; i; i = i->next)
        m_violations.Set(i->block,
                         m_violations[i->block] + (dot(i->linear, moved.linear) + dot(i->angular, moved.angular)));
}

CONTACT_SOLVER::PAIR& CONTACT_SOLVER::MakePair(int contact)
{
    static constexpr CONTACT NONE = {};
    const int partner = m_options.pair_contacts ? FindPartner(contact) : contact;
    const bool isLone = partner == contact;
    const CONTACT &first = At(contact), &second = isLone ? NONE : At(partner);
    const auto both = [](const CVector3& a, const CVector3& b) {
        return WIDE_VECTOR{{a.x, b.x, a.x, b.x}, {a.y, b.y, a.y, b.y}, {a.z, b.z, a.z, b.z}};
    };

    PAIR& pair = m_pairs[m_pairCount++];
    const WIDE_VECTOR offsetA = both(first.offsetA, second.offsetA), offsetB = both(first.offsetB, second.offsetB);
    const WIDE_VECTOR fall = All(first.a->halfFall - first.b->halfFall) * Halves(1, 0);
    for (int i = 0; i < 3; i++) {
        pair.rows.along[i] = both(first.axis[i], second.axis[i]);
        pair.rows.armA[i] = cross(offsetA, pair.rows.along[i]);
        pair.rows.armB[i] = cross(offsetB, pair.rows.along[i]);
        pair.rows.start[i] = dot(pair.rows.along[i], fall);
    }
    pair.mass = pair.rows.Prepare(*first.a, *first.b, !isLone, isLone ? 1 : m_options.pair_diagonal_scale);
    pair.friction = FLOAT4{first.friction, second.friction, first.friction, second.friction};
    pair.impulses = NOWHERE;
    pair.contact[0] = contact;
    pair.contact[1] = partner;
    At(contact).pair = At(partner).pair = &pair;
    return pair;
}

/// The contact of the same bodies that a push here brings together most: on a box, the opposite corner. The contact
/// itself when that is this one, or when it faces another way.
int CONTACT_SOLVER::FindPartner(int contact) const
{
    const CONTACT& pushed = At(contact);
    const WIDE_VECTOR normal = All(pushed.axis[0]);
    const MOTION a = pushed.a->Response(normal, cross(All(pushed.offsetA), normal));
    const MOTION b = pushed.b->Response(-normal, cross(normal, All(pushed.offsetB)));

    int partner = contact;
    float most = NEVER;
    for (auto i = (pushed.a->IsFixed() ? pushed.b : pushed.a)->followers; i; i = i->next) {
        const CONTACT(&candidates)[2] = m_contacts[i->block];
        if (candidates[0].a != pushed.a || candidates[0].b != pushed.b)
            continue;
        const auto& [ofA, ofB] = m_followers[i->block];
        const FLOAT4 approach = dot(ofA.linear, a.linear) + dot(ofA.angular, a.angular) + dot(ofB.linear, b.linear) +
                                dot(ofB.angular, b.angular);
        for (int j = 0; j < 2; j++) {
            if (candidates[j].a && approach[j] > most) {
                most = approach[j];
                partner = 4 * i->block + j;
            }
        }
    }
    return dot(pushed.axis[0], At(partner).axis[0]) > 0.8f ? partner : contact;
}

/// A bit for each impulse that does not pull and has no more friction than it may.
static int FindPossible(const WIDE_VECTOR& impulses, FLOAT4 friction)
{
    const FLOAT4 most = friction * impulses.x, across = impulses.y * impulses.y + impulses.z * impulses.z;
    return _mm_movemask_ps(FLOAT4((impulses.x >= 0) & (across <= most * most)));
}

CHANGES CONTACT_SOLVER::Resolve(int place)
{
    const int contact = place & ~2;
    const CONTACT& resolved = At(contact);
    const SOLVER_BODY &a = *resolved.a, &b = *resolved.b;
    const bool isNew = !resolved.pair;
    PAIR& pair = isNew ? MakePair(contact) : *resolved.pair;
    const auto& [first, second] = pair.contact;
    if (first == second && place != contact)
        return ResolveError(contact);

    // Along the normals the violations decide: what they show must end when it is resolved.
    WIDE_VECTOR rows = pair.rows.Read(a.motion, b.motion);
    rows.x = -FLOAT4{m_violations.At(first), m_violations.At(second), m_violations.At(first + 2),
                     m_violations.At(second + 2)};
    if (first == second) {
        const CHANGES changes = pair.rows.Push(StopAlone(pair, rows), a, b);
        return rows.x[2] < -SMALL_OVERLAP ? changes + ResolveError(contact) : changes;
    }

    // What the pair has pushed too far in this step it takes back; only the sum must not pull.
    const FLOAT4 needed = (rows.x < -SMALL_OVERLAP) | (pair.impulses.x > 0) ? All(1) : ZERO;
    // The load of a stack reaches the ground bit by bit: from the second time on, larger bits do so sooner. Not for
    // anything faster than a body falls in a step, which would bounce.
    const float fall = std::fabs(dot(resolved.axis[0], a.halfFall + b.halfFall));
    const bool passesLoad = !isNew && m_violations.At(place) <= fall;
    rows = rows * ((passesLoad ? All(1.8f) : Halves(0.9f, 1)) * _mm_max_ps(needed, Swapped(needed)));
    WIDE_VECTOR impulses = pair.impulses + pair.rows.Answer(rows);
    const int possible = FindPossible(impulses, pair.friction);
    if (possible != 15)
        rows = rows - pair.mass.Speeds(pair.impulses);
    if ((possible & 3) != 3)
        StopPair(pair, rows, VELOCITY, contact == first ? 0 : 1, &impulses);
    if ((possible & 12) != 12) {
        // The deeper one leads, or else the partner.
        const bool secondLeads = rows.x[3] < rows.x[2] || (rows.x[3] == rows.x[2] && contact == first);
        StopPair(pair, rows, POSITION, secondLeads ? 1 : 0, &impulses);
    }
    const WIDE_VECTOR change = impulses - pair.impulses;
    pair.impulses = impulses;
    return pair.rows.Push(change, a, b);
}

/// The impulse that stops a lone contact.
WIDE_VECTOR CONTACT_SOLVER::StopAlone(const PAIR& pair, const WIDE_VECTOR& rows) const
{
    const FLOAT4 ofSpeed = {1, 0, 0, 0};
    const float friction = pair.friction[0], speed = rows.x[0];
    const WIDE_VECTOR sticking = pair.rows.Answer(rows * (ofSpeed * 0.9f));
    const float across = std::hypot(sticking.y[0], sticking.z[0]);
    if (across > 0 && across <= friction * sticking.x[0])
        return sticking;

    const WIDE_VECTOR& mass = pair.mass.ownGroup[0];
    if (across > 0) {
        const float slide1 = friction * sticking.y[0] / across, slide2 = friction * sticking.z[0] / across;
        const float normal = -speed / (mass.x[0] + mass.y[0] * slide1 + mass.z[0] * slide2);
        if (normal >= 0)
            return All({normal, normal * slide1, normal * slide2}) * ofSpeed;
    }
    return All({-speed / mass.x[0], 0, 0}) * ofSpeed;
}

/// Impulses within their limits, for speeds or for overlaps. `lead` is the contact to satisfy first.
void CONTACT_SOLVER::StopPair(const PAIR& pair, const WIDE_VECTOR& rows, PASS pass, int lead,
                              WIDE_VECTOR* impulses) const
{
    const int places[2] = {2 * pass + lead, 2 * pass + 1 - lead};
    const float frictions[2] = {pair.friction[places[0]], pair.friction[places[1]]};

    // The solver has absolute limits, so it works on speeds a second and for a mass of about 1.
    const float scale = 1 / pair.mass.ownGroup[0].x[lead];
    const float time = m_options.timestep * (pass == POSITION ? m_options.projection_timestep_multiplier : 1);
    float matrix[6][6], speeds[6], found[6];
    for (int i = 0; i < 6; i++) {
        const int place = places[i / 3];
        speeds[i] = rows[i % 3][place] / time;
        for (int j = 0; j < 6; j++)
            matrix[i][j] = scale * (i / 3 == j / 3 ? pair.mass.ownGroup : pair.mass.other)[i % 3][j % 3][place];
    }
    ContactPairSolve(found, matrix, speeds, frictions);
    for (int i = 0; i < 6; i++)
        (*impulses)[i % 3][places[i / 3]] = found[i] * scale * time;
}

CHANGES CONTACT_SOLVER::ResolveError(int index) const
{
    const CONTACT& contact = At(index);
    const CVector3& normal = contact.axis[0];
    struct SIDE {
        float inverseMass;
        CVector3 arm;
        float turning;  ///< How easily the point gives way by turning; by moving it does so by the inverse mass.
    };
    const auto side = [&](const SOLVER_BODY& body, const CVector3& offset) {
        const CVector3 arm = cross(offset, normal);
        const float resistance = body.IsFixed() ? 0 : dot(arm, ToLocal(body.body->inertia, arm));
        const float square = dot(arm, arm);
        return SIDE{body.inverseMass[0], arm, resistance > 0 ? square * square / resistance : 0};
    };
    const SIDE a = side(*contact.a, contact.offsetA), b = side(*contact.b, contact.offsetB);
    const float force = m_violations.At(index + 2) / (a.inverseMass + a.turning + b.inverseMass + b.turning);

    // What a body must not turn, it moves.
    const float mostTurn = m_options.max_angular_error_to_compensate;
    const auto change = [&](const SIDE& side, float direction) {
        const float length = VEC3_length(&side.arm), wanted = side.turning * force;
        const float turn = mostTurn >= 0 ? std::min(wanted, mostTurn * length) : wanted;
        const CVector3 way = normal * (side.inverseMass * force + wanted - turn);
        const CVector3 angle = length > 0 ? side.arm * (turn / (length * length)) : CVector3{};
        const FLOAT4 place = Halves(0, direction);
        return MOTION{All(way) * place, All(angle) * place};
    };
    return {change(a, 1), change(b, -1)};
}
