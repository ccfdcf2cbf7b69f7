/// Stands in until the real thing is there.
#include "npcs/rigs.h"

void Cribs::LevelOpen() {}
void Cribs::LevelClose() {}
void Cribs::Update(float) {}
void Cribs::Activate(CRIB_HANDLE&, CELLENTITY&, ANIM*, const FALL&) {}
void Cribs::StartDeathAnimation(CRIB_HANDLE&, ANIM*, int32_t) {}

void Cribs::Release(CRIB_HANDLE& handle)
{
    handle.state = CRIB_IDLE;
}

void Cribs::ForgetOwner(const ENTITY&) {}
void Cribs::ApplyImpulse(CRIB_HANDLE&, const PUSH&, float, float) {}
void Cribs::ApplyHitImpulse(CRIB_HANDLE&, const PUSH&, const Projectile&, float) {}
void Cribs::ApplyHitImpulseDir(CRIB_HANDLE&, const PUSH&, const Projectile&, const VEC3&, float, float) {}
void Cribs::ApplyExplosion(const VEC3&, float, float) {}
