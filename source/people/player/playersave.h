/// The player as he was at the last checkpoint. The game keeps one record, and saved games hold it as it stands here.
#pragma once
#include <cstdint>

class Arsenal;

struct PLAYER_SAVE {
    struct WEAPON {
        uint32_t isPresent;  ///< Else the rest means nothing.
        uint32_t hasPair;    ///< Guns: the second one is there too,
        uint32_t isPaired;   ///< and in the other hand.
        uint32_t name;       ///< Hash of its name in the armoury.
        int32_t spareRounds;
        int32_t rounds;  ///< In a gun's clip. Of thrown weapons, how many there are.
    };
    static WEAPON Describe(const Arsenal& arsenal, int32_t slot);
    static void Return(const WEAPON& weapon, Arsenal& arsenal, int32_t slot);

    static constexpr uint32_t NO_SECTION = 0xFFFF;
    static constexpr int32_t WEAPONS = 4;  ///< Slots: all but that of a mounted gun.

    /// Nothing was saved yet: there is nothing to restore.
    bool IsEmpty() const { return section == NO_SECTION || checkpointSection == 0; }

    void Track(uint32_t currentSection, float seconds);  ///< Each frame. Takes the snapshot at a new checkpoint.
    void Snapshot();
    bool Restore();  ///< Puts the player there. True when he has a weapon in his hand again.
    void SaveWeapons(const Arsenal& arsenal);
    void RestoreWeapons(Arsenal& arsenal);
    bool RestoreCurrentWeapon(Arsenal& arsenal) const;

    uint32_t section = NO_SECTION;   ///< Where he is now.
    uint32_t checkpointSection = 0;  ///< Where the rest was saved.
    float noticeTime = 0;            ///< Seconds for which the HUD still tells of it.
    float health = 0, armour = 0;
    WEAPON weapons[WEAPONS] = {};
    uint32_t isWeaponInHand = 0, weaponInHand = 0, isWeaponPaired = 0;
    uint32_t spare = 0;
};
static_assert(sizeof(PLAYER_SAVE) == 132);
