/*
 * Checks how batches of triangles are read, coloured, outlined and walked, and how the streams of
 * a material pass become Direct3D vertex declarations. The batch tests fill a batch from a
 * SAMPLE_FILE, work on it and release its buffers at the end. Where corners are read through
 * VQ_TRIANGLES, a material is bound first, as its pass says where positions lie. The declaration
 * tests need no batch: they hand a pass to the builders and compare the output as rows of numbers,
 * or expect an assert.
 */
#include "render/batches/triangles.h"
#include "tests/support/render_test.h"
#include "tests/support/sample_batch.h"

namespace {

using BatchTest = RenderTest;

const SAMPLE_FILE TRIANGLE = {.vertices = {{{0, 0, 0}, 1, 0, 0}, {{1, 0, 0}, 2, 0, 0}, {{0, 1, 0}, 3, 0, 0}},
                              .indices = {0, 1, 2}};

std::vector<std::vector<int>> list(const D3DVERTEXELEMENT9* elements)
{
    std::vector<std::vector<int>> rows;
    // Stream 0xFF marks the end of a Direct3D declaration; without it the loop would run on.
    for (; elements->Stream != 0xFF; ++elements)
        rows.push_back({elements->Stream, elements->Offset, elements->Type, elements->Usage, elements->UsageIndex});
    return rows;
}

}  // namespace

TEST_F(BatchTest, PrimitivesDecideHowManyIndicesAreRead)
{
    // Indices take 2 bytes each and are padded to a multiple of 4. One triangle of a list needs 3
    // of them, so 6 + 2 bytes; a strip of 7 needs 7 + 2 = 9, so 18 + 2. An empty strip needs none,
    // rather than 2.
    const struct { D3DPRIMITIVETYPE subtype; uint32_t primitives, indexBytes, padding; } cases[] = {
        {D3DPT_TRIANGLELIST, 1, 6, 2},
        {D3DPT_TRIANGLELIST, 2, 12, 0},
        {D3DPT_TRIANGLESTRIP, 7, 18, 2},
        {D3DPT_TRIANGLESTRIP, 0, 0, 0},
    };
    for (const auto& [subtype, primitives, indexBytes, padding] : cases) {
        SAMPLE_FILE sample = TRIANGLE;
        // The file holds 20 indices, 40 bytes, whatever the case needs, so where reading ends
        // shows the count that was used. For one triangle that is 40 - 6 - 2 = 32 bytes before the
        // end of the file.
        sample.indices.assign(20, 2);
        VQ_PBATCH batch = {.m_parentObject = &g_sampleObject,
                           .m_primitiveType = VQ_PRIMITIVETYPE_D3DPT_INDEX16,
                           .subtype = subtype,
                           .primitiveCount = primitives};
        const std::string file = sample.MakeFile();
        uint64_t end = 0;
        ASSERT_TRUE(readSample(&batch, file, sample.MakeSection().size(), &end));
        EXPECT_EQ(end + 40 - indexBytes - padding, file.size()) << primitives;
        VQ_PBATCH_releaseBuffers(&batch);
    }
}

TEST_F(BatchTest, EveryVertexTakesTheColour)
{
    VQ_PBATCH batch = makeSampleBatch(TRIANGLE);
    const auto readColours = [&] {
        void* data = nullptr;
        batch.streams[0].buffer->Lock(0, 0, &data, D3DLOCK_READONLY);
        const auto* vertices = static_cast<const SAMPLE_VERTEX*>(data);
        const std::vector<D3DCOLOR> colours = {vertices[0].colour, vertices[1].colour, vertices[2].colour};
        // The position next to the colour must survive the colouring.
        EXPECT_EQ(vertices[2].position.y, 1);
        batch.streams[0].buffer->Unlock();
        return colours;
    };
    EXPECT_EQ(readColours(), (std::vector<D3DCOLOR>{1, 2, 3}));
    VQ_PBATCH_setVertexColour(&batch, 0x10, 0x20, 0x30, 0x40);
    // The fourth argument, alpha, lands in the top byte.
    EXPECT_EQ(readColours(), (std::vector<D3DCOLOR>(3, 0x40102030)));

    // Elements that do not fit their stride would put the last colour behind the buffer.
    batch.streams[0].elements[0].dataType = 3;
    batch.streams[0].elements[1].kind = 0;
    batch.streams[0].elements[2].kind = 3;
    batch.streams[0].stride = 20;
    VQ_PBATCH_setVertexColour(&batch, 0, 0, 0, 0);
    EXPECT_EQ(readColours(), (std::vector<D3DCOLOR>(3, 0x40102030)));
    batch.streams[0].elements[2].kind = 0;
    VQ_PBATCH_setVertexColour(&batch, 0, 0, 0, 0);
    VQ_PBATCH_releaseBuffers(&batch);
}

