#include "base/startup/title.h"
#include "tests/source/interface/interface_test.h"

namespace {

class OptionsTest : public InterfaceTest
{
protected:
    const UI_OBJECT& Find(UI_SCREEN screen, HASHNAME object)
    {
        m_ui.GotoScreen(screen);
        return *m_ui.GetLayfile()->FindObject(object);
    }

    UI& m_ui = *UIManager::AddUI(new UI("UI\\ui.INI", "FEUI"));
};

TEST_F(OptionsTest, AChoiceOpensWithWhatIsChosen)
{
    REG_setDifficulty(2);
    EXPECT_LT(Find(UI_SCREEN_DIFFICULTY_OPTIONS, "hard"_name).colour.g, 1);
    EXPECT_EQ(Find(UI_SCREEN_DIFFICULTY_OPTIONS, "easy"_name).colour.g, 1);
}

TEST_F(OptionsTest, APadHasNoMouseSpeed)
{
    for (const bool hasKeyboard : {true, false, true}) {
        g_settings.keyboard = hasKeyboard;
        m_ui.ChangeDevice();
        for (const HASHNAME part : {"sensitivity"_name, "sensitivitybar"_name, "sensitivityknob"_name})
            EXPECT_EQ(Find(UI_SCREEN_CONTROL_OPTIONS, part).IsShown(), hasKeyboard);
    }
}

}  // namespace
