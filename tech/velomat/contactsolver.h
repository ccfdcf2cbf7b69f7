/// The contacts of one step. How fast they approach and how deep they are along their normals is searched in every
/// iteration, so these violations are kept current, for a block of two contacts of the same bodies at a time. All else
/// is worked out when a contact is resolved.
#pragma once
#include "velomat/contact.h"
#include "velomat/solver.h"
#include "velomat/violations.h"

/// How the violations of a block change with one of its bodies. 0 for a missing second contact.
struct CONTACT_FOLLOWER {
    WIDE_VECTOR linear, angular;
    CONTACT_FOLLOWER* next;  ///< Of the same body.
    int block;
};

/// A contact is named by the place of its approach among the violations: 4 x its block + 0 or 1. Its overlap is 2 on.
class CONTACT_SOLVER
{
public:
    CONTACT_SOLVER(const SimInfo& options, VIOLATIONS& violations) : m_options(options), m_violations(violations) {}

    void Add(const CContact& contact, SOLVER_BODY& a, SOLVER_BODY& b);
    int Link();  ///< After the last contact. Returns the number of blocks.
    void Follow(const SOLVER_BODY& body, const MOTION& change);  ///< The body's motion has changed.

    SOLVER_BODY& BodyA(int contact) const { return *m_contacts[contact / 4][0].a; }
    SOLVER_BODY& BodyB(int contact) const { return *m_contacts[contact / 4][0].b; }

    /// Ends the approach and the overlap, together with those of the best other contact of the bodies. A lone contact
    /// whose overlap is the worst keeps its speed.
    CHANGES Resolve(int place);

private:
    /// Two contacts that are resolved together, each with a group of rows: the normal and the tangents. A lone one is
    /// both, and has no second group.
    struct PAIR {
        ROW_SET rows;
        ROW_SET::MASS mass;  ///< Seldom needed.
        FLOAT4 friction;
        WIDE_VECTOR impulses;  ///< Of this step so far.
        int contact[2];
    };

    struct CONTACT {
        CVector3 axis[3];  ///< The normal and two tangents, which are 0 without friction.
        CVector3 offsetA, offsetB;
        SOLVER_BODY *a, *b;  ///< Null for a missing second contact.
        float friction;
        PAIR* pair;  ///< Null until the contact is resolved.
    };

    CONTACT& At(int contact) { return m_contacts[contact / 4][contact % 4]; }
    const CONTACT& At(int contact) const { return m_contacts[contact / 4][contact % 4]; }
    float PartingFor(float gap) const;
    float GetAllowance(const SOLVER_BODY& a, const SOLVER_BODY& b) const;
    void AddToBlock(const CONTACT& contact, float approach, float overlap);

    CHANGES ResolveError(int contact) const;  ///< Ends the overlap of this contact alone.
    PAIR& MakePair(int contact);
    int FindPartner(int contact) const;
    WIDE_VECTOR StopAlone(const PAIR& pair, const WIDE_VECTOR& rows) const;
    void StopPair(const PAIR& pair, const WIDE_VECTOR& rows, PASS pass, int lead, WIDE_VECTOR* impulses) const;

    static constexpr int MOST = ConstraintHandler::MAX_CONTACTS;

    const SimInfo& m_options;
    VIOLATIONS& m_violations;
    int m_blockCount = 0, m_pairCount = 0;
    CONTACT m_contacts[MOST][2];
    CONTACT_FOLLOWER m_followers[MOST][2];  ///< Of body A and body B of each block.
    PAIR m_pairs[MOST];
};
