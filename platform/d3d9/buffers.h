/// Vertex and index buffers. Writing fills a copy in system memory, on any thread; the part that was written follows to
/// the graphics card when the buffer is next drawn with.
#pragma once
#include "resource.h"
#include <memory>

namespace direct3d {

class BUFFER_STORE
{
public:
    explicit BUFFER_STORE(UINT size);
    ~BUFFER_STORE();
    BUFFER_STORE(const BUFFER_STORE&) = delete;

    bool IsComplete() const { return m_memory != nullptr; }  ///< False when there was no memory for it.
    UINT GetSize() const { return m_size; }
    HRESULT Lock(UINT offset, UINT size, void** data, DWORD flags);
    HRESULT Unlock();

    GPU_OBJECT Prepare();  ///< The OpenGL buffer, with all that was written.

private:
    struct RANGE {
        UINT begin, end;
        void Add(const RANGE& other);
    };
    static constexpr RANGE NOTHING = {~0u, 0};

    const UINT m_size;
    std::unique_ptr<uint8_t[]> m_memory;
    UINT m_lockCount = 0;
    RANGE m_locked = NOTHING, m_changed = NOTHING;
    GPU_OBJECT m_object;
};

template<class INTERFACE>
class BUFFER final : public RESOURCE_OF<INTERFACE>
{
public:
    BUFFER(DEVICE& device, D3DPOOL pool, UINT size) : RESOURCE_OF<INTERFACE>(device, pool), m_store(size) {}
    ~BUFFER() override;
    HRESULT Lock(UINT offset, UINT size, void** data, DWORD flags) override
    {
        return m_store.Lock(offset, size, data, flags);
    }
    HRESULT Unlock() override;
    BUFFER_STORE& GetStore() { return m_store; }

private:
    BUFFER_STORE m_store;
};
using VERTEX_BUFFER = BUFFER<IDirect3DVertexBuffer9>;
using INDEX_BUFFER = BUFFER<IDirect3DIndexBuffer9>;

}  // namespace direct3d
