/// Where people sit in vehicles, and stand at their doors.
#pragma once
#include "base/maths/maths.h"

class CCar;
class NPC;

enum class SEAT { DRIVER_DOOR, DRIVER, PASSENGER_DOOR, PASSENGER, BACK, BESIDE_DRIVER, BESIDE_PASSENGER };

VEC3 SEAT_getPosition(const CCar& car, SEAT seat);
/// Who sits leans as the vehicle does; who gets in or out, or stands beside it, is upright.
void SEAT_place(NPC& npc, const CCar& car, SEAT seat);
void SEAT_leave(NPC& npc);  ///< The vehicle is gone: he stands upright where it was.
