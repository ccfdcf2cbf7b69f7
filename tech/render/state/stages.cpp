// The device's texture stages.
#include <iterator>

#include "base/debug/debug.h"
#include "render/lights/lights.h"
#include "render/materials/materials.h"
#include "render/state/state_local.h"
#include "render/texcoords/texcoords.h"
#include "render/textures/textures.h"

// The check of stage numbers for the setters of the record and of the device alike. Null for 4 and
// above, on which the callers return without a change.
VQ_RS_TEXSTAGE* VQ_RS_findStage(uint32_t stage)
{
    const bool exists = DEBUG_expect(stage < VQ_RS_NUM_TEX_STAGES, "stageID < VQ_RS_NUM_TEX_STAGES", "Invalid tex stage ID");
    return exists ? &vq.rs.tex[stage] : nullptr;
}

bool VQ_RS_isUVChannel(uint32_t channel)
{
    return DEBUG_expect(channel < VQ_RS_NUM_TEX_STAGES, "uvChannel < VQ_RS_NUM_TEX_STAGES", "Invalid uvChannel ID");
}

// An animation cannot be bound itself, so its current frame stands in for it. Null and other
// textures come back as they are.
VQ_Texture* VQ_RS_getShown(VQ_Texture* texture)
{
    return texture && texture->type == VQ_TEXTURE_TYPE_ANIMATION ? VQ_TEXTURE_getAnimationFrame(texture) : texture;
}

// ---- Operations and their arguments ---------------------------------------------------------------------------------

namespace {

/// Of a stage that exists.
void updateStageState(uint32_t stage, D3DTEXTURESTAGESTATETYPE type, DWORD value)
{
    // The type is also the column in the mirror, which ends at D3DTSS_RESULTARG. A higher one such
    // as D3DTSS_CONSTANT (32) would need a wider array.
    if (VQ_RS_update(g_draw.stages[stage][type], value))
        g_device.d3d->SetTextureStageState(stage, type, value);
}

// For callers that have not looked the stage up yet; the others call updateStageState directly.
void setStageState(uint32_t stage, D3DTEXTURESTAGESTATETYPE type, DWORD value)
{
    if (VQ_RS_findStage(stage))
        updateStageState(stage, type, value);
}

}  // namespace

// clang-format off
void _D3D_VQ_RENDER_setColourOp(uint32_t stage, DWORD operation)  { setStageState(stage, D3DTSS_COLOROP, operation); }
void _D3D_VQ_RENDER_setColourArg0(uint32_t stage, DWORD argument) { setStageState(stage, D3DTSS_COLORARG0, argument); }
void _D3D_VQ_RENDER_setColourArg1(uint32_t stage, DWORD argument) { setStageState(stage, D3DTSS_COLORARG1, argument); }
void _D3D_VQ_RENDER_setColourArg2(uint32_t stage, DWORD argument) { setStageState(stage, D3DTSS_COLORARG2, argument); }
void _D3D_VQ_RENDER_setAlphaOp(uint32_t stage, DWORD operation)   { setStageState(stage, D3DTSS_ALPHAOP, operation); }
void _D3D_VQ_RENDER_setAlphaArg0(uint32_t stage, DWORD argument)  { setStageState(stage, D3DTSS_ALPHAARG0, argument); }
void _D3D_VQ_RENDER_setAlphaArg1(uint32_t stage, DWORD argument)  { setStageState(stage, D3DTSS_ALPHAARG1, argument); }
void _D3D_VQ_RENDER_setAlphaArg2(uint32_t stage, DWORD argument)  { setStageState(stage, D3DTSS_ALPHAARG2, argument); }
// clang-format on

void _D3D_VQ_RENDER_setResultArg(uint32_t stage, DWORD argument)
{
    if (VQ_RS_TEXSTAGE* tex = VQ_RS_findStage(stage)) {
        // This value is held twice: in vq.rs, which batches copy, and in g_draw.stages, which
        // alone decides whether the device is called. Both must be written, or a batch would keep
        // an old value.
        tex->resultArg = argument;
        updateStageState(stage, D3DTSS_RESULTARG, argument);
    }
}

