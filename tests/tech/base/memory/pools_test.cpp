/*
 * Checks pools that live inside a block of the main pool: how they are counted, named, stacked,
 * filled from block lists and reported. TestPool makes such a pool and takes it down again, so a
 * case can leave blocks in it. Refusals are announced with expectAssert before the call that
 * causes them. One case also watches, through the log hook, whether the manager's mutex is held
 * while it writes.
 */
#include <cstring>
#include <string>
#include <thread>

#include "base/debug/debug.h"
#include "base/memory/memory_local.h"
#include "tests/support/platform_test.h"
#include "tests/support/read_file.h"

namespace {

// 64 KiB, the size of each test pool; requests for 2 * LENGTH are thus too large for one.
constexpr size_t LENGTH = 64 * 1024;

/// A pool in a block of the main pool, as modules make theirs.
struct TestPool {
    void* memory;
    // The pointer is kept, not the text, and the destructor looks the pool up by it, so the
    // caller's string must outlive this object.
    const char* name;
    explicit TestPool(const char* name, uint32_t flags = 0) : memory(MEM_doAlloc(LENGTH, 0)), name(name)
    {
        // A failed creation marks the test as failed but does not stop it, since a constructor
        // cannot use the ASSERT macros.
        EXPECT_NE(MEM_poolCreate(memory, LENGTH, flags, name), nullptr) << name;
    }
    ~TestPool()
    {
        // The pool lies within the block, so it has to go before the block is freed.
        MEM_poolDestroy(name);
        MEM_free(memory);
    }
};

// Asks from a second thread, so that a lock held by the calling thread counts as well, even if the
// mutex would let its holder in again. The join makes the result ready to read.
bool isMemoryLocked()
{
    bool isLocked = false;
    std::thread([&isLocked] {
        // A try that succeeds has taken the mutex, which must be given back at once.
        isLocked = !MUTEX_tryLock(mem.mutex);
        if (!isLocked)
            MUTEX_unlock(mem.mutex);
    }).join();
    return isLocked;
}

}  // namespace

using PoolsTest = PlatformTest;

TEST_F(PoolsTest, CountTheMemoryOfAnInnerPoolOnce)
{
    MEM_INFO before, after;
    MEM_avail(&before);
    {
        const TestPool pool("INNER");
        MEM_avail(&after);
        EXPECT_EQ(after.total, before.total);
        // The block that holds the inner pool does not count as used memory, though it was taken
        // from the main pool; it appears as subPools below.
        EXPECT_EQ(after.used, before.used);
        EXPECT_EQ(after.pools, before.pools + 1);

        MEM_POOL_INFO outer;
        MEM_availPool("", &outer);
        EXPECT_EQ(outer.subPools, LENGTH);
    }
    MEM_avail(&after);
    // Compares the whole structure, so each figure has to be back where it was, not just the sum
    // of used bytes.
    EXPECT_EQ(memcmp(&before, &after, sizeof(before)), 0);
}

TEST_F(PoolsTest, RefuseNamesAndMemoryThatDoNotFit)
{
    const std::string longName(40, 'n');
    // Exists for the row that asks for a name in use; longName is declared first because the pool
    // keeps a pointer to its text.
    const TestPool pool(longName.c_str());
    char* const memory = static_cast<char*>(MEM_doAlloc(2 * LENGTH, 0));
    // Each row breaks one rule. 8 KiB is too short because the pool's header has to fit on top of
    // it; memory + 64 is not where a block starts; 3 * LENGTH runs past the block of 2 * LENGTH.
    const struct {
        void* memory;
        size_t length;
        const char *name, *report;
    } cases[] = {
        {nullptr, LENGTH, "NEW", "NULL addr passed"},
        {memory, 8 * 1024, "NEW", "length>(sizeof(MEM_POOL)+(8*1024))"},
        {memory, LENGTH, nullptr, "No name supplied"},
        {memory, LENGTH, longName.c_str(), "Pool name already in use"},
        {memory + 64, LENGTH, "NEW", "Couldn't find pool memory's owner block"},
        {memory, 3 * LENGTH, "NEW", "Couldn't find pool memory's owner block"},
    };
    for (const auto& [address, length, name, report] : cases) {
        expectAssert(report);
        EXPECT_EQ(MEM_poolCreate(address, length, 0, name), nullptr) << report;
    }
    EXPECT_NE(MEM_findPoolByName(longName.substr(0, 32).c_str()), nullptr);  // names differ in 32 characters at most
    MEM_free(memory);
}

