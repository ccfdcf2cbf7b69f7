/*
 * Hands out zeroed, reference-counted records of several kinds and takes them back. A
 * VQ_ResourceType takes them from its blocklist while that has room, then from the overflow pool,
 * and notes in the record which it was, so that freeResource can return it to the right one. Live
 * records hang on a doubly linked list, which allocResource and freeResource change under the
 * kind's mutex, together with the counters. VQ_ResourceDB::init must run before the first record
 * is asked for, and close after the last is given back.
 */
#include "render/resources/resources.h"

#include <cstring>
#include <utility>

#include "base/containers/blocklist.h"
#include "base/debug/debug.h"
#include "base/memory/pools.h"
#include "base/threads/threads.h"
#include "render/cameras/cameras.h"
#include "render/lights/lights.h"
#include "render/materials/materials.h"
#include "render/memory/memory.h"
#include "render/shaders/shaders.h"
#include "render/textures/textures.h"

constinit VQ_ResourceDB vqResources{};

void VQ_BaseResource::addRef()
{
    // The count has 16 bits, so one more after 65535 gives 0; the check therefore comes after the
    // step.
    m_br_refCount++;
    DEBUG_require(m_br_refCount != 0, "m_br_refCount!=0x0000",
                  "[VQ] BaseResource reference counter has wrapped during increment!");
}

void VQ_BaseResource::release()
{
    // At 0 the count is left alone, as a step down would wrap it to 65535.
    if (DEBUG_require(m_br_refCount != 0, "m_br_refCount!=0x0000",
                      "[VQ] BaseResource reference counter is already at 0, so cannot be decremented!"))
        m_br_refCount--;
}

// Clears the whole object, so it must not be called on a pool that still has records. The name is
// kept as a pointer and must live as long as the pool.
void VQ_ResourceType::init(int32_t size, int32_t count, bool overflow, int32_t alignment, VQ_RESOURCE_ID id,
                           const char* name)
{
    DEBUG_require(count >= 0, "count >= 0", "[VQ] Type count can not be negative!");
    DEBUG_require(size > 0, "size > 0", "[VQ] Type size must be greater than zero!");
    // For 16 this is 16 & 15 = 0, for 12 it is 12 & 11 = 8, which is reported. 0 passes as well.
    DEBUG_require((alignment & (alignment - 1)) == 0, "isPow2(alignment)",
                  "[VQ] Type alignment must be a power of two!");
    *this = {};
    m_id = id;
    m_overflow = overflow;
    m_size = size;
    m_alignment = alignment;
    m_name = name ? name : "UNKNOWN";
    if (count > 0) {
        const MEM_POOL_SCOPE pool("VQ POOL");
        const uint32_t flags = VQ_MEM_alignFlags(alignment) | BLOCKLIST_KEEP_FIRST | MEM_ZEROFILL;
        m_blist = BLOCKLIST_init(nullptr, count, size, 0, 0, flags, nullptr);
        // Without a blocklist m_count stays 0, and allocResource goes straight to the overflow
        // pool.
        if (DEBUG_require(m_blist, "m_blist", "[VQ] Failed to create %s blocklist!", m_name))
            m_count = count;
    }
    m_mutex = MUTEX_alloc();
}

// Blocklist records still in use go with the blocklist, so pointers to them are dead afterwards.
// Overflow records still in use are reported but not freed.
void VQ_ResourceType::destroy()
{
    if (m_blist) {
        DEBUG_require(m_blistAllocCount == 0, "m_blistAllocCount == 0", "[VQ] %d blocklist %ss are still allocated !",
                      m_blistAllocCount, m_name);
        BLOCKLIST_destroy(m_blist);
        m_blist = nullptr;
    }
    DEBUG_require(m_overflowAllocCount == 0, "m_overflowAllocCount == 0", "[VQ] %d overflow %ss are still allocated!",
                  m_overflowAllocCount, m_name);
    MUTEX_free(m_mutex);
    m_mutex = nullptr;
}

VQ_BaseResource* VQ_ResourceType::allocResource()
{
    const MUTEX_LOCK lock(m_mutex);
    VQ_BaseResource* resource = m_blistAllocCount < m_count ? takeFromBlocklist() : nullptr;
    if (!resource)
        resource = takeFromPool();
    if (!resource)
        return nullptr;
    if (m_blistAllocCount + m_overflowAllocCount > m_peak)
        m_peak = m_blistAllocCount + m_overflowAllocCount;
    resource->typeId = m_id;
    resource->m_br_refCount = 1;
    link(resource);
    return resource;
}

VQ_BaseResource* VQ_ResourceType::takeFromBlocklist()
{
    auto* resource = static_cast<VQ_BaseResource*>(BLOCKLIST_alloc(m_blist));
    if (!DEBUG_require(resource, "resource",
                       "[VQ] Failed to allocate %s from blocklist, even though %d should be available!\n", m_name,
                       m_count - m_blistAllocCount))
        return nullptr;
    // A block that was used before may still hold old data, so all m_size bytes are cleared, not
    // just the base. For the pool MEM_ZEROFILL does this.
    std::memset(static_cast<void*>(resource), 0, m_size);
    resource->method = VQ_RESOURCE_BLOCKLIST;
    m_blistAllocCount++;
    return resource;
}

