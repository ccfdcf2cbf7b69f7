// A man's frame: his clip moves him, his mind chooses, and the ground and the walls have the last word.
#include <algorithm>
#include <cmath>

#include "animation/anim.h"
#include "animation/spine.h"
#include "collision/collismaterial.h"
#include "collision/constraints.h"
#include "developer/dbg.h"
#include "developer/editor.h"
#include "interface/hud.h"
#include "npcs/npc.h"
#include "npcs/npc_local.h"
#include "player/player.h"
#include "program/state.h"
#include "skeletons/skeleton.h"
#include "weapons/armoury.h"
#include "world/portal.h"

void NPC::Update(float seconds)
{
    if (!m_anim || IsLost() || !(cell->flags & CELL_PRESENT))
        return;
    SetVisible(m_isActive);
    if (!m_isActive)
        return;
    const NPC_LABELS& labels = NPC_getLabels();
    const PLAYER* const player = MAIN_getPlayer();
    collider.hitScale = player && player->IsAiming() ? 3.4f : 2.5f;
    float animationSeconds = labels.isPaused ? 0 : seconds;
    if (m_isBurning) {
        constexpr float SHARE = 0.2f, HURRY = 0.25f;
        ApplyDamage(traits.health > 0 ? traits.health * SHARE * seconds : 1);
        if (IsDying())
            return;
        animationSeconds *= 1 + HURRY * (1 - GetHealthShare());
    }
    const ANM_TIME_SCOPE time(animationSeconds);  // his mind asks, too, which clip is over
    UpdateBody(animationSeconds);
    StandOut(player && player->slowMotion.IsActive());
    if (!labels.isPaused)
        brain.Update(seconds);
    if (m_isTracked)
        HUD::SetTrackerHealth(100 * GetHealthShare());
    if (IsDying())
        return;
    UpdateMovement(seconds);
    if (IsDying())  // run over
        return;
    PlantFeet(animationSeconds);
    if (m_isBurning && !m_voice.IsPlaying())
        Scream();
    DrawDebug();
}

/// The slow world is there to aim at them, whatever they wear and stand before.
void NPC::StandOut(bool on)
{
    constexpr VEC3 PALE = {80, 85, 90};
    if (on != ((m_anim->model.flags & MODEL_COLOUR_C_GIVEN) != 0))
        m_anim->model.OverrideColourC(on, &PALE);
}

/// Outside all cells, or after a long fall, he is gone; but who takes no damage waits there until a script brings him
/// back.
bool NPC::IsLost()
{
    constexpr float LONGEST_FALL = 5;
    if (!cell && QVN_EDITOR::IsActive())
        EnterFirstCell(GetPosition() - VEC3{0, 0, GetHipHeight()});
    if (cell && movement.fallSeconds <= LONGEST_FALL)
        return false;
    if (!std::exchange(m_isLossLogged, true))
        DEBUG_printf("AI:WARNING: NPC %s is being deleted as it is out of cell or continuously falling\n", GetName());
    death.leavesNothing = true;
    if (takesDamage)
        Die();
    return true;
}

/// His clip carries him; who stands only sways.
bool NPC::IsWalking() const
{
    constexpr float SLOWEST = 0.4f;
    const VEC3& step = m_anim->GetRootStep();
    return std::hypot(step.x, step.y) > SLOWEST * anm_System::Instance()->frameTime;
}

