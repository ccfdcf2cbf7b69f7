// Pictures of all checkpoints, for the screen of saved games. Take them again when a level has changed:
//
//     PLAN=checkpoints PICTURES=$PWD/data/ui/textures build/game/pilot windowed yes width 336 height 224 level places/docks/m02
#include <cstdio>

#include "frontend/leveltable.h"
#include "interface/screens.h"
#include "levels/level.h"
#include "sections/section.h"
#include "session/state.h"
#include "tools/pilot/pilot.h"

using namespace PILOT;

namespace {

void takePicture(const char* level, int32_t section)
{
    char name[32];
    std::snprintf(name, sizeof name, "profile_%s_%02d", level, section);
    FE::StartLevelFromDetails(FE::FindLevelDetails(HASHNAME(level)), section, LEVEL_RESTART);
    Wait(1);  // the old one is still open
    WaitForControl();
    Tap("h");  // without a gun there is no crosshair
    Wait(1);
    Type("outcome player pause on");  // nor a sign where he could hide
    MAIN_setHudAllowed(false);
    MAIN_getGameUI()->GotoScreen(UI_SCREEN_NONE);
    Wait(2);
    Picture(name);
    Wait(0.1f);
    MAIN_setHudAllowed(true);
}

void takePictures()
{
    WaitForControl();
    for (const char* const level : {"m02", "m19"}) {
        takePicture(level, 1);
        for (int32_t section = 2; CELL_SECTION::FindSection(section); ++section)
            takePicture(level, section);
    }
}

const PLAN checkpoints("checkpoints", takePictures);

}  // namespace
