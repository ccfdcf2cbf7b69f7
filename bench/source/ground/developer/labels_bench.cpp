// Tests of console labels: up to several hundred in a frame. The aim: under 5 ns.
#include <cstdio>

#include "base/startup/startup.h"
#include "bench/support/comparison.h"
#include "developer/gameconsole.h"
#if __has_include(<absl/container/flat_hash_map.h>)
#include <absl/container/flat_hash_map.h>
#define HAS_ABSL
#endif

namespace {

constexpr HASHNAME LABELS[] = {"LABEL_5"_name, "SHOW_FPS"_name, "LABEL_11"_name, "EDITOR_PAUSE"_name};

/// Twenty labels are defined; two of those that are tested are among them.
template<class DEFINE, class TEST>
void testLabels(benchmark::State& state, DEFINE define, TEST test)
{
    for (int i = 0; i < 20; ++i) {
        char name[16];
        std::snprintf(name, sizeof name, "LABEL_%d", i);
        define(name);
    }
    size_t next = 0;
    for (auto _ : state)
        benchmark::DoNotOptimize(test(LABELS[next++ % std::size(LABELS)]));
}

void withConsole(benchmark::State& state)
{
    PLATFORM_openAll();
    testLabels(state, [](const char* name) { GAMECONSOLE_define(name, 1, true); }, GAMECONSOLE_isDefinedHash);
}

#ifdef HAS_ABSL
void withAbsl(benchmark::State& state)
{
    absl::flat_hash_map<uint32_t, int32_t> labels;
    const auto test = [&](HASHNAME name) {
        const auto found = labels.find(name);
        return found == labels.end() ? 0 : found->second;
    };
    testLabels(state, [&](const char* name) { labels[HASHNAME(name)] = 1; }, test);
}
#else
constexpr void (*withAbsl)(benchmark::State&) = nullptr;
#endif

const COMPARISON s_labels("test a label",
                          {{"GAMECONSOLE_isDefinedHash", withConsole}, {"absl::flat_hash_map", withAbsl}});

}  // namespace
