/// Where the player's eye is: behind him and a little to his right, nearer while he looks along a gun, and never behind a
/// wall. It is told what he does, and places the two points of his camera. He turns it in look.cpp.
#pragma once
#include <optional>

#include "base/maths/maths.h"

class CAMERA;

class PLAYER_EYE
{
public:
    enum POSTURE : int32_t { STANDS, CROUCHES, CREEPS, LOOKS_OUT, HIDES };  ///< The last two behind a wall.
    struct POSE {
        POSTURE posture = STANDS;
        float side = BESIDE_HIM;  ///< Of the view, to the left.
        float step = 0;           ///< Of his body in this frame, backwards: the faster he goes, the lower he looks.
        VEC3 zoom = {};           ///< To the left, forward and up.
    };
    static constexpr float BESIDE_HIM = -0.27f;  ///< He stands left of the crosshair.

    void Follow(const VEC3& place) { m_place = place; }  ///< 1 above his feet.
    void LookFrom(const VEC3& point) { m_point = point; }  ///< And not from him, until LookFromHim.
    void LookFromHim() { m_point.reset(); }
    const VEC3& GetTarget() const { return m_point ? *m_point : m_place; }  ///< What the view turns about.

    void Update(CAMERA& camera, const POSE& pose, float seconds);

private:
    float LimitSide(const CAMERA& camera, float side) const;

    VEC3 m_place = {};
    std::optional<VEC3> m_point;
    float m_height = 0, m_sightHeight = 0;  ///< Of the eye, and of what it looks at: lower while he crouches.
    float m_side = BESIDE_HIM;
    float m_lift = 0;  ///< Of what the eye looks at, by his steps.
};
