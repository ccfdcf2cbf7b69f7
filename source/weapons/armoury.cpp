/// Stands in until the real thing is there.
#include "weapons/armoury.h"

void Armoury::Open(const char*) {}
void Armoury::Close() {}

WeaponSpec* Armoury::FindWeaponSpec(HASHNAME)
{
    return nullptr;
}

// Every ProjectileType line thus leaves a gun's projectile null, and GunSpec::Check reports it for
// each gun it sees.
const Projectile* Armoury::FindProjectile(const char*)
{
    return nullptr;
}

const AmmoBoxSpec* Armoury::FindAmmoBoxSpec(HASHNAME)
{
    return nullptr;
}

const HealthBoxSpec* Armoury::FindHealthBoxSpec(HASHNAME)
{
    return nullptr;
}

const ArmourBoxSpec* Armoury::FindArmourBoxSpec(HASHNAME)
{
    return nullptr;
}

const GameBoxSpec* Armoury::FindGameBoxSpec(HASHNAME)
{
    return nullptr;
}

float Armoury::GetFurnitureUnit()
{
    return 1000;
}

// Creates nothing for any name, so DestroyWeapon below has nothing to free.
Weapon* Armoury::CreateWeapon(HASHNAME, const AMMUNITION&)
{
    return nullptr;
}

void Armoury::DestroyWeapon(Weapon*) {}
