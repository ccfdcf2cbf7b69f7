// A frame of 1,000 crates that lie still. Nobody sees them, so their models cost nothing.
#include "bench/support/comparison.h"
#include "bench/support/game.h"
#include "furniture/furniture.h"
#include "levels/level.h"
#include "loading/loading.h"
#include "player/game.h"
#include "world/cell.h"

namespace {

constexpr int CRATES = 1000;
constexpr float FRAME = 1 / 60.0f;

std::vector<FURNITURE*> makeCrates()
{
    std::vector<FURNITURE*> crates;
    if (!openGame() || !LEVEL::SetLevel("places/test", 1, LEVEL_QUIET))
        return crates;
    while (!LEVEL::Update(0)) {
    }
    for (int i = 0; i < CRATES; ++i) {
        const VEC3 place = {-8 + 0.5f * static_cast<float>(i % 32), 0.5f + 0.3f * static_cast<float>(i / 32), 0};
        crates.push_back(FURNITURE::CreateInstance(CELL::FindByPosition({0, 5, 1}),
                                                   {.name = "", .model = "crate", .position = place}));
        crates.back()->SetVisible(false);
    }
    return crates;
}

const std::vector<FURNITURE*>& getCrates()
{
    static const std::vector<FURNITURE*> s_crates = makeCrates();
    return s_crates;
}

void updateCrates(benchmark::State& state)
{
    if (getCrates().empty())
        return state.SkipWithError("start it in build/game");
    if (!getCrates()[0]->cell->IsUpdated())
        return state.SkipWithError("the yard is not there");
    for (auto _ : state)
        for (FURNITURE* crate : getCrates())
            crate->Update(FRAME);
}

void lookAtCrates(benchmark::State& state)
{
    float sum = 0;
    for (auto _ : state) {
        for (const FURNITURE* crate : getCrates())
            sum += crate->flags & LOOSE_ACTIVE ? 1 : crate->GetMatrix().m[3][2];
        benchmark::DoNotOptimize(sum);
    }
}

const COMPARISON s_crates("a frame of 1,000 crates at rest", {{"FURNITURE", updateCrates}, {"a plain loop", lookAtCrates}});

}  // namespace
