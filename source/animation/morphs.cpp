/// Stands in until the real thing is there: there are no maps.
#include "animation/morphs.h"

#include <algorithm>

void MORPH_MAP_TABLE::Load(const char*) {}

const MORPH_MAP* MORPH_MAP_TABLE::Get(int32_t)
{
    return nullptr;
}

const MORPH_MAP* MORPH_MAP_TABLE::Find(const char*)
{
    return nullptr;
}

int32_t MORPH_MAP_TABLE::IndexOf(const MORPH_MAP*)
{
    return -1;
}

void MORPH_STATE::Start(const MORPH_MAP* map, float)
{
    if (!map)
        return;
    m_target = map;
    std::ranges::copy(map->weights, m_weights);
}

void MORPH_STATE::Update(float) {}
