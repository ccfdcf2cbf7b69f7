/// What all objects of a device have in common: they count references, and those that own OpenGL objects are destroyed
/// by the device's thread, whichever thread released them.
#pragma once
#include <atomic>
#include <d3d9.h>

namespace direct3d {

class DEVICE;

/// A texture or buffer of OpenGL. What is bound is remembered by the serial number: OpenGL uses names again.
struct GPU_OBJECT {
    uint32_t name = 0, serial = 0;

    void Number();  ///< Gives the object the next serial number.
};

class RESOURCE
{
public:
    RESOURCE(DEVICE& device, D3DPOOL pool);
    virtual ~RESOURCE();
    RESOURCE(const RESOURCE&) = delete;

    ULONG AddReference() { return ++m_references; }
    ULONG ReleaseReference();
    bool IsInDefaultPool() const { return m_pool == D3DPOOL_DEFAULT; }

protected:
    DEVICE& m_device;
    const D3DPOOL m_pool;

private:
    std::atomic<ULONG> m_references = 1;
};

/// The reference counting of an interface, for the class that carries it out.
template<class INTERFACE>
class RESOURCE_OF : public INTERFACE, public RESOURCE
{
public:
    using RESOURCE::RESOURCE;
    ULONG AddRef() final { return AddReference(); }
    ULONG Release() final { return ReleaseReference(); }
};

}  // namespace direct3d
