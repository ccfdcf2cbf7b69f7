// PROJRCVR_0_D3D to PROJRCVR_2_D3D: surfaces that projected lights and shadows fall on. Variant 2 joins the textures of
// the surface in a pixel program, variant 1 in texture stages; variant 0 has no surface of its own and adds projections
// to what other passes have drawn.
#include <algorithm>
#include <iterator>

#include "base/debug/debug.h"
#include "render/materials/materials.h"
#include "render/modifiers/receivers_local.h"

namespace {

constexpr uint32_t MAX_NUM_LINKS = 1024;
struct LINK_POOL {
    uint32_t count;
    PROJECTOR_LINK links[MAX_NUM_LINKS];
};
constinit LINK_POOL s_pools[std::size(g_receivers)] = {};

/// What a batch holds from an earlier frame leads to a link that is free now, or that belongs to another batch.
PROJECTOR_LINK* getLinks(const LINK_POOL& pool, const VQ_PBATCH& batch, uint32_t pass)
{
    if (!DEBUG_expect(pass < VQ_MODIFIER_DATA_PASSES, "i<VQ_MODIFIER_DATA_PASSES"))
        return nullptr;
    auto* link = static_cast<PROJECTOR_LINK*>(batch.modifierData[pass]);
    return link && link < pool.links + pool.count && link->batch == &batch ? link : nullptr;
}

/// Links to the first of the material's passes with that modifier.
void addLink(VQ_MODIFIER* modifier, VQ_PBATCH* batch, const VQ_LIGHT* light)
{
    LINK_POOL& pool = s_pools[VQ_MOD_PROJRCVR_getVariant(modifier)];
    uint32_t pass = 0;
    while (batch->material->passes[pass]->modifier != modifier)
        ++pass;
    if (!DEBUG_expect(pass < VQ_MODIFIER_DATA_PASSES, "i<VQ_MODIFIER_DATA_PASSES") ||
        !DEBUG_expect(pool.count < MAX_NUM_LINKS, "gNumAllocatedLinks < MAX_NUM_LINKS", "Out of projector receiver links!"))
        return;
    PROJECTOR_LINK* next = getLinks(pool, *batch, pass);
    PROJECTOR_LINK* link = &pool.links[pool.count++];
    *link = {light, batch, next};
    batch->modifierData[pass] = link;
}

constexpr VQ_MODIFIER makeReceiver(HASHNAME name)
{
    return {
        .nameHash = name,
        .loadPass = VQ_MOD_PROJRCVR_loadPass,
        .freePass = VQ_MOD_PROJRCVR_freePass,
        .beginPass = VQ_MOD_PROJRCVR_beginPass,
        .beginBatch = VQ_MOD_PROJRCVR_beginBatch,
        .drawBatch = VQ_MOD_PROJRCVR_drawBatch,
    };
}

}  // namespace

constinit VQ_MODIFIER g_receivers[3] = {makeReceiver(VQ_MOD_PROJRCVR_0), makeReceiver(VQ_MOD_PROJRCVR_1),
                                        makeReceiver(VQ_MOD_PROJRCVR_2)};

bool VQ_MOD_PROJRCVR_isReceiver(const VQ_MODIFIER* modifier)
{
    return std::ranges::any_of(g_receivers, [=](const VQ_MODIFIER& receiver) { return &receiver == modifier; });
}

const PROJECTOR_LINK* VQ_MOD_PROJRCVR_getLinks(const VQ_MODIFIER* modifier, const VQ_PBATCH& batch, uint32_t pass)
{
    return getLinks(s_pools[VQ_MOD_PROJRCVR_getVariant(modifier)], batch, pass);
}

void VQ_MOD_PROJRCVR_forgetProjectors()
{
    for (LINK_POOL& pool : s_pools)
        pool.count = 0;
}

void VQ_MOD_PROJRCVR_addProjector(VQ_PBATCH* batch, const VQ_LIGHT* light)
{
    const VQ_MATERIAL* material = batch->material;
    for (uint32_t i = 0; material && i < material->n_passes; ++i)
        if (VQ_MOD_PROJRCVR_isReceiver(material->passes[i]->modifier))
            addLink(material->passes[i]->modifier, batch, light);
}
