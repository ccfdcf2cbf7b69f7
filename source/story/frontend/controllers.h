/// The screens of the front end and of the game's menus: makers of their controllers, for the table in controllers.cpp.
#pragma once
#include "interface/controller.h"
#include "interface/menu.h"

UI_CONTROLLER_MAKER FE_makeStartUp;
UI_CONTROLLER_MAKER FE_makeLoading;
UI_CONTROLLER_MAKER FE_makePressStart;
UI_CONTROLLER_MAKER FE_makeClosable;
UI_CONTROLLER_MAKER FE_makeLanguage;
UI_CONTROLLER_MAKER FE_makeMainMenu;
UI_CONTROLLER_MAKER FE_makeOptions;
UI_CONTROLLER_MAKER FE_makeDifficulty;
UI_CONTROLLER_MAKER FE_makePerformance;
UI_CONTROLLER_MAKER FE_makePause;
UI_CONTROLLER_MAKER FE_makeHud;
UI_CONTROLLER_MAKER FE_makeProfile;
UI_CONTROLLER_MAKER FE_makeAudioOptions;
UI_CONTROLLER_MAKER FE_makeControlOptions;
UI_CONTROLLER_MAKER FE_makeKeys;
UI_CONTROLLER_MAKER FE_makeLevelList;

/// What most of them are.
class FE_MENU_SCREEN : public UI_SCREEN_CONTROLLER
{
public:
    FE_MENU_SCREEN(UI& ui, UI_LAYFILE& layout, std::span<UI_MENU::DESC> rows,
                   UI_MENU::DIRECTION direction = UI_MENU::Vertical, bool hasPointer = true)
        : UI_SCREEN_CONTROLLER(ui, layout), m_menu(rows, layout, direction, hasPointer)
    {
    }

protected:
    void EnterMenu();  ///< From the first row. Other menus keep their row.
    void GoBack();     ///< Does nothing on the lowest screen.
    static bool IsBackPressed();

    UI_MENU m_menu;
};
