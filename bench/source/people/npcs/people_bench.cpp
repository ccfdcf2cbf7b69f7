// A frame of 40 people of four sides who see, walk, aim and fire at each other, without drawing. The aim: 1.5 ms.
#include "bench/support/comparison.h"
#include "bench/support/game.h"
#include "levels/level.h"
#include "loading/loading.h"
#include "npcs/npc.h"
#include "npcs/npcinit.h"
#include "player/game.h"
#include "session/state.h"

namespace {

constexpr int PEOPLE = 40;
constexpr float FRAME = 1 / 60.0f;

/// In pairs along the lanes of the wharf. They cannot be hurt, or soon there would be none.
void makePeople()
{
    constexpr const char* SIDES[] = {"enemy", "rival", "wild", "rogue"};
    for (int i = 0; i < PEOPLE; ++i) {
        const std::string x = std::to_string(i % 2 == 0 ? 2.4 + 0.03 * i : -2.4 - 0.03 * i);
        NPC_INIT::CreateFromIni("[npc man" + std::to_string(i) + "]\nmodel = guard\nvisible = on\npos = " + x + " " +
                                std::to_string(1 + 0.7 * i) + " 0\nsight = 25 360\nhearing = 15\nnavnodes = wharf\n" +
                                "secs_per_bullet = 0.4\nbullets_per_burst = 3\nsecs_between_bursts = 1.5\n" +
                                "weapon = mossberg\naffiliation = " + SIDES[i % 4] + "\nstate = state_attack\n");
    }
}

bool openWharf()
{
    if (!openGame() || !LEVEL::SetLevel("places/breakwater/m19", 1, LEVEL_QUIET))
        return false;
    while (!LEVEL::Update(0)) {
    }
    makePeople();
    MAIN_setFrameTimeMs(FRAME * 1000);
    for (int frame = 0; frame < 600; ++frame)
        MAIN_getGame()->Update(FRAME);
    return true;
}

void updatePeople(benchmark::State& state)
{
    static const bool s_isOpen = openWharf();
    if (!s_isOpen)
        return state.SkipWithError("start it in build/game");
    ENTITY_MANAGER* const people = ENTITY_MANAGER::FindManager("NPCS"_name);
    for (auto _ : state) {
        ENTITY_setStamp(ENTITY_getStamp() + 1);
        AI::UpdateFrame(FRAME);
        people->Update(FRAME, ENTITY_getStamp());
        state.PauseTiming();
        MAIN_getGame()->Update(FRAME);  // bullets fly on, and the clock
        state.ResumeTiming();
    }
}

const COMPARISON s_people("a frame of 40 people who fight", {{"NPC", updatePeople}});

}  // namespace
