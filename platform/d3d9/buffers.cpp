#include "buffers.h"
#include "device.h"
#include <algorithm>
#include <epoxy/gl.h>
#include <new>

namespace direct3d {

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

template<class INTERFACE>
BUFFER<INTERFACE>::~BUFFER()
{
    this->m_device.Forget(&m_store);
}

template<class INTERFACE>
HRESULT BUFFER<INTERFACE>::Unlock()
{
    const HRESULT result = m_store.Unlock();
    this->m_device.NoteWriting();
    return result;
}
template class BUFFER<IDirect3DVertexBuffer9>;
template class BUFFER<IDirect3DIndexBuffer9>;

}  // namespace direct3d
