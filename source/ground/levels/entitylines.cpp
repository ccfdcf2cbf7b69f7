#include "levels/entitylines.h"

void ENTITY_readName(void* field, INIFILE_LINE_DATA* line)
{
    *static_cast<HASHNAME*>(field) = HASHNAME(line->GetArg(0));
    line->ReportBeyond(1);
}

bool ENTITY_NAMES::Add(const INIFILE_LINE_DATA& line)
{
    for (uint32_t i = 0; const char* name = line.GetArg(i); ++i) {
        if (count == MAXIMUM)
            return false;
        list[count++] = HASHNAME(name);
    }
    return true;
}
