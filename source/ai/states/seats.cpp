/*
 * Puts a person at a seat by carrying the seat's offset through the car's matrix. The result is a
 * copy, so SEAT_place must run again whenever the car moves.
 */
#include "ai/states/seats.h"

#include "animation/anim.h"
#include "base/maths/angles.h"
#include "npcs/npc.h"
#include "render/drawing/drawing.h"
#include "vehicles/car.h"
#include "world/heading.h"

VEC3 SEAT_getPosition(const CCar& car, SEAT seat)
{
    // In the car's own axes and in the order of SEAT; each door shares the place of its seat.
    constexpr VEC3 PLACES[] = {{-0.4f, 1, 0.5f}, {-0.4f, 1, 0.5f},  {0.4f, 1, 0.5f}, {0.4f, 1, 0.5f},
                               {0, 0, 0.8f},     {-1.25f, 1, 0.6f}, {1.25f, 1, 0.6f}};
    VEC3 position;
    VQ_transformPoint(&car.GetMatrix(), &PLACES[static_cast<size_t>(seat)], &position);
    return position;
}

void SEAT_place(NPC& npc, const CCar& car, SEAT seat)
{
    ANIM* const anim = npc.GetAnim();
    if (!anim)
        return;
    const bool leans = seat == SEAT::DRIVER || seat == SEAT::PASSENGER || seat == SEAT::BACK;
    VEC3 angles;
    MTX_getEuler(&car.GetMatrix(), &angles.x, &angles.y, &angles.z);
    angles *= TO_DEGREES;
    // The figure faces against the car's axes: a car at 30 degrees gives 210, and both tilts
    // change sign.
    anim->angles = {leans ? ANGLE_wrap(-angles.x) : 0, leans ? ANGLE_wrap(-angles.y) : 0,
                    ANGLE_wrap(angles.z + 180)};
    anim->SetPosition(SEAT_getPosition(car, seat));
    npc.portal = car.portal;
    // If the car has no cell, he keeps his own.
    if (car.cell && npc.cell != car.cell)
        npc.SetCell(car.cell);
}

void SEAT_leave(NPC& npc)
{
    ANIM* const anim = npc.GetAnim();
    if (!anim)
        return;
    anim->angles.x = anim->angles.y = 0;
    npc.MoveTo(anim->GetPosition());
}
