/// Stands in for questions about shapes: they touch nothing.
#include "collision/queries.h"

bool COLLIS_PrimitiveQuery(const CPrimitive&, COLLIS_QUERY&)
{
    return false;
}

bool COLLIS_SphereQuery(const VEC3& centre, float radius, COLLIS_QUERY& query)
{
    return COLLIS_PrimitiveQuery(CSphere(centre, radius, nullptr), query);
}

bool COLLIS_CapsuleQuery(const CCapsule& capsule, COLLIS_QUERY& query)
{
    return COLLIS_PrimitiveQuery(capsule, query);
}
