/*
 * Adds a stretch of PCM frames to stereo floats, at any rate and with a gain that changes from
 * frame to frame. Each output frame is a weighted mean of two neighbouring frames in memory,
 * chosen by the whole part of the position and weighted by its fraction. RUN_getMixer picks a mix
 * for the format; for 16 bits it works in pairs with SSE2 and leaves an odd frame to mixOne. Both
 * ways keep position and gain in RUN, so one can go on where the other ended.
 */
#include "run.h"

#include <cstring>
#include <emmintrin.h>

namespace {

// Between two samples there are as many places as the product of weight and sample leaves room for in 32 bits.
constexpr int PLACE_BITS = 14;
// Weights go up to PLACES itself and must fit the signed 16 bits of _mm_madd_epi16: 16384 does,
// 32768 would not.
constexpr int32_t PLACES = 1 << PLACE_BITS;
constexpr float SCALE = 1.f / (32768.f * PLACES);

int32_t toInt16(int16_t sample)
{
    return sample;
}
int32_t toInt16(uint8_t sample)
{
    // Unsigned 8-bit samples are silent at 128: 0 becomes -32768, and 255 becomes 32512.
    return (sample - 128) * 256;
}

template<class Sample, int CHANNELS>
void mixOne(RUN& run, float* samples)
{
    const auto* const at = reinterpret_cast<const Sample*>(run.memory) + (run.position >> 32) * CHANNELS;
    // The cast drops the whole frames. At position 1.5 the place is 8192, so samples of 100 and
    // 300 are heard as 200.
    const auto place = static_cast<int32_t>(static_cast<uint32_t>(run.position) >> (32 - PLACE_BITS));
    const auto heard = [&](int channel) {
        const int32_t sample = toInt16(at[channel]) * (PLACES - place) + toInt16(at[channel + CHANNELS]) * place;
        return static_cast<float>(sample) * SCALE;
    };
    samples[0] += heard(0) * run.gain.left;
    // With one channel this is channel 0 again, so mono reaches both sides.
    samples[1] += heard(CHANNELS - 1) * run.gain.right;
    run.gain.left += run.change.left;
    run.gain.right += run.change.right;
    run.position += run.step;
}

/// Each 32 bits: a sample, and the one a frame later.
template<int CHANNELS>
__m128i loadPairs(const int16_t* memory, uint64_t first, uint64_t second)
{
    if constexpr (CHANNELS == 1) {
        int32_t a, b;
        // Copied, because a pair may begin at an odd sample, where a 32-bit read would not be
        // aligned.
        memcpy(&a, memory + (first >> 32), sizeof a);
        memcpy(&b, memory + (second >> 32), sizeof b);
        const __m128i pairs = _mm_unpacklo_epi32(_mm_cvtsi32_si128(a), _mm_cvtsi32_si128(b));
        // From a, b to a, a, b, b: each mono pair serves left and right.
        return _mm_unpacklo_epi32(pairs, pairs);
    } else {
        const __m128i a = _mm_loadl_epi64(reinterpret_cast<const __m128i*>(memory + (first >> 32) * 2));
        const __m128i b = _mm_loadl_epi64(reinterpret_cast<const __m128i*>(memory + (second >> 32) * 2));
        constexpr int SWAP_MIDDLE = _MM_SHUFFLE(3, 1, 2, 0);
        // Each frame pair L0 R0 L1 R1 becomes L0 L1 R0 R1, so that each channel has its neighbours
        // side by side.
        return _mm_shufflehi_epi16(_mm_shufflelo_epi16(_mm_unpacklo_epi64(a, b), SWAP_MIDDLE), SWAP_MIDDLE);
    }
}

/// Two frames at a time, left and right beside each other.
template<int CHANNELS>
void mixTwos(RUN& run, float* samples, uint32_t frames)
{
    const auto* const memory = reinterpret_cast<const int16_t*>(run.memory);
    const __m128 scale = _mm_set1_ps(SCALE);
    const __m128 one = _mm_setr_ps(run.change.left, run.change.right, run.change.left, run.change.right);
    // Each lane moves on by two frames at a time. The scale is folded into the gains to save a
    // multiplication in the loop.
    const __m128 change = _mm_mul_ps(_mm_add_ps(one, one), scale);
    __m128 gain = _mm_mul_ps(
        _mm_setr_ps(run.gain.left, run.gain.right, run.gain.left + run.change.left, run.gain.right + run.change.right),
        scale);
    uint64_t position = run.position;
    const auto step = static_cast<uint32_t>(run.step);  // unsigned: whole frames may overflow here
    const auto low = static_cast<uint32_t>(position);
    __m128i parts = _mm_setr_epi32(low, low, low + step, low + step);
    const __m128i partStep = _mm_set1_epi32(2 * step);
    for (const float* const end = samples + 2 * frames; samples < end; samples += 4) {
        const __m128i place = _mm_srli_epi32(parts, 32 - PLACE_BITS);
        // The later sample lies in the upper half, so its weight, the place, goes there too; the
        // lower half gets the rest of PLACES.
        const __m128i weights = _mm_or_si128(_mm_slli_epi32(place, 16), _mm_sub_epi32(_mm_set1_epi32(PLACES), place));
        const __m128i heard = _mm_madd_epi16(loadPairs<CHANNELS>(memory, position, position + run.step), weights);
        _mm_storeu_ps(samples, _mm_add_ps(_mm_loadu_ps(samples), _mm_mul_ps(_mm_cvtepi32_ps(heard), gain)));
        gain = _mm_add_ps(gain, change);
        parts = _mm_add_epi32(parts, partStep);
        position += 2 * run.step;
    }
    run.position = position;
    // Reckoned from the run, because the lanes of gain carry the scale.
    run.gain.left += run.change.left * static_cast<float>(frames);
    run.gain.right += run.change.right * static_cast<float>(frames);
}

template<class Sample, int CHANNELS>
void mix(RUN& run, float* samples, uint32_t frames)
{
    if constexpr (sizeof(Sample) == sizeof(int16_t)) {
        // Of 7 frames, 6 go in pairs and the last through mixOne.
        const uint32_t even = frames & ~1u;
        mixTwos<CHANNELS>(run, samples, even);
        samples += 2 * even;
        frames -= even;
    }
    for (; frames > 0; --frames, samples += 2)
        mixOne<Sample, CHANNELS>(run, samples);
}

}  // namespace

RUN_MIXER RUN_getMixer(int channels, int bits)
{
    if (bits == 8)
        return channels == 1 ? mix<uint8_t, 1> : mix<uint8_t, 2>;
    return channels == 1 ? mix<int16_t, 1> : mix<int16_t, 2>;
}
