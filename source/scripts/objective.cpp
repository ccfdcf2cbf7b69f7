/// Stands in until the real thing is there: there are none.
#include "scripts/objective.h"

void OBJECTIVE::LevelOpen() {}
void OBJECTIVE::LevelClose() {}
void OBJECTIVE::UpdateAll() {}
void OBJECTIVE::NoteEvent(EVENT) {}
OBJECTIVE* OBJECTIVE::FindByName(const char*)
{
    return nullptr;
}
void OBJECTIVE::RunOutcome() {}
