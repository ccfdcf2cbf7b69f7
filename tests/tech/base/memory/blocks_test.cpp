/*
 * Exercises the allocator on a small pool: where blocks are placed, how they are aligned and
 * filled, and which requests and frees are refused. The main test predicts each placement by a
 * plain walk over the block list, then compares it with what the allocator chose. The pool's
 * counters in info serve as the second witness: they must return to their starting values once
 * everything is freed.
 */
#include <algorithm>
#include <limits>
#include <random>
#include <vector>

#include "base/memory/memory_local.h"
#include "tests/support/platform_test.h"

namespace {

/// A pool of its own for each test, filled with nothing but what the test allocates.
class BlocksTest : public PlatformTest
{
protected:
    BlocksTest() : m_memory(MEM_doAlloc(LENGTH, 0)), m_pool(MEM_poolCreate(m_memory, LENGTH, 0, "BLOCKS")) {}
    ~BlocksTest() override
    {
        // The pool goes first, as it lies inside the memory freed next.
        MEM_poolDestroy("BLOCKS");
        MEM_free(m_memory);
    }

    char* allocate(size_t size, uint32_t flags = 0)
    {
        return static_cast<char*>(MEM_allocMemory("test", size, flags, m_pool));
    }

    /// Where a walk over all blocks finds the first free one that is long enough, from either end.
    uint32_t walkToFit(uint32_t total, bool topDown) const
    {
        uint32_t found = 0;
        for (const MEM_BLOCK* block = MEM_blockAt(m_pool, m_pool->firstBlock); block;
             block = MEM_nextBlock(m_pool, block)) {
            // From the top, each later fit replaces the one before, so the last wins; from the
            // bottom the first is kept. A result of 0 means that nothing fits.
            if (block->flags == 0 && block->total >= total && (topDown || !found))
                found = MEM_placeOf(m_pool, block);
        }
        return found;
    }

    static constexpr size_t LENGTH = 256 * 1024;
    // Declared before m_pool because members are initialised in this order and the pool is built
    // on this memory.
    void* m_memory;
    MEM_POOL* m_pool;
};

}  // namespace

// Blocks come from the lowest or highest place that fits, and whatever the order, freeing leaves one whole block.
TEST_F(BlocksTest, TakesTheFirstFitFromEitherEnd)
{
    const MEM_POOL_INFO empty = m_pool->info;
    std::mt19937 random(1);
    std::vector<char*> blocks(600);
    for (int step = 0; step < 20'000; ++step) {
        // A reference to the slot: a full one is freed and emptied, an empty one gets a new block,
        // so frees and allocations stay mixed.
        char*& block = blocks[random() % blocks.size()];
        if (block) {
            MEM_free(std::exchange(block, nullptr));
            continue;
        }
        // Every eighth step may ask for up to 8000 bytes, the others for up to 300; every third
        // takes from the top.
        const uint32_t size = 1 + random() % (step % 8 ? 300 : 8000), topDown = step % 3 ? 0 : MEM_TOPDOWN;
        // Repeats the allocator's own sum, so the two must change together. For 100 bytes it is
        // 163 rounded down to 160, plus the header.
        const uint32_t total = ((size + 63) & ~3u) + sizeof(MEM_BLOCK), place = walkToFit(total, topDown);
        // Noted before allocating, since the allocation may split this free block and change its
        // length.
        const uint32_t end = place ? place + MEM_blockAt(m_pool, place)->total : 0;
        block = allocate(size, topDown);
        ASSERT_EQ(block != nullptr, place != 0) << "step " << step;
        if (!block)
            continue;
        const MEM_BLOCK* header = MEM_blockOfData(m_pool, block);
        // From the bottom the new block starts where the free one started; from the top it ends
        // where that one ended.
        ASSERT_EQ(MEM_placeOf(m_pool, header) + (topDown ? header->total : 0), topDown ? end : place)
            << "step " << step;
        // Writing every byte asked for would damage a neighbour's header if two blocks overlapped.
        std::fill_n(block, size, char(step));
    }
    for (char* block : blocks) {
        if (block)
            MEM_free(block);
    }
    EXPECT_EQ(m_pool->info.free, empty.free);
    EXPECT_EQ(m_pool->info.freeBlocks, 1u);
    EXPECT_EQ(m_pool->info.used + m_pool->info.usedPhysical + m_pool->info.usedBlocks, 0u);
    EXPECT_EQ(MEM_poolLargestFree("BLOCKS"), empty.free);
}

TEST_F(BlocksTest, AlignsAndFillsAsAsked)
{
    // Dirties the memory first, so that the zeros found below must come from MEM_ZEROFILL.
    std::fill_n(allocate(60'000), 60'000, 'x');
    MEM_freePool("BLOCKS");
    for (uint32_t nibble = 0; nibble <= 12; ++nibble) {
        char* zeros = allocate(100, nibble | MEM_ZEROFILL);
        EXPECT_EQ(reinterpret_cast<uintptr_t>(zeros) % std::max(16u, MEM_alignment(nibble)), 0u) << nibble;
        EXPECT_EQ(std::count(zeros, zeros + 100, 0), 100) << nibble;
        EXPECT_EQ(MEM_validate(zeros), MEM_VALID_PASS) << nibble;
    }
}

TEST_F(BlocksTest, ReturnsNullWhenNothingFits)
{
    // The pool's full length leaves no room for headers. The larger sizes would wrap if cut to 32
    // bits: 1 << 32 would become 0 and seem to fit.
    for (const size_t size : {LENGTH, size_t{0xFFFFFFFF}, size_t{1} << 32, std::numeric_limits<size_t>::max()})
        EXPECT_EQ(allocate(size), nullptr) << size;
    EXPECT_EQ(m_pool->info.usedBlocks, 0u);

    expectAssert("NULL size passed");
    EXPECT_EQ(MEM_doAlloc(0, 0), nullptr);
    expectAssert("invalid flag passed MEM_BLOCK_IS_POOL");
    EXPECT_EQ(MEM_doAlloc(16, MEM_BLOCK_IS_POOL), nullptr);
}

TEST_F(BlocksTest, RefusesToFreeWhatIsNoUsedBlock)
{
    char* blocks[5];
    for (char*& block : blocks)
        block = allocate(200);
    // A whole false header in the user's data must not pass for a block.
    std::copy_n(blocks[4] - sizeof(MEM_BLOCK), sizeof(MEM_BLOCK), blocks[4] + 40);
    // The blocks between these stay in use, so the freed ones can't merge and both are still found
    // as free blocks later.
    MEM_free(blocks[1]);
    MEM_free(blocks[3]);
    const MEM_POOL_INFO before = m_pool->info;
    char onTheStack[64] = {};

    const struct {
        void* address;
        const char* report;
    } cases[] = {
        {nullptr, "NULL pointer passed"},
        {onTheStack + 32, "Block not found in any pool"},
        {blocks[0] + 16, "is not a block or has been previosuly freed"},
        {blocks[4] + 80, "is not a block or has been previosuly freed"},
        {blocks[1], "Freeing previously free block"},
        {blocks[3], "Freeing previously free block"},
    };
    for (const auto& [address, report] : cases) {
        expectAssert(report);
        MEM_free(address);
    }
    // A refused free must leave the counters as they were.
    EXPECT_EQ(m_pool->info.free, before.free);
    EXPECT_EQ(m_pool->info.freeBlocks, before.freeBlocks);
    EXPECT_EQ(m_pool->info.usedBlocks, before.usedBlocks);
}
