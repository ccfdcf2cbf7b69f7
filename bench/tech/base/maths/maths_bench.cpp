// What every model, bone and particle pays each frame. The aim: 10 ns a product, 20 ns a random number.
#include <benchmark/benchmark.h>

#include "base/maths/maths.h"
#include "base/maths/random.h"

static void product(benchmark::State& state)
{
    MTX a, b;
    MTX_fromEuler(&a, 0.1f, 0.2f, 0.3f);
    MTX_fromEuler(&b, 0.3f, 0.2f, 0.1f);
    for (auto _ : state) {
        MTX_mul(&a, &b, &b);
        benchmark::DoNotOptimize(b);
    }
}
BENCHMARK(product);

static void inverse(benchmark::State& state)
{
    MTX m;
    MTX_fromEuler(&m, 0.1f, 0.2f, 0.3f);
    for (auto _ : state) {
        MTX_invertOrtho(&m, &m);
        benchmark::DoNotOptimize(m);
    }
}
BENCHMARK(inverse);

static void quaternionToMatrix(benchmark::State& state)
{
    QUAT q;
    MTX m;
    QUAT_fromAxisAngle(&q, 1, 0, 0, 1);
    for (auto _ : state) {
        benchmark::DoNotOptimize(q);
        QUAT_toMatrix(&q, &m);
        benchmark::DoNotOptimize(m);
    }
}
BENCHMARK(quaternionToMatrix);

static void randomNumber(benchmark::State& state)
{
    for (auto _ : state)
        benchmark::DoNotOptimize(RAND_getInt());
}
BENCHMARK(randomNumber)->Threads(1)->Threads(2);

BENCHMARK_MAIN();
