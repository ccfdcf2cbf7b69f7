/*
 * Checks lists of equally sized entries that grow by expansions, and the sets of pointers. The
 * parameterised tests run the same steps on a list in the caller's memory and on an allocated,
 * thread-safe one, and watch the count of used memory blocks to see expansions come and go. The
 * plain tests make lists of their own for alignment, refusals, locking and pools.
 */
#include <cstring>
#include <thread>
#include <vector>

#include "base/containers/blocklist.h"
#include "base/containers/set.h"
#include "base/debug/debug.h"
#include "base/memory/pools.h"
#include "tests/support/platform_test.h"

namespace {

struct RECORD {
    uint32_t used;
    uint32_t value[9];
};
// Given to the static list as its used flag; the allocated list works with 0, which a static one
// refuses.
constexpr uint32_t USED = 0x80000000;

/// Both ways to keep a list, with four entries and expansions of two.
class BlocklistTest : public PlatformTest, public testing::WithParamInterface<bool>
{
protected:
    BlocklistTest()
        : m_list(GetParam() ? BLOCKLIST_init(m_memory, 4, sizeof(RECORD), USED, 2, 0, "static")
                            : BLOCKLIST_init(nullptr, 4, sizeof(RECORD), 0, 2, BLOCKLIST_THREADSAFE, "allocated"))
    {
        // Taken after the list was made, so the list's own memory is not counted as added.
        MEM_avail(&m_before);
    }
    // A static list hands the caller's memory back; an allocated one has nothing to return.
    ~BlocklistTest() override { EXPECT_EQ(BLOCKLIST_destroy(m_list), GetParam() ? m_memory : nullptr); }

    // Each expansion is one memory block, so this is the number of expansions held now.
    uint32_t blocksAdded() const
    {
        MEM_INFO now;
        MEM_avail(&now);
        return now.usedBlocks - m_before.usedBlocks;
    }

    // Must stay declared before m_list. Members are initialised in this order, and zeroing the
    // memory later would wipe the list that was just set up in it.
    alignas(16) char m_memory[BLOCKLIST_memorySize(4, sizeof(RECORD))] = {};
    BLOCKLIST* m_list;
    MEM_INFO m_before;
};
// False gives the allocated list, true the static one.
INSTANTIATE_TEST_SUITE_P(Lists, BlocklistTest, testing::Bool());

}  // namespace

TEST_P(BlocklistTest, TakesTheLastFreedEntryThenTheLowest)
{
    void* entries[4];
    for (void*& entry : entries)
        entry = BLOCKLIST_alloc(m_list);
    // Entry 2 is freed last and comes back first; after that the lowest free one is taken, 0 and
    // then 3, whatever the order of their release.
    BLOCKLIST_free(m_list, entries[0]);
    BLOCKLIST_free(m_list, entries[3]);
    BLOCKLIST_free(m_list, entries[2]);
    // The index counts entries in use, so with only entries[1] left it is number 0 and there is no
    // number 1.
    EXPECT_EQ(BLOCKLIST_getAddrFromIndex(m_list, 0), entries[1]);
    EXPECT_EQ(BLOCKLIST_getAddrFromIndex(m_list, 1), nullptr);
    for (const int expected : {2, 0, 3})
        EXPECT_EQ(BLOCKLIST_alloc(m_list), entries[expected]) << expected;
}

TEST_P(BlocklistTest, GrowsAndGivesEmptyExpansionsBack)
{
    // Seven entries are the first four, a full expansion of two and one in a second expansion.
    void* entries[7];
    for (void*& entry : entries)
        entry = BLOCKLIST_alloc(m_list);
    EXPECT_EQ(blocksAdded(), 2u);
    EXPECT_EQ(BLOCKLIST_count(m_list), 7u);
    // This was the only entry of the second expansion, which is given back at once. The first
    // expansion stays, and its entries keep their addresses.
    BLOCKLIST_free(m_list, entries[6]);
    EXPECT_EQ(blocksAdded(), 1u);
    EXPECT_EQ(BLOCKLIST_getAddrFromIndex(m_list, 5), entries[5]);
}

