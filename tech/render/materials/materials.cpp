// The table of materials.
#include "render/materials/materials.h"

#include <algorithm>
#include <cstring>
#include <span>

#include "base/containers/hashname.h"
#include "base/debug/debug.h"
#include "base/memory/memory.h"
#include "base/threads/threads.h"
#include "render/device/device.h"
#include "render/drawing/drawing.h"
#include "render/materials/materials_local.h"
#include "render/modifiers/modifiers.h"
#include "render/shaders/shaders.h"
#include "render/state/renderstate.h"
#include "render/textures/textures.h"

namespace {

struct MATERIAL_TABLE {
    // Held while the name lists or the reference counts are read or changed.
    MUTEX* mutex;
    HASHNAME_TABLE* names;  ///< The first material of each name; the others follow by `next`.
};
constinit MATERIAL_TABLE s_table{};

// The caller holds the table's mutex. Null when no material has this name hash.
VQ_MATERIAL* findFirst(uint32_t nameHash)
{
    return static_cast<VQ_MATERIAL*>(s_table.names->Locate(HASHNAME(nameHash)));
}

std::span<VQ_MATERIAL_RPASS* const> passesOf(const VQ_MATERIAL& material)
{
    return {material.passes, material.n_passes};
}

// ---- Sharing --------------------------------------------------------------------------------------------------------

bool isSameStage(const VQ_MATERIAL_STAGE& a, const VQ_MATERIAL_STAGE& b)
{
    // Textures compare as raw codes: a pointer matches the same loaded texture, a local slot the
    // same slot number, whatever texture the drawn model puts there.
    return a.texture == b.texture && a.uvChannel == b.uvChannel && a.uvGen == b.uvGen && a.blend == b.blend;
}

/// What makes the pass show projected light and shadows; null: nothing does. Skinning comes only when it is used.
const VQ_MODIFIER* receiverOf(const VQ_MATERIAL_RPASS& pass)
{
    return VQ_MOD_PROJRCVR_isReceiver(pass.modifier) ? pass.modifier : nullptr;
}

/// Passes that read vertices alike share their declaration. A batch cannot be drawn with one that reads others.
bool isSamePass(const VQ_MATERIAL_RPASS* a, const VQ_MATERIAL_RPASS* b)
{
    // Comparing declarations by pointer is enough because equal ones are shared. Different stage
    // counts make the spans unequal.
    return a->vertexShader == b->vertexShader && receiverOf(*a) == receiverOf(*b) &&
           std::ranges::equal(std::span(a->stages, a->stageCount), std::span(b->stages, b->stageCount), isSameStage);
}

/// Files rely on it that the other states do not count.
bool VQ_MATERIAL_equal(const VQ_MATERIAL& a, const VQ_MATERIAL& b)
{
    // Passes are compared in order, and their number counts too. The name is left to the caller:
    // VQ_MATERIAL_add compares within one name list.
    return a.flags == b.flags && a.priority == b.priority && a.timer == b.timer &&
           std::ranges::equal(passesOf(a), passesOf(b), isSamePass);
}

// Takes the material out of its name list without freeing it. The caller holds the mutex.
void VQ_MATERIAL_unlink(VQ_MATERIAL* material)
{
    VQ_MATERIAL* first = findFirst(material->nameHash);
    if (first == material) {
        // The table knows the head of the list alone, so the next material of the name has to be
        // entered in its place, or the rest of the list could no longer be found.
        s_table.names->Remove(HASHNAME(material->nameHash));
        if (material->next)
            s_table.names->Add(HASHNAME(material->nameHash), material->next);
        return;
    }
    // Ends at the predecessor, or at null when the material is not in the list.
    while (first && first->next != material)
        first = first->next;
    if (DEBUG_require(first, "material", "ERROR: Deleting unknown material"))
        first->next = material->next;
}

// ---- Passes ---------------------------------------------------------------------------------------------------------

/// The default texture stays loaded without references.
void releaseTexture(uintptr_t code)
{
    // Zero is a stage that was never filled in, as after a failed read. Pointers to textures have
    // their two low bits clear; a local slot does not: slot 3 is 13, and 13 & 3 is 1. Such a slot
    // holds no reference to give back.
    if (!code || code & VQ_TEXTURE_TYPE_MASK)
        return;
    auto* texture = reinterpret_cast<VQ_Texture*>(code);
    if (texture == VQ_DB_findTexture("$(VQ)/default"))
        VQ_TEXTURE_release(texture);
    else
        VQ_DB_deleteTexture(texture);
}

void freePass(VQ_MATERIAL* material, uint32_t index)
{
    // The entry in material->passes is not cleared, so this is for materials that are about to go.
    VQ_MATERIAL_RPASS* pass = material->passes[index];
    // The modifier goes first, while the pass it finds through the material and the index is still
    // whole. Without modifierData there is nothing of loadPass to undo, which is the case for a
    // material that was never listed.
    if (pass->modifierData)
        pass->modifier->freePass(pass->modifier, material, index);
    if (pass->vertexShader)
        VQ_DB_deleteVertexShader(pass->vertexShader);
    for (const VQ_MATERIAL_STAGE& stage : std::span(pass->stages, pass->stageCount))
        releaseTexture(stage.texture);
    if (pass->vertexData)
        MEM_free(pass->vertexData);
    MEM_free(pass);
}

// Unlinks and destroys the materials that the condition picks. The device scope is entered before
// the mutex is locked; keep that order.
template<class CONDITION>
void freeMaterials(CONDITION isFreed)
{
    const VQ_DEVICE_SCOPE device;  // nobody reads a file, whose materials have no references yet
    const MUTEX_LOCK lock(s_table.mutex);
    auto* next = static_cast<VQ_MATERIAL*>(vqResources.materials.first());
    while (VQ_MATERIAL* material = next) {
        // Fetched before the material can be destroyed, since its own link goes with it.
        next = static_cast<VQ_MATERIAL*>(material->m_br_next);
        if (!isFreed(*material))
            continue;
        DEBUG_printf("      Material: %s\n", material->name);
        VQ_MATERIAL_unlink(material);
        VQ_MATERIAL_destroy(material);
    }
}

}  // namespace

