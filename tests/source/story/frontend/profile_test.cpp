// The pause menu, and games saved while a level is played.
#include <filesystem>

#include "frontend/leveltable.h"
#include "frontend/savegames.h"
#include "interface/layout.h"
#include "interface/screens.h"
#include "session/settings.h"
#include "session/state.h"
#include "tests/support/whole_game_test.h"

namespace fs = std::filesystem;

namespace {

constexpr char FILE_NAME[] = "SaveGame/GAME 3.dat";  // also without texts

struct ProfileTest : WholeGameTest {
    ~ProfileTest() override { fs::remove(FILE_NAME); }
    SAVE_SLOT& slot = FE_SaveGame::GetSlot(2);
};

TEST_F(ProfileTest, ASlotWhoseFileIsGoneTakesTheSettingsOfNow)
{
    ASSERT_TRUE(OpenLevel("places/test", 1));
    g_settings.musicVolume = 60;
    ASSERT_TRUE(FE_SaveGame::Write(slot, FE_SaveGame::MakeRecord()));
    g_settings.musicVolume = 70;
    ASSERT_TRUE(FE_Profile::AutoSave());
    EXPECT_EQ(slot.record.musicVolume, 60) << "they stay as they were when he chose the slot";
    fs::remove(FILE_NAME);
    FE_SaveGame::ReadSlots();
    ASSERT_TRUE(FE_Profile::AutoSave());
    EXPECT_EQ(slot.record.musicVolume, 70);
}

/// It could not be loaded again.
TEST_F(ProfileTest, ALevelOutsideTheTableLeavesTheFileAlone)
{
    ASSERT_TRUE(OpenLevel("places/test", 1));
    ASSERT_TRUE(FE_SaveGame::Write(slot, FE_SaveGame::MakeRecord()));
    ASSERT_TRUE(OpenLevel("places/test/range", 1));
    EXPECT_FALSE(FE_SaveGame::Write(slot, FE_SaveGame::MakeRecord()));
    EXPECT_FALSE(FE_Profile::AutoSave());
    FE_SaveGame::ReadSlots();
    EXPECT_EQ(slot.record.level, "test"_name);
    ASSERT_TRUE(OpenLevel("places/test", 1));
    EXPECT_FALSE(FE_Profile::AutoSave()) << "the slot is forgotten when it failed";
}

TEST_F(ProfileTest, LevelsOfTheStoryHaveANumber)
{
    for (const auto& [level, mission] : {std::pair("m19", 2), {"test", -1}}) {
        ASSERT_TRUE(FE::StartLevelFromDetails(FE::FindLevelDetails(level), 1));
        for (const auto& [screen, name] : {std::pair(UI_SCREEN_PAUSE, "levelnum"), {UI_SCREEN_PROFILE, "playednumber"}}) {
            MAIN_getGameUI()->GotoScreen(screen);
            const auto* const number = MAIN_getGameUI()->GetLayfile()->Find<UI_TEXT>(name);
            EXPECT_EQ(number->IsShown(), mission > 0) << name;
            EXPECT_EQ(number->arguments[0], mission);
        }
    }
}

TEST_F(ProfileTest, APauseEndsWithItsMenu)
{
    ASSERT_TRUE(OpenLevel("places/test", 1));
    MAIN_setPaused(true);
    UIManager::Update(0.1f);
    EXPECT_TRUE(MAIN_isPaused());
    MAIN_getGameUI()->GetLayfile()->flags |= UI_LAYFILE_FINISHED;  // "playbackstate = close"
    UIManager::Update(0.1f);
    EXPECT_FALSE(MAIN_isPaused());
}

}  // namespace
