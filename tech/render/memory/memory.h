/// "VQ POOL": every allocation of the render library comes from it. Open from VQLIB_open to VQLIB_close.
#pragma once
#include <cstddef>
#include <cstdint>

#include "base/memory/memory.h"

void VQ_MEM_open();
void* VQ_MEM_alloc(size_t size, uint32_t flags);  ///< Flags as MEM_doAlloc. Free with MEM_free. Null when full.
char* VQ_MEM_strdup(const char* text, uint32_t flags = 0);
uint32_t VQ_MEM_alignFlags(uint32_t byteAlign);  ///< The flags for an alignment in bytes.
void VQ_MEM_close();

/// A zero-filled record, or array of records.
template<class T>
T* VQ_MEM_new(size_t count = 1)
{
    return static_cast<T*>(VQ_MEM_alloc(count * sizeof(T), MEM_ZEROFILL | VQ_MEM_alignFlags(alignof(T))));
}
