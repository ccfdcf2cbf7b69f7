// Replaces one of many live blocks by a new one, as the game does all the time.
#include <cstdlib>
#include <dlfcn.h>
#include <random>
#include <vector>

#include "base/memory/memory_local.h"
#include "bench/support/comparison.h"

namespace {

/// Loaded here and not linked, because it would put itself in the place of the C library's malloc.
void* findInMimalloc(const char* name)
{
    static void* const s_library = dlopen("libmimalloc.so", RTLD_NOW | RTLD_LOCAL);
    return s_library ? dlsym(s_library, name) : nullptr;
}
const auto s_miMalloc = reinterpret_cast<void* (*)(size_t)>(findInMimalloc("mi_malloc"));
const auto s_miFree = reinterpret_cast<void (*)(void*)>(findInMimalloc("mi_free"));

constexpr size_t PATTERN = 1 << 16;

/// Sizes from 16 to 1024 bytes, the small ones more often.
const std::vector<uint32_t>& sizes()
{
    static const auto s_sizes = [] {
        std::minstd_rand random(1);
        std::vector<uint32_t> result(PATTERN);
        for (uint32_t& size : result)
            size = (16u << random() % 6) + random() % 16 * 8;
        return result;
    }();
    return s_sizes;
}

template<auto ALLOCATE, auto FREE>
void replaceBlocks(benchmark::State& state)
{
    mem.flags |= MEM_SYS_NOAUTOVALIDATE;  // as the game plays
    std::minstd_rand random(2);
    std::vector<void*> blocks(state.range(0));
    size_t step = 0;
    const auto allocate = [&] {
        void* block = ALLOCATE(sizes()[step++ % PATTERN]);
        *static_cast<char*>(block) = 1;
        return block;
    };
    for (void*& block : blocks)
        block = allocate();
    const auto replace = [&] {
        void*& block = blocks[random() % blocks.size()];
        FREE(block);
        block = allocate();
    };
    for (size_t i = 0; i < 4 * blocks.size(); ++i)
        replace();  // until the gaps are as they stay
    for (auto _ : state)
        replace();
    for (void* block : blocks)
        FREE(block);
}

void* allocateOurs(size_t size)
{
    return MEM_doAlloc(size, 0);
}
void* allocateMi(size_t size)
{
    return s_miMalloc(size);
}
void freeMi(void* address)
{
    s_miFree(address);
}

const COMPARISON s_replace("allocate and free, live blocks:",
                           {{"MEM_doAlloc", replaceBlocks<allocateOurs, MEM_free>},
                            {"C library", replaceBlocks<std::malloc, std::free>},
                            {"mimalloc", s_miMalloc ? replaceBlocks<allocateMi, freeMi> : nullptr}},
                           {100, 1'000, 10'000, 100'000});

}  // namespace
