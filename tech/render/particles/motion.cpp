// Operators that move the particles.
#include "base/maths/random.h"
#include "render/particles/operators.h"

namespace {

/// UPDATEPOS_VEL
class MOVER : public VQPE_OPERATOR
{
public:
    // Adds velocity times time step: at velocity 2 and time step 0.5 a coordinate grows by 1. It
    // takes one axis at a time because each component has an array of its own. A change of
    // velocity shows in the same frame only if its operator is named before this one.
    void Process(VQPE_SYSTEM& system) override
    {
        const VQPE_SLOTS slots(system);
        for (int axis = 0; axis < 3; ++axis) {
            slots.Update(slots.position[axis],
                         [position = slots.position[axis], velocity = slots.velocity[axis],
                          time = GetTimeStep()](uint32_t slot) { return position[slot] + velocity[slot] * time; });
        }
    }
};

/// WIND direction:(0,0,0)
class WIND : public VQPE_OPERATOR
{
public:
    void Read(const INIFILE_LINE_DATA& items) override { VQPE_getVector3(items, "DIRECTION:", &m_direction); }
    void Process(VQPE_SYSTEM& system) override
    {
        const VQPE_SLOTS slots(system);
        // The direction acts as an acceleration: a z of -2 at a time step of 0.5 takes 1 off the z
        // velocity in a pass.
        slots.Add(slots.velocity, m_direction * GetTimeStep());
    }

private:
    VEC3 m_direction = {};
};

/// DRAG power:1
/// What is left of the velocity after a unit of time.
class DRAG : public VQPE_OPERATOR
{
public:
    void Read(const INIFILE_LINE_DATA& items) override { VQPE_getFloat(items, "POWER:", &m_power); }
    void Process(VQPE_SYSTEM& system) override
    {
        const VQPE_SLOTS slots(system);
        for (float* velocity : slots.velocity) {
            // The factor follows a straight line from 1 at time step 0 to m_power at time step 1,
            // not a true power: with m_power 0.5, a time step of 0.5 gives 0.75. It is computed
            // once for an axis, when the lambda is made, and not again for each slot.
            slots.Update(velocity, [velocity, factor = (m_power - 1) * GetTimeStep() + 1](uint32_t slot) {
                return velocity[slot] * factor;
            });
        }
    }

private:
    float m_power = 1;
};

/// STEP direction:(0,0,0)
class STEPPER : public VQPE_OPERATOR
{
public:
    void Read(const INIFILE_LINE_DATA& items) override { VQPE_getVector3(items, "DIRECTION:", &m_direction); }
    void Process(VQPE_SYSTEM& system) override
    {
        const VQPE_SLOTS slots(system);
        // The step belongs to the pass and not to time: the direction is added whole, without the
        // time step.
        slots.Add(slots.position, m_direction);
    }

private:
    VEC3 m_direction = {};
};

/// The system's movement takes its particles along: power:1
class FOLLOWER : public VQPE_OPERATOR
{
public:
    void Read(const INIFILE_LINE_DATA& items) override { VQPE_getFloat(items, "POWER:", &m_power); }

protected:
    float m_power = 1;
};

/// PULLALONG
class PULLER : public FOLLOWER
{
public:
    void Process(VQPE_SYSTEM& system) override
    {
        const VQPE_SLOTS slots(system);
        // This shifts the positions themselves. With power 1 the particles cover the same way as
        // the system, with 0.5 half of it, and they stop when it stops.
        slots.Add(slots.position, system.movement * m_power);
    }
};

/// PUSHALONG
class PUSHER : public FOLLOWER
{
public:
    void Process(VQPE_SYSTEM& system) override
    {
        const VQPE_SLOTS slots(system);
        // This goes into the velocity, so unlike with PULLER the particles keep the push after the
        // system has stopped, until another operator such as DRAG takes it away.
        slots.Add(slots.velocity, system.movement * m_power);
    }
};

// ---- Winds that differ from place to place --------------------------------------------------------------------------

/// NOISE2DWIND power:(0.1,0.1,0.1) scale:(1,1,1) speed:1
class NOISE_WIND : public VQPE_OPERATOR
{
public:
    void Read(const INIFILE_LINE_DATA& items) override
    {
        VQPE_getVector3(items, "POWER:", &m_power);
        VQPE_getVector3(items, "SCALE:", &m_scale);
        VQPE_getFloat(items, "SPEED:", &m_speed);
    }

