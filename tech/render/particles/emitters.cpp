// Operators that fill free slots with new particles. They come first in an effect file, so that the others find a new
// particle at the age of 0.
#include <algorithm>

#include "base/debug/debug.h"
#include "base/maths/angles.h"
#include "base/maths/random.h"
#include "render/particles/operators.h"

namespace {

/// From 0 to 1.
float getRandom()
{
    return static_cast<float>(RAND_getInt()) * 0x1p-32f;
}

/// What all emitters have: COUNT:1 particles in a unit of time, each with a VELOCITY:(0,0,0) in the system's space and
/// a LIFESPAN:50.
class EMITTER : public VQPE_OPERATOR
{
public:
    void Read(const INIFILE_LINE_DATA& items) override
    {
        VQPE_getFloat(items, "COUNT:", &m_count);
        VQPE_getFloat(items, "LIFESPAN:", &m_lifespan);
        VQPE_getVector3(items, "VELOCITY:", &m_velocity);
    }
    void Purge() override { m_remainder = 0; }

protected:
    /// How many particles are due; fractions wait.
    uint32_t CountNew(const VQPE_SYSTEM& system, float time)
    {
        if (system.flags & VQPE_STOP_REQUESTED || m_lifespan == 0)
            return 0;
        m_remainder += m_count * time;
        const int32_t count = VQPE_toInt(m_remainder);
        m_remainder -= static_cast<float>(count);
        return static_cast<uint32_t>(std::max(count, 0));
    }

    /// False when all slots are taken. The search goes on where the last particle went.
    bool Emit(VQPE_SYSTEM& system, const VQPE_SLOTS& slots, const VEC3& position, const VEC3& velocity) const
    {
        if (system.liveCount >= slots.count)
            return false;
        uint32_t slot = system.youngestParticle;
        while (slots.IsLive(slot)) {
            slot = slot + 1 < slots.count ? slot + 1 : 0;
            if (slot == system.youngestParticle)
                return false;
        }
        slots.lifespan[slot] = m_lifespan;
        slots.SetPosition(slot, position);
        slots.SetVelocity(slot, velocity);
        system.youngestParticle = slot;
        ++system.liveCount;
        return true;
    }

    float m_count = 1, m_lifespan = 50;
    VEC3 m_velocity = {};

private:
    float m_remainder = 0;
};

/// POINTEMITTERS position:(0,0,0)
class POINT_EMITTER : public EMITTER
{
public:
    void Read(const INIFILE_LINE_DATA& items) override
    {
        EMITTER::Read(items);
        VQPE_getVector3(items, "POSITION:", &m_position);
    }

    void Process(VQPE_SYSTEM& system) override
    {
        const VQPE_SLOTS slots(system);
        const VEC3 position = VQPE_transform(m_position, system.link.world);
        const VEC3 velocity = VQPE_rotate(m_velocity, system.link.world);
        for (uint32_t count = CountNew(system, GetStep()); count; --count) {
            if (!Emit(system, slots, position, velocity))
                return;
        }
    }

private:
    VEC3 m_position = {};
};

/// Emitters on a circle around the system's z axis: position:(0,0,0) radius:1. In the velocity, y points outwards, x
/// along the circle and z along the axis.
class ROUND_EMITTER : public EMITTER
{
public:
    void Read(const INIFILE_LINE_DATA& items) override
    {
        EMITTER::Read(items);
        VQPE_getVector3(items, "POSITION:", &m_position);
        VQPE_getFloat(items, "RADIUS:", &m_radius);
    }

protected:
    bool EmitAt(float angle, VQPE_SYSTEM& system, const VQPE_SLOTS& slots, const VEC3& addedVelocity) const
    {
        const MTX& world = system.link.world;
        float sine, cosine;
        MATH_sinCos(angle, &sine, &cosine);
        const VEC3 outwards = VQPE_rotate({sine, cosine, 0}, world), along = VQPE_rotate({cosine, -sine, 0}, world);
        const VEC3 velocity = outwards * m_velocity.y + MTX_getRow(world, 2) * m_velocity.z + along * m_velocity.x;
        return Emit(system, slots, VQPE_transform(m_position, world) + outwards * m_radius, velocity + addedVelocity);
    }

private:
    VEC3 m_position = {};
    float m_radius = 1;
};

/// RINGEMITTER segments:4 spin:0 inertia:0 degenerate:0 closed:0
/// Each time it emits a whole ring of particles: count:1 rings. "closed" repeats the first particle at the end,
/// "degenerate" the first and the last, which separates the rings of a strip.
class RING_EMITTER : public ROUND_EMITTER
{
public:
    void Read(const INIFILE_LINE_DATA& items) override
    {
        ROUND_EMITTER::Read(items);
        VQPE_getInt(items, "SEGMENTS:", &m_segments);
        VQPE_getFloat(items, "SPIN:", &m_spin);
        VQPE_getFloat(items, "INERTIA:", &m_inertia);
        VQPE_getSwitch(items, "DEGENERATE:", &m_isDegenerate);
        VQPE_getSwitch(items, "CLOSED:", &m_isClosed);
    }

