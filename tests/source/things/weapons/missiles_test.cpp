// What is thrown or explodes by itself.
#include "furniture/furniture.h"
#include "render/textures/textures.h"
#include "scenery/effects.h"
#include "tests/support/people_test.h"
#include "weapons/projectile.h"
#include "weapons/weaponspec.h"

using testing::HasSubstr;

namespace {

class MissileTest : public PeopleTest
{
protected:
    static FURNITURE& Put(const char* model, const VEC3& position)
    {
        return *FURNITURE::CreateInstance(CELL::FindByPosition(position),
                                          {.name = model, .model = model, .position = position});
    }
    static FURNITURE& Throw(const char* model, const VEC3& position)
    {
        FURNITURE& thrown = Put(model, position);
        Projectile::Attach(thrown, HASHNAME(model), true);
        return thrown;
    }
    static bool HasEntity(const char* name) { return FURNITURE::Find(HASHNAME(name)); }
};

/// Or every end of the program would find pictures that somebody still uses.
TEST_F(MissileTest, TheArmouryLetsGoOfItsPictures)
{
    constexpr const char* PICTURES[] = {"effects/textures/decal_dst1", "effects/textures/decal_dst2",
                                        "effects/textures/decal_spt1"};
    const auto countReferences = [&] {
        uint32_t references = 0;
        for (const char* const name : PICTURES)
            if (const VQ_Texture* const picture = VQ_DB_findTexture(name))
                references += picture->references;
        return references;
    };
    LEVEL::Close();
    Armoury::Close();
    const uint32_t before = countReferences();
    Armoury::Open(writeFile("armoury.ini", "[preload]\ntexture = effects/textures/decal_dst1\n[gun g]\n"
                                           "crosshair = effects/textures/decal_dst1 effects/textures/decal_dst2\n"
                                           "crosshair = effects/textures/decal_dst2\n"
                                           "crosshair_extra = effects/textures/decal_spt1\n"));
    EXPECT_GT(countReferences(), before);
    Armoury::Close();
    EXPECT_EQ(countReferences(), before);
}

/// As into a room that he doesn't look into afterwards.
TEST_F(MissileTest, GoesOffUnseen)
{
    FURNITURE& grenade = Throw("grenade", {0, 15, 1});
    grenade.Activate();
    MAIN_getPlayer()->SetPosition({-6, -4, 1}, 0);
    Step(1);
    ASSERT_FALSE(grenade.cell->IsUpdated());
    EXPECT_NEAR(grenade.GetPosition().z, 0, 0.2f) << "it lies on the floor";
    Step(6);
    EXPECT_FALSE(HasEntity("grenade"));
}

/// Or there would soon be no room in the level's list of what is updated everywhere.
TEST_F(MissileTest, WhatWasShotTwiceRestsBehindItsBlast)
{
    const_cast<MissileSpec*>(static_cast<const MissileSpec*>(Armoury::FindWeaponSpec("grenade"_name)))->deletesFurniture = false;
    FURNITURE& barrel = Throw("grenade", {0, 4, 0.1f});
    Projectile::Attach(barrel);
    EXPECT_TRUE(barrel.flags & ENTITY_FLAG_GLOBAL);
    EXPECT_TRUE(StepUntil(10, [&] { return !barrel.mover; }));
    EXPECT_FALSE(barrel.flags & ENTITY_FLAG_GLOBAL);
}

TEST_F(MissileTest, BurnsItsFuseAndHurtsOnce)
{
    const NPC& near = Make("near", "pos = 0 4 0\nhealth = 200");
    const NPC& far = Make("far", "pos = 0 13 0\nhealth = 200");
    Throw("grenade", {-2, 4, 0.1f});
    Step(1);
    const uint32_t claim = MAIN_getPlayer()->ClaimScript();  // nothing goes off in cut scenes
    Step(3);
    MAIN_getPlayer()->ReleaseScript(claim);
    MAIN_getPlayer()->health.SetHealth(0);  // nor when he is dead
    Step(3);
    MAIN_getPlayer()->health.SetHealth(100);
    Step(1.9f);
    EXPECT_EQ(near.health, 200);
    Step(0.3f);
    EXPECT_NEAR(near.health, 200 - 10 * 5.75f, 3);
    EXPECT_EQ(far.health, 200);
    EXPECT_TRUE(HasEntity("grenade"));
    Step(2.4f);
    EXPECT_FALSE(HasEntity("grenade"));
}

TEST_F(MissileTest, IsSeenOverWaterToo)
{
    const auto& effects = ENTITY_MANAGER::FindManager("PARTICLESYS"_name)->GetEntities();
    MAIN_getPlayer()->SetPosition({-25, 8, 0});
    Step(0.5f);
    for (const char* name : {"grenade", "molotov"}) {
        Projectile::Attach(Put("key", {-14.8f, 3.3f, 0.1f}), HASHNAME(name), true);  // over a puddle
        const auto before = effects.GetCount();
        EXPECT_TRUE(StepUntil(4, [&] { return effects.GetCount() > before; })) << name;
        Step(3);
    }
}

TEST_F(MissileTest, GoesOffOnContactButNotInTheHand)
{
    const NPC& thrower = Make("thrower", "pos = 0 4 0\nhealth = 200");
    StepFrame();
    FURNITURE& bottle = Throw("molotov", thrower.GetPosition() + VEC3{0, 0, 0.3f});
    bottle.flags &= ~LOOSE_PHYSICAL;
    Step(0.5f);
    EXPECT_EQ(thrower.health, 200);
    bottle.MoveTo(bottle.cell, thrower.GetPosition() + VEC3{2, 0, 0.5f});
    Step(0.1f);
    EXPECT_EQ(thrower.health, 200);
    bottle.MoveTo(bottle.cell, thrower.GetPosition() + VEC3{0, 0.3f, 0.3f});
    Step(0.1f);
    EXPECT_LT(thrower.health, 200);
}

TEST_F(MissileTest, FireOnTheGroundBurnsWhoStandsInIt)
{
    PLAYER& player = *MAIN_getPlayer();
    player.SetPosition({2, 4, 0});
    Throw("molotov", {-2, 4, 0.1f});
    Step(1.5f);
    const float before = player.health.GetHealth();
    Step(1);
    EXPECT_EQ(player.health.GetHealth(), before);
    player.SetPosition({-1.8f, 4, 0});
    Step(2);
    EXPECT_LT(player.health.GetHealth(), before - 10);
}

TEST_F(MissileTest, RefusesWhatCannotExplode)
{
    FURNITURE& barrel = Put("barrel", {-2, 4, 0});
    for (const HASHNAME name : {HASHNAME("Beretta"), HASHNAME("unheard of")})
        Projectile::Attach(barrel, name, false);
    EXPECT_FALSE(barrel.mover);
    EXPECT_THAT(log(), HasSubstr("'Beretta' is no missile: 'barrel' does not explode"));
}

/// It flies farther in a frame than it is large.
TEST_F(MissileTest, BouncesOffAThinWallHoweverHardItIsThrown)
{
    for (const float x : {-6.4f, -6.1f, -5.8f}) {
        FURNITURE& grenade = Throw("grenade", {x, 3, 1.7f});
        CELL* const yard = grenade.cell;
        grenade.Activate();
        grenade.body->SetLinearVelocity({0, -21.75f + x, 0});
        Step(1);
        EXPECT_EQ(grenade.cell, yard) << x;
        EXPECT_GT(grenade.GetPosition().y, 0) << x;
        grenade.TakeAway();
    }
}

TEST_F(MissileTest, IsGoneWhenThrownOutOfTheWorld)
{
    Throw("grenade", {0, 0, -500});
    Step(0.1f);
    EXPECT_FALSE(HasEntity("grenade"));
}

}  // namespace
