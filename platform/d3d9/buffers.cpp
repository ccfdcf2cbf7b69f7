#include "buffers.h"
#include "device.h"
#include <algorithm>
#include <cstring>
#include <epoxy/gl.h>
#include <new>

namespace direct3d {

// ---- What is written once and drawn often ---------------------------------------------------------------------------

void BUFFER_STORE::RANGE::Add(const RANGE& other)
{
    begin = std::min(begin, other.begin);
    end = std::max(end, other.end);
}

BUFFER_STORE::BUFFER_STORE(UINT size) : m_size(size), m_memory(new (std::nothrow) uint8_t[size]()) {}

BUFFER_STORE::~BUFFER_STORE()
{
    if (m_object.name)
        glDeleteBuffers(1, &m_object.name);
}

HRESULT BUFFER_STORE::Lock(UINT offset, UINT size, void** data, DWORD flags)
{
    if (offset >= m_size || size > m_size - offset)
        return D3DERR_INVALIDCALL;
    ++m_lockCount;
    if (!(flags & D3DLOCK_READONLY))
        m_locked.Add({offset, size ? offset + size : m_size});
    *data = m_memory.get() + offset;
    return D3D_OK;
}

HRESULT BUFFER_STORE::Unlock()
{
    if (!m_lockCount)
        return D3DERR_INVALIDCALL;
    m_changed.Add(m_locked);
    if (!--m_lockCount)
        m_locked = NOTHING;
    return D3D_OK;
}

GPU_OBJECT BUFFER_STORE::Prepare()
{
    if (!m_object.name) {
        glCreateBuffers(1, &m_object.name);
        m_object.Number();
        glNamedBufferStorage(m_object.name, m_size, m_memory.get(), GL_DYNAMIC_STORAGE_BIT);
    } else if (m_changed.begin < m_changed.end) {
        glNamedBufferSubData(m_object.name, m_changed.begin, m_changed.end - m_changed.begin,
                             m_memory.get() + m_changed.begin);
    }
    m_changed = NOTHING;
    return m_object;
}

template <class INTERFACE>
BUFFER<INTERFACE>::~BUFFER()
{
    this->m_device.Forget(&m_store);
}

template <class INTERFACE>
HRESULT BUFFER<INTERFACE>::Unlock()
{
    const HRESULT result = m_store.Unlock();
    this->m_device.NoteWriting();
    return result;
}
template class BUFFER<IDirect3DVertexBuffer9>;
template class BUFFER<IDirect3DIndexBuffer9>;

// ---- What is drawn once ---------------------------------------------------------------------------------------------

STREAM_BUFFER::STREAM_BUFFER()
{
    constexpr GLbitfield ACCESS = GL_MAP_WRITE_BIT | GL_MAP_PERSISTENT_BIT | GL_MAP_COHERENT_BIT;
    constexpr GLsizeiptr SIZE = SECTION_COUNT * SECTION_SIZE;
    glCreateBuffers(1, &m_object.name);
    m_object.Number();
    glNamedBufferStorage(m_object.name, SIZE, nullptr, ACCESS);
    m_memory = static_cast<uint8_t*>(glMapNamedBufferRange(m_object.name, 0, SIZE, ACCESS));
}

STREAM_BUFFER::~STREAM_BUFFER()
{
    for (void* fence : m_fences)
        glDeleteSync(static_cast<GLsync>(fence));
    glDeleteBuffers(1, &m_object.name);
}

uint32_t STREAM_BUFFER::Write(const void* data, uint32_t size, uint32_t alignment)
{
    const auto alignedStart = [&] {
        const uint32_t start = m_section * SECTION_SIZE + m_used;
        return (start + alignment - 1) & ~(alignment - 1);
    };
    uint32_t offset = alignedStart();
    if (offset + size > (m_section + 1) * SECTION_SIZE) {
        EnterNextSection();
        offset = alignedStart();
    }
    std::memcpy(m_memory + offset, data, size);
    m_used = offset + size - m_section * SECTION_SIZE;
    return offset;
}

/// The draw that is being prepared may still read the section that is left, so that section is free only when the one
/// after it is done, too.
void STREAM_BUFFER::EnterNextSection()
{
    m_fences[m_section] = glFenceSync(GL_SYNC_GPU_COMMANDS_COMPLETE, 0);
    m_section = (m_section + 1) % SECTION_COUNT;
    m_used = 0;
    void*& fence = m_fences[(m_section + 1) % SECTION_COUNT];
    if (fence)
        glClientWaitSync(static_cast<GLsync>(fence), GL_SYNC_FLUSH_COMMANDS_BIT, GL_TIMEOUT_IGNORED);
    glDeleteSync(static_cast<GLsync>(fence));
    fence = nullptr;
}

}  // namespace direct3d
