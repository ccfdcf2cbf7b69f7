/*
 * Keeps the loaded textures in a list, found by the hash of their name, and counts the references
 * to them. VQ_DB_getTexture tidies a name, finds or loads the texture and adds a reference;
 * VQ_DB_deleteTexture gives one back and destroys the texture with the last. Between
 * VQ_TEXTURE_open and VQ_TEXTURE_close, list and counts change under one mutex, which is taken
 * again by functions that already hold it and so must allow that. Textures made from surfaces
 * borrow the surface's device texture and are not put in the list here.
 */
#include "render/textures/textures.h"

#include <algorithm>
#include <cstdio>
#include <cstring>
#include <span>

#include "base/containers/hashname.h"
#include "base/debug/debug.h"
#include "base/files/files.h"
#include "base/memory/memory.h"
#include "base/threads/threads.h"
#include "render/device/device.h"
#include "render/library/library.h"
#include "render/state/devicestate.h"
#include "render/surfaces/surfaces.h"
#include "render/textures/textures_local.h"

namespace {

constexpr char DEFAULT_NAME[] = "$(VQ)/default";

struct TEXTURE_LIST {
    MUTEX* mutex;  ///< Held while a texture is loaded, so that two threads cannot load it twice.
    VQ_Texture* first;
};
constinit TEXTURE_LIST s_textures{};

// The caller holds the mutex. Only hashes are compared, so two names with the same hash would
// share one texture.
VQ_Texture* findHash(uint32_t nameHash)
{
    VQ_Texture* texture = s_textures.first;
    while (texture && texture->nameHash != nameHash)
        texture = texture->next;
    return texture;
}

/// Where the list points at a texture; null when it is not in the list. The record itself may be gone.
VQ_Texture** findPlace(const VQ_Texture* texture)
{
    // Returns the address of the pointer, so that unlinking is one assignment for the first
    // texture as for any other. It compares addresses and does not read through the argument.
    for (VQ_Texture** place = &s_textures.first; *place; place = &(*place)->next)
        if (*place == texture)
            return place;
    return nullptr;
}

const char* nameOf(const VQ_Texture* texture)
{
    // The pointer may belong to a freed record, so the name is read only after the record is found
    // among the live ones.
    for (const VQ_BaseResource* live = vqResources.textures.first(); live; live = live->m_br_next)
        if (live == texture)
            return texture->name;
    return "(deleted)";
}

std::span<VQ_TEXTURE_ANIMATION::FRAME> framesOf(const VQ_Texture* texture)
{
    const VQ_TEXTURE_ANIMATION* animation = texture->animation;
    return animation ? std::span(animation->frames, animation->frameCount) : std::span<VQ_TEXTURE_ANIMATION::FRAME>();
}

/// All but the record.
void releaseData(VQ_Texture* texture)
{
    _D3D_VQ_RENDER_forgetTexture(texture);
    if (texture->animation) {
        MEM_free(texture->animation->frames);
        MEM_free(texture->animation);
    }
    // Detaching sets d3d to null, so the Release below does not touch an object that belongs to
    // the surface.
    if (texture->surface)
        VQ_TEXTURE_detachSurface(texture);
    // Release returns the references that are left. Anything but 0 means that somebody else still
    // holds the object, which is reported and no more.
    const ULONG users = texture->d3d ? texture->d3d->Release() : 0;
    DEBUG_require(!users, "m_d3dResource->Release() == 0", "The released D3DResource is still in use!");
    if (texture->fontData)
        MEM_free(texture->fontData);
    // VQ_TEXTURE_close may leave the record in place, so it must not point at freed memory.
    texture->animation = nullptr;
    texture->d3d = nullptr;
    texture->fontData = nullptr;
}

}  // namespace

void VQ_TEXTURE_open()
{
    s_textures = {.mutex = MUTEX_alloc()};
}

/// What somebody still refers to has leaked; its device objects would keep the device alive.
void VQ_TEXTURE_close()
{
    while (VQ_Texture* texture = s_textures.first) {
        // Moved on first, because the record may be gone after this step.
        s_textures.first = texture->next;
        // Somebody may still hold a pointer to this record, so it stays and only its data goes.
        if (texture->references)
            releaseData(texture);
        else
            VQ_TEXTURE_delete(texture);
    }
    MUTEX_free(s_textures.mutex);
    s_textures = {};
}

