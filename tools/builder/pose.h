/// Key poses of people: where hips, feet and hands are and how the trunk bends. Knees and elbows follow.
///
///     pose contact from stand     ; what it doesn't say is as in the other one
///     hips       0 0 0.90  4 0 -6 ; place; leans forward, to the left, turned to the left
///     chest      2 0 10           ; against the hips, shared by both spine bones
///     head       0 0 0            ; looks down, leans, to the left: 0 is straight ahead, whatever the chest does
///     left_foot  0.09 -0.34 0 -18 ; its heel's place; toes down, turned to the left
///     left_hand  0.27 0.14 0.86   ; its wrist's place
///     right_points 0 0 90         ; where the hand points: down, left; and turned so far about that way
///     right_limp                  ; it follows the arm again
///     left_holds 0.3 0.02         ; what the right hand holds: so far ahead of that, and below
///     left_elbow 20               ; raised to the side, degrees
///     left_knee  5                ; turned outwards
///     left_shoulder 3 -2          ; raised, forward: centimetres
///     faces      90               ; all of this is turned to the left
///
/// In metres and degrees, on a floor of height 0, facing -y; left is +x.
#pragma once
#include <array>
#include <sstream>
#include <string>

#include "tools/builder/person.h"

/// Numbers that curves run through. Those of the right side follow the left one's.
enum POSE_CHANNEL : size_t {
    POSE_HIPS_PLACE,
    POSE_HIPS_TURN = POSE_HIPS_PLACE + 3,
    POSE_CHEST = POSE_HIPS_TURN + 3,
    POSE_HEAD = POSE_CHEST + 3,
    POSE_FACES = POSE_HEAD + 3,  ///< To the left. Head and hands are turned against this.
    POSE_LEFT
};
/// From POSE_LEFT, or from where the right side begins.
enum POSE_SIDE_CHANNEL : size_t {
    POSE_HEEL,
    POSE_FOOT_TURN = POSE_HEEL + 3,  ///< Toes down, to the left.
    POSE_KNEE = POSE_FOOT_TURN + 2,
    POSE_WRIST,  ///< Against the chest.
    POSE_ELBOW = POSE_WRIST + 3,
    POSE_SHOULDER,                     ///< Up, forward.
    POSE_HAND = POSE_SHOULDER + 2,     ///< Down, left, about its way.
    POSE_HAND_POINTS = POSE_HAND + 3,  ///< 1: it does; 0: it follows the arm.
    POSE_HOLD,                         ///< Ahead of the other hand, below it.
    POSE_HOLDS = POSE_HOLD + 2,
    POSE_SIDE_CHANNELS
};
constexpr size_t POSE_CHANNELS = POSE_LEFT + 2 * POSE_SIDE_CHANNELS;

class PERSON_POSE
{
public:
    explicit PERSON_POSE(const PERSON_BONES& bones);  ///< Stands straight, arms down.

    bool Read(const std::string& keyword, std::istringstream& line);
    bool Add(const std::string& keyword, std::istringstream& line);  ///< The same numbers, on top of what it has.
    void Finish(const PERSON_BONES& bones);                          ///< When all is read.
    PERSON_POSE GetMirrored() const;
    void Face(float left);  ///< Turns all of it.
    void TakeArms(const PERSON_POSE& other, bool left = true, bool right = true);

    VEC3 GetVector(size_t channel) const { return {values[channel], values[channel + 1], values[channel + 2]}; }
    void SetVector(size_t channel, const VEC3& vector);

    std::array<float, POSE_CHANNELS> values{};

private:
    float m_faces = 0;           ///< Read, and not yet done.
    bool m_isWristRead[2] = {};  ///< Against the floor, and not yet against the chest.
};

/// What cannot be reached, and by how many metres it is missed.
struct POSE_MISS {
    const char* part = nullptr;
    float distance = 0;
};
POSE_MISS PERSON_solve(const PERSON_BONES& bones, const PERSON_POSE& pose, PERSON_STANCE& stance);

/// Of a foot that is turned like this.
MTX PERSON_turnFoot(float toesDown, float left);
constexpr VEC3 PERSON_BALL = {0, -0.19f, 0}, PERSON_TOE = {0, -0.26f, 0};  ///< From the heel, under the sole.
