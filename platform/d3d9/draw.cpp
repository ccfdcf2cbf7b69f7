// Drawing: what was set since the last draw is told to the graphics card, then the vertices go out.
#include "device.h"
#include <algorithm>
#include <bit>
#include <deque>
#include <drive.h>
#include <epoxy/gl.h>
#include <utility>

namespace direct3d {

// ---- Fixed states ---------------------------------------------------------------------------------------------------

/// True when the graphics card must be told, because it was told something else last.
static bool update(uint32_t* told, uint32_t wanted)
{
    // Compared before it is overwritten. The new value is noted in any case, so a caller that gets
    // true has to make the OpenGL call, or the record is wrong from then on.
    const bool isNews = *told != wanted;
    *told = wanted;
    return isNews;
}

static void enable(GLenum capability, bool isOn)
{
    (isOn ? glEnable : glDisable)(capability);
}

void DEVICE::ApplyTarget()
{
    // Before anything else: a copy that still waits for the back buffer has to be there before
    // something is drawn over it.
    CopyWaiting();
    const uint32_t framebuffer = m_state.target->PrepareFramebuffer();
    // Done even when the framebuffer stays the same, because the depth surface can change alone.
    // The binding below goes by the framebuffer's name and would not notice.
    m_state.target->AttachDepth(m_state.depth);
    if (update(&m_card.framebuffer, framebuffer))
        glBindFramebuffer(GL_DRAW_FRAMEBUFFER, framebuffer);
}

/// Vertices that are pixels already bring their final depth, and nothing is cut off in front or behind.
void DEVICE::ApplyViewport()
{
    const D3DVIEWPORT9& viewport = m_state.viewport;
    // Taken from the key of the current program, so this step has to run after ApplyProgram, which
    // raises CHANGE_VIEWPORT when this answer changes.
    const bool isTransformed = m_programKey.vertex.isTransformed;
    glViewport(viewport.X, viewport.Y, viewport.Width, viewport.Height);
    glDepthRangef(isTransformed ? 0 : viewport.MinZ, isTransformed ? 1 : viewport.MaxZ);
    enable(GL_DEPTH_CLAMP, isTransformed);
}

void DEVICE::ApplyScissor()
{
    const auto& [left, top, right, bottom] = m_state.scissor;
    enable(GL_SCISSOR_TEST, m_state.render[D3DRS_SCISSORTESTENABLE]);
    // A rectangle from (10, 20) to (110, 70) gives 100 by 50. It is set even while the test is
    // off; neither call goes through m_card, so both are made each time.
    glScissor(left, top, right - left, bottom - top);
}

/// These groups are told as one number each, so that a kind of draws can store them.
static void tellDepth(uint32_t depth)
{
    // Bit 0 is writing, bit 1 is testing, and the comparison starts at bit 2. For D3DCMP_LESSEQUAL
    // (4) with both on, the number is 19, and GL_NEVER + 3 is GL_LEQUAL.
    enable(GL_DEPTH_TEST, depth & 2);
    glDepthMask(depth & 1);
    glDepthFunc(GL_NEVER + (depth >> 2) - 1);  // Both count the comparisons in the same order.
}

void DEVICE::ApplyDepth()
{
    const DWORD function = m_state.render[D3DRS_ZFUNC];
    // Turned into bool so that each takes one bit. A value such as 2 for D3DRS_ZENABLE would
    // otherwise run into the comparison.
    const bool isTested = m_state.render[D3DRS_ZENABLE], isWritten = m_state.render[D3DRS_ZWRITEENABLE];
    if (update(&m_card.depth, function << 2 | isTested << 1 | isWritten))
        tellDepth(m_card.depth);
}

static void tellBlending(uint32_t blending)
{
    // Indexed by D3DBLEND, which counts from 1. The entry for 0 is used as well: blending that is
    // off is packed as 0 and looks up 0 for both factors and the operation.
    static constexpr GLenum FACTORS[] = {
        GL_ZERO,      GL_ZERO,
        GL_ONE,       GL_SRC_COLOR, GL_ONE_MINUS_SRC_COLOR,
        GL_SRC_ALPHA, GL_ONE_MINUS_SRC_ALPHA,
        GL_DST_ALPHA, GL_ONE_MINUS_DST_ALPHA,
        GL_DST_COLOR, GL_ONE_MINUS_DST_COLOR,
    };
    static constexpr GLenum OPERATIONS[] = {GL_FUNC_ADD, GL_FUNC_ADD, GL_FUNC_SUBTRACT, GL_FUNC_REVERSE_SUBTRACT};
    enable(GL_BLEND, blending & 1);
    glBlendEquation(OPERATIONS[blending >> 1 & 7]);
    glBlendFunc(FACTORS[blending >> 4 & 15], FACTORS[blending >> 8]);
}

void DEVICE::ApplyBlending()
{
    // The caps keep the lookups in tellBlending inside their tables, whatever the program has set:
    // 10 is the last factor and 3 the last operation.
    const DWORD source = std::min<DWORD>(m_state.render[D3DRS_SRCBLEND], D3DBLEND_INVDESTCOLOR);
    const DWORD destination = std::min<DWORD>(m_state.render[D3DRS_DESTBLEND], D3DBLEND_INVDESTCOLOR);
    const DWORD operation = std::min<DWORD>(m_state.render[D3DRS_BLENDOP], D3DBLENDOP_REVSUBTRACT);
    const bool isOn = m_state.render[D3DRS_ALPHABLENDENABLE];
    // Source alpha (5), inverse source alpha (6) and adding (1) give 1 + 2 + 80 + 1536 = 1619.
    // While blending is off, all factors count as the same, so changing them then leads to no call
    // and no new kind of draw.
    if (update(&m_card.blending, isOn ? 1 | operation << 1 | source << 4 | destination << 8 : 0))
        tellBlending(m_card.blending);
}

static void tellSurfaces(uint32_t surfaces)
{
    const uint32_t cull = surfaces >> 2, fill = surfaces & 3;
    enable(GL_CULL_FACE, cull != D3DCULL_NONE);
    // Set even when culling is off, where it has no effect. D3DCULL_CCW (3) takes the second
    // branch.
    glCullFace(cull == D3DCULL_CW ? GL_FRONT : GL_BACK);
    // D3DFILL_POINT is drawn filled, like D3DFILL_SOLID.
    glPolygonMode(GL_FRONT_AND_BACK, fill == D3DFILL_WIREFRAME ? GL_LINE : GL_FILL);
}

void DEVICE::ApplySurfaces()
{
    if (update(&m_card.surfaces, m_state.render[D3DRS_CULLMODE] << 2 | m_state.render[D3DRS_FILLMODE]))
        tellSurfaces(m_card.surfaces);
}

static void tellWriteMask(uint32_t mask)
{
    // Any value but 0 means true here, so the masked bits need no shifting.
    glColorMask(mask & D3DCOLORWRITEENABLE_RED, mask & D3DCOLORWRITEENABLE_GREEN, mask & D3DCOLORWRITEENABLE_BLUE,
                mask & D3DCOLORWRITEENABLE_ALPHA);
}

void DEVICE::ApplyWriteMask()
{
    if (update(&m_card.writeMask, m_state.render[D3DRS_COLORWRITEENABLE]))
        tellWriteMask(m_card.writeMask);
}

// ---- The program ----------------------------------------------------------------------------------------------------

/// `coordinates` gets a bit for each stage whose texture is read.
PIXEL_KEY DEVICE::DescribePixels(uint32_t* coordinates) const
{
    PIXEL_KEY key = {};
    // A test that lets everything pass counts as none. That keeps the number of different programs
    // down.
    key.hasAlphaTest = m_state.render[D3DRS_ALPHATESTENABLE] && m_state.render[D3DRS_ALPHAFUNC] != D3DCMP_ALWAYS;
    key.hasFog = m_state.render[D3DRS_FOGENABLE] && m_state.render[D3DRS_FOGTABLEMODE] == D3DFOG_LINEAR;
    *coordinates = 0;
    // With a pixel program the fixed stages and the specular state stay out of the key, so
    // changing them does not ask for another program.
    if (m_state.pixelProgram) {
        key.program = m_state.pixelProgram->number;
        *coordinates = m_state.pixelProgram->coordinates;
    } else {
        key.hasSpecular = m_state.render[D3DRS_SPECULARENABLE] != 0;
        // The first stage with D3DTOP_DISABLE ends the chain, even if later ones are set. A stage
        // in use without a texture is still described, but gets no bit.
        for (UINT stage = 0; stage < STAGE_COUNT && m_state.stages[stage][D3DTSS_COLOROP] != D3DTOP_DISABLE; ++stage) {
            key.stages[stage] = describeStage(m_state.stages[stage], m_state.textures[stage]);
            *coordinates |= (m_state.textures[stage] ? 1u : 0u) << stage;
        }
    }
    for (UINT stage = 0; stage < STAGE_COUNT; ++stage) {
        const PICTURE* const texture = m_state.textures[stage];
        // Only a texture that is both set and read gets into the key. Binding one that nobody
        // reads leaves the key equal.
        if (!texture || !(*coordinates & 1u << stage))
            continue;
        const DWORD flags = m_state.stages[stage][D3DTSS_TEXTURETRANSFORMFLAGS];
        // The coordinate to divide by: the third for three projected ones, otherwise the fourth.
        // Without projection the key gets 0 in its place.
        const uint8_t last = flags == (D3DTTFF_COUNT3 | D3DTTFF_PROJECTED) ? 3 : 4;
        key.samples[stage] = {texture->IsCube() ? TEXTURE_CUBE : TEXTURE_FLAT,
                              flags & D3DTTFF_PROJECTED ? last : uint8_t{0}};
    }
    return key;
}

VERTEX_KEY DEVICE::DescribeVertices(uint32_t coordinates) const
{
    VERTEX_KEY key = {};
    // A vertex program replaces lighting and coordinate generation, so its number is the whole
    // key. This also leaves isTransformed off, whatever the layout says.
    if (m_state.vertexProgram) {
        key.program = m_state.vertexProgram->number;
        return key;
    }
    key.isTransformed = m_state.layout->IsTransformed();
    // Vertices that are pixels already bring their colours, so lighting is left out for them.
    key.isLit = m_state.render[D3DRS_LIGHTING] && !key.isTransformed;
    if (key.isLit && m_state.render[D3DRS_COLORVERTEX]) {
        static constexpr D3DRENDERSTATETYPE SOURCES[] = {D3DRS_DIFFUSEMATERIALSOURCE, D3DRS_AMBIENTMATERIALSOURCE,
                                                         D3DRS_SPECULARMATERIALSOURCE, D3DRS_EMISSIVEMATERIALSOURCE};
        for (int i = 0; i < 4; ++i) {
            const DWORD source = m_state.render[SOURCES[i]];
            // D3DMCS_MATERIAL ends up in the question for the second colour too, but both answers
            // then give D3DMCS_MATERIAL. A colour that the vertices do not have falls back to the
            // material.
            const bool isThere = m_state.layout->Has(source == D3DMCS_COLOR1 ? INPUT_DIFFUSE : INPUT_SPECULAR);
            key.materialSources[i] = isThere ? source : D3DMCS_MATERIAL;
        }
    }
    for (UINT stage = 0; stage < STAGE_COUNT; ++stage) {
        if (!(coordinates & 1u << stage))
            continue;
        const DWORD index = m_state.stages[stage][D3DTSS_TEXCOORDINDEX];
        // The upper half of the index chooses generated coordinates and the lower half a set from
        // the vertices. 0x20000 gives 2, which is SOURCE_NORMAL + 1; plain 1 gives 0 and so set 1.
        // Higher generators are cut to 3.
        const DWORD generator = key.isTransformed ? 0 : std::min<DWORD>(index >> 16, 3);
        const DWORD count = m_state.stages[stage][D3DTSS_TEXTURETRANSFORMFLAGS] & ~D3DTTFF_PROJECTED;
        key.coordinates[stage].source = generator ? SOURCE_NORMAL + generator - 1 : index % STAGE_COUNT;
        key.coordinates[stage].isTransformed = count && !key.isTransformed;
    }
    return key;
}

void DEVICE::ApplyProgram()
{
    uint32_t coordinates;
    PROGRAM_KEY key;
    key.pixel = DescribePixels(&coordinates);
    key.vertex = DescribeVertices(coordinates);
    // The test for null is needed for the first draw, whose key might equal the empty one that
    // m_programKey starts with.
    if (!m_program || !(key == m_programKey)) {
        if (key.vertex.isTransformed != m_programKey.vertex.isTransformed)
            m_changes |= CHANGE_VIEWPORT;
        m_programKey = key;
        // The address is kept over many draws, so an entry must not move when Find adds others, as
        // MakeNextDraw can cause.
        m_program = &m_programs.Find(key);
    }
    // Asked even when the key is the same: after TellAll the program is still right, but OpenGL
    // has to be told again.
    if (update(&m_card.program, m_program->name))
        glUseProgram(m_program->name);
}

// ---- The program's values -------------------------------------------------------------------------------------------

/// Each program keeps its own copy of the values. A group is computed when a program reads it after a change, and
/// handed to each program that has an older version.
void DEVICE::ApplyValues()
{
    // Takes the groups from the lowest bit up and drops each bit after use: 1010 gives group 1,
    // then group 3. Groups that this program does not read keep their change bit until a program
    // comes that does.
    for (uint32_t left = m_program->groups; left; left &= left - 1) {
        const auto group = static_cast<UNIFORM_GROUP>(std::countr_zero(left));
        auto& [version, values] = m_values[group];
        if (m_changes & changeOf(group)) {
            m_changes &= ~changeOf(group);
            describeValues(m_state, group, &values);
            ++version;
        }
        // glUniform4fv writes to the program in use, so this relies on ApplyProgram having run
        // before.
        if (update(&m_program->versions[group], version))
            glUniform4fv(m_program->locations[group], UNIFORM_ARRAYS[group].rows, &values.viewport.x);
    }
}

// ---- Textures and vertices ------------------------------------------------------------------------------------------

/// A sampler's states as one number: the places of its parts.
constexpr uint32_t ADDRESS_V = 3, LEVELS = 6, MINIFICATION = 8, MAGNIFICATION = 10;

/// Without levels, the filter for magnification serves for both: Mesa's software renderer would find out for each pixel
/// which one counts, and that takes as long as filtering.
static GLuint createSampler(uint32_t states)
{
    static constexpr GLint ADDRESSES[] = {GL_REPEAT, GL_REPEAT, GL_MIRRORED_REPEAT, GL_CLAMP_TO_EDGE,
                                          GL_CLAMP_TO_BORDER};
    static constexpr GLint MINIFICATIONS[][3] = {
        {GL_NEAREST, GL_NEAREST_MIPMAP_NEAREST, GL_NEAREST_MIPMAP_LINEAR},
        {GL_LINEAR, GL_LINEAR_MIPMAP_NEAREST, GL_LINEAR_MIPMAP_LINEAR},
    };
    // The magnification needs no mask, being the topmost part. The table lookups below need parts
    // within the caps of DescribeSampler.
    const uint32_t levels = states >> LEVELS & 3, magnification = states >> MAGNIFICATION;
    // With no levels (0) the given minification filter is not used.
    const uint32_t minification = levels ? states >> MINIFICATION & 3 : magnification;
    GLuint sampler;
    glCreateSamplers(1, &sampler);
    glSamplerParameteri(sampler, GL_TEXTURE_WRAP_S, ADDRESSES[states & 7]);
    glSamplerParameteri(sampler, GL_TEXTURE_WRAP_T, ADDRESSES[states >> ADDRESS_V & 7]);
    glSamplerParameteri(sampler, GL_TEXTURE_MAG_FILTER, magnification >= D3DTEXF_LINEAR ? GL_LINEAR : GL_NEAREST);
    // Anisotropic filtering counts as linear. Linear with D3DTEXF_LINEAR between levels (2) gives
    // GL_LINEAR_MIPMAP_LINEAR.
    glSamplerParameteri(sampler, GL_TEXTURE_MIN_FILTER, MINIFICATIONS[minification >= D3DTEXF_LINEAR][levels]);
    return sampler;
}

uint32_t DEVICE::GetSampler(uint32_t states)
{
    // A reference into the array, so a new sampler is stored by the assignment below. Samplers are
    // shared by all stages with equal states.
    uint32_t& sampler = m_samplers[states];
    if (!sampler)
        sampler = createSampler(states);
    return sampler;
}

uint32_t DEVICE::DescribeSampler(UINT stage) const
{
    const auto& states = m_state.samplers[stage];
    const DWORD addressU = std::min<DWORD>(states[D3DSAMP_ADDRESSU], D3DTADDRESS_BORDER);
    const DWORD addressV = std::min<DWORD>(states[D3DSAMP_ADDRESSV], D3DTADDRESS_BORDER);
    const DWORD magnification = std::min<DWORD>(states[D3DSAMP_MAGFILTER], D3DTEXF_ANISOTROPIC);
    const DWORD minification = std::min<DWORD>(states[D3DSAMP_MINFILTER], D3DTEXF_ANISOTROPIC);
    const DWORD levels = std::min<DWORD>(states[D3DSAMP_MIPFILTER], D3DTEXF_LINEAR);
    // Wrapping both ways with linear filters throughout gives 1 + 8 + 128 + 512 + 2048 = 2697. All
    // parts at their caps give 4004, which is still inside m_samplers.
    return addressU | addressV << ADDRESS_V | levels << LEVELS | minification << MINIFICATION |
           magnification << MAGNIFICATION;
}

void DEVICE::ApplyTextures()
{
    for (UINT stage = 0; stage < STAGE_COUNT; ++stage) {
        if (!m_state.textures[stage])
            continue;
        const GPU_OBJECT texture = m_state.textures[stage]->Prepare();
        // Prepare is called for each texture that is set, but OpenGL only hears of an object with
        // another serial number.
        if (update(&m_card.textures[stage], texture.serial))
            glBindTextureUnit(stage, texture.name);
        const uint32_t sampler = GetSampler(DescribeSampler(stage));
        if (update(&m_card.samplers[stage], sampler))
            glBindSampler(stage, sampler);
    }
}

/// OpenGL cannot read the picture that it draws into, so the program reads how it was before this draw.
void DEVICE::ApplyReadTarget()
{
    PICTURE& target = m_state.target->GetPicture();
    for (UINT stage = 0; stage < STAGE_COUNT; ++stage) {
        // The key decides whether the stage is read at all; a target that is merely still set as a
        // texture costs no copy.
        if (m_state.textures[stage] != &target || m_programKey.pixel.samples[stage].texture == TEXTURE_NONE)
            continue;
        glBindTextureUnit(stage, target.Copy().name);
        // The copy is bound without a record. The unknown value and the change bit make the next
        // draw bind the real texture again, in case it is no longer the target.
        m_card.textures[stage] = CARD_STATE::UNKNOWN;
        m_changes |= CHANGE_TEXTURES;
    }
}

void DEVICE::ApplyLayout()
{
    if (m_card.layout != m_state.layout)
        m_state.layout->Bind();
    m_card.layout = m_state.layout;
}

/// False when a stream is missing.
bool DEVICE::ApplyVertices()
{
    // Before the loop, so that the streams and indices bound below go with a layout that OpenGL
    // already has.
    ApplyLayout();
    VERTEX_LAYOUT& layout = *m_state.layout;
    for (UINT stream = 0; stream < STREAM_COUNT; ++stream) {
        if (!(layout.GetStreams() & 1u << stream))
            continue;
        const DEVICE_STATE::STREAM& source = m_state.streams[stream];
        // The change bit stays set after this, so the next draw tries again with whatever is set
        // by then.
        if (!source.buffer)
            return false;
        layout.BindStream(stream, {source.buffer->Prepare(), source.offset, source.stride});
    }
    if (m_state.indices)
        layout.BindIndices(m_state.indices->Prepare());
    return true;
}

// ---- All of it ------------------------------------------------------------------------------------------------------

/// Everything but the vertices.
void DEVICE::Prepare()
{
    // The plain load keeps the usual draw cheap; the exchange runs only when there is news. A
    // writing that is noted after the exchange sets the flag again and counts for the next draw.
    if (m_isWritten.load(std::memory_order_relaxed) && m_isWritten.exchange(false, std::memory_order_acquire))
        m_changes |= CHANGE_TEXTURES | CHANGE_VERTICES;

    static constexpr struct { CHANGE change; void (DEVICE::*apply)(); } STEPS[] = {
        {CHANGE_TARGET, &DEVICE::ApplyTarget},     {CHANGE_PROGRAM, &DEVICE::ApplyProgram},
        {CHANGE_VIEWPORT, &DEVICE::ApplyViewport}, {CHANGE_DEPTH, &DEVICE::ApplyDepth},
        {CHANGE_BLENDING, &DEVICE::ApplyBlending}, {CHANGE_SURFACES, &DEVICE::ApplySurfaces},
        {CHANGE_WRITE_MASK, &DEVICE::ApplyWriteMask}, {CHANGE_TEXTURES, &DEVICE::ApplyTextures},
        {CHANGE_SCISSOR, &DEVICE::ApplyScissor},
    };
    // Noted before the loop lowers the bits, and added up over draws until NoteDraw takes it.
    m_isNewKind |= (m_changes & CHANGES_OF_KIND) != 0;
    // The order matters: the program comes before the viewport because it can raise that bit. For
    // the same reason m_changes is looked at anew for each step.
    for (const auto& [change, apply] : STEPS) {
        if (m_changes & change) {
            (this->*apply)();
            m_changes &= ~change;
        }
    }
    // Runs for each draw, changed or not, since the one before may have altered the target. It
    // comes after the textures, which would otherwise replace the copy.
    ApplyReadTarget();
    ApplyValues();
}

bool DEVICE::PrepareWithVertices()
{
    // Checked first, because describing fixed vertex functions looks into the layout.
    if (!m_state.layout)
        return false;
    Prepare();
    if (m_changes & CHANGE_VERTICES && !ApplyVertices())
        return false;
    m_changes &= ~CHANGE_VERTICES;
    return true;
}

struct PRIMITIVE {
    GLenum mode;
    UINT perPrimitive, more;  ///< How many vertices it takes.
};
static const PRIMITIVE* findPrimitive(D3DPRIMITIVETYPE type)
{
    static constexpr PRIMITIVE PRIMITIVES[] = {
        {GL_POINTS, 1, 0}, {GL_LINES, 2, 0}, {GL_LINE_STRIP, 1, 1}, {GL_TRIANGLES, 3, 0}, {GL_TRIANGLE_STRIP, 1, 2},
    };
    // Type 0 wraps round to a huge row, and D3DPT_TRIANGLEFAN (6) gives row 5, one past the end.
    // Both are refused.
    const UINT row = type - D3DPT_POINTLIST;
    return row < std::size(PRIMITIVES) ? &PRIMITIVES[row] : nullptr;
}

// ---- Kinds of draws -------------------------------------------------------------------------------------------------

/// What the next draw is like. The graphics card knows all but its vertices.
DRAW_KIND DEVICE::DescribeDraw(GLenum primitive) const
{
    // Reads from m_card and m_programKey, so it is right only after Prepare. Of the target and the
    // depth surface only the format counts, not the size.
    DRAW_KIND kind = {.program = m_programKey,
                      .primitive = primitive,
                      .depth = m_card.depth,
                      .blending = m_card.blending,
                      .surfaces = m_card.surfaces,
                      .writeMask = m_card.writeMask,
                      .target = m_state.target->GetPicture().GetTraits() & TRAIT_FORMAT,
                      .depthTarget = m_state.depth ? m_state.depth->GetPicture().GetTraits() & TRAIT_FORMAT : 0};
    for (UINT stage = 0; stage < STAGE_COUNT; ++stage) {
        if (m_programKey.pixel.samples[stage].texture == TEXTURE_NONE)
            continue;
        kind.textures[stage] = m_state.textures[stage]->GetTraits();
        kind.samplers[stage] = DescribeSampler(stage);
    }
    m_state.layout->Describe(kind.elements, kind.strides);
    return kind;
}

void DEVICE::NoteDraw(GLenum primitive)
{
    // Without a list the flag is left alone, so a kind that came up earlier is still new when a
    // list is set.
    if (m_draws && std::exchange(m_isNewKind, false))
        m_draws->Note(DescribeDraw(primitive));
}

void DEVICE::SetDrawList(const char* lines)
{
    m_draws = std::make_unique<DRAWS>(m_programs, lines);
}

/// Clears what the scissor leaves. Software renderers do that by draws of their own, which differ by the states set here.
static void clearPart(DWORD flags, const ROW& colour, GLfloat depth, GLint stencil)
{
    // These states are changed without telling m_card. Each caller has to mark them afterwards.
    glDisable(GL_DEPTH_CLAMP);
    glColorMask(GL_TRUE, GL_TRUE, GL_TRUE, GL_TRUE);
    glDepthMask(GL_TRUE);
    constexpr DWORD DEPTH_AND_STENCIL = D3DCLEAR_ZBUFFER | D3DCLEAR_STENCIL;
    if (flags & D3DCLEAR_TARGET)
        glClearBufferfv(GL_COLOR, 0, &colour.x);
    // Depth and stencil often share one picture, so both are cleared in one call when both are
    // asked for.
    if ((flags & DEPTH_AND_STENCIL) == DEPTH_AND_STENCIL)
        glClearBufferfi(GL_DEPTH_STENCIL, 0, depth, stencil);
    else if (flags & D3DCLEAR_ZBUFFER)
        glClearBufferfv(GL_DEPTH, 0, &depth);
    else if (flags & D3DCLEAR_STENCIL)
        glClearBufferiv(GL_STENCIL, 0, &stencil);
}

/// Nothing passes an empty scissor rectangle, but the driver prepares everything.
bool DEVICE::MakeNextDraw()
{
    const std::optional<DRAW_KIND> kind = m_draws ? m_draws->Take() : std::nullopt;
    if (!kind)
        return false;
    constexpr GLsizei LONGEST_VERTEX = 256, VERTICES = 3;
    // A deque, since adding to it leaves the earlier pictures where they are. They have to live
    // until the draw and the clearing are done.
    std::deque<PICTURE> pictures;
    const auto makePicture = [&](uint32_t traits) {
        // Traits of 0 stand for no picture; the name 0 then detaches or unbinds.
        return traits ? PICTURE::AddSample(pictures, traits, m_isSoftware).Prepare().name : 0;
    };
    GLuint framebuffer;
    glCreateFramebuffers(1, &framebuffer);
    glNamedFramebufferTexture(framebuffer, GL_COLOR_ATTACHMENT0, makePicture(kind->target), 0);
    const GLuint depth = makePicture(kind->depthTarget);
    glNamedFramebufferTexture(framebuffer, GL_DEPTH_ATTACHMENT, depth, 0);
    // The depth picture is the last one made at this point. This line would look at another
    // picture if the textures came first.
    if (depth && pictures.back().HasStencil())
        glNamedFramebufferTexture(framebuffer, GL_STENCIL_ATTACHMENT, depth, 0);
    glBindFramebuffer(GL_DRAW_FRAMEBUFFER, framebuffer);
    for (UINT stage = 0; stage < STAGE_COUNT; ++stage) {
        glBindTextureUnit(stage, makePicture(kind->textures[stage]));
        glBindSampler(stage, GetSampler(kind->samplers[stage]));
    }

    glUseProgram(m_programs.Find(kind->program).name);
    enable(GL_DEPTH_CLAMP, kind->program.vertex.isTransformed);
    tellDepth(kind->depth);
    tellBlending(kind->blending);
    tellSurfaces(kind->surfaces);
    tellWriteMask(kind->writeMask);

    VERTEX_LAYOUT layout(kind->elements.data());
    layout.Bind();
    // No contents are given, as nothing gets drawn anyway. The 768 bytes hold three vertices for
    // any stride up to 256.
    glNamedBufferData(m_passingVertices.name, VERTICES * LONGEST_VERTEX, nullptr, GL_STREAM_DRAW);
    for (UINT stream = 0; stream < STREAM_COUNT; ++stream)
        if (layout.GetStreams() & 1u << stream)
            layout.BindStream(stream, {m_passingVertices, 0, kind->strides[stream]});
    glEnable(GL_SCISSOR_TEST);
    glScissor(0, 0, 0, 0);
    glDrawArrays(kind->primitive, 0, VERTICES);
    // One pixel lets the clearing happen, so what the driver needs for that is prepared as well.
    glScissor(0, 0, 1, 1);
    clearPart(D3DCLEAR_TARGET | (depth ? D3DCLEAR_ZBUFFER | D3DCLEAR_STENCIL : 0), {}, 1, 0);
    glDeleteFramebuffers(1, &framebuffer);
    // Nearly everything above went past m_card, and the local layout and framebuffer are about to
    // be gone, so nothing in the record may be used again.
    TellAll();
    return true;
}

// ---- Drawing --------------------------------------------------------------------------------------------------------

/// The software renderer fills triangles on other threads, but only once it has been told that there are some.
void DEVICE::PassOn(UINT primitives)
{
    constexpr UINT ENOUGH = 6000;
    if (!m_isSoftware)
        return;
    // After a flush, 4000 primitives leave 2000 to go; a draw of 2500 then flushes and starts
    // again from 6000. What was over is not carried on.
    if (primitives < m_primitivesToPassOn) {
        m_primitivesToPassOn -= primitives;
        return;
    }
    glFlush();
    m_primitivesToPassOn = ENOUGH;
}

/// What is drawn by now gets done while the program does other things.
HRESULT DEVICE::EndScene()
{
    glFlush();
    return D3D_OK;
}

HRESULT DEVICE::DrawPrimitive(D3DPRIMITIVETYPE type, UINT firstVertex, UINT count)
{
    Record("DrawPrimitive", firstVertex, type, count);
    const PRIMITIVE* const primitive = findPrimitive(type);
    // A lost device draws nothing and reports success, even for a type that would be refused
    // otherwise. The call has been recorded by then.
    if (m_loss != LOSS::NONE || DRIVE_isBlind())
        return D3D_OK;
    // A count of 0 is caught here because a strip would still get its extra vertices below.
    if (!primitive || !count || !PrepareWithVertices())
        return D3DERR_INVALIDCALL;
    NoteDraw(primitive->mode);
    // Ten triangles take 30 vertices as a list and 12 as a strip.
    glDrawArrays(primitive->mode, firstVertex, count * primitive->perPrimitive + primitive->more);
    PassOn(count);
    return D3D_OK;
}

HRESULT DEVICE::DrawIndexedPrimitive(D3DPRIMITIVETYPE type, int baseVertex, UINT, UINT, UINT firstIndex, UINT count)
{
    Record("DrawIndexedPrimitive", firstIndex, type, count);
    const PRIMITIVE* const primitive = findPrimitive(type);
    if (m_loss != LOSS::NONE || DRIVE_isBlind())
        return D3D_OK;
    if (!primitive || !count || !m_state.indices || !PrepareWithVertices())
        return D3DERR_INVALIDCALL;
    NoteDraw(primitive->mode);
    // Indices have 16 bits and the start is given in bytes, so index 300 lies at 600. It is
    // widened before it is multiplied, and baseVertex is added to each index by OpenGL.
    glDrawElementsBaseVertex(primitive->mode, count * primitive->perPrimitive + primitive->more, GL_UNSIGNED_SHORT,
                             reinterpret_cast<const void*>(uintptr_t{firstIndex} * sizeof(WORD)), baseVertex);
    PassOn(count);
    return D3D_OK;
}

HRESULT DEVICE::DrawPrimitiveUP(D3DPRIMITIVETYPE type, UINT count, const void* vertices, UINT stride)
{
    Record("DrawPrimitiveUP", stride, type, count);
    const PRIMITIVE* const primitive = findPrimitive(type);
    if (m_loss != LOSS::NONE || DRIVE_isBlind())
        return D3D_OK;
    // GetStreams has a bit for each stream, so 1 means stream 0 and no other: there is only one
    // array to feed it from.
    if (!primitive || !count || !m_state.layout || m_state.layout->GetStreams() != 1)
        return D3DERR_INVALIDCALL;
    Prepare();
    // Only the layout, not ApplyVertices: the buffers that are set do not matter here and may be
    // missing.
    ApplyLayout();
    const GLsizei vertexCount = count * primitive->perPrimitive + primitive->more;
    // Gives the buffer new storage each time, so earlier draws that are still waiting keep their
    // own vertices.
    glNamedBufferData(m_passingVertices.name, GLsizeiptr{vertexCount} * stride, vertices, GL_STREAM_DRAW);
    m_state.layout->BindStream(0, {m_passingVertices, 0, stride});
    NoteDraw(primitive->mode);
    glDrawArrays(primitive->mode, 0, vertexCount);
    // The stream that was set stays set: the next draw binds it again.
    m_changes |= CHANGE_VERTICES;
    return D3D_OK;
}

/// Write masks do not count, but nothing outside the viewport is touched.
HRESULT DEVICE::Clear(DWORD count, const void*, DWORD flags, D3DCOLOR colour, float depth, DWORD stencil)
{
    Record("Clear", 0, flags, colour);
    if (m_loss != LOSS::NONE || DRIVE_isBlind())
        return D3D_OK;
    // A list of rectangles is not supported. Depth or stencil without a depth surface fails as a
    // whole, before the colour is touched.
    if (count || (flags & (D3DCLEAR_ZBUFFER | D3DCLEAR_STENCIL) && !m_state.depth))
        return D3DERR_INVALIDCALL;
    // Called directly, since a clear needs the target but none of the other steps. The change bit
    // stays, and the next draw then finds the framebuffer bound.
    ApplyTarget();
    const D3DVIEWPORT9& viewport = m_state.viewport;
    glEnable(GL_SCISSOR_TEST);
    // OpenGL clears regardless of the viewport, so the scissor has to keep it inside. The
    // program's own scissor rectangle plays no part.
    glScissor(viewport.X, viewport.Y, viewport.Width, viewport.Height);
    clearPart(flags, asRow(colour), depth, static_cast<GLint>(stencil));
    glDisable(GL_SCISSOR_TEST);
    m_card.writeMask = m_card.depth = CARD_STATE::UNKNOWN;
    // The scissor is restored by its own step and depth clamping by that of the viewport. The
    // write mask and depth states also need their records spoilt, or update would find nothing
    // new.
    m_changes |= CHANGE_WRITE_MASK | CHANGE_DEPTH | CHANGE_SCISSOR | CHANGE_VIEWPORT;
    return D3D_OK;
}

}  // namespace direct3d
