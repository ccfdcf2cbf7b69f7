// Fists, feet, blades and the butts of guns. The clip says when a blow can land; until it ends he does nothing else.
#include <utility>

#include "animation/clips.h"
#include "collision/queries.h"
#include "controls/control.h"
#include "developer/constants.h"
#include "furniture/furniture.h"
#include "npcs/npc.h"
#include "player/player.h"
#include "weapons/arsenal.h"
#include "world/heading.h"

namespace {

constexpr PLAYER_MELEE::STRIKE PUNCH = {CLIP::PUNCH, PLAYER_MELEE::PUNCH, 0.15f}, KICK = {CLIP::KICK, PLAYER_MELEE::KICK, 0.15f},
               JAB = {CLIP::JAB_PISTOL, PLAYER_MELEE::PUNCH, 0.05f}, BUTT = {CLIP::BUTT_GUN, PLAYER_MELEE::BUTT, 0.05f},
               CLUB = {CLIP::STRIKE_CLUB, PLAYER_MELEE::BLADE, 0.05f}, KNIFE = {CLIP::STRIKE_KNIFE, PLAYER_MELEE::BLADE, 0.05f},
               DOOR_KICK = {CLIP::KICK_DOOR, PLAYER_MELEE::KICK, 0.15f};

}  // namespace

// ---- The blow -------------------------------------------------------------------------------------------------------

bool PLAYER_MELEE::TakePull(float trigger, bool strikesByTrigger)
{
    constexpr float FREE = 0.15f, PULLED = 0.4f;
    m_isTriggerFree |= trigger < FREE;
    return trigger > PULLED && strikesByTrigger && std::exchange(m_isTriggerFree, false);
}

bool PLAYER_MELEE::TakeKick()
{
    return std::exchange(m_kicksNext, !m_kicksNext);
}

void PLAYER_MELEE::Begin(const STRIKE& strike)
{
    m_strike = strike;
    m_window = 0;
    m_isActive = true;
    m_hasStruck = m_isWindowOpen = false;
}

bool PLAYER_MELEE::UpdateWindow(bool isOpen)
{
    const bool hasOpened = isOpen && !std::exchange(m_isWindowOpen, isOpen);
    m_isWindowOpen = isOpen;
    m_window += hasOpened;
    return hasOpened;
}

// ---- The player -----------------------------------------------------------------------------------------------------

const MeleeSpec* PLAYER::GetBlade() const
{
    return m_arsenal->GetCurrentWeaponType(Arsenal::RIGHT) == WeaponSpec::Melee
               ? static_cast<const MeleeSpec*>(&m_arsenal->GetCurrentWeapon(Arsenal::RIGHT)->GetSpec())
               : nullptr;
}

void PLAYER::UpdateMeleeTrigger()
{
    if (IsMovementLocked())
        return;
    const bool strikesByTrigger = m_hands.IsStowed() || GetBlade() || (GetGun() && !HasAmmunition());
    if (m_melee.TakePull(m_buttons.GetPull(CONTROL_ACTION::ATTACK), strikesByTrigger) || WantsToStrike())
        StartMelee();
}

/// The pad has one button for this and for taking weapons: where one lies, holding it takes that.
bool PLAYER::WantsToStrike()
{
    if (CONTROL_isKeyboardPlay())
        return TakePress(CONTROL_ACTION::MELEE);
    if (prompts.isDoorOpenable)
        return false;
    return prompts.weaponInReach ? m_buttons.DetectTap(CONTROL_ACTION::PICKUP) : TakePress(CONTROL_ACTION::PICKUP);
}

PLAYER_MELEE::STRIKE PLAYER::ChooseStrike()
{
    if (const MeleeSpec* blade = GetBlade())
        return blade->nameHash == "bknife"_name ? KNIFE : CLUB;
    if (GetGun())
        return HoldsLongGun() && !GetGun()->isPaired ? BUTT : JAB;
    return m_melee.TakeKick() ? KICK : PUNCH;
}

void PLAYER::StartMelee()
{
    if (m_melee.IsActive())
        return;
    SetAlert();
    Strike(ChooseStrike());
}

void PLAYER::StartDoorKick()
{
    Strike(DOOR_KICK);
}

void PLAYER::Strike(const PLAYER_MELEE::STRIKE& strike)
{
    constexpr float BLEND = 0.15f;
    if (m_melee.IsActive())
        return;
    StopAction();
    m_melee.Begin(strike);
    m_voice.Set("GLOBAL_EFFECTS", "M1_VOCAL_ATTACK");
    m_voice.PlayAtEntityKeep(this);
    m_hands.StartMorphMap(MORPH_NOTHING, strike.blendSeconds);
    m_anim.Play(strike.animation, {.flags = ANIM_PLAY_RESTART, .blendSeconds = BLEND});
}

