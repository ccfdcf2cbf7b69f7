/*
 * Formats 16-bit text from a printf-like format. UNICODE_vsnprintf copies plain characters and, at
 * a percent sign, lets readOptions collect the options and writeConversion fetch the argument.
 * Numbers are first built without sign or padding in a DIGITS buffer, which writeNumber then
 * completes. All text goes through one OUTPUT, which counts on past a full or null destination, so
 * the count returned is that of the uncut text.
 */
#include "base/strings/strings.h"

#include <algorithm>
#include <cmath>
#include <cstdlib>
#include <string_view>

namespace {
constexpr int32_t MAX_DIGITS = 16;   ///< In front of the point, and as many behind it.
constexpr int32_t MAX_WIDTH = 9999;  ///< Formats come from language files.
constexpr double MAX_FIXED = 1e16;   ///< Larger values take exponent notation whatever the letter.

constexpr char LOWER_DIGITS[] = "0123456789abcdef";
constexpr char UPPER_DIGITS[] = "0123456789ABCDEF";

// va_list is an array type on some platforms. Wrapped in a struct it passes by reference, so
// readOptions and writeConversion advance one shared position.
struct ARGUMENTS {
    va_list list;
};

/// What stands between the percent sign and the letter.
struct OPTIONS {
    bool blank, alternate, plus, left, zero;
    int32_t width, precision;  ///< A precision below 0 was not given.
};

/// Counts every character and stores those that fit.
struct OUTPUT {
    char16_t* text;
    size_t room;  ///< Without the terminator.
    int32_t count;

    void put(char16_t c)
    {
        if (text && static_cast<size_t>(count) < room)
            text[count] = c;
        ++count;
    }
    void put(std::u16string_view characters)
    {
        for (const char16_t c : characters)
            put(c);
    }
    void fill(char16_t c, int32_t times)
    {
        while (times-- > 0)
            put(c);
    }
};

/// A number without its sign.
struct DIGITS {
    // The longest fixed form takes 16 digits, the point and 16 more, 33 in all. `put` checks no
    // bound, so longer forms need a larger array.
    char16_t text[2 * MAX_DIGITS + 8];
    int32_t length = 0;

