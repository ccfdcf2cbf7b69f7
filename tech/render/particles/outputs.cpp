// Operators that draw the particles, each in one immediate batch. SETRENDERSTATES stands before them in an effect file.
#include <algorithm>
#include <cstring>
#include <limits>

#include "render/cameras/cameras.h"
#include "render/contexts/contexts.h"
#include "render/drawing/drawing.h"
#include "render/immediate/immediate.h"
#include "render/particles/operators.h"
#include "render/textures/textures.h"

namespace {

// ---- How they are drawn ---------------------------------------------------------------------------------------------

constexpr INIFILE_ENUM BLEND_WORDS[] = {{"ALPHA", VQ_BLEND_ALPHA},
                                        {"SATURATION",  VQ_BLEND_SATURATION},
                                        {"ADD",         VQ_BLEND_ADD},
                                        {"SUBTRACT",    VQ_BLEND_SUBTRACT},
                                        {"MULTIPLY",    VQ_BLEND_MULTIPLY},
                                        {"MULTIPLYADD", VQ_BLEND_MULTIPLYADD},
                                        {nullptr, 0}};
// VQPE_getWord walks such a table until it meets the null name, so that entry has to stay last.
constexpr INIFILE_ENUM CULL_WORDS[] = {{"NONE", VQ_CULL_NONE}, {"CW", VQ_CULL_CW}, {"CCW", VQ_CULL_CCW}, {nullptr, 0}};
constexpr INIFILE_ENUM ADDRESS_WORDS[] = {{"WRAP", VQ_ADDRESS_WRAP}, {"CLAMP", VQ_ADDRESS_CLAMP}, {nullptr, 0}};

/// A texture that copies of an operator share.
class TEXTURE_REFERENCE
{
public:
    TEXTURE_REFERENCE() = default;
    // VQPE_make copies an operator through its implicit copy constructor, which ends up here. The
    // copy takes a reference of its own, because its destructor will give one back.
    TEXTURE_REFERENCE(const TEXTURE_REFERENCE& other) : m_texture(other.m_texture)
    {
        VQ_TEXTURE_addReference(m_texture);
    }
    // An assignment would overwrite m_texture without giving back the reference it stands for.
    TEXTURE_REFERENCE& operator=(const TEXTURE_REFERENCE&) = delete;
    ~TEXTURE_REFERENCE()
    {
        // An operator that named no texture, or only the back buffer, has nothing to give back.
        if (m_texture)
            VQ_DB_deleteTexture(m_texture);
    }
    void Load(const char* name) { m_texture = VQ_DB_getTexture(name); }
    VQ_Texture* Get() const { return m_texture; }

private:
    VQ_Texture* m_texture = nullptr;
};

/// SETRENDERSTATES texture:NAME context:NAME blend:WORD cull:cw priority:256 ztest:1 zwrite:0 alphatest:0
///                 alphathreshold:128 fog:0 lighting:0 clampumode:wrap clampvmode:wrap
/// The texture "backbuffer" shows what is behind the particles.
class STATE_SETTER : public VQPE_OPERATOR
{
public:
    // A keyword that the line lacks leaves its member alone, so the initialisers at the end of the
    // class are the defaults.
    void Read(const INIFILE_LINE_DATA& items) override
    {
        ReadTexture(items);
        ReadContext(items);
        VQPE_getWord(items, "BLEND:", BLEND_WORDS, &m_blend);
        VQPE_getWord(items, "CULL:", CULL_WORDS, &m_cull);
        // VQPE_getInt stores an int32_t, so the byte goes through a local that starts with the
        // present value. Only the low eight bits return to it: 255 is the highest threshold, and
        // 300 would end as 44.
        int32_t alphaRef = m_alphaRef;
        VQPE_getInt(items, "ALPHATHRESHOLD:", &alphaRef);
        m_alphaRef = static_cast<uint8_t>(alphaRef);
        // The ends are reserved.
        VQPE_getInt(items, "PRIORITY:", &m_priority);
        m_priority = std::clamp(m_priority, VQ_MATERIAL_PRIORITY_DRAWFIRST + 1, VQ_MATERIAL_PRIORITY_DRAWLAST - 1);
        ReadBit(items, "ZTEST:", m_zTest);
        ReadBit(items, "ZWRITE:", m_zWrite);
        ReadBit(items, "ALPHATEST:", m_alphaTest);
        ReadBit(items, "FOG:", m_fog);
        ReadBit(items, "LIGHTING:", m_lighting);
        ReadAddress(items, "CLAMPU:", "CLAMPUMODE:", m_addressU);
        ReadAddress(items, "CLAMPV:", "CLAMPVMODE:", m_addressV);
    }

