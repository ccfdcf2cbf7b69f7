#include <span>

#include "base/memory/memory.h"
#include "render/batches/vertexformats.h"
#include "render/materials/materials.h"
#include "render/modifiers/modifiers_local.h"
#include "render/shaders/shaders.h"

VQ_MODIFIER* VQ_MODIFIER_find(uint32_t nameHash)
{
    for (VQ_MODIFIER* modifier : {&g_skinning, &g_receivers[0], &g_receivers[1], &g_receivers[2]})
        if (modifier->nameHash == nameHash)
            return modifier;
    return nullptr;
}

void VQ_MOD_loadDeclaration(VQ_MATERIAL_RPASS* pass)
{
    D3DVERTEXELEMENT9 elements[DECLARATION_SIZE];
    VQ_VTXFORMAT_buildFixedDecl(pass, elements);
    pass->vertexShader = VQ_DB_getVertexShader(nullptr, elements);
}

void VQ_MOD_freeShaders(VQ_VSHADER** shaders, size_t count)
{
    for (VQ_VSHADER* shader : std::span(shaders, count))
        if (shader)
            VQ_DB_deleteVertexShader(shader);
}

void VQ_MOD_freePassData(VQ_MATERIAL_RPASS* pass)
{
    VQ_DB_deleteVertexShader(pass->vertexShader);
    pass->vertexShader = nullptr;
    if (pass->modifierData)
        MEM_free(pass->modifierData);
    pass->modifierData = nullptr;
}
