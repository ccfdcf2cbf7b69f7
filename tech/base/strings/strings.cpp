/*
 * Offers bounded and case-blind operations on byte strings, 16-bit counterparts of some C string
 * functions, conversions between the two widths and a binary search. The functions share no state.
 * Both conversions follow one scheme: count with the terminator, check the room, allocate for a
 * null destination, then copy unit by unit.
 */
#include "base/strings/strings.h"

#include <algorithm>
#include <cstdio>
#include <cstring>

#include "base/memory/memory.h"

static char upper(char c)
{
    return c >= 'a' && c <= 'z' ? static_cast<char>(c - 'a' + 'A') : c;
}

int32_t STRING_vsnprintf(char* destination, size_t size, const char* format, ...)
{
    va_list arguments;
    va_start(arguments, format);
    const int32_t written = STRING_vsnprintfList(destination, size, format, arguments);
    va_end(arguments);
    return written;
}

int32_t STRING_vsnprintfList(char* destination, size_t size, const char* format, va_list arguments)
{
    const int needed = vsnprintf(destination, size, format, arguments);
    // vsnprintf returns the length the whole text needs. A length equal to `size` is a cut too,
    // since the terminator takes one place: abcd into 4 bytes leaves abc and returns -1.
    return needed >= 0 && static_cast<size_t>(needed) < size ? needed : -1;
}

void STRING_copyBounded(char* destination, const char* source, size_t size)
{
    if (!destination || !source || size == 0)
        return;
    // The source needs no terminator within the first size - 1 bytes, and memmove lets both ranges
    // overlap.
    const size_t length = strnlen(source, size - 1);
    memmove(destination, source, length);
    destination[length] = '\0';
}

char* STRING_toUpper(char* text)
{
    for (char* c = text; *c; ++c)
        *c = upper(*c);
    return text;
}

int32_t STRING_compareNoCase(const char* a, const char* b)
{
    return STRING_compareNoCase(a, b, SIZE_MAX);
}

int32_t STRING_compareNoCase(const char* a, const char* b, size_t maximum)
{
    for (size_t i = 0; i < maximum; ++i) {
        const int difference = static_cast<uint8_t>(upper(a[i])) - static_cast<uint8_t>(upper(b[i]));
        // At equal characters a 0 in `a` means that both texts end here.
        if (difference != 0 || a[i] == '\0')
            return difference;
    }
    return 0;
}

size_t UNICODE_strlen(const char16_t* text)
{
    return std::char_traits<char16_t>::length(text);
}

int32_t UNICODE_strcmp(const char16_t* a, const char16_t* b)
{
    while (*a && *a == *b)
        ++a, ++b;
    // Both units are unsigned 16-bit values, so the difference fits and orders by code unit.
    return *a - *b;
}

char16_t* UNICODE_strcpy(char16_t* destination, const char16_t* source)
{
    memmove(destination, source, (UNICODE_strlen(source) + 1) * sizeof(char16_t));
    return destination;
}

char16_t* UNICODE_strcat(char16_t* destination, const char16_t* source)
{
    UNICODE_strcpy(destination + UNICODE_strlen(destination), source);
    return destination;
}

char* UNICODE_unicode2ascii(const char16_t* text, char* destination, size_t size)
{
    const size_t count = UNICODE_strlen(text) + 1;
    // Size 0 stands for as much as needed, so the check below passes even for a given destination.
    if (size == 0)
        size = count;
    if (count > size)
        return nullptr;
    if (!destination)
        destination = static_cast<char*>(MEM_doAlloc(size, MEM_ZEROFILL));
    if (!DEBUG_require(destination, "dest != NULL", "UNICODE_unicode2ascii() unable to alloc mem for dest\n"))
        return nullptr;
    // Keeps the low byte of each unit: U+0141 becomes 0x41, the letter A.
    std::transform(text, text + count, destination, [](char16_t c) { return static_cast<char>(c); });
    return destination;
}

char16_t* UNICODE_ascii2unicode(const char* text, char16_t* destination, size_t bytes)
{
    const size_t count = strlen(text) + 1;
    if (bytes == 0)
        bytes = count * sizeof(char16_t);
    // The room is measured in bytes, not characters: abc needs 8.
    if (count * sizeof(char16_t) > bytes)
        return nullptr;
    if (!destination)
        destination = static_cast<char16_t*>(MEM_doAlloc(bytes, MEM_ZEROFILL));
    if (!DEBUG_require(destination, "dest != NULL", "UNICODE_ascii2unicode() unable to alloc mem for dest\n"))
        return nullptr;
    // Bytes from 0x80 become U+FF80 and up: fonts and save games know them so.
    std::transform(text, text + count, destination, [](signed char c) { return static_cast<char16_t>(c); });
    return destination;
}

char16_t* UNICODE_wideAlloc(const char* text)
{
    return UNICODE_ascii2unicode(text, nullptr, 0);
}

char* UNICODE_narrowAlloc(const char16_t* text)
{
    return UNICODE_unicode2ascii(text, nullptr, 0);
}

// The keys have to ascend. After a miss `index` holds the last place probed, and the key belongs
// there or directly behind: 45 in 10 20 30 40 50 probes 2, 4 and 3 and leaves 3.
bool MEM_binarySearch16(const uint16_t* keys, int32_t count, uint16_t key, int32_t* index)
{
    *index = 0;
    if (!DEBUG_require(count > 4, "size>4", "MEM_binarySearch16: Size is too small to be worth while\n") && count < 4)
        return false;
    int32_t low = 0, high = count;
    while (low < high) {
        *index = low + (high - low) / 2;
        if (keys[*index] == key)
            return true;
        if (keys[*index] < key)
            low = *index + 1;
        else
            high = *index;
    }
    return false;
}
