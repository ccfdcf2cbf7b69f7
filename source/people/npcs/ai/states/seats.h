/// Where people sit in vehicles and stand at their doors, for NPC::PlaceInSeat and the clips that go with it.
#pragma once

enum class SEAT { DRIVER_DOOR, DRIVER, PASSENGER_DOOR, PASSENGER, BACK, BESIDE_DRIVER, BESIDE_PASSENGER };
enum class SEAT_ACTION { GET_IN, GET_OUT, SIT };
