/*
 * Finds the lowest or highest free block of at least a given size, using a tree with 16 children
 * to a node. The leaves stand for slots of the pool in address order, and each holds the size of
 * the free block that begins there, or 0. Up to the root level, a value above the leaves is the
 * largest of the 16 below it. Adding and removing blocks repair that rule upwards, and searches
 * rely on it downwards.
 */
#include "base/memory/freeblocks.h"

#include <algorithm>
#include <bit>
#include <emmintrin.h>

namespace {

constexpr uint32_t FAN_BITS = 4, FAN = 1 << FAN_BITS;  // The children of a node fill one cache line.

constexpr size_t nodesFor(size_t values)
{
    return (values + FAN - 1) / FAN;
}

/// Which of a node's children are at least `size`, a bit for each.
uint32_t childrenOfSize(const int32_t* node, uint32_t size)
{
    // SSE2 compares for "greater", hence size - 1. The packs keep the order, so bit i is child i.
    // The loads need the tree aligned to 16 bytes.
    const __m128i limit = _mm_set1_epi32(static_cast<int32_t>(size) - 1);
    const auto compare = [&](int quarter) {
        return _mm_cmpgt_epi32(_mm_load_si128(reinterpret_cast<const __m128i*>(node) + quarter), limit);
    };
    const __m128i low = _mm_packs_epi32(compare(0), compare(1)), high = _mm_packs_epi32(compare(2), compare(3));
    return static_cast<uint32_t>(_mm_movemask_epi8(_mm_packs_epi16(low, high)));
}

/// The largest of a node's children, but for one.
int32_t largestChild(const int32_t* node, uint32_t excluded)
{
    // SSE2 has no maximum for 32-bit integers, so it is put together from a comparison.
    const auto larger = [](__m128i a, __m128i b) {
        const __m128i aIsLarger = _mm_cmpgt_epi32(a, b);
        return _mm_or_si128(_mm_and_si128(aIsLarger, a), _mm_andnot_si128(aIsLarger, b));
    };
    const auto quarter = [&](int first) {
        const __m128i places = _mm_setr_epi32(first, first + 1, first + 2, first + 3);
        const __m128i isExcluded = _mm_cmpeq_epi32(places, _mm_set1_epi32(static_cast<int32_t>(excluded)));
        return _mm_andnot_si128(isExcluded, _mm_load_si128(reinterpret_cast<const __m128i*>(node + first)));
    };
    __m128i result = larger(larger(quarter(0), quarter(4)), larger(quarter(8), quarter(12)));
    result = larger(result, _mm_shuffle_epi32(result, _MM_SHUFFLE(1, 0, 3, 2)));
    result = larger(result, _mm_shuffle_epi32(result, _MM_SHUFFLE(2, 3, 0, 1)));
    return _mm_cvtsi128_si32(result);
}

}  // namespace

size_t FREE_BLOCKS::treeSize(size_t length)
{
    // The + 1 gives the place at the very end a slot too. 300 slots need 19 + 2 + 1 = 22 nodes,
    // which is 1408 bytes.
    size_t nodes = nodesFor(length / SLOT + 1), total = nodes;
    while (nodes > 1)
        total += nodes = nodesFor(nodes);
    return total * FAN * sizeof(int32_t);
}

void FREE_BLOCKS::open(void* zeroedTree, uint32_t firstPlace, size_t length)
{
    size_t nodes = nodesFor(length / SLOT + 1);
    m_firstPlace = firstPlace;
    // The levels lie one behind the other, leaves first, in the room that treeSize counts. Zero
    // means no free block, so the memory must come zeroed.
    m_levels[0] = static_cast<int32_t*>(zeroedTree);
    for (int level = 1; nodes > 1; ++level) {
        m_levels[level] = m_levels[level - 1] + nodes * FAN;
        nodes = nodesFor(nodes);
    }
}

void FREE_BLOCKS::add(uint32_t place, uint32_t size)
{
    const uint32_t distance = place - m_firstPlace, slot = distance / SLOT;
    // The root rises only as far as the slots in use demand: slot 300 needs level 2, since 300 >>
    // 8 is 1 and 300 >> 12 is 0. Excluding child FAN excludes none.
    while (slot >> FAN_BITS * (m_root + 1)) {
        m_levels[m_root + 1][0] = largestChild(m_levels[m_root], FAN);
        m_root++;
    }
    // Sizes are multiples of the unit, so their low bits can tell where in the slot the block begins.
    const auto value = static_cast<int32_t>(size + distance % SLOT / UNIT);
    if (value > m_levels[0][slot])
        raise(slot, value);
    else
        lower(slot, value);
}

void FREE_BLOCKS::remove(uint32_t place)
{
    // The slot may already describe another block, as when cutBlock adds the rest before removing
    // the block it came from. Such an entry must stay.
    if (sizeAt(place))
        lower((place - m_firstPlace) / SLOT, 0);
}

void FREE_BLOCKS::raise(uint32_t index, int32_t value)
{
    for (int level = 0; level <= m_root && m_levels[level][index] < value; ++level, index /= FAN)
        m_levels[level][index] = value;
}

// A parent changes only if this child alone held its largest value. If a sibling is as large, the
// climb ends there; otherwise the parent takes the largest that remains.
void FREE_BLOCKS::lower(uint32_t index, int32_t value)
{
    for (int level = 0; level < m_root; ++level, index /= FAN) {
        int32_t& place = m_levels[level][index];
        const int32_t old = place, largest = m_levels[level + 1][index / FAN];
        // Read before written, which spares the processor a stall.
        const int32_t others = old < largest ? largest : largestChild(m_levels[level] + index / FAN * FAN, index % FAN);
        place = value;
        value = std::max(value, others);
        if (value == largest)
            return;
    }
    m_levels[m_root][index] = value;
}

uint32_t FREE_BLOCKS::sizeAt(uint32_t place) const
{
    const uint32_t distance = place - m_firstPlace, value = m_levels[0][distance / SLOT];
    // The low part must match too, or the slot's entry belongs to a block that begins elsewhere in
    // it.
    return value % UNIT == distance % SLOT / UNIT ? value / UNIT * UNIT : 0;
}

template<bool LOWEST>
FREE_BLOCK FREE_BLOCKS::find(uint32_t size) const
{
    // Rounded up so that the position in the low bits cannot pass for size: 2 * UNIT + 1 means two
    // units, and must not satisfy a request for 2 * UNIT + 1 bytes.
    size = (size + UNIT - 1) / UNIT * UNIT;
    uint32_t index = 0;
    for (int level = m_root; level >= 0; --level) {
        const uint32_t fitting = childrenOfSize(m_levels[level] + index * FAN, size);
        if (!fitting)
            return {};
        // A child that fits has a fitting leaf below it, so the descent never turns back and can
        // fail only at the root.
        index = index * FAN + (LOWEST ? std::countr_zero(fitting) : std::bit_width(fitting) - 1);
    }
    const uint32_t value = m_levels[0][index];
    return {m_firstPlace + index * SLOT + value % UNIT * UNIT, value / UNIT * UNIT};
}

FREE_BLOCK FREE_BLOCKS::findLowest(uint32_t size) const
{
    return find<true>(size);
}
FREE_BLOCK FREE_BLOCKS::findHighest(uint32_t size) const
{
    return find<false>(size);
}

uint32_t FREE_BLOCKS::largest() const
{
    return static_cast<uint32_t>(largestChild(m_levels[m_root], FAN)) / UNIT * UNIT;
}
