/*
 * Takes one large block from the general allocator, makes a named pool of it and serves
 * allocations from that pool. VQ_MEM_open has to come first, as allocations find the pool by its
 * name. VQ_MEM_close destroys the pool before it frees the block underneath.
 */
#include "render/memory/memory.h"

#include <bit>
#include <cstring>

#include "base/debug/debug.h"
#include "base/memory/pools.h"
#include "render/library/library.h"

namespace {

constexpr char POOL_NAME[] = "VQ POOL";
constinit void* s_mem_block_addr = nullptr;

}  // namespace

void VQ_MEM_open()
{
    // The configured size was cut for records with 32-bit pointers.
    const size_t size = size_t{vq.config.poolSize} * 2;
    s_mem_block_addr = MEM_doAlloc(size, 0);  // the pool clears it
    if (!DEBUG_require(s_mem_block_addr, "vq.mempool.mem_block_addr != NULL",
                       "Unable to allocate memory for the VQ mem pool!"))
        return;
    const MEM_POOL* pool = MEM_poolCreate(s_mem_block_addr, size, MEM_DEFAULT_ALIGN, POOL_NAME);
    if (DEBUG_require(pool, "vq.mempool.mem_pool_addr != NULL", "Unable to create VQ memory pool!") &&
        vq.config.smallBlockCount)
        MEM_poolAddBlist(vq.config.smallBlocks, POOL_NAME, vq.config.smallBlockCount);
}

void VQ_MEM_close()
{
    // Nothing was opened, or it is closed already; a second call does nothing.
    if (!s_mem_block_addr)
        return;
    MEM_poolDestroy(POOL_NAME);
    MEM_free(s_mem_block_addr);
    s_mem_block_addr = nullptr;
}

void* VQ_MEM_alloc(size_t size, uint32_t flags)
{
    void* mem = MEM_doAllocPool(size, flags, POOL_NAME);
    DEBUG_require(mem, "mem!=NULL", "Unable to allocate memory!");
    return mem;
}

char* VQ_MEM_strdup(const char* text, uint32_t flags)
{
    // Includes the terminating zero.
    const size_t size = std::strlen(text) + 1;
    void* copy = VQ_MEM_alloc(size, flags);
    return static_cast<char*>(copy ? std::memcpy(copy, text, size) : nullptr);
}

uint32_t VQ_MEM_alignFlags(uint32_t byteAlign)
{
    DEBUG_require(std::has_single_bit(byteAlign), "isPow2(byteAlign)", "[VQ] Value is not a power of 2!");
    DEBUG_require(byteAlign <= 65536, "byteAlign <= 65536", "[VQ] Value is greater than 65536!");
    // Counts powers of two from 4 upwards: 4 gives 1, 8 gives 2, 16 gives 3 and 65536 gives 15.
    // Smaller alignments share the value of 4, as the subtraction would give 0 or -1.
    return byteAlign < 4 ? 1 : static_cast<uint32_t>(std::bit_width(byteAlign) - 2);
}