TEST_F(BatchTest, AFineBatchHasACoarseOutline)
{
    constexpr int SIDE = 20;  // Of the square, in quarters of a centimetre.
    constexpr float STEP = 0.0025f;
    std::vector<SAMPLE_VERTEX> vertices;
    std::vector<WORD> indices;
    // 21 by 21 vertices make 20 by 20 squares, 0.05 along each side. That is an area of 0.0025 and
    // 800 triangles, so the outline must get by with fewer than 100.
    for (int i = 0; i < (SIDE + 1) * (SIDE + 1); ++i)
        vertices.push_back({{STEP * static_cast<float>(i % (SIDE + 1)), STEP * static_cast<float>(i / (SIDE + 1)), 0}});
    // The last column begins no square. Vertex 0 gives the triangles 0, 1, 21 and 21, 1, 22, which
    // turn the same way.
    for (int i = 0; i < SIDE * (SIDE + 1); ++i)
        if (i % (SIDE + 1) < SIDE)
            for (const int corner : {0, 1, SIDE + 1, SIDE + 1, 1, SIDE + 2})
                indices.push_back(static_cast<WORD>(i + corner));
    VQ_PBATCH fine = makeSampleBatch({vertices, indices}), coarse = makeSampleBatch(TRIANGLE);
    SAMPLE_MATERIAL material;
    material.Bind(&fine);
    VQ_PBATCH_makeOutline(&fine);
    VQ_PBATCH_makeOutline(&coarse);
    const VQ_PBATCH outline = VQ_PBATCH_getOutline(fine);
    float area = 0;
    const auto sum = [&](const VQ_TRIANGLES& triangles) {
        for (uint32_t i = 0; i < triangles.GetCount(); ++i) {
            const auto& [a, b, c] = triangles.Get(i).corners;
            // The mesh is flat, so half the z of the cross product is the area; the absolute value
            // keeps triangles of opposite turn from cancelling out.
            area += std::abs(cross(b - a, c - a).z) / 2;
        }
    };
    sum(VQ_TRIANGLES(outline));
    EXPECT_LT(outline.primitiveCount, fine.primitiveCount / 8);
    EXPECT_NEAR(area, 0.0025f, 0.0006f);
    // For a single triangle the outline is the batch's own index buffer.
    EXPECT_EQ(VQ_PBATCH_getOutline(coarse).indices, coarse.indices);
    VQ_PBATCH_releaseBuffers(&fine);
    VQ_PBATCH_releaseBuffers(&coarse);
}

/// The material names the stream, and says where in it.
TEST_F(BatchTest, TrianglesAreWhereTheirPassFindsThem)
{
    constexpr float X = 1, Y = 2, Z = 3;
    // The pass below lists uv, colour, position, which puts the position behind 8 + 4 = 12 bytes.
    // In this vertex those bytes hold colour, u and v, so X, Y and Z are found there, while a
    // reader that takes the start of the vertex gets zeros.
    const SAMPLE_VERTEX vertex = {{0, 0, 0}, std::bit_cast<D3DCOLOR>(X), Y, Z};
    VQ_PBATCH batch = makeSampleBatch({.vertices = {vertex, vertex, vertex}, .indices = {0, 1, 2}});
    VQ_PBATCH_STREAM streams[] = {{}, batch.streams[0]};
    // The copy shares its buffers with batch, so they are released through batch alone.
    VQ_PBATCH moved = batch;
    moved.streams = streams;
    moved.streamCount = std::size(streams);

    SAMPLE_MATERIAL material;
    const uint8_t uvThenColourThenPosition[] = {2, 1, 0};
    const VQ_PASS_STREAM elements = {3, uvThenColourThenPosition};
    const uint32_t second = 1;
    material.passes[0].streamElements = &elements;
    material.passes[0].streamNumbers = &second;
    material.Bind(&moved);
    {
        // The inner scope ends the triangles before the buffers they read are released.
        const VQ_TRIANGLES triangles(moved);
        ASSERT_EQ(triangles.GetCount(), 1u);
        const VEC3 corner = triangles.Get(0).corners[2];
        EXPECT_TRUE(corner.x == X && corner.y == Y && corner.z == Z);
    }
    VQ_PBATCH_releaseBuffers(&batch);
}

