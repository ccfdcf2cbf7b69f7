/// Stands in for vehicles: there are none.
///
/// Cars and helicopters are furniture whose model has doors, wheels and seats. They follow the splines of waypoints.
/// Those of a level are in the entity manager "CCar".
#pragma once
#include "base/containers/hashname.h"
#include "furniture/furniture.h"

/// What can be opened, or turns. The model's parts bear these names, in lower case.
enum class CAR_SECTION : int32_t {
    FRONT_RIGHT_WHEEL, BACK_RIGHT_WHEEL, BACK_LEFT_WHEEL, FRONT_LEFT_WHEEL,
    BODY, BONNET, BOOT, FRONT_RIGHT_DOOR, BACK_RIGHT_DOOR, BACK_LEFT_DOOR, FRONT_LEFT_DOOR, WINDSCREEN, BACK_WINDOW,
    FRONT_RIGHT_WINDOW, BACK_RIGHT_WINDOW, BACK_LEFT_WINDOW, FRONT_LEFT_WINDOW, EXTRA_PROPEL1, EXTRA_PROPEL2,
    COUNT
};
enum class CAR_SEAT : int32_t { DRIVER, FRONT, BACK_LEFT, BACK_RIGHT, BACK, COUNT };

/// What a vehicle does at the end of its spline.
enum class CAR_END : int32_t { STOP, LOOP, TURN_BACK, DELETE_IT, HIDE_IT };
enum class CAR_SIDE : int32_t { FRONT, LEFT, RIGHT };  ///< Which one a helicopter turns to its target.

class CCar : public FURNITURE
{
public:
    static void LevelOpen() {}
    static void LevelClose() {}
    static CCar* Find(HASHNAME /*name*/) { return nullptr; }

    void SetSplineByName(HASHNAME /*spline*/, CAR_END /*end*/) {}
    bool HasArrived() const { return true; }
    void SetTarget(CELLENTITY* /*target*/, CAR_SIDE /*side*/, float /*range*/) {}  ///< Null: none.
    void SetHidden(bool /*hidden*/) {}

    void OpenSection(CAR_SECTION /*section*/, float /*speed*/, float /*limit*/) {}  ///< Degrees. Limit 0: the old one.
    void CloseSection(CAR_SECTION /*section*/, float /*speed*/) {}
    void ResetSection(CAR_SECTION /*section*/, float /*angle*/) {}  ///< Open from the start.
    void OperateSectionByName(HASHNAME /*section*/, bool /*open*/) {}

    /// Where one stands who gets out of a seat. False: the model has no such seat.
    bool GetExitPoint(CAR_SEAT /*seat*/, VEC3* /*position*/, VEC3* /*direction*/) const { return false; }
};
