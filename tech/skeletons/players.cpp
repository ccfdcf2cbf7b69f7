/*
 * Plays animation files and mixes their poses into one work area. Advancing runs down the tree:
 * players move their frame, and a pair moves its share after its nodes. Evaluating runs down it
 * again: a pair lets its second node write straight into the caller's area and mixes the first one
 * over that. The masks in the area tell which bones have a value already, and so whether a new one
 * is mixed in or taken whole. An inner pair must be joined before the pair that holds it.
 */
#include "skeletons/players.h"

#include <algorithm>
#include <cmath>

#include "base/debug/debug.h"

// ---- Players --------------------------------------------------------------------------------------------------------

void anm_Player::Init(const anm_FileController* itsFile, anm_Skeleton* itsSkeleton)
{
    *this = {};
    if (!DEBUG_expect(itsFile && itsSkeleton, "file && skeleton", "Invalid inputs, probable cause is animation not loaded"))
        return;
    file = itsFile;
    skeleton = itsSkeleton;
    FindEnd();
    if (!file->HasBoneMaps()) {
        DEBUG_printf("ANIM:WARNING: Animation bones have not been mapped to skeleton\n");
        DEBUG_halt();
    }
}

/// Loops go on to the length, where they begin again; others stop on their last frame.
void anm_Player::FindEnd()
{
    // A file of 30 frames ends at 30 when it loops and at 29 when it doesn't; a single frame that
    // doesn't loop ends at 0.
    m_endTime = file ? std::max(file->GetLength() - (flags & ANM_LOOPS ? 0.0f : 1.0f), 0.0f) : 0;
}

void anm_Player::SetFlags(uint32_t bits)
{
    flags |= bits;
    FindEnd();
}

void anm_Player::ClearFlags(uint32_t bits)
{
    flags &= ~bits;
    FindEnd();
}

void anm_Player::Advance()
{
    // A paused player goes through SetTime as well: its previous time catches up and the marks of
    // a wrap are cleared, so the last step isn't reported again.
    SetTime(m_time + (flags & ANM_PAUSED ? 0 : anm_System::Instance()->frameTime * rate));
}

void anm_Player::SetTime(float frame)
{
    m_previousTime = m_time;
    m_time = frame;
    Wrap();
}

void anm_Player::Wrap()
{
    flags &= ~(ANM_WENT_BACK | ANM_WENT_ROUND);
    if (m_time >= 0 && m_time < m_endTime)
        return;
    // An end of 0 has to be caught here, since fmod by 0 gives no number.
    if (!(flags & ANM_LOOPS) || m_endTime == 0) {
        m_time = m_time > 0 ? m_endTime : 0;
        return;
    }
    flags |= m_time < 0 ? ANM_WENT_BACK : ANM_WENT_ROUND;
    // With an end of 30, 31.5 becomes 1.5, while -2 stays -2 here and becomes 28 below. Several
    // laps in one step count as one.
    m_time = std::fmod(m_time, m_endTime);
    if (m_time < 0)
        m_time += m_endTime;
}

bool anm_Player::IsEnding() const
{
    const float step = flags & ANM_PAUSED ? 0 : anm_System::Instance()->frameTime * rate;
    return m_endTime <= m_time + step;
}

anm_MOMENT anm_Player::GetMoment() const
{
    return {.time = m_time,
            .previousTime = m_previousTime,
            .loops = (flags & ANM_LOOPS) != 0,
            .cycles = flags & ANM_WENT_ROUND  ? 1
                      : flags & ANM_WENT_BACK ? -1
                                              : 0,
            .rootBone = skeleton->rootBone,
            .rootFlags = skeleton->rootMotion.flags};
}

void anm_Player::Evaluate(anm_WorkArea& area)
{
    const anm_MOMENT moment = GetMoment();
    area.rotationMask |= file->EvaluateRotations(moment, area.rotations);
    uint32_t bones = 0;
    for (const anm_FileBone& bone : file->GetBones())
        bones |= 1u << bone.bone;
    // Bones of this file lose a translation that was there before, even where the file gives none;
    // earlier rotations stay.
    area.translationMask = (area.translationMask & ~bones) | file->EvaluateTranslations(moment, area.translations);
    // A player shows no scale keys; blends do.
    if (file->HasTrack(ANM_SCALES)) {
        for (const anm_FileBone& bone : file->GetBones())
            area.scales[bone.bone] = {1, 1, 1};
        area.scaleMask |= bones;
    }
    skeleton->events |= file->CollectEvents(m_time, m_previousTime);
}

// ---- Blend controls -------------------------------------------------------------------------------------------------

anm_BlendControl::anm_BlendControl(float start, float end, float frames)
    : duration(frames),
      remaining(frames),
      weight(start),
      weightRate(frames > 0 ? (end - start) / frames : 0),
      isRunning(true)
{
}

void anm_BlendControl::Update(float rate, float seconds)
{
    if (!isRunning || !(remaining > 0))
        return;
    // From a figure that stands still the blend takes its time all the same.
    remaining -= std::min((rate > 0 ? rate : anm_Player::RATE) * seconds, remaining);
    // Of 10 frames, 0.1 seconds at a rate of 30 take 3: a rising weight is then 0.3, a falling one
    // 1 - 0.3 = 0.7. The start isn't kept, only the sign of the rate tells it, so a blend has to
    // run between 0 and 1.
    weight = (duration - remaining) * weightRate + (weightRate < 0 ? 1.0f : 0.0f);
    if (remaining > 0)
        return;
    isFinished = true;
    isRunning = false;
}

