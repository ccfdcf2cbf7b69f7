/// Stands in until the real thing is there: who dies vanishes.
#include "npcs/corpse.h"

#include "animation/anim.h"

void CORPSE::LevelOpen() {}
void CORPSE::LevelClose() {}
void CORPSE::DeleteAll() {}
void CORPSE::SetOnFire(PARTICLESYS*) {}

CORPSE* CORPSE::Create(const DEATH& death)
{
    delete death.animation;
    return nullptr;
}

int32_t CORPSE::GetCount()
{
    return 0;
}

float CORPSE::GetKillRack()
{
    return 0;
}

void CORPSE::SetKillRack(float) {}