// Gives a file one spelling, since the hash is made from it: "Textures/Wall" becomes
// "textures\wall". The destination is empty after a null name; the callers here give it
// FILE_MAX_FILENAME characters.
void FILE_tidyFilename(const char* name, char* destination)
{
    *destination = 0;
    if (!DEBUG_require(name, "filename", "FILE_tidyFilename: NULL filename paramater passed\n") ||
        !FILE_expandEnvVars(name, destination))
        return;
    for (char* character = destination; *character; ++character) {
        if (*character >= 'A' && *character <= 'Z')
            *character += 'a' - 'A';
        else if (*character == '/')
            *character = '\\';
    }
}

VQ_Texture* VQ_DB_getTexture(const char* name)
{
    if (!DEBUG_require(name, "name", "NULL texture name"))
        return nullptr;
    if (!*name) {
        DEBUG_printf("%s(%d) : %s: WARNING: A texture name of zero length has been past, returning NULL.\n", __FILE__,
                     __LINE__, __func__);
        return nullptr;
    }
    char tidy[FILE_MAX_FILENAME];
    FILE_tidyFilename(name, tidy);
    const MUTEX_LOCK lock(s_textures.mutex);
    VQ_Texture* texture = findHash(HASHNAME(tidy));
    if (!texture) {
        // Runs with the mutex held, and gets the name as the caller wrote it, not the tidied one.
        if (vq.config.onTextureLoad)
            vq.config.onTextureLoad(name);
        texture = VQ_TEXTURE_load(tidy);
        // Adding sets the count to 0, so the reference for the caller has to come afterwards.
        if (texture)
            VQ_DB_addTexture(texture);
    }
    if (texture) {
        VQ_TEXTURE_addReference(texture);
        return texture;
    }
    DEBUG_printf("TEXTURE '%s' is missing!!!\n", tidy);
    char defaultName[FILE_MAX_FILENAME];
    FILE_tidyFilename(DEFAULT_NAME, defaultName);
    // The default texture stands in for a missing one and gets the reference instead. Both names
    // are compared in tidied form; without this test a missing default would call itself for ever.
    if (DEBUG_require(std::strcmp(tidy, defaultName) != 0, "texture", "[VQ] The default texture is missing!!!"))
        return VQ_DB_getTexture(DEFAULT_NAME);
    return nullptr;
}

void VQ_DB_deleteTexture(VQ_Texture* texture)
{
    if (!DEBUG_require(texture, "texture", "Trying to delete NULL texture!"))
        return;
    const MUTEX_LOCK lock(s_textures.mutex);
    VQ_Texture** place = findPlace(texture);
    // An unknown pointer may be stale, so this stops before anything is read from it.
    if (!place)
        DEBUG_abortPrintf("[VQ] Could not delete the texture \"%s\" as it does not exist in the database!",
                          nameOf(texture));
    // A reference to an animation counts as one on each of its frames as well, as
    // VQ_TEXTURE_addReference does it. So each is given back here, even when the animation itself
    // stays.
    if (texture->references) {  // otherwise the frames have lost theirs already
        for (const auto& frame : framesOf(texture))
            if (frame.texture)
                VQ_DB_deleteTexture(frame.texture);
    }
    // A count of 0 goes on to deletion like a count of 1; VQ_DB_freeTextures relies on that.
    if (texture->references > 1) {
        texture->references--;
        return;
    }
    // The list may have changed with the frames.
    *findPlace(texture) = texture->next;
    VQ_TEXTURE_delete(texture);
}

VQ_Texture* VQ_DB_findTexture(const char* name)
{
    char tidy[FILE_MAX_FILENAME];
    FILE_tidyFilename(name, tidy);
    return VQ_DB_findTextureHash(HASHNAME(tidy));
}

// Neither loads nor adds a reference, so the result is good only as long as somebody else keeps
// the texture.
VQ_Texture* VQ_DB_findTextureHash(uint32_t nameHash)
{
    const MUTEX_LOCK lock(s_textures.mutex);
    return findHash(nameHash);
}

VQ_Texture* VQ_DB_addTexture(VQ_Texture* texture)
{
    const MUTEX_LOCK lock(s_textures.mutex);
    // The name is taken: the given record is not listed and remains the caller's to delete.
    if (VQ_Texture* listed = findHash(texture->nameHash))
        return listed;
    texture->references = 0;
    texture->next = s_textures.first;
    return s_textures.first = texture;
}

