// Where the player's head turns: to what a script names, or by itself to people who are near.
#include <algorithm>

#include "cameras/camera.h"
#include "furniture/furniture.h"
#include "npcs/npc.h"
#include "player/player.h"
#include "world/iterate.h"

void PLAYER::SetLookTarget(const NPC_LOOK& look)
{
    if (look.kind == NPC_LOOK::TARGET_ON || look.kind == NPC_LOOK::TARGET_OFF)
        m_look.seesPeople = look.kind == NPC_LOOK::TARGET_ON;
    else
        m_look.wanted = look;
}

/// His mouth moves as long as he speaks.
void PLAYER::SetSpeech(uint32_t voice)
{
    m_speech = voice;
    m_anim.model.SetTalking(voice != SOUND_NONE);
}

void PLAYER::UpdateHeadLook(float seconds)
{
    constexpr VEC3 LOWER = {0, 0, -10.5f};
    if (m_speech != SOUND_NONE && !SOUND_GetCurrentSample(m_speech))
        SetSpeech(SOUND_NONE);
    const bool isFree = m_mode != PLAYER_MODE::COVER && !m_zoom.IsOn() && m_hands.IsFree();
    VEC3 point;
    const CAMERA* const camera = CAMERAS::GetPlayerCamera();
    if (m_mode == PLAYER_MODE::DOWN && !IsDead() && camera)
        m_anim.SetLookTarget(camera->GetPosition() + LOWER);
    else if (isFree && !IsDead() && FindLookPoint(seconds, &point))
        m_anim.SetLookTarget(point);
    else
        m_anim.flags &= ~ANIM_HAS_LOOK_TARGET;
}

bool PLAYER::FindLookPoint(float seconds, VEC3* point)
{
    switch (m_look.wanted.kind) {
    case NPC_LOOK::AT_NPC: {
        const NPC* const npc = NPC::Find(m_look.wanted.entity);
        return npc && npc->IsActive() && !npc->IsDead() && npc->GetBonePosition(ANIM_BONE_SKEL_HEAD, point);
    }
    case NPC_LOOK::AT_FURNITURE: {
        const FURNITURE* const piece = FURNITURE::Find(m_look.wanted.entity);
        if (!piece || piece->flags & FURNITURE_HIDDEN)
            return false;
        *point = piece->GetPosition();
        return true;
    }
    case NPC_LOOK::AT_POINT: *point = m_look.wanted.point; return true;
    default: return m_look.seesPeople && FindPersonToLookAt(seconds, point);
    }
}

/// Those who cower or lie dying, for some seconds each; then he looks away from them for a while.
bool PLAYER::FindPersonToLookAt(float seconds, VEC3* point)
{
    constexpr struct { AI_STATE_ID state; float looks, returns; } CASES[] = {{AI_STATE_ID::COWER, 5, 15}, {AI_STATE_ID::DIE, 3, 14}};
    constexpr float FARTHEST = 50;
    float nearest = FARTHEST * FARTHEST;
    NPC* found = nullptr;
    if (!cell)
        return false;
    CELLENTITY_ITERATE people(cell, ITERATE_TYPE, CELLENTITY_NPC);
    while (CELLENTITY* entity = people.Next()) {
        auto& npc = static_cast<NPC&>(*entity);
        const auto* const row = std::ranges::find(CASES, npc.brain.GetStateId(), [](const auto& each) { return each.state; });
        if (row == std::end(CASES) || !npc.IsActive() || npc.IsDead())
            continue;
        if (npc.secondsLookedAt >= row->looks) {
            npc.secondsLookedAt += seconds;
            if (npc.secondsLookedAt >= row->returns)
                npc.secondsLookedAt = 0;
            continue;
        }
        const VEC3 way = npc.GetPosition() - GetPosition();
        const float distance = VEC3_lengthSq(&way);
        if (distance < nearest)
            nearest = distance, found = &npc;
    }
    if (!found)
        return false;
    found->secondsLookedAt += seconds;
    return found->GetBonePosition(ANIM_BONE_SKEL_HEAD, point);
}