    void Process(VQPE_SYSTEM& system) override
    {
        const uint32_t rings = CountNew(system, GetStep());
        if (!rings || m_segments < 1)
            return;
        m_spinAngle += GetTimeStep() * m_spin;
        constexpr float FULL_TURN = 6.28f;  // Effects were made with this gap.
        const VQPE_SLOTS slots(system);
        bool isRepeated = false;
        for (uint64_t left = uint64_t{rings} * m_segments + 2 * m_isDegenerate + m_isClosed; left; --left) {
            const float angle = static_cast<float>(m_segment) * (FULL_TURN / static_cast<float>(m_segments));
            if (!EmitAt(angle + m_spinAngle, system, slots, system.movement * m_inertia))
                return;
            Advance(isRepeated);
        }
    }

private:
    void Advance(bool& isRepeated)
    {
        const int32_t last = m_isClosed ? m_segments : m_segments - 1;
        isRepeated = m_isDegenerate && (m_segment == 0 || m_segment == last) && !isRepeated;
        if (!isRepeated)
            m_segment = m_segment == last ? 0 : m_segment + 1;
    }

    int32_t m_segments = 4;
    float m_spin = 0, m_inertia = 0;
    bool m_isDegenerate = false, m_isClosed = false;
    int32_t m_segment = 0;
    float m_spinAngle = 0;
};

/// ARCEMITTER anglefrom:0 angleto:90
class ARC_EMITTER : public ROUND_EMITTER
{
public:
    void Read(const INIFILE_LINE_DATA& items) override
    {
        ROUND_EMITTER::Read(items);
        VQPE_getFloat(items, "ANGLEFROM:", &m_from);
        VQPE_getFloat(items, "ANGLETO:", &m_to);
    }

    void Process(VQPE_SYSTEM& system) override
    {
        const VQPE_SLOTS slots(system);
        for (uint32_t count = CountNew(system, GetStep()); count; --count) {
            const float degrees = m_from + (m_to - m_from) * getRandom();
            if (!EmitAt(degrees * TO_RADIANS, system, slots, {}))
                return;
        }
    }

private:
    float m_from = 0, m_to = 90;  ///< Degrees.
};

/// LINEEMITTERS point1:(0,0,0) point2:(0,0,0) inertia:0
/// Particles anywhere on the line. With inertia they go on as the line moved.
class LINE_EMITTER : public EMITTER
{
public:
    void Read(const INIFILE_LINE_DATA& items) override
    {
        EMITTER::Read(items);
        VQPE_getVector3(items, "POINT1:", &m_ends[0]);
        VQPE_getVector3(items, "POINT2:", &m_ends[1]);
        VQPE_getFloat(items, "INERTIA:", &m_inertia);
    }

    void Purge() override
    {
        EMITTER::Purge();
        m_hasPrevious = false;
    }

    void Process(VQPE_SYSTEM& system) override
    {
        uint32_t count = CountNew(system, GetTimeStep());
        if (!count)
            return;
        const VQPE_SLOTS slots(system);
        const VEC3 a = VQPE_transform(m_ends[0], system.link.world), b = VQPE_transform(m_ends[1], system.link.world);
        const VEC3 movedA = m_hasPrevious ? a - m_previous[0] : VEC3{},
                   movedB = m_hasPrevious ? b - m_previous[1] : VEC3{};
        const VEC3 velocity = VQPE_rotate(m_velocity, system.link.world);
        m_previous[0] = a;
        m_previous[1] = b;
        m_hasPrevious = true;
        for (; count; --count) {
            const float t = getRandom();
            const VEC3 moved = movedA + (movedB - movedA) * t;
            if (!Emit(system, slots, a + (b - a) * t, velocity + moved * m_inertia))
                return;
        }
    }

private:
    VEC3 m_ends[2] = {};
    float m_inertia = 0;
    VEC3 m_previous[2] = {};
    bool m_hasPrevious = false;
};

/// PLANEEMITTERS point1:(0,0,0) point2:(0,0,0)
/// Particles anywhere in the box between two corners.
class BOX_EMITTER : public EMITTER
{
public:
    void Read(const INIFILE_LINE_DATA& items) override
    {
        EMITTER::Read(items);
        VQPE_getVector3(items, "POINT1:", &m_corners[0]);
        VQPE_getVector3(items, "POINT2:", &m_corners[1]);
    }