    void Process(VQPE_SYSTEM& system) override
    {
        // The reset comes before the settings, which it would otherwise undo. The drawing
        // operators below set no render states themselves; they rely on what is left here.
        VQ_CONTEXT_select(m_contextId);
        VQ_RS_reset();
        VQ_RS_setZTest(m_zTest);
        VQ_RS_setZWrite(m_zWrite);
        m_alphaTest ? VQ_RS_alphaTestOn() : VQ_RS_alphaTestOff();
        VQ_RS_setAlphaRef(m_alphaRef);
        VQ_RS_setCullMode(m_cull);
        VQ_RS_setBlendMode(m_blend);
        m_lighting ? VQ_RS_lightingOn() : VQ_RS_lightingOff();
        VQ_RS_setFog(m_fog);
        // The back buffer is looked up again in each pass and not kept, as it belongs to the frame
        // and not to this operator.
        VQ_RS_setTexture(0, m_isBackBuffer ? g_frame.backBuffer : m_texture.Get());
        VQ_RS_setTexAddressU(0, m_addressU);
        VQ_RS_setTexAddressV(0, m_addressV);
        VQ_RS_setTexBlend(0, m_isBackBuffer ? BACK_BUFFER_BLEND : VQ_TEX_BLEND_MODULATE);
        // This and the flag below are messages to the drawing operators that run later in the
        // pass: the priority goes into their batches, and VQPE_SCREEN_UVS makes SCREEN compute
        // coordinates. The flag is cleared as well as set, so that a setter with an ordinary
        // texture ends what an earlier one asked for.
        system.renderPriority = m_priority;
        system.flags = m_isBackBuffer ? system.flags | VQPE_SCREEN_UVS : system.flags & ~VQPE_SCREEN_UVS;
    }

private:
    static constexpr int32_t BACK_BUFFER_BLEND = 7;

    void ReadTexture(const INIFILE_LINE_DATA& items)
    {
        const char* name;
        if (!VQPE_getString(items, "TEXTURE:", &name))
            return;
        // The comparison is exact and in capitals. For the back buffer no texture is loaded, so
        // there is no reference to give back for it.
        m_isBackBuffer = std::strcmp(name, "BACKBUFFER") == 0;
        if (!m_isBackBuffer)
            m_texture.Load(name);
    }

    void ReadContext(const INIFILE_LINE_DATA& items)
    {
        const char* name;
        const VQ_CONTEXT* context = VQPE_getString(items, "CONTEXT:", &name) ? VQ_CONTEXT_findByName(name) : nullptr;
        // A context that is not found leaves the number as it was, 0 by default.
        if (context)
            m_contextId = context->id;
    }

    static void ReadBit(const INIFILE_LINE_DATA& items, const char* keyword, bool& state)
    {
        int32_t number;
        // Only the lowest bit counts, so 2 means off and 3 means on.
        if (VQPE_getInt(items, keyword, &number))
            state = number & 1;
    }

    static void ReadAddress(const INIFILE_LINE_DATA& items, const char* presence, const char* keyword, uint32_t& mode)
    {
        const char* text;
        // The short keyword means clamping by being there at all, even as "clampu:0". The long one
        // is read second, so "clampumode:wrap" on the same line wins.
        if (VQPE_getString(items, presence, &text))
            mode = VQ_ADDRESS_CLAMP;
        VQPE_getWord(items, keyword, ADDRESS_WORDS, &mode);
    }

    uint32_t m_contextId = 0;
    TEXTURE_REFERENCE m_texture;
    bool m_isBackBuffer = false;
    bool m_zTest = true, m_zWrite = false, m_alphaTest = false, m_fog = false, m_lighting = false;
    uint8_t m_alphaRef = 128;
    int32_t m_priority = 256;
    uint32_t m_blend = VQ_BLEND_OFF, m_cull = VQ_CULL_CW;
    uint32_t m_addressU = VQ_ADDRESS_WRAP, m_addressV = VQ_ADDRESS_WRAP;
};

// ---- Vertices -------------------------------------------------------------------------------------------------------

struct UV { float u, v; };

D3DCOLOR packColour(const VEC4& colour)
{
    // Channels run from 0 to 255 and fractions are cut off. The mask keeps a channel from spilling
    // into its neighbour, but it does not clamp: 256 would come out as 0.
    const auto pack = [](float channel) { return static_cast<uint32_t>(VQPE_toInt(channel)) & 0xFF; };
    // D3DCOLOR has alpha on top, then red, green and blue, while the vector has alpha last:
    // (255,128,0,255) becomes 0xFFFF8000.
    return pack(colour.w) << 24 | pack(colour.x) << 16 | pack(colour.y) << 8 | pack(colour.z);
}

VEC4 getColour(const VQPE_SLOTS& slots, uint32_t slot)
{
    return {slots.colour[0][slot], slots.colour[1][slot], slots.colour[2][slot], slots.colour[3][slot]};
}

float getScale(const VQPE_SLOTS& slots, uint32_t slot)
{
    // The stream of scales exists only when some operator asks for it. The table below does not,
    // so a missing one has to count as 1.
    return slots.scale ? slots.scale[slot] : 1;
}

VQ_IMMEDIATE_VERTEX makeVertex(const VEC3& position, D3DCOLOR colour, const UV& uv)
{
    return {position, colour, uv.u, uv.v};
}

/// Two triangles, from corner to corner around the square.
void addSquare(const VQ_IMMEDIATE_VERTEX& a, const VQ_IMMEDIATE_VERTEX& b, const VQ_IMMEDIATE_VERTEX& c,
               const VQ_IMMEDIATE_VERTEX& d)
{
    // The triangles are a-b-c and c-d-a and share the edge from a to c. The corners have to come
    // in order around the square, or the triangles would overlap. These six vertices are the 6
    // that callers pass to drawEach.
    VQ_IMMEDIATE_vertices(a, b, c, c, d, a);
}

bool beginBatch(uint32_t kind, uint64_t vertices, int32_t priority, VQ_Camera* camera)
{
    // The callers multiply in 64 bits, and a batch whose count does not fit in 32 is refused here
    // instead of being started with a wrapped count. After false no batch is open, so callers
    // return without VQ_IMMEDIATE_end.
    return vertices <= std::numeric_limits<uint32_t>::max() &&
           VQ_IMMEDIATE_beginTemporary(kind, false, static_cast<uint32_t>(vertices), 1, nullptr, priority, 0, camera,
                                       false);
}

/// Finds the texture coordinates with which particles show what is behind them.
class SCREEN
{
public:
    explicit SCREEN(const VQPE_SYSTEM& system) : m_isWanted(system.flags & VQPE_SCREEN_UVS)
    {
        // The matrix stays unset in this case, so Find must not be called directly; Choose makes
        // sure of that.
        if (!m_isWanted)
            return;
        // The view has to be brought up to date before it is multiplied. It stands before the
        // projection because points are row vectors here, as VQPE_transform shows.
        VQ_CAMERA_updateView(peEngine->camera);
        MTX_mul(&peEngine->camera->view, VQ_CAMERA_getProjectionMatrix(peEngine->camera), &m_matrix);
    }

