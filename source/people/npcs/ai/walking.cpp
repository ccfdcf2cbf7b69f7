// One step of a way through the nodes. Who walks claims the node that he walks to, so that others go round it.
#include <cmath>
#include <utility>

#include "collision/segmentcollider.h"
#include "navigation/cover.h"
#include "navigation/node.h"
#include "npcs/ai/brain.h"
#include "npcs/npc.h"

namespace {

constexpr float STOREY = 2;

float getFlatDistanceSq(const VEC3& a, const VEC3& b)
{
    const float x = a.x - b.x, y = a.y - b.y;
    return x * x + y * y;
}

/// Over the ground, unless one stands on another floor than the other.
float getWaySq(const VEC3& a, const VEC3& b)
{
    return std::abs(a.z - b.z) > STOREY ? VEC3_distanceSq(&a, &b) : getFlatDistanceSq(a, b);
}

/// For a man's shoulders, too. No way leads straight into another storey, or up to a landing under which he may stand.
bool isWayFree(const NPC& npc, const NAVNODE& node)
{
    constexpr float HALF_WIDTH = 0.25f, LANDING = 1;
    const VEC3 from = npc.GetPosition(), to = {node.position.x, node.position.y, from.z};
    const float rise = node.position.z - (from.z - npc.GetHipHeight());
    if (rise > LANDING || rise < -STOREY)
        return false;
    VEC3 side = {to.y - from.y, from.x - to.x, 0};
    VEC3_normalise(&side, &side);
    side *= HALF_WIDTH;
    return !COLLIS_isWallBetween(from + side, to + side, npc.cell, SEEN_BY_ALL) &&
           !COLLIS_isWallBetween(from - side, to - side, npc.cell, SEEN_BY_ALL);
}

/// The man may be at the first node, or past it, already; or somebody stands there, who would bar his way for ever.
void skipFirst(NAVPATH& path, const NPC& npc)
{
    constexpr float THERE_SQ = 0.01f, NEAR_SQ = 1, STEP = 0.5f;
    const NAVNODE *first = path.GetNode(0), *second = path.GetNode(1);
    if (!second)
        return;
    const VEC3 position = npc.GetPosition();
    const float distance = getFlatDistanceSq(position, first->position);
    const bool isPast = getFlatDistanceSq(first->position, second->position) > getFlatDistanceSq(position, second->position),
               isTaken = npc.movement.touchesPerson && distance < NEAR_SQ,
               isStair = std::abs(first->position.z - second->position.z) > STEP;  // its steps are no wall to him
    if (distance < THERE_SQ || (isTaken && isStair) || ((isPast || isTaken) && isWayFree(npc, *second)))
        path.progress = 1;
}

void releaseTarget(NAVPATH& path)
{
    if (path.target)
        path.target->Release();
}

/// The node that he walks to now; null when there is none.
NAVNODE* claimTarget(NAVPATH& path)
{
    path.target = path.GetNode(path.progress);
    if (path.target)
        path.target->Claim();
    return path.target;
}

/// Where there is one way only, a group walks in a file.
void findWay(NAVPATH& path, NAVNODE* start, NAVNODE* goal)
{
    path.FindPath(start, goal);
    if (path.GetCount() == 0)
        path.FindPath(start, goal, true);
    path.goal = goal;
}

/// Whether the goal's nearest node is another one than before; the way leads there then.
bool adjust(NAVPATH& path, HASHNAME nodes, const VEC3& point, const NPC& npc)
{
    NAVNODE* const goal = NAVNODE::FindNearestFree(nodes, point);
    if (goal == path.goal)
        return false;
    findWay(path, path.target, goal);
    skipFirst(path, npc);
    return true;
}

/// Where a man's way begins: at the nearest node, but not behind the crate at which he hides.
NAVNODE* findStart(HASHNAME nodes, const NPC& npc)
{
    constexpr int32_t TRIES = 8;
    const VEC3 position = npc.GetPosition();
    NAVNODE *const nearest = NAVNODE::FindNearestFree(nodes, position), *node = nearest;
    for (int32_t i = 0; i < TRIES && node; ++i) {
        if (isWayFree(npc, *node))
            return node;
        node = NAVNODE::FindNearestFree(nodes, position, node->GetDistanceSq(position));
    }
    NAVNODE* const taken = NAVNODE::FindNearest(nodes, position);
    return taken && isWayFree(npc, *taken) ? taken : nearest;
}

/// False when the man stands at the node that is nearest to the point.
bool plan(NAVPATH& path, HASHNAME nodes, const VEC3& point, const NPC& npc)
{
    NAVNODE* const start = findStart(nodes, npc);
    NAVNODE* const goal = NAVNODE::FindNearestFree(nodes, point);
    if (start == goal)
        return false;
    findWay(path, start, goal);
    return true;
}

}  // namespace