VQ_BaseResource* VQ_ResourceType::takeFromPool()
{
    if (!m_overflow)
        DEBUG_abortPrintf("[VQ] No more %ss available from blocklist and overflow is disabled!", m_name);
    auto* resource = static_cast<VQ_BaseResource*>(VQ_MEM_alloc(m_size, VQ_MEM_alignFlags(m_alignment) | MEM_ZEROFILL));
    if (!resource)
        return nullptr;
    resource->method = VQ_RESOURCE_OVERFLOW;
    m_overflowAllocCount++;
    return resource;
}

int32_t VQ_ResourceType::freeResource(VQ_BaseResource* resource)
{
    if (!DEBUG_require(resource, "resource", "Object pointer is NULL\n"))
        return 0;
    const MUTEX_LOCK lock(m_mutex);
    // Read before release, which leaves a count of 0 as it is: afterwards such a record would look
    // like one whose last reference has just gone. From 2 the count drops to 1 and the record
    // stays.
    const bool isCounted = resource->getRef() != 0;
    resource->release();
    // A record that somebody still refers to stays; so does one that was given back before.
    if (!isCounted ||
        !DEBUG_require(resource->getRef() == 0, "resource->getRef() == 0", "[VQ] Reference count is not zero!"))
        return 0;
    // Has to come before the free, since the neighbours are read from the record itself.
    unlink(resource);
    switch (resource->method) {
    case VQ_RESOURCE_BLOCKLIST:
        BLOCKLIST_free(m_blist, resource);
        m_blistAllocCount--;
        DEBUG_require(m_blistAllocCount >= 0, "m_blistAllocCount >= 0",
                      "[VQ] %s blocklist allocation count is less then zero! Huh?", m_name);
        break;
    case VQ_RESOURCE_OVERFLOW:
        MEM_free(resource);
        m_overflowAllocCount--;
        DEBUG_require(m_overflowAllocCount >= 0, "m_overflowAllocCount >= 0",
                      "[VQ] %s overflow allocation count is less then zero! Huh?", m_name);
        break;
    default:
        DEBUG_abortPrintf("[VQ] %s has an unsupported/invalid allocation method!", m_name);
    }
    return 0;
}

// Appends at the foot. m_br_next is not written here: it is null because both sources hand out
// zeroed records. In an empty list the record becomes the head as well.
void VQ_ResourceType::link(VQ_BaseResource* resource)
{
    resource->m_br_prev = m_foot;
    (m_foot ? m_foot->m_br_next : m_head) = resource;
    m_foot = resource;
}

void VQ_ResourceType::unlink(VQ_BaseResource* resource)
{
    const auto [previous, next] = std::pair(resource->m_br_prev, resource->m_br_next);
    if (previous)
        previous->m_br_next = next;
    else if (DEBUG_require(m_head == resource, "m_head == resource", "[VQ] Resource should have been at head of list!"))
        m_head = next;
    if (next)
        next->m_br_prev = previous;
    else if (DEBUG_require(m_foot == resource, "m_foot == resource", "[VQ] Resource should have been at foot of list!"))
        m_foot = previous;
}

void VQ_ResourceType::print() const
{
    DEBUG_printf("%s (%d/%d) : blist = %d/%d : overflow = %d : total = %d : peak = %d\n", m_name, m_size, m_alignment,
                 m_blistAllocCount, m_count, m_overflowAllocCount, m_blistAllocCount + m_overflowAllocCount, m_peak);
}

void VQ_ResourceDB::init()
{
    // The numbers are the sizes of the blocklists, not limits: the eleventh light comes from the
    // overflow pool, and so does each pixel shader, since 0 makes no blocklist.
    lights.init<VQ_LIGHT>(10, VQ_ID_LIGHT, "VQ_LIGHT");
    directionalLights.init<VQ_DirectionalLight>(3500, VQ_ID_DIRECTIONAL_LIGHT, "VQ_DirectionalLight");
    materials.init<VQ_MATERIAL>(1200, VQ_ID_MATERIAL, "VQ_MATERIAL");
    viewports.init<VQ_Viewport>(4, VQ_ID_VIEWPORT, "VQ_Viewport");
    cameras.init<VQ_Camera>(12, VQ_ID_CAMERA, "VQ_Camera");
    textures.init<VQ_Texture>(300, VQ_ID_TEXTURE, "VQ_Texture");
    pixelShaders.init<VQ_PShader>(0, VQ_ID_PSHADER, "VQ_PShader");
}

void VQ_ResourceDB::close()
{
    print();
    // The table is printed first, while the pools still stand; then they go in the reverse order
    // of init.
    for (VQ_ResourceType* type :
         {&pixelShaders, &textures, &cameras, &viewports, &materials, &directionalLights, &lights})
        type->destroy();
}

void VQ_ResourceDB::print() const
{
    DEBUG_printf("\n* VQ Resource Database Information...\n");
    for (const VQ_ResourceType* type :
         {&lights, &directionalLights, &materials, &viewports, &cameras, &textures, &pixelShaders})
        type->print();
    DEBUG_printf("\n");
}
