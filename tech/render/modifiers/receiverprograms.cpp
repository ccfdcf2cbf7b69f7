// The vertex and pixel programs of projected receivers.
#include <string>

#include "base/debug/debug.h"
#include "render/batches/vertexformats.h"
#include "render/materials/materials.h"
#include "render/memory/memory.h"
#include "render/modifiers/receivers_local.h"
#include "render/shaders/shaders.h"
#include "render/state/renderstate.h"

namespace {

/// Of the batches with so many bones a vertex.
class PROGRAM_LOADER
{
public:
    PROGRAM_LOADER(const VQ_MATERIAL_RPASS* pass, int32_t weights) : m_middle("_S" + std::to_string(weights) + "_")
    {
        // Made once here and shared by each program that this loader loads.
        VQ_VTXFORMAT_buildFixedSkinDecl(pass, weights, m_elements);
    }
    VQ_VSHADER* Load(const std::string& start, const std::string& end) const
    {
        // Start 1, two bones and end P0_L1D give _projrcvr1_S2_P0_L1D_F1.vso in the folder of the
        // vertex shaders.
        const std::string name = VQ_DB_getVertexShaderPath() + ("\\_projrcvr" + start) + m_middle + end + "_F1.vso";
        return VQ_DB_getVertexShader(name.c_str(), m_elements);
    }

private:
    std::string m_middle;
    D3DVERTEXELEMENT9 m_elements[DECLARATION_SIZE];
};

void loadPrograms(const PROGRAM_LOADER& loader, uint32_t variant, VQ_VSHADER** programs)
{
    // Variant 0 has no surface, so the loop does not run and its rows stay empty.
    for (uint32_t i = 0; variant > 0 && i < LIGHT_METHOD_COUNT; ++i) {
        const LIGHT_METHOD& method = LIGHT_METHODS[i];
        programs[SURFACE + i] = loader.Load(std::to_string(variant), std::string("P0_L") + method.name);
        // Drawing joins the first light with the surface in variant 1 alone, so the others need no
        // such row.
        if (variant == 1)
            programs[SURFACE_IN_LIGHT + i] =
                loader.Load("1", std::string("P1A_L") + method.name + (method.points ? "_NOSPEC" : ""));
    }
    programs[PROJECTED_LIGHT] = loader.Load(variant == 2 ? "0_2BT" : "0", "P1A");
    programs[ONE_SHADOW] = loader.Load("0", "P1S");
    programs[TWO_SHADOWS] = loader.Load("0", "P2S");
}

VQ_PShader* loadPixelShader(const std::string& name)
{
    return VQ_DB_getPixelShader(("projrcvr\\projrcvr2_" + name).c_str());
}

/// How the second texture joins the first one chooses the pixel program. Others are left to texture stages.
void loadPixelShaders(const VQ_MATERIAL_RPASS& pass, RECEIVER_SHADERS* shaders)
{
    constexpr int32_t REPLACE = 0, ALPHA = 4;
    constexpr struct {
        int32_t blend;
        const char* name;
    } NAMES[] = {
        {REPLACE, "replace"}, {1, "mul"},    {2, "additive"}, {3, "subtract"},
        {ALPHA, "alpha"},     {5, "muladd"}, {16, "mul2x"},
    };
    // Pixel programs are chosen by the second stage, so a pass with a single one counts as having
    // its blending off.
    const int32_t blend = pass.stageCount > 1 ? pass.stages[1].blend : VQ_TEX_BLEND_OFF;
    shaders->light = loadPixelShader(blend == ALPHA ? "receive1_alpha_extra" : "receive1_extra");
    // A blend that is not in the table leaves both surface programs unset, and drawing then uses
    // the texture stages.
    for (const auto& row : NAMES) {
        if (row.blend != blend)
            continue;
        const std::string name = std::string("receive0_") + row.name;
        shaders->surface[0] = loadPixelShader(name);
        // There is no separate program with highlights for replacing, so both entries get the same
        // one.
        shaders->surface[1] = loadPixelShader(blend == REPLACE ? name : name + "_spec");
    }
}

}  // namespace

void VQ_MOD_PROJRCVR_loadPass(VQ_MODIFIER* modifier, VQ_MATERIAL* material, uint32_t passId)
{
    VQ_MATERIAL_RPASS* pass = material->passes[passId];
    // The table has to start out null: variants leave entries unfilled, yet drawing and freeing
    // test them.
    auto* shaders = VQ_MEM_new<RECEIVER_SHADERS>();
    // Stored before the test, so that after a failure drawing and freeing find null and return.
    pass->modifierData = shaders;
    if (!DEBUG_require(shaders, "mem!=NULL", "Unable to allocate memory!"))
        return;
    const uint32_t variant = VQ_MOD_PROJRCVR_getVariant(modifier);
    // Begins with 0 for batches without bones, so the number of bones is the row itself.
    for (int32_t weights = 0; weights <= MAX_WEIGHTS; ++weights)
        loadPrograms({pass, weights}, variant, shaders->programs[weights]);
    if (variant == 2)
        loadPixelShaders(*pass, shaders);
}

void VQ_MOD_PROJRCVR_freePass(VQ_MODIFIER*, VQ_MATERIAL* material, uint32_t passId)
{
    auto* shaders = static_cast<RECEIVER_SHADERS*>(material->passes[passId]->modifierData);
    if (!shaders)
        return;
    // The table lies in one piece: 5 rows of 23 programs are passed as 115 pointers.
    VQ_MOD_freeShaders(&shaders->programs[0][0], sizeof shaders->programs / sizeof(VQ_VSHADER*));
    for (VQ_PShader* shader : {shaders->surface[0], shaders->surface[1], shaders->light})
        if (shader)
            VQ_DB_deletePixelShader(shader);
    MEM_free(shaders);
}