TEST_F(BatchTest, PassesBecomeVertexDeclarations)
{
    const VQ_VTX_ELEMENT elements[] = {{0, 2, 0, 0}, {1, 2, 0, 0}, {6, 1, 0, 0}, {7, 1, 0, 0}, {5, 7, 0, 0}};
    const uint8_t first[] = {0, 1}, second[] = {2, 3, 4};
    const VQ_PASS_STREAM streams[] = {{2, first}, {3, second}};
    const VQ_VTX_FORMAT format = {1, std::size(elements), elements};
    const VQ_MATERIAL_RPASS pass = {.streamCount = 2, .streamElements = streams, .vtxFormat = &format};
    D3DVERTEXELEMENT9 out[DECLARATION_SIZE];

    // Offsets start anew in each stream and grow with each element, so two FLOAT2 put the colour
    // at 16. The blend elements get a stream of their own behind the two of the pass, with as many
    // floats as the number given: 3 makes them FLOAT3, the second at 12.
    VQ_VTXFORMAT_buildFixedSkinDecl(&pass, 3, out);
    EXPECT_EQ(list(out), (std::vector<std::vector<int>>{
                             {0, 0,  D3DDECLTYPE_FLOAT3,   D3DDECLUSAGE_POSITION,     0},
                             {0, 12, D3DDECLTYPE_FLOAT3,   D3DDECLUSAGE_NORMAL,       0},
                             {1, 0,  D3DDECLTYPE_FLOAT2,   D3DDECLUSAGE_TEXCOORD,     0},
                             {1, 8,  D3DDECLTYPE_FLOAT2,   D3DDECLUSAGE_TEXCOORD,     1},
                             {1, 16, D3DDECLTYPE_D3DCOLOR, D3DDECLUSAGE_COLOR,        1},
                             {2, 0,  D3DDECLTYPE_FLOAT3,   D3DDECLUSAGE_BLENDWEIGHT,  0},
                             {2, 12, D3DDECLTYPE_FLOAT3,   D3DDECLUSAGE_BLENDINDICES, 0},
                         }));

    const D3DVERTEXELEMENT9 table[] = {{0, 0, D3DDECLTYPE_FLOAT3, 0, D3DDECLUSAGE_POSITION, 0},
                                       {0, 12, 0xFF, 0, D3DDECLUSAGE_NORMAL, 0},
                                       {0, 24, D3DDECLTYPE_FLOAT2, 0, D3DDECLUSAGE_TEXCOORD, 0},
                                       {0, 32, D3DDECLTYPE_FLOAT2, 0, D3DDECLUSAGE_TEXCOORD, 1},
                                       {0, 40, 0xFF, 0, D3DDECLUSAGE_COLOR, 0}};
    // Rows of type 0xFF drop out, here normal and colour, and offsets are counted afresh: the
    // second uv lies at 8, not at 32.
    VQ_VTXFORMAT_buildShaderSkinDecl(&pass, table, 1, out);
    EXPECT_EQ(list(out), (std::vector<std::vector<int>>{
                             {0, 0, D3DDECLTYPE_FLOAT3, D3DDECLUSAGE_POSITION,     0},
                             {1, 0, D3DDECLTYPE_FLOAT2, D3DDECLUSAGE_TEXCOORD,     0},
                             {1, 8, D3DDECLTYPE_FLOAT2, D3DDECLUSAGE_TEXCOORD,     1},
                             {2, 0, D3DDECLTYPE_FLOAT1, D3DDECLUSAGE_BLENDWEIGHT,  0},
                             {2, 4, D3DDECLTYPE_FLOAT1, D3DDECLUSAGE_BLENDINDICES, 0},
                         }));
}

TEST_F(BatchTest, ElementsThatCannotBeDeclared)
{
    // An element begins with its component and its datatype. Type 7 is accepted for component 5 in
    // the test above, but not for the texture coordinate 6.
    const struct { VQ_VTX_ELEMENT element; const char* message; } cases[] = {
        {{2, 2, 0, 0},  "Unrecognised vertex component ID for the fixed function pipeline!"},
        {{10, 2, 0, 0}, "Unrecognised vertex component ID for the fixed function pipeline!"},
        {{0, 4, 0, 0},  "PC versions do not support the PBYTE/UBYTE datatypes"},
        {{6, 7, 0, 0},  "PC versions do not support the PBYTE4 or UBYTE4 datatypes"},
        {{0, 8, 0, 0},  "Unrecognised vertex datatype!"},
    };
    const uint8_t index = 0, outside = 1;
    D3DVERTEXELEMENT9 out[DECLARATION_SIZE];
    for (const auto& [element, message] : cases) {
        const VQ_VTX_FORMAT format = {1, 1, &element};
        const VQ_PASS_STREAM stream = {1, &index};
        const VQ_MATERIAL_RPASS pass = {.streamCount = 1, .streamElements = &stream, .vtxFormat = &format};
        expectAssert(message);
        VQ_VTXFORMAT_buildFixedDecl(&pass, out);
        // The declaration must still carry its end mark after the assert, or list would not stop.
        EXPECT_TRUE(list(out).empty());
    }
    const VQ_VTX_FORMAT format = {1, 1, SAMPLE_ELEMENTS};
    const VQ_PASS_STREAM stream = {1, &outside};
    const VQ_MATERIAL_RPASS pass = {.streamCount = 1, .streamElements = &stream, .vtxFormat = &format};
    // The format has one element, so number 1 is the first outside it.
    expectAssert("element < vtxFormat->numElements");
    VQ_VTXFORMAT_buildFixedDecl(&pass, out);
}
