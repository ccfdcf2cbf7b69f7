// The sample game's effects, played as the game does.
#include "tests/tech/render/particles/particles_test.h"

#include "base/startup/environment.h"

TEST_F(ParticlesTest, SampleEffectsLiveAndEnd)
{
    ENV_addVar("FX", "global/fx");
    for (const char* name : {"effects/dust.pea", "effects/sparks.pea", "effects/rain.pea", "effects/strip.pea"}) {
        VQPE_GROUP* group = VQPE_loadFile(name);
        ASSERT_TRUE(group) << name;
        VQPE_groupActivate(group);
        for (VQPE_SYSTEM* system = group->systems; system; system = system->next) {
            VQPE_systemSetMatrix(system, &VQ_IDENTITY);
            VQPE_systemStart(system);
        }
        // 200 passes of 0.5 let each system run for 100 units of time before its particles are
        // counted.
        Update(200, 0.5f);
        for (VQPE_SYSTEM* system = group->systems; system; system = system->next) {
            EXPECT_GT(system->liveCount, 10u) << name;
            // The comparison is strict: a system that has filled its whole pool fails as well.
            EXPECT_LT(system->liveCount, system->particleCount) << name << " wants more particles than it has";
            VQPE_systemStop(system);
        }
        // Nothing here deactivates the group. It has to become inactive by itself within another
        // 100 units, once its systems are stopped.
        Update(200, 0.5f);
        EXPECT_FALSE(group->isActive) << name;
        VQPE_groupDelete(group);
    }
    EXPECT_THAT(log(), testing::Not(testing::HasSubstr("MISSING")));
}
