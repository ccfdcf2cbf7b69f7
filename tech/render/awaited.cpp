// Bodies for the library's own calls until their modules are written; each takes its line out of this file.
#include "render/awaited.h"

void VQ_DB_open() {}
void VQ_DB_close() {}
intptr_t VQ_CFG_debugRectangle(void*)
{
    return 1;
}
void VQ_LIGHT_setDefaults(VQ_LIGHT*) {}
void VQ_LIGHT_releaseProjectorMaps(VQ_LIGHT*) {}
