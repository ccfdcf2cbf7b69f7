// Friends, while nothing happens: who meets one lifts his hand, less each time; now and then somebody stops, says a word,
// and is answered.
#include <algorithm>
#include <cmath>

#include "ai/brain.h"
#include "ai/states/patrol.h"
#include "animation/anim.h"
#include "base/maths/random.h"
#include "npcs/npc.h"
#include "program/game.h"
#include "program/state.h"
#include "world/heading.h"

namespace {

enum CLIP : int32_t { SPEAKS = 476, HEARS = 480, GREETS = 482, SAYS_SEATED = 522 };
constexpr float GREETING = 1.8f;
constexpr uint32_t WAYS_TO_SPEAK = 4, WAYS_TO_HEAR = 2;

bool walks(const NPC& npc)
{
    constexpr float LEAST_STEP = 0.001f;
    const VEC3& step = npc.GetAnim()->GetRootStep();
    return std::hypot(step.x, step.y) > LEAST_STEP;
}

float getTime()
{
    return MAIN_getGame()->GetTime();
}

}  // namespace

// ---- Meeting --------------------------------------------------------------------------------------------------------

bool AI::ExpectsNobody() const
{
    constexpr float UNEASY = 40;
    return IsCalm() && getTime() > m_company.uneasySince + UNEASY;
}

bool AI::IsAtEase() const
{
    return ExpectsNobody() && !isBusy && look.at == LOOK::NOWHERE && m_npc.traits.sightDistance > 0;
}

/// He has seen a friend, who may not have seen him.
void AI::Meet(NPC& other)
{
    constexpr float NEAR = 1.9f, IN_VIEW = 0.35f, LEAST_PAUSE = 70, MOST_PAUSE = 150;
    if (!IsAtEase() || !other.brain.IsAtEase() || AreHostile(m_npc.traits.affiliation, other.traits.affiliation))
        return;
    const VEC3 way = m_npc.GetPosition() - other.GetPosition();
    const float distance = VEC3_length(&way);
    const bool isSeen = dot(way, ANGLE_getFacing(other.GetHeading())) > IN_VIEW * distance;
    if (distance < NEAR && (isSeen || !other.Sits()) && CanTalk() && other.brain.CanTalk())
        return Talk(other);
    if (!isSeen || (!walks(m_npc) && !walks(other)))
        return;
    auto known = std::ranges::find(m_company.known, other.GetNameHash(), &COMPANY::FRIEND::name);
    if (known == m_company.known.end()) {
        known = std::ranges::min_element(m_company.known, {}, &COMPANY::FRIEND::until);
        *known = {.name = other.GetNameHash(), .until = 0, .times = 0};
    }
    if (getTime() < known->until)
        return;
    known->until = getTime() + RAND_getFloat(LEAST_PAUSE, MOST_PAUSE) * static_cast<float>(++known->times);
    m_npc.MoveArm(Arsenal::LEFT, GREETS, GREETING);
}

// ---- Talking --------------------------------------------------------------------------------------------------------

/// Not when he has begun what must have its end, such as sitting down.
bool AI::CanTalk() const
{
    const AI_STATE_PATROL* const patrol = m_npc.brain.GetPatrol();
    const bool isBusy = (patrol && patrol->IsBusy()) || m_npc.GetAnim()->base.GetNext() >= 0;
    return IsAtEase() && !isBusy && !m_npc.CarriesLoad() && !m_company.partner && getTime() > m_company.silentUntil;
}

const NPC* AI::GetPartner() const
{
    return m_company.partner ? NPC::Find(m_company.partner) : nullptr;
}

void AI::Talk(NPC& other)
{
    const auto lines = static_cast<int32_t>(2 + RAND_getInt() % 3);
    BeginTalk(other, lines, true);
    other.brain.BeginTalk(m_npc, lines, false);
}

void AI::BeginTalk(const NPC& other, int32_t lines, bool speaks)
{
    m_company.partner = other.GetNameHash();
    m_company.lines = lines;
    m_company.speaks = !speaks;  // the first line turns it
    m_company.seconds = 0;
    m_company.place = m_npc.GetPosition() - VEC3{0, 0, m_npc.GetHipHeight()};
    m_company.heading = m_npc.GetHeading();
    if (!m_npc.Sits())
        m_npc.Face(other.GetPosition());
}

void AI::EndTalk()
{
    constexpr float LEAST_PAUSE = 25, MOST_PAUSE = 70;
    if (!m_company.partner)
        return;
    m_company.partner = {};
    m_company.silentUntil = getTime() + RAND_getFloat(LEAST_PAUSE, MOST_PAUSE);
    m_npc.GetAnim()->flags &= ~ANIM_HAS_LOOK_TARGET;
    m_npc.FallSilent();
    if (MODEL_CHAR* const model = m_npc.GetModel())
        model->SetTalking(false);
}

/// The next line: who has listened speaks now. Who sits goes on with what he does, and only looks up.
void AI::NextLine()
{
    constexpr float LINE = 3.2f, BLEND = 0.4f;
    m_company.speaks = !m_company.speaks;
    m_company.seconds = LINE;
    --m_company.lines;
    if (MODEL_CHAR* const model = m_npc.GetModel())
        model->SetTalking(m_company.speaks);
    if (m_company.speaks)
        m_npc.Murmur();
    if (m_npc.Sits()) {
        if (m_company.speaks)
            m_npc.MoveArm(Arsenal::LEFT, SAYS_SEATED, GREETING);
        return;
    }
    const uint32_t way = RAND_getInt() % (m_company.speaks ? WAYS_TO_SPEAK : WAYS_TO_HEAR);
    m_npc.PlayAnimation((m_company.speaks ? SPEAKS : HEARS) + static_cast<int32_t>(way),
                        {.flags = ANIM_PLAY_RESTART, .blendSeconds = BLEND});
}

/// False when he is not talking: then he does what he always does.
bool AI::GoOnTalking(float seconds)
{
    if (!m_company.partner)
        return false;
    const NPC* const other = GetPartner();
    m_company.seconds -= seconds;
    const AI_STATE_PATROL* const patrol = GetPatrol();
    const bool isOver = (m_company.seconds <= 0 && m_company.lines == 0) || (patrol && patrol->IsBusy());
    if (isOver || !other || other->IsDead() || other->brain.m_company.partner != m_npc.GetNameHash()) {
        EndTalk();
        m_npc.SetHeading(m_company.heading);
        return false;
    }
    if (m_company.seconds <= 0)
        NextLine();
    ANIM_LAYERED& anim = *m_npc.GetAnim();
    anim.flags |= ANIM_MAY_LOOK;
    if (VEC3 head; other->GetBonePosition(ANIM_BONE_SKEL_HEAD, &head))
        anim.SetLookTarget(head);
    if (m_npc.Sits())
        return false;
    m_npc.StandAt(m_company.place);
    return true;
}
