/*
 * Keeps the list of shader modifiers that can be looked up by name hash: registering fills it,
 * shutting down empties it so that lookups then give null, and tables of vertex shaders are
 * released entry by entry.
 */
#include <span>

#include "render/modifiers/modifiers_local.h"
#include "render/shaders/shaders.h"

static constinit std::span<VQ_MODIFIER* const> s_registered;

void VQ_MODIFIER_registerAll()
{
    static constexpr VQ_MODIFIER* ALL[] = {&g_receivers[2], &g_receivers[1], &g_receivers[0], &g_skinning};
    s_registered = ALL;
    // Both switches outlive a shutdown, so registering again puts them back.
    VQ_MOD_PROJRCVR_setFlat(false);
    VQ_MOD_PROJRCVR_turnLights(false);
}

void VQ_MODIFIER_shutdownAll()
{
    s_registered = {};
}

VQ_MODIFIER* VQ_MODIFIER_find(uint32_t nameHash)
{
    for (VQ_MODIFIER* modifier : s_registered)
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
