// What the player holds: taking a weapon in hand, putting it away, changing it.
#include "controls/control.h"
#include "furniture/furniture.h"
#include "player/player.h"
#include "weapons/arsenal.h"

// The order matters: at a mounted gun or in a throw, the right hand may hold something that he
// will not keep, so the name noted beforehand goes first. Empty hands give an empty name.
HASHNAME PLAYER::GetKeptWeapon() const
{
    const Weapon* const held = m_arsenal->GetCurrentWeapon(Arsenal::RIGHT);
    return m_mode == PLAYER_MODE::MOUNTED ? m_gun.held
           : m_hands.IsThrowing()         ? m_throw.GetWeapon()
           : held                         ? held->GetSpec().nameHash
                                          : HASHNAME();
}

bool PLAYER::HasAmmunition() const
{
    // Rounds in the gun and in reserve both count, and one such gun is enough.
    for (int32_t slot = 0; slot < Arsenal::HELD_SLOTS; ++slot)
        if (const GunWeapon* gun = m_arsenal->GetGunWeapon(slot); gun && gun->RoundsRemaining + gun->ClipsRemaining > 0)
            return true;
    return false;
}

void PLAYER::TakeInHand(Arsenal::HAND hand)
{
    const FURNITURE* const model = m_arsenal->GetHandModel(hand);
    // A model that he already holds is not attached again, so this can be called at each change of
    // weapon.
    if (model && model->holder != this)
        m_arsenal->AttachHandModel(hand, *this, &m_anim);
}

/// Whatever the right hand holds now is ready for use; a second one goes into the left hand.
void PLAYER::EquipWeapon()
{
    const Weapon* const weapon = m_arsenal->GetCurrentWeapon(Arsenal::RIGHT);
    // The left hand is always emptied first and filled again only for a pair, so no second gun is
    // left over from the weapon before.
    m_arsenal->Holster(Arsenal::LEFT);
    if (weapon && weapon->isPaired)
        m_arsenal->SelectWeapon(weapon->GetSpec().nameHash, Arsenal::LEFT);
    TakeInHand(Arsenal::LEFT);
    TakeInHand(Arsenal::RIGHT);
    m_hands.TakeUp();
    // With empty hands the crosshair keeps its last style.
    if (weapon) {
        const WeaponSpec::CROSSHAIR_STYLE& style = weapon->GetSpec().crosshair;
        m_crosshair.SetStyle({style.main, style.inner, style.baseSize, style.spreadSize});
    }
    SelectAnimations();
    // StartMorphMap reads m_clips at once: clips chosen after it would not show until the map is
    // refreshed or started anew.
    m_hands.StartMorphMap(m_hands.IsReady() ? MORPH_RAISED : MORPH_REST, 0.25f);
}

void PLAYER::StowWeapons()
{
    // Ends the zoom and gives the camera its usual view back, as there will be no gun to look
    // through.
    ResetView();
    m_arsenal->Holster(Arsenal::LEFT);
    m_arsenal->Holster(Arsenal::RIGHT);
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
    // The model must hang on his hand before it is let go, so that it falls from there.
    TakeInHand(hand);
    if (FURNITURE* model = m_arsenal->TakeHandModel(hand)) {
        model->quantity = rounds;
        model->Drop({}, SPIN);
    }
}

/// It lies there with its rounds. Of two guns the second one is empty.
void PLAYER::DropWeapons()
{
    const Weapon* const weapon = m_arsenal->GetCurrentWeapon(Arsenal::RIGHT);
    if (!weapon)
        return;
    // Noted now, because the weapon is asked for nothing more once Remove has taken it out of the
    // arsenal.
    const HASHNAME name = weapon->GetSpec().nameHash;
    // A gun with 7 rounds loaded and 21 in reserve lies there with 28; anything that is not a gun
    // counts as 1.
    const int32_t rounds = GetGun() ? GetGun()->RoundsRemaining + GetGun()->ClipsRemaining : 1;
    DropFromHand(Arsenal::LEFT, 0);
    DropFromHand(Arsenal::RIGHT, rounds);
    m_arsenal->Remove(name);
    m_hands.Stow();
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
    // Comes after the flag has changed, since EquipWeapon decides by it whether the left hand gets
    // a gun.
    EquipWeapon();
}

/// Behind the last one his hands are empty.
void PLAYER::UpdateWeaponSwitch()
{
    // Leaves before any TakePress, so no press is taken here during a blow or a throw.
    if (m_melee.IsActive() || m_hands.IsThrowing())
        return;
    // When the arsenal finds nothing to select, he puts everything away.
    const auto change = [&](bool isFound) { isFound ? EquipWeapon() : StowWeapons(); };
    if (TakePress(CONTROL_ACTION::DUAL_WEAPON))
        ToggleSecondGun();
    if (TakePress(CONTROL_ACTION::HOLSTER_WEAPON))
        m_hands.IsStowed() ? DrawWeapon() : StowWeapons();
    if (TakePress(CONTROL_ACTION::NEXT_WEAPON))
        change(m_arsenal->SelectNext(Arsenal::RIGHT, m_lastSlot));
    if (TakePress(CONTROL_ACTION::PREVIOUS_WEAPON))
        change(m_arsenal->SelectPrevious(Arsenal::RIGHT, m_lastSlot));
    // Needs the actions for the slots to follow WEAPON_1 without a gap: slot 2 asks for the second
    // action after it.
    for (int32_t slot = 0; slot < Arsenal::HELD_SLOTS; ++slot)
        if (TakePress(static_cast<CONTROL_ACTION>(static_cast<int32_t>(CONTROL_ACTION::WEAPON_1) + slot)))
            change(m_arsenal->SelectSlot(Arsenal::RIGHT, slot));

    // Nothing is left in the gun that he fired last.
    const GunWeapon* const gun = GetGun();
    // The gun is fetched after the keys were handled, so this judges the one he holds now. If no
    // held slot has a round left, he keeps the empty gun instead of searching again.
    if (m_hands.HasFired() && gun && gun->isEmpty && HasAmmunition())
        change(m_arsenal->SelectBestGun(Arsenal::RIGHT));
}

void PLAYER::UpdateReadyPose()
{
    const PLAYER_STICK& stick = m_movement.stick;
    // Set before UpdateReady, and also during a blow, when UpdateReady is not called. Its windsUp
    // is what holds a throw back in PLAYER_HANDS::IsWindingUp. A stick at 180 degrees counts as a
    // step back when pushed to 0.95, but not at 0.5.
    m_hands.SetPose({.isInCover = m_mode == PLAYER_MODE::COVER,
                     .isOnHisWay = m_mode == PLAYER_MODE::COVER && m_cover.IsOnHisWay(),
                     .isHeldUp = IsHeldUp(),
                     .isZoomed = m_zoom.IsOn(),
                     .stepsBack = stick.heading > 90 && stick.heading < 270 && stick.deflection > 0.9f,
                     .windsUp = m_throw.IsWindingUp(),
                     .torso = m_aim.torso});
    if (!m_melee.IsActive() && m_hands.UpdateReady(m_frameTime))
        SelectAnimations();
}
