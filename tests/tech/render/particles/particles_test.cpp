/*
 * Runs small effects, written as text, for a known number of passes and compares the particles'
 * streams and live counts with values worked out by hand. MakeSystem builds a system from operator
 * lines, Update(passes, timeStep) runs them in the order of the file, and the helpers below read
 * the streams back. The later tests cover what surrounds the operators: starting and stopping,
 * copies of groups, parents, messages about bad files, and opening and closing the engine. As the
 * engine is shared within a test, the loops usually delete each group before making the next.
 */
#include "tests/tech/render/particles/particles_test.h"

#include "base/containers/hashname.h"
#include "base/maths/random.h"

using testing::FloatNear;
using testing::HasSubstr;
using testing::Pointwise;

namespace {

/// A value of each live particle, in the order of the slots.
std::vector<float> getValues(const VQPE_SYSTEM* system, VQPE_STREAM stream, uint32_t component = 0)
{
    std::vector<float> values;
    for (uint32_t slot = 0; slot < system->particleCount; ++slot) {
        // A lifespan of 0 marks a free slot. Streams hold one component for all slots, then the
        // next: with 100 slots, component 2 of slot 5 is at 205.
        if (system->streams[VQPE_STREAM_LIFESPAN][slot] != 0)
            values.push_back(system->streams[stream][component * system->particleCount + slot]);
    }
    return values;
}

// Reads the first live particle only. If there is none, at() throws and the test fails instead of
// reading past the end.
std::vector<float> getVector(const VQPE_SYSTEM* system, VQPE_STREAM stream)
{
    std::vector<float> vector;
    for (uint32_t axis = 0; axis < 3; ++axis)
        vector.push_back(getValues(system, stream, axis).at(0));
    return vector;
}

}  // namespace

TEST_F(ParticlesTest, EmittersPlaceWhatIsDue)
{
    // Count is a rate per unit of time, and the fraction is carried over: 2.5 over three passes is
    // 7.5, so 7 are live. Framecomp:0 makes it a rate per pass, and 0.5 there still counts as on.
    // For enabled only the lowest bit matters, so 2 is off and 3 is on. What does not fit into the
    // 100 slots is dropped, as with 3 * 60.
    const struct {
        const char* line;
        int passes;
        uint32_t live;
        // How long one pass lasts. Count:2 over three passes of 0.5 gives 3 particles.
        float timeStep = 1;
    } cases[] = {
        {"pointemitters count:0.5",                 4,  2},
        {"pointemitters count:2.5",                 3,  7},
        {"pointemitters count:2,5",                 3,  6},  // a comma separates
        {"POINTEMITTERS COUNT:2",                   3,  3, 0.5f},
        {"pointemitters count:2 framecomp:0",       3,  6, 0.5f},
        {"pointemitters count:2 framecomp:0.5",     4,  4, 0.5f},
        {"pointemitters count:60",                  3,  100},
        {"pointemitters lifespan:0",                3,  0},
        {"pointemitters enabled:2",                 3,  0},
        {"pointemitters enabled:3",                 3,  3},
        {"ringemitter segments:4",                  2,  8},
        {"ringemitter segments:4 degenerate:1",     2,  12},
        {"ringemitter segments:4 closed:0.5",       2,  10},
        {"ringemitter segments:0",                  2,  0},
        {"arcemitter count:3",                      2,  6},
        {"lineemitters count:3",                    2,  6},
        {"planeemitters count:3",                   2,  6},
        {"pointemitters count:1\ninsertdegenerate", 2,  4},
        {"pointemitters count:1\ninsertdegenerate", 80, 100},
        {"gridemitter collumns:5 rows:5",           2,  0},
        {"no such operator count:5",                2,  0},
    };
    for (const auto& [line, passes, live, timeStep] : cases) {
        const VQPE_SYSTEM* system = MakeSystem(line);
        Update(passes, timeStep);
        EXPECT_EQ(system->liveCount, live) << line;
        VQPE_groupDelete(system->group);
    }
}

