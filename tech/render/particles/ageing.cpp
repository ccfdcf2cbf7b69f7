// Operators that begin, age, colour and end the particles' lives. A new particle has the age 0 until TICKAGE, so what
// initialises it stands between its emitter and TICKAGE.
#include <algorithm>

#include "base/maths/random.h"
#include "render/particles/operators.h"

namespace {

/// TICKAGE
class AGE_TICKER : public VQPE_OPERATOR
{
public:
    void Process(VQPE_SYSTEM& system) override
    {
        const VQPE_SLOTS slots(system);
        // The step is fetched once and captured by value beside the age array, so the same amount
        // is added for each slot of the pass.
        slots.Update(slots.age, [age = slots.age, step = GetStep()](uint32_t slot) { return age[slot] + step; });
    }
};

/// KILLBYAGE
class AGE_KILLER : public VQPE_OPERATOR
{
public:
    void Process(VQPE_SYSTEM& system) override
    {
        const VQPE_SLOTS slots(system);
        slots.ForEachLive([&](uint32_t slot) {
            // The comparison is strict, so a particle still lives when its age equals its
            // lifespan: with a lifespan of 30 and steps of 1 it stays at 30 and ends at 31.
            if (slots.age[slot] > slots.lifespan[slot])
                VQPE_kill(system, slots, slot);
        });
    }
};

/// KILLBYDISTANCE distance:0 position:(0,0,0) systemlink:0
/// Ends what is farther away; with comparator:lessthan, or "inside", what is nearer.
class DISTANCE_KILLER : public VQPE_PLACED_OPERATOR
{
public:
    void Read(const INIFILE_LINE_DATA& items) override
    {
        const char* text;
        VQPE_getFloat(items, "DISTANCE:", &m_distance);
        // What counts is that INSIDE: is there; its text is not looked at. COMPARATOR: is read
        // into the same member afterwards, so that its word has the last say when a line gives
        // both.
        m_killsInside = VQPE_getString(items, "INSIDE:", &text);
        VQPE_getWord(items, "COMPARATOR:", VQPE_COMPARATORS, &m_killsInside);
        ReadPosition(items);
        ReadSystemLink(items);
    }

    void Process(VQPE_SYSTEM& system) override
    {
        const VQPE_SLOTS slots(system);
        const VEC3 centre = MTX_getRow(GetFrame(), 3);
        // Squares are compared, which spares a root for each particle. With DISTANCE:5 the limit
        // is 25: a particle at (3,4,1) from the centre has 26 and ends as too far, one at (3,4,0)
        // has exactly 25 and stays in either mode. The sign of the distance is lost here.
        const float limit = m_distance * m_distance;
        slots.ForEachLive([&](uint32_t slot) {
            const VEC3 away = slots.GetPosition(slot) - centre;
            const float distance = dot(away, away);
            if (m_killsInside ? distance < limit : distance > limit)
                VQPE_kill(system, slots, slot);
        });
    }

private:
    float m_distance = 0;
    uint32_t m_killsInside = 0;
};

// ---- New particles --------------------------------------------------------------------------------------------------

/// Changes what has just been emitted.
template<class WORK>
void forEachNew(const VQPE_SLOTS& slots, WORK work)
{
    // Free slots are passed over, and new means an age of exactly 0. While the age stays 0, for
    // want of a TICKAGE or with a step of 0, the work is done again in the next pass. Work that
    // multiplies a value would then add up, while work that sets a constant would not.
    slots.ForEachLive([&](uint32_t slot) {
        if (slots.age[slot] == 0)
            work(slot);
    });
}

/// RGBACOLORINIT color:(255,255,255,255)
class COLOUR_SETTER : public VQPE_OPERATOR
{
public:
    void Read(const INIFILE_LINE_DATA& items) override { VQPE_getVector4(items, "COLOR:", &m_colour); }