// A callback may free every entry, also those of expansions that the walk has not left yet.
TEST_P(BlocklistTest, SurvivesACallbackThatFreesWhatItIsGiven)
{
    // Eight entries fill the first four and two expansions.
    for (int i = 0; i < 8; ++i)
        BLOCKLIST_alloc(m_list);
    int calls = 0;
    const auto freeEntry = [](BLOCKLIST* list, void* entry, void* calls) {
        BLOCKLIST_free(list, entry);
        // The count is never negative, so this gives 0 and the walk goes on to the end, which is
        // why apply returns null.
        return ++*static_cast<int*>(calls) < 0 ? 1 : 0;
    };
    EXPECT_EQ(BLOCKLIST_apply(m_list, freeEntry, &calls), nullptr);
    EXPECT_EQ(calls, 8);
    EXPECT_EQ(BLOCKLIST_count(m_list), 0u);
    EXPECT_EQ(blocksAdded(), 0u);
}

TEST_P(BlocklistTest, StopsAWalkAtTheEntryThatWasLookedFor)
{
    void* entries[3];
    for (void*& entry : entries)
        entry = BLOCKLIST_alloc(m_list);
    int calls = 0;
    // A result other than 0 ends the walk, and apply returns the entry it was at.
    const auto isSecond = [](BLOCKLIST*, void*, void* calls) { return ++*static_cast<int*>(calls) == 2 ? 1 : 0; };
    EXPECT_EQ(BLOCKLIST_apply(m_list, isSecond, &calls), entries[1]);
    EXPECT_EQ(calls, 2);
}

TEST_P(BlocklistTest, FreesOnlyEntriesInUse)
{
    char* entry = static_cast<char*>(BLOCKLIST_alloc(m_list));
    // The first entry handed out is the lowest, so four records of 40 bytes further on the first
    // part of the list ends.
    char* const past = entry + 4 * sizeof(RECORD);
    // The list itself, just before the entries, inside an entry, the end and beyond it, and memory
    // that has nothing to do with the list.
    for (void* address : {static_cast<void*>(m_list), static_cast<void*>(entry - 8), static_cast<void*>(entry + 8),
                          static_cast<void*>(past), static_cast<void*>(past + 8), static_cast<void*>(this)})
    {
        clearLog();
        BLOCKLIST_free(m_list, address);
        EXPECT_EQ(log(), "BLOCKLIST_free: Could not find object in lists\n") << address;
    }
    EXPECT_EQ(BLOCKLIST_count(m_list), 1u);

    BLOCKLIST_free(m_list, entry);
    // Unlike a foreign address, a second free of a real entry raises an assertion. The count stays
    // 0 and does not wrap round.
    expectAssert("BLOCKLIST entry is already free!");
    BLOCKLIST_free(m_list, entry);
    EXPECT_EQ(BLOCKLIST_count(m_list), 0u);
}

using PlainBlocklistTest = PlatformTest;

TEST_F(PlainBlocklistTest, AlignsEveryEntry)
{
    const struct {
        uint32_t nibble;
        int32_t size;
        uintptr_t alignment;
    } cases[] = {{4, 20, 32}, {4, 40, 32}, {8, 8, 512}};
    for (const auto& [nibble, size, alignment] : cases) {
        BLOCKLIST* list = BLOCKLIST_init(nullptr, 3, size, 0, 3, nibble, nullptr);
        // Three entries and an expansion of three, so both kinds of memory are checked.
        for (int i = 0; i < 6; ++i) {
            void* entry = BLOCKLIST_alloc(list);
            EXPECT_EQ(reinterpret_cast<uintptr_t>(entry) % alignment, 0u) << size << " bytes, entry " << i;
            // Fills the whole entry; if entries overlapped each other or the list's own data, the
            // count or the destroy after it could go wrong.
            std::memset(entry, 0xFF, size);
        }
        EXPECT_EQ(BLOCKLIST_count(list), 6u);
        BLOCKLIST_destroy(list);
    }
}