    void Process(VQPE_SYSTEM& system) override
    {
        const VQPE_SLOTS slots(system);
        // GetStep gives the time step, or 1 when the operator is not frame compensated. The push
        // here and the clock below both use it, so they change together.
        const VEC3 power = m_power * GetStep();
        for (uint32_t slot = 0; slot < slots.count; ++slot) {
            if (slots.IsLive(slot)) {
                VEC3 v = slots.GetVelocity(slot);
                // The lookups take the particle's velocity and the clock, not its position. Each
                // line reads and writes one component only, so the order of the three does not
                // matter.
                v.x += power.x * VQPE_noiseLookup((m_time + v.x) * m_scale.x, 0, m_time * m_scale.x);
                v.y += power.y * VQPE_noiseLookup(m_time * m_scale.y, 117, (m_time + v.y + 5) * m_scale.y);
                v.z += power.z * VQPE_noiseLookup((m_time + v.z) * m_scale.z, 79, m_time * m_scale.z);
                slots.SetVelocity(slot, v);
            }
            // The clock moves on with every slot, empty ones too, so particles in the same pass
            // read the noise at different times. With 100 slots, a step of 1 and a speed of 1 it
            // gains 100 in a pass.
            m_time += GetStep() * m_speed;
        }
        constexpr float LONGEST = 5000;  // Beyond, it has too few digits for small steps.
        if (m_time > LONGEST)
            m_time = 0;
    }

private:
    // The offset has 64 bits because VQPE_toInt can return INT32_MAX, to which 117 could not be
    // added in 32 bits.
    static float VQPE_noiseLookup(float column, int64_t columnOffset, float row)
    {
        constexpr int64_t SIZE = 4;
        const auto wrap = [](int64_t index) {
            // In C++ a remainder takes the sign of the number divided, so a negative one has to be
            // lifted back into the table: -1 becomes 3, and -5 becomes -2 and then 2.
            index %= SIZE - 1;
            return index < 0 ? index + SIZE : index;
        };
        return peEngine->noise[wrap(VQPE_toInt(row))][wrap(VQPE_toInt(column) + columnOffset)];
    }

    VEC3 m_power = {0.1f, 0.1f, 0.1f}, m_scale = {1, 1, 1};
    float m_speed = 1;
    // The random start keeps separately made operators out of step with each other. It applies to
    // new ones only: a copy from VQPE_make takes over the clock of its source.
    float m_time = static_cast<float>(RAND_getInt()) * 0x1p-32f * 200;
};

/// SINEWIND rate:1 frequency:1 amplitude:(1,1,1)
class SINE_WIND : public VQPE_OPERATOR
{
public:
    void Read(const INIFILE_LINE_DATA& items) override
    {
        VQPE_getFloat(items, "RATE:", &m_rate);
        VQPE_getFloat(items, "FREQUENCY:", &m_frequency);
        VQPE_getVector3(items, "AMPLITUDE:", &m_amplitude);
    }

    void Process(VQPE_SYSTEM& system) override
    {
        const VQPE_SLOTS slots(system);
        // The phase moves on once a pass, before the loop, so the particles share it and differ
        // only by where they are.
        m_phase += GetTimeStep() * m_rate;
        slots.ForEachLive([&](uint32_t slot) {
            const VEC3 p = slots.GetPosition(slot);
            // The wave runs along the diagonal, since only the sum of the coordinates counts:
            // particles at (1,2,3) and (3,2,1) get the same push.
            const float strength = std::sin((p.x + p.y + p.z) * m_frequency + m_phase);
            slots.SetVelocity(slot, slots.GetVelocity(slot) + m_amplitude * strength);
        });
    }

private:
    float m_phase = 0, m_rate = 1, m_frequency = 1;
    VEC3 m_amplitude = {1, 1, 1};
};

// VEC3_normalise writes through a pointer; this form can stand inside an expression.
VEC3 normalise(const VEC3& v)
{
    VEC3 normal;
    VEC3_normalise(&v, &normal);
    return normal;
}

/// WINDENTITY power:1 perparticle:0
/// Blows away from its place: the system as a whole, or each particle for itself.
class WIND_SOURCE : public VQPE_PLACED_OPERATOR
{
public:
    void Read(const INIFILE_LINE_DATA& items) override
    {
        VQPE_getFloat(items, "POWER:", &m_power);
        VQPE_getInt(items, "PERPARTICLE:", &m_isPerParticle);
    }