void VQ_DB_freeTextures(bool print)
{
    const MUTEX_LOCK lock(s_textures.mutex);
    VQ_Texture* texture = s_textures.first;
    while (texture) {
        if (texture->references || texture->flags & VQ_TEXTURE_KEEP) {
            texture = texture->next;
            continue;
        }
        if (print)
            DEBUG_printf("\tTexture: %s\n", texture->name);
        VQ_DB_deleteTexture(texture);
        // Starting over comes to an end because each deletion makes the list shorter.
        texture = s_textures.first;  // the next one may have gone too: a frame of an animation
    }
}

void VQ_DB_printTextures()
{
    const MUTEX_LOCK lock(s_textures.mutex);
    uint32_t bytes = 0;
    for (const VQ_Texture* texture = s_textures.first; texture; texture = texture->next) {
        if (texture->references)
            DEBUG_printf("\tTexture: %s (%d)\n", texture->name, texture->references);
        else
            DEBUG_printf("\tTexture: [unreferenced] %s\n", texture->name);
        // Counts the top level alone: 512 x 512 adds 262144.
        bytes += texture->width * texture->height;  // nearly all are compressed to a byte a texel
    }
    DEBUG_printf("\tTexture: Total bytes used %u\n", bytes);
}

void VQ_setTextureDetail(uint32_t levels)
{
    // Must be set before the reloads, since chooseLevels reads it.
    g_device.textureDetail = levels;
    const MUTEX_LOCK lock(s_textures.mutex);
    // The walk can go on across a reload, because the temporary record is not put in the list.
    for (VQ_Texture* texture = s_textures.first; texture; texture = texture->next)
        if (texture->origin == VQ_TEXTURE_ORIGIN_FILE && !texture->animation)
            VQ_DB_reloadTexture(texture);
}

void VQ_TEXTURE_addReference(VQ_Texture* texture)
{
    if (!texture)
        return;
    const MUTEX_LOCK lock(s_textures.mutex);
    texture->references++;
    // A frame without a texture is null, which the call accepts.
    for (const auto& frame : framesOf(texture))
        VQ_TEXTURE_addReference(frame.texture);
}

void VQ_TEXTURE_release(VQ_Texture* texture)
{
    if (!texture)
        return;
    const MUTEX_LOCK lock(s_textures.mutex);
    // Unlike VQ_DB_deleteTexture this frees nothing: at 0 the texture stays listed until
    // VQ_DB_freeTextures. The test keeps the count from wrapping below 0.
    if (texture->references)
        texture->references--;
    for (const auto& frame : framesOf(texture))
        VQ_TEXTURE_release(frame.texture);
}

VQ_Texture* VQ_TEXTURE_getAnimationFrame(VQ_Texture* texture)
{
    if (!DEBUG_require(texture->type == VQ_TEXTURE_TYPE_ANIMATION && texture->animation,
                       "texture->type == VQ_TEXTURE_TYPE_ANIMATION", "Texture is not type VQ_TEXTURE_TYPE_ANIMATION"))
        return texture;
    VQ_TEXTURE_ANIMATION& animation = *texture->animation;
    // The choice is made once per frameCounter, so all uses within a frame show the same picture.
    if (animation.lastFrame == vq.frameCounter && animation.current)
        return animation.current;
    animation.lastFrame = vq.frameCounter;

    const auto frames = framesOf(texture);
    // A negative duration becomes 0, and 0 shows the first frame and avoids a division by zero.
    const auto duration = static_cast<uint32_t>(std::max(animation.duration * 1000, 0.0f));
    const uint32_t milliseconds = duration ? VQ_getClock(vq.rs.timer).milliseconds % duration : 0;
    const float time = static_cast<float>(milliseconds) * 0.001f;
    size_t current = 0;
    // With starts 0, 0.5 and 1.0, a duration of 1.5 s and a clock at 4000 ms, the time is 4000 %
    // 1500 = 1000 ms, or 1.0 s, and the search ends at the third frame. A start belongs to its own
    // frame. The last frame takes whatever no other covers.
    while (duration && current + 1 < frames.size() &&
           !(frames[current].start <= time && time < frames[current + 1].start))
        current++;
    return animation.current = frames.empty() ? nullptr : frames[current].texture;
}

// ---- Surface textures -----------------------------------------------------------------------------------------------

