/// Stands in until the real thing is there: lines are dropped.
#include "scripts/outcome.h"

void OUTCOME::LevelOpen() {}
void OUTCOME::LevelClose() {}
void OUTCOME::UpdateRunning(float) {}
OUTCOME_LIST* OUTCOME::FindNamedList(HASHNAME)
{
    return nullptr;
}
void OUTCOME::RunNamedList(HASHNAME) {}
void* OUTCOME::Alloc(size_t)
{
    return nullptr;
}
OUTCOME_LIST* OUTCOME_LIST::Create(HASHNAME)
{
    return nullptr;
}
OUTCOME_LIST* OUTCOME_LIST::FindOrCreate(HASHNAME)
{
    return nullptr;
}
void OUTCOME_LIST::AddLine(INIFILE_LINE_DATA*) {}
void OUTCOME_LIST::Run() {}
void OUTCOME_LIST::Free() {}
