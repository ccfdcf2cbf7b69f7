// Operators that draw a sprite for each particle.
#include <algorithm>

#include "render/cameras/cameras.h"
#include "render/particles/vertices.h"

namespace {

// Scale is not among the streams that the operators below ask for, so its array may be null. A
// factor of 1 then leaves the size from the effect file as it is.
float getScale(const VQPE_SLOTS& slots, uint32_t slot)
{
    return slots.scale ? slots.scale[slot] : 1;
}

// A corner in world space, with the texture coordinates it gets unless the system shows what is
// behind it.
struct CORNER { VEC3 point; VQPE_TEXCOORD uv; };

/// Finds the texture coordinates with which particles show what is behind them.
class SCREEN
{
public:
    SCREEN() = default;  ///< Never: the particles have coordinates of their own.
    // Builds the matrix once for a whole pass, so that each corner costs only a transformation.
    // Without the flag the camera is not touched and the matrix stays unset.
    explicit SCREEN(const VQPE_SYSTEM& system) : m_isWanted(system.flags & VQPE_SCREEN_UVS)
    {
        if (!m_isWanted)
            return;
        // Must come before the multiplication, which reads the camera's view matrix. The product
        // takes world points straight to clip space.
        VQ_CAMERA_updateView(peEngine->camera);
        MTX_mul(&peEngine->camera->view, VQ_CAMERA_getProjectionMatrix(peEngine->camera), &m_matrix);
    }

    VQPE_TEXCOORD Choose(const CORNER& corner) const { return m_isWanted ? Find(corner.point) : corner.uv; }
    /// Two triangles, from corner to corner around the square.
    void AddSquare(D3DCOLOR colour, const CORNER (&corners)[4]) const
    {
        // The corners must follow each other around the outline. They become the triangles 0, 1, 2
        // and 2, 3, 0, which share the edge from 0 to 2; those two vertices are made once and used
        // twice.
        const auto make = [&](int i) { return VQPE_makeVertex(corners[i].point, colour, Choose(corners[i])); };
        const VQ_IMMEDIATE_VERTEX first = make(0), third = make(2);
        VQ_IMMEDIATE_vertices(first, make(1), third, third, make(3), first);
    }

private:
    // Projects a world point and turns the result into texture coordinates: x from -1..1 becomes
    // 0..1, and y is flipped because v grows downwards. A point at x/w = 0.5, y/w = 0.5 gives
    // (0.75, 0.25).
    VQPE_TEXCOORD Find(const VEC3& point) const
    {
        const auto& m = m_matrix.m;
        const VEC3 seen = VQPE_transform(point, m_matrix);
        // The transformed point has only three components, so the fourth, by which perspective
        // divides, is worked out here from the matrix's last column.
        const float w = point.x * m[0][3] + point.y * m[1][3] + point.z * m[2][3] + m[3][3];
        // A point with w = 0 has no place on the screen; the middle stands in for it and the
        // division by zero is avoided.
        return w == 0 ? VQPE_TEXCOORD{0.5f, 0.5f} : VQPE_TEXCOORD{(seen.x / w + 1) / 2, 0.5f - seen.y / w / 2};
    }

