/// Stands in until the real thing is there.
#include "weapons/weaponspec.h"

FURNITURE* WeaponSpec::CreateModelInstance() const
{
    return nullptr;
}
