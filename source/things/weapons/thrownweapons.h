/// What people throw. Scripts and level files name them by their numbers here.
#pragma once
#include "weapons/arsenal.h"

constexpr HASHNAME AI_THROWN_WEAPONS[] = {"grenade"_name, "molotov"_name, "pipebomb"_name};

/// By its first letter, as texts name it: "molotov", "pipe bomb", or anything else for a grenade. Null: the same.
inline int32_t THROWNWEAPONS_findKind(const char* word)
{
    const char first = word ? static_cast<char>(*word | 0x20) : '\0';
    return first == 'm' ? 1 : first == 'p' ? 2 : 0;
}

/// The first that lies in the arsenal; 0: none.
inline HASHNAME THROWNWEAPONS_findFirst(const Arsenal& arsenal)
{
    for (const HASHNAME name : AI_THROWN_WEAPONS)
        if (arsenal.FindWeapon(name))
            return name;
    return {};
}
