/// Stands in until the real thing is there: there are none.
#pragma once
#include "world/entity.h"

class MONSTERGEN : public CELLENTITY
{
public:
    static MONSTERGEN* Find(HASHNAME) { return nullptr; }
    static void SetActiveByName(HASHNAME, bool) {}
    bool IsFinished() const { return false; }
    ENTITY_GROUP* GetGroup() const { return nullptr; }
};
