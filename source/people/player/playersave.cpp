#include "player/playersave.h"

#include <algorithm>

#include "developer/constants.h"
#include "player/player.h"
#include "sections/section.h"
#include "weapons/arsenal.h"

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
    health = player->health.GetHealth();
    armour = player->health.GetArmour();
    const Arsenal& arsenal = *player->GetArsenal();
    SaveWeapons(arsenal);
    const Weapon* const inHand = arsenal.FindWeapon(player->GetKeptWeapon());
    isWeaponInHand = inHand != nullptr;
    weaponInHand = inHand ? inHand->GetSpec().nameHash : HASHNAME();
    isWeaponPaired = inHand && inHand->isPaired;
    noticeTime = NOTICE_SECONDS;
    player->prompts.isCheckpointReached |= checkpointSection > 1;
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

    RestoreWeapons(*player->GetArsenal());
    return RestoreCurrentWeapon(*player->GetArsenal());
}

// ---- Weapons --------------------------------------------------------------------------------------------------------

void PLAYER_SAVE::SaveWeapons(const Arsenal& arsenal)
{
    for (int32_t slot = 0; slot < WEAPONS; ++slot)
        weapons[slot] = Describe(arsenal, slot);
}

void PLAYER_SAVE::RestoreWeapons(Arsenal& arsenal)
{
    spare = 0;
    for (int32_t slot = 0; slot < WEAPONS; ++slot)
        Return(weapons[slot], arsenal, slot);
}

bool PLAYER_SAVE::RestoreCurrentWeapon(Arsenal& arsenal) const
{
    if (!isWeaponInHand || !arsenal.FindWeapon(HASHNAME(weaponInHand)))
        return false;
    arsenal.SelectWeapon(HASHNAME(weaponInHand), Arsenal::RIGHT);
    return arsenal.GetCurrentWeapon(Arsenal::RIGHT) != nullptr;
}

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