void _D3D_VQ_RENDER_setTexTransformFlags(uint32_t stage, DWORD flags)
{
    if (VQ_RS_TEXSTAGE* tex = VQ_RS_findStage(stage)) {
        // Stored in both places, as in _D3D_VQ_RENDER_setResultArg.
        tex->transformFlags = flags;
        updateStageState(stage, D3DTSS_TEXTURETRANSFORMFLAGS, flags);
    }
}

namespace {

// Colour and alpha have separate operations, so a mode can show the texture's colour and still
// pass on the alpha from before, as VQ_TEX_BLEND_KEEP_ALPHA does.
struct STAGE_BLEND {
    D3DTEXTUREOP colour, alpha;
};
/// By mode, from VQ_TEX_BLEND_OFF on. The first argument is the stage's texture, the second the stage before it.
constexpr STAGE_BLEND STAGE_BLENDS[] = {
    {D3DTOP_DISABLE,           D3DTOP_DISABLE},
    {D3DTOP_SELECTARG1,        D3DTOP_SELECTARG1},
    {D3DTOP_MODULATE,          D3DTOP_MODULATE},
    {D3DTOP_ADD,               D3DTOP_MODULATE},
    {D3DTOP_SUBTRACT,          D3DTOP_MODULATE},
    {D3DTOP_BLENDTEXTUREALPHA, D3DTOP_ADD},
    {D3DTOP_MULTIPLYADD,       D3DTOP_MODULATE},
    {D3DTOP_MODULATE,          D3DTOP_MODULATE},
    {D3DTOP_SELECTARG1,        D3DTOP_SELECTARG2},
    {D3DTOP_SELECTARG2,        D3DTOP_SELECTARG1},
    {D3DTOP_MODULATE,          D3DTOP_SELECTARG2},
    {D3DTOP_SELECTARG2,        D3DTOP_SELECTARG1},
    {D3DTOP_MODULATE,          D3DTOP_SELECTARG2},
    {D3DTOP_MULTIPLYADD,       D3DTOP_SELECTARG2},
    {D3DTOP_SELECTARG2,        D3DTOP_SELECTARG2},
    {D3DTOP_SELECTARG2,        D3DTOP_MODULATE},
    {D3DTOP_ADD,               D3DTOP_SELECTARG2},
    {D3DTOP_MODULATE2X,        D3DTOP_MODULATE2X},
};

}  // namespace

// Sets a stage's arguments and then both operations from the mode's row. It overwrites the
// arguments and the result target, so individual settings of these must come after this call.
void _D3D_VQ_RENDER_setTexBlend(uint32_t stage, int32_t mode)
{
    VQ_RS_TEXSTAGE* tex = VQ_RS_findStage(stage);
    if (!tex)
        return;
    tex->blend = mode;
    tex->resultArg = D3DTA_CURRENT;
    updateStageState(stage, D3DTSS_RESULTARG, D3DTA_CURRENT);
    // Only operations with three arguments read this one: D3DTOP_MULTIPLYADD then gives current +
    // texture x current.
    updateStageState(stage, D3DTSS_COLORARG0, D3DTA_CURRENT);
    updateStageState(stage, D3DTSS_COLORARG1, D3DTA_TEXTURE);
    updateStageState(stage, D3DTSS_COLORARG2, D3DTA_CURRENT);
    updateStageState(stage, D3DTSS_ALPHAARG1, D3DTA_TEXTURE);
    updateStageState(stage, D3DTSS_ALPHAARG2, D3DTA_CURRENT);
    // The table starts at mode -1, so mode 7 is row 8. A mode below -1 wraps around to a huge
    // number (-2 becomes 0xFFFFFFFF), so the single comparison catches both ends.
    const auto row = static_cast<uint32_t>(mode - VQ_TEX_BLEND_OFF);
    if (!DEBUG_expect(row < std::size(STAGE_BLENDS), "mode", "Unrecognised tex blend mode"))
        return;
    updateStageState(stage, D3DTSS_COLOROP, STAGE_BLENDS[row].colour);
    updateStageState(stage, D3DTSS_ALPHAOP, STAGE_BLENDS[row].alpha);
    if (mode == VQ_TEX_BLEND_REPLACE && stage == 0)
        VQ_LIGHT_specularOff();
}

// ---- The texture and its sampling -----------------------------------------------------------------------------------

