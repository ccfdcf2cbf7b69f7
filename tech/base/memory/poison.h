/// Under AddressSanitizer, memory that was not handed out is poisoned: whoever touches it is reported.
#pragma once
#include <cstddef>

#ifdef CORVATH_SANITIZE_ADDRESS
#include <sanitizer/asan_interface.h>
inline void MEM_poison(const void* memory, size_t size) { __asan_poison_memory_region(memory, size); }
inline void MEM_unpoison(const void* memory, size_t size) { __asan_unpoison_memory_region(memory, size); }
#else
inline void MEM_poison(const void*, size_t) {}
inline void MEM_unpoison(const void*, size_t) {}
#endif
