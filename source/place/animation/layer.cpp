#include "animation/layer.h"

#include <algorithm>
#include <cmath>
#include <utility>

#include "animation/anim.h"
#include "base/debug/debug.h"

// ---- Requests -------------------------------------------------------------------------------------------------------

bool ANIM_LAYER::Play(int32_t animation, const ANIM_PLAY& how)
{
    // Any request, even a refused one, ends what the old animation's flags do.
    if (m_overlay < 0)
        m_current.flags = m_next.flags = ANIM_DB_STANCE_BENT;
    if (m_overlay == 0)
        m_owner.SetFlag(ANIM_HOLDS_OVERLAY, how.flags & ANIM_PLAY_HOLD);
    if (how.flags & ANIM_PLAY_RESTART)
        return Restart(animation, how);
    if (how.flags & ANIM_PLAY_CLEAR_QUEUE)
        m_waiting = 0;
    const bool isThere = m_waiting
                             ? animation == m_queue[m_waiting - 1].animation
                             : animation == m_next.animation || (animation == m_current.animation && !IsFinished());
    if (isThere && !(how.flags & ANIM_PLAY_FORCE))
        return false;
    return Push(animation, how);
}

bool ANIM_LAYER::Restart(int32_t animation, const ANIM_PLAY& how)
{
    m_waiting = 0;
    if (how.flags & ANIM_PLAY_UNLESS_PLAYING && m_overlay < 0) {
        FinishBlend();
        if (animation == m_current.animation && !IsFinished())
            return false;
    }
    FinishAndClearWait();
    return Push(animation, how);
}

/// When too many wait, the oldest is dropped.
bool ANIM_LAYER::Push(int32_t animation, const ANIM_PLAY& how)
{
    constexpr float LONGEST_FRAME = 1 / 30.0f;
    if (m_waiting == QUEUE_SIZE)
        m_queue[0] = m_queue[--m_waiting];
    m_queue[m_waiting++] = {animation, how,
                            how.blendSeconds / std::max(anm_System::Instance()->frameTime, LONGEST_FRAME)};
    return true;
}

void ANIM_LAYER::FinishBlend()
{
    if (!m_next.player)
        return;
    m_current = m_next;
    m_next = {};
    m_holdTimer = -1;
    m_isPair = false;
}

void ANIM_LAYER::FinishAndClearWait()
{
    FinishBlend();
    m_current.flags &= ~ANIM_DB_WAIT;
}

void ANIM_LAYER::Stop()
{
    FinishBlend();
    m_current = {};
}

// ---- What plays -----------------------------------------------------------------------------------------------------

anm_Node* ANIM_LAYER::GetNode()
{
    return m_next.player ? static_cast<anm_Node*>(&m_blend) : m_current.player;
}

void ANIM_LAYER::SetSpeed(float speed)
{
    if (anm_Node* node = GetNode())
        node->SetRate(speed * anm_Player::RATE);
}

float ANIM_LAYER::GetRate() const
{
    const PART& part = m_next.player ? m_next : m_current;
    return part.player ? part.player->rate : 0;
}

/// A running blend goes on meanwhile.
void ANIM_LAYER::SetFrame(float frame)
{
    for (const PART* part : {&m_current, &m_next})
        if (part->player)
            part->player->SetTime(frame);
}

float ANIM_LAYER::GetFrame() const
{
    const PART& part = m_next.player ? m_next : m_current;
    return part.player ? part.player->GetTime() : 0;
}

// ---- The step -------------------------------------------------------------------------------------------------------

void ANIM_LAYER::Update(float seconds)
{
    if (m_holdTimer >= 0)
        m_holdTimer -= seconds;
    m_orientation = FindOrientation(seconds);
    FollowFrame();
    if (m_isPair) {
        m_blend.control.weight = firstShare;
        return;
    }
    const bool isAwaited = m_current.flags & ANIM_DB_WAIT && m_current.player && !m_current.player->IsEnding();
    constexpr int32_t FIRST_ANIMATION = 11;  // bind poses lie before it
    if (m_waiting && !m_next.player && !isAwaited)
        if (const REQUEST request = TakeRequest(); request.animation >= FIRST_ANIMATION)
            Start(request);
    EndOverlay();
}

void ANIM_LAYER::StartFirst()
{
    if (m_waiting)
        Start(TakeRequest());
}

ANIM_LAYER::REQUEST ANIM_LAYER::TakeRequest()
{
    const REQUEST request = m_queue[0];
    m_queue[0] = m_queue[1];
    --m_waiting;
    return request;
}

