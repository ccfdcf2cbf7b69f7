// What people do without thinking: a glance at who passes, a start at who stands beside them, a run from what
// will go off.
#include "ai/brain.h"
#include "animation/anim.h"
#include "ai/states/patrol.h"
#include "base/maths/random.h"
#include "collision/segmentcollider.h"
#include "navigation/cover.h"
#include "navigation/node.h"
#include "npcs/npc.h"
#include "player/player.h"
#include "program/game.h"
#include "program/state.h"
#include "world/heading.h"
#include "world/iterate.h"

// ---- Glances --------------------------------------------------------------------------------------------------------

static bool isWalking(const NPC& npc)
{
    constexpr float LEAST = 0.012f;  // metres in a frame: also those who stand shift their weight, or stamp their feet
    const ANIM* const anim = npc.GetAnim();
    return anim && std::hypot(anim->GetRootStep().x, anim->GetRootStep().y) > LEAST;
}

/// The nearest one before him who walks by, or whose steps he hears behind him; or any at all. Friends at a fire have seen
/// each other.
static NPC* findCompany(const NPC& npc, bool mayStand)
{
    constexpr float NEAR = 14, STEPS = 5, IN_FRONT = 0.3f;  // metres, squared; cosine
    const VEC3 position = npc.GetPosition(), ahead = ANGLE_getFacing(npc.GetHeading());
    const bool hears = !isWalking(npc) && npc.traits.sightDistance > 0;  // not in a scene
    NPC* nearest = nullptr;
    float best = NEAR;
    CELLENTITY_ITERATE people(npc.cell, ITERATE_TYPE | ITERATE_NEIGHBOURS, CELLENTITY_NPC);
    while (CELLENTITY* entity = people.Next()) {
        auto& other = static_cast<NPC&>(*entity);
        const VEC3 way = other.GetPosition() - position;
        const float distance = dot(way, way);
        const bool isNoticed = distance < best && (dot(way, ahead) > IN_FRONT * std::sqrt(distance) ||
                                                   (hears && distance < STEPS && isWalking(other)));
        if (&other != &npc && isNoticed && (mayStand || isWalking(npc) || isWalking(other)) && other.IsActive() &&
            !other.IsDead()) {
            best = distance;
            nearest = &other;
        }
    }
    return nearest;
}

/// Over his shoulder, when the other one is behind him: no head turns further.
static VEC3 getGlancePoint(const NPC& npc, const VEC3& head)
{
    constexpr float WIDEST = 62, FAR = 3;
    const VEC3 position = npc.GetPosition();
    const float heading = npc.GetHeading();
    const float turn = std::remainder(ANGLE_headingFromVector(position.x - head.x, position.y - head.y) - heading, 360.0f);
    if (std::fabs(turn) < WIDEST)
        return head;
    const VEC3 way = ANGLE_getFacing(heading + std::copysign(WIDEST, turn));
    return {position.x + way.x * FAR, position.y + way.y * FAR, head.z};
}

/// Now and then, for a moment, at whoever is near; but not while his mug is at his mouth.
void AI::Glance(float seconds)
{
    constexpr float LEAST = 1.2f, MOST = 2.6f, PAUSE = 3, LONG_PAUSE = 8, SEARCH_PACE = 0.25f;
    if (!IsCalm() || look.at != LOOK::NOWHERE || look.followsTarget || m_company.partner || m_doubt.isOn)
        return;
    ANIM_LAYERED& anim = *m_npc.GetAnim();
    const AI_STATE_PATROL* const patrol = GetPatrol();
    const bool isBusy = patrol && patrol->IsBusy();
    m_glance.seconds = isBusy && m_glance.at ? 0 : m_glance.seconds - seconds;
    if (m_glance.seconds > 0) {
        NPC* const other = m_glance.at ? NPC::Find(m_glance.at) : nullptr;
        if (VEC3 head; other && other->GetBonePosition(ANIM_BONE_SKEL_HEAD, &head)) {
            anim.SetLookTarget(getGlancePoint(m_npc, head));
            Meet(*other);
        }
    } else if (m_glance.at) {
        anim.flags &= ~ANIM_HAS_LOOK_TARGET;
        m_glance = {{}, RAND_getFloat(PAUSE, LONG_PAUSE)};
    } else if (NPC* const other = isBusy ? nullptr : findCompany(m_npc, CanTalk())) {
        anim.flags |= ANIM_MAY_LOOK | ANIM_FORGETS_TARGET;
        m_glance = {other->GetNameHash(), RAND_getFloat(LEAST, MOST)};
    } else {
        m_glance.seconds = SEARCH_PACE;
    }
}

