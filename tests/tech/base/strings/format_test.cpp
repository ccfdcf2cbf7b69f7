/*
 * Pins down the text UNICODE_sprintf and UNICODE_snprintf produce, also where it departs from
 * standard C. Tables pair a format and a value with the expected text, and print runs them with
 * and without a destination, so that writing and counting are checked against each other. The last
 * test gives a size instead, to see what a short buffer holds.
 */
#include "base/strings/strings.h"

#include <cmath>
#include <gtest/gtest.h>

template<class... VALUES>
static std::u16string print(const char16_t* format, VALUES... values)
{
    // UNICODE_sprintf is given no size, so this must hold the longest case, the 300 characters of
    // %300d.
    char16_t text[400];
    const int32_t count = UNICODE_sprintf(text, format, values...);
    EXPECT_EQ(count, UNICODE_sprintf(nullptr, format, values...));  // counts alike without a destination
    EXPECT_EQ(count, static_cast<int32_t>(UNICODE_strlen(text)));
    return text;
}

TEST(Format, Integers)
{
    // Precision stops at 16 digits, so %.40d of 5 gives fifteen zeros and the 5. The unknown
    // letter k is printed as it is and takes no value, and a zero for %c adds nothing to the
    // count.
    const struct { const char16_t* format; int32_t value; const char16_t* text; } cases[] = {
        {u"%5d", 42, u"   42"},      {u"%-5d|", 42, u"42   |"},   {u"%05d", 42, u"00042"},     {u"%05d", -42, u"-0042"},
        {u"%+d", 7, u"+7"},          {u"% +d", 7, u"+7"},         {u"% d", 7, u" 7"},          {u"%.3d", -7, u"-007"},
        {u"a%.0db", 0, u"ab"},       {u"%d", INT32_MIN, u"-2147483648"},                       {u"%u", -1, u"4294967295"},
        {u"%x", 171, u"ab"},         {u"%X", 171, u"AB"},         {u"%#06x", 171, u"0x00ab"},  {u"%#o", 8, u"010"},
        {u"%p", 0x1234, u"0000001234"},                           {u"%c%%", 'x', u"x%"},       {u"%c", 0, u""},
        {u"%.40d", 5, u"0000000000000005"},                       {u"%k%i", 5, u"k5"},         {u"5%", 0, u"5"},
    };
    for (const auto& [format, value, text] : cases)
        EXPECT_EQ(print(format, value), text);

    EXPECT_EQ(print(u"%.*d%d", 5, 42, 7), u"000427");
    // A negative width counts as positive here: 42 is padded on the left to four characters, where
    // standard C would align it left.
    EXPECT_EQ(print(u"%*d", -4, 42), u"  42");
    EXPECT_EQ(print(u"%300d", 1).size(), 300u);
}

TEST(Format, Floats)
{
    // %e cuts surplus digits, 1.2345678 to 1.234567, while %.0f rounds 9.6 up to 10.
    const struct { const char16_t* format; double value; const char16_t* text; } cases[] = {
        {u"%.2f", 2.345, u"2.35"},           {u"%.3f", -0.0004, u"-0.000"},       {u"%.0f", 9.6, u"10"},
        {u"%07.2f", -1.5, u"-001.50"},       {u"%f", 0.0, u"0.000000"},           {u"%e", 12345.678, u"1.234567e+04"},
        {u"%e", 0.00012345, u"1.230000e-04"},{u"%e", 0.0, u"0.000000e+00"},       {u"%.2E", 0.0, u"0.00E+00"},
        {u"%g", 2.5, u"2.5"},                {u"%g", 2.0, u"2"},                  {u"%g", 0.0, u"0"},
        {u"%g", 0.00005, u"0.00005"},        {u"%G", 0.000005, u"5.000000E-06"},  {u"%.40f", 0.5, u"0.5000000000000000"},
        {u"%.1f", 3e20, u"3.0e+20"},         {u"%f", -INFINITY, u"-inf"},         {u"%5.1f|", NAN, u"  nan|"},
    };
    for (const auto& [format, value, text] : cases)
        EXPECT_EQ(print(format, value), text);
}

TEST(Format, TextsAndCount)
{
    const char16_t* missing = nullptr;
    EXPECT_EQ(print(u"%10s", u"text"), u"text");
    EXPECT_EQ(print(u"%.3s", u"abcdef"), u"abc");
    EXPECT_EQ(print(u"%s", missing), u"(NULL)");
    int32_t produced = 0;
    EXPECT_EQ(print(u"%s: %d%n m", u"far", 120, &produced), u"far: 120 m");
    // "far: 120" has 8 characters; the run without a destination stored this last.
    EXPECT_EQ(produced, 8);
}

TEST(Format, CutsToTheSizeThatIsGiven)
{
    char16_t text[] = u"........";
    // The result is the full length, 5, although only three characters and the terminator fit.
    EXPECT_EQ(UNICODE_snprintf(text, 4, u"%05d", 42), 5);
    EXPECT_EQ(std::u16string_view(text, 8), std::u16string_view(u"000\0....", 8));
}
