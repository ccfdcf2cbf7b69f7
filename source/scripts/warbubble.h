/// Stands in until the real thing is there: there are none.
#pragma once
#include "world/entity.h"

class WARBUBBLE : public CELLENTITY
{
public:
    static WARBUBBLE* Find(HASHNAME) { return nullptr; }
    bool IsActive() const { return false; }
    void SetActive(bool) {}
};