// ---- A second look --------------------------------------------------------------------------------------------------

/// Who expects nobody needs a moment to know whom he sees: the longer, the farther away. Until then he has seen nobody, but
/// he says a word.
void AI::LookTwice()
{
    constexpr float AT_ONCE = 3, LEAST = 0.5f, A_METRE = 0.08f, PATIENCE = 2;
    const PLAYER* const player = MAIN_getPlayer();
    m_doubt.isSeeing = vision.current & SEES_PLAYER && !(vision.previous & SEES_PLAYER) && m_npc.IsHostile() && player;
    if (!m_doubt.isSeeing)
        return;
    const float distance = std::sqrt(vision.playerDistance);
    if (!(m_doubt.isOn || ExpectsNobody()) || distance < AT_ONCE || m_doubt.seconds > LEAST + A_METRE * distance) {
        m_doubt = {};
        return;
    }
    if (!m_doubt.isOn) {
        m_doubt.stand = m_npc.GetPosition() - VEC3{0, 0, m_npc.GetHipHeight()};
        Speak(SPEECH_LOGIC::HEARNOISE, true);
    }
    m_doubt.isOn = true;
    m_doubt.patience = PATIENCE;
    m_doubt.there = player->GetPosition();
    vision.current &= ~(SEES_PLAYER | SEES_PLAYER_ARMED);
}

/// Meanwhile he stands and looks there. Who sits only lifts his head. False: he does what he always does.
bool AI::Wonders(float seconds)
{
    constexpr int32_t PEERS = 418;
    constexpr float BLEND = 0.3f;
    constexpr VEC3 FACE = {0, 0, 0.6f};
    if (!m_doubt.isOn)
        return false;
    m_doubt.seconds += m_doubt.isSeeing ? seconds : 0;
    m_doubt.patience -= seconds;
    ANIM_LAYERED& anim = *m_npc.GetAnim();
    if (m_doubt.patience <= 0) {
        anim.flags &= ~ANIM_HAS_LOOK_TARGET;
        m_doubt = {};
        return false;
    }
    EndTalk();
    anim.flags |= ANIM_MAY_LOOK;
    anim.SetLookTarget(m_doubt.there + FACE);
    if (m_npc.Sits())
        return false;
    m_npc.Face(m_doubt.there);
    m_npc.PlayAnimation(PEERS, {.blendSeconds = BLEND});
    m_npc.StandAt(m_doubt.stand);
    return true;
}

// ---- Company --------------------------------------------------------------------------------------------------------

/// Whoever stands at his elbow, or runs up to him from behind, does not need to be seen. One can only creep or walk there.
/// Once a blow is on its way it is too late.
void AI::NoticeCompany()
{
    constexpr float ELBOW = 2, STEPS = 3, BEHIND = -0.35f, RUNS = 3;  // metres; cosine; metres a second
    const PLAYER* const player = MAIN_getPlayer();
    if (!IsCalm() || !player || player->IsDead() || player->IsCrouched() || player->IsStriking() ||
        !m_npc.IsHostile() || vision.current & SEES_PLAYER)
        return;
    const VEC3 position = m_npc.GetPosition(), way = player->GetPosition() - position, &velocity = player->GetVelocity();
    const float distance = VEC3_length(&way);
    const bool runs = std::hypot(velocity.x, velocity.y) > RUNS;
    const bool isBeside = distance < ELBOW && dot(way, ANGLE_getFacing(m_npc.GetHeading())) > BEHIND * distance;
    if ((!isBeside && !(runs && distance < STEPS)) ||
        COLLIS_isWallBetween(position, player->GetPosition(), m_npc.cell, SEEN_BY_EYES))
        return;
    target.SetHeard(player->GetPosition(), distance * distance, AI_SOUND::WARNING);
    RaiseEvent(AI_EVENT_ID::HEAR_WARNING);
    m_npc.SetHeading(GetTargetHeading());
}