void anm_BlendControl::SetTime(float frame)
{
    // The upper bound may not lie below the lower one, hence the max. Frame 4 of 10 leaves 6 and a
    // weight of 0.4; frame 12 leaves 0 and ends the blend.
    remaining = std::clamp(duration - frame, 0.0f, std::max(duration, 0.0f));
    weightRate = duration > 0 ? 1 / duration : 0;
    weight = duration > 0 ? (duration - remaining) * weightRate : 1;
    if (remaining > 0)
        return;
    isFinished = true;
    isRunning = false;
}

// ---- Pairs ----------------------------------------------------------------------------------------------------------

void anm_Pair::Join(anm_Node& first, anm_Node& second)
{
    DEBUG_expect(first.skeleton == second.skeleton, "playerA->GetSkeleton()==playerB->GetSkeleton()",
                 "anm_Blend: players must belong to the same skeleton");
    skeleton = first.skeleton;
    parent = nullptr;
    a = &first;
    b = &second;
    first.parent = second.parent = this;
}

void anm_Pair::Detach(const anm_Node* node)
{
    for (anm_Node** place : {&a, &b}) {
        // An empty place would match a null node and then be followed, so null is turned away
        // first.
        if (node && *place == node) {
            (*place)->parent = nullptr;
            *place = nullptr;
        }
    }
}

const anm_Player* anm_Pair::GetPlayer() const
{
    // The second node leads only when the first place is empty. A first node that has no player
    // gives null, whatever the second holds.
    const anm_Node* const leader = a ? a : b;
    return leader ? leader->GetPlayer() : nullptr;
}

void anm_Pair::Advance()
{
    for (anm_Node* node : {a, b})
        if (node)
            node->Advance();
    if (const anm_Player* player = GetPlayer())
        control.Update(player->rate, anm_System::Instance()->frameTime);
}

void anm_Pair::SetTime(float frame)
{
    for (anm_Node* node : {a, b})
        if (node)
            node->SetTime(frame);
    control.SetTime(frame);
}

void anm_Pair::SetRate(float framesPerSecond)
{
    for (anm_Node* node : {a, b})
        if (node)
            node->SetRate(framesPerSecond);
}

void anm_Pair::Pause()
{
    for (anm_Node* node : {a, b})
        if (node)
            node->Pause();
}

void anm_Pair::Resume()
{
    for (anm_Node* node : {a, b})
        if (node)
            node->Resume();
}

// ---- Mixing ---------------------------------------------------------------------------------------------------------

namespace {

/// Each bone of `area` takes its share of the new values. What it doesn't have yet, it takes whole.
void mix(anm_WorkArea& area, const anm_WorkArea& added, const float* shares)
{
    for (int32_t bone = 0; bone < ANIM_MAX_BONES; ++bone) {
        const uint32_t bit = 1u << bone;
        const float share = shares[bone];
        if (added.rotationMask & bit) {
            if (share >= 1 || !(area.rotationMask & bit))
                area.rotations[bone] = added.rotations[bone];
            else if (share > 0)
                QUAT_slerp(&added.rotations[bone], &area.rotations[bone], &area.rotations[bone], share);
        }
        const auto mixVector = [&](VEC3& value, const VEC3& other, uint32_t mask) {
            value = mask & bit ? value + (other - value) * share : other;
        };
        if (added.translationMask & bit)
            mixVector(area.translations[bone], added.translations[bone], area.translationMask);
        if (added.scaleMask & bit)
            mixVector(area.scales[bone], added.scales[bone], area.scaleMask);
    }
    // The masks are joined after the loop, because its tests ask what the area had before.
    area.rotationMask |= added.rotationMask;
    area.translationMask |= added.translationMask;
    area.scaleMask |= added.scaleMask;
}

}  // namespace

void anm_Blend::Init(anm_Player& first, anm_Node& second, const anm_BlendControl& itsControl)
{
    Join(first, second);
    control = itsControl;
}

void anm_Blend::Evaluate(anm_WorkArea& area)
{
    // When the second node is missing, the area is still empty, so the first one's bones are taken
    // whole whatever the weight.
    if (b)
        b->Evaluate(area);
    if (!a)
        return;
    anm_WorkArea own;
    a->Evaluate(own);
    const anm_Player& player = *a->GetPlayer();
    // The file's own scale keys replace the ones that the player has just written.
    own.scaleMask = player.file->EvaluateScales(player.GetMoment(), own.scales);
    float shares[ANIM_MAX_BONES];
    std::ranges::fill(shares, control.weight);
    mix(area, own, shares);
}

void anm_MappedOverlay::Init(anm_Node& primary, anm_Node& overlay, const anm_BlendControl& itsControl,
                             const float* itsMap)
{
    Join(primary, overlay);
    control = itsControl;
    // Only the pointer is kept: the map must last as long as the overlay is evaluated, and have
    // ANIM_MAX_BONES entries even for a smaller skeleton.
    map = itsMap;
}

void anm_MappedOverlay::Evaluate(anm_WorkArea& area)
{
    if (b)
        b->Evaluate(area);
    if (!a)
        return;
    anm_WorkArea own;
    a->Evaluate(own);
    float shares[ANIM_MAX_BONES];
    // The weight is the primary's share, and the map limits what the overlay gets of the rest.
    // With a weight of 0.25, a map value of 0.5 leaves the primary 1 - 0.75 * 0.5 = 0.625, and 0
    // leaves it the whole bone. A bone that the primary doesn't set stays the overlay's.
    for (int32_t bone = 0; bone < ANIM_MAX_BONES; ++bone)
        shares[bone] = 1 - (1 - control.weight) * map[bone];
    mix(area, own, shares);
}
