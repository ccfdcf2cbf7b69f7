/// Stands in until the real thing is there: nobody speaks.
#include "npcs/retort.h"

CORPSE_RETORT& CORPSE_getRetort()
{
    static constinit CORPSE_RETORT s_retort{};
    return s_retort;
}
