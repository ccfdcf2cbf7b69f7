/// Benchmarks set our code beside others' that does the same work, and print how many times as long ours takes: in
/// processor time of the calling thread, so that other work on the machine does not count.
/// A comparison is a table in a file under bench/, its first row is ours:
///
///     const COMPARISON s_lookUp("look up a name among",
///                               {{"HASHNAME_TABLE", findInTable}, {"absl::flat_hash_map", findInAbsl}},
///                               {100, 10'000});  // each in turn is state.range(0)
///
/// A contender without a function drops out: ask for a peer's header with __has_include, and declare a null instead.
/// The program runs all comparisons, or with a word only those that have it in their title.
#pragma once
#include <benchmark/benchmark.h>

#include <initializer_list>

class COMPARISON
{
public:
    struct CONTENDER {
        const char* name;
        void (*run)(benchmark::State& state);
    };
    COMPARISON(const char* title, std::initializer_list<CONTENDER> contenders,
               std::initializer_list<int64_t> sizes = {0});
};
