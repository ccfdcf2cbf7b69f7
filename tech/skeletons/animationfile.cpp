/*
 * Samples the keys of an animation at a given time, for all bones it moves, and gathers the events
 * passed since the previous time. Each Evaluate method walks the bones, skips those without keys,
 * writes results at the skeleton's bone numbers and returns a mask of the entries it wrote. Timed
 * keys go through FindStep, which picks two keys and a share between them; packed rotations use
 * the time itself as an index. For the root bone, the result can be the change since the previous
 * time.
 */
#include "skeletons/animationfile.h"

#include <algorithm>

#include "base/debug/debug.h"

constexpr uint32_t ROTATION_KEY_SIZE = 8, VECTOR_KEY_SIZE = 16, EVENT_SIZE = 8;

bool anm_FileController::CheckBoneMaps(const char* name) const
{
    if (!m_hasMaps)
        DEBUG_printf("%s: ANIM:WARNING: Animation bones have not been mapped to skeleton\n", name);
    return m_hasMaps;
}

// A bone that the file does not move gives -1 too, just like one without a parent.
int32_t anm_FileController::GetParentBone(int32_t bone) const
{
    const auto place = std::ranges::find(GetBones(), bone, &anm_FileBone::bone);
    return place == GetBones().end() ? -1 : place->parent;
}

// ---- Between two keys -----------------------------------------------------------------------------------------------

/// A loop goes on from its last key to the first one of the next cycle.
struct anm_FileController::STEP {
    uint32_t from, to;
    float share = 0;                   ///< Of the second key.
    float fromCycle = 0, toCycle = 0;  ///< Relative to the cycle that the time is in.
};

// Finds the last key that is not later than the time, by halving; this needs times that never fall
// and at least one key, which the callers make sure of. The search may stop one key too late,
// which the step back after it corrects, to -1 when the time is before the first key.
anm_FileController::STEP anm_FileController::FindStep(const anm_KEYS& keys, uint32_t keySize, float time,
                                                      bool loops) const
{
    const auto timeOf = [&](int32_t key) {
        return Read<float>(keys.offset + uint64_t{keySize} * static_cast<uint32_t>(key));
    };
    const auto last = static_cast<int32_t>(keys.count) - 1;
    int32_t key = 0;
    for (int32_t low = 0, high = last; low <= high;) {
        key = (low + high) / 2;
        if (time == timeOf(key))
            break;
        if (time < timeOf(key))
            high = key - 1;
        else
            low = key + 1;
    }
    if (time < timeOf(key))
        --key;
    // Nothing to mix: the share stays 0, for which the callers never read the second key.
    if (last == 0 || (!loops && (key < 0 || key == last)))
        return {.from = static_cast<uint32_t>(std::max(key, 0)), .to = 0};

    // With length 30 and keys at 2, 10 and 26, time 29 lies in the gap from 26 to 2 + 30 = 32:
    // share 3 / 6, cycles 0 and 1. Time 1 lies in the gap before: it becomes 31, share 5 / 6,
    // cycles -1 and 0.
    const float cycle = key < 0 ? -1 : 0;
    if (key < 0) {
        key = last;
        time += m_length;
    }
    const bool isGap = key == last;
    const int32_t next = isGap ? 0 : key + 1;
    const float interval = isGap ? timeOf(0) + m_length - timeOf(key) : timeOf(next) - timeOf(key);
    STEP step = {.from = static_cast<uint32_t>(key),
                 .to = static_cast<uint32_t>(next),
                 .fromCycle = cycle,
                 .toCycle = cycle + (isGap ? 1.0f : 0.0f)};
    // Keys may share a time, and a last key at the full length meets a first one at 0. The share
    // then stays 0 instead of dividing by zero.
    if (interval > 0)
        step.share = (time - timeOf(key)) / interval;
    return step;
}

VEC3 anm_FileController::GetVector(const anm_KEYS& keys, float time, bool loops, const VEC3& cycle) const
{
    const STEP step = FindStep(keys, VECTOR_KEY_SIZE, time, loops);
    const auto valueOf = [&](uint32_t key) {
        return Read<VEC3>(keys.offset + uint64_t{VECTOR_KEY_SIZE} * key + sizeof(float));
    };
    // The cycle offset keeps a walking root from sliding back in the gap: with 100 a cycle, a last
    // key at 90 and a first at 0, it goes from 90 to 100.
    const VEC3 from = valueOf(step.from) + cycle * step.fromCycle;
    if (step.share == 0)
        return from;
    return from + (valueOf(step.to) + cycle * step.toCycle - from) * step.share;
}

QUAT anm_FileController::GetRotation(const anm_FileBone& bone, float time, bool loops) const
{
    if (m_packedKeySize)
        return GetPackedRotation(bone, time, loops);
    const STEP step = FindStep(bone.rotations, ROTATION_KEY_SIZE, time, loops);
    const auto valueOf = [&](uint32_t key) { return Read<QUAT>(bone.quaternions + uint64_t{sizeof(QUAT)} * key); };
    QUAT rotation = valueOf(step.from);
    if (step.share != 0) {
        const QUAT next = valueOf(step.to);
        QUAT_slerp(&next, &rotation, &rotation, step.share);
    }
    return rotation;
}

// ---- Packed rotations: a key a frame --------------------------------------------------------------------------------