    UV Find(const VEC3& point) const
    {
        const auto& m = m_matrix.m;
        const VEC3 seen = VQPE_transform(point, m_matrix);
        // VQPE_transform leaves out the fourth column, which gives the w of the perspective
        // division, so it is worked out here.
        const float w = point.x * m[0][3] + point.y * m[1][3] + point.z * m[2][3] + m[3][3];
        // After the division, x and y run from -1 to 1 across the screen, with y upwards, while
        // texture coordinates run from 0 to 1 with v downwards: 0.5 and 0.5 become u 0.75 and v
        // 0.25. For a w of 0, which cannot divide, the middle of the screen stands in.
        return w == 0 ? UV{0.5f, 0.5f} : UV{(seen.x / w + 1) / 2, 0.5f - seen.y / w / 2};
    }

    // Operators pass their ordinary coordinates and get them back unchanged unless the back buffer
    // is being drawn.
    UV Choose(const VEC3& point, const UV& uv) const { return m_isWanted ? Find(point) : uv; }

private:
    bool m_isWanted;
    MTX m_matrix;
};

/// Draws the same number of triangles for each live particle.
template<class DRAW>
void drawEach(const VQPE_SYSTEM& system, uint32_t verticesEach, int32_t priority, VQ_Camera* camera, DRAW draw)
{
    // The batch is opened for exactly this many vertices, so "draw" has to add verticesEach of
    // them in each call, no more and no fewer.
    if (!beginBatch(VQ_IMMEDIATE_TRIANGLE_LIST, uint64_t{system.liveCount} * verticesEach, priority, camera))
        return;
    const VQPE_SLOTS slots(system);
    // This counts down the particles the batch has room for. There can be more live slots than
    // liveCount says, since some are filled without being counted, and the loop must not draw
    // those as well. It also spares the walk over the empty slots after the last particle.
    uint32_t left = system.liveCount;
    for (uint32_t slot = 0; slot < slots.count && left; ++slot) {
        if (slots.IsLive(slot)) {
            draw(slots, slot);
            --left;
        }
    }
    VQ_IMMEDIATE_end();
}

// ---- One sprite a particle ------------------------------------------------------------------------------------------

/// RENDERBILLBOARDS size:0.1 rotspeed:0 randrot:1
/// Squares that face the camera.
class BILLBOARDS : public VQPE_OPERATOR
{
public:
    void Read(const INIFILE_LINE_DATA& items) override
    {
        VQPE_getInt(items, "RANDROT:", &m_isTurned);
        VQPE_getFloat(items, "SIZE:", &m_size);
        VQPE_getFloat(items, "ROTSPEED:", &m_turnSpeed);
    }

