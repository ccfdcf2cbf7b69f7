/*
 * Normalises, reflects and crosses vectors; a vector of length zero is never divided by.
 */
#include "base/maths/maths.h"

float VEC3_normalise(const VEC3* v, VEC3* out)
{
    const float length = VEC3_length(v);
    *out = length > 0 ? *v * (1 / length) : VEC3{};
    return length;
}

void VEC3_reflect(const VEC3* normal, const VEC3* v, VEC3* out)
{
    VEC3 n;
    VEC3_normalise(normal, &n);
    *out = *v - 2 * dot(*v, n) * n;
}

VEC3* VEC3_crossXYZ(const VEC3* a, VEC3* out, float x, float y, float z)
{
    *out = cross(*a, {x, y, z});
    return out;
}

// With x, y and z all 0 nothing is written, so w keeps its value.
void VEC4_normalise3(VEC4* v)
{
    VEC3 n = {v->x, v->y, v->z};
    if (VEC3_normalise(&n, &n) > 0)
        *v = {n.x, n.y, n.z, 0};
}
