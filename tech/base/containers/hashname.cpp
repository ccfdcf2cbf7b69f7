/*
 * Wraps the name hash for run-time use and implements a hash table with open addressing. A search
 * starts at the identifier's low bits and steps to the next slot, wrapping at the end, until it
 * meets the identifier or an empty slot. Removed entries therefore leave a mark that keeps
 * searches going, and m_count includes these marks. Add, Grow and Remove together make sure that
 * at least one slot stays empty, without which a search would not end.
 */
#include "base/containers/hashname.h"

#include <algorithm>
#include <bit>
#include <cstring>
#include <utility>

#include "base/debug/debug.h"
#include "base/memory/memory.h"

struct HASHNAME_TABLE::SLOT {
    uint32_t identifier;
    void* userData;  ///< Null: never used; DELETED: searches go on behind it.
};

namespace {

constexpr uint32_t FIRST_SIZE = 128, MAX_SIZE = 1 << 30;
// Must not be passed as user data, for its slot would count as removed.
void* const DELETED = reinterpret_cast<void*>(~uintptr_t{0});

bool isUsed(const void* userData)
{
    return userData && userData != DELETED;
}

}  // namespace

// With flag 1 "Door" is hashed as "DOOR", whereas HASHNAME hashes it as "door", so the two values
// are not interchangeable.
uint32_t HASH_string(const char* text, uint32_t length, uint32_t initial, uint32_t flags)
{
    if (!(flags & 1))
        return HASH_bytes(text, length, initial);
    char upper[254];
    length = std::min<uint32_t>(length, sizeof(upper));
    std::transform(text, text + length, upper,
                   [](char c) { return c >= 'a' && c <= 'z' ? static_cast<char>(c - 32) : c; });
    return HASH_bytes(upper, length, initial);
}

uint32_t HASH_hashString(const char* text)
{
    return HASH_bytes(text, static_cast<uint32_t>(std::strlen(text)), 0);
}

int32_t HASHNAME::FindIn(const HASHNAME* names, int32_t count) const
{
    const HASHNAME* found = std::find(names, names + count, *this);
    return found == names + count ? -1 : static_cast<int32_t>(found - names);
}

HASHNAME_TABLE::HASHNAME_TABLE(uint32_t size)
{
    Resize(size);
}

HASHNAME_TABLE::~HASHNAME_TABLE()
{
    Resize(0);
}

void HASHNAME_TABLE::Resize(uint32_t size)
{
    if (!DEBUG_require(size < MAX_SIZE, "array_size<(1<<30)",
                       "HASHSTRING_TABLE > Supplied array size (%d) is too big!\n", size))
        return;
    if (m_slots)
        MEM_free(m_slots);
    m_slots = nullptr;
    m_count = 0;
    if (size)
        m_slots = static_cast<SLOT*>(MEM_doAlloc(std::bit_ceil(size) * sizeof(SLOT), MEM_ZEROFILL));
    // The size is a power of two so that the mask can replace a division. A request for 100 gives
    // 128 slots, mask 127 and threshold 127 * 90 / 100 = 114. Without slots both are 0. The
    // product is taken in 64 bits, as a large mask would overflow 32.
    m_mask = m_slots ? std::bit_ceil(size) - 1 : 0;
    m_threshold = static_cast<int32_t>(uint64_t{m_mask} * 90 / 100);
}

void HASHNAME_TABLE::Grow(uint32_t size)
{
    HASHNAME_TABLE larger(size);
    // Without memory the table stays as it was, and Add can still fill it beyond the threshold.
    if (size && !larger.m_slots)
        return;
    // Entries are added anew because their place depends on the mask; the marks of removed ones
    // are left behind.
    for (uint32_t i = 0; m_slots && i <= m_mask; ++i) {
        if (isUsed(m_slots[i].userData))
            larger.Add(HASHNAME(m_slots[i].identifier), m_slots[i].userData);
    }
    // After the swap `larger` holds the old slots, and its destructor frees them.
    std::swap(m_slots, larger.m_slots);
    std::swap(m_mask, larger.m_mask);
    std::swap(m_count, larger.m_count);
    std::swap(m_threshold, larger.m_threshold);
}

void HASHNAME_TABLE::GrowDefault()
{
    if (!m_slots)
        return Grow(FIRST_SIZE);
    // Where most slots only bear the mark of a removed entry, the same size will do.
    const uint32_t size = m_mask + 1;
    const auto used = std::count_if(m_slots, m_slots + size, [](const SLOT& slot) { return isUsed(slot.userData); });
    // With 128 slots and a threshold of 114, up to 57 used entries are rehashed at the same size,
    // and 58 or more lead to 256.
    Grow(used > m_threshold / 2 ? size * 2 : size);
}

bool HASHNAME_TABLE::Add(HASHNAME identifier, void* userData)
{
    if (!DEBUG_require(userData, "user_data", "HASHNAME_TABLE > User data pointer cannot be NULL\n"))
        return false;
    if (m_count >= m_threshold)
        GrowDefault();
    // Also catches a table without slots, whose mask is 0, before the loop below reads one.
    if (m_count >= static_cast<int32_t>(m_mask))
        return false;  // out of memory; searches need one empty slot to end at

    // The first marked slot is remembered for reuse, but the search has to go on to an empty one,
    // since the identifier may lie behind the mark.
    SLOT* deleted = nullptr;
    uint32_t index = identifier & m_mask;
    for (; m_slots[index].userData; index = (index + 1) & m_mask) {
        if (m_slots[index].userData == DELETED)
            deleted = deleted ? deleted : &m_slots[index];
        else if (m_slots[index].identifier == identifier)
            return false;
    }
    // A reused slot was counted already when it was first filled.
    if (!deleted)
        m_count++;
    *(deleted ? deleted : &m_slots[index]) = {identifier, userData};
    return true;
}

HASHNAME_TABLE::SLOT* HASHNAME_TABLE::Find(HASHNAME identifier) const
{
    if (!m_slots)
        return nullptr;
    for (uint32_t index = identifier & m_mask; m_slots[index].userData; index = (index + 1) & m_mask) {
        if (m_slots[index].identifier == identifier && m_slots[index].userData != DELETED)
            return &m_slots[index];
    }
    return nullptr;
}

void* HASHNAME_TABLE::Locate(HASHNAME identifier) const
{
    const SLOT* slot = Find(identifier);
    return slot ? slot->userData : nullptr;
}

bool HASHNAME_TABLE::Remove(HASHNAME identifier)
{
    SLOT* slot = Find(identifier);
    if (!slot)
        return !m_slots;
    *slot = {0, DELETED};

    // Before an empty slot nothing needs the mark: no search has to go on from here.
    auto index = static_cast<uint32_t>(slot - m_slots);
    if (m_slots[(index + 1) & m_mask].userData)
        return true;
    // Marks directly before this one have lost their purpose too. If 5 and 6 are marked, 7 is
    // removed and 8 is empty, all three become empty and m_count falls by 3.
    for (; m_slots[index].userData == DELETED; index = (index - 1) & m_mask) {
        m_slots[index].userData = nullptr;
        m_count--;
    }
    return true;
}

void HASHNAME_ITERATOR::Begin(const HASHNAME_TABLE& table)
{
    m_table = &table;
    m_slot = 0;
}

void* HASHNAME_ITERATOR::Next()
{
    // Goes in slot order, which follows the hash and not the order of adding. At the end it keeps
    // answering null until Begin is called.
    while (m_table->m_slots && m_slot <= m_table->m_mask) {
        void* userData = m_table->m_slots[m_slot++].userData;
        if (isUsed(userData))
            return userData;
    }
    return nullptr;
}
