/*
 * Makes a light record ready for use and takes it out of use again.
 */
#include "render/lights/lights.h"

#include "base/debug/debug.h"

VQ_LIGHT* VQ_LIGHT_init(VQ_LIGHT* light)
{
    light->kind = VQ_LIGHT_UNSET;
    light->diffuse[3] = 1;
    VQ_MTXLINK_init(&light->link);
    // VQ_LIGHT_setDefaults keeps these bits and adds to them: from zero the result is 0x58.
    light->projectorFlags |= VQ_LIGHT_ON_SCENES | VQ_LIGHT_ON_OBJECTS;
    VQ_LIGHT_setDefaults(light);
    light->flags |= VQ_LIGHT_ENABLED;
    return light;
}

void VQ_LIGHT_delete(VQ_LIGHT* light)
{
    if (!DEBUG_require(light, "light", "[VQ] Trying to delete NULL light!"))
        return;
    light->flags &= ~VQ_LIGHT_ENABLED;
    VQ_LIGHT_releaseProjectorMaps(light);
}
