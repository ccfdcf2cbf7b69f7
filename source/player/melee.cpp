// Fists, feet, blades and the butts of guns. The clip says when a blow can land; until it ends he does nothing else.
#include <algorithm>
#include <cfloat>
#include <cmath>
#include <utility>

#include "base/debug/debug.h"
#include "collision/queries.h"
#include "collision/segmentcollider.h"
#include "controls/control.h"
#include "developer/constants.h"
#include "npcs/npc.h"
#include "furniture/furniture.h"
#include "player/player.h"
#include "weapons/arsenal.h"
#include "world/heading.h"
#include "world/iterate.h"

namespace {

// Carries a blow from the button to the damage. UpdateMeleeTrigger decides that he strikes,
// StartMelee chooses the blow, and Strike resets the state and plays the clip. From then on
// UpdateMelee aims and steps until the clip's first striking window opens, and looks for contact
// in each window. The first hit that counts moves the state from STRIKES to HAS_STRUCK, so one
// blow does not land twice; the state goes back to NONE when the clip ends or he has other plans.
constexpr PLAYER_MELEE::STRIKE PUNCH = {158, PLAYER_MELEE::PUNCH, 0.15f}, KICK = {159, PLAYER_MELEE::KICK, 0.15f},
               JAB = {160, PLAYER_MELEE::PUNCH, 0.05f}, BUTT = {161, PLAYER_MELEE::BUTT, 0.05f},
               CLUB = {162, PLAYER_MELEE::BLADE, 0.05f}, KNIFE = {163, PLAYER_MELEE::BLADE, 0.05f},
               DOOR_KICK = {166, PLAYER_MELEE::KICK, 0.15f};

float read(CONTROL_ACTION action, CONTROL_MODE mode)
{
    return CONTROL_readAction(CONTROL_getCurrent(), action, mode);
}

}  // namespace

// Null unless the right hand holds a weapon of the melee type, clubs included. The cast rests on
// that check of the type.
const MeleeSpec* PLAYER::GetBlade() const
{
    return m_arsenal->GetCurrentWeaponType(Arsenal::RIGHT) == WeaponSpec::Melee
               ? static_cast<const MeleeSpec*>(&m_arsenal->GetCurrentWeapon(Arsenal::RIGHT)->GetSpec())
               : nullptr;
}

void PLAYER::UpdateMeleeTrigger()
{
    // Two thresholds, so that one pull gives one blow: after a pull to 0.5, going back to 0.3 and
    // up again does nothing, but going below 0.15 first makes the next pull count.
    constexpr float FREE = 0.15f, PULLED = 0.4f;
    if (IsMovementLocked())
        return;
    const float trigger = read(CONTROL_ACTION::ATTACK, CONTROL_HELD);
    if (trigger < FREE)
        m_melee.isTriggerFree = true;
    // With a loaded gun in his hand the trigger is left to firing; an empty one makes it strike.
    const bool strikesByTrigger = m_action.isStowed || GetBlade() || (GetGun() && !HasAmmunition());
    if (trigger > PULLED && m_melee.isTriggerFree && strikesByTrigger) {
        m_melee.isTriggerFree = false;
        return StartMelee();
    }
    if (WantsToStrike())
        StartMelee();
}

/// The pad has one button for this and for taking weapons: where one lies, holding it takes that. A press that had to wait
/// for the end of a blow counts if there is still somebody to strike; so does one that comes when somebody has just fallen.
bool PLAYER::WantsToStrike()
{
    constexpr float SAME_FIGHT = 0.8f;
    // Counts up from the last kill, which StrikePerson sets to 0. With 0.5 on it a new press needs
    // another enemy beside him; with 1 he also strikes at the air.
    m_melee.secondsSinceKill += m_realTime;
    const bool hasKeys = CONTROL_isKeyboardPlay();
    const CONTROL_ACTION button = hasKeys ? CONTROL_ACTION::MELEE : CONTROL_ACTION::PICKUP;
    if (m_melee.state != PLAYER_MELEE::NONE || (!hasKeys && prompts.isDoorOpenable))
        return false;
    // Beside a weapon the pad's button counts only as a tap, which is known after the press itself
    // is over. So it passes as new without asking for a press in this frame.
    const bool isHeldToTake = !hasKeys && prompts.weaponInReach, isNew = isHeldToTake || read(button, CONTROL_PRESSED) != 0;
    return (!isHeldToTake || m_pickups.isTapped) && TakePress(button) &&
           ((isNew && m_melee.secondsSinceKill > SAME_FIGHT) || FindEnemyBeside());
}

