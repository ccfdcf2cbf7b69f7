#include "collision/collismaterial.h"

#include "tests/support/platform_test.h"

using testing::HasSubstr;

namespace {

class MaterialTest : public PlatformTest
{
protected:
    ~MaterialTest() override { COLLISMATERIAL::Close(); }

    void Open(const char* content)
    {
        const std::string path = writeFile("materials/collis.ini", content);
        COLLISMATERIAL::Open(path.substr(0, path.rfind('/')).c_str());
    }
};

TEST_F(MaterialTest, ReadsItsFile)
{
    Open("[planks]\n"
         "type = soft\nricochet = glance\nricochet_chance = 30\nchance = 0\nflags = camera, cover, nothing\n"
         "hit_sounds = NO_BANK A B C\n"
         "[WATER]\ntype = wet\nchance\nflags = no_sight\nhit_sounds = NO_BANK A B C D E F\n");
    const COLLISMATERIAL &planks = *COLLISMATERIAL::GetByIndex(0), &water = *COLLISMATERIAL::GetByIndex(1);
    EXPECT_EQ(&planks, COLLISMATERIAL::Find("Planks"_name));
    EXPECT_EQ(planks.type, COLLISMATERIAL::SOFT);
    EXPECT_EQ(planks.ricochet, COLLISMATERIAL::RICOCHET_GLANCE);
    EXPECT_EQ(planks.flags, 10u);
    EXPECT_EQ(planks.hitSoundCount, 3);
    EXPECT_FALSE(planks.RollChance());
    EXPECT_EQ(&water, COLLISMATERIAL::Find("WATER"_name));
    EXPECT_EQ(water.type, COLLISMATERIAL::SOFT) << "an unknown word, so that of the section before it";
    EXPECT_EQ(water.ricochetChance, 30);
    EXPECT_EQ(water.flags, uint32_t{MATERIAL_NO_SIGHT});
    EXPECT_TRUE(water.RollChance());
    EXPECT_EQ(water.hitSoundCount, 0);
    EXPECT_THAT(log(), HasSubstr("chance needs 1 value"));
    EXPECT_THAT(log(), HasSubstr("names too many sounds"));

    // Whatever the file does not name is DEFAULT.
    const COLLISMATERIAL* const standard = COLLISMATERIAL::GetByIndex(2);
    EXPECT_STREQ(standard->text, "DEFAULT");
    EXPECT_EQ(standard->GetIndex(), 2u);
    EXPECT_EQ(COLLISMATERIAL::GetByIndex(static_cast<uint32_t>(-1)), standard);
    EXPECT_EQ(COLLISMATERIAL::Find("DEFAULT"_name), nullptr);
}

TEST_F(MaterialTest, DoesWithoutMaterials)
{
    Open("; nothing yet\n");
    EXPECT_STREQ(COLLISMATERIAL::GetByIndex(0)->text, "DEFAULT");
    COLLISMATERIAL::Close();
    expectAssert("Cannot find global collis file");
    COLLISMATERIAL::Open("nowhere");
    EXPECT_STREQ(COLLISMATERIAL::GetByIndex(0)->text, "DEFAULT");
}

}  // namespace