// A degenerate ring repeats its first and last point, so 4 segments give 6 particles. Position and
// velocity are both given in the system's own axes and must be turned by its matrix; only the
// position is moved by it too.
TEST_F(ParticlesTest, RingsStandAroundTheSystem)
{
    VQPE_SYSTEM* system = MakeSystem("ringemitter segments:4 radius:2 degenerate:1 position:(0,0,1) velocity:(0,3,5)");
    // The system's x axis points up, its y axis to the right.
    const MTX place = {{{0, 1, 0, 0}, {1, 0, 0, 0}, {0, 0, 1, 0}, {10, 20, 30, 1}}};
    VQPE_systemSetMatrix(system, &place);
    Update(1);
    // The ring begins on the system's y axis, which is the world's x here: 10 + 2 = 12. The height
    // is 30 + 1 for all.
    EXPECT_THAT(getValues(system, VQPE_STREAM_POSITION, 0), Pointwise(FloatNear(0.02f), {12, 12, 10, 8, 10, 10}));
    EXPECT_THAT(getValues(system, VQPE_STREAM_POSITION, 1), Pointwise(FloatNear(0.02f), {20, 20, 22, 20, 18, 18}));
    EXPECT_THAT(getValues(system, VQPE_STREAM_POSITION, 2), testing::Each(31));
    // The y part of the velocity points outwards from the ring, so 3 becomes -3 on the far side.
    // The z part, 5, is the same all round.
    EXPECT_THAT(getValues(system, VQPE_STREAM_VELOCITY, 0), Pointwise(FloatNear(0.02f), {3, 3, 0, -3, 0, 0}));
    EXPECT_THAT(getValues(system, VQPE_STREAM_VELOCITY, 2), testing::Each(5));
}

/// A particle that starts at (1, 2, 3) with the velocity (4, 0, 0), after a pass of half a unit of time.
TEST_F(ParticlesTest, OperatorsMoveParticles)
{
    using VECTOR = std::vector<float>;
    // Most forces are scaled by the half unit of time: wind adds 2 * 0.5 = 1, and drag takes 4 *
    // 0.5 * 0.5 = 1 away. Step is not scaled and moves by its full direction; parts missing from a
    // vector count as 0. Windentity pushes along (1, 2, 3) / 3.742, times -2 * 0.5.
    const VECTOR start = {1, 2, 3}, speed = {4, 0, 0};
    // Colliders put a particle that is on the wrong side back on the surface and turn its speed
    // round, times bounce: 4 becomes -2 at 0.5. Comparator and outside choose which side is wrong.
    // A vortex turns about the z axis through its position; the particle is 1 away from that,
    // hence nothing happens with an inner radius of 1.5.
    const struct {
        const char* line;
        VECTOR position, velocity;
    } cases[] = {
        {"updatepos_vel", {3, 2, 3}, speed},
        {"step direction:(1,0,-1)", {2, 2, 2}, speed},
        {"step direction:(1", {2, 2, 3}, speed},
        {"wind direction:(0,2,0)", start, {4, 1, 0}},
        {"drag power:0.5", start, {3, 0, 0}},
        {"windentity power:-2 perparticle:1", start, {4 - 0.2673f, -0.5345f, -0.8018f}},
        {"axiscollider axis:x position:(2,0,0) bounce:0.5", {2, 2, 3}, {-2, 0, 0}},
        {"axiscollider axis:x position:(0,0,0) comparator:lessthan", {0, 2, 3}, {0, 0, 0}},
        {"axiscollider axis:y position:(0,1,0) bounce:1", start, speed},
        {"spherecollider position:(0,2,3) radius:2 bounce:0.5", {2, 2, 3}, {-2, 0, 0}},
        {"spherecollider position:(0,2,3) radius:0.5", start, speed},
        {"spherecollider position:(0,2,3) radius:0.5 outside:0 bounce:0", {0.5f, 2, 3}, {0, 0, 0}},
        {"vortex position:(0,2,0) attractor:2", start, {5, 0, 0}},
        {"vortex position:(0,2,0) axial:2 tangent:4", start, {4, -2, 1}},
        {"vortex position:(0,2,0) attractor:2 inner:1.5", start, speed},
        {"pullalong power:9\npushalong power:9", start, speed},
        {"sinewind frequency:0 amplitude:(0,1,0)", start, {4, 0.4794f, 0}},
    };
    for (const auto& [line, position, velocity] : cases) {
        const VQPE_SYSTEM* system =
            MakeSystem(std::string("pointemitters count:2 position:(1,2,3) velocity:(4,0,0)\n") + line);
        // One pass only, so each expected value is a single step. The last row's 0.4794 is
        // sin(0.5).
        Update(1, 0.5f);
        EXPECT_THAT(getVector(system, VQPE_STREAM_POSITION), Pointwise(FloatNear(0.001f), position)) << line;
        EXPECT_THAT(getVector(system, VQPE_STREAM_VELOCITY), Pointwise(FloatNear(0.001f), velocity)) << line;
        VQPE_groupDelete(system->group);
    }
}

