// The setters: they store and mark.
#include "device.h"
#include <cstring>
#include <drive.h>
#include <utility>

namespace direct3d {

// One supported render state: its value after SetDefaults, and the marks that a different value
// adds to m_changes. States with marks of 0 are accepted and stored, but cause no work.
struct RENDER_STATE {
    D3DRENDERSTATETYPE state;
    DWORD initial;
    uint32_t changes;
};
// The single list of the render states that SetRenderState accepts. SetDefaults and
// CHANGES_OF_STATES both read it, so a new state needs only a row here. A state number of 256 or
// more would stop the build, because the lookup below is filled at compile time.
static constexpr RENDER_STATE RENDER_STATES[] = {
    {D3DRS_ZENABLE,                TRUE,               CHANGE_DEPTH},
    {D3DRS_FILLMODE,               D3DFILL_SOLID,      CHANGE_SURFACES},
    {D3DRS_ZWRITEENABLE,           TRUE,               CHANGE_DEPTH},
    {D3DRS_ALPHATESTENABLE,        FALSE,              CHANGE_PROGRAM},
    {D3DRS_SRCBLEND,               D3DBLEND_ONE,       CHANGE_BLENDING},
    {D3DRS_DESTBLEND,              D3DBLEND_ZERO,      CHANGE_BLENDING},
    {D3DRS_CULLMODE,               D3DCULL_CCW,        CHANGE_SURFACES},
    {D3DRS_ZFUNC,                  D3DCMP_LESSEQUAL,   CHANGE_DEPTH},
    {D3DRS_ALPHAREF,               0,                  changeOf(GROUP_PIXEL)},
    {D3DRS_ALPHAFUNC,              D3DCMP_ALWAYS,      CHANGE_PROGRAM},
    {D3DRS_ALPHABLENDENABLE,       FALSE,              CHANGE_BLENDING},
    {D3DRS_FOGENABLE,              FALSE,              CHANGE_PROGRAM},
    {D3DRS_SPECULARENABLE,         FALSE,              CHANGE_PROGRAM},
    {D3DRS_FOGCOLOR,               0,                  changeOf(GROUP_PIXEL)},
    {D3DRS_FOGTABLEMODE,           D3DFOG_NONE,        CHANGE_PROGRAM},
    {D3DRS_FOGSTART,               0,                  changeOf(GROUP_PIXEL)},
    {D3DRS_FOGEND,                 0x3F800000,         changeOf(GROUP_PIXEL)},  // 1.0
    {D3DRS_RANGEFOGENABLE,         FALSE,              0},
    {D3DRS_TEXTUREFACTOR,          0xFFFFFFFF,         changeOf(GROUP_PIXEL)},
    {D3DRS_WRAP0,                  0,                  0},
    {D3DRS_LIGHTING,               TRUE,               CHANGE_PROGRAM},
    {D3DRS_AMBIENT,                0,                  changeOf(GROUP_LIGHTING)},
    {D3DRS_COLORVERTEX,            TRUE,               CHANGE_PROGRAM},
    {D3DRS_DIFFUSEMATERIALSOURCE,  D3DMCS_COLOR1,      CHANGE_PROGRAM},
    {D3DRS_SPECULARMATERIALSOURCE, D3DMCS_COLOR2,      CHANGE_PROGRAM},
    {D3DRS_AMBIENTMATERIALSOURCE,  D3DMCS_MATERIAL,    CHANGE_PROGRAM},
    {D3DRS_EMISSIVEMATERIALSOURCE, D3DMCS_MATERIAL,    CHANGE_PROGRAM},
    {D3DRS_COLORWRITEENABLE,       0xF,                CHANGE_WRITE_MASK},
    {D3DRS_BLENDOP,                D3DBLENDOP_ADD,     CHANGE_BLENDING},
    {D3DRS_SCISSORTESTENABLE,      FALSE,              CHANGE_SCISSOR},
    {D3DRS_SLOPESCALEDEPTHBIAS,    0,                  0},
    {D3DRS_DEPTHBIAS,              0,                  0},
};
// Stands for a state without a row. It cannot be 0, since that is a valid entry for states that
// mark nothing.
static constexpr uint32_t NOT_SUPPORTED = ~0u;
// The table turned into a lookup by state number, so that SetRenderState needs one index instead
// of a search.
static constexpr auto CHANGES_OF_STATES = [] {
    std::array<uint32_t, 256> changes;
    changes.fill(NOT_SUPPORTED);
    for (const RENDER_STATE& row : RENDER_STATES)
        changes[row.state] = row.changes;
    return changes;
}();

/// True when it was something else: a program's values are not computed and handed over again for the same.
template<class VALUE>
static bool replace(VALUE* stored, const VALUE* values, size_t count = 1)
{
    // Bytes are compared, not numbers: 0.0 and -0.0 count as different. That can cost a needless
    // mark but never loses a change. A count of 0 compares nothing and reports no change.
    if (std::memcmp(stored, values, count * sizeof(VALUE)) == 0)
        return false;
    std::memcpy(stored, values, count * sizeof(VALUE));
    return true;
}

static constexpr D3DMATRIX IDENTITY = {{{1, 0, 0, 0}, {0, 1, 0, 0}, {0, 0, 1, 0}, {0, 0, 0, 1}}};

// Stage 0 starts by multiplying the texture's colour with the incoming one and takes alpha from
// the texture. The later stages start disabled. Each stage reads the set of texture coordinates
// that has its own number.
static STAGE_STATES getInitialStage(DWORD stage)
{
    STAGE_STATES states = {};
    states[D3DTSS_COLOROP] = stage ? D3DTOP_DISABLE : D3DTOP_MODULATE;
    states[D3DTSS_ALPHAOP] = stage ? D3DTOP_DISABLE : D3DTOP_SELECTARG1;
    states[D3DTSS_COLORARG1] = states[D3DTSS_ALPHAARG1] = D3DTA_TEXTURE;
    states[D3DTSS_COLORARG2] = states[D3DTSS_ALPHAARG2] = D3DTA_CURRENT;
    states[D3DTSS_COLORARG0] = states[D3DTSS_ALPHAARG0] = D3DTA_CURRENT;
    states[D3DTSS_TEXCOORDINDEX] = stage;
    states[D3DTSS_RESULTARG] = D3DTA_CURRENT;
    return states;
}

void DEVICE::SetDefaults()
{
    // Has to come first, because it wipes everything that the lines below fill in.
    m_state = {};
    for (const RENDER_STATE& row : RENDER_STATES)
        m_state.render[row.state] = row.initial;
    for (DWORD stage = 0; stage < STAGE_COUNT; ++stage) {
        m_state.stages[stage] = getInitialStage(stage);
        auto& sampler = m_state.samplers[stage];
        sampler[D3DSAMP_ADDRESSU] = sampler[D3DSAMP_ADDRESSV] = D3DTADDRESS_WRAP;
        sampler[D3DSAMP_MAGFILTER] = sampler[D3DSAMP_MINFILTER] = D3DTEXF_POINT;
    }
    m_state.world = m_state.view = m_state.projection = IDENTITY;
    m_state.coordinates.fill(IDENTITY);
    // The device's own depth buffer is optional. The back buffer is not: it must exist before this
    // method is called.
    m_state.depth = m_ownDepth ? &m_ownDepth->GetSurface(0) : nullptr;
    // Goes through the setter, which also fits the viewport to the back buffer.
    SetRenderTarget(0, &m_backBuffer->GetSurface(0));
    TellAll();
}

// ---- Target, transforms ---------------------------------------------------------------------------------------------

HRESULT DEVICE::SetRenderTarget(DWORD index, IDirect3DSurface9* target)
{
    // Here as in the other setters, Record comes before the checks, so it is told of refused
    // calls, too.
    Record("SetRenderTarget", index, 0, reinterpret_cast<uintptr_t>(target));
    D3DSURFACE_DESC description;
    // There is one target, number 0, and it cannot be unset. A refused call leaves the former
    // target and viewport in place.
    if (index || !target || FAILED(target->GetDesc(&description)) || !(description.Usage & D3DUSAGE_RENDERTARGET))
        return D3DERR_INVALIDCALL;
    m_state.target = static_cast<SURFACE*>(target);
    // As in Direct3D 9, a new target resets the viewport to its whole area and the full range of
    // depth. A caller who wants a smaller viewport must set it after the target.
    m_state.viewport = {0, 0, description.Width, description.Height, 0, 1};
    m_changes |= CHANGE_TARGET | CHANGE_VIEWPORT | changeOf(GROUP_VIEWPORT);
    return D3D_OK;
}

HRESULT DEVICE::GetRenderTargetData(IDirect3DSurface9* target, IDirect3DSurface9* surface)
{
    // A copy that StretchRect has put off must land first, or the back buffer would be read as it
    // was before.
    CopyWaiting();
    return static_cast<SURFACE*>(surface)->ReadBack(static_cast<SURFACE*>(target));
}

// Copies at once, except for a whole surface that goes into a back buffer of the same format and
// size: then only the source is noted, and CopyWaiting does the work when somebody needs it. The
// filter is ignored, because CopyFrom takes only parts of equal size, where nothing is to be
// filtered.
HRESULT DEVICE::StretchRect(IDirect3DSurface9* source, const RECT* from, IDirect3DSurface9* target, const RECT* to,
                            D3DTEXTUREFILTERTYPE)
{
    Record("StretchRect", 0, 0, reinterpret_cast<uintptr_t>(target));
    // Nothing is copied, but the caller hears of success.
    if (m_loss != LOSS::NONE || DRIVE_isBlind())
        return D3D_OK;
    // An older waiting copy goes first to keep the order of writing: this call may read the back
    // buffer or cover only a part of it.
    CopyWaiting();
    auto &taken = static_cast<SURFACE&>(*source), &given = static_cast<SURFACE&>(*target);
    // Waiting is possible only if the copy replaces the whole back buffer and cannot fail later.
    // Just the source's address is kept, not its pixels, so the source has to stay alive and
    // unaltered until the copy is made.
    if (!from && !to && &given == &m_backBuffer->GetSurface(0) && &taken != &given && taken.IsLike(given)) {
        m_waitingCopy = &taken;
        m_changes |= CHANGE_TARGET;
        return D3D_OK;
    }
    return given.CopyFrom(taken, from, to) ? D3D_OK : D3DERR_INVALIDCALL;
}

/// Each byte becomes the mean of itself, counted twice, and of those a step before and behind it. The compiler is asked to
/// compute many of them at a time.
[[gnu::optimize("O3")]] static void soften(const std::vector<uint8_t>& from, std::vector<uint8_t>& to, size_t step)
{
    const uint8_t* const bytes = from.data();
    // The two vectors must be different ones of the same size, as __restrict promises the compiler
    // that they do not overlap.
    uint8_t* const __restrict result = to.data();
    // The first and last step bytes lack a neighbour and are not written: there the result keeps
    // what it held. The vector must be at least one step long, or the subtraction wraps around.
    const size_t end = from.size() - step;
    // The added 2 rounds to the nearest: neighbours 10 and 40 around 20 give (10 + 40 + 40 + 2) /
    // 4 = 23. The sum is at most 1022, so the result always fits into a byte.
    for (size_t i = step; i < end; ++i)
        result[i] = static_cast<uint8_t>((bytes[i - step] + 2 * bytes[i] + bytes[i + step] + 2) / 4);
}

// Reads the part with a margin around it, softens it in memory and writes it without the margin to
// the target's upper left corner. The part must lie at least softness texels inside the source,
// because glGetTextureSubImage refuses an area that reaches beyond the texture.
void DEVICE::CopySoftened(IDirect3DSurface9* source, const RECT& part, IDirect3DSurface9* target, int softness)
{
    if (m_loss != LOSS::NONE || DRIVE_isBlind())
        return;
    const auto getName = [](IDirect3DSurface9* surface) {
        return static_cast<SURFACE*>(surface)->GetPicture().Prepare().name;
    };
    constexpr size_t TEXEL = 4;
    const auto& [left, top, right, bottom] = part;
    // At its edges, softening goes wrong by a texel each time. So it begins as much further out.
    const int room = softness, width = right - left + 2 * room, height = bottom - top + 2 * room;
    // A part of 100 x 50 with a softness of 2 is read as 104 x 54: a row has 416 bytes, the whole
    // 22464.
    const size_t row = TEXEL * width, size = row * height;
    // One spare row in front and one behind. The passes up and down skip the first and last row of
    // the buffer, so they compute exactly the rows of the picture. The spare rows hold leftovers,
    // which creep inwards by a texel each time and end in the margin.
    m_texels.resize(size + 2 * row);
    m_softer.resize(size + 2 * row);
    glGetTextureSubImage(getName(source), 0, left - room, top - room, 0, width, height, 1, GL_RGBA, GL_UNSIGNED_BYTE,
                         static_cast<GLsizei>(size), m_texels.data() + row);
    for (int i = 0; i < softness; ++i) {
        // First sideways, where the same channel of the next texel is 4 bytes away, then up and
        // down, a whole row away. The pair ends in m_texels again, whatever the softness. With 0
        // the part is copied unchanged.
        soften(m_texels, m_softer, TEXEL);
        soften(m_softer, m_texels, row);
    }
    // The rows in memory are longer than the part by the margin on both sides, 104 texels against
    // 100, and OpenGL must be told so.
    glPixelStorei(GL_UNPACK_ROW_LENGTH, width);
    // Skips the spare row, the rows of the margin and the margin's texels at the left. In the
    // example: 416 + 2 * (416 + 4) = 1256 bytes.
    glTextureSubImage2D(getName(target), 0, 0, 0, right - left, bottom - top, GL_RGBA, GL_UNSIGNED_BYTE,
                        m_texels.data() + row + room * (row + TEXEL));
    // This setting holds for all uploads. PICTURE::Upload hands over rows without gaps and would
    // read the wrong texels if the length stayed.
    glPixelStorei(GL_UNPACK_ROW_LENGTH, 0);
}

void DEVICE::CopyWaiting()
{
    // The note is taken away before the copying, so a copy is made only once and further calls do
    // nothing. The result needs no check: StretchRect put the copy off only after comparing
    // formats and sizes.
    if (SURFACE* const source = std::exchange(m_waitingCopy, nullptr))
        m_backBuffer->GetSurface(0).CopyFrom(*source, nullptr, nullptr);
}

HRESULT DEVICE::SetDepthStencilSurface(IDirect3DSurface9* surface)
{
    Record("SetDepthStencilSurface", 0, 0, reinterpret_cast<uintptr_t>(surface));
    // Null is allowed and means drawing without a depth buffer. No AddRef is called here; a
    // texture that dies makes the device forget its surfaces.
    m_state.depth = static_cast<SURFACE*>(surface);
    m_changes |= CHANGE_TARGET;
    return D3D_OK;
}

HRESULT DEVICE::GetDepthStencilSurface(IDirect3DSurface9** surface)
{
    *surface = m_state.depth;
    // Without a depth buffer the caller gets a null pointer as well as the error.
    if (!m_state.depth)
        return D3DERR_INVALIDCALL;
    // The caller receives a reference of its own and has to release it.
    m_state.depth->AddRef();
    return D3D_OK;
}

HRESULT DEVICE::SetViewport(const D3DVIEWPORT9* viewport)
{
    Record("SetViewport", 0, 0, reinterpret_cast<uintptr_t>(viewport));
    m_state.viewport = *viewport;
    // The same two marks as in SetRenderTarget, which also changes the viewport. They belong
    // together.
    m_changes |= CHANGE_VIEWPORT | changeOf(GROUP_VIEWPORT);
    return D3D_OK;
}

HRESULT DEVICE::GetViewport(D3DVIEWPORT9* viewport)
{
    *viewport = m_state.viewport;
    return D3D_OK;
}

HRESULT DEVICE::SetScissorRect(const RECT* area)
{
    Record("SetScissorRect", 0, 0, reinterpret_cast<uintptr_t>(area));
    // An empty area, with left equal to right, is accepted. A reversed one is refused and the
    // former area stays.
    if (area->right < area->left || area->bottom < area->top)
        return D3DERR_INVALIDCALL;
    m_state.scissor = *area;
    m_changes |= CHANGE_SCISSOR;
    return D3D_OK;
}

// Gives setter and getter the place of a matrix, and the marks for the groups of values that
// depend on it. Null means that the type is not supported. The marks are written even then, so the
// pointer has to be checked before they are used.
D3DMATRIX* DEVICE::FindTransform(D3DTRANSFORMSTATETYPE type, uint32_t* changes)
{
    switch (type) {
    case D3DTS_WORLD:
        *changes = changeOf(GROUP_PROJECTION) | changeOf(GROUP_CAMERA);
        return &m_state.world;
    case D3DTS_VIEW:
        *changes = changeOf(GROUP_PROJECTION) | changeOf(GROUP_CAMERA) | changeOf(GROUP_LIGHTING);
        return &m_state.view;
    case D3DTS_PROJECTION:
        *changes = changeOf(GROUP_PROJECTION) | changeOf(GROUP_PIXEL);
        return &m_state.projection;
    default:
        *changes = changeOf(GROUP_COORDINATES);
        // Only the first four texture matrices are kept, counted from D3DTS_TEXTURE0:
        // D3DTS_TEXTURE2 finds coordinates[2].
        return type >= D3DTS_TEXTURE0 && type <= D3DTS_TEXTURE3 ? &m_state.coordinates[type - D3DTS_TEXTURE0] : nullptr;
    }
}

HRESULT DEVICE::SetTransform(D3DTRANSFORMSTATETYPE type, const D3DMATRIX* matrix)
{
    Record("SetTransform", 0, type, reinterpret_cast<uintptr_t>(matrix));
    uint32_t changes;
    D3DMATRIX* const stored = FindTransform(type, &changes);
    if (!stored)
        return D3DERR_INVALIDCALL;
    // The marks are set only for a different matrix.
    if (replace(stored, matrix))
        m_changes |= changes;
    return D3D_OK;
}

HRESULT DEVICE::GetTransform(D3DTRANSFORMSTATETYPE type, D3DMATRIX* matrix)
{
    uint32_t changes;
    const D3DMATRIX* const stored = FindTransform(type, &changes);
    if (!stored)
        return D3DERR_INVALIDCALL;
    *matrix = *stored;
    return D3D_OK;
}

// ---- Render states, stages, samplers --------------------------------------------------------------------------------

HRESULT DEVICE::SetRenderState(D3DRENDERSTATETYPE state, DWORD value)
{
    Record("SetRenderState", 0, state, value);
    // The size is checked first, because it guards the lookup behind it. A state without a row in
    // RENDER_STATES is refused, not silently dropped.
    if (state >= CHANGES_OF_STATES.size() || CHANGES_OF_STATES[state] == NOT_SUPPORTED)
        return D3DERR_INVALIDCALL;
    if (m_state.render[state] != value) {
        m_state.render[state] = value;
        m_changes |= CHANGES_OF_STATES[state];
    }
    return D3D_OK;
}

HRESULT DEVICE::SetTextureStageState(DWORD stage, D3DTEXTURESTAGESTATETYPE type, DWORD value)
{
    Record("SetTextureStageState", stage, type, value);
    const bool isOperation = type == D3DTSS_COLOROP || type == D3DTSS_ALPHAOP;
    // The stage is checked before the type, as the second check already uses it as an index. Only
    // the values of the two operations are examined; others are stored as they come.
    if (stage >= STAGE_COUNT || type >= m_state.stages[stage].size() || (isOperation && !isStageOperation(value)))
        return D3DERR_INVALIDCALL;
    if (m_state.stages[stage][type] != value) {
        m_state.stages[stage][type] = value;
        m_changes |= CHANGE_PROGRAM;
    }
    return D3D_OK;
}

HRESULT DEVICE::SetSamplerState(DWORD sampler, D3DSAMPLERSTATETYPE type, DWORD value)
{
    Record("SetSamplerState", sampler, type, value);
    if (sampler >= STAGE_COUNT || type >= m_state.samplers[sampler].size())
        return D3DERR_INVALIDCALL;
    if (m_state.samplers[sampler][type] != value) {
        m_state.samplers[sampler][type] = value;
        // Unlike the states of stages, those of samplers leave the program as it is.
        m_changes |= CHANGE_TEXTURES;
    }
    return D3D_OK;
}

HRESULT DEVICE::SetTexture(DWORD stage, IDirect3DBaseTexture9* texture)
{
    Record("SetTexture", stage, 0, reinterpret_cast<uintptr_t>(texture));
    if (stage >= STAGE_COUNT)
        return D3DERR_INVALIDCALL;
    // The picture is stored, not the texture, so flat and cube textures share one kind of pointer.
    // Both destructors make the device forget it, so that it does not dangle.
    PICTURE* const picture = texture ? &texture->GetPicture() : nullptr;
    PICTURE*& stored = m_state.textures[stage];
    if (stored == picture)
        return D3D_OK;
    // A program depends on whether a stage has a texture and whether that is a cube, not on which
    // one it is. Changing from one flat texture to another marks just the textures; from none or
    // from a cube to a flat one marks the program, too.
    const bool isSameKind = stored && picture && stored->IsCube() == picture->IsCube();
    stored = picture;
    m_changes |= isSameKind ? CHANGE_TEXTURES : CHANGE_TEXTURES | CHANGE_PROGRAM;
    return D3D_OK;
}

// ---- Light ----------------------------------------------------------------------------------------------------------

HRESULT DEVICE::SetMaterial(const D3DMATERIAL9* material)
{
    Record("SetMaterial", 0, 0, reinterpret_cast<uintptr_t>(material));
    if (replace(&m_state.material, material))
        m_changes |= changeOf(GROUP_LIGHTING);
    return D3D_OK;
}

HRESULT DEVICE::SetLight(DWORD index, const D3DLIGHT9* light)
{
    Record("SetLight", index, 0, reinterpret_cast<uintptr_t>(light));
    if (index >= LIGHT_COUNT)
        return D3DERR_INVALIDCALL;
    if (replace(&m_state.lights[index], light))
        m_changes |= changeOf(GROUP_LIGHTING);
    return D3D_OK;
}

HRESULT DEVICE::LightEnable(DWORD index, BOOL enable)
{
    Record("LightEnable", index, 0, enable);
    if (index >= LIGHT_COUNT)
        return D3DERR_INVALIDCALL;
    // Any value but 0 switches the light on, so 1 followed by 2 is no change. The exchange stores
    // the new value and yields the old one for the comparison.
    if (std::exchange(m_state.areLightsOn[index], enable != FALSE) != (enable != FALSE))
        m_changes |= changeOf(GROUP_LIGHTING);
    return D3D_OK;
}

// ---- Vertices and programs ------------------------------------------------------------------------------------------

void DEVICE::SetLayout(VERTEX_LAYOUT* layout)
{
    // Layouts are compared by address. That works for SetFVF, too, since it hands over the same
    // stored layout each time it gets the same code.
    if (m_state.layout != layout)
        m_changes |= CHANGE_VERTICES | CHANGE_PROGRAM;
    m_state.layout = layout;
}

HRESULT DEVICE::SetVertexDeclaration(IDirect3DVertexDeclaration9* declaration)
{
    Record("SetVertexDeclaration", 0, 0, reinterpret_cast<uintptr_t>(declaration));
    // Declaration and FVF end in the same field, so the later of the two calls counts.
    SetLayout(declaration ? &static_cast<VERTEX_DECLARATION*>(declaration)->GetLayout() : nullptr);
    return D3D_OK;
}

HRESULT DEVICE::SetFVF(DWORD fvf)
{
    Record("SetFVF", 0, 0, fvf);
    // The layout for a code is built at its first use and then kept.
    auto known = m_flexibleLayouts.find(fvf);
    if (known == m_flexibleLayouts.end()) {
        const std::vector<D3DVERTEXELEMENT9> elements = VERTEX_LAYOUT::ListElements(fvf);
        // A code that yields no elements is refused before anything is stored, and the former
        // layout stays in use.
        if (elements.empty())
            return D3DERR_INVALIDCALL;
        known = m_flexibleLayouts.try_emplace(fvf, elements.data()).first;
    }
    // The address of the stored layout is kept in the state. So m_flexibleLayouts must be a
    // container that leaves its elements in place when it grows.
    SetLayout(&known->second);
    return D3D_OK;
}

HRESULT DEVICE::SetVertexShader(IDirect3DVertexShader9* shader)
{
    Record("SetVertexShader", 0, 0, reinterpret_cast<uintptr_t>(shader));
    // Null goes back to Direct3D's fixed functions for vertices.
    m_state.vertexProgram = shader ? &static_cast<VERTEX_SHADER*>(shader)->GetProgram() : nullptr;
    m_changes |= CHANGE_PROGRAM;
    return D3D_OK;
}

HRESULT DEVICE::SetVertexShaderConstantF(UINT first, const float* values, UINT count)
{
    Record("SetVertexShaderConstantF", first, count, reinterpret_cast<uintptr_t>(values));
    // Subtracted rather than added, because first + count could wrap around: 1 + 0xFFFFFFFF is 0
    // in 32 bits. The first comparison keeps the subtraction from wrapping in its turn.
    if (first > CONSTANT_COUNT || count > CONSTANT_COUNT - first)
        return D3DERR_INVALIDCALL;
    // The count is one of rows with four floats each, not of single floats: 2 rows are 8 floats.
    if (replace(&m_state.constants.constants[first], reinterpret_cast<const ROW*>(values), count))
        m_changes |= changeOf(GROUP_CONSTANTS);
    return D3D_OK;
}

HRESULT DEVICE::SetPixelShader(IDirect3DPixelShader9* shader)
{
    Record("SetPixelShader", 0, 0, reinterpret_cast<uintptr_t>(shader));
    m_state.pixelProgram = shader ? &static_cast<PIXEL_SHADER*>(shader)->GetProgram() : nullptr;
    m_changes |= CHANGE_PROGRAM;
    return D3D_OK;
}

HRESULT DEVICE::SetStreamSource(UINT stream, IDirect3DVertexBuffer9* buffer, UINT offset, UINT stride)
{
    Record("SetStreamSource", stream, stride, reinterpret_cast<uintptr_t>(buffer));
    if (stream >= STREAM_COUNT)
        return D3DERR_INVALIDCALL;
    // A null buffer empties the stream. Offset and stride are replaced with it, so nothing remains
    // of the former buffer's.
    m_state.streams[stream] = {buffer ? &static_cast<VERTEX_BUFFER*>(buffer)->GetStore() : nullptr, offset, stride};
    m_changes |= CHANGE_VERTICES;
    return D3D_OK;
}

HRESULT DEVICE::SetIndices(IDirect3DIndexBuffer9* buffer)
{
    Record("SetIndices", 0, 0, reinterpret_cast<uintptr_t>(buffer));
    m_state.indices = buffer ? &static_cast<INDEX_BUFFER*>(buffer)->GetStore() : nullptr;
    // In OpenGL the index buffer is part of the vertex array, like the streams, and it shares
    // their mark.
    m_changes |= CHANGE_VERTICES;
    return D3D_OK;
}

}  // namespace direct3d