PLAYER_MELEE::STRIKE PLAYER::ChooseStrike()
{
    if (const MeleeSpec* blade = GetBlade())
        return blade->nameHash == "bknife"_name ? KNIFE : CLUB;
    if (GetGun())
        return HoldsLongGun() ? BUTT : JAB;
    // The exchange hands back the old value and stores its opposite, so bare hands punch and kick
    // in turn. Each call moves this on: call it once for a blow.
    return std::exchange(m_melee.kicksNext, !m_melee.kicksNext) ? KICK : PUNCH;
}

void PLAYER::StartMelee()
{
    if (m_melee.state != PLAYER_MELEE::NONE)
        return;
    const NPC* const enemy = FindEnemyBeside();
    SetAlert();
    Strike(ChooseStrike());
    // Has to come after Strike, which clears this name. It stays empty when nobody is there or the
    // enemy already fights, and then the nearest one is looked for anew.
    m_melee.unaware = enemy && !enemy->brain.IsFighting() ? enemy->GetNameHash() : HASHNAME{};
}

/// In each frame until the blow can land, as the enemy may walk on. Who expects nothing notices nothing any more.
void PLAYER::AimAtEnemy()
{
    // Whoever was caught unaware stays the target even if somebody else comes nearer. Only when he
    // can no longer be found does the nearest enemy take his place.
    NPC* const unaware = m_melee.unaware ? NPC::Find(m_melee.unaware) : nullptr;
    const NPC* const enemy = unaware ? unaware : FindEnemyBeside();
    if (unaware)
        unaware->brain.SetBusy();
    if (!enemy) {
        if (m_mode == PLAYER_MODE::STANDARD)
            AimBlow(ANGLE_getFacing(m_aim.heading), 0);  // he strikes where he looks
        return;
    }
    // Without the height the step stays level, and the distance is the one along the floor.
    VEC3 way = enemy->GetPosition() - GetPosition();
    way.z = 0;
    const float distance = VEC3_normalise(&way, &way);
    AimBlow(way, distance);
}

/// The nearest one whom a step and a blow can reach, also in a doorway or over a crate, but nobody behind a wall. Who fights
/// behind his back counts as twice as far away, unless he looks there from his cover. At somebody who expects nothing he leaps.
NPC* PLAYER::FindEnemyBeside() const
{
    // The doubled distance only ranks people; reach is tested with the real one. Someone fighting
    // 2 behind him counts as 4 and loses to one 2.2 ahead, but is still within the 2.3 of a step
    // if he is alone.
    constexpr float STEP = 2.3f, LEAP = 3.2f, HIGHEST = 0.8f, WIDEST = 120, LOOKED_AT = 45, BEHIND = 2;
    constexpr VEC3 TO_SHOULDERS = {0, 0, 0.4f};
    float nearest = FLT_MAX;
    NPC* found = nullptr;
    if (!cell)
        return found;
    CELLENTITY_ITERATE people(cell, ITERATE_TYPE | ITERATE_NEIGHBOURS, CELLENTITY_NPC);
    while (CELLENTITY* entity = people.Next()) {
        auto& npc = static_cast<NPC&>(*entity);
        const VEC3 there = npc.GetPosition() - GetPosition();
        const float towards = ANGLE_headingFromVector(-there.x, -there.y);
        const bool isFighting = npc.brain.IsFighting();
        const bool isAhead = ANGLE_difference(towards, GetHeading()) < WIDEST ||
                             ANGLE_difference(towards, m_aim.heading) < LOOKED_AT;
        const float distance = std::hypot(there.x, there.y), counted = isAhead ? distance : distance * BEHIND;
        // Whoever is neither ahead nor fighting is passed over altogether. The wall is tested
        // last, only for those who pass everything else.
        if (counted < nearest && distance < (isFighting ? STEP : LEAP) && std::abs(there.z) < HIGHEST && npc.IsActive() &&
            !npc.IsDead() && npc.IsHostile() && (isAhead || isFighting) &&
            !COLLIS_isWallBetween(GetPosition() + TO_SHOULDERS, npc.GetPosition() + TO_SHOULDERS, cell, SEEN_BY_ALL))
            nearest = counted, found = &npc;
    }
    return found;
}