/// His head goes first, then his shoulders, then his hips. In a fight all of it is quick.
void NPC::Turn(float seconds)
{
    constexpr float FASTEST_IN_FIGHT = 500, FASTEST = 170, STANDING = 4.8f, WALKING = 8;
    constexpr float HEAD_LEAD = 55, HEAD_RATE = 9, TWIST = 24, TWIST_RATE = 6, TWIST_SHARE = 0.45f, LOOK_SHARE = 0.3f;
    float& lag = m_anim->turnLag;
    if (stance.isFighting || critter != CRITTER::NONE) {
        const float turn = FASTEST_IN_FIGHT * seconds;
        lag -= std::clamp(lag, -turn, turn);
        m_turnSpeed = 0;
    } else {
        const float haste = IsWalking() ? WALKING : STANDING;
        const float rest = std::exp(-haste * seconds), before = lag, swing = m_turnSpeed + haste * lag;
        const float most = FASTEST * seconds;
        lag += std::clamp((lag + swing * seconds) * rest - lag, -most, most);
        m_turnSpeed = seconds > 0 ? (lag - before) / seconds : 0;
    }
    const auto follow = [seconds](float& value, float wanted, float rate) {
        value += (wanted - value) * std::min(rate * seconds, 1.0f);
    };
    const bool aims = stance.isFighting;
    const float twist = lag * TWIST_SHARE + m_anim->GetLookTurn() * LOOK_SHARE,
                head = std::clamp(lag, -HEAD_LEAD, HEAD_LEAD);
    follow(m_twist, aims ? 0 : std::clamp(twist, -TWIST, TWIST), TWIST_RATE);
    follow(m_anim->lead, aims ? 0 : head - m_twist, HEAD_RATE);
    m_spine->SetTwist(m_twist);
}

/// Who stops is carried on a little, and comes back. Standing he may shift his weight and lean as his clip likes, and who
/// sits stays.
void NPC::Sway(float seconds)
{
    constexpr float FREE = 0.06f, RETURN = 5, DRIFT = 0.15f, WALKING = 4;
    if (!std::exchange(m_standsAtPlace, false))
        m_leaning = {};
    const VEC3 leaning = m_leaning;
    VEC3& sway = m_anim->sway;
    const float x = sway.x - leaning.x, y = sway.y - leaning.y, distance = std::hypot(x, y);
    if (distance == 0 || (Sits() && std::hypot(sway.x, sway.y) < GetReach()))
        return;
    const float way =
        (IsWalking() ? WALKING * distance : std::max(distance - FREE, 0.0f) * RETURN + distance * DRIFT) * seconds;
    const float rest = std::max(1 - way / distance, 0.0f);
    sway.x = leaning.x + x * rest, sway.y = leaning.y + y * rest;
}

void NPC::PlantFeet(float seconds)
{
    Sway(seconds);
    const bool stands = critter == CRITTER::NONE && !m_isPlayerDouble && !movement.isAttached && !movement.isInWater &&
                        !floor.isLost && !m_anim->base.IsAbsolute();
    stands ? feet.Update(*m_anim, seconds) : feet.Reset(*m_anim);
}

void NPC::UpdateBody(float seconds)
{
    if (!m_isPlayerDouble) {
        Turn(seconds);
        CarryGun(seconds);
        CarryLoad();
        LowerArms(seconds);
    }
    m_lastPosition = m_anim->GetPosition();
    m_anim->Update(cell);
    if (m_isPlayerDouble && MAIN_getPlayer())
        MAIN_getPlayer()->SetCell(cell);
    GetArsenal().Update(seconds, GetPosition());
}

// ---- Movement -------------------------------------------------------------------------------------------------------

void NPC::UpdateSpine(float seconds)
{
    constexpr float FALL = 360;
    if (m_spineAim > 0 && m_spineHold > 0)
        m_spineHold -= seconds;
    else
        m_spineAim = std::max(m_spineAim - FALL * seconds, 0.0f);
    m_spine->SetAim(m_spineAim, 0);
}

/// Sets his height to that of the floor; false when there is none near.
bool NPC::FollowFloor(VEC3& position)
{
    if (!movement.cannotFall && !movement.keepsHeight && !CELL::ProbeFloor(floor, *this, &position))
        return false;
    position.z = floor.height + GetHipHeight();
    collider.ownerVerticalSpeed = 0;
    return true;
}

void NPC::UpdateMovement(float seconds)
{
    UpdateSpine(seconds);
    movement.isInWater = movement.touchesPerson = false;
    if (isHeld)
        m_anim->SetPosition(m_lastPosition);  // whatever his clip does
    VEC3 position = GetPosition();
    if (movement.isAttached || isHeld) {
        UpdateCell(position);
        collider.Reset();  // what carries him puts him anywhere
        collider.Move(this, m_anim->GetBoneWorldMatrix(ANIM_BONE_SKEL_SPINE), &position);
        return;
    }
    Glide(position, seconds);
    position.z += collider.ownerVerticalSpeed * seconds;
    UpdateCell(position);
    FollowFloor(position);
    MTX spine = m_anim->GetBoneWorldMatrix(ANIM_BONE_SKEL_SPINE);
    if (Sits() || m_standsAtPlace)  // what he sits on or leans against would push him away
        MTX_setPosition(&spine, MTX_getRow(spine, 3) - m_anim->sway);
    const bool isBlocked = collider.Move(this, spine, &position);
    if (IsDying())
        return;
    if (isBlocked) {
        UpdateCell(position);
        FollowFloor(position);
        movement.touchesPerson = std::ranges::any_of(
            collider.GetTouched(), [](const CELLENTITY* entity) { return entity->type == CELLENTITY_NPC; });
    }
    Fall(position, seconds);
    Float(position);
    m_anim->SetPosition(position);
    UpdateCell(position);
    OpenDoors();
}

