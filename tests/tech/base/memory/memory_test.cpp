/*
 * Checks the memory manager through its own calls and through the program's new and delete. Most
 * cases read the usage with MEM_avail before and after their work, so a block that did not go back
 * shows as a difference. Cases that close the manager or break a rule on purpose run in a child
 * process through gtest's exit and death tests, which leaves the manager of this process open for
 * the next case.
 */
#include <atomic>
#include <memory>
#include <new>
#include <string>
#include <thread>
#include <vector>
#include <windows.h>

#include "base/debug/debug.h"
#include "base/memory/pools.h"
#include "tests/support/platform_test.h"

// The type has to hold 1 << 60 for the request that must fail below, so unsigned long needs 64
// bits here.
char* STRANGER_allocate(unsigned long size);
void STRANGER_release(char* memory);

using MemoryTest = PlatformTest;

#if !defined(__SANITIZE_ADDRESS__) && !defined(__SANITIZE_THREAD__)  // they bring a `new` of their own

TEST_F(MemoryTest, ServesTheProgramAndNoStranger)
{
    constexpr size_t SIZE = 1 << 20;
    MEM_INFO before, after;
    MEM_avail(&before);
    char* theirs = STRANGER_allocate(SIZE);
    MEM_avail(&after);
    EXPECT_FALSE(MEM_isInArena(theirs));
    EXPECT_EQ(after.used, before.used);

    char* ours = new char[SIZE];
    EXPECT_TRUE(MEM_isInArena(ours));
    STRANGER_release(ours);  // each side may free what the other made
    delete[] theirs;
    MEM_avail(&after);
    // Equal to the first reading, so the release on the other side gave the block back to the
    // arena, and the delete of foreign memory took nothing off the count.
    EXPECT_EQ(after.used, before.used);
    EXPECT_THROW(STRANGER_allocate(size_t{1} << 60), std::bad_alloc);
}

TEST_F(MemoryTest, ReplacesEveryFormOfNew)
{
    // An alignment of 256 is above what plain new guarantees, so the compiler picks the overloads
    // that take std::align_val_t.
    struct alignas(256) WIDE {
        char bytes[256];
    };
    // The owners call the matching forms of delete at the end of the test, so those run as well.
    const std::unique_ptr<char> single(new char);
    const std::unique_ptr<char> quiet(new (std::nothrow) char);
    const std::unique_ptr<WIDE> wide(new WIDE), quietWide(new (std::nothrow) WIDE);
    const std::unique_ptr<WIDE[]> wides(new WIDE[3]), quietWides(new (std::nothrow) WIDE[3]);
    const std::unique_ptr<char[]> quietArray(new (std::nothrow) char[3]);
    for (const void* memory :
         {static_cast<void*>(single.get()), static_cast<void*>(quiet.get()), static_cast<void*>(quietArray.get())})
        EXPECT_TRUE(MEM_isInArena(memory));
    for (const WIDE* memory : {wide.get(), quietWide.get(), wides.get(), quietWides.get()}) {
        EXPECT_TRUE(MEM_isInArena(memory));
        EXPECT_EQ(reinterpret_cast<uintptr_t>(memory) % alignof(WIDE), 0u);
    }
    // A direct call instead of a new expression, so the size zero reaches the replaced function
    // unchanged.
    EXPECT_EQ(operator new(0), nullptr);
    // 1 << 40 is a tebibyte; the nothrow form has to tell of the failure with null where the plain
    // form throws.
    EXPECT_EQ(new (std::nothrow) char[size_t{1} << 40], nullptr);
}
#endif

