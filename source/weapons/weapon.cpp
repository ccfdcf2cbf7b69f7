/*
 * Moves rounds between the loaded and the spare ones and limits what is picked up. ClipsRemaining
 * counts single spare rounds rather than clips, so a clip enters it as clipCapacity rounds.
 */
#include "weapons/weapon.h"

#include <algorithm>

void GunWeapon::LoadClip()
{
    const int32_t taken = std::min(ClipsRemaining, GetSpec().clipCapacity);
    RoundsRemaining += taken;
    ClipsRemaining -= taken;
}

void GunWeapon::UnloadClip()
{
    if (RoundsRemaining <= GetSpec().clipCapacity)
        return;
    RoundsRemaining -= GetSpec().clipCapacity;
    ClipsRemaining += GetSpec().clipCapacity;
}

bool GunWeapon::AddClips(int32_t n)
{
    const int32_t maximum = GetSpec().GetMaxSpareRounds();
    if (ClipsRemaining >= maximum)
        return false;
    // At a capacity of 8 and 3 clips at most, 20 spare rounds and one clip more give 24, not 28.
    ClipsRemaining = std::min(ClipsRemaining + n * GetSpec().clipCapacity, maximum);
    return true;
}

int32_t GunWeapon::AddRounds(int32_t n)
{
    const int32_t room = GetSpec().GetMaxSpareRounds() - ClipsRemaining;
    if (room <= 0)
        return 0;
    const int32_t added = std::min(n, room);
    ClipsRemaining += added;
    return added;
}

int32_t GunWeapon::SetRounds(int32_t n)
{
    const int32_t capacity = GetSpec().clipCapacity;
    RoundsRemaining = std::min(n, capacity);
    // What does not fit the clip becomes spare; the result counts only the rounds that were kept.
    return RoundsRemaining + (n > capacity ? AddRounds(n - capacity) : 0);
}

void GunWeapon::StartReload(float seconds)
{
    constexpr float CLIP_FRAMES = 20;
    // -1 asks for the weapon's own time: 20 frames at 10 a second are 2 seconds.
    ReloadTimer = seconds == -1 ? CLIP_FRAMES / GetSpec().reloadTime : seconds;
}
