/// Names as 32-bit identifiers. Files hold these values, so the hash may never change.
#pragma once
#include <cstdint>
#include <string_view>

/// lookup2 over the bytes of a text, taken as signed: letters beyond ASCII depend on it.
constexpr uint32_t HASH_bytes(const char* text, uint32_t length, uint32_t initial, bool ignoreCase = false);
/// The same; flag 1 hashes the text in upper case, cut at 254 characters.
uint32_t HASH_string(const char* text, uint32_t length, uint32_t initial, uint32_t flags);
uint32_t HASH_hashString(const char* text);
/// The identifier of a name: ASCII letters in any case, at most `maximum` (0: 255) characters.
constexpr uint32_t HASHNAME_fromString(const char* name, uint32_t maximum = 0);

/// An identifier of a name; 0 is no name. Of a literal it costs nothing at run time.
struct HASHNAME {
    uint32_t value = 0;

    constexpr HASHNAME() = default;
    constexpr explicit HASHNAME(uint32_t identifier) : value(identifier) {}
    constexpr HASHNAME(const char* name) : value(name ? HASHNAME_fromString(name) : 0) {}
    constexpr operator uint32_t() const { return value; }
    int32_t FindIn(const HASHNAME* names, int32_t count) const;  ///< The index, or -1.
};

/// HASHNAME of a literal, hashed while compiling: "entities"_name.
consteval HASHNAME operator""_name(const char* name, size_t)
{
    return HASHNAME(name);
}

/// Identifier to pointer. Grows by itself.
class HASHNAME_TABLE
{
public:
    explicit HASHNAME_TABLE(uint32_t size = 0);
    ~HASHNAME_TABLE();
    HASHNAME_TABLE(const HASHNAME_TABLE&) = delete;
    HASHNAME_TABLE& operator=(const HASHNAME_TABLE&) = delete;

    bool Add(HASHNAME identifier, void* userData);  ///< False when the identifier is there already; its data stays.
    void* Locate(HASHNAME identifier) const;
    void* LocateName(const char* name) const { return Locate(HASHNAME(name)); }
    bool Remove(HASHNAME identifier);
    void Resize(uint32_t size);  ///< Drops every entry.
    void Grow(uint32_t size);    ///< Keeps them.
    void GrowDefault();

private:
    friend class HASHNAME_ITERATOR;
    struct SLOT;
    SLOT* Find(HASHNAME identifier) const;

    SLOT* m_slots = nullptr;
    uint32_t m_mask = 0;
    int32_t m_count = 0;  ///< Used and deleted slots.
    int32_t m_threshold = 0;
};

/// for (HASHNAME_ITERATOR i(table); void* data = i.Next();) ... The table must not change meanwhile.
class HASHNAME_ITERATOR
{
public:
    explicit HASHNAME_ITERATOR(const HASHNAME_TABLE& table) { Begin(table); }
    void Begin(const HASHNAME_TABLE& table);
    void* Next();

private:
    const HASHNAME_TABLE* m_table = nullptr;
    uint32_t m_slot = 0;
};

// ---- The hash itself, here so that names can be hashed while compiling ----

/// Up to four characters as a number, the first one lowest.
constexpr uint32_t HASH_word(const char* text, uint32_t length, bool ignoreCase)
{
    uint32_t word = 0;
    for (uint32_t i = 0; i < length; ++i)
        word |= uint32_t{static_cast<unsigned char>(text[i])} << 8 * i;
    if (ignoreCase) {
        // The top bit of every byte that is a capital letter, moved to the bit that makes it a small one.
        const uint32_t low = word & 0x7F7F7F7F;
        word |= ((low + 0x3F3F3F3F) & ~(low + 0x25252525) & ~word & 0x80808080) >> 2;
    }
    // Characters count as signed: a negative one takes 1 from the next byte.
    return word - ((word & 0x808080) << 1);
}

constexpr uint32_t HASH_bytes(const char* text, uint32_t length, uint32_t initial, bool ignoreCase)
{
    uint32_t a = 0x9E3779B9, b = a, c = initial;
    const auto mix = [&] {
        a = (a - b - c) ^ (c >> 13);
        b = (b - c - a) ^ (a << 8);
        c = (c - a - b) ^ (b >> 13);
        a = (a - b - c) ^ (c >> 12);
        b = (b - c - a) ^ (a << 16);
        c = (c - a - b) ^ (b >> 5);
        a = (a - b - c) ^ (c >> 3);
        b = (b - c - a) ^ (a << 10);
        c = (c - a - b) ^ (b >> 15);
    };
    uint32_t left = length;
    for (; left >= 12; left -= 12, text += 12) {
        a += HASH_word(text, 4, ignoreCase);
        b += HASH_word(text + 4, 4, ignoreCase);
        c += HASH_word(text + 8, 4, ignoreCase);
        mix();
    }
    uint32_t rest[3] = {};
    for (uint32_t* word = rest; left > 0; ++word) {
        const uint32_t taken = left < 4 ? left : 4;
        *word = HASH_word(text, taken, ignoreCase);
        text += taken;
        left -= taken;
    }
    a += rest[0];
    b += rest[1];
    c += length + (rest[2] << 8);  // the low byte is the length's
    mix();
    return c;
}

constexpr uint32_t HASHNAME_fromString(const char* name, uint32_t maximum)
{
    if (maximum == 0 || maximum > 255)
        maximum = 255;
    const char* end = std::char_traits<char>::find(name, maximum, '\0');
    return HASH_bytes(name, end ? static_cast<uint32_t>(end - name) : maximum, 0, true);
}
