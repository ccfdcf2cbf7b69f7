// SKIN_D3D: vertices that follow up to four bones, lit in the vertex program.
#include <string>
#include <vector>

#include "base/debug/debug.h"
#include "render/batches/vertexformats.h"
#include "render/drawing/drawing.h"
#include "render/materials/materials.h"
#include "render/memory/memory.h"
#include "render/models/models.h"
#include "render/modifiers/modifiers_local.h"
#include "render/shaders/shaders.h"
#include "render/state/state_local.h"

namespace {

/// The programs of a pass, by the bones of a vertex and by the lights.
struct SKIN_SHADERS {
    // The row is the number of bones less one, as there is none for vertices without bones.
    VQ_VSHADER* shaders[MAX_WEIGHTS][LIGHT_METHOD_COUNT];
};

SKIN_SHADERS* getShaders(const VQ_MATERIAL_RPASS& pass)
{
    return static_cast<SKIN_SHADERS*>(pass.modifierData);
}

// A picture of the registers from c0 on: lights in c1 to c21, the view matrix from c24, the
// texture matrix from c28, a register for each stage from c32, the combined matrix from c36 and
// the bones from c40. The assertion below holds just with four stages.
struct SKIN_CONSTANTS {
    VEC4 registersPerBone;
    LIGHT_CONSTANTS lights;
    VEC4 unused[2];
    MTX worldView;
    MTX texture;  ///< Of the one stage that has a matrix.
    struct {
        float isSphereMap, isScreenPosition, isWorldNormal, unused;
    } generation[VQ_RS_MAX_STAGES];
    MTX worldViewProjection;
    MTX palette[MAX_PALETTE];
};
static_assert(offsetof(SKIN_CONSTANTS, palette) == SKINNING_MATRICES * sizeof(VEC4));
constinit SKIN_CONSTANTS s_constants = {.registersPerBone = REGISTERS_PER_BONE};
constinit uint32_t s_lightMethod = UNLIT_METHOD;  ///< Of the batch that was begun last.

// ---- Loading --------------------------------------------------------------------------------------------------------

char getStageCode(const VQ_MATERIAL_RPASS& pass, uint32_t number)
{
    enum CODE : char { UNUSED = '0', PLAIN = '1', MOVED = '2', GENERATED = '3' };
    const VQ_MATERIAL_STAGE& stage = pass.stages[number];
    // The order decides: generated coordinates count as such even when the stage has a parameter
    // too, and a stage past the count is unused whatever it holds.
    return number >= pass.stageCount ? UNUSED : stage.uvGen ? GENERATED : stage.uvGenParameter ? MOVED : PLAIN;
}

// Two bones, light method 1D and one plain texture give
// _SKINNING_S2_L1D_TT01_TT10_TT20_TT30_F1.vso: each TT is followed by the stage and then its code.
std::string makeProgramName(const VQ_MATERIAL_RPASS& pass, int32_t weights, const LIGHT_METHOD& method)
{
    std::string name = VQ_DB_getVertexShaderPath();
    name += "\\_SKINNING_S" + std::to_string(weights) + "_L" + method.name;
    for (uint32_t stage = 0; stage < VQ_RS_MAX_STAGES; ++stage)
        name += "_TT" + std::to_string(stage) + getStageCode(pass, stage);
    return name + "_F1.vso";
}

/// Programs read the coordinates of each texture stage as the uv set of its number, whichever the pass takes for it.
void addCoordinates(const VQ_MATERIAL_RPASS& pass, D3DVERTEXELEMENT9 uvSet, std::vector<D3DVERTEXELEMENT9>& elements)
{
    // Kept before the loop overwrites the index in its own copy of the element.
    const BYTE channel = uvSet.UsageIndex;
    for (BYTE stage = 0; stage < pass.stageCount; ++stage) {
        uvSet.UsageIndex = stage;
        // When stages 0 and 1 both take uv set 0, its element is added twice, as sets 0 and 1 over
        // the same bytes. A set that no stage takes is dropped.
        if (pass.stages[stage].uvChannel == channel)
            elements.push_back(uvSet);
    }
}

std::vector<D3DVERTEXELEMENT9> makeDeclaration(const VQ_MATERIAL_RPASS& pass, int32_t weights)
{
    D3DVERTEXELEMENT9 format[DECLARATION_SIZE];
    VQ_VTXFORMAT_buildFixedSkinDecl(&pass, weights, format);
    // A vector, because repeated uv sets can make the declaration longer than the format it comes
    // from.
    std::vector<D3DVERTEXELEMENT9> elements;
    for (const D3DVERTEXELEMENT9* element = format; element->Stream != D3DDECL_END().Stream; ++element) {
        if (element->Usage == D3DDECLUSAGE_TEXCOORD)
            addCoordinates(pass, *element, elements);
        else
            elements.push_back(*element);
    }
    // The loop stops at the end mark without copying it, and Direct3D needs one to know where the
    // declaration ends.
    elements.push_back(D3DDECL_END());
    return elements;
}

void VQ_MOD_SKIN_loadPass(VQ_MODIFIER*, VQ_MATERIAL* material, uint32_t passId)
{
    VQ_MATERIAL_RPASS* pass = material->passes[passId];
    auto* table = VQ_MEM_new<SKIN_SHADERS>();
    // Null after a failed allocation, which drawing takes as a missing program and freeing as
    // nothing to do.
    pass->modifierData = table;
    if (!DEBUG_require(table, "mem!=NULL", "Unable to allocate memory!"))
        return;
    for (int32_t weights = 1; weights <= MAX_WEIGHTS; ++weights) {
        // One declaration serves the ten light methods, as lighting does not change the layout of
        // a vertex.
        const std::vector<D3DVERTEXELEMENT9> elements = makeDeclaration(*pass, weights);
        VQ_VSHADER** shader = table->shaders[weights - 1];
        // Walks along the row in the order of LIGHT_METHODS, so that the method's index finds its
        // program when drawing.
        for (const LIGHT_METHOD& method : LIGHT_METHODS)
            *shader++ = VQ_DB_getVertexShader(makeProgramName(*pass, weights, method).c_str(), elements.data());
    }
}

void VQ_MOD_SKIN_freePass(VQ_MODIFIER*, VQ_MATERIAL* material, uint32_t passId)
{
    SKIN_SHADERS* table = getShaders(*material->passes[passId]);
    if (!table)
        return;
    // 4 rows of 10 programs in one piece, passed as 40 pointers.
    VQ_MOD_freeShaders(&table->shaders[0][0], sizeof table->shaders / sizeof(VQ_VSHADER*));
    MEM_free(table);
}

/// A batch without bones is drawn the standard way, although its pass names this modifier.
void VQ_MOD_SKIN_attachBatch(VQ_MODIFIER*, VQ_PBATCH* batch, uint32_t pass)
{
    // Drawing takes the number of bones less one as a row, so a batch with 0 must not reach it.
    if (!batch->hasExtraStream)
        batch->containers[pass] = nullptr;
}

// ---- Drawing --------------------------------------------------------------------------------------------------------

void setupCoordinates(const VQ_MATERIAL_RPASS& pass)
{
    uint32_t matrices = 0;
    for (uint32_t stage = 0; stage < pass.stageCount; ++stage) {
        const uint32_t mode = pass.stages[stage].uvGen;
        // Switches are 1 or 0, numbers that a program can multiply by instead of branching.
        const auto is = [=](uint32_t wanted) { return mode == wanted ? 1.0f : 0.0f; };
        // Both kinds of sphere map share a switch. A stage has one mode, so the sum does not
        // exceed 1, and a mode not named here leaves all three at 0.
        s_constants.generation[stage] = {is(VQ_RS_TEX_UVGEN_SPHERE_MAP) + is(VQ_RS_TEX_UVGEN_WORLD_SPHERE_MAP),
                                         is(VQ_RS_TEX_UVGEN_SCREEN_POSITION), is(VQ_RS_TEX_UVGEN_WORLD_NORMAL), 0};
        if (!vq.rs.tex[stage].transformFlags)
            continue;
        const MTX matrix = VQ_RS_getTransform(static_cast<D3DTRANSFORMSTATETYPE>(D3DTS_TEXTURE0 + stage));
        // There is room for one matrix: that of a later stage would replace an earlier one, which
        // the check below reports.
        MTX_transpose(&matrix, &s_constants.texture);
        ++matrices;
    }
    DEBUG_expect(matrices <= 1, "matCount<=1", "More than 1 texture matrix being setup in skinning code");
}

void VQ_MOD_SKIN_beginPass(VQ_MODIFIER*, VQ_MATERIAL* material, uint32_t pass)
{
    // Has to come first, since the coordinates are set up from the transform flags and texture
    // matrices of the device state.
    VQ_RENDER_setupMaterialPass(material, pass);
    setupCoordinates(*material->passes[pass]);
}

void VQ_MOD_SKIN_beginBatch(VQ_MODIFIER*, VQ_PBATCH* batch, uint32_t)
{
    // The method is kept for drawBatch; the constants go straight into the block that it sends.
    s_lightMethod = VQ_MOD_setupLights(*batch, false, &s_constants.lights).method;
    const MTX world = VQ_RS_getTransform(D3DTS_WORLD), view = VQ_RS_getTransform(D3DTS_VIEW);
    MTX_mul(&world, &view, &s_constants.worldView);
    // Transposed last, as the product above needs both matrices with vectors as rows.
    MTX_transpose(&s_constants.worldView, &s_constants.worldView);
    s_constants.worldViewProjection = _D3D_VQ_RENDER_getCombinedMatrix();
    VQ_MOD_setupBones(*batch, s_constants.palette);
}

void VQ_MOD_SKIN_drawBatch(VQ_MODIFIER*, VQ_PBATCH* batch, uint32_t passId)
{
    const VQ_MATERIAL_RPASS& pass = *batch->material->passes[passId];
    const SKIN_SHADERS* table = getShaders(pass);
    // An unlit pass takes the program without lights, although the lights of the batch have been
    // set up.
    const uint32_t method = pass.flags & VQ_RPASS_UNLIT ? UNLIT_METHOD : s_lightMethod;
    // One bone is row 0 and four are row 3.
    VQ_VSHADER* shader = table ? table->shaders[batch->hasExtraStream - 1][method] : nullptr;
    // Also false for a pass without a table. The batch then still appears, drawn without the
    // skinning program.
    if (!VQ_MOD_beginProgram(*batch, passId, shader))
        return VQ_MOD_drawWithoutProgram(batch, passId);
    // Sends what beginPass and beginBatch have gathered, so both must have run for this pass and
    // batch.
    VQ_MOD_sendConstants(&s_constants.registersPerBone, *batch);
    VQ_RENDER_drawPBatchStreams(batch, passId);
    VQ_MOD_endProgram(*batch, passId);
}

}  // namespace

// No detachBatch: attaching allocates nothing for a batch, so nothing has to be undone when it
// goes.
constinit VQ_MODIFIER g_skinning = {
    .nameHash = VQ_MOD_SKIN,
    .loadPass = VQ_MOD_SKIN_loadPass,
    .freePass = VQ_MOD_SKIN_freePass,
    .attachBatch = VQ_MOD_SKIN_attachBatch,
    .beginPass = VQ_MOD_SKIN_beginPass,
    .beginBatch = VQ_MOD_SKIN_beginBatch,
    .drawBatch = VQ_MOD_SKIN_drawBatch,
};
