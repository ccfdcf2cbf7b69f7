/// What people throw. Scripts and level files name them by their numbers here.
#pragma once
#include "weapons/arsenal.h"

constexpr HASHNAME AI_THROWN_WEAPONS[] = {"grenade"_name, "molotov"_name, "pipebomb"_name};

/// The first that he has; 0: none.
inline HASHNAME THROWNWEAPONS_findFirst(const Arsenal& arsenal)
{
    for (const HASHNAME name : AI_THROWN_WEAPONS)
        if (arsenal.FindWeapon(name))
            return name;
    return {};
}
