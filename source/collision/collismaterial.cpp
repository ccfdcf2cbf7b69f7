/// Stands in for the materials that things are made of: there is only DEFAULT.
#include "collision/collismaterial.h"

static constexpr COLLISMATERIAL DEFAULT;

void COLLISMATERIAL::Open() {}
void COLLISMATERIAL::Close() {}

const COLLISMATERIAL* COLLISMATERIAL::Find(HASHNAME)
{
    return nullptr;
}

const COLLISMATERIAL* COLLISMATERIAL::GetByIndex(uint32_t)
{
    return &DEFAULT;
}

bool COLLISMATERIAL::RollChance() const
{
    return true;
}

const AUDIO_PARAMS* COLLISMATERIAL::PickEntry(int32_t) const
{
    return nullptr;
}
