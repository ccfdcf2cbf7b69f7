/*
 * Loads the vertices and indices of batches, checks them against the material's passes, and finds,
 * recolours and releases them. VQ_PBATCH_readVertexData comes before VQ_PBATCH_readIndexData,
 * which holds the indices against the vertex count it sets. VQ_PBATCH_checkPasses needs the
 * streams and the material, and VQ_PBATCH_findPosition relies on the badPasses it leaves. A read
 * that fails can leave a batch partly filled; VQ_PBATCH_releaseBuffers frees whatever it holds.
 */
#include "render/batches/batches.h"

#include <algorithm>
#include <bit>
#include <span>

#include "base/debug/debug.h"
#include "render/database/vqdfile.h"
#include "render/device/device.h"
#include "render/materials/materials.h"
#include "render/memory/memory.h"
#include "render/models/models.h"
#include "render/state/devicestate.h"

namespace {

std::span<VQ_PBATCH_STREAM> streamsOf(VQ_PBATCH* batch)
{
    return {batch->streams, batch->streamCount};
}

template<class BUFFER>
bool fillBuffer(BUFFER* buffer, const void* bytes, size_t size, const char* message)
{
    void* data = nullptr;
    if (!DEBUG_require(SUCCEEDED(buffer->Lock(0, 0, &data, 0)), "!(hRes != D3D_OK)", "%s", message))
        return false;
    std::memcpy(data, bytes, size);
    buffer->Unlock();
    return true;
}

/// The indices need not be aligned.
uint32_t largestIndex(const uint8_t* indices, uint64_t count)
{
    WORD largest = 0;
    for (uint64_t i = 0; i < count; ++i) {
        WORD index;
        std::memcpy(&index, indices + i * sizeof index, sizeof index);
        largest = std::max(largest, index);
    }
    return largest;
}

// ---- Streams --------------------------------------------------------------------------------------------------------

/// Sums the streams' elements, and walks over them. False unless they fill the section.
bool countElements(ByteReader in, uint32_t streamCount, uint64_t* elements)
{
    *elements = 0;
    // `in` is a copy, so the caller's reader stays where it is and can go over the same streams
    // again. The loop ends when the data does, however large the count.
    for (uint32_t i = 0; i < streamCount && in.ok(); ++i) {
        const auto count = in.read<uint32_t>();
        in.skip(uint64_t{count} * sizeof(VQ_VTX_ELEMENT) + 2 * sizeof(uint32_t));
        *elements += count;
    }
    return in.ok() && in.left() == 0;
}

/// The streams and all their elements are one block.
bool readStreams(VQ_PBATCH* batch, ByteReader& in, uint32_t streamCount)
{
    uint64_t elementCount;
    if (!countElements(in, streamCount, &elementCount))
        return false;
    // Both counts have been held against the section's bytes, so a damaged one does not get as far
    // as this allocation. Zero filling leaves each stream's buffer null, which
    // VQ_PBATCH_releaseBuffers relies on when loading stops early.
    const size_t streamsSize = streamCount * sizeof(VQ_PBATCH_STREAM);
    void* memory = VQ_MEM_alloc(streamsSize + elementCount * sizeof(VQ_VTX_ELEMENT), MEM_ZEROFILL);
    if (!memory)
        return false;
    batch->streams = static_cast<VQ_PBATCH_STREAM*>(memory);
    batch->streamCount = streamCount;
    auto* elements = reinterpret_cast<VQ_VTX_ELEMENT*>(static_cast<char*>(memory) + streamsSize);
    for (VQ_PBATCH_STREAM& stream : streamsOf(batch)) {
        stream.elementCount = in.read<uint32_t>();
        // With 3 and 2 elements, the streams' parts of the block begin at elements 0 and 3.
        stream.elements = elements;
        in.readArray(elements, stream.elementCount);
        elements += stream.elementCount;
        stream.bufferNumber = in.read<uint32_t>();
        in.skip(sizeof(uint32_t));
    }
    return true;
}

/// Reads the file's next buffer and gives it to its streams.
bool readVertexBuffer(VQ_PBATCH* batch, ByteReader& in, uint32_t number)
{
    constexpr uint32_t MAX_STRIDE = 2048;
    const auto stride = in.read<uint32_t>();
    // In 64 bits the product cannot wrap, so the reader is asked for the real size.
    const uint64_t size = uint64_t{stride} * batch->vertexCount;
    const uint8_t* vertices = in.take(size);
    if (!vertices || !size || stride > MAX_STRIDE)
        return false;
    IDirect3DVertexBuffer9* buffer = nullptr;
    const HRESULT result =
        g_device.d3d->CreateVertexBuffer(static_cast<UINT>(size), 0, 0, D3DPOOL_MANAGED, &buffer, nullptr);
    if (!DEBUG_require(SUCCEEDED(result), "!(hRes != D3D_OK)", "Failed to create vertex buffer!"))
        return false;
    const bool isFilled = fillBuffer(buffer, vertices, size, "Failed to lock vertex buffer!");
    // Every stream on this buffer takes its own reference, and the one from creation is given back
    // below: with two streams the count goes from 1 to 3 to 2. A buffer that could not be filled
    // is handed over too, and VQ_PBATCH_releaseBuffers drops it.
    for (VQ_PBATCH_STREAM& stream : streamsOf(batch)) {
        if (stream.bufferNumber != number)
            continue;
        stream.stride = stride;
        stream.buffer = buffer;
        buffer->AddRef();
    }
    buffer->Release();
    return isFilled;
}

}  // namespace

