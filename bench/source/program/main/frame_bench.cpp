// An idle frame of the whole game without drawing: at most 50 microseconds. Start it in the program's folder,
// build/game.
#include "bench/support/comparison.h"

#include "bench/support/game.h"
#include "main/frame.h"

namespace {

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