void _D3D_VQ_RENDER_setTexture(uint32_t stage, VQ_Texture* texture)
{
    VQ_RS_TEXSTAGE* tex = VQ_RS_findStage(stage);
    // Low bits in the address mark a texture that stands for another and has to be resolved by the
    // caller. With those bits set it is no address of a texture, so it must be turned away before
    // VQ_RS_getShown reads from it.
    const bool isPointer =
        DEBUG_expect((reinterpret_cast<uintptr_t>(texture) & VQ_TEXTURE_TYPE_MASK) == 0,
                     "((u32)texture & VQ_TEXTURE_TYPE_MASK) == 0", "Trying to set swappable/special texture directly!");
    if (!tex || !isPointer)
        return;
    // The frame is compared, not the animation: setting the same animation again binds its next
    // frame once that has become current.
    VQ_Texture* shown = VQ_RS_getShown(texture);
    if (!VQ_RS_update(tex->texture, shown))
        return;
    if (shown && shown->origin == VQ_TEXTURE_ORIGIN_SURFACE)
        DEBUG_expect(shown->surface, "texture->getSurface() != NULL",
                     "[VQ] Surface linked texture has no attached surface!");
    // Null unbinds the stage.
    g_device.d3d->SetTexture(stage, shown ? shown->d3d : nullptr);
}

void _D3D_VQ_RENDER_setTexMagFilter(uint32_t stage, uint32_t mode)
{
    // In the order of VQ_MAG_FILTER.
    constexpr D3DTEXTUREFILTERTYPE FILTERS[] = {D3DTEXF_POINT, D3DTEXF_LINEAR};
    VQ_RS_TEXSTAGE* tex = VQ_RS_findStage(stage);
    if (!tex || !VQ_RS_update(tex->magFilter, mode))
        return;
    if (mode >= std::size(FILTERS))
        DEBUG_abortPrintf("[VQ] Unrecognised tex mag mode");
    g_device.d3d->SetSamplerState(stage, D3DSAMP_MAGFILTER, FILTERS[mode]);
}

void _D3D_VQ_RENDER_setTexMinFilter(uint32_t stage, uint32_t mode)
{
    // In the order of VQ_MIN_FILTER. One mode sets two device states: the filter within a mip
    // level and the one between levels, where D3DTEXF_NONE uses no smaller levels at all.
    constexpr struct { D3DTEXTUREFILTERTYPE texels, levels; } FILTERS[] = {
        {D3DTEXF_POINT, D3DTEXF_NONE},
        {D3DTEXF_POINT, D3DTEXF_POINT},
        {D3DTEXF_LINEAR, D3DTEXF_LINEAR},
        {D3DTEXF_ANISOTROPIC, D3DTEXF_LINEAR},
    };
    VQ_RS_TEXSTAGE* tex = VQ_RS_findStage(stage);
    if (!tex || !VQ_RS_update(tex->minFilter, mode) ||
        !DEBUG_expect(mode < std::size(FILTERS), "mode", "Unrecognised tex min mode"))
        return;
    g_device.d3d->SetSamplerState(stage, D3DSAMP_MINFILTER, FILTERS[mode].texels);
    g_device.d3d->SetSamplerState(stage, D3DSAMP_MIPFILTER, FILTERS[mode].levels);
}

namespace {

// Serves both axes: the member pointer chooses addressU or addressV in the mirror, and the type
// the matching sampler state.
void setAddress(uint32_t stage, uint32_t VQ_RS_TEXSTAGE::*mirror, D3DSAMPLERSTATETYPE type, uint32_t mode)
{
    constexpr D3DTEXTUREADDRESS ADDRESSES[] = {D3DTADDRESS_WRAP, D3DTADDRESS_CLAMP, D3DTADDRESS_MIRROR,
                                               D3DTADDRESS_BORDER};
    VQ_RS_TEXSTAGE* tex = VQ_RS_findStage(stage);
    if (!tex || !VQ_RS_update(tex->*mirror, mode) ||
        !DEBUG_expect(mode < std::size(ADDRESSES), "mode", "Unrecognised uv address mdoe"))
        return;
    // Without border addressing the device gets clamping, while the mirror keeps
    // VQ_ADDRESS_BORDER. Asking for the border again therefore matches and makes no further call.
    const bool isMissing = mode == VQ_ADDRESS_BORDER && !g_device.hasBorderAddressing;
    g_device.d3d->SetSamplerState(stage, type, isMissing ? D3DTADDRESS_CLAMP : ADDRESSES[mode]);
}

}  // namespace