void VQ_MATERIAL_createTable()
{
    constexpr uint32_t FIRST_SIZE = 512;
    s_table = {MUTEX_alloc(), new HASHNAME_TABLE(FIRST_SIZE)};
}

void VQ_MATERIAL_destroyTable()
{
    // Needs both the names and the mutex, so it comes before they are deleted.
    VQ_DB_freeMaterials(true);
    delete s_table.names;
    MUTEX_free(s_table.mutex);
    s_table = {};
}

VQ_MATERIAL* VQ_MATERIAL_find(uint32_t nameHash, uint32_t owner)
{
    const MUTEX_LOCK lock(s_table.mutex);
    VQ_MATERIAL* material = findFirst(nameHash);
    // Different materials may share a name; the owner tells them apart.
    while (material && material->owner != owner)
        material = material->next;
    if (material)
        material->references++;
    return material;
}

bool VQ_MATERIAL_isSolid(const VQ_MATERIAL* material)
{
    // Both masks are tested at once: NEEDED is 0x60 and WRONG is 0x81, so flags of 0x70 masked
    // with 0xE1 give 0x60 and pass, while 0xE0 keeps the alpha test bit and fails.
    constexpr uint32_t NEEDED = VQ_RPASS_ZTEST | VQ_RPASS_ZWRITE, WRONG = VQ_RPASS_OFF | VQ_RPASS_ALPHATEST;
    if (!material || !material->n_passes)
        return false;
    // A pass that samples the back buffer shows what was drawn before it, so the order would
    // matter after all.
    const auto showsFrame = [](const VQ_MATERIAL_RPASS* pass) {
        return std::ranges::any_of(std::span(pass->stages, pass->stageCount), [](const VQ_MATERIAL_STAGE& stage) {
            return stage.texture == reinterpret_cast<uintptr_t>(g_frame.backBuffer);
        });
    };
    // The first pass alone has to cover the background; later ones draw over it.
    const VQ_MATERIAL_RPASS& first = *material->passes[0];
    return (first.flags & (NEEDED | WRONG)) == NEEDED && first.blendMode == VQ_BLEND_OFF &&
           std::ranges::none_of(std::span(material->passes, material->n_passes), showsFrame);
}

void VQ_MATERIAL_release(VQ_MATERIAL* material)
{
    const MUTEX_LOCK lock(s_table.mutex);
    // A count of zero stays zero instead of wrapping round, which would keep the material from
    // ever being cleaned up.
    if (material->references)
        material->references--;
}

// Compares with the listed materials of the same name and appends at the end of their list, so the
// head in the table stays valid. On false the caller still owns the material and destroys it.
bool VQ_MATERIAL_add(VQ_MATERIAL* material, const char* name, uint32_t owner)
{
    const MUTEX_LOCK lock(s_table.mutex);
    material->nameHash = HASHNAME(name);
    material->owner = owner;
    std::strncpy(material->name, name, sizeof material->name - 1);
    VQ_MATERIAL* last = findFirst(material->nameHash);
    if (!last)
        return s_table.names->Add(HASHNAME(material->nameHash), material);
    for (VQ_MATERIAL* listed = last; listed; listed = listed->next) {
        if (VQ_MATERIAL_equal(*listed, *material)) {
            // The shared material now belongs to the newer file. VQ_MATERIAL_find then expects
            // that file's hash, and VQ_MATERIAL_freeOf for the earlier file leaves it alone.
            listed->owner = owner;
            return false;
        }
        last = listed;
    }
    last->next = material;
    return true;
}

static void VQ_MATERIAL_freePasses(VQ_MATERIAL* material)
{
    for (uint32_t i = 0; i < material->n_passes; ++i)
        freePass(material, i);
    // Stage parameters point into this block, so it outlives the passes.
    if (material->data)
        MEM_free(material->data);
}

// Listed materials go through VQ_MATERIAL_unlink first, or their name list would lead to freed
// memory.
void VQ_MATERIAL_destroy(VQ_MATERIAL* material)
{
    VQ_MATERIAL_freePasses(material);
    vqResources.materials.freeResource(material);
}

void VQ_DB_freeMaterials(bool all)
{
    freeMaterials([=](const VQ_MATERIAL& material) { return all || !material.references; });
}

void VQ_MATERIAL_freeOf(uint32_t owner)
{
    freeMaterials([=](const VQ_MATERIAL& material) { return material.owner == owner && !material.references; });
}

void VQ_MATERIAL_print()
{
    const MUTEX_LOCK lock(s_table.mutex);
    // Walks the resource list and not the names, so materials of equal names need no special care.
    for (const auto* resource = vqResources.materials.first(); resource; resource = resource->m_br_next) {
        const auto* material = static_cast<const VQ_MATERIAL*>(resource);
        DEBUG_printf("Material: %s (ref=%d)\n", material->name, material->references);
    }
}
