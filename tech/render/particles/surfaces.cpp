// Operators that draw one surface through all particles, and UVPLANEPROJECT for its texture.
#include "render/particles/vertices.h"

namespace {

// Draws the particles of a system as one connected surface, a band or a tube, and can project
// texture coordinates onto them. Both drawing operators work out how many vertices they need, open
// a triangle strip batch for that number, send each vertex through addVertex and close the batch;
// when it cannot be opened they draw nothing. They find particles by stepping back from the
// youngest slot, going on at the last slot after slot 0. The projector runs before them and fills
// the coordinate stream, which the tube prefers to its own values.
void addVertex(const VQPE_SLOTS& slots, uint32_t slot, const VQPE_TEXCOORD& uv)
{
    VQ_IMMEDIATE_vertices(VQPE_makeVertex(slots.GetPosition(slot), VQPE_packColour(slots.GetColour(slot)), uv));
}

/// RENDERSTRIP vtile:1
/// A band through the particles, from the youngest to the oldest.
class STRIP : public VQPE_OPERATOR
{
public:
    void Read(const INIFILE_LINE_DATA& items) override { VQPE_getFloat(items, "VTILE:", &m_tile); }

    void Process(VQPE_SYSTEM& system) override
    {
        constexpr uint32_t FEWEST = 4;
        // At least 4 live particles also keep slots.count - 2 above zero in the step below.
        if (system.liveCount < FEWEST ||
            !VQPE_beginBatch(VQ_IMMEDIATE_TRIANGLE_STRIP, system.liveCount, system.renderPriority))
            return;
        const VQPE_SLOTS slots(system);
        const float step = m_tile / static_cast<float>(slots.count - 2) / 2;
        uint32_t slot = system.youngestParticle, left = system.liveCount;
        for (uint32_t passed = 0; passed < slots.count && left; ++passed) {
            if (slots.IsLive(slot)) {
                // Both coordinates depend on the slot and not on the place in the walk, so a
                // particle keeps its own while others are born and die. Slots 6 and 7 share v = 3
                // * step and lie at u = 0 and u = 1.
                const VQPE_TEXCOORD uv = {static_cast<float>(slot & 1), static_cast<float>(slot / 2) * step};
                addVertex(slots, slot, uv);
                --left;
            }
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
        if (VQPE_getFloat(items, "CLOSED:", &closed))
            m_isClosed = closed == 1;
    }

    void Process(VQPE_SYSTEM& system) override
    {
        // Keeps zero and negative counts away from the unsigned cast and the division.
        if (m_perRing < 1)
            return;
        // An incomplete ring is not drawn: 23 live particles in rings of 8 make 2 rings.
        const uint32_t perRing = static_cast<uint32_t>(m_perRing), rings = system.liveCount / perRing;
        if (rings < 2)
            return;
        m_offset -= GetTimeStep() * m_scrollSpeed;
        // Must match what AddStrip sends. A closed ring of 8 gives 2 * 9 + 2 = 20 vertices for
        // each strip. The number is even, so all strips start with the same winding. 64 bits keep
        // the product from wrapping before VQPE_beginBatch checks it.
        const uint64_t strips = rings - 1, verticesEach = 2 * (uint64_t{perRing} + m_isClosed) + 2;
        if (!VQPE_beginBatch(VQ_IMMEDIATE_TRIANGLE_STRIP, strips * verticesEach, system.renderPriority))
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
        // A closed ring has one more column, which returns to the first particle with u at its
        // full value instead of 0, so the texture does not run backwards across the seam.
        const uint32_t perRing = static_cast<uint32_t>(m_perRing), last = perRing - 1 + m_isClosed;
        const float top = static_cast<float>(strip) * m_tile.v / strips + m_offset, bottom = top + m_tile.v / strips;
        const auto add = [&](uint32_t older, const VQPE_TEXCOORD& uv) {
            // The slot is computed and not searched, so the live particles have to lie without
            // gaps behind the youngest. With 10 slots and the youngest in slot 3, older = 5 gives
            // 3 + 10 - 5 = 8.
            const uint32_t slot = youngest >= older ? youngest - older : youngest + slots.count - older;
            // Coordinates from the stream, as UVPLANEPROJECT writes them, replace tiling and
            // scrolling.
            const VQPE_TEXCOORD stored = slots.uv[0] ? VQPE_TEXCOORD{slots.uv[0][slot], slots.uv[1][slot]} : uv;
            addVertex(slots, slot, stored);
        };
        for (uint32_t i = 0; i <= last; ++i) {
            // An open ring of one particle has last = 0, which must not become a divisor.
            const float u = last ? static_cast<float>(i) * m_tile.u / static_cast<float>(last) : 0;
            const uint32_t upper = strip * perRing + i % perRing, lower = upper + perRing;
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
    VQPE_TEXCOORD m_tile = {1, 1};
    float m_scrollSpeed = 0, m_offset = 0;
};

/// UVPLANEPROJECT pos:(0,0,0) up:(0,0,0) dir:(0,0,0) width:1 height:1 matrix:0
/// Texture coordinates for a tube, projected onto its particles.
class PROJECTOR : public VQPE_PLACED_OPERATOR
{
public:
    void Read(const INIFILE_LINE_DATA& items) override
    {
        VEC3 position = {}, up = {}, direction = {};
        VQPE_getVector3(items, "POS:", &position);
        VQPE_getVector3(items, "UP:", &up);
        VQPE_getVector3(items, "DIR:", &direction);
        VQPE_getFloat(items, "WIDTH:", &m_width);
        VQPE_getFloat(items, "HEIGHT:", &m_height);
        ReadSystemLink(items, "MATRIX:");
        VEC3_normalise(&direction, &direction);
        VEC3_normalise(&up, &up);
        VEC3 across = cross(direction, up);
        VEC3_normalise(&across, &across);
        // Makes up perpendicular to the direction: dir (0,0,1) with up (0,1,1) ends as up (0,1,0).
        up = cross(across, direction);
        VEC3_normalise(&up, &up);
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
            slots.uv[0][slot] = m_width != 0 ? projected.x / m_width : 0;
            slots.uv[1][slot] = m_height != 0 ? projected.y / m_height : 0;
        });
    }

private:
    float m_width = 1, m_height = 1;
};

constexpr uint32_t NEEDS = VQPE_LIFESPAN | VQPE_AGE | VQPE_POSITION | VQPE_COLOUR;
// UVPLANEPROJECT is not marked as output, so VQPE_operatorAdd places it ahead of the two that draw
// and its coordinates are ready when they run.
constexpr VQPE_OPTYPE TYPES[] = {
    {"RENDERSTRIP",         NEEDS,                                   VQPE_make<STRIP>, true},
    {"RENDERSTRIPSEGMENTS", NEEDS,                                   VQPE_make<TUBE>,  true},
    {"UVPLANEPROJECT",      VQPE_LIFESPAN | VQPE_POSITION | VQPE_UV, VQPE_make<PROJECTOR>},
};

}  // namespace

constinit const std::span<const VQPE_OPTYPE> VQPE_SURFACES = TYPES;