    void Process(VQPE_SYSTEM& system) override
    {
        const VQPE_SLOTS slots(system);
        forEachNew(slots, [&](uint32_t slot) {
            slots.colour[0][slot] = m_colour.x;
            slots.colour[1][slot] = m_colour.y;
            slots.colour[2][slot] = m_colour.z;
            slots.colour[3][slot] = m_colour.w;
        });
    }

private:
    VEC4 m_colour = {255, 255, 255, 255};
};

/// For each new particle a number of its own: min:0 max:1
class RANDOMISER : public VQPE_OPERATOR
{
public:
    void Read(const INIFILE_LINE_DATA& items) override
    {
        VQPE_getFloat(items, "MIN:", &m_min);
        VQPE_getFloat(items, "MAX:", &m_max);
    }

protected:
    // Each call draws afresh, so whoever needs one factor for several values must keep the result.
    float Draw() const
    {
        constexpr uint32_t MASK = 0x7FFF;
        // The low 15 bits give 0 to 32767, and dividing by 32767 lets t reach both 0 and 1. MIN:2
        // MAX:4 therefore yields exactly 2 for no bits set and exactly 4 for all of them. A
        // minimum above the maximum works too, as this is only a blend.
        const float t = static_cast<float>(RAND_getInt() & MASK) / MASK;
        return (1 - t) * m_min + t * m_max;
    }

private:
    float m_min = 0, m_max = 1;
};

/// INITVELOCITYSCALE
class VELOCITY_SCALER : public RANDOMISER
{
public:
    void Process(VQPE_SYSTEM& system) override
    {
        const VQPE_SLOTS slots(system);
        // One draw scales the whole vector, so the direction is kept and the speed changes; a
        // negative factor turns the particle round.
        forEachNew(slots, [&](uint32_t slot) { slots.SetVelocity(slot, slots.GetVelocity(slot) * Draw()); });
    }
};

/// INITLIFESPANSCALE
class LIFESPAN_SCALER : public RANDOMISER
{
public:
    void Process(VQPE_SYSTEM& system) override
    {
        const VQPE_SLOTS slots(system);
        forEachNew(slots, [&](uint32_t slot) {
            slots.lifespan[slot] *= Draw();
            // A draw of 0 takes the whole lifespan away, and the slot is then no longer live. The
            // particle was counted when it was emitted, so it has to be ended through VQPE_kill
            // instead of just dropping out of the live slots.
            if (!slots.IsLive(slot))
                VQPE_kill(system, slots, slot);
        });
    }
};

/// INITSCALESCALE
class SIZE_SETTER : public RANDOMISER
{
public:
    void Process(VQPE_SYSTEM& system) override
    {
        const VQPE_SLOTS slots(system);
        for (uint32_t slot = 0; slot < slots.count; ++slot) {
            // The number replaces the scale and does not multiply it. Emitters leave the scale
            // alone, so what is put into a free slot here is still there when a particle is
            // emitted into it later in the pass.
            if (slots.age[slot] == 0)  // Free slots too, for effects that name it before the emitter.
                slots.scale[slot] = Draw();
        }
    }
};

// ---- Over a life ----------------------------------------------------------------------------------------------------

/// A value that rises at the beginning of each life and falls at its end.
struct RAMP {
    float up = 1, down = 1;  ///< How long that takes.
    float min = 0, max = 1;

    // The keywords must come in the order up, down, min, max. A keyword that the line lacks leaves
    // its member alone, which is how the owner's defaults survive.
    void Read(const INIFILE_LINE_DATA& items, const std::array<const char*, 4>& keywords)
    {
        VQPE_getFloat(items, keywords[0], &up);
        VQPE_getFloat(items, keywords[1], &down);
        VQPE_getFloat(items, keywords[2], &min);
        VQPE_getFloat(items, keywords[3], &max);
    }

    void Apply(const VQPE_SLOTS& slots, float* values, float lowest) const
    {
        // These are changes per unit of age. With a time of 0 the division gives no usable number,
        // so the selection below must not pick that branch: no age is below an up of 0, and
        // fallTime deals with down.
        const float range = max - min, rise = range / up, fall = range / down;
        const float fallTime = down > 0 ? down : -INFINITY;  // Nothing to fall in: stays up.
        slots.Update(values, [=, *this, age = slots.age, lifespan = slots.lifespan](uint32_t slot) {
            const float left = lifespan[slot] - age[slot];
            // With up and down 10, min 0, max 255 and a lifespan of 50, age 5 gives 127.5, age 20
            // gives 255 and age 45, with 5 left, 127.5 again. Past its lifespan a particle has a
            // negative rest, and one of -1 would give -25.5; the lower bound holds colours at 0.
            const float rising = min + rise * age[slot], falling = std::max(min + fall * left, lowest);
            const float high = left > fallTime ? max : falling;
            // The rise goes first. A life of 8 with up and down 10 is still rising at age 7, so it
            // ends without having fallen.
            return age[slot] < up ? rising : high;
        });
    }
};

/// COLORFADEUPDOWN fadeup:1 fadedown:1 mincolor:(0,0,0,0) maxcolor:(255,255,255,255)
class COLOUR_FADER : public VQPE_OPERATOR
{
public:
    void Read(const INIFILE_LINE_DATA& items) override
    {
        VQPE_getFloat(items, "FADEUP:", &m_up);
        VQPE_getFloat(items, "FADEDOWN:", &m_down);
        VQPE_getVector4(items, "MINCOLOR:", &m_min);
        VQPE_getVector4(items, "MAXCOLOR:", &m_max);
    }

