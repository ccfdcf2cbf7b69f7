/// Keeps what is solid out of the way between a camera and what it looks at: the eye comes closer at once, and goes back
/// by and by.
#pragma once
#include "base/maths/maths.h"
#include "cameras/camerasettings.h"

class CELL;

/// How far one can look on the way from `start` to `end`.
float CAMERA_getRoom(const VEC3& start, const VEC3& end);

class CAMERA_OBSTRUCTION
{
public:
    explicit CAMERA_OBSTRUCTION(CAMERA_STRATEGY strategy = CAMERA_STRATEGY::NONE) : m_strategy(strategy) {}
    bool IsUsed() const { return m_strategy != CAMERA_STRATEGY::NONE; }

    /// Returns where the eye can be. `cell` is that of the destination.
    VEC3 Update(const VEC3& eye, const VEC3& destination, CELL* cell, float seconds);

private:
    void Cast(const VEC3& eye, const VEC3& destination, CELL* cell);

    CAMERA_STRATEGY m_strategy;
    float m_pull = 0, m_pullTarget = 0, m_previousTarget = 0;
};
