/*
 * Makes the controller of a screen by looking up its kind in a table of maker functions, and holds
 * what the menu screens share: starting afresh, going back and reading the cancel action.
 */
#include "frontend/controllers.h"

#include <iterator>

#include "controls/control.h"
#include "interface/layout.h"
#include "interface/pip.h"
#include "interface/screens.h"

namespace {

std::unique_ptr<UI_SCREEN_CONTROLLER> makePip(UI& ui, UI_LAYFILE& layout)
{
    return std::make_unique<UI_PIP_SCREEN>(ui, layout);
}

/// By kind: the names of the kinds are in ui.cpp.
constexpr UI_CONTROLLER_MAKER* MAKERS[] = {
    FE_makeStartUp, FE_makeLanguage,  FE_makeLoading,      FE_makePressStart,     FE_makeMainMenu,   nullptr,
    FE_makeProfile, FE_makeOptions,   FE_makeAudioOptions, FE_makeControlOptions, FE_makeDifficulty, FE_makePerformance,
    FE_makeKeys,    FE_makeLevelList, FE_makeHud,          FE_makePause,          FE_makeClosable,   makePip,
};

}  // namespace

std::unique_ptr<UI_SCREEN_CONTROLLER> UI_SCREEN_CONTROLLER::Create(UI& ui, UI_LAYFILE& layout, int32_t kind)
{
    // The kind is an index into MAKERS. One outside the table, or 5, whose entry is null, gives a
    // null controller.
    const bool hasMaker = kind >= 0 && kind < static_cast<int32_t>(std::size(MAKERS)) && MAKERS[kind];
    return hasMaker ? MAKERS[kind](ui, layout) : nullptr;
}

void FE_MENU_SCREEN::EnterMenu()
{
    m_layout.Restart();
    m_menu.ResetCurrent();
}

void FE_MENU_SCREEN::GoBack()
{
    // The lowest screen stays, so going back from it does nothing.
    if (m_ui.HasScreensBelow())
        m_ui.PopScreen();
}

bool FE_MENU_SCREEN::IsBackPressed()
{
    return CONTROL_readActionAny(CONTROL_ACTION::CANCEL, CONTROL_PRESSED) != 0;
}