    void Process(VQPE_SYSTEM& system) override
    {
        const VQPE_SLOTS slots(system);
        const float min[] = {m_min.x, m_min.y, m_min.z, m_min.w}, max[] = {m_max.x, m_max.y, m_max.z, m_max.w};
        // Each channel gets a ramp of its own with the same times. The temporary may go at once,
        // as Apply copies it into the function it hands on.
        for (int channel = 0; channel < 4; ++channel)
            RAMP{m_up, m_down, min[channel], max[channel]}.Apply(slots, slots.colour[channel], 0);
    }

private:
    float m_up = 1, m_down = 1;
    VEC4 m_min = {}, m_max = {255, 255, 255, 255};
};

/// ALPHAFADEUPDOWN fadeup:1 fadedown:1 minalpha:0 maxalpha:255
class ALPHA_FADER : public VQPE_OPERATOR
{
public:
    void Read(const INIFILE_LINE_DATA& items) override
    {
        m_ramp.Read(items, {"FADEUP:", "FADEDOWN:", "MINALPHA:", "MAXALPHA:"});
    }
    void Process(VQPE_SYSTEM& system) override
    {
        const VQPE_SLOTS slots(system);
        // Only the fourth channel is written, and it is replaced, not multiplied. Behind a
        // COLORFADEUPDOWN this therefore overrules the alpha from there and keeps the other three
        // channels.
        m_ramp.Apply(slots, slots.colour[3], 0);
    }

private:
    RAMP m_ramp = {.max = 255};
};

/// SCALEUPDOWN scaleup:1 scaledown:1 minscale:0 maxscale:1
class SIZE_FADER : public VQPE_OPERATOR
{
public:
    void Read(const INIFILE_LINE_DATA& items) override
    {
        m_ramp.Read(items, {"SCALEUP:", "SCALEDOWN:", "MINSCALE:", "MAXSCALE:"});
    }
    void Process(VQPE_SYSTEM& system) override
    {
        const VQPE_SLOTS slots(system);
        // Sizes have no lower bound, so they go on falling below the minimum if a particle
        // outlives its lifespan.
        m_ramp.Apply(slots, slots.scale, -INFINITY);
    }

private:
    RAMP m_ramp;
};

constexpr uint32_t LIFE = VQPE_LIFESPAN | VQPE_AGE;
// The mask names the particle arrays that an operator works on. The operators here use them
// without a test for null, so one that starts to touch another array needs its flag added in this
// table.
constexpr VQPE_OPTYPE TYPES[] = {
    {"TICKAGE",           LIFE,                 VQPE_make<AGE_TICKER>},
    {"KILLBYAGE",         LIFE,                 VQPE_make<AGE_KILLER>},
    {"KILLBYDISTANCE",    LIFE | VQPE_POSITION, VQPE_make<DISTANCE_KILLER>},
    {"RGBACOLORINIT",     LIFE | VQPE_COLOUR,   VQPE_make<COLOUR_SETTER>},
    {"INITVELOCITYSCALE", LIFE | VQPE_VELOCITY, VQPE_make<VELOCITY_SCALER>},
    {"INITLIFESPANSCALE", LIFE,                 VQPE_make<LIFESPAN_SCALER>},
    {"INITSCALESCALE",    LIFE | VQPE_SCALE,    VQPE_make<SIZE_SETTER>},
    {"COLORFADEUPDOWN",   LIFE | VQPE_COLOUR,   VQPE_make<COLOUR_FADER>},
    {"ALPHAFADEUPDOWN",   LIFE | VQPE_COLOUR,   VQPE_make<ALPHA_FADER>},
    {"SCALEUPDOWN",       LIFE | VQPE_SCALE,    VQPE_make<SIZE_FADER>},
};

}  // namespace

constinit const std::span<const VQPE_OPTYPE> VQPE_AGEING = TYPES;