    void Process(VQPE_SYSTEM& system) override
    {
        const VQPE_SLOTS slots(system);
        // Row 3 of a matrix holds its translation, here the place of the operator.
        const VEC3 source = MTX_getRow(m_link.world, 3);
        const float power = m_power * GetTimeStep();
        if (!m_isPerParticle) {
            // One direction serves the whole system, from the source to the system's origin.
            // Because it is normalised, the distance does not weaken the push.
            slots.Add(slots.velocity, normalise(MTX_getRow(system.link.world, 3) - source) * power);
            return;
        }
        slots.ForEachLive([&](uint32_t slot) {
            const VEC3 direction = normalise(slots.GetPosition(slot) - source);
            slots.SetVelocity(slot, slots.GetVelocity(slot) + direction * power);
        });
    }

private:
    float m_power = 1;
    int32_t m_isPerParticle = 0;
};

/// VORTEX position:(0,0,0) tangent:0 axial:0 attractor:0 inner:0 outer:100 systemlink:0
/// Turns particles around its z axis, moves them along it and away from it, between two distances.
class VORTEX : public VQPE_PLACED_OPERATOR
{
public:
    void Read(const INIFILE_LINE_DATA& items) override
    {
        VQPE_getFloat(items, "TANGENT:", &m_tangent);
        VQPE_getFloat(items, "AXIAL:", &m_axial);
        VQPE_getFloat(items, "ATTRACTOR:", &m_attractor);
        VQPE_getFloat(items, "INNER:", &m_inner);
        VQPE_getFloat(items, "OUTER:", &m_outer);
        ReadPosition(items);
        ReadSystemLink(items);
    }

    void Process(VQPE_SYSTEM& system) override
    {
        // This is a copy, since its translation is cleared below. The centre has to be read before
        // that happens.
        MTX turn = GetFrame(), inverse;
        const VEC3 centre = MTX_getRow(turn, 3), axis = MTX_getRow(turn, 2);
        turn.m[3][0] = turn.m[3][1] = turn.m[3][2] = 0;
        // Without an inverse, positions cannot be brought into the vortex's own space, so the pass
        // leaves the particles alone.
        if (!system.liveCount || !MTX_invert(&turn, &inverse))
            return;
        const VQPE_SLOTS slots(system);
        slots.ForEachLive([&](uint32_t slot) {
            // In the vortex's own space the axis is z, so clearing z leaves the way from the axis
            // to the particle. VEC3_normalise then makes it a direction and returns its length,
            // which is what "inner" and "outer" limit.
            VEC3 local = VQPE_rotate(slots.GetPosition(slot) - centre, inverse);
            local.z = 0;
            const float distance = VEC3_normalise(&local, &local);
            if (distance < m_inner || distance > m_outer)
                return;
            const VEC3 outwards = VQPE_rotate(local, turn);
            // With "outwards" along x and the axis along z, the cross product points along -y. A
            // positive attractor pushes away from the axis, a negative one pulls towards it.
            const VEC3 change = cross(outwards, axis) * m_tangent + outwards * m_attractor + axis * m_axial;
            slots.SetVelocity(slot, slots.GetVelocity(slot) + change * GetTimeStep());
        });
    }

private:
    float m_tangent = 0, m_axial = 0, m_attractor = 0;
    float m_inner = 0, m_outer = 100;
};

// ---- Obstacles ------------------------------------------------------------------------------------------------------

/// AXISCOLLIDER axis:x position:(0,0,0) bounce:0 systemlink:0
/// Keeps particles above a plane; with comparator:lessthan, or "under", below it.
class PLANE_COLLIDER : public VQPE_PLACED_OPERATOR
{
public:
    void Read(const INIFILE_LINE_DATA& items) override
    {
        constexpr INIFILE_ENUM AXES[] = {{"X", 0}, {"Y", 1}, {"Z", 2}, {nullptr, 0}};
        const char* text;
        VQPE_getVector3(items, "POSITION:", &m_position);
        VQPE_getFloat(items, "BOUNCE:", &m_bounce);
        VQPE_getWord(items, "AXIS:", AXES, &m_axis);
        // The keyword alone is enough, whatever follows it. COMPARATOR: is read afterwards, so a
        // word it knows overrides this, and otherwise the flag stays as set here.
        m_isCeiling = VQPE_getString(items, "UNDER:", &text);
        VQPE_getWord(items, "COMPARATOR:", VQPE_COMPARATORS, &m_isCeiling);
        ReadSystemLink(items);
    }

