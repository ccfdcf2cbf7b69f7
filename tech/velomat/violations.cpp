#include "velomat/violations.h"
#include <algorithm>
#include <bit>

int VIOLATIONS::Add(FLOAT4 value)
{
    if (m_count % GROUP == 0)
        std::fill_n(m_elements + m_count, GROUP, ZERO);
    Set(m_count, value);
    return m_count++;
}

/// A bit for each number of a group that equals the value. Without branches, which no processor could foresee here.
static uint32_t FindEqual(const FLOAT4* group, FLOAT4 value)
{
    const auto pair = [&](int i) {
        return _mm_packs_epi32(__m128i(group[i] == value), __m128i(group[i + 1] == value));
    };
    const __m128i low = _mm_packs_epi16(pair(0), pair(2)), high = _mm_packs_epi16(pair(4), pair(6));
    return uint32_t(_mm_movemask_epi8(low)) | uint32_t(_mm_movemask_epi8(high)) << 16;
}

int VIOLATIONS::FindWorst()
{
    FLOAT4 most = All(SMALL);
    for (unsigned group = 0; group * GROUP < unsigned(m_count); group++) {
        if (m_hasChanged[group]) {
            const FLOAT4* const elements = m_elements + group * GROUP;
            FLOAT4 largest = ZERO;
#pragma GCC unroll 8
            for (unsigned i = 0; i < GROUP; i++)
                largest = _mm_max_ps(elements[i], largest);  // In this order a NaN is passed over.
            m_largest[group] = largest;
            m_hasChanged[group] = false;
        }
        most = _mm_max_ps(m_largest[group], most);
    }
    most = _mm_max_ps(most, _mm_shuffle_ps(most, most, _MM_SHUFFLE(1, 0, 3, 2)));
    most = _mm_max_ps(most, _mm_shuffle_ps(most, most, _MM_SHUFFLE(2, 3, 0, 1)));
    if (most[0] <= SMALL)
        return -1;

    int group = 0;
    while (!_mm_movemask_ps(_mm_cmpeq_ps(m_largest[group], most)))
        group++;
    return 4 * GROUP * group + std::countr_zero(FindEqual(m_elements + group * GROUP, most));
}