    void put(char16_t c) { text[length++] = c; }
    // Writes at least `minimum` digits, with leading zeros, and at most MAX_DIGITS: 7 with minimum
    // 3 gives 007. Value 0 with minimum 0 writes nothing, which putExponentForm relies on.
    void putInteger(uint64_t value, int32_t minimum, uint32_t base = 10, const char* digitSet = LOWER_DIGITS)
    {
        char16_t reversed[MAX_DIGITS];
        int32_t count = 0;
        for (; count < MAX_DIGITS && (value > 0 || count < minimum); value /= base)
            reversed[count++] = digitSet[value % base];
        while (count > 0)
            put(reversed[--count]);
    }
    std::u16string_view view() const { return {text, static_cast<size_t>(length)}; }
};

// Leaves `format` on the conversion letter or the terminator. `number` points at the width until a
// point redirects it: in %08.3f the 0 sets `zero`, 8 becomes the width, the point sets the
// precision to 0 and 3 fills it.
OPTIONS readOptions(const char16_t*& format, ARGUMENTS& arguments)
{
    OPTIONS options{.precision = -1};
    for (int32_t* number = &options.width;; ++format) {
        switch (*format) {
        case ' ':
            options.blank = true;
            break;
        case '#':
            options.alternate = true;
            break;
        case '+':
            options.plus = true;
            break;
        case '-':
            options.left = true;
            break;
        case '.':
            *(number = &options.precision) = 0;
            break;
        // Widened to 64 bits before abs, as the smallest int32_t has no positive counterpart. The
        // argument's sign is dropped.
        case '*':
            *number =
                static_cast<int32_t>(std::min<int64_t>(std::abs(int64_t{va_arg(arguments.list, int32_t)}), MAX_WIDTH));
            break;
        default:
            if (*format < '0' || *format > '9')
                return options;
            // A 0 is the flag only in front of the width; in %10d it is a digit. The cap below
            // also keeps the multiplication from overflowing.
            if (*format == '0' && options.width == 0 && number == &options.width)
                options.zero = true;
            *number = std::min(*number * 10 + (*format - '0'), MAX_WIDTH);
        }
    }
}

// Spaces go in front of the sign, zeros between prefix and digits: -42 with %05d has a padding of
// 5 - 1 - 2 = 2 and gives -0042. Left alignment wins over zeros, and a negative padding writes
// nothing.
void writeNumber(OUTPUT& out, const OPTIONS& options, bool negative, std::u16string_view prefix, const DIGITS& digits)
{
    const std::u16string_view sign = negative ? u"-" : options.plus ? u"+" : options.blank ? u" " : u"";
    const auto padding = options.width - static_cast<int32_t>(sign.size() + prefix.size()) - digits.length;
    if (!options.left && !options.zero)
        out.fill(' ', padding);
    out.put(sign);
    out.put(prefix);
    if (!options.left && options.zero)
        out.fill('0', padding);
    out.put(digits.view());
    if (options.left)
        out.fill(' ', padding);
}

void writeInteger(OUTPUT& out, const OPTIONS& options, char16_t letter, uint32_t value)
{
    // An explicit precision of 0 makes the value 0 vanish, padding included.
    if (value == 0 && options.precision == 0)
        return;
    const bool negative = (letter == 'd' || letter == 'i') && static_cast<int32_t>(value) < 0;
    const uint32_t base = letter == 'o' ? 8 : letter == 'x' || letter == 'X' ? 16 : 10;
    const std::u16string_view prefix = !options.alternate || base == 10 ? u""
                                       : base == 8                      ? u"0"
                                       : letter == 'x'                  ? u"0x"
                                                                        : u"0X";
    DIGITS digits;
    // Unsigned negation also covers the smallest value: 0x80000000 stays as it is and prints as
    // 2147483648 behind the sign.
    digits.putInteger(negative ? -value : value, options.precision < 0 ? 1 : options.precision, base,
                      letter == 'X' ? UPPER_DIGITS : LOWER_DIGITS);
    writeNumber(out, options, negative, prefix, digits);
}

/// Moves the point of `whole` and `fraction` behind their first digit that is not 0.
void putExponentForm(DIGITS& digits, uint64_t whole, uint64_t fraction, int32_t places, int32_t scale, char16_t letter)
{
    // Both parts form one run of digits, and its first nonzero digit gives the exponent. Whole 0
    // and fraction 12 at 6 places make 000012 with no whole digits: `first` is 4, the exponent 0 -
    // 1 - 4 = -5, the result 1.200000e-05.
    DIGITS all;
    all.putInteger(whole, 0);
    const int32_t wholeDigits = all.length;
    all.putInteger(fraction, places);
    const size_t first = all.view().find_first_not_of(u'0');
    const bool isZero = first == std::u16string_view::npos;
    const std::u16string_view rest = isZero ? u"0" : all.view().substr(first);

    digits.put(rest[0]);
    if (places > 0)
        digits.put('.');
    for (size_t i = 1; i <= static_cast<size_t>(places); ++i)
        digits.put(i < rest.size() ? rest[i] : u'0');
    const int32_t exponent = isZero ? 0 : wholeDigits - 1 - static_cast<int32_t>(first) + scale;
    digits.put(letter);
    digits.put(exponent < 0 ? '-' : '+');
    digits.putInteger(std::abs(exponent), 2);
}

void putFixedForm(DIGITS& digits, uint64_t whole, uint64_t fraction, int32_t places, bool withoutTrailingZeros)
{
    digits.putInteger(whole, 1);
    // Fraction 500000 at 6 places shrinks to 5 at 1 place, hence 0.5. A fraction of 0 loses every
    // place and the point too.
    for (; withoutTrailingZeros && places > 0 && fraction % 10 == 0; fraction /= 10)
        --places;
    if (places > 0) {
        digits.put('.');
        digits.putInteger(fraction, places);
    }
}

void writeFloat(OUTPUT& out, const OPTIONS& options, char16_t letter, double value)
{
    DIGITS digits;
    double magnitude = std::fabs(value);
    // Infinity has to leave here, since dividing it by 10 would never bring it under MAX_FIXED.
    // NaN compares false with 0 and gets no minus sign.
    if (!std::isfinite(value)) {
        for (const char c : std::string_view(std::isnan(value) ? "nan" : "inf"))
            digits.put(c);
        return writeNumber(out, options, value < 0, u"", digits);
    }

    int32_t scale = 0;
    // 1e20 becomes 1e15 with scale 5. That has 16 whole digits, so putExponentForm arrives at 16 -
    // 1 + 5 = 20.
    for (; magnitude >= MAX_FIXED; magnitude /= 10)
        ++scale;
    const int32_t places = options.precision < 0 ? 6 : std::min(options.precision, MAX_DIGITS);
    uint64_t unit = 1;
    for (int32_t i = 0; i < places; ++i)
        unit *= 10;
    // Half of the last place, added before the cut to integers, rounds and carries: 1.996 at 2
    // places becomes 2.001, so whole 2 and fraction 0.
    magnitude += 0.5 / static_cast<double>(unit);
    const auto whole = static_cast<uint64_t>(magnitude);
    const auto fraction = static_cast<uint64_t>((magnitude - static_cast<double>(whole)) * static_cast<double>(unit));

    const bool isGeneral = letter == 'g' || letter == 'G';
    // At 6 places this holds for fractions 1 to 9. At 5 or fewer the limit is at most 1, so
    // nothing counts as tiny.
    const bool isTiny =
        whole == 0 && fraction > 0 && fraction < unit / 100000;  // more than four zeros behind the point
    if (letter == 'e' || letter == 'E' || scale > 0 || (isGeneral && isTiny))
        putExponentForm(digits, whole, fraction, places, scale, letter == 'E' || letter == 'G' ? 'E' : 'e');
    else
        putFixedForm(digits, whole, fraction, places, isGeneral);
    writeNumber(out, options, value < 0, u"", digits);
}

// Width and flags have no effect on text. A precision not given is -1, which `i` never reaches, so
// the terminator ends the loop.
void writeText(OUTPUT& out, const OPTIONS& options, const char16_t* text)
{
    text = text ? text : u"(NULL)";
    for (int32_t i = 0; text[i] && i != options.precision; ++i)
        out.put(text[i]);
}

void writeConversion(OUTPUT& out, OPTIONS options, char16_t letter, ARGUMENTS& arguments)
{
    switch (letter) {
    case 'd':
    case 'i':
    case 'u':
    case 'o':
    case 'x':
    case 'X':
        return writeInteger(out, options, letter, va_arg(arguments.list, uint32_t));
    case 'p':
        options.width = 10;
        options.zero = true;
        return writeInteger(out, options, 'X', va_arg(arguments.list, uint32_t));
    case 'e':
    case 'E':
    case 'f':
    case 'g':
    case 'G':
        return writeFloat(out, options, letter, va_arg(arguments.list, double));
    case 's':
        return writeText(out, options, va_arg(arguments.list, const char16_t*));
    case 'c':
        // A zero character is skipped, or it would end the text early for its reader.
        if (const auto character = static_cast<char16_t>(va_arg(arguments.list, uint32_t)))
            out.put(character);
        return;
    case 'n':
        *va_arg(arguments.list, int32_t*) = out.count;
        return;
    // A second percent sign arrives here, as does an unknown letter; neither fetches an argument.
    default:
        out.put(letter);
    }
}
}  // namespace