bool VQ_PBATCH_readVertexData(VQ_PBATCH* batch, VQD_FILE& file, uint32_t streamSectionSize)
{
    // The section holds the counts and the streams. The vertices follow it in the file, so the
    // file's own reader moves past it and then serves readVertexBuffer.
    ByteReader section = file.in.part(file.in.position(), streamSectionSize);
    file.in.skip(streamSectionSize);
    batch->vertexCount = section.read<uint32_t>();
    batch->hasExtraStream = section.read<uint32_t>();
    const auto streamCount = section.read<uint32_t>(), bufferCount = section.read<uint32_t>();
    if (!readStreams(batch, section, streamCount))
        return file.Refuse("Didn't use correct amount of memory in vertex stream data!");
    // With each number below the count, the loop further down gives every stream a buffer, which
    // VQ_PBATCH_setVertexColour uses without a check.
    const auto hasBuffer = [&](const VQ_PBATCH_STREAM& stream) { return stream.bufferNumber < bufferCount; };
    if (!std::ranges::all_of(streamsOf(batch), hasBuffer))
        return file.Refuse("A vertex stream has no buffer.");
    for (uint32_t number = 0; number < bufferCount; ++number) {
        if (!readVertexBuffer(batch, file.in, number))
            return file.Refuse("A vertex buffer is damaged.");
    }
    return true;
}

// ---- Indices --------------------------------------------------------------------------------------------------------

bool VQ_PBATCH_readIndexData(VQ_PBATCH* batch, VQD_FILE& file)
{
    if (!batch->primitiveCount)
        return true;
    const uint64_t primitives = batch->primitiveCount;
    // A strip of 5 triangles has 7 corners, a list of them 15.
    const uint64_t corners = batch->subtype == D3DPT_TRIANGLESTRIP ? primitives + 2 : 3 * primitives;
    // Without indices the vertices are used in order, so each corner needs one, and nothing is
    // read from the file.
    if (batch->m_primitiveType == VQ_PRIMITIVETYPE_D3DPT)
        return corners <= batch->vertexCount || file.Refuse("A batch has too few vertices.");

    const size_t size = corners * sizeof(WORD);
    const uint8_t* indices = file.in.take(size);
    // Indices are padded to whole words: 7 of them take 14 bytes, and 2 more are skipped.
    if (!indices || !file.in.skip(size % 4))
        return file.Refuse("The indices are cut short.");
    const HRESULT result = g_device.d3d->CreateIndexBuffer(static_cast<UINT>(size), D3DUSAGE_WRITEONLY, D3DFMT_INDEX16,
                                                           D3DPOOL_MANAGED, &batch->indices, nullptr);
    if (!DEBUG_require(SUCCEEDED(result), "!(hRes != D3D_OK)", "Failed to create index buffer!") ||
        !fillBuffer(batch->indices, indices, size, "Failed to lock index buffer!"))
        return file.Refuse("The indices cannot be kept.");
    // Looks at the file's bytes, as the buffer is write-only. Indices count from 0, so the largest
    // must be below the number of vertices.
    return largestIndex(indices, corners) < batch->vertexCount || file.Refuse("An index lies outside the vertices.");
}

// ---- Loaded batches -------------------------------------------------------------------------------------------------

namespace {

uint32_t sizeOf(const VQ_VTX_ELEMENT& element)
{
    constexpr uint8_t SIZES[] = {4, 8, 12, 16, 1, 2, 3, 4, 2, 2, 4, 6, 8};  // Of the data types.
    return element.dataType < std::size(SIZES) ? SIZES[element.dataType] : 0;
}

/// A skinned batch ends with the stream of its weights and bones, as many of each.
bool hasSkin(const VQ_PBATCH& batch)
{
    // The field serves as a count here: with 4, the last stream needs a stride of at least 2 * 4 *
    // 4 = 32 bytes.
    return batch.streamCount && batch.streams[batch.streamCount - 1].stride >= 2 * sizeof(float) * batch.hasExtraStream;
}

/// Whether the pass finds its streams in the batch, and its elements in their vertices.
bool fits(const VQ_PBATCH& batch, const VQ_MATERIAL_RPASS& pass)
{
    const uint32_t streamCount = pass.streamCount + (batch.hasExtraStream ? 1 : 0);
    if (!pass.vertexShader || streamCount > VQ_RS_NUM_STREAMS || (batch.hasExtraStream && !hasSkin(batch)))
        return false;
    for (uint32_t i = 0; i < pass.streamCount; ++i) {
        if (pass.streamNumbers[i] >= batch.streamCount)
            return false;
        // Adds up what the pass reads from one stream; more bytes than the stride would reach into
        // the next vertex.
        uint32_t size = 0;
        for (const uint8_t index : std::span(pass.streamElements[i].elements, pass.streamElements[i].elementCount)) {
            if (index >= pass.vtxFormat->elementCount)
                return false;
            size += sizeOf(pass.vtxFormat->elements[index]);
        }
        if (size > batch.streams[pass.streamNumbers[i]].stride)
            return false;
    }
    return true;
}

}  // namespace

