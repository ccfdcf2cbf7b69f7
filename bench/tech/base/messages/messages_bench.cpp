// What a named message costs beside a plain loop over function pointers, and beside a signal library.
#include <benchmark/benchmark.h>

#include "base/messages/messages.h"
#include "base/startup/startup.h"

#if __has_include(<boost/signals2.hpp>)
#include <boost/signals2.hpp>
#define HAS_SIGNALS 1
#endif

namespace {

uint32_t s_sum;

uint32_t receive(const MSG_HANDLE*, int32_t number)
{
    return s_sum += number;
}

const char* makeMessage(int64_t handlers)
{
    static const char* const NAMES[] = {"BENCH0", "BENCH1", "", "", "", "", "", "", "", "", "BENCH10"};
    PLATFORM_openAll();
    if (MSG_find(NAMES[handlers]))
        return NAMES[handlers];
    MSG_register(MSG_IMMEDIATE, NAMES[handlers], nullptr, {MSG_KIND::Int});
    for (int64_t i = 0; i < handlers; ++i)
        MSG_addHandler(receive, NAMES[handlers]);
    return NAMES[handlers];
}

void namedMessage(benchmark::State& state)
{
    const char* name = makeMessage(state.range(0));
    for (auto _ : state)
        MSG_send(name, 1);
}
BENCHMARK(namedMessage)->Arg(0)->Arg(1)->Arg(10);

void functionPointers(benchmark::State& state)
{
    uint32_t (*functions[10])(const MSG_HANDLE*, int32_t);
    std::fill(std::begin(functions), std::end(functions), receive);
    benchmark::DoNotOptimize(functions);
    for (auto _ : state)
        for (int64_t i = 0; i < state.range(0); ++i)
            functions[i](nullptr, 1);
}
BENCHMARK(functionPointers)->Arg(1)->Arg(10);

#ifdef HAS_SIGNALS
void signalLibrary(benchmark::State& state)
{
    boost::signals2::signal<uint32_t(const MSG_HANDLE*, int32_t)> signal;
    for (int64_t i = 0; i < state.range(0); ++i)
        signal.connect(receive);
    for (auto _ : state)
        signal(nullptr, 1);
}
BENCHMARK(signalLibrary)->Arg(0)->Arg(1)->Arg(10);
#endif

void frameSync(benchmark::State& state)
{
    PLATFORM_openAll();
    for (auto _ : state)
        SYS_frameSync();
}
BENCHMARK(frameSync);

}  // namespace

BENCHMARK_MAIN();
