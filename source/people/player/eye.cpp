#include "player/eye.h"

#include <algorithm>
#include <cmath>

#include "cameras/camera.h"
#include "cameras/obstruction.h"

void PLAYER_EYE::Update(CAMERA& camera, const POSE& pose, float seconds)
{
    constexpr float SPRING = 6;
    constexpr struct { float eye, sight; } HEIGHTS[] = {{0, 0}, {-0.1f, -0.595452f}, {0, -0.18f}, {-0.02f, -0.02f}, {-0.02f, -0.02f}};
    const auto& [height, sightHeight] = HEIGHTS[pose.posture];
    const auto ease = [=](float& value, float target) {
        value = CAMERA_spring(value, target, target, SPRING, SPRING, seconds);
    };
    ease(m_height, height);
    ease(m_sightHeight, sightHeight);
    ease(m_side, pose.side);
    const bool isInCover = pose.posture >= LOOKS_OUT;
    m_lift = CAMERA_spring(m_lift, pose.step, m_lift, isInCover ? 2 : 4, isInCover ? 1 : 2, seconds);
    camera.source.viewOffset = {0, 0, m_height};
    camera.destination.viewOffset = {0, 0, m_sightHeight + m_lift};
    camera.source.sideOffset = camera.destination.sideOffset = {LimitSide(camera, m_side + pose.zoom.x), 0, pose.zoom.z};
    camera.approach = pose.zoom.y;
    if (pose.posture >= LOOKS_OUT)
        camera.SetCoverOrbit(pose.posture == HIDES, seconds);
    else
        camera.EndCoverOrbit();
}

/// The view never begins behind a wall beside him.
float PLAYER_EYE::LimitSide(const CAMERA& camera, float side) const
{
    constexpr VEC3 OVER_HIPS = {0, 0, 0.5f};
    constexpr float MARGIN = 0.06f;
    const VEC3 head = GetTarget() + OVER_HIPS, left = MTX_getRow(camera.GetMatrix(), 0);
    const float room = CAMERA_getRoom(head, head + left * (side + std::copysign(MARGIN, side)));
    return std::copysign(std::max(room - MARGIN, 0.0f), side);
}
