// Immediate mode: what a vertex costs, and putting a frame's batches in order.
#include <algorithm>

#include "bench/support/comparison.h"
#include "bench/support/render_stage.h"
#include "render/contexts/contexts.h"
#include "render/immediate/immediate.h"

namespace {

// Measures two costs of immediate mode beside plain C++: passing vertices one call at a time
// against filling an array, and VQ_IMMEDIATE_sort against std::stable_sort with the same
// priorities. IMMEDIATE_STAGE opens immediate mode after the render stage and closes it before
// that stage goes. writeThroughCalls begins a new frame in each round, while sortBatches records
// its batches once and then calls the sort in every round.
constexpr uint32_t BATCHES = 5000, VERTICES = 6 * 1000;

struct IMMEDIATE_STAGE : RENDER_STAGE {
    IMMEDIATE_STAGE()
    {
        VQ_IMMEDIATE_open({.handles = BATCHES, .temporaryBytes = 1 << 20, .persistentBytes = 0},
                          {.handles = 0, .temporaryBytes = 0, .persistentBytes = 0}, BATCHES);
        VQ_RS_reset();
    }
    ~IMMEDIATE_STAGE() { VQ_IMMEDIATE_close(); }
};

// ---- A batch of glyphs ----------------------------------------------------------------------------------------------

void writeThroughCalls(benchmark::State& state)
{
    const IMMEDIATE_STAGE stage;
    const auto count = static_cast<uint32_t>(state.range());
    for (auto _ : state) {
        VQ_IMMEDIATE_newFrame();
        VQ_IMMEDIATE_beginTemporary(VQ_IMMEDIATE_TRIANGLE_LIST, true, count, 1, nullptr, 0, 0, nullptr, false);
        for (uint32_t i = 0; i < count; ++i) {
            // The counts never exceed VERTICES, so place stays below 1 and the colours made from
            // it within 0 to 1.
            const float place = static_cast<float>(i) / VERTICES;
            VQ_IMMEDIATE_positionXY(place, place);
            VQ_IMMEDIATE_colour(place, 1 - place, place * place, 1);
            VQ_IMMEDIATE_uv(0, place, 1);
        }
        VQ_IMMEDIATE_end();
    }
}

void writeIntoArray(benchmark::State& state)
{
    struct VERTEX { float x, y, z; D3DCOLOR colour; float u, v; };
    // Static, because 6,000 vertices of 24 bytes are 144,000 bytes, which is much for a stack.
    static VERTEX s_vertices[VERTICES];
    const auto count = static_cast<uint32_t>(state.range());
    for (auto _ : state) {
        for (uint32_t i = 0; i < count; ++i) {
            const float place = static_cast<float>(i) / VERTICES;
            s_vertices[i] = {place, place, 1, VQ_packColour(place, 1 - place, place * place, 1), place, 1};
        }
        benchmark::DoNotOptimize(s_vertices);
    }
}

const COMPARISON s_writing("write vertices", {{"calls", writeThroughCalls}, {"an array", writeIntoArray}},
                           {60, VERTICES});

// ---- Order ----------------------------------------------------------------------------------------------------------

int32_t makePriority(uint32_t batch)
{
    // The product wraps at 32 bits, which scatters neighbours; the shift leaves 24 bits, so the
    // result is never negative. Batches 0, 1 and 2 get 0, 10368889 and 3960563.
    return static_cast<int32_t>(batch * 2654435761u >> 8);
}

void sortBatches(benchmark::State& state)
{
    const IMMEDIATE_STAGE stage;
    for (uint32_t i = 0; i < BATCHES; ++i) {
        VQ_IMMEDIATE_beginTemporary(VQ_IMMEDIATE_POINT_LIST, false, 1, 0, nullptr, makePriority(i), 0, nullptr, false);
        VQ_IMMEDIATE_position(0, 0, 0);
        VQ_IMMEDIATE_end();
    }
    const VQ_CONTEXT context = {};
    for (auto _ : state)
        VQ_IMMEDIATE_sort(&context, nullptr);
}

void sortRecords(benchmark::State& state)
{
    struct RECORD { int32_t priority; uint32_t batch; };
    static RECORD s_records[BATCHES];
    for (auto _ : state) {
        // Filled anew in each round, since the sort would otherwise meet records already in order;
        // the filling is timed too.
        for (uint32_t i = 0; i < BATCHES; ++i)
            s_records[i] = {makePriority(i), i};
        std::ranges::stable_sort(s_records, {}, &RECORD::priority);
        benchmark::DoNotOptimize(s_records);
    }
}

const COMPARISON s_order("order 5,000 batches",
                         {{"VQ_IMMEDIATE_sort", sortBatches}, {"std::stable_sort", sortRecords}});

}  // namespace