VQ_Texture* VQ_TEXTURE_createFromSurface(VQ_SURFACE* surface, const char* name)
{
    if (!DEBUG_require(surface, "surface", "[VQ] Surface pointer is NULL!") ||
        !DEBUG_require(!surface->texture, "surface->texture==NULL",
                       "[VQ] Surface is already in use by another texture!"))
        return nullptr;
    auto* texture = vqResources.textures.New<VQ_Texture>();
    if (!texture)
        return nullptr;
    // A texture without a name gets no hash here.
    if (name) {
        std::snprintf(texture->name, sizeof texture->name, "%s", name);
        texture->nameHash = HASHNAME(name);
    }
    // Origin and size must be set before attaching, which checks them.
    texture->origin = VQ_TEXTURE_ORIGIN_SURFACE;
    texture->type = VQ_TEXTURE_TYPE_2D;
    texture->width = surface->desc.width;
    texture->height = surface->desc.height;
    VQ_TEXTURE_attachSurface(texture, surface);
    return texture;
}

void VQ_TEXTURE_attachSurface(VQ_Texture* texture, VQ_SURFACE* surface)
{
    const bool fits =
        DEBUG_require(texture->origin == VQ_TEXTURE_ORIGIN_SURFACE, "origin == VQ_TEXTURE_ORIGIN_SURFACE",
                      "[VQ] Cannot attach surface unless texture origin is set to VQ_TEXTURE_ORIGIN_SURFACE!") &&
        DEBUG_require(!texture->surface, "m_surface == NULL",
                      "[VQ] The texture already has a surface attached to it!") &&
        DEBUG_require(!surface->texture, "surface->texture == NULL",
                      "[VQ] The surface is already attached to a texture!") &&
        DEBUG_require(texture->width == static_cast<uint32_t>(surface->desc.width), "surface->desc.width == m_width",
                      "[VQ] The surface X size is different to the Texture X size!") &&
        DEBUG_require(texture->height == static_cast<uint32_t>(surface->desc.height),
                      "surface->desc.height == m_height",
                      "[VQ] The surface Y size is different to the Texture Y size!");
    if (!fits)
        return;
    texture->surface = surface;
    surface->texture = texture;
    // Borrowed from the surface without adding a reference, which is why detaching clears it
    // without a Release.
    texture->d3d = surface->colourTexture;
}

void VQ_TEXTURE_detachSurface(VQ_Texture* texture)
{
    if (!DEBUG_require(texture->origin == VQ_TEXTURE_ORIGIN_SURFACE, "origin == VQ_TEXTURE_ORIGIN_SURFACE",
                       "[VQ] Cannot detach surface unless texture origin is set to VQ_TEXTURE_ORIGIN_SURFACE!") ||
        !DEBUG_require(texture->surface, "m_surface", "[VQ] No surface attached!"))
        return;
    // If the surface points at another texture, that link is left alone.
    if (DEBUG_require(texture->surface->texture == texture, "m_surface->texture == this",
                      "[VQ] The surface<->texture linkage is broken!"))
        texture->surface->texture = nullptr;
    texture->surface = nullptr;
    texture->d3d = nullptr;
}

void VQ_SURFACE_detachTexture(VQ_SURFACE* surface)
{
    if (surface->texture)
        VQ_TEXTURE_detachSurface(surface->texture);
}

// ---- Deletion -------------------------------------------------------------------------------------------------------

void VQ_TEXTURE_delete(VQ_Texture* texture)
{
    if (!texture)
        return;
    // Does not look at the list: a listed texture must be unlinked first, as VQ_DB_deleteTexture
    // does.
    releaseData(texture);
    vqResources.textures.freeResource(texture);
}

// ---- Targets --------------------------------------------------------------------------------------------------------

VQ_Texture* VQ_TEXTURE_createTarget(VQ_SURFACEDESC desc, const char* name)
{
    // The description is a copy, so the caller's flags do not change.
    desc.flags |= VQ_SURFACEDESC_HAS_COLOR | VQ_SURFACEDESC_IS_RENDER_TARGET;
    VQ_SURFACE* surface = VQ_SURFACE_create(&desc);
    VQ_Texture* texture = surface ? VQ_TEXTURE_createFromSurface(surface, name) : nullptr;
    if (!texture)
        DEBUG_abortPrintf("[VQ] No memory for \"%s\"!", name);
    return texture;
}

void VQ_TEXTURE_deleteTarget(VQ_Texture* texture)
{
    if (!texture)
        return;
    // Fetched first, because deleting the texture detaches it and frees the record. The surface
    // goes last, since detaching still writes to it.
    VQ_SURFACE* surface = texture->surface;
    VQ_TEXTURE_delete(texture);
    VQ_SURFACE_delete(surface);
}
