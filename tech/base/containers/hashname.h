/// Names as 32-bit identifiers. Files hold these values, so the hash may never change.
#pragma once
#include <cstdint>
#include <cstring>
#include <string_view>

/// lookup2 over the bytes of a text, taken as signed: letters beyond ASCII depend on it.
constexpr uint32_t HASH_bytes(const char* text, uint32_t length, uint32_t initial);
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
consteval HASHNAME operator""_name(const char* name, size_t) { return HASHNAME(name); }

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

constexpr uint32_t HASH_bytes(const char* text, uint32_t length, uint32_t initial)
{
    uint32_t a = 0x9E3779B9, b = a, c = initial;
    const auto byte = [](char character, int shift) {
        return static_cast<uint32_t>(static_cast<signed char>(character)) << shift;
    };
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
        for (int i = 0; i < 4; ++i) {
            a += byte(text[i], 8 * i);
            b += byte(text[i + 4], 8 * i);
            c += byte(text[i + 8], 8 * i);
        }
        mix();
    }
    c += length;
    for (uint32_t i = 0; i < left; ++i) {
        if (i < 4)
            a += byte(text[i], 8 * i);
        else if (i < 8)
            b += byte(text[i], 8 * (i - 4));
        else  // the low byte of c holds the length
            c += byte(text[i], 8 * (i - 7));
    }
    mix();
    return c;
}

constexpr uint32_t HASHNAME_fromString(const char* name, uint32_t maximum)
{
    if (maximum == 0 || maximum > 255)
        maximum = 255;
    char lower[256] = {};
    uint32_t length = 0;
    for (; length < maximum && name[length]; ++length) {
        const char character = name[length];
        lower[length] = character >= 'A' && character <= 'Z' ? static_cast<char>(character + 32) : character;
    }
    return HASH_bytes(lower, length, 0);
}
