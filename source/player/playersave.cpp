#include "player/playersave.h"

#include <algorithm>

#include "animation/characters.h"
#include "developer/constants.h"
#include "npcs/corpse.h"
#include "player/player.h"
#include "program/state.h"
#include "weapons/arsenal.h"
#include "world/cell_section.h"

void PLAYER_SAVE::Track(uint32_t currentSection, float seconds)
{
    const CELL_SECTION* const current = CELL_SECTION::FindSection(static_cast<int32_t>(currentSection));
    if (currentSection != section && current && (currentSection == 1 || current->IsCheckpoint())) {
        checkpointSection = currentSection;
        Snapshot();
    }
    section = currentSection;
    noticeTime = std::max(noticeTime - seconds, 0.0f);
}

void PLAYER_SAVE::Snapshot()
{
    constexpr float NOTICE_SECONDS = 1.5f;
    PLAYER* const player = MAIN_getPlayer();
    if (!player)
        return;
    slowMotion = static_cast<uint32_t>(std::max(CORPSE::GetKillRack(), 0.0f));
    health = player->health.GetHealth();
    armour = player->health.GetArmour();
    const Arsenal& arsenal = *player->GetArsenal();
    for (int32_t slot = 0; slot < WEAPONS; ++slot)
        weapons[slot] = Describe(arsenal, slot);
    const Weapon* const inHand = arsenal.GetCurrentWeapon(Arsenal::RIGHT);
    isWeaponInHand = inHand != nullptr;
    weaponInHand = inHand ? inHand->GetSpec().nameHash : HASHNAME();
    isWeaponPaired = inHand && inHand->isPaired;
    noticeTime = NOTICE_SECONDS;
    player->prompts.isCheckpointReached |= checkpointSection > 1;
}

void PLAYER_SAVE::Pack()
{
    Snapshot();
    const bool canFire = std::ranges::any_of(weapons, [](const WEAPON& weapon) {
        return weapon.isPresent && weapon.rounds + weapon.spareRounds > 0;
    });
    if (!canFire) {
        *this = {};
        return;
    }
    section = checkpointSection = BETWEEN_LEVELS;
}

bool PLAYER_SAVE::Restore()
{
    PLAYER* const player = MAIN_getPlayer();
    if (!player || IsEmpty())
        return false;
    if (const CELL_SECTION* start = CELL_SECTION::FindSection(static_cast<int32_t>(checkpointSection)))
        player->SetPosition(start->GetStartPosition(), start->GetStartAngle());
    const float least = g_constants.health.healthInitial;
    player->health.SetHealth(health > least ? health : least);  // no number is not larger, either
    player->health.SetArmour(armour > 0 ? armour : 0);

    Arsenal& arsenal = *player->GetArsenal();
    CORPSE::SetKillRack(std::min(static_cast<float>(slowMotion), g_constants.killrack.fullCount));
    for (int32_t slot = 0; slot < WEAPONS; ++slot)
        Return(weapons[slot], arsenal, slot);
    if (!isWeaponInHand || !arsenal.FindWeapon(HASHNAME(weaponInHand)))
        return false;
    arsenal.SelectWeapon(HASHNAME(weaponInHand), Arsenal::RIGHT);
    return arsenal.GetCurrentWeapon(Arsenal::RIGHT) != nullptr;
}

void PLAYER_SAVE::Complete(Arsenal& arsenal) const
{
    for (int32_t i = 0; i < WEAPONS; ++i) {
        Weapon* const held = weapons[i].isPresent ? arsenal.FindWeapon(HASHNAME(weapons[i].name)) : nullptr;
        if (held)
            TopUp(*held, weapons[i], arsenal);
        const bool isThrown = i == Arsenal::THROWN_SLOT;
        int32_t slot = isThrown ? i : 0;
        while (slot < Arsenal::THROWN_SLOT - !isThrown && arsenal.GetWeapon(slot))
            ++slot;
        if (!held && !arsenal.GetWeapon(slot))
            Return(weapons[i], arsenal, slot);
    }
    if (isWeaponInHand && !arsenal.GetCurrentWeapon(Arsenal::RIGHT))
        arsenal.SelectWeapon(HASHNAME(weaponInHand), Arsenal::RIGHT);
}

// ---- Weapons --------------------------------------------------------------------------------------------------------

PLAYER_SAVE::WEAPON PLAYER_SAVE::Describe(const Arsenal& arsenal, int32_t slot)
{
    const Weapon* const weapon = arsenal.GetWeapon(slot);
    if (!weapon)
        return {};
    WEAPON result = {.isPresent = 1, .hasPair = weapon->isPairAvailable, .isPaired = weapon->isPaired,
                     .name = weapon->GetSpec().nameHash};
    if (const GunWeapon* gun = arsenal.GetGunWeapon(slot)) {
        result.spareRounds = gun->ClipsRemaining;
        result.rounds = gun->RoundsRemaining;
    } else if (const MissileWeapon* missile = arsenal.GetMissileWeapon(slot)) {
        result.rounds = missile->count;
    }
    return result;
}

/// What the armoury does not have any more stays away.
void PLAYER_SAVE::Return(const WEAPON& from, Arsenal& arsenal, int32_t slot)
{
    if (!from.isPresent || !Armoury::FindWeaponSpec(HASHNAME(from.name)))
        return;
    arsenal.AddWeapon(HASHNAME(from.name), {.rounds = std::max(from.rounds, 0)}, slot);
    Weapon* const weapon = arsenal.GetWeapon(slot);
    if (!weapon)
        return;
    weapon->isPairAvailable = from.hasPair;
    weapon->isPaired = from.isPaired;
    if (GunWeapon* gun = arsenal.GetGunWeapon(slot)) {
        gun->RoundsRemaining = std::clamp(from.rounds, 0, gun->GetSpec().clipCapacity * (from.isPaired ? 2 : 1));
        gun->ClipsRemaining = 0;
        gun->AddRounds(from.spareRounds);
    }
}

/// Who comes with an empty gun has no less than who comes without one.
void PLAYER_SAVE::TopUp(Weapon& held, const WEAPON& given, Arsenal& arsenal)
{
    held.isPairAvailable |= given.hasPair != 0;
    const int32_t slot = arsenal.FindSlot(held.GetSpec().nameHash);
    if (GunWeapon* gun = arsenal.GetGunWeapon(slot))
        gun->AddRounds(std::max(given.rounds + given.spareRounds - gun->RoundsRemaining - gun->ClipsRemaining, 0));
    else if (MissileWeapon* thrown = arsenal.GetMissileWeapon(slot))
        thrown->count = std::max(thrown->count, given.rounds);
}
