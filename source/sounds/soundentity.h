/// Stands in until the real thing is there: there are none.
#pragma once
#include "world/entity.h"

class SOUND_ENTITY : public ENTITY
{
public:
    static void SetOnByName(HASHNAME, bool) {}
};
