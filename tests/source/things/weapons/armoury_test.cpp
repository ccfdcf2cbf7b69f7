#include "weapons/armoury.h"

#include "developer/constants.h"
#include "tests/support/platform_test.h"
#include "weapons/projectile.h"
#include "weapons/weapon.h"

using testing::HasSubstr;

namespace {

class ArmouryTest : public PlatformTest
{
protected:
    ~ArmouryTest() override { Armoury::Close(); }

    void Open(const char* text) { Armoury::Open(writeFile("armoury.ini", text)); }
    /// A gun whose section has these lines.
    const GunSpec& OpenGun(const std::string& lines)
    {
        Armoury::Close();
        Open(("[gun g]\n" + lines).c_str());
        return *static_cast<const GunSpec*>(Armoury::FindWeaponSpec("g"_name));
    }
};

TEST_F(ArmouryTest, GunsAreReadAsTheirLinesSay)
{
    EXPECT_FLOAT_EQ(OpenGun("RateOfFire = 600").secondsPerRound, 0.1f);

    EXPECT_TRUE(OpenGun("ClipCapacity = 8 single").isSingleLoad);
    const GunSpec& gun = OpenGun("ClipCapacity = 8 single\nClipCapacity = 8");
    EXPECT_EQ(gun.clipCapacity, 8);
    EXPECT_FALSE(gun.isSingleLoad);

    EXPECT_TRUE(OpenGun("recoil = high").hasHighRecoil);
    EXPECT_EQ(OpenGun("recoil = high").recoil, 30);
    EXPECT_FALSE(OpenGun("recoil = low 12").hasHighRecoil);
    EXPECT_EQ(OpenGun("recoil = low 12").recoil, 12);

    EXPECT_EQ(OpenGun("FireSound = a::1 a::2 a::3 a::4 a::5 a::6").fireSounds.count, 4u);
    EXPECT_EQ(OpenGun("type = harpoon").type, GUN_OTHER);
    EXPECT_EQ(OpenGun("hold = HoldBothHandedFixed").hold, HOLD_FIXED);

    EXPECT_EQ(OpenGun("model = " + std::string(30, 'm')).model, std::string(30, 'm'));
    expectAssert("Model tooooo long");
    EXPECT_STREQ(OpenGun("model = " + std::string(31, 'm')).model, "");
}

TEST_F(ArmouryTest, WhatAGunLacksIsLoggedAndReplaced)
{
    const GunSpec& gun =
        OpenGun("MuzzleVelocity = 0\nRateOfFire = -5\nReloadTime = soon\nProjectileType = nothing\nzoom = 1\n"
                "FireSound = loud\nClipCapacity = 0 singel\nrecoil = hgih\nsecond_copy = of");
    EXPECT_EQ(gun.muzzleVelocity, 300);
    EXPECT_FLOAT_EQ(gun.secondsPerRound, 0.1f);
    EXPECT_EQ(gun.reloadTime, 10);
    for (const char* complaint : {"'g' needs a MuzzleVelocity", "'g' needs a RateOfFire", "'g' needs a ReloadTime",
                                  "'g' has no EffectiveRange", "'g' needs a ClipCapacity", "'g' needs a MaxNumOfClips", "'g' has no ProjectileType", "'g' has no model",
                                  "soon is no number", "zoom needs", "BANK::SOUND, not 'loud'",
                                  "singel is none of", "hgih is none of", "of is none of"})
        EXPECT_THAT(log(), HasSubstr(complaint));
}

TEST_F(ArmouryTest, SectionsMakeEntriesAndTheFirstOfANameIsFound)
{
    g_constants.health.bigHealthPickup = 50.9f;
    Open("[projectile p]\ndamage = 1\nfurniture_unit = 10\n"
         "[projectile p]\ndamage = 2\nfurniture_unit = 20\nfurniture_unit = 0\n"
         "[melee club]\n"
         "[unheard of]\ndamage = 7\n"  // of the club, then
         "[gun]\ndamage = 8\n"         // without a name it is skipped, and so are its lines
         "[HealthBox big]\ntype = 2\n"
         "[AmmoBox shells]\nNumClips = 3\nWeapon = club\n"
         "[AmmoBox balls]\n[missile bomb]\ntype = pipebomb\ndamage = 5\n"
         "[GameBox crate]\ntype = 2\ntime = 1.5\npickup = club\n");
    EXPECT_EQ(Armoury::FindProjectile("P")->damage, 1);
    EXPECT_EQ(Armoury::FindProjectile("P")->headMultiply, 0);
    EXPECT_EQ(Armoury::GetFurnitureUnit(), 20);
    EXPECT_EQ(static_cast<MeleeSpec*>(Armoury::FindWeaponSpec("club"_name))->damage, 7);
    for (const char* complaint : {"(9): there is no such section", "(4): another one of that name", "'balls' is for no weapon",
                                  "'bomb' needs a trigger_timer", "'bomb' needs an effective_radius", "'bomb' has no effect_solid"})
        EXPECT_THAT(log(), HasSubstr(complaint));
    EXPECT_EQ(Armoury::FindHealthBoxSpec("big"_name)->points, 50);
    EXPECT_EQ(Armoury::FindAmmoBoxSpec("shells"_name)->weapon, "club"_name);
    EXPECT_EQ(Armoury::FindGameBoxSpec("crate"_name)->time, 1.5f);
    EXPECT_EQ(Armoury::FindAmmoBoxSpec("big"_name), nullptr);
}

TEST_F(ArmouryTest, AnUnknownWeaponIsReportedAndNotMade)
{
    Open("[melee club]\n");
    expectAssert("Attemping to create none existant weapon");
    EXPECT_EQ(Armoury::CreateWeapon("sword"_name, {}), nullptr);
    Weapon* club = Armoury::CreateWeapon("club"_name, {});
    EXPECT_EQ(Armoury::FindWeapon("club"_name), club);
    Armoury::DestroyWeapon(club);
    expectAssert("Cannot find entry");
    Armoury::DestroyWeapon(club);
    EXPECT_EQ(Armoury::FindWeapon("club"_name), nullptr);
}

// ---- Rounds ---------------------------------------------------------------------------------------------------------

class GunTest : public ArmouryTest
{
protected:
    /// Clips of 30, at most 2 spare ones; a reload lasts 2 s.
    std::unique_ptr<GunWeapon> Make(int32_t rounds, int32_t spare, const char* lines = "")
    {
        const GunSpec& spec = OpenGun(std::string("ClipCapacity = 30\nMaxNumOfClips = 2\nReloadTime = 10\n") + lines);
        return std::make_unique<GunWeapon>(spec, AMMUNITION{spare, rounds});
    }
    static std::pair<int32_t, int32_t> Rounds(const GunWeapon& gun)
    {
        return {gun.RoundsRemaining, gun.ClipsRemaining};
    }
};
using ROUNDS = std::pair<int32_t, int32_t>;

TEST_F(GunTest, RoundsBeyondTheClipAreSpare)
{
    EXPECT_EQ(Rounds(*Make(50, 10)), ROUNDS(30, 30));
    EXPECT_EQ(Rounds(*Make(AMMUNITION::FULL_CLIP, 10)), ROUNDS(30, 10));

    const auto gun = Make(5, 50);
    EXPECT_TRUE(gun->AddClips(1));
    EXPECT_EQ(Rounds(*gun), ROUNDS(5, 60));
    EXPECT_FALSE(gun->AddClips(1));
    gun->ClipsRemaining = 0;
    EXPECT_TRUE(gun->AddClips(200'000'000));
    EXPECT_EQ(Rounds(*gun), ROUNDS(5, 60));
    gun->ClipsRemaining = 55;
    EXPECT_EQ(gun->AddRounds(3), 3);
    EXPECT_EQ(gun->AddRounds(3), 2);
    EXPECT_EQ(gun->SetRounds(7), 7);
    EXPECT_EQ(gun->SetRounds(40), 30);
    gun->LoadClip();  // for the other hand
    EXPECT_EQ(Rounds(*gun), ROUNDS(60, 30));
    gun->UnloadClip();
    EXPECT_EQ(Rounds(*gun), ROUNDS(30, 60));
}

TEST_F(GunTest, AReloadMovesRoundsWhenItsTimeIsOver)
{
    const auto gun = Make(5, 3);
    gun->StartReload(-1);
    EXPECT_FLOAT_EQ(gun->ReloadTimer, 2);
    gun->Update(1.9f, nullptr, {});
    EXPECT_TRUE(gun->IsReloading());
    EXPECT_EQ(Rounds(*gun), ROUNDS(5, 3));
    gun->Update(0.2f, nullptr, {});
    EXPECT_FALSE(gun->IsReloading());
    EXPECT_EQ(Rounds(*gun), ROUNDS(8, 0));
}

}  // namespace
