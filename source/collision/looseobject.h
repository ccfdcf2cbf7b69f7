/// Stands in for what lies about and can be pushed: nothing moves yet. Furniture, pickups and cars derive from it; the
/// physics world, casts, queries and the mover of characters know only this class.
#pragma once
#include <memory>
#include <vector>

#include "collision/collismaterial.h"
#include "velomat/collision/primitives.h"
#include "world/entity.h"

class LOOSE_OBJECT : public CELLENTITY
{
public:
    struct SHAPE {  ///< In its body.
        std::unique_ptr<CPrimitive> primitive;
        CVector3 offset;
        CMatrix33 rotation;
    };

    using CELLENTITY::CELLENTITY;

    void AddForce(const VEC3& /*impulse*/) {}  ///< Wakes it.
    virtual bool ApplyDamage(float /*amount*/, int32_t /*damageType*/)
    {
        return false;
    }                                              ///< True: the caller deletes it.
    virtual VEC3 GetTravel() const { return {}; }  ///< Of cars: direction times speed.

    std::unique_ptr<CRigidBody> body;  ///< Null: it never moves.
    SHAPE bounds{};                    ///< Round all shapes; may be empty.
    std::vector<SHAPE> shapes;
    const COLLISMATERIAL* material = COLLISMATERIAL::GetByIndex(UINT32_MAX);  ///< Never null.
    CELLENTITY* holder = nullptr;                                             ///< While held, it collides with nobody.
    float restSpeed = 1, breakSpeed = 0;
    bool isPushable = false, hangs = false;
};
