/// What flies and hurts: the record that bullets carry, and furniture that explodes, thrown or by itself.
#pragma once
#include "base/containers/hashname.h"

class FURNITURE;

struct Projectile {
    /// Turns furniture into a live missile, which goes off in its time. Without a name it is that of its definition, as
    /// of what somebody has thrown. Nothing happens when the armoury has no missile of that name.
    static void Attach(FURNITURE& furniture);
    static void Attach(FURNITURE& furniture, HASHNAME missile, bool hidesModel);

    constexpr Projectile() = default;
    explicit Projectile(const char* itsName);

    HASHNAME nameHash;
    char name[32] = "";
    float mass = 0, blast = 0;        ///< How hard it pushes a ragdoll, and how fast that flies.
    float damage = 0, damageMin = 0;  ///< Equal, it is as strong at any distance.
    float headMultiply = 0, limbMultiply = 0;
    int32_t ricochets = false;
};