    void Process(VQPE_SYSTEM& system) override
    {
        const SCREEN screen(system);
        // Rows 0 and 1 of the camera's matrix are its right and up directions; squares spanned by
        // them face it.
        const VEC3 right = VQPE_getRow(peEngine->camera->matrix, 0), up = VQPE_getRow(peEngine->camera->matrix, 1);
        drawEach(system, 6, system.renderPriority, peEngine->camera, [&](const VQPE_SLOTS& slots, uint32_t slot) {
            float sine, cosine;
            // The angle grows with age. With m_isTurned the slot number is added to it, so
            // neighbours stand differently, yet a particle keeps its angle from frame to frame
            // without storing one.
            MATH_sinCos(m_turnSpeed * slots.age[slot] + (m_isTurned ? static_cast<float>(slot) : 0), &sine, &cosine);
            const float size = m_size * getScale(slots, slot);
            sine *= size;
            cosine *= size;
            // The two vectors are at right angles and lead from the middle to two corners, not to
            // edges. At angle 0 the corners lie above, right, below and left, so the size is half
            // a diagonal: 0.1 gives a square about 0.14 wide.
            const VEC3 a = right * sine + up * cosine, b = right * cosine - up * sine;
            const VEC3 p = slots.GetPosition(slot);
            const D3DCOLOR colour = packColour(getColour(slots, slot));
            const auto makeCorner = [&](const VEC3& point, const UV& uv) {
                return makeVertex(point, colour, screen.Choose(point, uv));
            };
            // Going a, b, -a, -b leads around the square, as addSquare needs it.
            addSquare(makeCorner(p + a, {1, 0}), makeCorner(p + b, {1, 1}), makeCorner(p - a, {0, 1}),
                      makeCorner(p - b, {0, 0}));
        });
    }

private:
    int32_t m_isTurned = 1;  ///< Each by an angle of its own.
    float m_size = 0.1f, m_turnSpeed = 0;
};

/// RENDERFLATQUAD size:10 rotspeed:0
/// Squares in the system's plane.
class FLAT_QUADS : public VQPE_OPERATOR
{
public:
    void Read(const INIFILE_LINE_DATA& items) override
    {
        VQPE_getFloat(items, "SIZE:", &m_size);
        VQPE_getFloat(items, "ROTSPEED:", &m_turnSpeed);
    }

    void Process(VQPE_SYSTEM& system) override
    {
        const VEC3 x = VQPE_getRow(system.link.world, 0), z = VQPE_getRow(system.link.world, 2);
        // No camera goes into this batch, because the squares take their directions from the
        // system's matrix and do not depend on the viewer.
        drawEach(system, 6, system.renderPriority, nullptr, [&](const VQPE_SLOTS& slots, uint32_t slot) {
            float sine, cosine;
            // The slot number is part of the angle in every case; there is no switch for it as in
            // BILLBOARDS.
            MATH_sinCos(m_turnSpeed * slots.age[slot] + static_cast<float>(slot), &sine, &cosine);
            const float size = m_size * getScale(slots, slot);
            const VEC3 across = VEC3{x.x * cosine - x.y * sine, x.x * sine + x.y * cosine, x.z} * size;
            // "down" gets its length from "across", so the size is not multiplied in again.
            // Corners are sums of both, which makes the size half an edge: with an unscaled
            // system, 10 gives squares 20 wide.
            const VEC3 down = cross(across, z), p = slots.GetPosition(slot);
            const D3DCOLOR colour = packColour(getColour(slots, slot));
            addSquare(makeVertex(p + across + down, colour, {1, 0}), makeVertex(p + across - down, colour, {1, 1}),
                      makeVertex(p - across - down, colour, {0, 1}), makeVertex(p - across + down, colour, {0, 0}));
        });
    }

private:
    float m_size = 10, m_turnSpeed = 0;
};

/// A flat shape that faces the camera with a tail against the particle's motion: size:10 power:1 zbias:0
class KITE : public VQPE_OPERATOR
{
public:
    void Read(const INIFILE_LINE_DATA& items) override
    {
        VQPE_getFloat(items, "SIZE:", &m_size);
        VQPE_getFloat(items, "POWER:", &m_power);
        VQPE_getFloat(items, "ZBIAS:", &m_depthBias);
    }

protected:
    // Going round, the order is front, sides[0], back, sides[1]. The centre is kept for shapes
    // that are drawn as a fan.
    struct SHAPE { VEC3 centre, front, sides[2], back; };