/// What alpha is at each age of a particle that lives for 10 passes.
TEST_F(ParticlesTest, ValuesChangeOverALife)
{
    // Alpha climbs by 200 / 4 = 50 a pass, holds, and falls over the last five: at age 6 four
    // passes remain, so 200 * 4 / 5 = 160. A fade of 0 passes must not divide by zero; the value
    // is then at its maximum from birth to death.
    const struct {
        const char* line;
        VQPE_STREAM stream;
        uint32_t component;
        std::vector<float> values;
    } cases[] = {
        {"alphafadeupdown fadeup:4 fadedown:5 maxalpha:200",
         VQPE_STREAM_COLOUR,
         3,
         {0, 50, 100, 150, 200, 200, 160, 120, 80, 40, 0}},
        {"colorfadeupdown fadeup:0 fadedown:0 maxcolor:(0,7,0,0)",
         VQPE_STREAM_COLOUR,
         1,
         {7, 7, 7, 7, 7, 7, 7, 7, 7, 7, 7}},
        {"scaleupdown scaleup:2 scaledown:2 minscale:-2 maxscale:2",
         VQPE_STREAM_SCALE,
         0,
         {-2, 0, 2, 2, 2, 2, 2, 2, 2, 0, -2}},
        {"rgbacolorinit color:(1,2,3,4)", VQPE_STREAM_COLOUR, 2, {3, 3, 3, 3, 3, 3, 3, 3, 3, 3, 3}},
    };
    for (const auto& [line, stream, component, values] : cases) {
        // The order matters: the operator sees age 0 in the first pass because tickage comes last.
        // Singleshot keeps the only slot from being filled again, so the same particle is followed
        // throughout.
        const VQPE_SYSTEM* system = MakeSystem(
            "pointemitters count:2 lifespan:10\n" + std::string(line) + "\nkillbyage\ntickage", "count:1 singleshot:1");
        for (const float value : values) {
            Update(1);
            EXPECT_THAT(getValues(system, stream, component), Pointwise(FloatNear(0.001f), {value})) << line;
        }
        // At age 10 the particle was still there, which is why there are eleven values. Only the
        // pass after that kills it.
        Update(1);
        EXPECT_EQ(system->liveCount, 0u);
        VQPE_groupDelete(system->group);
    }
}

