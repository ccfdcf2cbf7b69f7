// An idle frame of the whole game without drawing: at most 50 microseconds. Start it in the program's folder,
// build/game.
#include "bench/support/comparison.h"

#include "Awaited/game.h"
#include "Base/frame.h"
#include "Base/main.h"
#include "base/files/files.h"
#include "base/startup/startup.h"
#include "base/startup/videomode.h"

namespace {

/// Once: the game cannot open again in the same process.
bool openGame()
{
    PLATFORM_openAll();
    const VIDMODE mode = {.width = 64, .height = 48, .bpp = 32, .flags = VIDMODE_WINDOWED};
    VIDMODE_setCurrent(&mode);
    if (!FILE_exists("global/vq/white.wim") || !MAIN_openGame())
        return false;
    MAIN_getGame()->showsRoom = false;
    return true;
}

void runIdleFrames(benchmark::State& state)
{
    static const bool s_isOpen = openGame();
    if (!s_isOpen)
        return state.SkipWithError("the game's files are not in this folder");
    for (auto _ : state)
        MAIN_updateFrame();
}

const COMPARISON s_idleFrame("update an idle frame", {{"MAIN_updateFrame", runIdleFrames}});

}  // namespace
