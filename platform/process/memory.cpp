/*
 * Maps the Windows calls for virtual memory onto mmap and mprotect, in units of the system's page
 * size.
 */
#include <windows.h>

#include <sys/mman.h>
#include <unistd.h>

namespace {

uintptr_t pageSize()
{
    static const auto size = static_cast<uintptr_t>(sysconf(_SC_PAGESIZE));
    return size;
}

uintptr_t pageOf(const void* address)
{
    // The mask needs a page size that is a power of two: with 4096, address 0x12345 becomes
    // 0x12000.
    return reinterpret_cast<uintptr_t>(address) & ~(pageSize() - 1);
}

int protectionBits(DWORD protection)
{
    // Whatever is not PAGE_READONLY becomes readable and writable.
    return protection == PAGE_READONLY ? PROT_READ : PROT_READ | PROT_WRITE;
}

}  // namespace

void* VirtualAlloc(void* address, size_t size, DWORD, DWORD protection)
{
    void* const memory = mmap(address, size, protectionBits(protection), MAP_PRIVATE | MAP_ANONYMOUS, -1, 0);
    return memory == MAP_FAILED ? nullptr : memory;
}

size_t VirtualQuery(const void* address, MEMORY_BASIC_INFORMATION* info, size_t size)
{
    if (size < sizeof *info)
        return 0;
    info->BaseAddress = reinterpret_cast<void*>(pageOf(address));
    return sizeof *info;
}

BOOL VirtualProtect(void* address, size_t size, DWORD protection, DWORD*)
{
    // mprotect demands a start on a page boundary, so the length grows by the bytes before the
    // address: 0x10 bytes at 0x12345 become 0x355 from 0x12000.
    const uintptr_t first = pageOf(address);
    const uintptr_t end = reinterpret_cast<uintptr_t>(address) + size;
    return mprotect(reinterpret_cast<void*>(first), end - first, protectionBits(protection)) == 0;
}

void GetSystemInfo(SYSTEM_INFO* info)
{
    info->dwPageSize = static_cast<DWORD>(pageSize());
}
