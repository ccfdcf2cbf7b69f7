/// Does a shape touch anything in a cell? For blows, blasts and places that must be free.
///
///     COLLIS_QUERY query{.cell = cell, .kinds = ~0u, .asksMesh = true};
///     if (COLLIS_SphereQuery(hand, 0.25f, query) && query.entity) ...
///
/// Main thread.
#pragma once
#include "velomat/collision/primitives.h"
#include "world/entity.h"

struct COLLIS_QUERY {
    CELL* cell;                    ///< Null: nothing is touched.
    uint32_t kinds = 0;            ///< Bit t for entities of type t: furniture, people (3), corpses and cars.
    uint32_t seenBy = 0;           ///< COLLIS_SEEN_BY.
    bool asksStatic = false;       ///< The shapes that belong to the cell,
    bool asksMesh = false;         ///< its mesh,
    bool asksNeighbours = false;   ///< the cells behind portals that the shape reaches.
    CELLENTITY* entity = nullptr;  ///< In: a person or corpse to leave out. Out: what is touched, if it is an entity.
    const CELLENTITY* thing = nullptr;  ///< The thing that asks, and does not meet itself.
};

bool COLLIS_PrimitiveQuery(const CPrimitive& primitive, COLLIS_QUERY& query);
bool COLLIS_SphereQuery(const VEC3& centre, float radius, COLLIS_QUERY& query);
bool COLLIS_CapsuleQuery(const CCapsule& capsule, COLLIS_QUERY& query);
