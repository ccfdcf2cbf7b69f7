#include "ai/states/seats.h"

#include "animation/anim.h"
#include "base/maths/angles.h"
#include "npcs/npc.h"
#include "render/drawing/drawing.h"
#include "vehicles/car.h"
#include "world/heading.h"

VEC3 SEAT_getPosition(const CCar& car, SEAT seat)
{
    constexpr VEC3 LEFT = {-0.4f, 1, 0.5f}, RIGHT = {0.4f, 1, 0.5f}, BACK = {0, 0, 0.8f};
    const VEC3 offset = seat <= SEAT::DRIVER ? LEFT : seat <= SEAT::PASSENGER ? RIGHT : BACK;
    VEC3 position;
    VQ_transformPoint(&car.GetMatrix(), &offset, &position);
    return position;
}

void SEAT_place(NPC& npc, const CCar& car, SEAT seat)
{
    ANIM* const anim = npc.GetAnim();
    if (!anim)
        return;
    const bool isSeated = seat != SEAT::DRIVER_DOOR && seat != SEAT::PASSENGER_DOOR;
    VEC3 angles;
    MTX_getEuler(&car.GetMatrix(), &angles.x, &angles.y, &angles.z);
    angles *= TO_DEGREES;
    anim->angles = {isSeated ? ANGLE_wrap(-angles.x) : 0, isSeated ? ANGLE_wrap(-angles.y) : 0,
                    ANGLE_wrap(angles.z + 180)};
    anim->SetPosition(SEAT_getPosition(car, seat));
}

void SEAT_leave(NPC& npc)
{
    ANIM* const anim = npc.GetAnim();
    if (!anim)
        return;
    anim->angles.x = anim->angles.y = 0;
    npc.MoveTo(anim->GetPosition());
}
