/// The game step: not built yet. While no level is wanted it shows the furnished room.
#pragma once
#include "Awaited/cameras.h"
#include "Awaited/showcase/showcase.h"
#include "Game/Engine/cell.h"
#include "Game/Setup/level.h"
#include "Util/General/screenshot.h"

class GAME
{
public:
    ~GAME() { SHOWCASE_close(); }
    void ClearRequests() {}
    void Update(float seconds)
    {
        ENTITY_setStamp(ENTITY_getStamp() + 1);
        if (LEVEL::IsWanted())
            SHOWCASE_close();
        if (LEVEL::Update(seconds)) {
            CAMERAS::Update(seconds);
            CELL::Update(seconds);
        }
        if (!LEVEL::IsWanted() && showsRoom)
            SHOWCASE_update(seconds);
        SCREENSHOT_get()->Update();
    }

    bool showsRoom = true;  ///< Off, an idle frame can be measured.
};