    SHAPE MakeShape(const VQPE_SLOTS& slots, uint32_t slot) const
    {
        const VEC3 forward = VQPE_getRow(peEngine->camera->matrix, 2), velocity = slots.GetVelocity(slot);
        // The particle's scale applies to the body and to the tail alike, but not to the depth
        // bias.
        const float scale = getScale(slots, slot), size = m_size * scale, power = m_power * scale;
        VEC3 direction;
        VEC3_normalise(&velocity, &direction);
        // The bias moves the whole shape along the camera's forward direction, which changes its
        // depth but hardly its place on the screen.
        const VEC3 centre = slots.GetPosition(slot) + forward * m_depthBias;
        // "aside" is at right angles to both the motion and the view, which turns the flat side to
        // the camera. It shrinks as the motion comes into line with the view and is zero when a
        // particle flies straight along it.
        const VEC3 ahead = direction * size, aside = cross(direction, forward) * size;
        // The tail is as long as the velocity times the power, plus the size: at size 10, power 1
        // and speed 5 the front lies 10 ahead of the centre and the back 15 behind it.
        return {centre, centre + ahead, {centre + aside, centre - aside}, centre - velocity * power - ahead};
    }

private:
    float m_size = 10, m_power = 1, m_depthBias = 0;
};

/// RENDERKITE
class PLAIN_KITES : public KITE
{
public:
    void Process(VQPE_SYSTEM& system) override
    {
        const SCREEN screen(system);
        drawEach(system, 6, system.renderPriority, peEngine->camera, [&](const VQPE_SLOTS& slots, uint32_t slot) {
            const SHAPE shape = MakeShape(slots, slot);
            const D3DCOLOR colour = packColour(getColour(slots, slot));
            const auto makeCorner = [&](const VEC3& point, const UV& uv) {
                return makeVertex(point, colour, screen.Choose(point, uv));
            };
            // Starting from a side puts the shared edge of the two triangles between the sides, so
            // one triangle is the head and the other the tail.
            addSquare(makeCorner(shape.sides[0], {1, 1}), makeCorner(shape.back, {0, 1}),
                      makeCorner(shape.sides[1], {0, 0}), makeCorner(shape.front, {1, 0}));
        });
    }
};

/// RENDERTOFFEE incolor:(255,255,255,255) outcolor:(255,255,255,0)
/// Kites whose middle and rim differ; what is behind them is dragged along.
class TOFFEES : public KITE
{
public:
    void Read(const INIFILE_LINE_DATA& items) override
    {
        // The base class has its own keywords on the same line. Without this call they would keep
        // their defaults, and VQPE_endLine would report them as unread.
        KITE::Read(items);
        VQPE_getVector4(items, "INCOLOR:", &m_inner);
        VQPE_getVector4(items, "OUTCOLOR:", &m_outer);
    }

    void Process(VQPE_SYSTEM& system) override
    {
        const SCREEN screen(system);
        // Twelve vertices make a fan of four triangles around the centre, which allows the middle
        // a colour of its own.
        drawEach(system, 12, system.renderPriority, peEngine->camera, [&](const VQPE_SLOTS& slots, uint32_t slot) {
            const SHAPE shape = MakeShape(slots, slot);
            const VEC4 colour = getColour(slots, slot);
            // The particle's colour tints both: its alpha of 128 leaves the default inner alpha at
            // 128, while the default outer alpha stays 0, so the rim fades out.
            const D3DCOLOR inner = packColour(multiply(m_inner, colour)), outer = packColour(multiply(m_outer, colour));
            // The middle takes the background from one velocity behind the centre, while the rim
            // takes it from where it lies itself. The faster the particle, the more the picture
            // between them is stretched; at rest it is not shifted. With an ordinary texture the
            // middle is simply (0.5, 0.5).
            const UV middle = screen.Choose(shape.centre - slots.GetVelocity(slot), {0.5f, 0.5f});
            const VEC3 points[] = {shape.front, shape.sides[0], shape.back, shape.sides[1]};
            constexpr UV UVS[] = {{0, 0}, {0, 1}, {1, 1}, {1, 0}};
            const auto makeRim = [&](int i) { return makeVertex(points[i], outer, screen.Choose(points[i], UVS[i])); };
            // The remainder closes the fan: the last triangle goes from point 3 back to point 0.
            for (int i = 0; i < 4; ++i)
                VQ_IMMEDIATE_vertices(makeVertex(shape.centre, inner, middle), makeRim(i), makeRim((i + 1) % 4));
        });
    }

private:
    static VEC4 multiply(const VEC4& a, const VEC4& b)
    {
        // Colours run from 0 to 255, so the product is divided by 255 to stay in that range: 255
        // times 128 gives 128 again.
        return {a.x * b.x / 255, a.y * b.y / 255, a.z * b.z / 255, a.w * b.w / 255};
    }

    VEC4 m_inner = {255, 255, 255, 255}, m_outer = {255, 255, 255, 0};
};

/// RENDERRAIN width:1 height:5 direction:(0,0,1) color:(255,255,255,255) uscale:1 vscale:1 uscroll:0 vscroll:0.3
///            ustride:0 vstride:0.2 position:(0,0,0) systemlink:0
///            fadecolor:(255,255,255,0) fadedistancenear:1 fadedistancemax:2 fadedistancefar:-1
/// Streaks that turn to the camera around their direction. With a far distance they have the fade colour nearer than
/// "near" and beyond "far" of the operator's place, and their own at "max".
class RAIN : public VQPE_PLACED_OPERATOR
{
public:
    void Read(const INIFILE_LINE_DATA& items) override
    {
        VQPE_getFloat(items, "WIDTH:", &m_width);
        VQPE_getFloat(items, "HEIGHT:", &m_height);
        VQPE_getFloat(items, "USCROLL:", &m_scroll.u);
        VQPE_getFloat(items, "VSCROLL:", &m_scroll.v);
        VQPE_getFloat(items, "USTRIDE:", &m_stride.u);
        VQPE_getFloat(items, "VSTRIDE:", &m_stride.v);
        VQPE_getFloat(items, "USCALE:", &m_scale.u);
        VQPE_getFloat(items, "VSCALE:", &m_scale.v);
        VQPE_getFloat(items, "FADEDISTANCENEAR:", &m_fadeNear);
        VQPE_getFloat(items, "FADEDISTANCEMAX:", &m_fadeMax);
        VQPE_getFloat(items, "FADEDISTANCEFAR:", &m_fadeFar);
        VQPE_getVector4(items, "COLOR:", &m_colour);
        VQPE_getVector4(items, "FADECOLOR:", &m_fadeColour);
        // The height is multiplied onto the direction later, so it has to have length 1. The
        // default already has, and is left alone when the line gives none.
        if (VQPE_getVector3(items, "DIRECTION:", &m_direction))
            VEC3_normalise(&m_direction, &m_direction);
        ReadPosition(items);
        ReadSystemLink(items);
    }