    void Process(VQPE_SYSTEM& system) override
    {
        const VQPE_SLOTS slots(system);
        const VEC3 point = VQPE_transform(m_position, m_link.world);
        // Only the point goes through the matrix. However the operator is turned, the plane stays
        // at right angles to one of the coordinate axes.
        const float plane = m_axis == 0 ? point.x : m_axis == 1 ? point.y : point.z;
        float *position = slots.position[m_axis], *velocity = slots.velocity[m_axis];
        slots.ForEachLive([&](uint32_t slot) {
            if (m_isCeiling ? position[slot] < plane : position[slot] > plane)
                return;
            // The particle is put exactly on the plane and its velocity across it is turned round:
            // -4 becomes 2 with a bounce of 0.5, and 0 with the default. The other two axes keep
            // theirs, so it can slide along.
            position[slot] = plane;
            velocity[slot] *= -m_bounce;
        });
    }

private:
    VEC3 m_position = {};
    float m_bounce = 0;
    // Both are uint32_t, the flag too, because VQPE_getWord stores through a pointer to that type.
    uint32_t m_axis = 0, m_isCeiling = 0;
};

/// SPHERECOLLIDER radius:1 position:(0,0,0) bounce:1 outside:1 matrix:1 systemlink:0
/// Keeps particles outside a sphere, or inside it. With "matrix" it lies in the system's space.
class SPHERE_COLLIDER : public VQPE_PLACED_OPERATOR
{
public:
    void Read(const INIFILE_LINE_DATA& items) override
    {
        VQPE_getFloat(items, "OUTSIDE:", &m_isOutside);
        VQPE_getFloat(items, "MATRIX:", &m_isInSystem);
        VQPE_getFloat(items, "RADIUS:", &m_radius);
        VQPE_getFloat(items, "BOUNCE:", &m_bounce);
        VQPE_getVector3(items, "POSITION:", &m_position);
        ReadSystemLink(items);
    }

    void Process(VQPE_SYSTEM& system) override
    {
        const VQPE_SLOTS slots(system);
        // The matrix moves the centre only. The radius is used as it was read, so a scaled system
        // does not scale its sphere.
        const VEC3 centre = VQPE_transform(m_position, m_isInSystem != 0 ? system.link.world : m_link.world);
        slots.ForEachLive([&](uint32_t slot) {
            VEC3 normal = slots.GetPosition(slot) - centre;
            const float distance = VEC3_normalise(&normal, &normal);
            // A particle exactly at the centre has no direction in which it could be moved, so it
            // is left alone.
            if (distance == 0 || (m_isOutside != 0 ? distance >= m_radius : distance <= m_radius))
                return;
            // The particle goes to the surface along the line from the centre: with radius 2, one
            // that is 1 above the centre ends 2 above it.
            slots.SetPosition(slot, centre + normal * m_radius);
            VEC3 velocity = slots.GetVelocity(slot);
            // The velocity is mirrored at the surface and then scaled as a whole, so a bounce of 0
            // stops the particle altogether, where PLANE_COLLIDER would let it slide.
            VEC3_reflect(&normal, &velocity, &velocity);
            slots.SetVelocity(slot, velocity * m_bounce);
        });
    }

private:
    float m_isOutside = 1, m_isInSystem = 1;  ///< Off only at 0.
    float m_radius = 1, m_bounce = 1;
    VEC3 m_position = {};
};

constexpr uint32_t MOVING = VQPE_LIFESPAN | VQPE_POSITION | VQPE_VELOCITY;
// The second column has to name each stream that Process touches. VQPE_SLOTS holds null for a
// stream the system lacks, and the operators here do not check for that.
constexpr VQPE_OPTYPE TYPES[] = {
    {"UPDATEPOS_VEL",  MOVING,                        VQPE_make<MOVER>},
    {"WIND",           VQPE_LIFESPAN | VQPE_VELOCITY, VQPE_make<WIND>},
    {"DRAG",           VQPE_LIFESPAN | VQPE_VELOCITY, VQPE_make<DRAG>},
    {"STEP",           VQPE_LIFESPAN | VQPE_POSITION, VQPE_make<STEPPER>},
    {"PULLALONG",      VQPE_LIFESPAN | VQPE_POSITION, VQPE_make<PULLER>},
    {"PUSHALONG",      VQPE_LIFESPAN | VQPE_VELOCITY, VQPE_make<PUSHER>},
    {"NOISE2DWIND",    VQPE_LIFESPAN | VQPE_VELOCITY, VQPE_make<NOISE_WIND>},
    {"SINEWIND",       MOVING,                        VQPE_make<SINE_WIND>},
    {"WINDENTITY",     MOVING,                        VQPE_make<WIND_SOURCE>},
    {"VORTEX",         MOVING,                        VQPE_make<VORTEX>},
    {"AXISCOLLIDER",   MOVING,                        VQPE_make<PLANE_COLLIDER>},
    {"SPHERECOLLIDER", MOVING,                        VQPE_make<SPHERE_COLLIDER>},
};

}  // namespace

// The declaration in operators.h makes this constant visible to other files. The span takes its
// length from TYPES, so a new row needs no count.
constinit const std::span<const VQPE_OPTYPE> VQPE_MOTION = TYPES;
