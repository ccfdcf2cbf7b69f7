/// Stands in for the game step. While no level is wanted it shows the furnished room.
#pragma once
#include "cameras/camera.h"
#include "developer/screenshot.h"
#include "levels/level.h"
#include "program/showcase/showcase.h"
#include "sounds/gameaudio.h"
#include "world/cell.h"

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
            AUDIO_update(seconds);
        }
        if (!LEVEL::IsWanted() && showsRoom)
            SHOWCASE_update(seconds);
        SCREENSHOT_get()->Update();
    }

    bool showsRoom = true;  ///< Off, an idle frame can be measured.
};
