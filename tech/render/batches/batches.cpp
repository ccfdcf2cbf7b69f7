#include "render/batches/batches.h"

#include <algorithm>
#include <span>

#include "base/debug/debug.h"
#include "base/files/bytereader.h"
#include "base/files/files.h"
#include "render/awaited.h"
#include "render/device/device.h"
#include "render/memory/memory.h"
#include "render/state/devicestate.h"

namespace {

std::span<VQ_PBATCH_STREAM> streamsOf(VQ_PBATCH* batch)
{
    return {batch->streams, batch->streamCount};
}

void releaseBuffers(VQ_PBATCH* batch)
{
    for (const VQ_PBATCH_STREAM& stream : streamsOf(batch)) {
        if (stream.buffer)
            stream.buffer->Release();
    }
    if (batch->indices)
        batch->indices->Release();
    if (batch->streams)
        MEM_free(batch->streams);
    batch->indices = nullptr;
    batch->streams = nullptr;
    batch->streamCount = batch->vertexCount = batch->primitiveCount = 0;
}

bool refuse(VQ_PBATCH* batch, const VQ_PBATCH_SOURCE& source, const char* fault)
{
    DEBUG_printf("%s: WARNING: Can't load batch '%s': %s\n", source.fileName, source.batchName, fault);
    releaseBuffers(batch);
    return false;
}

bool isInFile(BFILE* file, uint64_t size)
{
    const auto position = static_cast<uint32_t>(FILE_seek(file, 0, FILE_FROM_CURRENT));
    return size <= INT32_MAX && position + size <= FILE_realSizeHandle(file);
}

/// Fills a device buffer with the file's next bytes.
template<class BUFFER>
bool readBuffer(BUFFER* buffer, BFILE* file, uint64_t size, const char* message)
{
    void* data = nullptr;
    if (!DEBUG_require(SUCCEEDED(buffer->Lock(0, 0, &data, 0)), "!(hRes != D3D_OK)", "%s", message))
        return false;
    const bool isRead = FILE_read(file, data, static_cast<int32_t>(size)) == size;
    buffer->Unlock();
    return isRead;
}

// ---- Streams --------------------------------------------------------------------------------------------------------

/// Sums the streams' elements, and walks over them. False when they are not all there.
bool countElements(ByteReader in, uint32_t streamCount, uint64_t* elements)
{
    *elements = 0;
    for (uint32_t i = 0; i < streamCount && in.ok(); ++i) {
        const auto count = in.read<uint32_t>();
        in.skip(uint64_t{count} * sizeof(VQ_VTX_ELEMENT) + 2 * sizeof(uint32_t));
        *elements += count;
    }
    return in.ok();
}

/// The streams and all their elements are one block.
bool readStreams(VQ_PBATCH* batch, ByteReader& in, uint32_t streamCount)
{
    uint64_t elementCount;
    if (!countElements(in, streamCount, &elementCount))
        return false;
    const size_t streamsSize = streamCount * sizeof(VQ_PBATCH_STREAM);
    void* memory = VQ_MEM_alloc(streamsSize + elementCount * sizeof(VQ_VTX_ELEMENT), MEM_ZEROFILL);
    if (!memory)
        return false;
    batch->streams = static_cast<VQ_PBATCH_STREAM*>(memory);
    batch->streamCount = streamCount;
    auto* elements = reinterpret_cast<VQ_VTX_ELEMENT*>(static_cast<char*>(memory) + streamsSize);
    for (VQ_PBATCH_STREAM& stream : streamsOf(batch)) {
        stream.elementCount = in.read<uint32_t>();
        stream.elements = elements;
        in.readArray(elements, stream.elementCount);
        elements += stream.elementCount;
        stream.bufferNumber = in.read<uint32_t>();
        in.skip(sizeof(uint32_t));
    }
    DEBUG_require(in.left() == 0, "((u32)addr.v - (u32)memory) == size",
                  "Didn't use correct amount of memory in vertex stream data!");
    return true;
}

/// Reads the file's next buffer and gives it to its streams.
bool readVertexBuffer(VQ_PBATCH* batch, BFILE* file, uint32_t number)
{
    constexpr uint32_t MAX_STRIDE = 2048;
    uint32_t stride = 0;
    if (!isInFile(file, sizeof stride) || FILE_read(file, &stride, sizeof stride) != sizeof stride)
        return false;
    const uint64_t size = uint64_t{stride} * batch->vertexCount;
    if (!size || stride > MAX_STRIDE || !isInFile(file, size))
        return false;
    IDirect3DVertexBuffer9* buffer = nullptr;
    const HRESULT result =
        g_device.d3d->CreateVertexBuffer(static_cast<UINT>(size), 0, 0, D3DPOOL_MANAGED, &buffer, nullptr);
    if (!DEBUG_require(SUCCEEDED(result), "!(hRes != D3D_OK)", "Failed to create vertex buffer!"))
        return false;
    const bool isRead = readBuffer(buffer, file, size, "Failed to lock vertex buffer!");
    for (VQ_PBATCH_STREAM& stream : streamsOf(batch)) {
        if (stream.bufferNumber != number)
            continue;
        stream.stride = stride;
        stream.buffer = buffer;
        buffer->AddRef();
    }
    buffer->Release();
    return isRead;
}

}  // namespace

