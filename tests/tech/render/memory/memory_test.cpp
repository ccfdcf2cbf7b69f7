/*
 * Checks how alignments turn into flags, and that the library allocates from its own pool and gets
 * null when a request is too large.
 */
#include "tests/support/render_test.h"

#include "render/memory/memory.h"

using PoolTest = RenderTest;

TEST_F(PoolTest, AlignmentsInBytesBecomeFlags)
{
    // The flag is the exponent less one: 16 is 2 to the 4th and gives 3. Smaller alignments than 4
    // are raised to it.
    const struct { uint32_t bytes, flags; } cases[] = {{1, 1}, {2, 1}, {4, 1}, {16, 3}, {65536, 15}};
    for (const auto& [bytes, flags] : cases)
        EXPECT_EQ(VQ_MEM_alignFlags(bytes), flags) << bytes;
    expectAssert("[VQ] Value is not a power of 2!");
    VQ_MEM_alignFlags(3);
    expectAssert("[VQ] Value is greater than 65536!");
    // A power of 2, so only the upper limit stops it.
    VQ_MEM_alignFlags(1 << 17);
}

TEST_F(PoolTest, ItsMemoryComesFromThePool)
{
    char* copy = VQ_MEM_strdup("name");
    EXPECT_STREQ(copy, "name");
    EXPECT_EQ(MEM_findPoolAddrFromAddr(copy), MEM_findPoolAddrFromAddr(vq.defaultCamera));
    MEM_free(copy);
    expectAssert("Unable to allocate memory!");
    EXPECT_FALSE(VQ_MEM_alloc(1 << 30, 0));
}
