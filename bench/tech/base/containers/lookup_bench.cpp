// Names and their tables: every message, ini key, entity and asset is found this way.
#include <random>
#include <string>
#include <vector>

#include "base/containers/hashname.h"
#include "base/containers/hashtable.h"
#include "bench/support/comparison.h"
#if __has_include(<absl/container/flat_hash_map.h>)
#include <absl/container/flat_hash_map.h>
#define HAS_ABSL
#endif

namespace {

/// As many names as asked for, like those of a level's entities.
std::vector<std::string> makeNames(int64_t count)
{
    std::vector<std::string> names;
    // 7919 shares no factor with 100,000, so up to 100,000 names are all different, and their
    // numbers jump about: 0, 7919, 15838, until i = 13 gives 102,947 and wraps to 2947.
    for (int64_t i = 0; i < count; ++i)
        names.push_back("Guard_" + std::to_string(i * 7919 % 100'000) + "_Patrol");
    return names;
}

/// Looks every key up in turn, in no order.
template<class KEY, class FIND>
void lookUp(benchmark::State& state, std::vector<KEY> keys, FIND find)
{
    // The seed is fixed, so two contenders with the same number of keys meet them in the same
    // order. The keys came in by value, so the caller's list stays as it was.
    std::ranges::shuffle(keys, std::minstd_rand(1));
    size_t next = 0;
    for (auto _ : state) {
        benchmark::DoNotOptimize(find(keys[next]));
        // Wraps by a comparison instead of a division, which would weigh on a lookup of a few
        // nanoseconds. There must be at least one key, because keys[0] is read unchecked.
        next = next + 1 < keys.size() ? next + 1 : 0;
    }
}

// The identifiers are made before the timed loop starts, so the cost of turning text into them
// stays out of the identifier measurements.
std::vector<HASHNAME> makeIdentifiers(int64_t count)
{
    std::vector<HASHNAME> identifiers;
    for (const std::string& name : makeNames(count))
        identifiers.emplace_back(name.c_str());
    return identifiers;
}

void findIdentifier(benchmark::State& state)
{
    HASHNAME_TABLE table;
    // The table's own address serves as the value for each name, since the benchmark needs some
    // pointer to find and never looks behind it.
    for (const HASHNAME identifier : makeIdentifiers(state.range(0)))
        table.Add(identifier, &table);
    lookUp(state, makeIdentifiers(state.range(0)), [&](HASHNAME name) { return table.Locate(name); });
}

void findName(benchmark::State& state)
{
    HASHNAME_TABLE table;
    for (const HASHNAME identifier : makeIdentifiers(state.range(0)))
        table.Add(identifier, &table);
    // The key is the text here, so whatever LocateName does with the characters is part of the
    // measured time, unlike in findIdentifier.
    lookUp(state, makeNames(state.range(0)), [&](const std::string& name) { return table.LocateName(name.c_str()); });
}

void findText(benchmark::State& state)
{
    const std::vector<std::string> names = makeNames(state.range(0));
    HASH_TABLE* table = HASH_create(names.size() * 2, 0);
    for (const std::string& name : names)
        HASH_insert(table, name.c_str(), table);
    // lookUp takes a copy of the names, so the text it asks for lies at other addresses than the
    // text inserted above.
    lookUp(state, names, [&](const std::string& name) { return HASH_find(table, name.c_str()); });
    HASH_destroy(table);
}

#ifdef HAS_ABSL
void findIdentifierInAbsl(benchmark::State& state)
{
    absl::flat_hash_map<uint32_t, void*> table;
    for (const HASHNAME identifier : makeIdentifiers(state.range(0)))
        table.emplace(identifier, &table);
    // The result of find is used without a test for end(), which holds because makeIdentifiers
    // gives the same identifiers for the same count.
    lookUp(state, makeIdentifiers(state.range(0)), [&](HASHNAME name) { return table.find(name)->second; });
}

void findNameInAbsl(benchmark::State& state)
{
    absl::flat_hash_map<std::string, void*> table;
    for (const std::string& name : makeNames(state.range(0)))
        table.emplace(name, &table);
    // The bare pointer makes the map measure the length of the name on each lookup, as LocateName
    // and HASH_find get no length either.
    lookUp(state, makeNames(state.range(0)), [&](const std::string& name) { return table.find(name.c_str())->second; });
}
#else
// Null takes the place of the contenders without their library, so the lists below compile either
// way.
constexpr auto findIdentifierInAbsl = nullptr, findNameInAbsl = nullptr;
#endif

constexpr auto SIZES = {int64_t{100}, int64_t{10'000}};
const COMPARISON s_identifiers("find an identifier among",
                               {{"HASHNAME_TABLE", findIdentifier}, {"absl::flat_hash_map", findIdentifierInAbsl}},
                               SIZES);
const COMPARISON s_names("find a name among", {{"HASHNAME_TABLE", findName}, {"absl::flat_hash_map", findNameInAbsl}},
                         SIZES);
const COMPARISON s_texts("find a text among", {{"HASH_TABLE", findText}, {"absl::flat_hash_map", findNameInAbsl}},
                         SIZES);

}  // namespace