bool VQ_PBATCH_readVertexData(VQ_PBATCH* batch, const VQ_PBATCH_SOURCE& source)
{
    const uint32_t size = source.streamSectionSize;
    if (!size || !isInFile(source.file, size))
        return refuse(batch, source, "the vertex streams are cut short");
    const MEM_PTR<void> section(VQ_MEM_alloc(size, MEM_TOPDOWN));
    if (!section || FILE_read(source.file, section.get(), static_cast<int32_t>(size)) != size)
        return refuse(batch, source, "the vertex streams cannot be read");

    ByteReader in(section.get(), size);
    batch->vertexCount = in.read<uint32_t>();
    batch->hasExtraStream = in.read<uint32_t>();
    const auto streamCount = in.read<uint32_t>(), bufferCount = in.read<uint32_t>();
    if (!readStreams(batch, in, streamCount))
        return refuse(batch, source, "the vertex streams are damaged");
    const auto hasBuffer = [&](const VQ_PBATCH_STREAM& stream) { return stream.bufferNumber < bufferCount; };
    if (!std::ranges::all_of(streamsOf(batch), hasBuffer))
        return refuse(batch, source, "a vertex stream has no buffer");
    for (uint32_t number = 0; number < bufferCount; ++number) {
        if (!readVertexBuffer(batch, source.file, number))
            return refuse(batch, source, "a vertex buffer is damaged");
    }
    return true;
}

// ---- Indices --------------------------------------------------------------------------------------------------------

namespace {

/// How many vertices the primitives take, one after the other.
uint64_t countCorners(const VQ_PBATCH& batch)
{
    const uint64_t count = batch.primitiveCount;
    switch (batch.subtype) {
    case D3DPT_TRIANGLELIST:
        return 3 * count;
    case D3DPT_TRIANGLESTRIP:
        return count + 2;
    default:
        DEBUG_abortPrintf("Unsupported D3D Primitive Type! (id:0x%08x)", batch.subtype);
    }
}

bool areIndicesInside(const VQ_PBATCH& batch, uint64_t count)
{
    void* data = nullptr;
    if (FAILED(batch.indices->Lock(0, 0, &data, D3DLOCK_READONLY)))
        return false;
    const WORD largest = std::ranges::max(std::span(static_cast<const WORD*>(data), count));
    batch.indices->Unlock();
    return largest < batch.vertexCount;
}

}  // namespace

