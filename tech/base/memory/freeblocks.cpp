#include "base/memory/freeblocks.h"

#include <algorithm>
#include <bit>
#include <emmintrin.h>

namespace {

constexpr uint32_t FAN = 16;  // The children of a node fill one cache line.

constexpr size_t nodesFor(size_t values) { return (values + FAN - 1) / FAN; }

/// Which of a node's children are at least `size`, a bit for each.
uint32_t childrenOfSize(const int32_t* node, uint32_t size)
{
    const __m128i limit = _mm_set1_epi32(static_cast<int32_t>(size) - 1);
    const auto compare = [&](int quarter) {
        return _mm_cmpgt_epi32(_mm_load_si128(reinterpret_cast<const __m128i*>(node) + quarter), limit);
    };
    const __m128i low = _mm_packs_epi32(compare(0), compare(1)), high = _mm_packs_epi32(compare(2), compare(3));
    return static_cast<uint32_t>(_mm_movemask_epi8(_mm_packs_epi16(low, high)));
}

}  // namespace

size_t FREE_BLOCKS::treeSize(size_t length)
{
    size_t nodes = nodesFor(length / SLOT + 1), total = nodes;
    while (nodes > 1)
        total += nodes = nodesFor(nodes);
    return total * FAN * sizeof(int32_t);
}

void FREE_BLOCKS::open(void* zeroedTree, size_t length)
{
    size_t nodes = nodesFor(length / SLOT + 1);
    m_levels[0] = static_cast<int32_t*>(zeroedTree);
    for (m_root = 0; nodes > 1; ++m_root) {
        m_levels[m_root + 1] = m_levels[m_root] + nodes * FAN;
        nodes = nodesFor(nodes);
    }
}

void FREE_BLOCKS::set(uint32_t place, uint32_t size)
{
    // Sizes are multiples of the unit, so their low bits can tell where in the slot the block begins.
    int32_t value = size ? static_cast<int32_t>(size + place % SLOT / UNIT) : 0;
    uint32_t index = place / SLOT;
    for (int level = 0;; ++level) {
        const int32_t old = m_levels[level][index];
        m_levels[level][index] = value;
        if (level == m_root)
            return;
        const int32_t* node = m_levels[level] + index / FAN * FAN;
        index /= FAN;
        const int32_t largest = m_levels[level + 1][index];
        if (value < largest && old < largest)
            return;
        value = std::max(value, *std::max_element(node, node + FAN));
    }
}

template<bool LOWEST>
uint32_t FREE_BLOCKS::find(uint32_t size) const
{
    size = (size + UNIT - 1) / UNIT * UNIT;
    uint32_t index = 0;
    for (int level = m_root; level >= 0; --level) {
        const uint32_t fitting = childrenOfSize(m_levels[level] + index * FAN, size);
        if (!fitting)
            return NONE;
        index = index * FAN + (LOWEST ? std::countr_zero(fitting) : std::bit_width(fitting) - 1);
    }
    return index * SLOT + m_levels[0][index] % UNIT * UNIT;
}

uint32_t FREE_BLOCKS::findLowest(uint32_t size) const { return find<true>(size); }
uint32_t FREE_BLOCKS::findHighest(uint32_t size) const { return find<false>(size); }

uint32_t FREE_BLOCKS::largest() const
{
    return static_cast<uint32_t>(*std::max_element(m_levels[m_root], m_levels[m_root] + FAN)) / UNIT * UNIT;
}
