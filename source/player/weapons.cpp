// What he holds: taking a weapon in hand, putting it away, changing it.
#include "controls/control.h"
#include "furniture/furniture.h"
#include "player/player.h"
#include "weapons/arsenal.h"

constexpr int32_t HELD_SLOTS = 3;  ///< What comes behind them is thrown, or mounted.

GunWeapon* PLAYER::GetGun() const
{
    return m_arsenal->GetCurrentGun(Arsenal::RIGHT);
}

HASHNAME PLAYER::GetKeptWeapon() const
{
    const Weapon* const held = m_arsenal->GetCurrentWeapon(Arsenal::RIGHT);
    return m_mode == PLAYER_MODE::MOUNTED         ? m_gun.held
           : m_throw.state != PLAYER_THROW::IDLE ? m_throw.held
           : held                                ? held->GetSpec().nameHash
                                                 : HASHNAME();
}

bool PLAYER::HoldsLongGun() const
{
    return GetGun() && m_arsenal->GetCurrentHold(Arsenal::RIGHT) == HOLD_BOTH_HANDED;
}

bool PLAYER::HasAmmunition() const
{
    for (int32_t slot = 0; slot < HELD_SLOTS; ++slot)
        if (const GunWeapon* gun = m_arsenal->GetGunWeapon(slot); gun && gun->RoundsRemaining + gun->ClipsRemaining > 0)
            return true;
    return false;
}

void PLAYER::TakeInHand(Arsenal::HAND hand)
{
    const FURNITURE* const model = m_arsenal->GetHandModel(hand);
    if (model && model->holder != this)
        m_arsenal->AttachHandModel(hand, *this, &m_anim);
}

/// Whatever the right hand holds now is ready for use; a second one goes into the left hand.
void PLAYER::EquipWeapon()
{
    const Weapon* const weapon = m_arsenal->GetCurrentWeapon(Arsenal::RIGHT);
    m_arsenal->Holster(Arsenal::LEFT);
    if (weapon && weapon->isPaired)
        m_arsenal->SelectWeapon(weapon->GetSpec().nameHash, Arsenal::LEFT);
    TakeInHand(Arsenal::LEFT);
    TakeInHand(Arsenal::RIGHT);
    m_action.isStowed = !weapon;
    m_action.ForgetShots();
    m_action.wantsReload = false;
    m_action.kind = ACTION_NONE;
    m_action.recoil = 0;
    m_throw.state = PLAYER_THROW::IDLE;
    m_throw.isHeard = false;
    if (weapon) {
        const WeaponSpec::CROSSHAIR_STYLE& style = weapon->GetSpec().crosshair;
        m_crosshair.SetStyle(style.baseSize > 0 ? CROSSHAIR_STYLE{style.main, style.inner, style.baseSize, style.spreadSize}
                                                : CROSSHAIR_STYLE{});
    }
    SelectAnimations();
    StartMorphMap(1, m_action.isReady ? MORPH_RAISED : MORPH_REST, 0.25f);
}

void PLAYER::StowWeapons()
{
    ResetView();
    m_arsenal->Holster(Arsenal::LEFT);
    m_arsenal->Holster(Arsenal::RIGHT);
    m_action.isReady = false;
    EquipWeapon();
}

void PLAYER::DrawWeapon()
{
    m_arsenal->RestorePrevious(Arsenal::RIGHT);
    EquipWeapon();
}

void PLAYER::DropFromHand(Arsenal::HAND hand, int32_t rounds)
{
    constexpr VEC3 SPIN = {2, 3, 1};
    constexpr int32_t BONES[] = {ANIM_BONE_SKEL_LEFT_HAND, ANIM_BONE_SKEL_RIGHT_HAND};
    TakeInHand(hand);
    if (FURNITURE* model = m_arsenal->TakeHandModel(hand)) {
        model->quantity = rounds;
        model->AttachToMount(0, BONES[hand]);
        model->Drop({}, SPIN);
    }
}

/// It lies there with its rounds. Of two guns the second one is empty.
void PLAYER::DropWeapon()
{
    const Weapon* const weapon = m_arsenal->GetCurrentWeapon(Arsenal::RIGHT);
    if (!weapon)
        return;
    const HASHNAME name = weapon->GetSpec().nameHash;
    const int32_t rounds = GetGun() ? GetGun()->RoundsRemaining + GetGun()->ClipsRemaining : 1;
    DropFromHand(Arsenal::LEFT, 0);
    DropFromHand(Arsenal::RIGHT, rounds);
    m_arsenal->Remove(name);
    m_action.isStowed = true;
}

/// Two guns have a clip each.
void PLAYER::ToggleSecondGun()
{
    GunWeapon* const gun = GetGun();
    if (!gun || !gun->isPairAvailable)
        return;
    gun->isPaired = !gun->isPaired;
    if (gun->isPaired)
        gun->LoadClip();
    else
        gun->UnloadClip();
    EquipWeapon();
}

/// Behind the last one his hands are empty.
void PLAYER::UpdateWeaponSwitch()
{
    if (m_melee.IsActive() || m_throw.state != PLAYER_THROW::IDLE)
        return;
    const auto change = [&](bool isFound) { isFound ? EquipWeapon() : StowWeapons(); };
    if (TakePress(CONTROL_ACTION::DUAL_WEAPON))
        ToggleSecondGun();
    if (TakePress(CONTROL_ACTION::HOLSTER_WEAPON))
        m_action.isStowed ? DrawWeapon() : StowWeapons();
    if (TakePress(CONTROL_ACTION::NEXT_WEAPON))
        change(m_arsenal->SelectNext(Arsenal::RIGHT, HELD_SLOTS - 1));
    if (TakePress(CONTROL_ACTION::PREVIOUS_WEAPON))
        change(m_arsenal->SelectPrevious(Arsenal::RIGHT, HELD_SLOTS - 1));
    for (int32_t slot = 0; slot < HELD_SLOTS; ++slot)
        if (TakePress(static_cast<CONTROL_ACTION>(static_cast<int32_t>(CONTROL_ACTION::WEAPON_1) + slot)))
            change(m_arsenal->SelectSlot(Arsenal::RIGHT, slot));

    // Nothing is left in the gun that he fired last.
    const GunWeapon* const gun = GetGun();
    if (m_action.secondsSinceShot < 2 && gun && gun->isEmpty && HasAmmunition())
        change(m_arsenal->SelectBestGun(Arsenal::RIGHT));
}
