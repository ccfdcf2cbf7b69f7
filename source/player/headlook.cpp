// Where his head turns: to what a script names, or by itself to people who are near.
#include <cmath>

#include "cameras/camera.h"
#include "furniture/furniture.h"
#include "npcs/npc.h"
#include "player/player.h"
#include "world/iterate.h"

// Picks the point his head turns to, or none. SetLookTarget stores what a script wants;
// UpdateHeadLook then asks FindLookPoint for the place of it, and only when no such target is set
// may FindPersonToLookAt search the people in his cell. Switching that search on or off leaves the
// stored target as it was.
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
    // Added to the camera's position while he is down but alive. That case goes before a script's
    // target.
    constexpr VEC3 LOWER = {0, 0, -10.5f};
    if (m_speech != SOUND_NONE && !SOUND_GetCurrentSample(m_speech))
        SetSpeech(SOUND_NONE);
    const bool isFree = m_mode != PLAYER_MODE::COVER && !m_zoom.IsOn() && AreArmsFree();
    VEC3 point;
    const CAMERA* const camera = CAMERAS::GetPlayerCamera();
    if (m_mode == PLAYER_MODE::DOWN && !IsDead() && camera)
        m_anim.SetLookTarget(camera->GetPosition() + LOWER);
    else if (isFree && !IsDead() && FindLookPoint(seconds, &point))
        m_anim.SetLookTarget(point);
    else
        m_anim.flags &= ~ANIM_HAS_LOOK_TARGET;
}

// A named person who is gone, inactive or dead gives false: he does not turn to somebody else
// instead.
bool PLAYER::FindLookPoint(float seconds, VEC3* point)
{
    switch (m_look.wanted.kind) {
    case NPC_LOOK::AT_NPC: {
        const NPC* const npc = NPC::Find(m_look.wanted.entity);
        return npc && npc->IsActive() && !npc->IsDead() && npc->GetBonePosition(ANIM_BONE_SKEL_HEAD, point);
    }
    case NPC_LOOK::AT_FURNITURE: {
        const FURNITURE* const piece = FURNITURE::Find(m_look.wanted.entity);
        if (piece)
            *point = piece->GetPosition();
        return piece;
    }
    case NPC_LOOK::AT_POINT: *point = m_look.wanted.point; return true;
    default: return m_look.seesPeople && FindPersonToLookAt(seconds, point);
    }
}

/// From time to time he looks away.
bool PLAYER::FindPersonToLookAt(float seconds, VEC3* point)
{
    constexpr float AWAY = 5, ROUND = 15, FARTHEST = 50;
    // The clock goes round in 15 seconds: for the first 5 he looks away, for the other 10 at
    // people. From 14.9 a step of 0.2 leads to 0.1, and he looks away again.
    m_look.clock = std::fmod(m_look.clock + seconds, ROUND);
    if (!cell || m_look.clock < AWAY)
        return false;
    float nearest = FARTHEST * FARTHEST;
    bool isFound = false;
    CELLENTITY_ITERATE people(cell, ITERATE_TYPE, CELLENTITY_NPC);
    while (CELLENTITY* entity = people.Next()) {
        const auto& npc = static_cast<const NPC&>(*entity);
        const VEC3 way = npc.GetPosition() - GetPosition();
        const float distance = VEC3_lengthSq(&way);
        // The head comes last because it writes the point: somebody farther away must not
        // overwrite the nearest one's.
        if (distance >= nearest || !npc.IsActive() || npc.IsDead() || !npc.GetBonePosition(ANIM_BONE_SKEL_HEAD, point))
            continue;
        nearest = distance;
        isFound = true;
    }
    return isFound;
}