    void Process(VQPE_SYSTEM& system) override
    {
        const VEC3 source = VQPE_getRow(GetFrame(), 3), forward = VQPE_getRow(peEngine->camera->matrix, 2);
        // Halves, because a streak reaches this far to both sides of its particle. The cross
        // product turns the width towards the camera; as it is not normalised, streaks get
        // narrower the more the camera looks along them.
        const VEC3 across = cross(forward, m_direction) * (m_width / 2), along = m_direction * (m_height / 2);
        drawEach(system, 6, PRIORITY, peEngine->camera, [&](const VQPE_SLOTS& slots, uint32_t slot) {
            const VEC3 p = slots.GetPosition(slot), away = p - source;
            const float number = static_cast<float>(slot);
            // The stride gives each slot its own piece of the texture, so that streaks do not look
            // alike: with the default v stride of 0.2, slot 3 starts 0.6 further on than slot 0.
            // The scroll offset is common to all.
            const UV a = {number * m_stride.u + m_offset.u, number * m_stride.v + m_offset.v};
            const UV b = {a.u + m_scale.u, a.v + m_scale.v};
            // The colour depends on the distance from the operator's place and not on the
            // particle, which is why the table does not ask for the colour stream.
            const D3DCOLOR colour = packColour(ChooseColour(std::sqrt(dot(away, away))));
            addSquare(makeVertex(p - across - along, colour, a), makeVertex(p + across - along, colour, {b.u, a.v}),
                      makeVertex(p + across + along, colour, b), makeVertex(p - across + along, colour, {a.u, b.v}));
        });
        // The offset moves on after drawing, so the first pass shows the texture where the strides
        // alone put it.
        m_offset.u += m_scroll.u;
        m_offset.v += m_scroll.v;
    }

private:
    static constexpr int32_t PRIORITY = 256;

    static VEC4 mix(const VEC4& from, const VEC4& to, float t)
    {
        return {from.x + (to.x - from.x) * t, from.y + (to.y - from.y) * t, from.z + (to.z - from.z) * t,
                from.w + (to.w - from.w) * t};
    }

    VEC4 ChooseColour(float distance) const
    {
        // How far it is between two distances; a band without width is left behind at once.
        const auto getRatio = [&](float from, float to) {
            return to > from ? std::min((distance - from) / (to - from), 1.0f) : 1;
        };
        // The default of -1 switches fading off, and the other two distances then have no effect.
        if (m_fadeFar == -1)
            return m_colour;
        if (distance < m_fadeNear || distance > m_fadeFar)
            return m_fadeColour;
        // With near 1, max 2 and far 4, a distance of 1.5 is halfway from the fade colour to the
        // streak's own, 2 has its own in full, and 3 is halfway back.
        return distance < m_fadeMax ? mix(m_fadeColour, m_colour, getRatio(m_fadeNear, m_fadeMax))
                                    : mix(m_colour, m_fadeColour, getRatio(m_fadeMax, m_fadeFar));
    }

    float m_width = 1, m_height = 5;
    UV m_scroll = {0, 0.3f}, m_stride = {0, 0.2f}, m_scale = {1, 1}, m_offset = {0, 0};
    VEC3 m_direction = {0, 0, 1};
    VEC4 m_colour = {255, 255, 255, 255}, m_fadeColour = {255, 255, 255, 0};
    float m_fadeNear = 1, m_fadeMax = 2, m_fadeFar = -1;
};

// ---- One surface through all particles ------------------------------------------------------------------------------

/// RENDERSTRIP vtile:1
/// A band through the particles, from the youngest to the oldest.
class STRIP : public VQPE_OPERATOR
{
public:
    void Read(const INIFILE_LINE_DATA& items) override { VQPE_getFloat(items, "VTILE:", &m_tile); }

