/// The records that several owners share, counted by reference: lights, materials, viewports, cameras, textures and
/// pixel shaders. Each kind is a pool of fixed size that overflows into "VQ POOL".
///
///     VQ_Camera* camera = vqResources.cameras.New<VQ_Camera>();   // zeros, count 1
///     vqResources.cameras.freeResource(camera);                   // by the last owner
#pragma once
#include <cstdint>

struct BLOCKLIST;
struct MUTEX;

enum VQ_RESOURCE_ID : uint8_t {
    VQ_ID_VIEWPORT = 0x10,
    VQ_ID_CAMERA = 0x11,
    VQ_ID_MATERIAL = 0xE0,
    VQ_ID_TEXTURE = 0xE1,
    VQ_ID_PSHADER = 0xEF,
    VQ_ID_LIGHT = 0xF0,
    VQ_ID_DIRECTIONAL_LIGHT = 0xF2,
};
enum VQ_RESOURCE_METHOD : uint8_t { VQ_RESOURCE_BLOCKLIST = 2, VQ_RESOURCE_OVERFLOW = 3 };

/// Every shared record derives from this one.
struct VQ_BaseResource {
    VQ_BaseResource *m_br_prev, *m_br_next;  ///< Live records of the same kind, oldest first.
    uint16_t m_br_refCount;
    VQ_RESOURCE_ID typeId;
    VQ_RESOURCE_METHOD method;

    void addRef();
    void release();  ///< The record stays; only freeResource gives it back.
    uint16_t getRef() const { return m_br_refCount; }
};

class VQ_ResourceType
{
public:
    void init(int32_t size, int32_t count, bool overflow, int32_t alignment, VQ_RESOURCE_ID id, const char* name);
    void destroy();
    VQ_BaseResource* allocResource();  ///< Any thread.
    int32_t freeResource(VQ_BaseResource* resource);
    void print() const;
    VQ_BaseResource* first() const { return m_head; }

    template<class T>
    void init(int32_t count, VQ_RESOURCE_ID id, const char* name)
    {
        init(sizeof(T), count, true, alignof(T), id, name);
    }
    template<class T>
    T* New()
    {
        return static_cast<T*>(allocResource());
    }

private:
    VQ_BaseResource* takeFromBlocklist();
    VQ_BaseResource* takeFromPool();
    void link(VQ_BaseResource* resource);
    void unlink(VQ_BaseResource* resource);

    VQ_RESOURCE_ID m_id;
    bool m_overflow;
    BLOCKLIST* m_blist;
    int32_t m_count;
    int32_t m_size;
    int32_t m_alignment;
    const char* m_name;
    int32_t m_blistAllocCount;
    int32_t m_overflowAllocCount;
    int32_t m_peak;
    VQ_BaseResource *m_head, *m_foot;
    MUTEX* m_mutex;
};

struct VQ_ResourceDB {
    VQ_ResourceType lights, directionalLights, materials, viewports, cameras, textures, pixelShaders;

    void init();
    void close();
    void print() const;
};
extern VQ_ResourceDB vqResources;