TEST_F(ParticlesTest, NewParticlesDiffer)
{
    const VQPE_SYSTEM* system = MakeSystem("pointemitters count:50 velocity:(1,0,0) lifespan:10\n"
                                           "initvelocityscale min:2 max:3\ninitlifespanscale min:1 max:2\n"
                                           "initscalescale min:5 max:6\ntickage");
    Update(1);
    // The scales multiply what the emitter gave: a velocity of 1 becomes 2 to 3, and a lifespan of
    // 10 becomes 10 to 20.
    const struct {
        VQPE_STREAM stream;
        float low, high;
    } cases[] = {{VQPE_STREAM_VELOCITY, 2, 3}, {VQPE_STREAM_LIFESPAN, 10, 20}, {VQPE_STREAM_SCALE, 5, 6}};
    for (const auto& [stream, low, high] : cases) {
        std::vector<float> values = getValues(system, stream);
        std::ranges::sort(values);
        EXPECT_GE(values.front(), low);
        EXPECT_LE(values.back(), high);
        // With 50 particles the values must cover more than half of the range, which they would
        // not if one random number served them all.
        EXPECT_GT(values.back() - values.front(), (high - low) / 2);
    }
    system = MakeSystem("initscalescale min:5 max:6\npointemitters\ntickage");
    Update(1);
    EXPECT_GE(getValues(system, VQPE_STREAM_SCALE).at(0), 5) << "named before the emitter";
    system = MakeSystem("pointemitters\ninitlifespanscale min:0 max:0");
    Update(5);
    EXPECT_EQ(system->liveCount, 0u) << "without a lifespan there is no life";
    system = MakeSystem("pointemitters lifespan:9\ninsertdegenerate");
    Update(1);
    EXPECT_THAT(getValues(system, VQPE_STREAM_LIFESPAN), testing::ElementsAre(9, 9)) << "copies end too";
}

TEST_F(ParticlesTest, KillersEndLives)
{
    // Three particles start: one at (0, 0, 5) and two at the origin. By default those farther away
    // than the distance die, which spares the one, and inside:0 turns that round and spares the
    // two. With the grid in between, even those from the origin end up more than 1 away.
    const struct {
        const char* line;
        uint32_t live;
    } cases[] = {
        {"killbydistance distance:1 position:(0,0,5)",                                  1},
        {"killbydistance distance:1 position:(0,0,5) inside:0",                         2},
        {"killbydistance distance:1 position:(0,0,5) inside:1 comparator:greaterthan",  1},
        {"killbydistance distance:9",                                                   3},
        {"gridemitter collumns:3 rows:3 size:(100,100,100)\nkillbydistance distance:1", 0},
    };
    for (const auto& [line, live] : cases) {
        const VQPE_SYSTEM* system =
            MakeSystem("pointemitters position:(0,0,5)\npointemitters count:2\n" + std::string(line));
        Update(1);
        EXPECT_EQ(system->liveCount, live) << line;
        VQPE_groupDelete(system->group);
    }
}

// ---- Systems and groups ---------------------------------------------------------------------------------------------

TEST_F(ParticlesTest, SystemsStartAndStop)
{
    VQPE_SYSTEM* system = MakeSystem("pointemitters lifespan:5\ntickage\nkillbyage", "count:50 warmup:2.5");
    Update(1, 0);
    EXPECT_EQ(system->liveCount, 0u) << "no time, no particles";
    // Nothing is alive at this point, so the stop takes effect at once and leaves neither flag
    // set.
    VQPE_systemPurge(system);
    VQPE_systemStop(system);
    EXPECT_FALSE(system->flags & (VQPE_RUNNING | VQPE_STOP_REQUESTED));
    VQPE_systemStart(system);
    Update(1);
    // A warm-up of 2.5 is rounded up to 3 passes, and the ordinary pass adds the fourth particle.
    // Their ages are now 4, 3, 2 and 1.
    EXPECT_EQ(system->liveCount, 4u) << "three passes in advance";
    VQPE_systemStop(system);
    Update(2);
    // A stopping system emits nothing more but lets its particles live on. The oldest has reached
    // 6, beyond its lifespan of 5, so three remain.
    EXPECT_EQ(system->liveCount, 3u);
    Update(3);
    // The stop is complete once the last particle is gone. The group notices only in the next
    // update, hence one more pass before it is inactive.
    EXPECT_FALSE(system->flags & (VQPE_RUNNING | VQPE_STOP_REQUESTED));
    EXPECT_TRUE(system->group->isActive);
    Update(1);
    EXPECT_FALSE(system->group->isActive);

    system =
        Load("group name:g enabled:1\nnewsystem count:10 enabled:1\nselfdestruct time:3\naddpop type:pointemitters\n")
            ->systems;
    // Two units of time are short of the 3 that selfdestruct waits for. Four are past it, and the
    // three particles show that emission ended after the third pass.
    Update(2);
    EXPECT_FALSE(system->flags & VQPE_STOP_REQUESTED);
    Update(2);
    EXPECT_TRUE(system->flags & VQPE_STOP_REQUESTED);
    EXPECT_EQ(system->liveCount, 3u);
}

