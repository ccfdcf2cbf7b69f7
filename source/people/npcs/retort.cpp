#include "npcs/retort.h"

#include <utility>

#include "animation/clips.h"
#include "base/debug/debug.h"
#include "cameras/camera.h"
#include "collision/queries.h"
#include "developer/constants.h"
#include "npcs/ai/speech.h"
#include "npcs/corpse.h"
#include "player/player.h"
#include "scenery/effects.h"
#include "weapons/bullet.h"

namespace {

constinit CORPSE_RETORT s_retort{};

}  // namespace

const CORPSE_RETORT& CORPSE_getRetort()
{
    return s_retort;
}

void CORPSE_beginFinish()
{
    constexpr float SECONDS = 6;
    s_retort.timer = SECONDS;
}

void CORPSE_strikeRetort()
{
    s_retort.isStruck = true;
}

void CORPSE::UpdateRetort(float seconds)
{
    constexpr float NEAR = 4;
    if (m_retort == RETORT::WAITING) {
        ListenForPlayer();
    } else if (m_retort == RETORT::LISTENING) {
        m_animation->GetBonePosition(ANIM_BONE_SKEL_HIPS, &s_retort.points[0]);
        m_animation->GetBonePosition(ANIM_BONE_SKEL_NECK, &s_retort.points[1]);
        s_retort.timer -= seconds;
        if (s_retort.timer <= 0)
            EndRetort();
        else if (const PLAYER* player = MAIN_getPlayer(); player && player->IsNearPoint(GetPosition(), NEAR * NEAR))
            Speak();
    } else if (m_retort == RETORT::SPEAKING) {
        s_retort.points[0] = GetPosition();
        m_animation->GetBonePosition(ANIM_BONE_SKEL_NECK, &s_retort.points[1]);  // the wounded man has lifted himself
        s_retort.timer -= seconds;
        if (s_retort.timer <= 0)
            EndRetort();
    }
    if (m_retort == RETORT::ENDING || (m_retort == RETORT::SPEAKING && s_retort.isStruck)) {
        m_sound.Stop();
        AUDIO_playStereoSound("GLOBAL_EFFECTS", "M2_VOCAL_GUTS");
        EndRetort();
    }
}

/// The wounded man lifts himself when the player comes, unless something lies on him.
void CORPSE::ListenForPlayer()
{
    constexpr float EARSHOT = 8, SPACE = 0.1f, PATIENCE = 25;
    constexpr uint32_t KINDS = 1u << CELLENTITY_FURNITURE | 1u << CELLENTITY_NPC | 1u << CELLENTITY_CORPSE;
    const PLAYER* const player = MAIN_getPlayer();
    if (s_retort.isActive || m_state & BURNS || !player || !player->IsNearPointAfterStart(GetPosition(), EARSHOT * EARSHOT))
        return;
    COLLIS_QUERY query = {.cell = cell, .kinds = KINDS, .entity = this};
    if (COLLIS_SphereQuery(GetPosition(), SPACE, query))
        return;
    m_animation->base.Play(CLIP::WOUNDED_RISE, {.flags = ANIM_PLAY_RESTART, .blendSeconds = 0.2f});
    m_collider.hitScale = 2;
    s_retort = {.isActive = true, .timer = PATIENCE};
    m_retort = RETORT::LISTENING;
}

void CORPSE::Speak()
{
    constexpr float SECONDS = 12;
    SPEECH_MANAGER::CopyCursor(m_speechGroup, SPEECH_LOGIC::DOUBLETAP, SPEECH_LOGIC::PLAYER_DOUBLETAP);
    if (const AUDIO_PARAMS* line = SPEECH_MANAGER::GetLine(m_speechGroup, SPEECH_LOGIC::DOUBLETAP, true)) {
        static_cast<AUDIO_PARAMS&>(m_sound) = *line;
        m_sound.PlayAtEntityKeep(this);
    } else {
        DEBUG_printf("[CORPSE] Warning speech group has no retort speech (no more default!)\n");
    }
    s_retort.answer = SPEECH_MANAGER::GetLine(m_speechGroup, SPEECH_LOGIC::PLAYER_DOUBLETAP, true);
    s_retort.isNear = true;
    s_retort.timer = SECONDS;
    m_retort = RETORT::SPEAKING;
}

void CORPSE::EndRetort()
{
    const RETORT before = std::exchange(m_retort, RETORT::NONE);
    if (before == RETORT::NONE || before == RETORT::WAITING)
        return;
    m_animation->base.Play(CLIP::WOUNDED_SINK, {.flags = ANIM_PLAY_RESTART, .blendSeconds = 0.25f});
    m_collider.hitScale = 1;
    s_retort.isActive = false;  // another one may speak on
}

// ---- A shot ---------------------------------------------------------------------------------------------------------

/// The last shot at somebody who speaks: once, also by many pellets. His blood flies where the level's camera for it
/// looks, if there is one.
bool CORPSE::FinishRetort()
{
    constexpr float APART = 0.1f;
    if (m_retort != RETORT::SPEAKING)
        return false;
    m_retort = RETORT::ENDING;
    const auto* camera = static_cast<const CAMERA*>(ENTITY_MANAGER::FindManager("CAMERA"_name)->FindEntity("WUMO"));
    const VEC3 place = camera ? camera->GetPosition() : s_retort.points[1];
    const VEC3 direction = camera ? Unit(camera->GetDestination() - place) : VEC3{0, 0, 1};
    PARTICLESYS::Create(BULLET::GetHeadBloodEffect(2), {.position = place, .direction = direction});
    PARTICLESYS::Create(BULLET::GetBloodEffect(2), {.position = place + direction * APART, .direction = direction});
    PLAYER* player = MAIN_getPlayer();
    if (!player)
        return true;
    if (!player->IsDead())
        player->health.AddHealth(g_constants.health.healthInitial);
    AddToKillRack(*player, g_constants.killrack.retort);
    return true;
}

/// A shot at anybody who lies there by a clip ends what he might still have said.
void CORPSE::CutRetortShort()
{
    if (!IsDying() && rig.fall == CRIB_ANIMATION && s_retort.isActive)
        m_retort = RETORT::ENDING;
}

void CORPSE::ForgetRetort()
{
    if (m_retort != RETORT::NONE && m_retort != RETORT::WAITING)
        s_retort = {};
}