bool VQ_PBATCH_readIndexData(VQ_PBATCH* batch, const VQ_PBATCH_SOURCE& source)
{
    if (!batch->primitiveCount)
        return true;
    const uint64_t count = countCorners(*batch);
    if (batch->m_primitiveType == VQ_PRIMITIVETYPE_D3DPT)
        return count <= batch->vertexCount || refuse(batch, source, "it has too few vertices");
    if (batch->m_primitiveType != VQ_PRIMITIVETYPE_D3DPT_INDEX16)
        DEBUG_abortPrintf("Unsupported Primitive Type! (id:0x%08x)", batch->m_primitiveType);

    const uint64_t size = count * sizeof(WORD);
    if (!isInFile(source.file, size))
        return refuse(batch, source, "the indices are cut short");
    const HRESULT result = g_device.d3d->CreateIndexBuffer(static_cast<UINT>(size), D3DUSAGE_WRITEONLY, D3DFMT_INDEX16,
                                                           D3DPOOL_MANAGED, &batch->indices, nullptr);
    if (!DEBUG_require(SUCCEEDED(result), "!(hRes != D3D_OK)", "Failed to create index buffer!") ||
        !readBuffer(batch->indices, source.file, size, "Failed to lock index buffer!"))
        return refuse(batch, source, "the indices cannot be read");
    if (!areIndicesInside(*batch, count))
        return refuse(batch, source, "an index lies outside the vertices");
    if (size % 4)
        FILE_seek(source.file, static_cast<int32_t>(4 - size % 4), FILE_FROM_CURRENT);
    return true;
}

// ---- Loaded batches -------------------------------------------------------------------------------------------------

void VQ_PBATCH_checkPasses(VQ_PBATCH* batch)
{
    const VQ_MATERIAL& material = *batch->material;
    batch->badPasses = 0;
    for (uint32_t i = 0; i < material.n_passes; ++i) {
        const VQ_MATERIAL_RPASS& pass = *material.passes[i];
        const bool fits = pass.streamCount <= VQ_RS_NUM_STREAMS &&
                          std::ranges::all_of(std::span(pass.streamNumbers, pass.streamCount),
                                              [&](uint32_t number) { return number < batch->streamCount; });
        if (fits)
            continue;
        batch->badPasses |= 1u << i;
        DEBUG_printf("WARNING: Material '%s' needs vertex streams that its batch lacks; pass %u is not drawn\n",
                     material.name, i);
    }
}

void VQ_PBATCH_setVertexColour(VQ_PBATCH* batch, uint8_t r, uint8_t g, uint8_t b, uint8_t a)
{
    constexpr uint32_t KIND_COLOUR = 3;
    constexpr uint32_t SIZES[] = {4, 8, 12, 16, 1, 2, 3, 4, 2, 2, 4, 6, 8};  // Of the data types.
    const VQ_PBATCH_STREAM* coloured = nullptr;
    uint64_t colourOffset = 0;
    for (const VQ_PBATCH_STREAM& stream : streamsOf(batch)) {
        uint64_t offset = 0;
        for (const VQ_VTX_ELEMENT& element : std::span(stream.elements, stream.elementCount)) {
            if (element.kind == KIND_COLOUR) {
                coloured = &stream;
                colourOffset = offset;
            }
            offset += element.dataType < std::size(SIZES) ? SIZES[element.dataType] : 0;
        }
    }
    const auto colour = static_cast<D3DCOLOR>(a << 24 | r << 16 | g << 8 | b);
    if (!coloured || colourOffset + sizeof colour > coloured->stride)
        return;
    void* data = nullptr;
    if (!DEBUG_require(SUCCEEDED(coloured->buffer->Lock(0, 0, &data, 0)), "!(hRes != D3D_OK)",
                       "Failed to create vertex buffer!"))
        return;
    auto* place = static_cast<char*>(data) + colourOffset;
    for (uint32_t i = 0; i < batch->vertexCount; ++i, place += coloured->stride)
        std::memcpy(place, &colour, sizeof colour);
    coloured->buffer->Unlock();
}

void VQ_PBATCH_releaseBuffers(VQ_PBATCH* batch)
{
    // Instances share the buffers of their reference object.
    if (!(batch->m_parentObject->flags & VQ_OBJECT_FLAG_IS_REFERENCE))
        return;
    DEBUG_require(batch->m_primitiveType == VQ_PRIMITIVETYPE_D3DPT ||
                      batch->m_primitiveType == VQ_PRIMITIVETYPE_D3DPT_INDEX16,
                  "pbatch->m_primitiveType==VQ_PRIMITIVETYPE_D3DPT || "
                  "pbatch->m_primitiveType==VQ_PRIMITIVETYPE_D3DPT_INDEX16");
    releaseBuffers(batch);
}
