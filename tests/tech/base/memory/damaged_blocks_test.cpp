// Blocks with a damaged header or written past their end.
#include "base/containers/blocklist.h"
#include "base/debug/debug.h"
#include "base/memory/memory_local.h"
#include "base/memory/poison.h"
#include "tests/support/platform_test.h"

using DamagedBlocksTest = PlatformTest;

TEST_F(DamagedBlocksTest, AreReportedWhenFreed)
{
    // Each case spoils one thing in the middle block. data[100] is the first byte past the 100
    // asked for.
    const struct {
        const char* error;
        void (*damage)(MEM_BLOCK* block, char* data);
    } cases[] = {
        {"VALID TAIL CORRUPT", [](MEM_BLOCK*, char* data) { data[100] = 'x'; }},
        {"LINK LIST CORRUPT_PREV", [](MEM_BLOCK* block, char*) { block->previous = 0xFFFFFFF0; }},
        {"LINK LIST CORRUPT_NEXT", [](MEM_BLOCK* block, char*) { block->next += 16; }},
        {"LINK LIST CORRUPT_NEXT", [](MEM_BLOCK* block, char*) { block->total = 0xFFFFFFF0; }},
        {"ALLOC TOO BIG", [](MEM_BLOCK* block, char*) { block->size = 0xFFFFFFF0; }},
    };
    for (const auto& [error, damage] : cases) {
        // Runs in the child process of EXPECT_EXIT, so the damage never reaches the heap of the
        // test program itself.
        const auto freeDamaged = [damage] {
            // Three blocks, so that the damaged one has neighbours on both sides.
            char* blocks[3];
            for (char*& block : blocks)
                block = static_cast<char*>(MEM_doAlloc(100, 0));
            auto* header = reinterpret_cast<MEM_BLOCK*>(blocks[1]) - 1;
            // Opens the header, the data and the four bytes behind it. Otherwise an address
            // sanitizer build would stop at the test's own write, before MEM_free could report
            // anything.
            MEM_unpoison(header, sizeof(MEM_BLOCK) + 104);
            damage(header, blocks[1]);
            // Sends the report to stderr, where EXPECT_EXIT looks for it.
            DEBUG_setLogHook([](const char* text) { std::fputs(text, stderr); });
            MEM_free(blocks[1]);
        };
        EXPECT_EXIT(freeDamaged(), testing::ExitedWithCode(DEBUG_EXIT_CODE), error);
    }
}

#ifdef CORVATH_SANITIZE_ADDRESS
TEST_F(DamagedBlocksTest, AreNotReadUnseen)
{
    // At the high end, where the test framework's own allocations do not take the place of the freed block.
    auto* block = static_cast<volatile char*>(MEM_doAlloc(100, MEM_TOPDOWN));
    // The read happens in a child process, so the block is still whole here. volatile keeps the
    // compiler from dropping a read whose value nobody uses.
    EXPECT_DEATH(static_cast<void>(block[100]), "use-after-poison");
    MEM_free(const_cast<char*>(block));
    EXPECT_DEATH(static_cast<void>(block[0]), "use-after-poison");

    BLOCKLIST* list = BLOCKLIST_init(nullptr, 4, 32, 0, 0, 0, nullptr);
    auto* entry = static_cast<volatile char*>(BLOCKLIST_alloc(list));
    // The list stays alive, yet the returned entry must become unreadable at once.
    BLOCKLIST_free(list, const_cast<char*>(entry));
    EXPECT_DEATH(static_cast<void>(entry[0]), "use-after-poison");
    BLOCKLIST_destroy(list);
}
#endif