/// Who fights, or has just done so, looks over his shoulder: nobody stands behind him in plain sight for long.
void AI::LookBehind()
{
    constexpr float FAR_AWAY = 14, CROUCHED_SHARE = 0.6f, FIGHTS = 0.6f, SEARCHES = 1.5f;
    const PLAYER* const player = MAIN_getPlayer();
    VEC3 head, his;
    const float reach = player && player->IsCrouched() ? FAR_AWAY * CROUCHED_SHARE : FAR_AWAY;
    const bool isBehind = player && !player->IsDead() && m_npc.IsHostile() && m_npc.traits.sightDistance > 0 &&
                          !ExpectsNobody() && !(vision.current & SEES_PLAYER) && vision.playerDistance < reach * reach &&
                          m_npc.GetBonePosition(ANIM_BONE_SKEL_HEAD, &head) &&
                          player->GetBonePosition(ANIM_BONE_SKEL_HEAD, &his) &&
                          !COLLIS_isWallBetween(head, his, m_npc.cell, SEEN_BY_EYES);
    const float time = MAIN_getGame()->GetTime();
    if (!isBehind)
        m_behindSince = 0;
    else if (m_behindSince == 0)
        m_behindSince = time;
    if (!isBehind || time < m_behindSince + (IsCalm() ? SEARCHES : FIGHTS))
        return;
    m_behindSince = 0;
    if (!IsCalm()) {
        isTargetGuessed = true;  // until he has turned round
        return target.SetSeen(player, vision.playerDistance);
    }
    target.SetHeard(player->GetPosition(), vision.playerDistance, AI_SOUND::WARNING);
    RaiseEvent(AI_EVENT_ID::HEAR_WARNING);
    m_npc.SetHeading(GetTargetHeading());
}

// ---- What will go off -----------------------------------------------------------------------------------------------

void AI::NoticeMissile(const VEC3& place)
{
    constexpr float LEAST = 0.25f, MOST = 1, KNOWN = 0.2f;
    if (m_missile.known <= 0)
        m_missile = {.place = place, .nerve = RAND_getFloat(LEAST, MOST), .known = 0, .refuge = nullptr};
    m_missile.place = place;
    m_missile.known = KNOWN;
}

bool AI::IsFighting() const
{
    return m_stateId == AI_STATE_ID::ATTACK || m_stateId == AI_STATE_ID::DEFEND || m_stateId == AI_STATE_ID::GANG ||
           m_stateId == AI_STATE_ID::MENTAL;
}

/// Once he has understood what lies there he runs, and begins anew afterwards. False: he need not.
bool AI::RunFromMissile(float seconds)
{
    if (m_missile.known <= 0)
        return false;
    m_missile.known -= seconds;
    m_missile.nerve -= seconds;
    if (m_missile.nerve > 0)
        return false;
    if (!IsFighting()) {
        RaiseEvent(AI_EVENT_ID::HEAR_WARNING);
        return false;
    }
    if (m_missile.known <= 0) {
        const AI_STATE_CONFIG words = m_config;
        Enter(m_stateId, m_configIndex, words);
        return true;
    }
    if (!m_missile.refuge) {
        Speak(SPEECH_LOGIC::SEEGRENADE);
        m_missile.refuge = NAVCOVER::FindFartherFromThreat(m_npc.navNodes, m_npc.GetPosition(), m_missile.place);
        if (!m_missile.refuge)
            return false;
        m_npc.stance.cover = NPC::STANCE::NO_COVER;
        path.Clear();
    }
    if (MoveTo(m_npc.navNodes, m_missile.refuge->position, true))
        m_npc.Play(NPC_ACTION::READY);
    return true;
}