void _D3D_VQ_RENDER_setTexAddressU(uint32_t stage, uint32_t mode)
{
    setAddress(stage, &VQ_RS_TEXSTAGE::addressU, D3DSAMP_ADDRESSU, mode);
}

void _D3D_VQ_RENDER_setTexAddressV(uint32_t stage, uint32_t mode)
{
    setAddress(stage, &VQ_RS_TEXSTAGE::addressV, D3DSAMP_ADDRESSV, mode);
}

// ---- Texture coordinates --------------------------------------------------------------------------------------------

namespace {

VQ_UVMTX evaluate(const uint32_t* parameter)
{
    VQ_UVMTX uv;
    VQ_TCMOD_evaluate(parameter, &uv);
    return uv;
}

/// A vertex's coordinates enter as (u, v, 1, 0).
MTX moveCoordinates(const uint32_t* parameter)
{
    // As the third input is 1, the third row acts as the shift, and the modifier's shift, its row
    // 3, moves there. With no rotation or scale and a shift of 0.25, u = 0.5 becomes 0.5 + 1 x
    // 0.25 = 0.75.
    const VQ_UVMTX uv = evaluate(parameter);
    return {{{uv.m[0][0], uv.m[0][1]}, {uv.m[1][0], uv.m[1][1]}, {uv.m[3][0], uv.m[3][1]}}};
}

/// The camera's x and y of a normal, from -1 to 1, become 0 to 1, with v downwards.
constexpr MTX SPHERE_MAP = {{{0.5f}, {0, -0.5f}, {}, {0.5f, 0.5f}}};

/// As the sphere map, but the sphere does not turn with the camera.
MTX makeWorldSphereMap()
{
    // The device supplies normals in camera space. The transposed view undoes its rotation, which
    // holds as long as the view does not scale; the factors 0.5 and -0.5 and the last row then map
    // -1 to 1 onto 0 to 1. With an identity view, a normal of (0, 1, 0) gives u = 0.5 and v = 0,
    // the top of the texture.
    const MTX view = VQ_RS_getTransform(D3DTS_VIEW);
    MTX matrix = {{{}, {}, {}, {0.5f, 0.5f}}};
    for (int row = 0; row < 3; ++row) {
        matrix.m[row][0] = 0.5f * view.m[0][row];
        matrix.m[row][1] = -0.5f * view.m[1][row];
    }
    return matrix;
}

MTX makeWorldNormals()
{
    const MTX view = VQ_RS_getTransform(D3DTS_VIEW);
    MTX matrix = {};
    // Turns camera-space normals back to the world with the transposed rotation of the view. The
    // fourth column picks up the view's translation, but the caller asks for three coordinates, so
    // it is not used. The last row stays zero: a direction takes no shift.
    for (int row = 0; row < 3; ++row) {
        for (int column = 0; column < 4; ++column)
            matrix.m[row][column] = view.m[column][row];
    }
    return matrix;
}

/// Where a point lies on the screen, in the middle of its texel.
MTX makeScreenPositions(const VQ_Texture& texture, const uint32_t* parameter)
{
    MTX matrix = VQ_RS_getTransform(D3DTS_PROJECTION);
    auto& m = matrix.m;
    m[0][0] *= 0.5f;
    m[1][1] *= -0.5f;
    // This row is multiplied by the camera's z. A perspective projection also puts z into w, and
    // the projected lookup divides by w, so a constant remains: one half to centre the range, plus
    // half a texel. For a width of 256 that is 0.5 + 0.00195.
    m[2][0] += 0.5f / static_cast<float>(texture.width) + 0.5f;
    m[2][1] += 0.5f / static_cast<float>(texture.height) + 0.5f;
    if (parameter) {
        const VQ_UVMTX uv = evaluate(parameter);
        for (int row = 0; row < 3; ++row) {
            // Both are read first, because the next line overwrites m[row][0] while the second
            // result still needs it.
            const float u = m[row][0], v = m[row][1];
            m[row][0] = u * uv.m[0][0] + v * uv.m[1][0];
            m[row][1] = u * uv.m[0][1] + v * uv.m[1][1];
        }
        // The modifier's shift goes into the z row too, so that the division by w leaves it
        // constant over the screen.
        m[2][0] += uv.m[3][0];
        m[2][1] += uv.m[3][1];
    }
    return matrix;
}

}  // namespace