    void Process(VQPE_SYSTEM& system) override
    {
        constexpr uint32_t FEWEST = 4;
        // The minimum also protects the division below: a system with at least four live particles
        // has at least four slots, so slots.count - 2 is neither zero nor wrapped around.
        if (system.liveCount < FEWEST ||
            !beginBatch(VQ_IMMEDIATE_TRIANGLE_STRIP, system.liveCount, system.renderPriority, nullptr))
            return;
        const VQPE_SLOTS slots(system);
        const float step = m_tile / static_cast<float>(slots.count - 2) / 2;
        // The walk begins at the youngest particle and goes down through the slots, which yields
        // the order of age as long as slots are filled upwards, one after the other. "passed" ends
        // it after one round, even if fewer live slots turn up than were counted.
        uint32_t slot = system.youngestParticle, left = system.liveCount;
        for (uint32_t passed = 0; passed < slots.count && left; ++passed) {
            if (slots.IsLive(slot)) {
                // The lowest bit of the slot puts neighbours on opposite edges of the texture.
                // Both coordinates come from the slot and not from the place in the band, so the
                // texture stays with a particle while new ones are added in front of it.
                const UV uv = {static_cast<float>(slot & 1), static_cast<float>(slot / 2) * step};
                VQ_IMMEDIATE_vertices(makeVertex(slots.GetPosition(slot), packColour(getColour(slots, slot)), uv));
                --left;
            }
            // Below slot 0 the walk goes on at the top: with 100 slots, 0 is followed by 99.
            slot = (slot ? slot : slots.count) - 1;
        }
        VQ_IMMEDIATE_end();
    }

private:
    float m_tile = 1;
};

/// RENDERSTRIPSEGMENTS count:1 closed:0 utile:1 vtile:1 vscroll:0
/// A tube through rings of "count" particles, as RINGEMITTER makes them.
class TUBE : public VQPE_OPERATOR
{
public:
    void Read(const INIFILE_LINE_DATA& items) override
    {
        float closed;
        VQPE_getInt(items, "COUNT:", &m_perRing);
        VQPE_getFloat(items, "UTILE:", &m_tile.u);
        VQPE_getFloat(items, "VTILE:", &m_tile.v);
        VQPE_getFloat(items, "VSCROLL:", &m_scrollSpeed);
        // Only a value of exactly 1 closes the rings; any other number opens them.
        if (VQPE_getFloat(items, "CLOSED:", &closed))
            m_isClosed = closed == 1;
    }

    void Process(VQPE_SYSTEM& system) override
    {
        // The line can give zero or a negative count. Zero would divide by zero below, and a
        // negative one would turn into a huge unsigned number.
        if (m_perRing < 1)
            return;
        // An unfinished ring is left out: 25 particles at 8 to a ring make 3 rings, and so 2
        // strips between them.
        const uint32_t perRing = static_cast<uint32_t>(m_perRing), rings = system.liveCount / perRing;
        if (rings < 2)
            return;
        // The texture scrolls with time here. The offset belongs to the operator, so it carries
        // over from one pass to the next.
        m_offset -= GetTimeStep() * m_scrollSpeed;
        // A closed ring visits its first particle again, which costs one more pair, and the two
        // doubled vertices add 2. With 8 to a ring, closed, a strip has 2 * 9 + 2 = 20 vertices.
        // AddStrip has to add exactly as many; since the number is even, each strip starts with
        // the same winding.
        const uint64_t strips = rings - 1, verticesEach = 2 * (uint64_t{perRing} + m_isClosed) + 2;
        if (!beginBatch(VQ_IMMEDIATE_TRIANGLE_STRIP, strips * verticesEach, system.renderPriority, nullptr))
            return;
        const VQPE_SLOTS slots(system);
        for (uint32_t strip = 0; strip < strips; ++strip)
            AddStrip(slots, system.youngestParticle, strip, static_cast<float>(strips));
        VQ_IMMEDIATE_end();
    }

private:
    /// Between two rings. Its first and last vertex come twice, which hides the way to the next strip.
    void AddStrip(const VQPE_SLOTS& slots, uint32_t youngest, uint32_t strip, float strips) const
    {
        const uint32_t perRing = static_cast<uint32_t>(m_perRing), last = perRing - 1 + m_isClosed;
        // The whole tube gets m_tile.v of the texture, shared out evenly: with 2 strips and a tile
        // of 1, strip 1 runs from 0.5 to 1 before the offset is added. The bottom of one strip is
        // the top of the next, so no seam shows.
        const float top = static_cast<float>(strip) * m_tile.v / strips + m_offset, bottom = top + m_tile.v / strips;
        const auto add = [&](uint32_t older, const UV& uv) {
            // "older" counts back from the youngest particle and wraps at slot 0: with the
            // youngest in slot 3 of 100, the one 5 older is in slot 98. There is no check for live
            // slots, so the particles have to lie without gaps behind the youngest.
            const uint32_t slot = youngest >= older ? youngest - older : youngest + slots.count - older;
            // The stream exists when some operator asks for it, as UVPLANEPROJECT does. What it
            // stored then replaces the tiled coordinates, and tiling and scrolling no longer show.
            const UV stored = slots.uv[0] ? UV{slots.uv[0][slot], slots.uv[1][slot]} : uv;
            VQ_IMMEDIATE_vertices(makeVertex(slots.GetPosition(slot), packColour(getColour(slots, slot)), stored));
        };
        for (uint32_t i = 0; i <= last; ++i) {
            // A ring of one particle that is not closed has a "last" of 0, by which u could not be
            // divided.
            const float u = last ? static_cast<float>(i) * m_tile.u / static_cast<float>(last) : 0;
            // In a closed ring the last round wraps to the first particle, 8 % 8 = 0, but keeps
            // its own u, so the texture ends there instead of running backwards. "lower" is the
            // same place in the next older ring.
            const uint32_t upper = strip * perRing + i % perRing, lower = upper + perRing;
            // Upper and lower vertices take turns, as a triangle strip needs them.
            add(upper, {u, top});
            if (i == 0)
                add(upper, {u, top});
            add(lower, {u, bottom});
            if (i == last)
                add(lower, {u, bottom});
        }
    }