TEST_F(PoolsTest, AreStackedByEachThread)
{
    // The order matters: SECOND is made last, and a push makes the newest pool the current one.
    const TestPool first("FIRST"), second("SECOND");
    const auto current = [] { return std::string(MEM_poolGetName()); };
    {
        const MEM_POOL_SCOPE scope("FIRST");
        EXPECT_EQ(current(), "FIRST");
        // A request that names no pool is served by the current one. The block is not freed here;
        // it goes with the pool.
        EXPECT_EQ(MEM_findPoolAddrFromAddr(MEM_doAlloc(10, 0)), MEM_findPoolByName("FIRST"));

        EXPECT_TRUE(MEM_poolPush());
        EXPECT_EQ(current(), "SECOND");  // the newest
        // Names are matched with their letter case, so "second" does not find SECOND.
        expectAssert("Cannot find pool second");
        EXPECT_FALSE(MEM_poolSet("second"));
        // Undoes the push, so the pool of the enclosing scope is current again.
        EXPECT_TRUE(MEM_poolPop());
        EXPECT_EQ(current(), "FIRST");
    }
    EXPECT_EQ(current(), "");
    // The stack has room for eight entries and the ninth push is refused. That refusal must leave
    // no entry behind: eight pops succeed and the ninth finds the stack empty.
    for (int depth = 0; depth < 8; ++depth)
        EXPECT_TRUE(MEM_poolPush());
    expectAssert("Stack overflow");
    EXPECT_FALSE(MEM_poolPush());
    for (int depth = 0; depth < 8; ++depth)
        EXPECT_TRUE(MEM_poolPop());
    expectAssert("No stacked pools");
    EXPECT_FALSE(MEM_poolPop());
}

TEST_F(PoolsTest, ServeSmallSizesFromTheirBlockLists)
{
    const TestPool pool("LISTS");
    MEM_POOL* lists = MEM_findPoolByName("LISTS");
    // The ranges overlap on purpose: 16 to 32 bytes fit both lists, and the first in the table has
    // to win.
    MEM_POOL_BLIST table[] = {{"16 to 32", 16, 32, 4, 4}, {"1 to 64", 1, 64, 4, 4}};
    ASSERT_TRUE(MEM_poolAddBlist(table, "LISTS", 2));
    // Read after the lists were added, so that what they take themselves belongs to the baseline.
    const uint32_t listBlocks = lists->info.usedBlocks;

    // 20 fits both lists and goes to the first; 40 and 1 fit just the second; 100 fits neither, so
    // the pool serves it. The flag 4 keeps a size of 20 away from the lists, while MEM_ZEROFILL
    // does not keep 33 away.
    const struct {
        size_t size;
        uint32_t flags;
        const MEM_POOL_BLIST* list;
    } cases[] = {
        {20, 0, &table[0]}, {40, 0, &table[1]}, {1, 0, &table[1]},
        {100, 0, nullptr},  {20, 4, nullptr},   {33, MEM_ZEROFILL, &table[1]},
    };
    void* blocks[std::size(cases)];
    for (size_t i = 0; i < std::size(cases); ++i) {
        blocks[i] = MEM_doAllocPool(cases[i].size, cases[i].flags, "LISTS");
        EXPECT_EQ(reinterpret_cast<uintptr_t>(blocks[i]) % 16, 0u);
        // The expected pointers lead into the local table, so the pool works with the caller's
        // array and not with a copy of it.
        EXPECT_EQ(MEM_findPoolBlist(blocks[i], lists), cases[i].list) << cases[i].size;
    }
    for (void* block : blocks)
        MEM_free(block);
    // Entries went back to their lists and the other blocks to the pool.
    EXPECT_EQ(lists->info.usedBlocks, listBlocks);

    // The lists go with everything else in the pool, which then serves small sizes by itself.
    EXPECT_TRUE(MEM_freePool("LISTS"));
    // A single free block means that the emptied pool is in one piece again.
    EXPECT_EQ(lists->info.freeBlocks, 1u);
    EXPECT_EQ(MEM_findPoolBlist(MEM_doAllocPool(20, 0, "LISTS"), lists), nullptr);
}

