// Effect files with numbers that nobody meant: they may look odd, but must end and stay within their memory.
#include "tests/tech/render/particles/particles_test.h"

namespace {

/// Every operator, with all its numbers.
constexpr const char* OPERATORS[] = {
    "pointemitters count:# lifespan:# velocity:(#,#,#) position:(#,#,#)",
    "ringemitter count:# lifespan:# velocity:(#,#,#) position:(#,#,#) radius:# segments:# spin:# inertia:# degenerate:#"
    " closed:#",
    "arcemitter count:# lifespan:# velocity:(#,#,#) position:(#,#,#) radius:# anglefrom:# angleto:#",
    "lineemitters count:# lifespan:# velocity:(#,#,#) point1:(#,#,#) point2:(#,#,#) inertia:#",
    "planeemitters count:# lifespan:# velocity:(#,#,#) point1:(#,#,#) point2:(#,#,#)",
    "insertdegenerate",
    "killbydistance distance:# position:(#,#,#) systemlink:#",
    "rgbacolorinit color:(#,#,#,#)",
    "initvelocityscale min:# max:#",
    "initlifespanscale min:# max:#",
    "initscalescale min:# max:#",
    "colorfadeupdown fadeup:# fadedown:# mincolor:(#,#,#,#) maxcolor:(#,#,#,#)",
    "alphafadeupdown fadeup:# fadedown:# minalpha:# maxalpha:#",
    "scaleupdown scaleup:# scaledown:# minscale:# maxscale:#",
    "wind direction:(#,#,#)",
    "drag power:#",
    "step direction:(#,#,#)",
    "noise2dwind power:(#,#,#) scale:(#,#,#) speed:#",
    "sinewind rate:# frequency:# amplitude:(#,#,#)",
    "windentity power:# perparticle:#",
    "vortex position:(#,#,#) tangent:# axial:# attractor:# inner:# outer:# systemlink:#",
    "axiscollider position:(#,#,#) bounce:# systemlink:#",
    "spherecollider radius:# position:(#,#,#) bounce:# outside:# matrix:# systemlink:#",
    "uvplaneproject pos:(#,#,#) up:(#,#,#) dir:(#,#,#) width:# height:# matrix:#",
    "setrenderstates blend:alpha priority:# ztest:# zwrite:# alphatest:# alphathreshold:# fog:# lighting:#",
    "setrenderstates texture:backbuffer",
    "renderbillboards size:# rotspeed:# randrot:#",
    "renderflatquad size:# rotspeed:#",
    "renderkite size:# power:# zbias:#",
    "rendertoffee size:# power:# zbias:# incolor:(#,#,#,#) outcolor:(#,#,#,#)",
    "renderrain width:# height:# direction:(#,#,#) color:(#,#,#,#) uscale:# vscale:# uscroll:# vscroll:# ustride:#"
    " vstride:# position:(#,#,#) fadecolor:(#,#,#,#) fadedistancenear:# fadedistancemax:# fadedistancefar:#",
    "renderstrip vtile:#",
    "renderstripsegments count:# closed:# utile:# vtile:# vscroll:#",
};
// Chosen for the edges of number types: an empty value, 1e30, which fits a float but no 32-bit
// integer, 3e38 just below the largest float, 1e999 beyond even a double, 2147483648, one more
// than a signed 32-bit integer holds, and 1e-40, too small for a normal float.
constexpr const char* NUMBERS[] = {"",      "0",    "1",     "-1",  "3",          "1e30",
                                   "-1e30", "3e38", "1e999", "nan", "2147483648", "1e-40"};

// Puts number in place of the mark with the index which, counted from 0, and others in place of
// the rest. For "min:# max:#", which 1, number "nan" and others "1" give "min:1 max:nan". An index
// past the last mark puts others everywhere.
std::string fill(std::string line, size_t which, const char* number, const char* others)
{
    size_t index = 0;
    // The search goes on from the same place and not one further, because an empty replacement
    // moves the next character there. It ends because the texts put in hold no mark themselves.
    for (size_t at = line.find('#'); at != std::string::npos; at = line.find('#', at), ++index)
        line.replace(at, 1, index == which ? number : others);
    return line;
}

}  // namespace

using DamagedEffectTest = ParticlesTest;

// An operator with n marks gives (n + 1) * 12 systems, all loaded as one text. For wind, with
// three marks, that is 48.
TEST_F(DamagedEffectTest, AnyNumberAnywhere)
{
    for (const char* line : OPERATORS) {
        std::string effects;
        const size_t count = std::ranges::count(std::string_view(line), '#');
        // Runs one past the last mark on purpose: in that extra round each mark gets the number at
        // once, where the other rounds use 1 for the rest.
        for (size_t which = 0; which <= count; ++which) {
            // The ring emitter comes first so that the operator has particles to work on, and the
            // killer and the renderers behind it have to cope with whatever it leaves.
            for (const char* number : NUMBERS)
                effects += DescribeSystem("ringemitter segments:3 lifespan:4\n" +
                                              fill(line, which, number, which == count ? number : "1") +
                                              "\nupdatepos_vel\ntickage\nkillbyage\nrenderbillboards\nrendertoffee\n"
                                              "renderstrip\nrenderstripsegments count:3 closed:1",
                                          "count:20 warmup:2");
        }
        Load(effects);
        Update(3);
        // Takes the first group each time, so the loop relies on VQPE_groupDelete to unhook it
        // from the engine's list.
        while (peEngine->groups) {
            const VQPE_SYSTEM* system = peEngine->groups->systems;
            // The live particles must never outnumber the slots, whatever the emitters were told.
            EXPECT_LE(system->liveCount, system->particleCount) << line;
            VQPE_groupDelete(peEngine->groups);
        }
    }
}

TEST_F(DamagedEffectTest, WarmUpsWithoutEnd)
{
    // A warm-up is a number of passes made in advance, so these would never finish, or cannot be
    // counted, if taken at their word. That Update returns is half of the test; the live particle
    // shows that the system still ran.
    for (const char* passes : {"1e30", "1e999", "nan", "-1"}) {
        const VQPE_SYSTEM* system = MakeSystem("pointemitters count:1", std::string("count:9 warmup:") + passes);
        Update(1);
        EXPECT_GT(system->liveCount, 0u) << passes;
        VQPE_groupDelete(system->group);
    }
}

TEST_F(DamagedEffectTest, GridsThatAreTooLarge)
{
    // The system has 20 slots, so 21 columns is the first width that does not fit. 65536 * 65536
    // is 2^32, which becomes 0 in 32 bits and would look like an empty grid if multiplied there.
    // Zero and negative sizes pass without an assert.
    const struct {
        const char* line;
        int asserts;
    } cases[] = {
        {"gridemitter",                           0},
        {"gridemitter collumns:0 rows:1e30",      0},
        {"gridemitter collumns:-1 rows:-1",       0},
        {"gridemitter collumns:21",               1},
        {"gridemitter collumns:1e30 rows:1e30",   1},
        {"gridemitter collumns:65536 rows:65536", 1},
    };
    for (const auto& [line, asserts] : cases) {
        if (asserts)
            expectAssert("VQ_PE_OP_gridEmitter", asserts);
        const VQPE_SYSTEM* system = MakeSystem(
            std::string(line) + "\npointemitters\nkillbydistance distance:0.5\nrenderbillboards", "count:20");
        Update(1);
        VQPE_groupDelete(system->group);
    }
}
