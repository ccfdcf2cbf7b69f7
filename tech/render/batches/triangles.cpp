/*
 * Reads triangles and vertex colours straight out of a batch's Direct3D buffers. The constructor
 * finds the streams and locks their buffers, Get and GetColour copy values out of the locked
 * memory, and the destructor unlocks. A pointer that is null stands for a buffer that was not
 * locked.
 */
#include "render/batches/triangles.h"

#include <cstring>
#include <utility>

namespace {

template<class DATA, class BUFFER>
const DATA* lock(BUFFER* buffer)
{
    void* data = nullptr;
    return buffer && SUCCEEDED(buffer->Lock(0, 0, &data, D3DLOCK_READONLY)) ? static_cast<const DATA*>(data) : nullptr;
}

template<class VALUE>
VALUE read(const uint8_t* data, const VQ_BATCH_ELEMENT& element, uint32_t vertex)
{
    VALUE value;
    std::memcpy(&value, data + element.offset + size_t{vertex} * element.stream->stride, sizeof value);
    return value;
}

}  // namespace

VQ_TRIANGLES::VQ_TRIANGLES(const VQ_PBATCH& batch) : m_batch(batch)
{
    const bool isIndexed = batch.m_primitiveType == VQ_PRIMITIVETYPE_D3DPT_INDEX16;
    const bool hasTriangles = batch.subtype == D3DPT_TRIANGLELIST || batch.subtype == D3DPT_TRIANGLESTRIP;
    m_position = VQ_PBATCH_findPosition(batch);
    if (!hasTriangles || !m_position.stream)
        return;
    m_positions = lock<uint8_t>(m_position.stream->buffer);
    m_indices = isIndexed ? lock<WORD>(batch.indices) : nullptr;
    m_colour = VQ_PBATCH_findColour(batch);
    // Colours and positions may lie in one buffer. Direct3D 9 allows a second lock of it as long
    // as each lock gets its own Unlock.
    m_colours = m_colour.stream ? lock<uint8_t>(m_colour.stream->buffer) : nullptr;
    // Otherwise the count stays 0 and a caller's loop never reaches Get. Missing colours do not
    // matter here.
    if (m_positions && (m_indices || !isIndexed))
        m_count = batch.primitiveCount;
}

// Goes through the batch and its streams again, so both must outlive this object.
VQ_TRIANGLES::~VQ_TRIANGLES()
{
    if (m_positions)
        m_position.stream->buffer->Unlock();
    if (m_indices)
        m_batch.indices->Unlock();
    if (m_colours)
        m_colour.stream->buffer->Unlock();
}

VQ_TRIANGLES::TRIANGLE VQ_TRIANGLES::Get(uint32_t number) const
{
    const bool isStrip = m_batch.subtype == D3DPT_TRIANGLESTRIP;
    TRIANGLE triangle;
    for (uint32_t i = 0; i < 3; ++i) {
        // Triangle 4 of a list has corners 12, 13, 14; that of a strip has 4, 5, 6.
        const uint32_t corner = (isStrip ? number : 3 * number) + i;
        triangle.vertices[i] = m_indices ? m_indices[corner] : corner;
    }
    // Every other triangle of a strip winds the opposite way; the swap turns 5, 6, 7 into 7, 6, 5.
    if (isStrip && number % 2)
        std::swap(triangle.vertices[0], triangle.vertices[2]);
    for (uint32_t i = 0; i < 3; ++i)
        triangle.corners[i] = read<VEC3>(m_positions, m_position, triangle.vertices[i]);
    return triangle;
}

// Needs HasColours() to be true.
D3DCOLOR VQ_TRIANGLES::GetColour(uint32_t vertex) const
{
    return read<D3DCOLOR>(m_colours, m_colour, vertex);
}