TEST_F(MemoryTest, OnlyLogsWhatIsFreedAfterTheClose)
{
    const auto closeAndFree = [] {
        auto* block = static_cast<char*>(MEM_doAlloc(100, 0));
        // 100 characters do not fit inside the string object, so deleting it after the close frees
        // two blocks: the characters and the object.
        auto* text = new std::string(100, 'x');
        // EXPECT_EXIT compares its pattern with what the child writes to stderr, so the log has to
        // go there.
        DEBUG_setLogHook([](const char* line) { std::fputs(line, stderr); });
        MEM_close();
        delete text;
        MEM_free(block);
        // Status 0 needs both: new still returns memory after the close, and that memory lies
        // outside the arena.
        ExitProcess(new char[10] && !MEM_isInArena(new char[10]) ? 0 : 1);
    };
    EXPECT_EXIT(closeAndFree(), testing::ExitedWithCode(0), "Freeing memory after memory manager has closed");
}

TEST_F(MemoryTest, EndsTheProgramWithoutAnArena)
{
    const auto openWithout = [](void* (*allocator)(size_t)) {
        MEM_close();
        MEM_config();
        // The allocator has to be set between MEM_config and MEM_open. With null this step is left
        // out, which leads to the first failure; an allocator that returns null leads to the
        // second.
        if (allocator)
            MEM_setSysAlloc(allocator);
        DEBUG_setLogHook([](const char* line) { std::fputs(line, stderr); });
        MEM_open();
    };
    const testing::ExitedWithCode failure(DEBUG_EXIT_CODE);
    EXPECT_EXIT(openWithout(nullptr), failure, "No function has been set for the platform mem alloc");
    EXPECT_EXIT(openWithout([](size_t) -> void* { return nullptr; }), failure, "Internal allocation problem");
}

TEST_F(MemoryTest, ServesThreadsAtTheSameTime)
{
    MEM_INFO before, after;
    MEM_avail(&before);
    {
        // Declared before the threads that refer to it, so it outlives them. The braces end the
        // vector's own memory before the usage is read again.
        std::atomic<int> damaged = 0;
        std::vector<std::jthread> threads;
        for (char mark = 'a'; mark < 'e'; ++mark) {
            threads.emplace_back([mark, &damaged] {
                for (size_t round = 0; round < 2000; ++round) {
                    // Lengths run from 0 to 499 and each comes up four times in 2000 rounds, so
                    // small and larger blocks are mixed.
                    const std::string first(round % 500, mark), second(40, mark);
                    // Adds one for a round in which a string holds a character other than this
                    // thread's mark, as it would if two threads got the same memory.
                    damaged += first.find_first_not_of(mark) != first.npos || second != std::string(40, mark);
                }
            });
        }
        for (int report = 0; report < 20; ++report)
            MEM_dumpAll(0);
        // Destroying a jthread joins it, so the count is read after the last round.
        threads.clear();
        EXPECT_EQ(damaged, 0);
    }
    MEM_avail(&after);
    EXPECT_EQ(after.used, before.used);
}

TEST_F(MemoryTest, MakesWholePagesReadOnly)
{
    // Wherever the block starts, five pages of bytes cover at least four whole pages, and the byte
    // in the middle, 10240, lies in one of them.
    constexpr size_t SIZE = 5 * 4096;
    // volatile keeps the compiler from dropping writes whose values nobody reads.
    auto* block = static_cast<volatile char*>(MEM_doAlloc(SIZE, 0));
    MEM_protect(1, SIZE, const_cast<char*>(block));
    block[0] = 1;  // the ends share their pages with other blocks
    // The write happens in a child process, so this one carries on with the block intact.
    EXPECT_DEATH(block[SIZE / 2] = 1, "");
    // Makes the pages writable again before the block goes back to the manager.
    MEM_protect(2, SIZE, const_cast<char*>(block));
    block[SIZE / 2] = 1;
    MEM_free(const_cast<char*>(block));
}

TEST_F(MemoryTest, StoresHandOutTheirArrayToTheLastByte)
{
    char array[100];
    MEM_STORE store(array, sizeof(array));
    EXPECT_EQ(store.Alloc(60), array);
    // 60 + 41 is one byte more than the array has. The refusal must take nothing, because the next
    // request for 40 fits exactly and starts right after the first 60.
    EXPECT_EQ(store.Alloc(41), nullptr);
    EXPECT_EQ(store.Alloc(40), array + 60);
    EXPECT_EQ(store.Alloc(1), nullptr);
}
