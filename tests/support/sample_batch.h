/// A primitive batch for tests and benchmarks: its file's bytes, and a material to draw it with.
#pragma once
#include <string>
#include <vector>

#include "render/batches/batches.h"
#include "render/batches/vertexformats.h"
#include "render/database/vqdfile.h"
#include "render/device/device.h"
#include "render/materials/materials.h"
#include "render/models/models.h"
#include "render/shaders/shaders.h"

template<class T>
std::string asBytes(const T& value)
{
    return {reinterpret_cast<const char*>(&value), sizeof value};
}

struct SAMPLE_VERTEX {
    VEC3 position;
    D3DCOLOR colour;
    float u, v;
};
/// What each vertex of the sample's one stream holds.
constexpr VQ_VTX_ELEMENT SAMPLE_ELEMENTS[] = {{0, 2, 0, 0}, {4, 7, 3, 0}, {6, 1, 0, 0}};

/// Change a value to damage the file.
struct SAMPLE_FILE {
    struct STREAM { uint32_t elementCount, buffer; };

    std::vector<SAMPLE_VERTEX> vertices;
    std::vector<WORD> indices;
    uint32_t vertexCount = static_cast<uint32_t>(vertices.size());
    uint32_t streamCount = 1, bufferCount = 1;
    STREAM stream = {std::size(SAMPLE_ELEMENTS), 0};
    uint32_t stride = sizeof(SAMPLE_VERTEX);

    std::string MakeSection() const
    {
        const uint32_t skin = 0, unused = 0;
        return asBytes(vertexCount) + asBytes(skin) + asBytes(streamCount) + asBytes(bufferCount) +
               asBytes(stream.elementCount) + asBytes(SAMPLE_ELEMENTS) + asBytes(stream.buffer) + asBytes(unused);
    }
    std::string MakeFile() const
    {
        std::string file = MakeSection() + asBytes(stride);
        for (const SAMPLE_VERTEX& vertex : vertices)
            file += asBytes(vertex);
        for (const WORD index : indices)
            file += asBytes(index);
        return file.append(indices.size() % 2 * sizeof(WORD), '\0');
    }
};

/// False when the file is refused. The batch's primitives must be set.
inline bool readSample(VQ_PBATCH* batch, const std::string& bytes, uint32_t sectionSize, uint64_t* end = nullptr)
{
    VQD_FILE file = {.path = "sample.vqd", .in = {bytes.data(), bytes.size()}};
    const bool isRead = VQ_PBATCH_readVertexData(batch, file, sectionSize) && VQ_PBATCH_readIndexData(batch, file);
    if (end)
        *end = file.in.position();
    return isRead;
}

/// An object that owns its batches' buffers.
inline VQ_MODEL g_sampleModel = {};
inline VQ_OBJECT g_sampleObject = {.flags = VQ_OBJECT_FLAG_IS_REFERENCE, .parentModel = &g_sampleModel};

inline VQ_PBATCH makeSampleBatch(const SAMPLE_FILE& file)
{
    VQ_PBATCH batch = {.m_parentObject = &g_sampleObject,
                       .m_primitiveType = VQ_PRIMITIVETYPE_D3DPT_INDEX16,
                       .subtype = D3DPT_TRIANGLELIST,
                       .primitiveCount = static_cast<uint32_t>(file.indices.size() / 3)};
    readSample(&batch, file.MakeFile(), static_cast<uint32_t>(file.MakeSection().size()));
    return batch;
}

/// A material with equal passes, each of one stage. Change them before they are drawn.
struct SAMPLE_MATERIAL {
    static constexpr uint8_t ELEMENT_INDICES[] = {0, 1, 2};
    static constexpr VQ_PASS_STREAM STREAM = {3, ELEMENT_INDICES};
    static constexpr VQ_VTX_FORMAT FORMAT = {1, std::size(SAMPLE_ELEMENTS), SAMPLE_ELEMENTS};
    static constexpr uint32_t STREAM_NUMBER = 0;

    VQ_VSHADER shader = {};
    VQ_MATERIAL_RPASS passes[VQ_RS_MAX_PASSES];
    VQ_MATERIAL material = {};

    explicit SAMPLE_MATERIAL(uint32_t passCount = 1)
    {
        material.n_passes = passCount;
        for (uint32_t i = 0; i < passCount; ++i) {
            passes[i] = {.flags = VQ_RPASS_UNLIT | VQ_RPASS_ZTEST | VQ_RPASS_ZWRITE,
                         .stageCount = 1,
                         .stages = {{.minFilter = VQ_MIN_LINEAR_MIPS, .magFilter = VQ_MAG_LINEAR, .blend = 1}},
                         .streamCount = 1,
                         .streamNumbers = &STREAM_NUMBER,
                         .streamElements = &STREAM,
                         .vtxFormat = &FORMAT,
                         .vertexShader = &shader};
            material.passes[i] = &passes[i];
        }
        D3DVERTEXELEMENT9 elements[DECLARATION_SIZE];
        VQ_VTXFORMAT_buildFixedDecl(&passes[0], elements);
        g_device.d3d->CreateVertexDeclaration(elements, &shader.declaration);
    }
    ~SAMPLE_MATERIAL() { shader.declaration->Release(); }
    SAMPLE_MATERIAL(const SAMPLE_MATERIAL&) = delete;

    void Bind(VQ_PBATCH* batch)
    {
        batch->material = &material;
        VQ_PBATCH_checkPasses(batch);
    }
};
