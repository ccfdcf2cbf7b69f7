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

template <class INTERFACE>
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

/// Memory for what lives only for a few draws: the program fills the front of a ring while the graphics card still reads
/// behind it.
class STREAM_BUFFER
{
public:
    STREAM_BUFFER();
    ~STREAM_BUFFER();
    STREAM_BUFFER(const STREAM_BUFFER&) = delete;

    static constexpr uint32_t SECTION_SIZE = 4 << 20;  ///< The most that can be written at once.
    /// Copies the data and returns its offset in the buffer, a multiple of `alignment` (a power of 2).
    uint32_t Write(const void* data, uint32_t size, uint32_t alignment);
    GPU_OBJECT GetObject() const { return m_object; }
    uint32_t GetSection() const { return m_section; }  ///< When it changes, what was written before will not last.

private:
    static constexpr uint32_t SECTION_COUNT = 4;

    void EnterNextSection();

    GPU_OBJECT m_object;
    uint8_t* m_memory = nullptr;
    uint32_t m_section = 0, m_used = 0;
    void* m_fences[SECTION_COUNT] = {};  ///< Each is reached when the draws that read the section are done.
};

}  // namespace direct3d