    bool m_isWanted = false;
    // Set only when m_isWanted is true. Find reads it, so go through Choose, which checks that
    // first.
    MTX m_matrix;
};

/// Draws the same number of triangles for each live particle.
template<class DRAW>
void drawEach(const VQPE_SYSTEM& system, uint32_t verticesEach, int32_t priority, DRAW draw)
{
    // The product is taken in 64 bits so that a large particle count cannot wrap. When no batch
    // begins, nothing may be drawn and VQ_IMMEDIATE_end must not be called either.
    if (!VQPE_beginBatch(VQ_IMMEDIATE_TRIANGLE_LIST, uint64_t{system.liveCount} * verticesEach, priority))
        return;
    const VQPE_SLOTS slots(system);
    // The batch was announced for liveCount particles. Counting down keeps the loop from drawing
    // more than that, and ends it at the last live one instead of walking the remaining free
    // slots. Each call of draw must add exactly verticesEach vertices.
    uint32_t left = system.liveCount;
    for (uint32_t slot = 0; slot < slots.count && left; ++slot) {
        if (slots.IsLive(slot)) {
            draw(slots, slot);
            --left;
        }
    }
    VQ_IMMEDIATE_end();
}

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
        // The first two axes of the camera's matrix span the plane that all squares of this pass
        // lie in.
        const VEC3 right = MTX_getRow(peEngine->camera->matrix, 0), up = MTX_getRow(peEngine->camera->matrix, 1);
        drawEach(system, 6, system.renderPriority, [&](const VQPE_SLOTS& slots, uint32_t slot) {
            float sine, cosine;
            // The slot number itself is the starting angle, so it stays the same for as long as
            // the particle lives. The turn since then follows from the age, which makes ROTSPEED
            // an angle per thirtieth of a second.
            MATH_sinCos(m_turnSpeed * slots.age[slot] + (m_isTurned ? static_cast<float>(slot) : 0), &sine, &cosine);
            const float size = m_size * getScale(slots, slot);
            sine *= size;
            cosine *= size;
            // Two perpendicular arms of length size, from the middle to the corners. SIZE is
            // therefore half the diagonal: 0.1 gives sides of about 0.14. At angle 0 the arms are
            // up and right, so the square stands on a corner.
            const VEC3 a = right * sine + up * cosine, b = right * cosine - up * sine, p = slots.GetPosition(slot);
            const D3DCOLOR colour = VQPE_packColour(slots.GetColour(slot));
            screen.AddSquare(colour, {{p + a, {1, 0}}, {p + b, {1, 1}}, {p - a, {0, 1}}, {p - b, {0, 0}}});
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
        // The system's own axes, already in world space like the positions of the particles.
        const VEC3 x = MTX_getRow(system.link.world, 0), z = MTX_getRow(system.link.world, 2);
        drawEach(system, 6, system.renderPriority, [&](const VQPE_SLOTS& slots, uint32_t slot) {
            float sine, cosine;
            MATH_sinCos(m_turnSpeed * slots.age[slot] + static_cast<float>(slot), &sine, &cosine);
            const float size = m_size * getScale(slots, slot);
            // Turns the x axis in the world's x and y and keeps its z. With an unrotated system
            // and a quarter turn, (1, 0, 0) becomes (0, 1, 0), and down becomes (1, 0, 0), both
            // times size.
            const VEC3 across = VEC3{x.x * cosine - x.y * sine, x.x * sine + x.y * cosine, x.z} * size;
            // Takes its length from across, so size must not be applied again. Here SIZE is half a
            // side, not half a diagonal: with axes of unit length, 10 gives a square 20 wide.
            const VEC3 down = cross(across, z), p = slots.GetPosition(slot);
            const D3DCOLOR colour = VQPE_packColour(slots.GetColour(slot));
            // The default SCREEN keeps the coordinates given here, even when the system has
            // VQPE_SCREEN_UVS.
            SCREEN().AddSquare(colour, {{p + across + down, {1, 0}},
                                        {p + across - down, {1, 1}},
                                        {p - across - down, {0, 1}},
                                        {p - across + down, {0, 0}}});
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
    // World points. The outline runs front, one side, back, other side; the centre lies between
    // the sides.
    struct SHAPE { VEC3 centre, front, sides[2], back; };

    // Builds the kite from the velocity. With size 10, power 1, scale 1 and a speed of 3, the
    // front lies 10 ahead of the centre and the back 13 behind it: the tail grows with speed, the
    // head does not. Scale affects size and power alike.
    SHAPE MakeShape(const VQPE_SLOTS& slots, uint32_t slot) const
    {
        const VEC3 forward = MTX_getRow(peEngine->camera->matrix, 2), velocity = slots.GetVelocity(slot);
        const float scale = getScale(slots, slot), size = m_size * scale, power = m_power * scale;
        VEC3 direction;
        VEC3_normalise(&velocity, &direction);
        // The bias shifts the whole shape along the camera's third axis, because all other points
        // are derived from this centre.
        const VEC3 centre = slots.GetPosition(slot) + forward * m_depthBias;
        // The cross product keeps the sides at right angles to both motion and view. It shrinks as
        // the two line up, so a kite that moves along the view has no width.
        const VEC3 ahead = direction * size, aside = cross(direction, forward) * size;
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
        drawEach(system, 6, system.renderPriority, [&](const VQPE_SLOTS& slots, uint32_t slot) {
            const SHAPE shape = MakeShape(slots, slot);
            const D3DCOLOR colour = VQPE_packColour(slots.GetColour(slot));
            // This order makes the triangles meet along the line from side to side: one covers the
            // tail, the other the head. The texture's diagonal from (0, 1) to (1, 0) runs from
            // back to front.
            screen.AddSquare(colour, {{shape.sides[0], {1, 1}},
                                      {shape.back, {0, 1}},
                                      {shape.sides[1], {0, 0}},
                                      {shape.front, {1, 0}}});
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
        // The base class keeps its fields private, so its items have to be read through it.
        KITE::Read(items);
        VQPE_getVector4(items, "INCOLOR:", &m_inner);
        VQPE_getVector4(items, "OUTCOLOR:", &m_outer);
    }

    void Process(VQPE_SYSTEM& system) override
    {
        const SCREEN screen(system);
        // Four triangles around the centre, with three vertices each.
        drawEach(system, 12, system.renderPriority, [&](const VQPE_SLOTS& slots, uint32_t slot) {
            const SHAPE shape = MakeShape(slots, slot);
            const VEC4 colour = slots.GetColour(slot);
            const D3DCOLOR inner = VQPE_packColour(multiply(m_inner, colour)),
                           outer = VQPE_packColour(multiply(m_outer, colour));
            // The vertex stays at the centre, but its screen coordinates are looked up one
            // velocity further back. That offset drags the background along. Without
            // VQPE_SCREEN_UVS it is simply the middle of the texture.
            const VQPE_TEXCOORD middle = screen.Choose({shape.centre - slots.GetVelocity(slot), {0.5f, 0.5f}});
            const CORNER rim[] = {
                {shape.front, {0, 0}}, {shape.sides[0], {0, 1}}, {shape.back, {1, 1}}, {shape.sides[1], {1, 0}}};
            const auto makeRim = [&](int i) { return VQPE_makeVertex(rim[i].point, outer, screen.Choose(rim[i])); };
            // A fan around the centre; the remainder closes it, since after corner 3 comes corner
            // 0 again.
            for (int i = 0; i < 4; ++i)
                VQ_IMMEDIATE_vertices(VQPE_makeVertex(shape.centre, inner, middle), makeRim(i), makeRim((i + 1) % 4));
        });
    }

private:
    // Tints one colour with another, where 255 counts as 1: 255 leaves the other value alone, and
    // an alpha of 0, as the rim has by default, stays 0 whatever the particle's alpha is.
    static VEC4 multiply(const VEC4& a, const VEC4& b)
    {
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
        // The default has unit length already. A direction from the file is brought to it, or its
        // length would change the streak's width and height.
        if (VQPE_getVector3(items, "DIRECTION:", &m_direction))
            VEC3_normalise(&m_direction, &m_direction);
        ReadPosition(items);
        ReadSystemLink(items);
    }

    void Process(VQPE_SYSTEM& system) override
    {
        // Only the place is taken from the frame, to measure the fade from; the direction is used
        // as a world direction.
        const VEC3 source = MTX_getRow(GetFrame(), 3), forward = MTX_getRow(peEngine->camera->matrix, 2);
        // Half extents: width 1 and height 5 reach up to 0.5 and exactly 2.5 from the particle.
        // The cross product is perpendicular to the direction, which is what turns the streak
        // around it; it gets narrower as the view nears that direction.
        const VEC3 across = cross(forward, m_direction) * (m_width / 2), along = m_direction * (m_height / 2);
        drawEach(system, 6, PRIORITY, [&](const VQPE_SLOTS& slots, uint32_t slot) {
            const VEC3 p = slots.GetPosition(slot), away = p - source;
            const float number = static_cast<float>(slot);
            // Each slot starts at another part of the texture so that streaks do not look alike:
            // with a stride of 0.2, slot 3 starts 0.6 further along v than slot 0.
            const VQPE_TEXCOORD a = {number * m_stride.u + m_offset.u, number * m_stride.v + m_offset.v};
            const VQPE_TEXCOORD b = {a.u + m_scale.u, a.v + m_scale.v};
            const D3DCOLOR colour = VQPE_packColour(ChooseColour(std::sqrt(dot(away, away))));
            SCREEN().AddSquare(colour, {{p - across - along, a},
                                        {p + across - along, {b.u, a.v}},
                                        {p + across + along, b},
                                        {p - across + along, {a.u, b.v}}});
        });
        // One step for each call, not scaled by the time step, and taken even when nothing was
        // drawn. It comes after drawing, so the first pass uses an offset of 0.
        m_offset.u += m_scroll.u;
        m_offset.v += m_scroll.v;
    }

private:
    // Used in place of the system's own renderPriority.
    static constexpr int32_t PRIORITY = 256;

    static VEC4 mix(const VEC4& from, const VEC4& to, float t)
    {
        return {from.x + (to.x - from.x) * t, from.y + (to.y - from.y) * t, from.z + (to.z - from.z) * t,
                from.w + (to.w - from.w) * t};
    }

    // The particle's own colour plays no part. With near 1, max 2 and far 4, a distance of 1.5
    // lies halfway from the fade colour to the streak's own, 3 lies halfway back, and 0.5 or 5
    // gives the fade colour.
    VEC4 ChooseColour(float distance) const
    {
        // How far it is between two distances; a band without width is left behind at once.
        const auto getRatio = [&](float from, float to) {
            // Needs no lower limit: both uses below pass a start that the distance has already
            // reached.
            return to > from ? std::min((distance - from) / (to - from), 1.0f) : 1;
        };
        // Exactly -1, the default, turns fading off.
        if (m_fadeFar == -1)
            return m_colour;
        if (distance < m_fadeNear || distance > m_fadeFar)
            return m_fadeColour;
        return distance < m_fadeMax ? mix(m_fadeColour, m_colour, getRatio(m_fadeNear, m_fadeMax))
                                    : mix(m_colour, m_fadeColour, getRatio(m_fadeMax, m_fadeFar));
    }

    float m_width = 1, m_height = 5;
    VQPE_TEXCOORD m_scroll = {0, 0.3f}, m_stride = {0, 0.2f}, m_scale = {1, 1}, m_offset = {0, 0};
    VEC3 m_direction = {0, 0, 1};
    VEC4 m_colour = {255, 255, 255, 255}, m_fadeColour = {255, 255, 255, 0};
    float m_fadeNear = 1, m_fadeMax = 2, m_fadeFar = -1;
};

// One set shared by the first four operators, though not each reads all of it. Scale is left out,
// which is why getScale checks for it. Rain needs less, as it has its own colours and reads
// neither age nor velocity.
constexpr uint32_t NEEDS = VQPE_LIFESPAN | VQPE_AGE | VQPE_POSITION | VQPE_VELOCITY | VQPE_COLOUR;
constexpr VQPE_OPTYPE TYPES[] = {
    {"RENDERBILLBOARDS", NEEDS,                         VQPE_make<BILLBOARDS>,  true},
    {"RENDERFLATQUAD",   NEEDS,                         VQPE_make<FLAT_QUADS>,  true},
    {"RENDERKITE",       NEEDS,                         VQPE_make<PLAIN_KITES>, true},
    {"RENDERTOFFEE",     NEEDS,                         VQPE_make<TOFFEES>,     true},
    {"RENDERRAIN",       VQPE_LIFESPAN | VQPE_POSITION, VQPE_make<RAIN>,        true},
};

}  // namespace

// The table itself is local to this file; this span is the way to it from outside. constinit
// guarantees that it is set before any code runs, so initialisers in other files may use it.
constinit const std::span<const VQPE_OPTYPE> VQPE_SPRITES = TYPES;