/// In a blend the heading takes the shorter way round, and for some animations both swing out and back.
VEC3 ANIM_LAYER::FindOrientation(float seconds) const
{
    if (!m_current.player || !m_next.player)
        return m_current.player ? m_current.player->vector : VEC3{};
    VEC3 from = m_current.player->vector, to = m_next.player->vector;
    const anm_BlendControl& control = m_blend.control;
    const auto mix = [this](float start, float end, float share) {
        if (m_current.player->value)
            share = share < 0.5f ? 2 * share : 2 - 2 * share;
        return start == end ? start : (start - end) * share + end;
    };
    if (std::fabs(from.z - to.z) > 180)
        (std::fabs(from.z + 360 - to.z) <= 180 ? from.z : to.z) += 360;
    const float ahead = (control.duration - (control.remaining - 2 * seconds)) * control.weightRate;
    return {mix(from.x, to.x, control.weight), 0,
            std::fmod(mix(from.z, to.z, control.weightRate < 0 ? ahead + 1 : ahead), 360.0f)};
}

void ANIM_LAYER::EndBlend()
{
    if (m_next.player && !m_isPair && m_blend.control.isFinished)
        FinishBlend();
}

void ANIM_LAYER::Start(const REQUEST& request)
{
    const ANIM_DB_ENTRY* entry = ANIM_DB_getEntry(request.animation);
    if (!entry || !entry->file) {
        DEBUG_printf("ANIM:WARNING: Animation %d being ignored\n", request.animation);
        return;
    }
    m_blendFrames = request.blendFrames;
    m_holdTimer = request.how.holdSeconds;
    const PART started = Prepare(request.animation, request.how.startFrame);
    if (!m_current.player || entry->flags & ANIM_DB_CRIBS || !(m_blendFrames > 0)) {
        m_current = started;
        return;
    }
    m_next = started;
    m_blend.Init(*m_current.player, *m_next.player,
                 {1 - request.how.startShare, 1 - request.how.endShare, m_blendFrames});
}

/// Sets up the player that is free.
ANIM_LAYER::PART ANIM_LAYER::Prepare(int32_t animation, float startFrame)
{
    const ANIM_DB_ENTRY& entry = *ANIM_DB_getEntry(animation);
    anm_Player& player = m_players[m_current.player == &m_players[0] ? 1 : 0];
    player.Init(entry.file, m_owner.GetSkeleton());
    if (entry.flags & ANIM_DB_LOOP)
        player.SetFlags(ANM_LOOPS);
    player.rate = entry.speed * anm_Player::RATE;
    player.vector = entry.orientation;
    player.value = entry.orientationMode;
    if (entry.flags & (ANIM_DB_ANGLE_HALT | ANIM_DB_FRAME_HALT)) {
        startFrame = m_shownFrame = targetFrame;
        player.Pause();
    }
    player.SetTime(startFrame);
    return {animation, entry.flags, &player};
}

void ANIM_LAYER::SetBlendPair(int32_t first, int32_t second, float blendFrames)
{
    const auto isThere = [](int32_t animation) {
        const ANIM_DB_ENTRY* entry = ANIM_DB_getEntry(animation);
        return entry && entry->file;
    };
    if (!isThere(first) || !isThere(second)) {
        DEBUG_printf("ANIM:WARNING: Animation %d being ignored\n", isThere(first) ? second : first);
        return;
    }
    if (!m_owner.GetSkeleton())
        return;  // he never moved yet
    if (!m_isPair) {
        Stop();
        m_current = Prepare(first, 0);
        m_next = Prepare(second, 0);
    }
    if (m_current.animation == second || m_next.animation == first)
        std::swap(m_current, m_next);
    if (m_current.animation != first) {
        std::swap(m_current, m_next);
        m_next = Prepare(first, 0);
        std::swap(m_current, m_next);
    }
    if (m_next.animation != second)
        m_next = Prepare(second, 0);
    m_isPair = true;
    m_blendFrames = blendFrames;
    m_blend.Init(*m_current.player, *m_next.player, {firstShare, firstShare, 0});
    m_blend.Pause();
}

/// Shows the target frame, on the shorter way round.
void ANIM_LAYER::FollowFrame()
{
    if (!m_current.player || m_shownFrame == targetFrame)
        return;
    const float length = m_current.player->file->GetLength();
    const auto wrap = [&](float frame) {
        if (frame == length)
            return frame;  // its end is no beginning
        const float rest = std::fmod(frame, length);
        return rest < 0 ? rest + length : rest;
    };
    targetFrame = wrap(targetFrame);
    if (followsFrame) {
        const float ahead = wrap(targetFrame - m_shownFrame);
        m_shownFrame = wrap(m_shownFrame + (ahead > length / 2 ? ahead - length : ahead) * 0.5f);
    } else {
        m_shownFrame = targetFrame;
    }
    for (const PART* part : {&m_current, &m_next})
        if (part->player && part->player->flags & ANM_PAUSED)
            part->player->SetTime(m_shownFrame);
}

/// The base layer keeps its last animation, an overlay lets it go.
void ANIM_LAYER::EndOverlay()
{
    const bool isHeld = m_overlay < 0 || (m_overlay == 0 && m_owner.flags & ANIM_HOLDS_OVERLAY);
    if (!isHeld && !m_next.player && m_holdTimer < 0 && m_current.player && m_current.player->IsEnding())
        m_current = {};
}