/// Who expects nothing is surely hit, and so is whoever stands at the other side of the same crate.
void PLAYER::StrikeSurely()
{
    constexpr float REACH = 1.5f, OVER_CRATE = 1.9f;
    constexpr VEC3 NECK = {0, 0, 0.5f};
    // If the unaware one has gone, nobody else is surely hit in his place, unlike in AimAtEnemy.
    NPC* const npc = m_melee.unaware ? NPC::Find(m_melee.unaware) : FindEnemyBeside();
    if (!npc || npc->IsDead())
        return;
    const VEC3 way = npc->GetPosition() - GetPosition();
    VEC3 solid;
    const bool isOverCrate = FindSolid(GetPosition(), npc->GetPosition(), &solid);
    // The 0 lets no distance pass: a fighting enemy with nothing solid between them is hit only if
    // TouchesEnemy finds contact. At 1.7 an enemy behind a crate is struck, an unaware one in the
    // open is not.
    if (VEC3_length(&way) < (isOverCrate ? OVER_CRATE : m_melee.unaware ? REACH : 0))
        StrikePerson(*npc, npc->GetPosition() + NECK);
}

/// He turns to what he strikes, and steps as near as he reaches.
void PLAYER::AimBlow(const VEC3& direction, float distance)
{
    constexpr float REACH = 0.7f, TURN_RATE = 720;
    m_turn = {.isActive = true, .target = ANGLE_headingFromVector(-direction.x, -direction.y), .speed = TURN_RATE};
    // From 1.8 away he has 1.1 to go; nearer than 0.7 he stays where he is and never steps back.
    m_melee.stepsAhead = direction * std::max(distance - REACH, 0.0f);
}

// Goes past StartMelee, so no enemy is looked for. UpdateMelee knows this blow by its clip: it
// neither aims it at people nor cuts it short.
void PLAYER::StartDoorKick()
{
    Strike(DOOR_KICK);
}

void PLAYER::Strike(const PLAYER_MELEE::STRIKE& strike)
{
    constexpr float BLEND = 0.15f;
    // Asked here too, as a door kick comes without StartMelee's check.
    if (m_melee.state != PLAYER_MELEE::NONE)
        return;
    StopAction();
    m_melee.state = PLAYER_MELEE::STRIKES;
    m_melee.strike = strike;
    m_melee.windows = 0;
    m_melee.isInWindow = false;
    m_melee.stepsAhead = {};
    m_melee.unaware = {};
    m_voice.Set("GLOBAL_EFFECTS", "M1_VOCAL_ATTACK");
    m_voice.PlayAtEntityKeep(this);
    StartMorphMap(1, MORPH_NOTHING, strike.blendSeconds);
    m_anim.Play(strike.animation, {.flags = ANIM_PLAY_RESTART, .blendSeconds = BLEND});
}

void PLAYER::UpdateMelee()
{
    constexpr float BLEND = 0.15f;
    // While the clip still waits to begin, another one may be playing; without the first test the
    // blow would be over before it started.
    const bool isOver =
        !m_anim.base.IsWaiting() && (!m_anim.IsPlayingAnim(m_melee.strike.animation) || m_anim.IsFinished());
    // True between two windows as well, so somebody who wants to go on can give up the second
    // punch.
    const bool isDone = m_melee.windows > 0 && !(m_anim.flags & ANIM_IS_STRIKING) &&
                        m_melee.strike.animation != DOOR_KICK.animation;
    if (isOver || (isDone && HasOtherPlans())) {
        m_melee.state = PLAYER_MELEE::NONE;
        SelectAnimations();
        return StartMorphMap(1, MORPH_REST, BLEND);
    }
    // Once the first window has opened the aim is fixed, and StepAhead only walks what is left of
    // the way.
    if (m_melee.windows == 0 && m_melee.strike.animation != DOOR_KICK.animation)
        AimAtEnemy();
    StepAhead();
    const bool isInWindow = m_anim.flags & ANIM_IS_STRIKING;
    // Only the frame in which a window opens counts it and sounds the swing. The count must be up
    // before TouchesEnemy, which chooses the fist by it.
    if (isInWindow && !m_melee.isInWindow) {
        ++m_melee.windows;
        PlaySwing();
        m_doors.isStruck |= m_melee.strike.animation == DOOR_KICK.animation;  // it also meets frames and posts
    }
    m_melee.isInWindow = isInWindow;
    // May already land the blow, so the state is asked again before the search for contact below.
    if (isInWindow && m_melee.state == PLAYER_MELEE::STRIKES)
        StrikeSurely();
    COLLIS_QUERY query = {.cell = cell, .kinds = 0xFFFF, .asksNeighbours = true, .entity = this};
    VEC3 point;
    if (isInWindow && m_melee.state == PLAYER_MELEE::STRIKES && TouchesEnemy(query, &point) && query.entity)
        LandBlow(*query.entity, point);
}

