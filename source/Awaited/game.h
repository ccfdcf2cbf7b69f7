/// The game step: not built yet. Until there are levels it shows the furnished room.
#pragma once
#include "Awaited/showcase.h"
#include "Util/General/screenshot.h"

class GAME
{
public:
    GAME() { SHOWCASE_open(); }
    ~GAME() { SHOWCASE_close(); }
    void ClearRequests() {}
    void Update(float seconds)
    {
        SCREENSHOT_get()->Update();
        SHOWCASE_update(seconds);
    }
};