// Chooses where a stage's coordinates come from and which matrix they pass through. The view or
// projection is read during this call, so it has to be set before, and the call repeated after it
// changes. Only VQ_RS_TEX_UVGEN_NONE and VQ_RS_TEX_UVGEN_SCREEN_POSITION use the parameter.
void _D3D_VQ_RENDER_setTexUVGen(uint32_t stage, uint32_t mode, const uint32_t* parameter)
{
    VQ_RS_TEXSTAGE* tex = VQ_RS_findStage(stage);
    if (!tex)
        return;
    tex->uvGen = mode;
    tex->uvGenParameter = parameter;
    // The three settings belong together: the source, the stage's matrix and how many coordinates
    // come out. The matrix slots follow each other, so stage 2 uses D3DTS_TEXTURE2.
    const auto generate = [&](DWORD source, const MTX& matrix, DWORD flags) {
        updateStageState(stage, D3DTSS_TEXCOORDINDEX, source);
        VQ_RS_setTransform(static_cast<D3DTRANSFORMSTATETYPE>(D3DTS_TEXTURE0 + stage), matrix);
        _D3D_VQ_RENDER_setTexTransformFlags(stage, flags);
    };
    switch (mode) {
    case VQ_RS_TEX_UVGEN_NONE:
        if (parameter) {
            generate(tex->uvChannel, moveCoordinates(parameter), D3DTTFF_COUNT2);
        } else {
            // Without a modifier the vertices' uv set goes through untouched. Disabling the
            // transform is enough; a matrix left from before is then ignored.
            updateStageState(stage, D3DTSS_TEXCOORDINDEX, tex->uvChannel);
            _D3D_VQ_RENDER_setTexTransformFlags(stage, D3DTTFF_DISABLE);
        }
        break;
    case VQ_RS_TEX_UVGEN_SPHERE_MAP:
        generate(D3DTSS_TCI_CAMERASPACENORMAL, SPHERE_MAP, D3DTTFF_COUNT2);
        break;
    case VQ_RS_TEX_UVGEN_REFLECTION:
        updateStageState(stage, D3DTSS_TEXCOORDINDEX, D3DTSS_TCI_CAMERASPACEREFLECTIONVECTOR);
        break;
    case VQ_RS_TEX_UVGEN_WORLD_NORMAL:
        generate(D3DTSS_TCI_CAMERASPACENORMAL, makeWorldNormals(), D3DTTFF_COUNT3);
        break;
    case VQ_RS_TEX_UVGEN_SCREEN_POSITION:
        // The half texel needs the texture's size, so the texture must be set before this mode.
        // Without one the device keeps its former source.
        if (DEBUG_expect(tex->texture, "vq.rs.tex[stageID].texture != NULL",
                         "Encountered NULL texture while using the VQ_RS_TEX_UVGEN_SCREEN_POSITION tcGen mode!"))
            generate(D3DTSS_TCI_CAMERASPACEPOSITION, makeScreenPositions(*tex->texture, parameter),
                     D3DTTFF_COUNT4 | D3DTTFF_PROJECTED);
        break;
    case VQ_RS_TEX_UVGEN_WORLD_SPHERE_MAP:
        generate(D3DTSS_TCI_CAMERASPACENORMAL, makeWorldSphereMap(), D3DTTFF_COUNT2);
        break;
    default:
        DEBUG_expect(false, "mode", "Unrecognized uvgen mode");
        break;
    }
}

void _D3D_VQ_RENDER_setTexUVChannel(uint32_t stage, uint8_t channel)
{
    VQ_RS_TEXSTAGE* tex = VQ_RS_findStage(stage);
    if (!tex || !VQ_RS_isUVChannel(channel))
        return;
    tex->uvChannel = channel;
    // A generator sits in the upper bits of the same device state, so writing the channel now
    // would switch it off. The channel is only remembered and takes effect when
    // _D3D_VQ_RENDER_setTexUVGen returns to VQ_RS_TEX_UVGEN_NONE.
    if (tex->uvGen == VQ_RS_TEX_UVGEN_NONE)
        updateStageState(stage, D3DTSS_TEXCOORDINDEX, channel);
}
