/*
 * Checks the narrow and wide string helpers, the 16-bit binary search and the checksum at their
 * limits: buffers that are just large enough or one short, bytes above 127, and letters without a
 * simple capital. The cases are independent of each other and compare exact results, so they also
 * fix the return values on failure.
 */
#include "base/strings/strings.h"

#include "base/memory/memory.h"
#include "tests/support/platform_test.h"

using StringsTest = PlatformTest;

TEST(Strings, BoundedTextIsAlwaysTerminated)
{
    char text[4];
    EXPECT_EQ(STRING_vsnprintf(text, 4, "%s", "abc"), 3);
    EXPECT_STREQ(text, "abc");
    // The size includes the terminator: four characters need five places, so the result is -1 and
    // the text is cut to three.
    EXPECT_EQ(STRING_vsnprintf(text, 4, "%s", "abcd"), -1);
    EXPECT_STREQ(text, "abc");

    STRING_copyBounded(text, "vwxyz", 4);
    EXPECT_STREQ(text, "vwx");
    STRING_copyBounded(text, nullptr, 4);
    EXPECT_STREQ(text, "vwx");
}

TEST(Strings, CaseIsThatOfAscii)
{
    char text[] = "ab\xE9z9";
    EXPECT_STREQ(STRING_toUpper(text), "AB\xE9Z9");
    EXPECT_EQ(STRING_compareNoCase("Sector_B", "sECTOR_b"), 0);
    EXPECT_LT(STRING_compareNoCase("sector", "SECTOR_B"), 0);
    EXPECT_EQ(STRING_compareNoCase("sector", "SECTOR_B", 6), 0);
}

TEST(Strings, UpperCaseOfOtherAlphabets)
{
    char16_t text[] = u"aß\u03C9ÿıſ\u03F2\u1F80ⅰⓐｚж!";
    EXPECT_EQ(std::u16string_view(UNICODE_toUpper(text)), u"Aß\u03A9ŸIS\u03A3\u1F88ⅠⒶＺЖ!");
    EXPECT_EQ(WCHAR_toUpper(u'µ'), u'\u039C');
    EXPECT_EQ(WCHAR_toUpper(u'\u0180'), u'\u0180');  // got its capital in a later version
}

TEST_F(StringsTest, ConversionsBetweenWidths)
{
    // Without a destination the result is allocated, and MEM_PTR frees it. Widening keeps the sign
    // of the byte, so 0xE9 becomes 0xFFE9; narrowing keeps the low byte, so the euro sign 0x20AC
    // becomes 0xAC.
    const MEM_PTR<char16_t> wide(UNICODE_ascii2unicode("a\xE9", nullptr, 0));
    EXPECT_EQ(std::u16string_view(wide.get()), u"a\uFFE9");
    const MEM_PTR<char> narrow(UNICODE_unicode2ascii(u"é€", nullptr, 0));
    EXPECT_STREQ(narrow.get(), "\xE9\xAC");

    char16_t four[4];
    // The size is in bytes: "abc" and its terminator fill all 8, while "abcd" would need 10 and
    // gives null.
    EXPECT_EQ(UNICODE_ascii2unicode("abc", four, sizeof four), four);
    EXPECT_EQ(UNICODE_ascii2unicode("abcd", four, sizeof four), nullptr);
    char three[3];
    EXPECT_EQ(UNICODE_unicode2ascii(u"abc", three, sizeof three), nullptr);

    EXPECT_EQ(UNICODE_strcmp(u"ab", u"a\uFFE9"), u'b' - 0xFFE9);
    EXPECT_EQ(std::u16string_view(UNICODE_strcat(UNICODE_strcpy(four, u"a"), u"bc")), u"abc");
}

TEST_F(StringsTest, BinarySearch)
{
    // The last two keys exceed 32767, so a signed comparison would break the ascending order.
    const uint16_t keys[] = {1, 5, 9, 40000, 65535};
    int32_t index;
    for (int32_t i = 0; i < 5; ++i) {
        EXPECT_TRUE(MEM_binarySearch16(keys, 5, keys[i], &index));
        EXPECT_EQ(index, i);
    }
    EXPECT_FALSE(MEM_binarySearch16(keys, 5, 8, &index));
    expectAssert("Size is too small to be worth while", 2);
    EXPECT_TRUE(MEM_binarySearch16(keys, 4, 9, &index));
    EXPECT_FALSE(MEM_binarySearch16(keys, 3, 9, &index));
}

TEST(Strings, ChecksumLacksTheFinalInversion)
{
    // The usual CRC-32 of "abc" is 0x352441C2, and this is its complement. Without data the
    // starting value comes back.
    EXPECT_EQ(CRC_calc("abc", 3), 0xCADBBE3D);
    EXPECT_EQ(CRC_calc(nullptr, 0), 0xFFFFFFFF);
}
