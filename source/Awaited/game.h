/// The game step: not built yet. Until there is a front end it shows the furnished room, unless a level is wanted.
#pragma once
#include "Awaited/showcase.h"
#include "Base/settings.h"
#include "Util/General/screenshot.h"

class GAME
{
public:
    GAME()
    {
        if (m_showsRoom)
            SHOWCASE_open();
    }
    ~GAME()
    {
        if (m_showsRoom)
            SHOWCASE_close();
    }
    void ClearRequests() {}
    void Update(float seconds)
    {
        SCREENSHOT_get()->Update();
        if (m_showsRoom)
            SHOWCASE_update(seconds);
    }

private:
    const bool m_showsRoom = !*g_settings.level;
};
