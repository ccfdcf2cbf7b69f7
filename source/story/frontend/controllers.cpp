#include "frontend/controllers.h"

#include "controls/control.h"
#include "interface/layout.h"
#include "interface/pip.h"
#include "interface/screens.h"

namespace {

std::unique_ptr<UI_SCREEN_CONTROLLER> makePip(UI& ui, UI_LAYFILE& layout)
{
    return std::make_unique<UI_PIP_SCREEN>(ui, layout);
}

}  // namespace

/// In the order of UI_SCREEN_INDEX.
constexpr UI_LAYOUT_KIND UI_LAYOUT_KINDS[] = {
    {"ternwick"_name,           "fe_startup"_name,            FE_makeStartUp},
    {"language"_name,           "fe_language"_name,           FE_makeLanguage},
    {"e3_03_loadinga"_name,     "fe_loading"_name,            FE_makeLoading},
    {"title"_name,              "fe_pressstart"_name,         FE_makePressStart},
    {"main"_name,               "fe_mainmenu"_name,           FE_makeMainMenu},
    {"levelselect"_name,        "fe_levelselect"_name,        nullptr},
    {"profile"_name,            "fe_profile"_name,            FE_makeProfile},
    {"options"_name,            "fe_options"_name,            FE_makeOptions},
    {"audiooptions"_name,       "fe_audiooptions"_name,       FE_makeAudioOptions},
    {"controloptions"_name,     "fe_controloptions"_name,     FE_makeControlOptions},
    {"difficultyoptions"_name,  "fe_difficultyoptions"_name,  FE_makeDifficulty},
    {"performanceoptions"_name, "fe_performanceoptions"_name, FE_makePerformance},
    {"controlredefine"_name,    "fe_controlredefine"_name,    FE_makeKeys},
    {"level_select"_name,       "fe_levellist"_name,          FE_makeLevelList},
    {"hud"_name,                "hud"_name,                   FE_makeHud},
    {"pause"_name,              "pause"_name,                 FE_makePause},
    {{},                        "fe_closable"_name,           FE_makeClosable},
    {{},                        "pip"_name,                   makePip},
};

std::unique_ptr<UI_SCREEN_CONTROLLER> UI_SCREEN_CONTROLLER::Create(UI& ui, UI_LAYFILE& layout, int32_t kind)
{
    const UI_CONTROLLER_MAKER* make = kind < 0 ? nullptr : UI_LAYOUT_KINDS[kind].make;
    return make ? make(ui, layout) : nullptr;
}

void FE_MENU_SCREEN::EnterMenu()
{
    m_layout.Restart();
    m_menu.ResetCurrent();
}

void FE_MENU_SCREEN::GoBack()
{
    if (m_ui.HasScreensBelow())
        m_ui.PopScreen();
}

bool FE_MENU_SCREEN::IsBackPressed()
{
    return CONTROL_readActionAny(CONTROL_ACTION::CANCEL, CONTROL_PRESSED) != 0;
}
