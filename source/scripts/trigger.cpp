/// Stands in until the real thing is there: there are none.
#include "scripts/trigger.h"

void TRIGGER::LevelOpen() {}
void TRIGGER::LevelClose() {}
void TRIGGER::Create(const TRIGGER_LINES&) {}
TRIGGER* TRIGGER::Find(HASHNAME)
{
    return nullptr;
}
void TRIGGER::Fire() {}
void TRIGGER::ClearFired() {}
bool TRIGGER::HasFired() const
{
    return false;
}
void TRIGGER::SetEnabled(bool) {}