    void Process(VQPE_SYSTEM& system) override
    {
        const VQPE_SLOTS slots(system);
        const VEC3 a = VQPE_transform(m_corners[0], system.link.world);
        const VEC3 size = VQPE_transform(m_corners[1], system.link.world) - a;
        const VEC3 velocity = VQPE_rotate(m_velocity, system.link.world);
        for (uint32_t count = CountNew(system, GetTimeStep()); count; --count) {
            const float x = getRandom(), y = getRandom(), z = getRandom();
            if (!Emit(system, slots, a + VEC3{size.x * x, size.y * y, size.z * z}, velocity))
                return;
        }
    }

private:
    VEC3 m_corners[2] = {};
};

/// GRIDEMITTER lifespan:50 size:(1,1,1) collumns:2 rows:2
/// Puts a resting particle into each cell of a grid, in every pass. They do not count as live, so a grid alone is not
/// drawn.
class GRID_EMITTER : public VQPE_OPERATOR
{
public:
    void Read(const INIFILE_LINE_DATA& items) override
    {
        VQPE_getFloat(items, "LIFESPAN:", &m_lifespan);
        VQPE_getVector3(items, "SIZE:", &m_size);
        VQPE_getInt(items, "COLLUMNS:", &m_columns);
        VQPE_getInt(items, "ROWS:", &m_rows);
    }

    void Process(VQPE_SYSTEM& system) override
    {
        if (system.flags & VQPE_STOP_REQUESTED || m_lifespan == 0 || m_columns < 1 || m_rows < 1)
            return;
        const VQPE_SLOTS slots(system);
        const uint64_t cells = uint64_t{static_cast<uint32_t>(m_columns)} * static_cast<uint32_t>(m_rows);
        const auto filled = static_cast<uint32_t>(std::min(cells, uint64_t{slots.count}));
        for (uint32_t slot = 0; slot < filled; ++slot) {
            const uint32_t row = slot / m_columns, column = slot % m_columns;
            slots.lifespan[slot] = m_lifespan;
            slots.SetPosition(slot, {static_cast<float>(row) * m_size.x, static_cast<float>(column) * m_size.y, 0});
            slots.SetVelocity(slot, {});
        }
        DEBUG_expect(filled == cells, "counter < system->particleCount",
                     "VQ_PE_OP_gridEmitter(): Not enough particles in system");
    }

private:
    float m_lifespan = 50;
    VEC3 m_size = {1, 1, 1};
    int32_t m_columns = 2, m_rows = 2;
};

/// INSERTDEGENERATE
/// Repeats the youngest particle in the slot behind it, which separates the pieces of a strip.
class DUPLICATOR : public VQPE_OPERATOR
{
public:
    void Process(VQPE_SYSTEM& system) override
    {
        const VQPE_SLOTS slots(system);
        const uint32_t youngest = system.youngestParticle, slot = youngest + 1 < slots.count ? youngest + 1 : 0;
        if (!slots.IsLive(youngest) || slots.IsLive(slot))
            return;
        slots.lifespan[slot] = slots.lifespan[youngest];
        if (slots.age)
            slots.age[slot] = slots.age[youngest];
        slots.SetPosition(slot, slots.GetPosition(youngest));
        slots.SetVelocity(slot, slots.GetVelocity(youngest));
        system.youngestParticle = slot;
        ++system.liveCount;
    }
};

constexpr uint32_t NEEDS = VQPE_LIFESPAN | VQPE_POSITION | VQPE_VELOCITY;
constexpr VQPE_OPTYPE TYPES[] = {
    {"POINTEMITTERS",    NEEDS, VQPE_make<POINT_EMITTER>},
    {"RINGEMITTER",      NEEDS, VQPE_make<RING_EMITTER>},
    {"ARCEMITTER",       NEEDS, VQPE_make<ARC_EMITTER>},
    {"LINEEMITTERS",     NEEDS, VQPE_make<LINE_EMITTER>},
    {"PLANEEMITTERS",    NEEDS, VQPE_make<BOX_EMITTER>},
    {"GRIDEMITTER",      NEEDS, VQPE_make<GRID_EMITTER>},
    {"INSERTDEGENERATE", NEEDS, VQPE_make<DUPLICATOR>},
};

}  // namespace

constinit const std::span<const VQPE_OPTYPE> VQPE_EMITTERS = TYPES;
