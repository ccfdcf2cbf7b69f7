#include "scenery/effects.h"

#include "render/particles/particles.h"
#include "tests/support/whole_game_test.h"

namespace {

using testing::HasSubstr;
using testing::Not;

class EffectsTest : public WholeGameTest
{
protected:
    /// An effect that goes on until it is stopped.
    PARTICLE_EFFECT* Load(const std::string& name, int32_t copies)
    {
        const std::string file = writeFile(name + ".pea",
                                           "group name:test\n"
                                           "newsystem name:_dx_smoke count:4 enabled:1\n"
                                           "addpop type:planeemitters point1:(0,0,0) point2:(0,0,0) count:4 lifespan:2 "
                                           "velocity:(0,0,0)\naddpop type:tickage\naddpop type:killbyage\n");
        const PARTICLESYS_GLOBAL_LOAD mayLoad;
        return PARTICLESYS::GetEffectReference(file.c_str(), copies);
    }
    static void Update()
    {
        ENTITY_setStamp(ENTITY_getStamp() + 1);
        VQPE_setCamera(nullptr);
        VQPE_update(1);
        ENTITY_MANAGER::FindManager("PARTICLESYS"_name)->Update(0, ENTITY_getStamp());
    }
    static int32_t Count() { return ENTITY_MANAGER::FindManager("PARTICLESYS"_name)->GetEntities().GetCount(); }
};

TEST_F(EffectsTest, TheOldestCopyGoesWhenAllPlay)
{
    PARTICLE_EFFECT* const effect = Load("smoke", 2);
    PARTICLESYS* const first = PARTICLESYS::Create(effect, {.position = {1, 0, 0}});
    PARTICLESYS* const second = PARTICLESYS::Create(effect, {.position = {2, 0, 0}});
    PARTICLESYS_OWNER owner;
    owner.Keep(PARTICLESYS::Create(effect, {.position = {3, 0, 0}}));
    EXPECT_FALSE(first->IsPlaying());
    EXPECT_TRUE(second->IsPlaying());
    EXPECT_TRUE(PARTICLESYS::Create(effect, {.position = {}})->IsPlaying());
    EXPECT_FALSE(second->IsPlaying());
    // Nobody takes what somebody keeps.
    EXPECT_FALSE(PARTICLESYS::Create(effect, {.position = {}})->IsPlaying());
    EXPECT_THAT(log(), HasSubstr("run out of instances"));

    for (int i = 0; i < 3; ++i)
        Update();
    EXPECT_EQ(Count(), 2);
    owner.Get()->Destroy();
    EXPECT_EQ(owner.Get(), nullptr);
}

TEST_F(EffectsTest, EndsWithItsLastParticle)
{
    PARTICLESYS* const smoke = PARTICLESYS::Create(Load("smoke", 1), {.position = {}});
    for (int i = 0; i < 5; ++i)
        Update();
    EXPECT_TRUE(smoke->IsPlaying());
    smoke->Stop();
    for (int i = 0; i < 6; ++i)
        Update();
    EXPECT_EQ(Count(), 0);
}

TEST_F(EffectsTest, PointsAlongItsDirectionAndFollowsItsParent)
{
    PARTICLE_EFFECT* const effect = Load("smoke", 1);
    VQ_MTXLINK cart;
    VQ_MTXLINK_init(&cart);
    MTX_translation(&cart.local, 5, 0, 0);
    VQ_MTXLINK_updateHierarchy(&cart);
    PARTICLESYS_OWNER owner;
    owner.Keep(PARTICLESYS::Create(effect, {.position = {0, 0, 1}, .direction = {0, -3, 0}, .parent = &cart}));
    const MTX& place = cart.children->world;
    EXPECT_EQ(place.m[0][1], -1);
    EXPECT_EQ(place.m[1][2], 1);
    EXPECT_EQ(place.m[3][0], 5);
    EXPECT_EQ(place.m[3][2], 1);
    owner.Keep(nullptr);
    EXPECT_EQ(cart.children, nullptr);
}

TEST_F(EffectsTest, FilesAreReadOnlyWhileSomethingOpens)
{
    EXPECT_EQ(PARTICLESYS::GetEffectReference("effects/strip.pea"), nullptr);
    EXPECT_THAT(log(), HasSubstr("can't find effect file 'effects/strip.pea'"));
    const PARTICLESYS_GLOBAL_LOAD mayLoad;
    EXPECT_EQ(PARTICLESYS::GetEffectReference(std::string(300, 'x').c_str()), nullptr);
    PARTICLE_EFFECT* const strip = PARTICLESYS::GetEffectReference("effects/strip.pea");
    EXPECT_TRUE(strip);
    PARTICLESYS_levelClose();
    EXPECT_EQ(PARTICLESYS::GetEffectReference("effects/strip.pea"), strip);
}

TEST_F(EffectsTest, SlipsInTheListOfSizesAreTold)
{
    PARTICLESYS_close();
    clearLog();
    PARTICLESYS_open(writeFile("particles.ini", "[partcle_bounds]\nbounds a 1\n[particle_bounds]\n"
                                                "bounds effects/strip.pea 1\nbunds a 1\nbounds a\nbounds a 1\n"
                                                "fire effects/strip.pea flmaes\n"));
    const PARTICLESYS_GLOBAL_LOAD mayLoad;
    PARTICLESYS::GetEffectReference("effects/strip.pea");
    for (const char* slip : {"(1): there is no such word here", "(5): there is no such word here",
                             "(6): it needs an effect and one value", "(7): there is no such effect",
                             "effects/strip.pea burns nobody"})
        EXPECT_THAT(log(), HasSubstr(slip));
    EXPECT_THAT(log(), Not(HasSubstr("(4)")));
}

}  // namespace
