// Particles: a frame of an effect with many live ones, beside one plain loop that does the same to arrays. The aim: at
// most 1.5 times its time.
#include <fstream>
#include <vector>

#include "bench/support/comparison.h"
#include "bench/support/render_stage.h"
#include "render/immediate/immediate.h"
#include "render/particles/particles.h"

namespace {

// Runs the same particle effect twice, as a file loaded by VQPE and as loops over arrays, and
// times first the movement, then the drawing. EFFECT_STAGE writes the file, loads it and runs
// WARMUP updates; PLAIN_EFFECT runs as many in its constructor, so neither is timed while its
// slots are still filling. The constants must agree with the numbers in EFFECT, or the two sides
// would do different work.
constexpr float LIFESPAN = 49, WIND = 0.02f, DRAG = 0.98f, FADE_UP = 5, FADE_DOWN = 20, ALPHA = 160;
constexpr int WARMUP = 200;

/// The file's numbers are those above; so many particles are emitted that all slots are taken.
constexpr char EFFECT[] = "group name:smoke enabled:1\n"
                          "newsystem name:smoke enabled:1 count:%d\n"
                          "addpop type:pointemitters count:%d lifespan:49 velocity:(0,0.1,0.05)\n"
                          "addpop type:wind direction:(0.02,0,0)\n"
                          "addpop type:drag power:0.98\n"
                          "addpop type:updatepos_vel\n"
                          "addpop type:alphafadeupdown fadeup:5 fadedown:20 maxalpha:160\n"
                          "addpop type:tickage\n"
                          "addpop type:killbyage\n";

struct EFFECT_STAGE : RENDER_STAGE {
    explicit EFFECT_STAGE(int count, const char* more = "")
    {
        VQPE_init(16 << 20, nullptr, 0);
        char text[2000];
        std::snprintf(text, sizeof text, EFFECT, count, count / 50);
        // The extra text follows the last addpop line and so adds to the same system. The stream
        // closes at the end of the statement, before the file is loaded.
        std::ofstream("smoke.pea") << text << more;
        VQPE_loadFile("smoke.pea");
        for (int i = 0; i < WARMUP; ++i)
            VQPE_update(1);
    }
    ~EFFECT_STAGE() { VQPE_shutdown(); }
};

void updateEffect(benchmark::State& state)
{
    const EFFECT_STAGE stage(static_cast<int>(state.range()));
    for (auto _ : state)
        VQPE_update(1);
}

/// What a programmer would write for this one effect.
struct PLAIN_EFFECT {
    // One slot per particle across all arrays. A lifespan of 0 marks a free slot.
    std::vector<float> lifespan, age;
    std::vector<VEC3> position, velocity;
    std::vector<VEC4> colour;
    // Slot to fill next. All particles live equally long, so going round in a ring meets the slots
    // in the order they become free.
    size_t next = 0;

    explicit PLAIN_EFFECT(size_t count) : lifespan(count), age(count), position(count), velocity(count), colour(count)
    {
        for (int i = 0; i < WARMUP; ++i)
            Update();
    }

    void Emit()
    {
        // Stops at a slot still in use, so no live particle is overwritten. With fewer than 50
        // slots, left starts at 0 and nothing is emitted, so empty arrays are never read.
        for (size_t left = lifespan.size() / 50; left && lifespan[next] == 0; --left) {
            lifespan[next] = LIFESPAN;
            position[next] = {};
            velocity[next] = {0, 0.1f, 0.05f};
            next = (next + 1) % lifespan.size();
        }
    }

    __attribute__((optimize("O3"))) void Update()
    {
        Emit();
        for (size_t i = 0; i < lifespan.size(); ++i) {
            if (lifespan[i] == 0)
                continue;
            velocity[i].x += WIND;
            velocity[i] *= DRAG;
            position[i] += velocity[i];
            const float left = lifespan[i] - age[i];
            // Rises over the first 5 ticks, holds, then falls over the last 20: age 2 gives 160 *
            // 2 / 5 = 64, age 39 leaves 10 and gives 80.
            colour[i].w = age[i] < FADE_UP   ? ALPHA * age[i] / FADE_UP
                          : left > FADE_DOWN ? ALPHA
                                             : ALPHA * left / FADE_DOWN;
            age[i] += 1;
            // Checked after the increment, so a particle lasts 50 updates, which matches the
            // fiftieth of the slots emitted each time. Emit relies on age being cleared here.
            if (age[i] > lifespan[i])
                lifespan[i] = age[i] = 0;
        }
    }
};

void updateArrays(benchmark::State& state)
{
    PLAIN_EFFECT effect(static_cast<size_t>(state.range()));
    for (auto _ : state) {
        effect.Update();
        benchmark::DoNotOptimize(effect.position.data());
    }
}

const COMPARISON s_updating("move particles", {{"an effect file", updateEffect}, {"a plain loop", updateArrays}},
                            {1000, 100'000});

// ---- Drawing --------------------------------------------------------------------------------------------------------

void drawBillboards(benchmark::State& state)
{
    const auto count = static_cast<int>(state.range());
    const EFFECT_STAGE stage(count, "addpop type:renderbillboards\n");
    VQ_IMMEDIATE_open({.handles = 2, .temporaryBytes = 4 << 20, .persistentBytes = 0}, {.handles = 1}, 2);
    VQPE_setCamera(vq.defaultCamera);
    for (auto _ : state) {
        VQ_IMMEDIATE_newFrame();
        // Drawing happens inside the update, as renderbillboards is one of the system's pops; the
        // step of 0 lets no time pass.
        VQPE_update(0);
    }
    VQ_IMMEDIATE_close();
}

void writeBillboards(benchmark::State& state)
{
    struct VERTEX {
        VEC3 position;
        D3DCOLOR colour;
        float u, v;
    };
    const PLAIN_EFFECT effect(static_cast<size_t>(state.range()));
    const VEC3 right = {1, 0, 0}, up = {0, 1, 0};
    std::vector<VERTEX> vertices(effect.position.size() * 6);
    for (auto _ : state) {
        VERTEX* out = vertices.data();
        for (size_t i = 0; i < effect.position.size(); ++i) {
            const float angle = static_cast<float>(i), sine = std::sin(angle) * 0.1f, cosine = std::cos(angle) * 0.1f;
            // a and b are perpendicular and 0.1 long, so the corners form a square turned by
            // angle. For i = 0, a points up and b to the right.
            const VEC3 a = right * sine + up * cosine, b = right * cosine - up * sine, &p = effect.position[i];
            const VEC4& c = effect.colour[i];
            const D3DCOLOR colour = VQ_packColour(c.x / 255, c.y / 255, c.z / 255, c.w / 255);
            const VERTEX corners[] = {
                {p + a, colour, 1, 0}, {p + b, colour, 1, 1}, {p - a, colour, 0, 1}, {p - b, colour, 0, 0}};
            for (const int corner : {0, 1, 2, 2, 3, 0})
                *out++ = corners[corner];
        }
        benchmark::DoNotOptimize(vertices.data());
    }
}

const COMPARISON s_drawing("draw particles", {{"RENDERBILLBOARDS", drawBillboards}, {"a plain loop", writeBillboards}},
                           {10'000});

}  // namespace
