/*
 * Pins down the numbers the generator draws, what seeding does to them, and that threads draw from
 * one common state. That state is global, so each test sets it before drawing.
 */
#include "base/maths/random.h"

#include <algorithm>
#include <gtest/gtest.h>
#include <thread>
#include <vector>

constexpr uint32_t FIRST_STATE[6] = {362436069, 521288629, 123456789, 380116160, 224466889, 7584631};

TEST(Random, DrawsThePublishedSequence)
{
    // Its author's own check: a table of 256 draws, then a million more.
    constexpr uint32_t STATE[6] = {12345, 65435, 34221, 12345, 9983651, 95746118};
    RAND_setState(STATE);
    uint32_t draw = 0;
    for (int i = 0; i < 256 + 1000000; ++i)
        draw = RAND_getInt();
    EXPECT_EQ(draw, 1372460312u);
}

TEST(Random, SeedZeroLeavesTheCongruentialPart)
{
    RAND_seed(0);
    EXPECT_EQ(RAND_getInt(), 1234567u);
    RAND_seed(1);
    const uint32_t first = RAND_getInt();
    RAND_seed(1);
    EXPECT_EQ(RAND_getInt(), first);
}

TEST(Random, ThreadsShareOneSequence)
{
    constexpr size_t THREADS = 4, DRAWS = 20000;
    std::vector<uint32_t> expected(THREADS * DRAWS), drawn(THREADS * DRAWS);
    RAND_setState(FIRST_STATE);
    std::ranges::generate(expected, RAND_getInt);

    RAND_setState(FIRST_STATE);
    std::vector<std::jthread> threads;
    // Thread i fills its own stretch, so thread 2 writes the elements 40000 to 59999 and no two
    // threads touch the same one.
    for (size_t i = 0; i < THREADS; ++i)
        threads.emplace_back([&, i] { std::generate_n(drawn.begin() + i * DRAWS, DRAWS, RAND_getInt); });
    // Destroying a jthread joins it, so the draws are complete before they are read.
    threads.clear();

    // How the threads interleave is open, but a lost or repeated draw still shows after sorting.
    std::ranges::sort(expected);
    std::ranges::sort(drawn);
    EXPECT_EQ(drawn, expected);
}