// Whoever writes to the log may be waiting for memory, so the pools must not be locked by a report.
TEST_F(PoolsTest, AreNotLockedWhileTheyReport)
{
    const TestPool pool("LISTS");
    MEM_POOL_BLIST table[] = {{"small", 1, 32, 1, 4000}};  // an expansion would be larger than the pool
    ASSERT_TRUE(MEM_poolAddBlist(table, "LISTS", 1));
    // Static because a lambda used as a plain function pointer cannot capture; it is reset below
    // so that a repeated run starts afresh.
    static bool s_wasLocked;
    s_wasLocked = false;
    // Once set, the flag stays set, so one locked line among many is enough to fail.
    DEBUG_setLogHook([](const char*) { s_wasLocked |= isMemoryLocked(); });

    // Takes the entry that the list starts with. The next request would need the expansion that
    // cannot fit.
    void* const entry = MEM_doAllocPool(20, 0, "LISTS");
    void* const block = MEM_doAllocPool(20, 0, "LISTS");
    EXPECT_EQ(MEM_findPoolBlist(block, MEM_findPoolByName("LISTS")), nullptr)
        << "the pool itself serves what the list cannot";
    EXPECT_EQ(MEM_findPoolAddrFromAddr(block), MEM_findPoolByName("LISTS"));
    MEM_free(entry);
    // Spelled as the report spells it, since the text is compared letter for letter.
    expectAssert("has been previosuly freed");
    MEM_free(entry);
    EXPECT_FALSE(s_wasLocked);
}

TEST_F(PoolsTest, FallBackOnTheMainPoolWhenTheyMay)
{
    // The flag is the sole difference between the two pools, so it decides whether a request that
    // is too large fails or moves on.
    const TestPool small("SMALL"), generous("GENEROUS", MEM_SYS_FAILTOMAIN);
    EXPECT_EQ(MEM_doAllocPool(2 * LENGTH, 0, "SMALL"), nullptr);
    void* block = MEM_doAllocPool(2 * LENGTH, 0, "GENEROUS");
    EXPECT_EQ(MEM_findPoolAddrFromAddr(block), MEM_findPoolByName(nullptr));
    // The log names the pool that was asked, not the one that served. 2 * 64 * 1024 is 131072.
    EXPECT_THAT(log(), testing::HasSubstr("Name='(null)' size=131072 pool='GENEROUS'"));
    MEM_free(block);
}

TEST_F(PoolsTest, AreReported)
{
    const TestPool pool("REPORTED");
    // Left allocated so that the reports have one block to show; it goes with the pool.
    MEM_doAllocPool(1000, 0, "REPORTED");
    MEM_dumpPool("REPORTED");
    // The 1000 bytes take up 1072, so 72 come on top of what was asked for.
    EXPECT_THAT(
        log(), testing::HasSubstr("      Allocated:  1000 (0.00Mb), (using 1072 (0.00Mb) bytes of physical memory)\n"));
    EXPECT_THAT(log(), testing::HasSubstr("      Num Blocks: 1\n      Num Free:   1\n"));
    EXPECT_THAT(log(), testing::HasSubstr("           1000       1072       Align = "));
    MEM_dumpGroup("", "REPORTED", MEM_DUMP_DETAILS);
    EXPECT_THAT(log(), testing::HasSubstr("           Size: 1000, Physical 1072\n"));

    // There is no directory of that name, so opening the file fails; that must end in a log line
    // and not in an assertion.
    MEM_dumpCsv("nowhere/dump", nullptr, false);
    EXPECT_THAT(log(), testing::HasSubstr("The memory report 'nowhere/dump.csv' cannot be written"));

    // The path serves as a prefix: the dump adds ".csv" for the main pool and "_REPORTED.csv" for
    // the inner one.
    const std::string file = writeFile("dump", "");
    MEM_dumpCsv(file.c_str(), nullptr, true);
    const std::string head = "Address,Name,Size,Used size,Valid,Flags,Group\n";
    EXPECT_THAT(readFile(file + ".csv"), testing::StartsWith(head));
    // The pattern has to match the whole file: the heading, the block of 1000 bytes and the free
    // rest, with nothing after them.
    EXPECT_THAT(readFile(file + "_REPORTED.csv"),
                testing::MatchesRegex(head + "0x[0-9a-f]+, ,1072,1000,-\\?-,0x00000003,none\n"
                                             "0x[0-9a-f]+,FREE MEMORY,[0-9]+,0,OK,0,none\n"));
}
