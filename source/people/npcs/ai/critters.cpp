// How dogs and alligators hunt: they come near, under water if they can, and bite.
#include <algorithm>
#include <cmath>
#include <utility>

#include "animation/anim.h"
#include "animation/database.h"
#include "developer/gameconsole.h"
#include "npcs/ai/brain.h"
#include "npcs/npc.h"
#include "player/player.h"
#include "world/heading.h"

namespace {

constexpr float CLOSE_METRES = 20, VERY_CLOSE_METRES = 5, SURFACE_METRES = 4, BITE_METRES = 1.7f;

/// Keeps a critter in its place while its clips would carry it on.
void hold(ANIM& anim, const VEC3& held)
{
    anim.SetPosition({held.x, held.y, anim.GetPosition().z});
}

bool isBiting(const NPC& npc)
{
    return npc.IsPlaying(NPC_ACTION::CRITTER_BITE) && !npc.GetAnim()->IsFinished();
}

}  // namespace

/// The jaws shut in the middle of the clip: that hurts, once each time it plays.
void AI::Bite()
{
    constexpr float REACH_METRES = 1.75f, CONE_DEGREES = 45;
    const int32_t bite = m_npc.GetAnimation(NPC_ACTION::CRITTER_BITE);
    ANIM_LAYERED& anim = *m_npc.GetAnim();
    if (bite < 0)
        return;
    if (!isBiting(m_npc))
        anim.Play(bite, {.flags = ANIM_PLAY_RESTART, .blendSeconds = 0.1333f});
    const bool isShut = anim.GetFrame() >= ANIM_DB_getLength(bite) / 2;
    if (std::exchange(m_hasStruck, isShut) || !isShut)
        return;
    PLAYER* const player = MAIN_getPlayer();
    if (!player || !m_npc.IsHostile() || GAMECONSOLE_isDefinedHash("DONT_SHOOT"_name))
        return;
    const VEC3 way = m_npc.GetPosition() - player->GetPosition();
    const float heading = ANGLE_headingFromVector(way.x, way.y);
    if (std::hypot(way.x, way.y) < REACH_METRES && ANGLE_difference(heading, m_npc.GetHeading()) < CONE_DEGREES)
        player->TakeDamage({.attacker = m_npc.GetAnim(), .push = -1.35f, .amount = 5});
}

/// In an ambush the critter waits in its place until somebody is near.
bool AI::Stalk(HASHNAME nodes, float seconds, bool isAmbush)
{
    constexpr float DIVE_SPEED = 0.2f, FLAT_SQ = 529, STOREY = 2;  // nearer, only a storey's height counts
    AI_CLOSE_COMBAT& state = m_closeCombat;
    ANIM& anim = *m_npc.GetAnim();
    const auto play = [&](NPC_ACTION action) {
        m_npc.PlayAnimation(m_npc.GetAnimation(action), {.blendSeconds = 0.1333f});
    };
    RefreshTarget();
    const VEC3 position = m_npc.GetPosition();
    if (!std::exchange(state.isHolding, true))
        state.held = position;
    if (!target.IsKnown() && isAmbush)
        return false;
    const VEC3 way = target.position - position;
    const bool isFlat = target.squaredDistance < FLAT_SQ && std::abs(way.z) < STOREY;
    const float distance = isFlat ? std::hypot(way.x, way.y) : std::sqrt(target.squaredDistance);
    const auto approach = [&] {
        if (HasStopped(seconds))
            path.Clear();  // somebody has pushed him off it
        const bool isStuck = isAmbush || MoveTo(nodes, target.position, false);
        play(NPC_ACTION::CRITTER_WALK);
        if (isStuck)
            hold(anim, state.held);
        else
            state.held = m_npc.GetPosition();
    };
    if (!target.IsKnown()) {
        m_npc.Play(NPC_ACTION::CRITTER_STAND);
        state.isClose = false;
    } else if (!state.isClose) {
        state.depth = std::min(state.depth + DIVE_SPEED * seconds, 1.0f);
        if (distance >= CLOSE_METRES && isAmbush)
            return false;
        state.isClose = distance < CLOSE_METRES;
        if (!state.isClose)
            approach();
        else if (isAmbush || nodes)
            state.held = position;
    } else {
        state.depth = std::max(state.depth - DIVE_SPEED * seconds, 0.0f) * (distance < SURFACE_METRES ? 0.5f : 1);
        if (distance > CLOSE_METRES) {
            state.isClose = false;
        } else if (distance < BITE_METRES || isBiting(m_npc)) {
            hold(anim, state.held);
            Bite();
        } else {
            approach();
        }
    }
    if (!state.isHeadingLocked) {
        const float rate = distance < VERY_CLOSE_METRES ? 30 : 20;
        m_npc.SetHeading(ANGLE_turnTowards(ANGLE_WAY::SHORTER, m_npc.GetHeading(), GetTargetHeading(), rate));
    }
    return true;
}
