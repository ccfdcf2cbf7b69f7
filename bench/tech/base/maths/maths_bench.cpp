// What every model, bone and particle pays each frame, beside cglm. The aim: 10 ns a product, 20 ns a random number.
#include <benchmark/benchmark.h>

#include "base/maths/maths.h"
#include "base/maths/random.h"

static MTX turned()
{
    MTX m;
    MTX_fromEuler(&m, 0.1f, 0.2f, 0.3f);
    return m;
}

static void product(benchmark::State& state)
{
    MTX a = turned(), b = turned();
    for (auto _ : state) {
        MTX_mul(&a, &b, &b);
        benchmark::DoNotOptimize(b);
    }
}

static void inverse(benchmark::State& state)
{
    MTX m = turned();
    for (auto _ : state) {
        MTX_invertOrtho(&m, &m);
        benchmark::DoNotOptimize(m);
    }
}

static void quaternion(benchmark::State& state)
{
    QUAT q = {0, 0, 0.6f, 0.8f};
    MTX m;
    for (auto _ : state) {
        benchmark::DoNotOptimize(q);
        QUAT_toMatrix(&q, &m);
        benchmark::DoNotOptimize(m);
    }
}

static void randomNumber(benchmark::State& state)
{
    for (auto _ : state)
        benchmark::DoNotOptimize(RAND_getInt());
}

BENCHMARK(product);
BENCHMARK(inverse);
BENCHMARK(quaternion);
BENCHMARK(randomNumber)->Threads(1)->Threads(2);

#if __has_include(<cglm/cglm.h>)
#include <cglm/cglm.h>

static void cglmProduct(benchmark::State& state)
{
    mat4 a = GLM_MAT4_IDENTITY_INIT, b = GLM_MAT4_IDENTITY_INIT;
    for (auto _ : state) {
        glm_mat4_mul(a, b, b);
        benchmark::DoNotOptimize(b);
    }
}

static void cglmInverse(benchmark::State& state)
{
    mat4 m = GLM_MAT4_IDENTITY_INIT;
    for (auto _ : state) {
        glm_inv_tr(m);
        benchmark::DoNotOptimize(m);
    }
}

static void cglmQuaternion(benchmark::State& state)
{
    versor q = {0, 0, 0.6f, 0.8f};
    mat4 m;
    for (auto _ : state) {
        benchmark::DoNotOptimize(q);
        glm_quat_mat4(q, m);
        benchmark::DoNotOptimize(m);
    }
}

BENCHMARK(cglmProduct);
BENCHMARK(cglmInverse);
BENCHMARK(cglmQuaternion);
#endif

BENCHMARK_MAIN();
