/// What the player keeps for each of his concerns. Only his own files look into these.
#pragma once
#include "base/maths/maths.h"
#include "collision/charactercollider.h"
#include "npcs/rigs.h"
#include "world/cell.h"
#include "world/heading.h"

/// How he moves on foot. RESET stands until the first decision after a change of mode.
enum PLAYER_MOVE : int16_t {
    STATE_MOVE_STOP = 0,
    STATE_MOVE_WALK = 2,
    STATE_MOVE_STRAFE,
    STATE_MOVE_RUN,
    STATE_MOVE_RESET,
    STATE_MOVE_MAX
};

/// Places of the animations that fit what he holds and where he stands.
enum PLAYER_ANIM : int32_t {
    PLAYER_ANIM_IDLE, PLAYER_ANIM_WALK, PLAYER_ANIM_ALERT_WALK, PLAYER_ANIM_RUN, PLAYER_ANIM_ALERT_RUN,
    PLAYER_ANIM_OTHER_WALK, PLAYER_ANIM_ARMED_BACK, PLAYER_ANIM_ARMED_RUN, PLAYER_ANIM_LEFT, PLAYER_ANIM_RIGHT,
    PLAYER_ANIM_BACK, PLAYER_ANIM_ALERT_LEFT, PLAYER_ANIM_ALERT_RIGHT, PLAYER_ANIM_ALERT_BACK, PLAYER_ANIM_FALL,
    PLAYER_ANIM_LAND, PLAYER_ANIMS
};

/// How far the movement controls are pushed.
struct PLAYER_STICK {
    float x = 0, y = 0;  ///< To the right, and back.
    /// The sum of squares, not its root: thresholds compare with this.
    float deflection = 0;
    float heading = ANGLE_NO_HEADING;  ///< 0 forward, 90 to the right.
};

struct PLAYER_ANIMS_IN_USE {
    uint16_t slots[PLAYER_ANIMS] = {};
    float walkLength = 1, runLength = 1;  ///< Frames of one cycle.
    uint16_t fidgets[3] = {};
    int32_t quadrant = 0, previousQuadrant = 0;  ///< How far the body is turned from the legs' way: 0, 90, 180 or 270.
    bool hasQuadrant = false;
    float quadrantRates[2] = {};
};

struct PLAYER_MOVEMENT {
    int16_t state = STATE_MOVE_RESET, previousState = STATE_MOVE_RESET;
    float stateTimes[STATE_MOVE_MAX] = {};
    PLAYER_STICK stick;
    float phase = 0;           ///< Frame of the base animation at the beginning of the step.
    float ramp = 0;            ///< From 0 to 1 while he gets up to speed.
    float turnRate = 0;        ///< Degrees a second.
    float viewHeading = 0;     ///< Where the camera looks.
    float relativeHeading = 0; ///< His own, seen from there: 0 away from the camera.
    float pendingTurn = 0;     ///< What the body is ahead of the heading, at the end of a turn on the spot.
    float lean = 0, leanReference = 0, leanHeading = 0;
    bool isCrouched = false;
};

/// Standing about.
struct PLAYER_IDLE {
    float timer = 0;  ///< Below 0: he has something to get over first.
    bool isFidgeting = false;
    VEC3 fidgetStart = {};
    int32_t lastChoice = 0;
    int32_t alertLevel = 0;
    uint32_t way = 0;  ///< Which way of standing.
};

struct PLAYER_FALL {
    bool isAirborne = false, isFalling = false, hasAnimation = false, isLanding = false;
    float verticalSpeed = 0, height = 0, landingSpeed = 1;
    VEC3 lastStand = {};  ///< Where he last had ground under his feet.
};

struct PLAYER_DOORS {
    float holdTime = 0;
    bool isStruck = false;  ///< A blow hit the one before him.
};

struct PLAYER_WATER {
    bool isWading = false;
};

struct PLAYER_ALERT {
    int32_t level = 0;  ///< 0 to 2.
    float timer = 0;
    bool isCounted = false;  ///< In this frame.
};

/// What the arms are doing with a weapon.
enum PLAYER_ACTION_KIND : int32_t {
    ACTION_WAIT_TO_RAISE = 1, ACTION_MEASURE_RAISE, ACTION_RAISE, ACTION_SETTLE, ACTION_READY, ACTION_FIRE, ACTION_AIM_AGAIN,
    ACTION_SHORT_SETTLE, ACTION_RECOVER, ACTION_LOWER,
    ACTION_RELOAD_START = 12, ACTION_RELOAD, ACTION_RELOAD_END, ACTION_WAIT, ACTION_THROW,
    ACTION_STRIKE_START = 21, ACTION_STRIKE, ACTION_NONE
};

struct PLAYER_ACTION {
    int32_t kind = ACTION_NONE;
    bool isStowed = true;  ///< The weapon is put away.
    bool isReady = false;  ///< The arms hold it up.

    bool IsReloading() const { return kind >= ACTION_RELOAD_START && kind <= ACTION_RELOAD_END; }
};

struct PLAYER_THROW {
    int32_t state = 0;
};

struct PLAYER_HEADBUTT {
    bool isActive = false;
};

struct PLAYER_MORPH_STATE {
    int32_t state = 0, type = 0, map = 0;
};

struct PLAYER_LOOK {
    bool isEnabled = true;  ///< Not while he is down.
};

/// What the camera turns about, and how it is lifted.
struct PLAYER_VIEW {
    VEC3 target = {};
    VEC3 overridePoint = {};
    bool hasOverride = false;
    float baseHeight = 0, targetHeight = 0, previousHeight = 0, height = 0;
    float sourceHeight = 0, destinationHeight = 0, previousSource = 0, previousDestination = 0;
    VEC3 zoomOffset = {};
};