TEST_F(ParticlesTest, InstancesPlayAsTheirTemplate)
{
    // The second group is the one returned, and names match whatever their case. The killer stands
    // before the emitters, so the two particles at the origin last until the next pass. Its centre
    // has to move with the system, or everything would die 100 units away from it.
    VQPE_GROUP* source = Load("group name:first\n"
                              "group name:second\n"
                              "newsystem name:_dx_a count:10 warmup:1 position:(9,9,9)\n"
                              "addpop type:killbydistance distance:1 position:(0,0,5) systemlink:1\n"
                              "addpop type:pointemitters count:2 framecomp:0\n"
                              "addpop type:pointemitters count:3 position:(0,0,5)\n"
                              "addpop type:pointemitters enabled:0\n"
                              "duplicatesystem name:b enabled:1\n"
                              "addpop type:setrenderstates texture:$(VQ)/white\n");
    ASSERT_TRUE(source);
    EXPECT_EQ(source->nameHash, "Second"_name);
    VQPE_GROUP* copy = VQPE_groupCreate(source);
    const MTX place = {{{1, 0, 0, 0}, {0, 1, 0, 0}, {0, 0, 1, 0}, {100, 0, 0, 1}}};
    for (VQPE_GROUP* group : {source, copy}) {
        VQPE_groupActivate(group);
        for (VQPE_SYSTEM* system = group->systems; system; system = system->next) {
            VQPE_systemSetMatrix(system, &place);
            VQPE_systemStart(system);
        }
    }
    // With one pass of warm-up these make three passes of 0.5. The emitter with count:3 gives 1.5
    // in each, 4.5 in all, so 4 whole particles.
    Update(1, 0.5f);
    Update(1, 0.5f);
    for (const VQPE_GROUP* group : {source, copy}) {
        ASSERT_TRUE(group->systems && group->systems->next && !group->systems->next->next);
        EXPECT_TRUE(group->systems->flags & VQPE_ALIGN_X);
        EXPECT_EQ(group->systems->next->nameHash, "b"_name);
        for (const VQPE_SYSTEM* system = group->systems; system; system = system->next)
            EXPECT_EQ(system->liveCount, 6u) << "2 of the last pass, and 4 where none is killed";
    }
    // The copy must go on without the group it was made from.
    VQPE_groupDelete(source);
    Update(1);
    // The previous position changes when a matrix is set and not with an update: it is still the 0
    // from before the move to 100, and the next matrix makes it 100.
    EXPECT_EQ(copy->systems->previousPosition.x, 0);
    VQPE_systemSetMatrix(copy->systems, &VQ_IDENTITY);
    EXPECT_EQ(copy->systems->previousPosition.x, 100);
}

TEST_F(ParticlesTest, ASystemFollowsItsParent)
{
    VQPE_SYSTEM* system = MakeSystem("pointemitters count:1");
    VQ_MTXLINK parent;
    VQ_MTXLINK_init(&parent);
    VQPE_systemSetParentLink(system, &parent);
    parent.local.m[3][1] = 7;
    // The link's world matrix has to be brought up to date before the update, as a change to local
    // alone does not reach it.
    VQ_MTXLINK_updateHierarchy(&parent);
    Update(1);
    EXPECT_THAT(getVector(system, VQPE_STREAM_POSITION), testing::ElementsAre(0, 7, 0));
    VQPE_groupDelete(system->group);
    // Deleting the group has to unhook its link. The parent outlives it and would otherwise point
    // to freed memory.
    EXPECT_FALSE(parent.children);
}

