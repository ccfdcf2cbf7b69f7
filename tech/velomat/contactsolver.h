/// The contacts of one step. How fast they approach and how deep they are along their normals is searched in every
/// iteration, so these measures are kept current, four contacts of the same bodies at a time. Everything else is worked
/// out when a contact is resolved.
#pragma once
#include "velomat/contact.h"
#include "velomat/handler.h"
#include "velomat/solver.h"

class CONTACT_SOLVER
{
public:
    explicit CONTACT_SOLVER(const SimInfo& options) : m_options(options) {}

    void Add(const CContact& contact, SOLVER_BODY& a, SOLVER_BODY& b);
    /// After the last contact. Writes the measures, all for speeds and then all for overlaps; returns their count.
    int Measure(float* measures);
    void Spread(const SOLVER_BODY& body, const MOTION& change, PASS pass);  ///< The body's motion has changed.

    /// A contact is named by the place of its measures within a pass.
    int Count() const { return m_blockCount * 4; }
    SOLVER_BODY& BodyA(int place) const { return *m_blocks[place / 4].a; }
    SOLVER_BODY& BodyB(int place) const { return *m_blocks[place / 4].b; }

    /// Ends the approach, together with that of the best other contact of the same bodies.
    CHANGES ResolveCollision(int place);
    CHANGES ResolveError(int place) const;  ///< Ends the overlap of this contact alone.

    /// The same for all that ResolveCollision has just worked on.
    bool HasPairError(int place) const;
    CHANGES ResolvePairError(int place) const;

private:
    struct CONTACT {
        FLOAT4 axis[3];     ///< The normal and two tangents, which are 0 without friction.
        FLOAT4 element[3];  ///< The x, y and z of all three.
        FLOAT4 offsetA, offsetB;
        FLOAT4 start[PASSES];  ///< Along the axes: what adds to the speeds of the bodies, and the gap.
        SOLVER_BODY *a, *b;
        float friction;
        int16_t place;
        int16_t pair;  ///< -1 until the contact is resolved.
    };

    /// How the measures of up to four contacts follow the bodies; 0 in unused places.
    struct BLOCK {
        FLOAT4 normal[3], armA[3], armB[3];
        SOLVER_BODY *a, *b;
        int16_t next[2];  ///< The next block of the same body A, and of the same body B.
        int16_t count;
        int16_t contact[4];
    };

    /// Contacts that are resolved together; a lone one has no second.
    struct PAIR {
        int16_t contact[2];
        MATRIX6 mass, response;
    };

    void AddToBlock(CONTACT& contact);
    float ApproachFor(float gap) const;
    int ContactAt(int place) const { return m_blocks[place / 4].contact[place % 4]; }

    static FLOAT4 InAxes(const CONTACT& contact, FLOAT4 v);
    FLOAT4 Rows(const CONTACT& contact, PASS pass) const;
    ROWS Rows(const PAIR& pair, PASS pass) const;

    const PAIR& PairOf(int place);
    int FindPartner(const CONTACT& contact) const;
    FLOAT4 StopAlone(const PAIR& pair, FLOAT4 speeds) const;
    ROWS StopPair(const PAIR& pair, const ROWS& speeds, int lead, float time) const;
    CHANGES Push(const PAIR& pair, const ROWS& impulses) const;

    const SimInfo& m_options;
    float* m_measures[PASSES];
    int m_contactCount = 0, m_blockCount = 0, m_pairCount = 0;
    CONTACT m_contacts[ConstraintHandler::MAX_CONTACTS];
    BLOCK m_blocks[ConstraintHandler::MAX_CONTACTS];
    PAIR m_pairs[ConstraintHandler::MAX_CONTACTS];
};
