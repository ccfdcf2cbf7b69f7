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
    {"ternwick",           "fe_startup"_name,            FE_makeStartUp},
    {"language",           "fe_language"_name,           FE_makeLanguage},
    {"e3_03_loadinga",     "fe_loading"_name,            FE_makeLoading},
    {"title",              "fe_pressstart"_name,         FE_makePressStart},
    {"main",               "fe_mainmenu"_name,           FE_makeMainMenu},
    {"levelselect",        "fe_levelselect"_name,        nullptr},
    {"profile",            "fe_profile"_name,            FE_makeProfile},
    {"options",            "fe_options"_name,            FE_makeOptions},
    {"audiooptions",       "fe_audiooptions"_name,       FE_makeAudioOptions},
    {"controloptions",     "fe_controloptions"_name,     FE_makeControlOptions},
    {"difficultyoptions",  "fe_difficultyoptions"_name,  FE_makeDifficulty},
    {"performanceoptions", "fe_performanceoptions"_name, FE_makePerformance},
    {"controlredefine",    "fe_controlredefine"_name,    FE_makeKeys},
    {"level_select",       "fe_levellist"_name,          FE_makeLevelList},
    {"hud",                "hud"_name,                   FE_makeHud},
    {"pause",              "pause"_name,                 FE_makePause},
    {nullptr,              "fe_closable"_name,           FE_makeClosable},
    {nullptr,              "pip"_name,                   makePip},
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
