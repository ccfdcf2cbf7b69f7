#include "weapons/arsenal.h"

#include "tests/support/platform_test.h"

using testing::HasSubstr;

namespace {

constexpr Arsenal::HAND HAND = Arsenal::RIGHT;

/// Guns "a" to "f" with clips of 10 and 2 spare ones, and a club that isn't remembered when it is put away.
class ArsenalTest : public PlatformTest
{
protected:
    ArsenalTest()
    {
        std::string text = "[melee club]\nstorable = off\n[missile stone]\n";
        for (const char name : std::string("abcdef"))
            text += std::string("[gun ") + name + "]\nClipCapacity = 10\nMaxNumOfClips = 2\n";
        Armoury::Open(writeFile("armoury.ini", text));
        clearLog();
    }
    ~ArsenalTest() override
    {
        m_arsenal.RemoveAll();
        Armoury::Close();
    }

    /// The slot that the hand holds.
    int32_t Held() const { return m_arsenal.FindSlotOfWeapon(m_arsenal.GetCurrentWeapon(HAND), Arsenal::SLOTS); }

    Arsenal m_arsenal;
};

TEST_F(ArsenalTest, AGunThatIsThereTakesClips)
{
    m_arsenal.AddWeapon("a"_name, {.spare = 6});
    const GunWeapon& gun = *m_arsenal.GetGunWeapon(0);
    EXPECT_EQ(gun.RoundsRemaining, 10);
    EXPECT_EQ(gun.ClipsRemaining, 5);
    m_arsenal.AddWeapon("a"_name, {.spare = 1});
    EXPECT_EQ(gun.ClipsRemaining, 15);
    EXPECT_EQ(m_arsenal.GetWeapon(1), nullptr);

    m_arsenal.AddWeapon("stone"_name, {.rounds = 3}, Arsenal::THROWN_SLOT);
    EXPECT_EQ(m_arsenal.GetMissileWeapon(3)->count, 3);
    EXPECT_EQ(m_arsenal.GetGunWeapon(3), nullptr);
}

TEST_F(ArsenalTest, APairIsOneRecordAndLoadsTwiceAsFast)
{
    m_arsenal.AddWeapon("a"_name, {.spare = 20, .rounds = 1});
    for (const Arsenal::HAND hand : {Arsenal::LEFT, Arsenal::RIGHT})
        m_arsenal.SelectSlot(hand, 0);
    m_arsenal.StartReload(HAND, 2);
    m_arsenal.Update(0.9f, {});
    EXPECT_TRUE(m_arsenal.IsCurrentReloading(HAND));
    m_arsenal.Update(0.2f, {});
    EXPECT_EQ(m_arsenal.GetCurrentRounds(HAND), 10);
}

TEST_F(ArsenalTest, FiveWeaponsAreAll)
{
    for (const char* name : {"a", "b", "c", "d", "e", "f"})
        m_arsenal.AddWeapon(name);
    EXPECT_THAT(log(), HasSubstr("no free slots available"));
    EXPECT_EQ(m_arsenal.FindSlot("f"_name), Arsenal::NO_SLOT);
    m_arsenal.Remove("c"_name);
    m_arsenal.Remove("c"_name);
    EXPECT_THAT(log(), HasSubstr("Weapon not in Inventory"));
    m_arsenal.AddWeapon("f"_name);
    EXPECT_EQ(m_arsenal.FindSlot("f"_name), 2);
    m_arsenal.AddWeapon("c"_name, {}, 2);
    EXPECT_EQ(Armoury::FindWeapon("f"_name), nullptr) << "the new one has its place";
}

TEST_F(ArsenalTest, HandsGoThroughTheSlots)
{
    EXPECT_FALSE(m_arsenal.SelectNext(HAND, 10));
    m_arsenal.AddWeapon("a"_name, {}, 0);
    EXPECT_TRUE(m_arsenal.SelectPrevious(HAND, 2)) << "from an empty hand, in the third step";
    EXPECT_FALSE(m_arsenal.SelectPrevious(HAND, 2));
    m_arsenal.AddWeapon("b"_name, {}, 2);
    EXPECT_TRUE(m_arsenal.SelectNext(HAND, 2));
    EXPECT_EQ(Held(), 2);
    EXPECT_FALSE(m_arsenal.SelectNext(HAND, 2)) << "it does not begin again";
    EXPECT_FALSE(m_arsenal.SelectSlot(HAND, 1));
    EXPECT_EQ(Held(), 2);
    m_arsenal.Holster(HAND);
    EXPECT_EQ(m_arsenal.GetCurrentWeaponType(HAND), WeaponSpec::Nothing);
    m_arsenal.RestorePrevious(HAND);
    EXPECT_EQ(Held(), 2);
}

TEST_F(ArsenalTest, OnlyStorableWeaponsComeBack)
{
    m_arsenal.AddWeapon("a"_name);
    m_arsenal.AddWeapon("club"_name);
    m_arsenal.SelectWeapon("a"_name, HAND);
    m_arsenal.SelectWeapon("club"_name, HAND);
    m_arsenal.Holster(HAND);
    m_arsenal.RestorePrevious(HAND);
    EXPECT_EQ(Held(), 0);
}

TEST_F(ArsenalTest, AHandWhoseWeaponIsGoneIsEmpty)
{
    m_arsenal.AddWeapon("a"_name);
    m_arsenal.AddWeapon("b"_name);
    m_arsenal.SelectWeapon("a"_name, HAND);
    m_arsenal.Remove("a"_name);
    EXPECT_EQ(m_arsenal.GetCurrentWeapon(HAND), nullptr);
    EXPECT_FALSE(m_arsenal.Fire(HAND, {}));
    m_arsenal.Holster(HAND);
    m_arsenal.RestorePrevious(HAND);
    EXPECT_EQ(Held(), 1) << "the next one";
}

TEST_F(ArsenalTest, TheBestGunHasMostRounds)
{
    m_arsenal.AddWeapon("a"_name, {.rounds = 5});
    m_arsenal.AddWeapon("b"_name, {.spare = 2, .rounds = 3});
    EXPECT_TRUE(m_arsenal.SelectBestGun(HAND));
    EXPECT_EQ(Held(), 0) << "of two that are alike the first";
    m_arsenal.GetGunWeapon(0)->RoundsRemaining = 0;
    EXPECT_TRUE(m_arsenal.SelectBestGun(HAND));
    EXPECT_EQ(Held(), 1);
    m_arsenal.GetGunWeapon(1)->SetRounds(0);
    m_arsenal.GetGunWeapon(1)->ClipsRemaining = 0;
    EXPECT_FALSE(m_arsenal.SelectBestGun(HAND));
}

TEST_F(ArsenalTest, BoxesAndEndlessAmmunitionFillGuns)
{
    AmmoBoxSpec box("box");
    box.weapon = "a"_name;
    box.clips = 2;
    EXPECT_FALSE(m_arsenal.PickUpAmmoBox(&box));
    m_arsenal.AddWeapon("a"_name, {});
    EXPECT_TRUE(m_arsenal.PickUpAmmoBox(&box));
    EXPECT_FALSE(m_arsenal.PickUpAmmoBox(&box)) << "it is full";
    expectAssert("Picking up NULL ammo box");
    EXPECT_FALSE(m_arsenal.PickUpAmmoBox(nullptr));

    GunWeapon& gun = *m_arsenal.GetGunWeapon(0);
    gun.ClipsRemaining = 1;
    m_arsenal.SetInfiniteAmmo(true);
    EXPECT_EQ(gun.RoundsRemaining, 10);
    EXPECT_EQ(gun.ClipsRemaining, 20);
}

}  // namespace