int32_t UNICODE_vsnprintf(char16_t* destination, size_t size, const char16_t* format, va_list values)
{
    // With size 0 the room wraps around, but the null text keeps it from being used.
    OUTPUT out{size > 0 ? destination : nullptr, size - 1, 0};
    ARGUMENTS arguments;
    va_copy(arguments.list, values);
    while (*format) {
        if (*format != '%') {
            out.put(*format++);
            continue;
        }
        const OPTIONS options = readOptions(++format, arguments);
        // A percent sign at the very end writes nothing.
        if (*format)
            writeConversion(out, options, *format++, arguments);
    }
    va_end(arguments.list);
    if (out.text)
        out.text[std::min<size_t>(out.count, out.room)] = 0;
    return out.count;
}

int32_t UNICODE_vsprintf(char16_t* destination, const char16_t* format, va_list arguments)
{
    return UNICODE_vsnprintf(destination, SIZE_MAX, format, arguments);
}

int32_t UNICODE_sprintf(char16_t* destination, const char16_t* format, ...)
{
    va_list arguments;
    va_start(arguments, format);
    const int32_t count = UNICODE_vsprintf(destination, format, arguments);
    va_end(arguments);
    return count;
}

int32_t UNICODE_snprintf(char16_t* destination, size_t size, const char16_t* format, ...)
{
    va_list arguments;
    va_start(arguments, format);
    const int32_t count = UNICODE_vsnprintf(destination, size, format, arguments);
    va_end(arguments);
    return count;
}
