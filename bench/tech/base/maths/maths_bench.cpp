// What every model, bone and particle pays each frame. The aim: 10 ns a product, 20 ns a random number.
#include <random>

#include "base/maths/maths.h"
#include "base/maths/random.h"
#include "bench/support/comparison.h"
#if __has_include(<cglm/cglm.h>)
#include <cglm/cglm.h>
#endif

namespace {

/// Each result goes into the next call.
template<class VALUE, class WORK>
void repeat(benchmark::State& state, VALUE value, WORK work)
{
    for (auto _ : state) {
        // Since the work changes the value in place, a call that reads it cannot start before the
        // former one is done. That measures how long one call takes, not how many can overlap.
        work(value);
        benchmark::DoNotOptimize(value);
    }
}

MTX turned()
{
    MTX m;
    MTX_fromEuler(&m, 0.1f, 0.2f, 0.3f);
    return m;
}

struct TURN {
    // Of length 1, as a rotation needs: 0.36 + 0.64 = 1.
    QUAT quaternion = {0, 0, 0.6f, 0.8f};
    MTX matrix;
};

void multiply(benchmark::State& state)
{
    // Both factors are rotations, so the product stays one however often it is repeated, and its
    // elements do not run off to infinity or to tiny, slow numbers. The matrix is factor and
    // result at once.
    repeat(state, turned(), [a = turned()](MTX& m) { MTX_mul(&a, &m, &m); });
}

void invert(benchmark::State& state)
{
    // Each call undoes the former, so the values swing between a rotation and its inverse.
    repeat(state, turned(), [](MTX& m) { MTX_invertOrtho(&m, &m); });
}

void convert(benchmark::State& state)
{
    // The quaternion stays the same; each call writes the matrix anew.
    repeat(state, TURN(), [](TURN& turn) { QUAT_toMatrix(&turn.quaternion, &turn.matrix); });
}

void draw(benchmark::State& state)
{
    repeat(state, 0u, [](uint32_t& number) { number = RAND_getInt(); });
}

void drawStandard(benchmark::State& state)
{
    // The generator lives in the lambda and moves on with each draw, hence mutable.
    repeat(state, 0u, [generator = std::mt19937()](uint32_t& number) mutable { number = generator(); });
}

#if __has_include(<cglm/cglm.h>)
struct CGLM {
    mat4 m = GLM_MAT4_IDENTITY_INIT;
    versor quaternion = {0, 0, 0.6f, 0.8f};
};

void multiplyCglm(benchmark::State& state)
{
    // The lambda is mutable because cglm takes its matrices without const, and a captured copy
    // would be const otherwise.
    repeat(state, CGLM(), [a = CGLM()](CGLM& b) mutable { glm_mat4_mul(a.m, b.m, b.m); });
}

void invertCglm(benchmark::State& state)
{
    repeat(state, CGLM(), [](CGLM& a) { glm_inv_tr(a.m); });
}

void convertCglm(benchmark::State& state)
{
    repeat(state, CGLM(), [](CGLM& a) { glm_quat_mat4(a.quaternion, a.m); });
}
#else
// The type is spelled out once here, and the next line takes it over, so that the lists below can
// name these functions without cglm.
constexpr void (*multiplyCglm)(benchmark::State&) = nullptr;
constexpr auto invertCglm = multiplyCglm, convertCglm = multiplyCglm;
#endif

const COMPARISON s_product("multiply matrices", {{"MTX_mul", multiply}, {"cglm", multiplyCglm}});
const COMPARISON s_inverse("invert a rigid transform", {{"MTX_invertOrtho", invert}, {"cglm", invertCglm}});
const COMPARISON s_matrix("turn a quaternion into a matrix", {{"QUAT_toMatrix", convert}, {"cglm", convertCglm}});
const COMPARISON s_random("draw a random number",
                          {{"RAND_getInt", draw}, {"std::mt19937, for one thread", drawStandard}});

}  // namespace
