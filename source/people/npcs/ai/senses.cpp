#include "npcs/ai/senses.h"

#include "animation/anim.h"
#include "base/maths/angles.h"
#include "collision/segmentcollider.h"
#include "developer/dbg.h"
#include "developer/gameconsole.h"
#include "npcs/ai/brain.h"
#include "npcs/npc.h"
#include "player/player.h"
#include "world/heading.h"
#include "world/iterate.h"

// ---- Turns ----------------------------------------------------------------------------------------------------------

/// Tickets run round the end of the numbers: only their distance from the current one counts.
bool AI_TURN_QUEUE::TakeTurn(uint32_t& ticket)
{
    constexpr uint32_t FARTHEST = 0x7FFFFFFF;
    const auto draw = [this] {
        if (m_next == 0)
            ++m_next;
        return m_next++;
    };
    if (m_frame != ENTITY_getStamp()) {
        m_frame = ENTITY_getStamp();
        m_current = m_lowestWaiting;
        m_lowestWaiting = m_current + FARTHEST;
    }
    if (ticket == 0)
        ticket = draw();
    if (ticket == m_current) {
        ticket = draw();
        return true;
    }
    if (static_cast<int32_t>(ticket - m_current) < static_cast<int32_t>(m_lowestWaiting - m_current))
        m_lowestWaiting = ticket;
    return false;
}

// ---- Sight ----------------------------------------------------------------------------------------------------------

namespace {

/// From the eyes of one man, with his range and his cone.
class EYES
{
public:
    explicit EYES(const NPC& npc)
        : m_cell(npc.cell), m_range(npc.traits.sightDistance), m_halfAngle(npc.traits.sightAngle / 2)
    {
        const MTX head = npc.GetAnim()->GetBoneWorldMatrix(ANIM_BONE_SKEL_HEAD);
        m_eye = MTX_getRow(head, 3);
        m_facing = ANGLE_wrap(MTX_getYaw(&head) * TO_DEGREES);
    }

    float GetDistance(const VEC3& point) const { return VEC3_distanceSq(&m_eye, &point); }

    /// The cheap questions come first.
    bool CanSee(const VEC3& point, float share = 1) const
    {
        const float range = m_range * share, heading = ANGLE_headingFromVector(m_eye.x - point.x, m_eye.y - point.y);
        return GetDistance(point) < range * range && ANGLE_difference(heading, m_facing) <= m_halfAngle &&
               COLLIS_isClear(m_eye, point, m_cell, SEEN_BY_EYES);
    }
    const VEC3& GetPosition() const { return m_eye; }

private:
    CELL* m_cell;
    float m_range, m_halfAngle;
    VEC3 m_eye;
    float m_facing;
};

VEC3 getHead(const CELLENTITY& entity)
{
    VEC3 head;
    return entity.GetBonePosition(ANIM_BONE_SKEL_HEAD, &head) ? head : entity.GetPosition();
}

uint32_t lookForPlayer(const EYES& eyes, float& distance)
{
    constexpr float CROUCHED_SHARE = 0.6f;
    const PLAYER* const player = MAIN_getPlayer();
    distance = player ? eyes.GetDistance(getHead(*player)) : FLT_MAX;
    if (!player)
        return 0;
    const VEC3 head = getHead(*player);
    const bool isSeen = eyes.CanSee(head, player->IsCrouched() ? CROUCHED_SHARE : 1);
    if (GAMECONSOLE_isDefinedHash("SHOW_VISION"_name))
        DBG_drawLine(isSeen ? DBG_COLOUR{255, 255, 0} : DBG_COLOUR{192, 0, 0}, eyes.GetPosition(), head);
    if (!isSeen)
        return 0;
    return player->IsWeaponStowed() ? SEES_PLAYER : SEES_PLAYER | SEES_PLAYER_ARMED;
}

const NPC* lookForEnemy(const EYES& eyes, const NPC& npc, float& distance)
{
    const NPC* nearest = nullptr;
    CELLENTITY_ITERATE people(npc.cell, ITERATE_TYPE | ITERATE_NEIGHBOURS, CELLENTITY_NPC);
    while (const CELLENTITY* entity = people.Next()) {
        const auto& other = static_cast<const NPC&>(*entity);
        if (&other == &npc || !other.IsActive() || other.IsDead() || other.IsDying() || !npc.brain.IsHostileTo(other))
            continue;
        const VEC3 head = getHead(other);
        const float its = eyes.GetDistance(head);
        if (its < distance && eyes.CanSee(head)) {
            distance = its;
            nearest = &other;
        }
    }
    return nearest;
}

bool seesCorpse(const EYES& eyes, CELL* cell)
{
    CELLENTITY_ITERATE corpses(cell, ITERATE_TYPE | ITERATE_NEIGHBOURS, CELLENTITY_CORPSE);
    while (const CELLENTITY* corpse = corpses.Next())
        if (!corpse->IsDying() && eyes.CanSee(corpse->GetPosition()))
            return true;
    return false;
}

}  // namespace

bool AI::UpdateVision()
{
    static constinit AI_TURN_QUEUE s_turns;
    if (!s_turns.TakeTurn(vision.ticket))
        return false;
    const EYES eyes(m_npc);
    vision.ever |= vision.current;
    vision.previous = vision.current;
    vision.current = lookForPlayer(eyes, vision.playerDistance);
    vision.npcDistance = AI_VISION::FARTHEST;
    const NPC* const enemy = lookForEnemy(eyes, m_npc, vision.npcDistance);
    vision.nearestNpc = enemy ? enemy->GetNameHash() : HASHNAME();
    if (enemy)
        vision.current |= enemy->weaponry.kind == WEAPON_CLASS::UNARMED ? SEES_NPC : SEES_NPC | SEES_NPC_ARMED;
    if (seesCorpse(eyes, m_npc.cell))
        vision.current |= SEES_CORPSE;
    return true;
}

// ---- The enemy ------------------------------------------------------------------------------------------------------

void AI::SetTargetSeen(const CELLENTITY* entity, float squaredDistance)
{
    if (entity && !entity->IsDying() && entity->cell)
        SetTargetPoint(entity->GetPosition(), squaredDistance, entity->type == CELLENTITY_PLAYER);
}

void AI::SetTargetPoint(const VEC3& point, float squaredDistance, bool isPlayer)
{
    constexpr int32_t SIGHT_PRIORITY = 5;
    target = {.position = point,
              .squaredDistance = squaredDistance,
              .age = 0,
              .isPlayer = isPlayer,
              .wasKnown = true,
              .priority = SIGHT_PRIORITY};
}

void AI::SetTargetHeard(const VEC3& point, float squaredDistance, AI_SOUND kind)
{
    const auto priority = static_cast<int32_t>(kind);
    if (target.IsKnown() && target.priority >= priority)
        return;
    SetTargetPoint(point, squaredDistance, false);
    target.isHeard = true;
    target.priority = priority;
}

void AI::SetTargetFromHit(const VEC3& origin)
{
    const VEC3 position = m_npc.GetPosition();
    SetTargetPoint(origin, VEC3_distanceSq(&position, &origin), false);
}

/// A memory of 0 keeps him for ever.
void AI::AgeTarget(float seconds)
{
    if (m_npc.memoryTimeout > 0)
        target.age = target.age < m_npc.memoryTimeout ? target.age + seconds : AI_TARGET::FORGOTTEN;
}