void PLAYER::UpdateMelee()
{
    constexpr float BLEND = 0.15f;
    if (!m_anim.base.IsWaiting() && (!m_anim.IsPlayingAnim(m_melee.GetStrike().animation) || m_anim.IsFinished())) {
        m_melee.End();
        SelectAnimations();
        return m_hands.StartMorphMap(MORPH_REST, BLEND);
    }
    if (m_melee.UpdateWindow(m_anim.flags & ANIM_IS_STRIKING))
        PlaySwing();
    COLLIS_QUERY query = {.cell = cell, .kinds = 0xFFFF, .asksNeighbours = true, .entity = this};
    VEC3 point;
    if (m_melee.MayLand() && TouchesEnemy(query, &point) && query.entity)
        LandBlow(*query.entity, point);
}

void PLAYER::PlaySwing() const
{
    if (const MeleeSpec* blade = GetBlade())
        blade->launchSound.PlayAtEntity(this);
    else if (m_melee.GetStrike().kind != PLAYER_MELEE::BUTT)
        AUDIO_playEntitySound(this, "GLOBAL_EFFECTS", "THROW_SLOW");
}

/// Whether fist, foot or weapon touches anything.
bool PLAYER::TouchesEnemy(COLLIS_QUERY& query, VEC3* point) const
{
    constexpr float FIST = 0.24f;
    const auto bone = [this](int32_t number) { return m_anim.GetBoneWorldPosition(number); };
    const FURNITURE* const weapon = m_arsenal->GetHandModel(Arsenal::RIGHT);
    /// From a bone through another point, and a little farther.
    const auto sweep = [&](int32_t from, const VEC3& to, float radius, float stretch) {
        *point = bone(from);
        VEC3 axis = to - *point;
        const float length = VEC3_normalise(&axis, &axis) * stretch;
        if (!(length > 0))
            return false;
        CCapsule capsule(*point, radius, length, nullptr);
        capsule.axis = axis;
        return COLLIS_CapsuleQuery(capsule, query);
    };
    switch (m_melee.GetStrike().kind) {
    case PLAYER_MELEE::PUNCH:
        *point = bone(m_melee.GetWindow() == 1 ? ANIM_BONE_SKEL_RIGHT_HAND : ANIM_BONE_SKEL_LEFT_HAND);
        return COLLIS_SphereQuery(*point, FIST, query);
    case PLAYER_MELEE::KICK:
        return sweep(ANIM_BONE_SKEL_RIGHT_FOOT, bone(ANIM_BONE_SKEL_RIGHT_SHIN), FIST, 1);
    case PLAYER_MELEE::BUTT: return weapon && sweep(ANIM_BONE_SKEL_RIGHT_FOREARM, weapon->GetFirePoint(), 0.2f, 1.25f);
    case PLAYER_MELEE::BLADE: return weapon && sweep(ANIM_BONE_SKEL_RIGHT_HAND, weapon->GetPosition(), 0.25f, 3.2f);
    }
    return false;
}

void PLAYER::LandBlow(CELLENTITY& entity, const VEC3& point)
{
    if (entity.IsDying())
        return;
    if (entity.type == CELLENTITY_NPC) {
        auto& npc = static_cast<NPC&>(entity);
        if (!npc.IsDead())
            StrikePerson(npc, point);
    } else if (entity.type == CELLENTITY_FURNITURE || entity.type == CELLENTITY_CAR) {
        StrikeFurniture(static_cast<FURNITURE&>(entity));
    }
}

/// Who doesn't expect it falls at once; who fights can take some blows.
void PLAYER::StrikePerson(NPC& npc, const VEC3& point)
{
    constexpr float UNAWARE = 20;
    const bool isStealthy = npc.IsHostile() && !npc.stance.isFighting;
    const MeleeSpec* const blade = GetBlade();
    const VEC3 position = GetPosition(), way = position - npc.GetPosition();
    const float damage = blade ? blade->damageNpc : g_constants.health.combatDamageNpc;
    if (blade)
        blade->impactSound.PlayAtEntity(this);
    else
        AUDIO_playEntitySound(this, "GLOBAL_EFFECTS", "PUNCH");
    m_melee.Land();
    npc.ApplyMeleeHit({.damage = isStealthy ? damage * UNAWARE : damage,
                       .heading = ANGLE_headingFromVector(way.x, way.y),
                       .point = point,
                       .attacker = position,
                       .isArmed = blade != nullptr,
                       .isStealthy = isStealthy});
}

void PLAYER::StrikeFurniture(FURNITURE& piece)
{
    constexpr float DAMAGE = 10;
    const MeleeSpec* const blade = GetBlade();
    m_doors.isStruck |= piece.IsDoor();
    const float strength = blade ? blade->damageFurniture : g_constants.health.combatDamageFurniture;
    if (strength > 0 && !piece.GetDefinition().Is(DEF_IGNORE_MELEE) && piece.ApplyDamage(DAMAGE, FURNITURE_DAMAGE_HIT))
        piece.TakeAway();
    AUDIO_playEntitySound(this, "GLOBAL_EFFECTS", "STAMP");
    m_melee.Land();
}