/// A clip that takes him anywhere ends it.
void NPC::Glide(VEC3& position, float seconds)
{
    constexpr float SPEED = 0.7f;
    const VEC3& step = m_anim->GetRootStep();
    const float x = m_glide.place.x - position.x, y = m_glide.place.y - position.y, way = std::hypot(x, y);
    if (!m_glide.isOn || step.x != 0 || step.y != 0 || way == 0) {
        m_glide.isOn = false;
        return;
    }
    const float share = std::min(SPEED * seconds / way, 1.0f);
    position.x += x * share;
    position.y += y * share;
}

void NPC::Fall(const VEC3& position, float seconds)
{
    constexpr float GRAVITY = 19.62f, FASTEST = -19.62f;
    if (movement.cannotFall || movement.keepsHeight || !floor.isLost) {
        const COLLISMATERIAL* const material =
            floor.material >= 0 ? COLLISMATERIAL::GetByIndex(static_cast<uint32_t>(floor.material)) : nullptr;
        movement.isInWater = material && material->name == "WATER"_name;
        movement.fallSeconds = 0;
        return;
    }
    if (collider.ownerVerticalSpeed > FASTEST)
        collider.ownerVerticalSpeed -= GRAVITY * seconds;
    floor.height = position.z - GetHipHeight();
    movement.fallSeconds += seconds;
}

void NPC::Float(VEC3& position) const
{
    const PLAYER* const player = MAIN_getPlayer();  // who knows where the water is
    if (!isFloater || !movement.isInWater || !player)
        return;
    const float depth = critter != CRITTER::NONE ? brain.closeCombat.depth : 0;
    position.z = std::max(position.z, player->waterLevel - GetHipHeight() / 2 - depth);
}

/// The nearest one, when he stands before it.
void NPC::OpenDoors() const
{
    constexpr float REACH = 2;
    if (!cell)
        return;
    PORTAL* nearest = nullptr;
    float best = REACH * REACH;
    const VEC3 position = GetPosition();
    for (PORTAL* const door : cell->portals) {
        const float distance = door && !door->GetDoors().empty() ? VEC3_distanceSq(&door->box.centre, &position) : best;
        if (distance < best) {
            best = distance;
            nearest = door;
        }
    }
    if (nearest)
        nearest->Open(cell, false, 1);
}

// ---- For those who build levels -------------------------------------------------------------------------------------

void NPC::DrawDebug()
{
    constexpr VEC3 ABOVE = {0, 0, 0.5f};
    constexpr int32_t MOST_DOTS = 99;
    const NPC_LABELS& labels = NPC_getLabels();
    const VEC3 head = m_anim->GetBoneWorldPosition(ANIM_BONE_SKEL_HEAD) + ABOVE;
    if (labels.showsBones)
        m_anim->DrawBones();
    if (labels.showsCollision)
        CONSTRAINTS::DrawPrimitive(*collider.shape, DRAW_CYAN);
    if (labels.showsState)
        DBG_printAtWorld(head, 0, "%s:%s", AI_STATE::GetStateName(brain.GetStateId()), GetName());
    if (labels.showsHealth) {
        char dots[MOST_DOTS + 1] = {};
        std::fill_n(dots, 1 + std::clamp(static_cast<int32_t>(health / Armoury::GetFurnitureUnit()), 0, MOST_DOTS - 1), '.');
        DBG_printAtWorld(head, 1, "%s", dots);
    }
    if (labels.killsEnemies && IsHostile())
        ApplyDamage(10000000);
}