    int32_t m_perRing = 1;
    bool m_isClosed = false;
    UV m_tile = {1, 1};
    float m_scrollSpeed = 0, m_offset = 0;
};

/// UVPLANEPROJECT pos:(0,0,0) up:(0,0,0) dir:(0,0,0) width:1 height:1 matrix:0
/// Texture coordinates for a tube, projected onto its particles.
class PROJECTOR : public VQPE_PLACED_OPERATOR
{
public:
    void Read(const INIFILE_LINE_DATA& items) override
    {
        // These start at zero because a getter stores nothing when its keyword is missing, and all
        // three are used below in any case.
        VEC3 position = {}, up = {}, direction = {};
        VQPE_getVector3(items, "POS:", &position);
        VQPE_getVector3(items, "UP:", &up);
        VQPE_getVector3(items, "DIR:", &direction);
        VQPE_getFloat(items, "WIDTH:", &m_width);
        VQPE_getFloat(items, "HEIGHT:", &m_height);
        // The link goes by the name "matrix" on this line, so the usual keyword has no effect
        // here.
        ReadSystemLink(items, "MATRIX:");
        VEC3_normalise(&direction, &direction);
        VEC3_normalise(&up, &up);
        VEC3 across = cross(direction, up);
        VEC3_normalise(&across, &across);
        // The "up" of the line need not be at right angles to the direction. Taking it anew from
        // the other two makes the three axes perpendicular to each other.
        up = cross(across, direction);
        VEC3_normalise(&up, &up);
        // Both matrices are set because Process reads the world one directly, which has to be
        // right even when no parent ever updates it.
        m_link.local = m_link.world = {{{across.x, across.y, across.z, 0},
                                        {up.x, up.y, up.z, 0},
                                        {direction.x, direction.y, direction.z, 0},
                                        {position.x, position.y, position.z, 1}}};
    }

    void Process(VQPE_SYSTEM& system) override
    {
        const VQPE_SLOTS slots(system);
        slots.ForEachLive([&](uint32_t slot) {
            const VEC3 projected = VQPE_transform(slots.GetPosition(slot), m_link.world);
            // A width of 10 spreads the texture over 10 units, so an x of 5 gives a u of 0.5. A
            // width or height of 0 cannot divide and gives 0.
            slots.uv[0][slot] = m_width != 0 ? projected.x / m_width : 0;
            slots.uv[1][slot] = m_height != 0 ? projected.y / m_height : 0;
        });
    }

private:
    float m_width = 1, m_height = 1;
};

constexpr uint32_t LOOK = VQPE_LIFESPAN | VQPE_AGE | VQPE_POSITION | VQPE_COLOUR;
// UVPLANEPROJECT is the only row not marked as an output: it writes coordinates that
// RENDERSTRIPSEGMENTS reads, so it has to run before the drawing. SETRENDERSTATES draws nothing
// but is marked, which keeps it among the operators it prepares. The streams listed are those that
// Process uses without a check; scale and uv are tested for null where they are read.
constexpr VQPE_OPTYPE TYPES[] = {
    {"SETRENDERSTATES",     0,                                       VQPE_make<STATE_SETTER>, true},
    {"RENDERBILLBOARDS",    LOOK | VQPE_VELOCITY,                    VQPE_make<BILLBOARDS>,   true},
    {"RENDERFLATQUAD",      LOOK | VQPE_VELOCITY,                    VQPE_make<FLAT_QUADS>,   true},
    {"RENDERKITE",          LOOK | VQPE_VELOCITY,                    VQPE_make<PLAIN_KITES>,  true},
    {"RENDERTOFFEE",        LOOK | VQPE_VELOCITY,                    VQPE_make<TOFFEES>,      true},
    {"RENDERRAIN",          VQPE_LIFESPAN | VQPE_POSITION,           VQPE_make<RAIN>,         true},
    {"RENDERSTRIP",         LOOK,                                    VQPE_make<STRIP>,        true},
    {"RENDERSTRIPSEGMENTS", LOOK,                                    VQPE_make<TUBE>,         true},
    {"UVPLANEPROJECT",      VQPE_LIFESPAN | VQPE_POSITION | VQPE_UV, VQPE_make<PROJECTOR>},
};

}  // namespace

constinit const std::span<const VQPE_OPTYPE> VQPE_OUTPUTS = TYPES;
