#include "render/modifiers/modifiers_local.h"

VQ_MODIFIER* VQ_MODIFIER_find(uint32_t nameHash)
{
    for (VQ_MODIFIER* modifier : {&g_skinning})
        if (modifier->nameHash == nameHash)
            return modifier;
    return nullptr;
}