/// The editor has deleted some: everybody plans anew.
void AI::ForgetLostNodes()
{
    const uint32_t lost = NAVNODE::GetLostCount();
    if (std::exchange(m_lostNodes, lost) == lost)
        return;
    path = {};
    for (const auto& state : m_states)
        if (state)
            state->ForgetNodes();
}

bool AI::HasStopped(float seconds)
{
    constexpr float NEAR_METRES = 0.2f, LONGEST = 8;
    const VEC3 position = m_npc.GetPosition();
    m_stop.seconds += seconds;
    if (VEC3_distanceSq(&position, &m_stop.place) > NEAR_METRES * NEAR_METRES)
        m_stop = {position, 0};
    const bool hasStopped = m_stop.seconds > LONGEST;
    if (hasStopped)
        m_stop.seconds = 0;
    return hasStopped;
}

bool AI::MoveTo(HASHNAME nodes, const VEC3& point, bool run)
{
    constexpr float THERE_METRES = 0.1f;
    const VEC3 position = m_npc.GetPosition();
    if (getWaySq(position, point) < THERE_METRES * THERE_METRES)
        return true;
    releaseTarget(path);
    if (path.GetCount() > 0)
        adjust(path, nodes, point, m_npc);
    else if (!plan(path, nodes, point, m_npc))
        return true;
    if (path.GetCount() == 0)
        return true;
    const NAVNODE* const next = claimTarget(path);
    // Somebody may stand there: near is good enough.
    const bool isTaken = next && m_npc.movement.touchesPerson && getFlatDistanceSq(position, next->position) < 1;
    if (!next || (!isTaken && !m_npc.FaceAndPlay(next->position, run ? NPC_ACTION::RUN : NPC_ACTION::NONE)))
        return false;
    if (++path.progress == path.GetCount())
        path.Clear();
    return false;
}

bool AI::FollowTarget(HASHNAME nodes)
{
    constexpr float BLOW_REACH_SQ = 1, SHOT_REACH_SQ = 4, NEW_WAY_SQ = 4.2f, RUN_SQ = 25;
    const VEC3 position = m_npc.GetPosition();
    const float distance = getWaySq(position, target.position);
    if (distance < (m_npc.weaponry.IsForBlows() ? BLOW_REACH_SQ : SHOT_REACH_SQ))
        return true;
    releaseTarget(path);
    const NAVNODE* const last = path.target;
    if (m_npc.movement.touchesPerson)
        path.Clear();
    bool isNew = false;
    if (path.GetCount() > 0) {
        isNew = adjust(path, nodes, target.position, m_npc);
    } else {
        if (distance < NEW_WAY_SQ || !plan(path, nodes, target.position, m_npc))
            return true;
        isNew = true;
        skipFirst(path, m_npc);
        m_npc.movement.isRunning = m_npc.prefersRunning && distance > RUN_SQ;
    }
    if (path.GetCount() == 0)
        return true;
    const NAVNODE* const next = claimTarget(path);
    if (!next || !m_npc.MoveTowards(next->position, target.position, isNew || next != last))
        return false;
    if (++path.progress < path.GetCount())
        return false;
    path.Clear();
    return true;
}

AI::WAY AI::GoToCover(HASHNAME nodes, NAVNODE& cover, bool run)
{
    constexpr float RUN_SQ = 25;
    const VEC3 position = m_npc.GetPosition();
    releaseTarget(path);
    const NAVNODE* const last = std::exchange(path.target, nullptr);
    const bool isNew = path.GetCount() == 0;
    if (isNew) {
        cover.ReleaseCover();
        path.FindPath(findStart(nodes, m_npc), &cover);
        if (path.GetCount() == 0)
            return NO_WAY;
        skipFirst(path, m_npc);
        m_npc.movement.isRunning = m_npc.prefersRunning && VEC3_distanceSq(&position, &cover.position) > RUN_SQ;
    }
    cover.ClaimCover();
    NAVNODE* const next = path.GetNode(path.progress);
    if (!next || (next != &cover && next->cover && next->cover->IsClaimed()) || m_npc.movement.touchesPerson)
        return TAKEN;
    claimTarget(path);
    const VEC3 lookAt = target.IsKnown() ? target.position : next->position;
    const bool hasReached = run ? m_npc.FaceAndPlay(next->position, NPC_ACTION::RUN_TO_COVER)
                                : m_npc.MoveTowards(next->position, lookAt, isNew || next != last);
    if (!hasReached)
        return MOVING;
    return ++path.progress == path.GetCount() ? ARRIVED : MOVING;
}
