// The sample's weapons after somebody without an idea has changed the file.
#include <cmath>
#include <random>
#include <vector>

#include "tests/support/platform_test.h"
#include "tests/support/read_file.h"
#include "weapons/armoury.h"
#include "weapons/weaponspec.h"

using DamagedArmouryTest = PlatformTest;

/// Whatever a file says, guns have times and bullets that end.
static void checkGuns()
{
    for (const char* name : {"Beretta", "mossberg", "sniper", "M60"}) {
        const WeaponSpec* const spec = Armoury::FindWeaponSpec(HASHNAME(name));
        if (!spec || spec->kind != WeaponSpec::Gun)
            continue;
        const auto& gun = static_cast<const GunSpec&>(*spec);
        for (const float value : {gun.secondsPerRound, gun.reloadTime, gun.muzzleVelocity})
            EXPECT_TRUE(std::isfinite(value) && value > 0) << name << value;
    }
    Armoury::Dump();
}

TEST_F(DamagedArmouryTest, DoesNoHarm)
{
    const std::string good = readFile("global/inis/armoury.ini");
    ASSERT_FALSE(good.empty());
    std::vector<size_t> words;  // where each begins
    for (size_t at = 0; (at = good.find_first_not_of(" \n=", at)) != std::string::npos; at = good.find_first_of(" \n=", at))
        words.push_back(at);
    const std::string wrong[] = {"",     "0", "-1", "nan", "1e39", "99999999999", "::", "\"", "[", "on",
                                 "a::b", ";", "]",  "%s",  std::string(400, 'x')};
    expectAssert("Model tooooo long", ANY_NUMBER);
    std::minstd_rand random(1);
    for (int i = 0; i < 1500; ++i) {
        std::string bad = good;
        const size_t word = words[random() % words.size()];
        bad.replace(word, good.find_first_of(" \n=", word) - word, wrong[random() % std::size(wrong)]);
        if (i % 5 == 0)
            bad.resize(random() % bad.size());
        if (i % 7 == 0 && !bad.empty())
            bad[random() % bad.size()] = static_cast<char>(random());
        Armoury::Open(writeFile("armoury.ini", bad));
        checkGuns();
        Armoury::Close();
        clearLog();
    }
}
