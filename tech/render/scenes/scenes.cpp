#include "render/scenes/scenes.h"

#include "base/debug/debug.h"
#include "base/memory/memory.h"
#include "render/cameras/cameras.h"
#include "render/scenes/scenes_local.h"

VISIBILITY_MARKER::VISIBILITY_MARKER(const VQ_SM* manager, const VQ_Camera* camera)
{
    if (!(manager->flags & VQ_SM_UPDATE_VISIBILITY) ||
        !DEBUG_require(camera->visibilityId != VQ_VISIBILITY_ID_VOID, "camera->_visibilityID != VQ_VISIBILITY_ID_VOID",
                       "[VQ] Camera passed in scene management needs a valid visibility ID"))
        return;
    m_othersBits = camera->keepMask;
    m_shift = camera->visibilityId;
}

void VQ_SM_destroy(VQ_SM* manager)
{
    VQ_SM_OCTREE_unload(manager);
    MEM_free(manager);
}
