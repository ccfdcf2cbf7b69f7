/// Stands in until the real thing is there.
#include "weapons/trails.h"

BULLET_TRAIL* BULLET_TRAIL::Alloc()
{
    return nullptr;
}

void BULLET_TRAIL::Init(const VEC3&, const VEC3&, float) {}
void BULLET_TRAIL::SetLength(float) {}