/// Who wants to go, aim or fire does not wait until his arm is back.
bool PLAYER::HasOtherPlans() const
{
    constexpr float GOES = 0.2f;
    constexpr CONTROL_ACTION PLANS[] = {CONTROL_ACTION::COVER, CONTROL_ACTION::CROUCH, CONTROL_ACTION::RELOAD};
    // The presses are only looked at here, to learn whether one is still waiting.
    return m_movement.stick.deflection > GOES || (GetGun() && (m_zoom.IsOn() || m_action.wantsShot)) ||
           std::ranges::any_of(PLANS, [this](CONTROL_ACTION plan) { return m_presses.GetSecondsLeft(plan) > 0; });
}

void PLAYER::StepAhead()
{
    constexpr float PACE = 8.5f;
    VEC3 way = m_melee.stepsAhead;
    // The last step is cut to what remains, so he does not overshoot. At 0.02 seconds a frame he
    // goes 0.17, and a way of 1.1 takes seven frames.
    const float distance = VEC3_normalise(&way, &way), step = std::min(distance, PACE * m_frameTime);
    m_anim.SetPosition(GetPosition() + way * step);
    m_melee.stepsAhead = way * (distance - step);
}

void PLAYER::PlaySwing() const
{
    if (const MeleeSpec* blade = GetBlade())
        blade->launchSound.PlayAtEntity(this);
    else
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
        // The stretch multiplies the way between the two points: for a gun's butt 0.4 becomes 0.5,
        // for a blade 0.1 becomes 0.32.
        const float length = VEC3_normalise(&axis, &axis) * stretch;
        // Two points in the same place give no direction to sweep along, and so no contact.
        if (!(length > 0))
            return false;
        CCapsule capsule(*point, radius, length, nullptr);
        capsule.axis = axis;
        return COLLIS_CapsuleQuery(capsule, query);
    };
    // The first window of a punch belongs to the right hand, later ones to the left. Butt and
    // blade need the weapon's model and touch nothing without it.
    switch (m_melee.strike.kind) {
    case PLAYER_MELEE::PUNCH:
        *point = bone(m_melee.windows == 1 ? ANIM_BONE_SKEL_RIGHT_HAND : ANIM_BONE_SKEL_LEFT_HAND);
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
    // What is dying, like the dead below, does not use up the blow: the state stays at STRIKES,
    // and a later frame may still hit something else.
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

void PLAYER::StrikePerson(NPC& npc, const VEC3& point)
{
    constexpr float HOSTILE = 20;
    const MeleeSpec* const blade = GetBlade();
    const VEC3 position = GetPosition(), way = position - npc.GetPosition();
    const bool isUnaware = m_melee.unaware == npc.GetNameHash();
    // The unaware lose all the health they have; others take the blade's damage or that of bare
    // hands. Against a hostile one this is multiplied by 20 below, so 5 becomes 100.
    const float damage = isUnaware ? npc.health : blade ? blade->damageNpc : g_constants.health.combatDamageNpc;
    if (blade)
        blade->impactSound.PlayAtEntity(this);
    else
        AUDIO_playEntitySound(this, "GLOBAL_EFFECTS", "PUNCH");
    m_melee.state = PLAYER_MELEE::HAS_STRUCK;
    if (npc.IsHostile())
        ShowHit();  // his own back hides much of it
    npc.ApplyMeleeHit({.damage = npc.IsHostile() ? damage * HOSTILE : damage,
                       .heading = ANGLE_headingFromVector(way.x, way.y),
                       .point = point,
                       .attacker = position,
                       .isArmed = blade != nullptr,
                       .isStealthy = npc.IsHostile() && (isUnaware || !npc.brain.IsFighting())});
    // Asked after the hit, as only that shows whether he fell. It starts the pause in which
    // WantsToStrike ignores presses with no enemy near.
    if (npc.IsDead())
        m_melee.secondsSinceKill = 0;
}

void PLAYER::StrikeFurniture(FURNITURE& piece)
{
    constexpr float DAMAGE = 10;
    const MeleeSpec* const blade = GetBlade();
    // A door counts as struck even if the blow does it no damage.
    m_doors.isStruck |= piece.IsDoor();
    // Only decides whether there is damage at all: above 0 the piece takes the same 10, whether
    // this is 3 or 30.
    const float strength = blade ? blade->damageFurniture : g_constants.health.combatDamageFurniture;
    if (strength > 0 && !piece.GetDefinition().Is(DEF_IGNORE_MELEE) && piece.ApplyDamage(DAMAGE, FURNITURE_DAMAGE_HIT))
        piece.TakeAway();
    AUDIO_playEntitySound(this, "GLOBAL_EFFECTS", "STAMP");
    m_melee.state = PLAYER_MELEE::HAS_STRUCK;
}