void VQ_PBATCH_checkPasses(VQ_PBATCH* batch)
{
    const VQ_MATERIAL& material = *batch->material;
    batch->badPasses = 0;
    for (uint32_t i = 0; i < material.n_passes; ++i) {
        if (fits(*batch, *material.passes[i]))
            continue;
        // Pass i has bit i, so the mask has room for 32 passes.
        batch->badPasses |= 1u << i;
        DEBUG_printf("WARNING: Material '%s' needs vertices that its batch lacks; pass %u is not drawn\n",
                     material.name, i);
    }
}

VQ_BATCH_ELEMENT VQ_PBATCH_findColour(const VQ_PBATCH& batch)
{
    constexpr uint32_t KIND_COLOUR = 3;
    VQ_BATCH_ELEMENT colour{};
    for (const VQ_PBATCH_STREAM& stream : std::span(batch.streams, batch.streamCount)) {
        uint32_t offset = 0;
        for (const VQ_VTX_ELEMENT& element : std::span(stream.elements, stream.elementCount)) {
            // The search goes on after a find, so the last colour that fits in its stride wins.
            // Behind two elements of 12 bytes its offset is 24.
            if (element.kind == KIND_COLOUR && offset + sizeof(D3DCOLOR) <= stream.stride)
                colour = {&stream, offset};
            offset += sizeOf(element);
        }
    }
    return colour;
}

VQ_BATCH_ELEMENT VQ_PBATCH_findPosition(const VQ_PBATCH& batch)
{
    constexpr uint32_t COMPONENT_POSITION = 0, TYPE_FLOAT3 = 2, TYPE_FLOAT4 = 3;
    // The lowest clear bit is the first usable pass: binary 011 gives 2. When all are bad the
    // number reaches n_passes, and nothing is found.
    const uint32_t first = std::countr_one(batch.badPasses);
    if (!batch.material || first >= batch.material->n_passes)
        return {};
    const VQ_MATERIAL_RPASS& pass = *batch.material->passes[first];
    for (uint32_t i = 0; i < pass.streamCount; ++i) {
        uint32_t offset = 0;
        for (const uint8_t index : std::span(pass.streamElements[i].elements, pass.streamElements[i].elementCount)) {
            // This pass came through `fits`, which held its element and stream numbers against the
            // format and the batch, so VQ_PBATCH_checkPasses must have run before.
            const VQ_VTX_ELEMENT& element = pass.vtxFormat->elements[index];
            if (element.component == COMPONENT_POSITION &&
                (element.dataType == TYPE_FLOAT3 || element.dataType == TYPE_FLOAT4))
                return {&batch.streams[pass.streamNumbers[i]], offset};
            offset += sizeOf(element);
        }
    }
    return {};
}

void VQ_PBATCH_setVertexColour(VQ_PBATCH* batch, uint8_t r, uint8_t g, uint8_t b, uint8_t a)
{
    const VQ_BATCH_ELEMENT element = VQ_PBATCH_findColour(*batch);
    if (!element.stream)
        return;
    // Alpha is the top byte, then red, green and blue: r 255, g 128, b 0, a 255 make 0xFFFF8000.
    const auto colour = static_cast<D3DCOLOR>(a << 24 | r << 16 | g << 8 | b);
    void* data = nullptr;
    if (!DEBUG_require(SUCCEEDED(element.stream->buffer->Lock(0, 0, &data, 0)), "!(hRes != D3D_OK)",
                       "Failed to create vertex buffer!"))
        return;
    auto* place = static_cast<char*>(data) + element.offset;
    for (uint32_t i = 0; i < batch->vertexCount; ++i, place += element.stream->stride)
        std::memcpy(place, &colour, sizeof colour);
    element.stream->buffer->Unlock();
}

void VQ_PBATCH_releaseBuffers(VQ_PBATCH* batch)
{
    // Each stream gives back the reference it took in readVertexBuffer, so a shared buffer lasts
    // until the last of them.
    for (const VQ_PBATCH_STREAM& stream : streamsOf(batch)) {
        if (stream.buffer)
            stream.buffer->Release();
    }
    if (batch->indices)
        batch->indices->Release();
    if (batch->outline)
        batch->outline->Release();
    // The elements lie in the same block and go with it.
    if (batch->streams)
        MEM_free(batch->streams);
    // With pointers and counts cleared, a second call finds nothing to release.
    batch->indices = batch->outline = nullptr;
    batch->streams = nullptr;
    batch->streamCount = batch->vertexCount = batch->primitiveCount = batch->outlineCount = 0;
}
