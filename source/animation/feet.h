/// Feet that stand stay where they stand, though the body turns, stops or sways above them. When that would twist a leg,
/// the foot steps to where the animation wants it, and further ahead if the body still turns.
///
///     anim.Update(cell);
///     // ... the owner has the last word on his place ...
///     feet.Update(anim, seconds);
#pragma once
#include "base/maths/maths.h"

class ANIM;

class ANIM_FEET
{
public:
    void Update(ANIM& anim, float seconds);  ///< Behind the figure's step, once it is where it will be seen.
    void Reset(ANIM& anim);                  ///< He fell, sits or swims: they are where the animation has them.

    float stride = 1;  ///< Of this frame: the owner goes so much of his clip's way, and the feet with him.

    bool IsLeftNext() const;  ///< Who walks off moves this one first: it is in the air, or more in need of a step.

private:
    enum END { HEEL, BALL };
    /// In the world, as the animation has it.
    struct SOLE {
        VEC3 ends[2];
        float heading;  ///< From ball to heel, in degrees to the left.
    };
    struct FOOT {
        VEC3 seen[2];    ///< Its ends, in the last frame.
        VEC3 offset;     ///< From where the animation has it,
        float turn;      ///< and in degrees to the left, about its ball.
        bool stands;
        float step = -1;         ///< How much of a step is done; below 0: none.
        VEC3 from, to;           ///< Of the ball, in a step,
        float fromTurn, toTurn;  ///< and of its heading.
    };

    static SOLE FindSole(const MTX& ankle);
    void Shorten(MTX& ankle, const VEC3& body) const;
    void FollowStride(const ANIM& anim, float seconds);
    static VEC3 Place(const FOOT& foot, const SOLE& sole, const VEC3& point);
    void Move(int side, const SOLE& sole, const ANIM& anim, float seconds);
    static void Stand(FOOT& foot, const SOLE& sole);
    static void Fly(FOOT& foot, float seconds);
    void Slide(FOOT& foot, float seconds) const;
    static void StartStep(FOOT& foot, const SOLE& sole, const ANIM& anim);
    static void Step(FOOT& foot, const SOLE& sole, float seconds);

    FOOT m_feet[2] = {};  ///< Left, right.
    float m_speed = 0, m_stride = 1;
    VEC3 m_ahead = {};  ///< Where he walks.
    bool m_hasSeen = false, m_walks = false;
};
