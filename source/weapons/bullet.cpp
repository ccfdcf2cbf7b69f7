/// Stands in until the real thing is there.
#include "weapons/bullet.h"

void BULLET::LevelOpen(int32_t) {}
void BULLET::LevelClose() {}
void BULLET::Update(float) {}

// Null is also the answer for a full pool or a shooter outside all cells, so whoever fires must be
// ready for it anyway.
BULLET* BULLET::Start(const GunWeapon&, const FURNITURE&, const BULLET_START&)
{
    return nullptr;
}

float BULLET::GetClock()
{
    return 0;
}

PARTICLE_EFFECT* BULLET::GetBloodEffect(int32_t)
{
    return nullptr;
}

PARTICLE_EFFECT* BULLET::GetHeadBloodEffect(int32_t)
{
    return nullptr;
}

PARTICLE_EFFECT* BULLET::GetLimbBloodEffect(int32_t)
{
    return nullptr;
}
