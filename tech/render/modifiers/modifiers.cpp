#include <span>

#include "render/modifiers/modifiers_local.h"
#include "render/shaders/shaders.h"

VQ_MODIFIER* VQ_MODIFIER_find(uint32_t nameHash)
{
    for (VQ_MODIFIER* modifier : {&g_skinning, &g_receivers[0], &g_receivers[1], &g_receivers[2]})
        if (modifier->nameHash == nameHash)
            return modifier;
    return nullptr;
}

void VQ_MOD_freeShaders(VQ_VSHADER** shaders, size_t count)
{
    for (VQ_VSHADER* shader : std::span(shaders, count))
        if (shader)
            VQ_DB_deleteVertexShader(shader);
}