TEST_F(ParticlesTest, FilesThatMakeNoEffect)
{
    EXPECT_FALSE(VQPE_loadFile("nowhere.pea"));
    EXPECT_FALSE(Load(""));
    EXPECT_FALSE(Load("; a comment\naddpop type:wind\nselfdestruct\nduplicatesystem\ngroup enabled:1"));
    EXPECT_FALSE(Load("newsystem count:5\n"));
    EXPECT_THAT(log(), HasSubstr("a system needs a group before it"));
    // A system needs at least one whole slot, so 0.5 is refused just like 0, a negative count or
    // nan.
    for (const char* count : {"", "count:0", "count:-5", "count:nan", "count:0.5"}) {
        clearLog();
        EXPECT_FALSE(MakeSystem("pointemitters", count)) << count;
        EXPECT_THAT(log(), HasSubstr("COUNT:"));
    }
    // These counts load, and memory is asked for only in the update, which is why the assert is
    // announced after MakeSystem. 1073741825 floats take 2^32 + 4 bytes, which would shrink to 4
    // if worked out in 32 bits.
    for (const char* count : {"count:1e30", "count:1000000", "count:1073741825"}) {
        VQPE_SYSTEM* system = MakeSystem("pointemitters", count);
        expectAssert("Unable to allocate PE memory!");
        Update(2);
        EXPECT_FALSE(system->flags & VQPE_RUNNING) << count;
    }
}

TEST_F(ParticlesTest, MistypedWordsAreTold)
{
    const struct { const char *line, *told; } cases[] = {
        {"addpop type:pointemitters count:1 lifspan:9 ; short", "(3): nothing reads 'LIFSPAN:9' here"},
        {"addpop type:axiscollider axis:up",                    "(3): AXIS: does not know the word 'UP'"},
        {"addpop type:setrenderstates context:nowhere",         "(3): there is no render context 'NOWHERE'"},
        {"adpop type:wind",                                     "(3): there is no such word here"},
    };
    // The two lines put in front make the tested line the third, hence the (3) in each message.
    for (const auto& [line, told] : cases) {
        clearLog();
        Load(std::string("group name:a\nnewsystem count:9\n") + line);
        EXPECT_THAT(log(), HasSubstr(told)) << line;
    }
    clearLog();
    Load("group name:a\nNewsytem count:9\naddpop type:wind\naddpop type:drag");
    EXPECT_THAT(log(), HasSubstr("(3): there is no system for this line, nor for those behind it"));
    EXPECT_THAT(log(), testing::Not(HasSubstr("(4)")));
    clearLog();
    // Uses many of the known words once, along with a remark before the first group, none of which
    // may be reported.
    Load("A remark\ngroup name:a enabled:1\nnewsystem name:b count:9 warmup:1 matrix:0 singleshot:0 position:(0,0,1)\n"
         "selfdestruct time:3\naddpop type:wind direction:(0,0,1) enabled:1 framecomp:0\nduplicatesystem name:c");
    EXPECT_EQ(log(), "") << "nothing is wrong";
}

TEST_F(ParticlesTest, OpenedAndClosedOnce)
{
    // The fixture has already opened the engine, so this call must be refused and leave the first
    // one in force for the shutdown that follows.
    expectAssert("PE has already been initialised!");
    VQPE_init(1000, nullptr, 0);
    VQPE_shutdown();
    expectAssert("PE hasn't been initialised!");
    VQPE_shutdown();
    // With a fixed seed, the number drawn next shows any change in how VQPE_init uses the
    // generator. The engine is left open again, as the test found it.
    RAND_seed(1);
    VQPE_init(1 << 20, nullptr, 0);
    EXPECT_EQ(RAND_getInt(), 2914707506u) << "looks are tuned with the numbers that follow";
}
