// A frame of the player behind cover, with his camera and look step, without drawing. The aim: 0.2 ms.
#include "bench/support/comparison.h"
#include "bench/support/game.h"
#include "cameras/camera.h"
#include "controls/control.h"
#include "frontend/languages.h"
#include "levels/level.h"
#include "player/game.h"
#include "player/player.h"
#include "session/state.h"

namespace {

constexpr float FRAME = 1 / 60.0f;

/// The wharf's start is behind a low wall.
bool openCover()
{
    if (!openGame())
        return false;
    LanguageSelect::LoadDatabase();  // levels refuse lines about texts that are not there
    if (!LEVEL::SetLevel("places/breakwater/m19", 1, LEVEL_NORMAL))
        return false;
    MAIN_setFrameTimeMs(FRAME * 1000);
    do
        MAIN_getGame()->Update(FRAME);
    while (!LEVEL::IsOpen());
    const auto wait = [] {
        for (int frame = 0; frame < 120; ++frame)
            MAIN_getGame()->Update(FRAME);
    };
    wait();
    MAIN_getPlayer()->EnterCover();
    wait();
    return MAIN_getPlayer()->IsBehindCover();
}

void updateInCover(benchmark::State& state)
{
    static const bool s_isHidden = openCover();
    if (!s_isHidden)
        return state.SkipWithError("start it in build/game");
    for (auto _ : state) {
        CONTROL_update();
        MAIN_getPlayer()->Update(FRAME);
        CAMERAS::Update(FRAME);
        PLAYER_updateLook(FRAME);
    }
}

const COMPARISON s_cover("a frame in cover", {{"PLAYER", updateInCover}});

}  // namespace
