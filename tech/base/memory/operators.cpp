// The program's `new` and `delete`.
//
// Definitions in a program replace those of every library that it loads, so the graphics driver's requests arrive here
// too. Only what the program's own code asks for comes from the arena; the rest goes to the C library. `delete` decides
// by the address alone, so each side may free what the other made.
#include <bit>
#include <cstdlib>
#include <new>

#include "base/memory/memory.h"

extern "C" const char __executable_start, etext;  // set by the linker: where the program's code begins and ends

namespace {

void* allocate(size_t size, std::align_val_t alignment, const void* caller, bool mayThrow)
{
    const bool isOwnCode = caller >= &__executable_start && caller < &etext;
    const auto bytes = static_cast<size_t>(alignment);
    if (!isOwnCode || !MEM_isOpen()) {
        void* const memory = bytes <= alignof(max_align_t)
                                 ? std::malloc(size)
                                 : std::aligned_alloc(bytes, (size + bytes - 1) / bytes * bytes);
        if (!memory && mayThrow && !isOwnCode)
            throw std::bad_alloc();  // Libraries do not look for null.
        return memory;
    }
    if (size == 0)
        return nullptr;
    return MEM_doAlloc(size, bytes <= alignof(max_align_t) ? 0 : std::countr_zero(bytes) - 1);
}

void release(void* address)
{
    if (MEM_isInArena(address))
        MEM_free(address);
    else
        std::free(address);
}

}  // namespace

// clang-format off: a table of all forms
// No form may call another or be inlined: the return address tells who wants the memory.
constexpr std::align_val_t DEFAULT{alignof(max_align_t)};
#define NOINLINE [[gnu::noinline]]
#define NEW(alignment) allocate(size, alignment, __builtin_return_address(0), true)
#define QUIET_NEW(alignment) allocate(size, alignment, __builtin_return_address(0), false)
NOINLINE void* operator new(size_t size) { return NEW(DEFAULT); }
NOINLINE void* operator new[](size_t size) { return NEW(DEFAULT); }
NOINLINE void* operator new(size_t size, const std::nothrow_t&) noexcept { return QUIET_NEW(DEFAULT); }
NOINLINE void* operator new[](size_t size, const std::nothrow_t&) noexcept { return QUIET_NEW(DEFAULT); }
NOINLINE void* operator new(size_t size, std::align_val_t alignment) { return NEW(alignment); }
NOINLINE void* operator new[](size_t size, std::align_val_t alignment) { return NEW(alignment); }
NOINLINE void* operator new(size_t size, std::align_val_t alignment, const std::nothrow_t&) noexcept
{
    return QUIET_NEW(alignment);
}
NOINLINE void* operator new[](size_t size, std::align_val_t alignment, const std::nothrow_t&) noexcept
{
    return QUIET_NEW(alignment);
}

void operator delete(void* address) noexcept { release(address); }
void operator delete[](void* address) noexcept { release(address); }
void operator delete(void* address, size_t) noexcept { release(address); }
void operator delete[](void* address, size_t) noexcept { release(address); }
void operator delete(void* address, const std::nothrow_t&) noexcept { release(address); }
void operator delete[](void* address, const std::nothrow_t&) noexcept { release(address); }
void operator delete(void* address, std::align_val_t) noexcept { release(address); }
void operator delete[](void* address, std::align_val_t) noexcept { release(address); }
void operator delete(void* address, size_t, std::align_val_t) noexcept { release(address); }
void operator delete[](void* address, size_t, std::align_val_t) noexcept { release(address); }
void operator delete(void* address, std::align_val_t, const std::nothrow_t&) noexcept { release(address); }
void operator delete[](void* address, std::align_val_t, const std::nothrow_t&) noexcept { release(address); }