TEST_F(PlainBlocklistTest, RefusesWhatCannotWork)
{
    alignas(16) char memory[BLOCKLIST_memorySize(4, 16)] = {};
    expectAssert("used_flag cannot be 0 on static lists");
    EXPECT_EQ(BLOCKLIST_init(memory, 4, 16, 0, 0, 0, nullptr), nullptr);

    // With one entry and no expansions, a full list returns null and raises no assertion.
    BLOCKLIST* full = BLOCKLIST_init(memory, 1, 16, 1, 0, 0, nullptr);
    EXPECT_NE(BLOCKLIST_alloc(full), nullptr);
    EXPECT_EQ(BLOCKLIST_alloc(full), nullptr);
    BLOCKLIST_destroy(full);
}

// The log's file is an entry of such a list.
TEST_F(PlainBlocklistTest, IsNotLockedWhileItReports)
{
    // Static, because the lambdas capture nothing and could not reach a local pointer.
    static BLOCKLIST* s_list;
    s_list = BLOCKLIST_init(nullptr, 1, 16, 0, 0, BLOCKLIST_THREADSAFE, nullptr);
    // Each report makes another thread take the list's lock and waits for it. If the list were
    // locked while it reports, the test would hang; a lock that its own thread may take twice
    // would not hide this.
    DEBUG_setLogHook([](const char*) { std::thread([] { BLOCKLIST_count(s_list); }).join(); });
    // Reports a foreign address; the second free further down reports through an assertion.
    BLOCKLIST_free(s_list, &s_list);
    void* entry = BLOCKLIST_alloc(s_list);
    BLOCKLIST_free(s_list, entry);
    expectAssert("is already free");
    BLOCKLIST_free(s_list, entry);
    BLOCKLIST_destroy(s_list);
}

TEST_F(PlainBlocklistTest, GrowsInThePoolItWasMadeIn)
{
    void* memory = MEM_doAlloc(64 * 1024, 0);
    MEM_poolCreate(memory, 64 * 1024, 0, "HOME");
    BLOCKLIST* list = nullptr;
    {
        const MEM_POOL_SCOPE scope("HOME");
        list = BLOCKLIST_init(nullptr, 1, 100, 0, 1, 0, nullptr);
    }
    // Uses up the only entry, so the next one needs an expansion. The scope has ended by then, and
    // the expansion must still go to HOME.
    BLOCKLIST_alloc(list);
    EXPECT_EQ(MEM_findPoolAddrFromAddr(BLOCKLIST_alloc(list)), MEM_findPoolByName("HOME"));
    // List, pool and memory go in this order, as each lies inside the next.
    BLOCKLIST_destroy(list);
    MEM_poolDestroy("HOME");
    MEM_free(memory);
}

using SetTest = PlatformTest;

TEST_F(SetTest, HoldsEachPointerOnce)
{
    int values[3];
    SET set, other;
    SET_init(&set);
    SET_init(&other);
    for (int& value : values)
        SET_add(&set, &value);
    // Adding a pointer that is already there returns its existing node and leaves the count at 3.
    EXPECT_EQ(SET_add(&set, &values[1]), SET_find(&set, &values[1]));
    EXPECT_EQ(set.count, 3u);
    EXPECT_TRUE(SET_isEmpty(&other));

    // The pointer comes first here, while SET_add takes the set first. The second removal finds no
    // node and asserts.
    SET_remove(&values[1], &set);
    expectAssert("node");
    SET_remove(&values[1], &set);
    EXPECT_FALSE(SET_contains(&set, &values[1]));
    std::vector<void*> left;
    // Passing null starts the walk; the order of the nodes is not promised, so the check ignores
    // it.
    for (SET_NODE* node = LIST_getNext(&set, nullptr); node; node = LIST_getNext(&set, node))
        left.push_back(SET_getPointer(node));
    EXPECT_THAT(left, testing::UnorderedElementsAre(&values[0], &values[2]));
    SET_destroy(&set);
    SET_destroy(&other);
}
