/*
 * Checks that a memory reader stays failed after a read past the end, and that huge counts do not
 * wrap round.
 */
#include "base/files/bytereader.h"

#include <gtest/gtest.h>

TEST(ByteReader, GivesNothingAfterAReadPastTheEnd)
{
    const uint8_t image[] = {1, 2, 3, 4, 5, 6, 7};
    ByteReader in(image, sizeof image);
    // The lowest byte comes first.
    EXPECT_EQ(in.read<uint32_t>(), 0x04030201u);
    EXPECT_TRUE(in.ok());
    EXPECT_EQ(in.read<uint32_t>(), 0u);

    // What would still fit is refused, too: it is not what the reader takes it for.
    uint8_t rest[3] = {};
    EXPECT_EQ(in.left(), 3u);
    EXPECT_FALSE(in.readArray(rest, 3));
    EXPECT_EQ(rest[0], 0);
    EXPECT_EQ(in.read<uint8_t>(), 0);
    EXPECT_FALSE(in.seek(0) || in.skip(1) || in.ok());
}

TEST(ByteReader, RefusesCountsThatOverflow)
{
    const uint32_t image[] = {1, 2};
    uint32_t values[2];
    // 2^62 items of 4 bytes make 2^64, which is 0 in 64 bits.
    EXPECT_FALSE(ByteReader(image, sizeof image).readArray(values, uint64_t{1} << 62));
    // 4 plus this length would wrap to 3.
    EXPECT_FALSE(ByteReader(image, sizeof image).part(4, ~uint64_t{0}).ok());
    EXPECT_EQ(ByteReader(image, sizeof image).part(4, 4).read<uint32_t>(), 2u);
}