QUAT anm_FileController::GetPackedKey(const anm_FileBone& bone, uint32_t frame) const
{
    struct WORDS {
        int16_t x, y, z, w;
    };
    struct BYTES {
        int8_t x, y, z, w;
    };
    const uint64_t offset = bone.rotations.offset + uint64_t{frame} * m_packedKeySize;
    const auto unpack = [](const auto& key, float scale) {
        QUAT rotation = {static_cast<float>(key.x) * scale, static_cast<float>(key.y) * scale,
                         static_cast<float>(key.z) * scale, static_cast<float>(key.w) * scale};
        // Rounding to whole steps changes the length: two components of 90 / 127 give about 1.002
        // instead of 1.
        QUAT_normalise(&rotation);
        return rotation;
    };
    return m_packedKeySize == sizeof(WORDS) ? unpack(Read<WORDS>(offset), 1 / 32767.0f)
                                            : unpack(Read<BYTES>(offset), 1 / 127.0f);
}

QUAT anm_FileController::GetPackedRotation(const anm_FileBone& bone, float time, bool loops) const
{
    const uint32_t last = bone.rotations.count - 1;
    // Negative times must not reach the cast to unsigned, and late ones stop at the last key. With
    // 30 keys, time 29.25 gives frame 29 and share 0.25, which mixes in key 0 in a loop and is
    // ignored otherwise.
    const uint32_t frame = time > 0 ? static_cast<uint32_t>(std::min(time, static_cast<float>(last))) : 0;
    const float share = std::clamp(time - static_cast<float>(frame), 0.0f, 1.0f);
    QUAT rotation = GetPackedKey(bone, frame);
    if (share > 0 && (frame < last || loops)) {
        const QUAT next = GetPackedKey(bone, frame < last ? frame + 1 : 0);
        QUAT_slerp(&next, &rotation, &rotation, share);
    }
    return rotation;
}

// ---- All bones at once ----------------------------------------------------------------------------------------------

namespace {

/// Whether the skeleton wants to know what the bone did since the previous time.
bool isRootChange(const anm_MOMENT& moment, const anm_FileBone& bone, anm_ROOT_FLAG track)
{
    const uint32_t flags = ANM_ROOT_CHANGES | track;
    return bone.bone == moment.rootBone && (moment.rootFlags & flags) == flags;
}

}  // namespace

uint32_t anm_FileController::EvaluateRotations(const anm_MOMENT& moment, QUAT* rotations) const
{
    uint32_t mask = 0;
    for (const anm_FileBone& bone : GetBones()) {
        if (bone.rotations.count == 0)
            continue;
        QUAT& rotation = rotations[bone.bone];
        rotation = GetRotation(bone, moment.time, moment.loops);
        if (isRootChange(moment, bone, ANM_ROOT_ROTATION)) {
            const QUAT previous = GetRotation(bone, moment.previousTime, moment.loops);
            QUAT_mulInverse(&previous, &rotation);
        }
        // A bit for each bone number, so these must stay below 32; the other tracks do the same.
        mask |= 1u << bone.bone;
    }
    return mask;
}

uint32_t anm_FileController::EvaluateTranslations(const anm_MOMENT& moment, VEC3* translations) const
{
    uint32_t mask = 0;
    for (const anm_FileBone& bone : GetBones()) {
        if (bone.translations.count == 0)
            continue;
        const bool isRoot = isRootChange(moment, bone, ANM_ROOT_TRANSLATION);
        const VEC3 cycle = isRoot ? reference : VEC3{};
        VEC3& translation = translations[bone.bone];
        translation = GetVector(bone.translations, moment.time, moment.loops, cycle);
        if (isRoot) {
            const VEC3 previous = GetVector(bone.translations, moment.previousTime, moment.loops, cycle);
            // With 100 a cycle, going from x = 93 over the end to x = 7 gives 7 + 100 - 93 = 14.
            // The previous z is not taken off, so the height stays a position while x and y become
            // a change.
            translation += reference * static_cast<float>(moment.cycles) - VEC3{previous.x, previous.y, 0};
        }
        mask |= 1u << bone.bone;
    }
    return mask;
}

uint32_t anm_FileController::EvaluateScales(const anm_MOMENT& moment, VEC3* scales) const
{
    uint32_t mask = 0;
    for (const anm_FileBone& bone : GetBones()) {
        if (bone.scales.count == 0)
            continue;
        scales[bone.bone] = GetVector(bone.scales, moment.time, moment.loops, {});
        mask |= 1u << bone.bone;
    }
    return mask;
}

uint32_t anm_FileController::CollectEvents(float time, float previousTime) const
{
    uint32_t events = 0;
    for (uint32_t event = 0; event < m_events.count; ++event) {
        const uint64_t offset = m_events.offset + uint64_t{event} * EVENT_SIZE;
        const float at = Read<float>(offset);
        const bool isBehind = at > previousTime, isReached = at <= time;
        // A time smaller than the previous one counts as having passed the end: from 28 to 2,
        // events at 29 and 1 are collected, one at 10 is not. The previous time itself is
        // excluded, so that calls that follow each other report no event twice; an event at 0
        // needs a previous time below 0.
        if (time < previousTime ? isBehind || isReached : isBehind && isReached)
            events |= Read<uint32_t>(offset + sizeof(float));
    }
    return events;
}
