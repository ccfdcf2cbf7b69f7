// A frame of small batches through the whole library. The aim: at most 1.5 times the processor time of OpenGL by hand.
#include "bench/support/comparison.h"
#include "bench/support/opengl_loop.h"
#include "bench/support/render_stage.h"
#include "render/drawing/drawing.h"
#include "render/state/devicestate.h"
#include "tests/support/sample_batch.h"

namespace {

// Draws a frame of BATCH_COUNT small batches through the library and times it beside a loop in
// plain OpenGL. makeMesh turns the shared vertices and indices into a library batch, and MATERIALS
// keeps a material for each pair of texture and blending. For batch i, getMesh, getTexture and
// isBlended choose which of them are used. One frame is drawn before the timed loop, and glFinish
// ends each frame, so the waiting counts as well.
VQ_PBATCH makeMesh()
{
    const VERTICES vertices = makeVertices();
    const INDICES indices = makeIndices();
    SAMPLE_FILE file = {.indices = {indices.begin(), indices.end()}, .vertexCount = vertices.size()};
    for (const VERTEX& v : vertices)
        file.vertices.push_back({{v.x, v.y, v.z}, v.colour, v.u, v.v});
    return makeSampleBatch(file);
}

/// For each texture a material with and one without blending; all have the same vertex declaration.
struct MATERIALS {
    SAMPLE_MATERIAL materials[2][TEXTURE_COUNT];

    MATERIALS()
    {
        for (int i = 0; i < 2 * TEXTURE_COUNT; ++i) {
            VQ_MATERIAL_RPASS& pass = materials[i / TEXTURE_COUNT][i % TEXTURE_COUNT].passes[0];
            pass.flags = VQ_RPASS_UNLIT;
            pass.cullMode = VQ_CULL_CCW;
            pass.blendMode = i / TEXTURE_COUNT * 15;  // Off, or source alpha and zero.
            // Each material loads a texture for itself, so every texture is loaded twice and the
            // destructor deletes one for each material.
            pass.stages[0].texture = reinterpret_cast<uintptr_t>(loadTexture(i % TEXTURE_COUNT));
            // Points into this object, which therefore must not be copied or moved.
            pass.vertexShader = &materials[0][0].shader;
        }
    }
    ~MATERIALS()
    {
        for (auto& row : materials) {
            for (SAMPLE_MATERIAL& material : row)
                VQ_DB_deleteTexture(reinterpret_cast<VQ_Texture*>(material.passes[0].stages[0].texture));
        }
    }
};

void throughTheLibrary(benchmark::State& state)
{
    const RENDER_STAGE stage;
    // Declared after the stage, so the textures are deleted while it still stands.
    MATERIALS all;
    std::array<VQ_PBATCH, MESH_COUNT> meshes;
    std::ranges::generate(meshes, makeMesh);
    const MTX view = std::bit_cast<MTX>(makeWorld(1275));
    const auto drawFrame = [&] {
        _D3D_VQ_RENDER_resetState();
        _D3D_VQ_RENDER_setViewMatrix(&view);
        _D3D_VQ_RENDER_setProjectionMatrix(&view);
        for (int i = 0; i < BATCH_COUNT; ++i) {
            VQ_PBATCH& batch = meshes[getMesh(i)];
            VQ_MATERIAL* material = &all.materials[isBlended(i)][getTexture(i)].material;
            // True for 12 of every 30 batches: 0, 3, 6, 9, 10, 12 and so on. Those between are
            // drawn with the pass that was last set up.
            if (i % 3 == 0 || i % 10 == 0)
                VQ_RENDER_setupMaterialPass(material, 0);
            batch.material = material;
            const MTX world = std::bit_cast<MTX>(makeWorld(i));
            _D3D_VQ_RENDER_forceWorldMatrix(&world);
            VQ_RENDER_drawPBatchPass(&batch, 0);
        }
        glFinish();
    };
    drawFrame();  // Compiles and fills.
    for (auto _ : state)
        drawFrame();
    for (VQ_PBATCH& batch : meshes)
        VQ_PBATCH_releaseBuffers(&batch);
}

}  // namespace

static const COMPARISON s_batches("draw 3,000 batches", {
                                                            {"the library", throughTheLibrary},
                                                            {"OpenGL by hand", drawByHand<RENDER_STAGE>},
                                                        });
