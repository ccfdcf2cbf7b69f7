#include "interface/controller.h"

#include "interface/layout.h"

void UI_SCREEN_CONTROLLER::HandleEvent(UI_EVENT event)
{
    if (event == UI_EVENT_ENTER)
        m_layout.Restart();
}
