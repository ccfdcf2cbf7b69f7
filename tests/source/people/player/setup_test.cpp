// What a level's file says of the player, and how he takes its slips.
#include "cameras/camera.h"
#include "controls/control.h"
#include "player/game.h"
#include "player/player.h"
#include "session/state.h"
#include "tests/support/whole_game_test.h"
#include "tools/builder/level.h"

namespace {

class SetupTest : public WholeGameTest
{
protected:
    void Open(const std::string& player)
    {
        std::vector<BUILD_FILE> files;
        ASSERT_TRUE(BUILD_level(writeFile("rooms.level", "textures $(VQ)\ncell room 0 0 0 9 9 3\nbottom white\n"), files));
        for (const BUILD_FILE& file : files)
            writeFile("mine/" + file.name, file.data);
        const std::string ini = writeFile("mine/setup.ini", "[player]\n" + player);
        ASSERT_TRUE(OpenLevel(ini.substr(0, ini.rfind('/')).c_str(), 1));
    }
};

TEST_F(SetupTest, SlipsAreTold)
{
    expectAssert("pPlayer->GetCell()");
    Open("position = 99 99 99\nweapon_add = Beretat, 24\nweapon_start = 0\nmodel = DAEC\nhealth_start = O.5\n"
         "[animclass]\nload = nobody\n"
         "[player]\nweapon_add = Beretta\nweapon_add = mossberg\nweapon_add = sniper\nweapon_add = BKNIFE\n");
    for (const char* told : {"setup.ini (3): the armoury has no such weapon", "setup.ini (4): there is no weapon in this slot",
                             "setup.ini (5): chars.ini has no such character", "setup.ini (6): so he would begin dead",
                             "setup.ini (8): this class brings no animations",
                             "setup.ini (13): he carries three weapons already"})
        EXPECT_THAT(log(), testing::HasSubstr(told));
    MAIN_getGame()->Update(0.016f);
    EXPECT_TRUE(MAIN_getPlayer());
}

TEST_F(SetupTest, TheViewBeginsAtHisPlace)
{
    Open("position = 8 8 1\n");
    MAIN_getGame()->Update(0.016f);
    const VEC3 way = CAMERAS::GetPlayerCamera()->GetPosition() - MAIN_getPlayer()->GetPosition();
    EXPECT_LT(VEC3_length(&way), 4) << "what is heard at the world's origin was heard here";
}

TEST_F(SetupTest, BeginsCrouchedUntilTheKeySaysOtherwise)
{
    ASSERT_TRUE(CONTROL_isKeyboardPlay());
    Open("position = 4 4 1\n[player]\ncrouch_start = 1\n");  // in two sections
    for (int frame = 0; frame < 30; ++frame) {
        SYS_frameSync();
        MAIN_getGame()->Update(1 / 60.0f);
    }
    EXPECT_TRUE(MAIN_getPlayer()->IsCrouched());
}

}  // namespace
