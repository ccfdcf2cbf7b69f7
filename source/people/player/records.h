/// What the player keeps for each of his concerns. Only his own files look into these.
#pragma once
#include "base/maths/maths.h"
#include "npcs/look.h"
#include "player/buttons.h"
#include "player/playersave.h"
#include "scenery/effects.h"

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

struct PLAYER_ANIMS_IN_USE {
    uint16_t slots[PLAYER_ANIMS] = {};
    float walkLength = 1, runLength = 1;  ///< Frames of one cycle.
    uint16_t fidgets[3] = {};
    int32_t quadrant = 0;  ///< How much further clockwise his body faces than he goes: 0, 90, 180 or 270,
    float bodyTurn = 0;    ///< and how far it has got.
};

struct PLAYER_MOVEMENT {
    int16_t state = STATE_MOVE_RESET;
    float stateTimes[STATE_MOVE_MAX] = {};
    PLAYER_STICK stick;
    float phase = 0;           ///< Frame of the base animation at the beginning of the step.
    float ramp = 0;            ///< From 0 to 1 while he gets up to speed.
    float turnRate = 0;        ///< Degrees a second.
    float viewHeading = 0;     ///< Where the camera looks.
    float relativeHeading = 0; ///< His own, seen from there: 0 away from the camera.
    float lean = 0, leanReference = 0, leanHeading = 0;
    bool isCrouched = false;
    bool beganCrouched = false;  ///< And has not been told otherwise: he stays so without the key.
};

struct PLAYER_DOORS {
    float holdTime = 0;
    bool isStruck = false;  ///< A blow hit the one before him.
};

struct PLAYER_WATER {
    bool isWading = false;
    PARTICLE_EFFECT *splash = nullptr, *rippling = nullptr;
    PARTICLESYS_OWNER ripple;
};

struct PLAYER_ALERT {
    int32_t level = 0;  ///< 0 to 2.
    float timer = 0;
};

/// Where he aims, and how his torso follows while the legs stand or go their own way. Degrees.
struct PLAYER_AIM {
    VEC3 point = {};                ///< Of the world, under the crosshair.
    float heading = 0, pitch = 0;   ///< From his shoulder to it; upwards.
    float torso = 0;                ///< From -90 to 90, clockwise from where the figure faces.
    float bend = 0;                 ///< Of spine and arms, upwards.
};

/// He finishes somebody who lies there and speaks: with his head, or with two shots.
struct PLAYER_HEADBUTT {
    bool isActive = false;
    bool holdsHim = false;  ///< For the first part.
    bool isShot = false;
    float timer = 0;
    VEC3 target = {};
    VEC3 eye = {}, seenFirst = {}, seenLast = {};  ///< Of the picture's camera.
};

struct PLAYER_RIDE {
    HASHNAME vehicle = {};
    bool hasJustLeft = false;  ///< He must go away before he gets in again.
};

/// The heavy gun that he stands behind, and what he had before.
struct PLAYER_GUN {
    HASHNAME piece, weapon, held;
    PLAYER_SAVE::WEAPON aside = {};  ///< Of the slot that the gun takes.
    MTX base;
    float heading = 0;
    VEC3 returnPlace = {};
};

struct PLAYER_DOWN {
    float secondsLeft = 0;  ///< Until the level begins again.
    bool hasAskedForRestart = false;
};

/// What he does for a script.
struct PLAYER_SCRIPT {
    uint32_t number = 0;  ///< Of the action, so that its script knows whether it is still his.
    enum ACTION : int32_t { NONE, WALK, RUN, FREE_WALK, TURN, PLAY } action = NONE;
    VEC3 target = {};
    float heading = 0;    ///< To it.
    bool isGoing = false;
    float nearest = 0, secondsWithoutProgress = 0;  ///< How near he has come, and how long ago.
};

struct PLAYER_LOOK {
    bool isEnabled = true;  ///< The user turns the view. Not while he is down.
    NPC_LOOK wanted = {};   ///< Where a script turns his head.
    bool seesPeople = true;
    float kick = 0;  ///< Degrees by which a gun has turned the view up, and as far to the right.
    VEC3 drift = {};  ///< How far the controls turn the view through a scope: -1 to 1 for each that is pushed.
};

/// He glows.
struct PLAYER_TINT {
    float secondsLeft = 0, rate = 0, phase = 0;
    VEC3 colour = {};
};
