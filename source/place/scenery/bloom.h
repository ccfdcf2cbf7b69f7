/// The colour of the glow over the picture: that of the cell that the camera looks at, or one that is forced for a time.
/// It changes slowly.
///
///     [bloom]              ; in the level's ini file
///     fadespeed = 1.5      ; seconds from nothing to full
#pragma once
#include "base/maths/maths.h"

class CELL;

class BLOOM
{
public:
    BLOOM();
    void Reset();
    void Update(float seconds);  ///< Once a frame.
    /// Black ends it. Time 0: until the camera comes to another cell; below 0 the same, and the colour is there at once.
    void Force(const VEC3& colour, float seconds);
    void SetZone(const CELL* cell);  ///< Null: no glow.

private:
    VEC3 FindTarget() const;

    bool m_isForced = false;
    VEC3 m_colour = {}, m_forcedColour = {};
    float m_forcedTime = 0;
    const CELL* m_zone = nullptr;
};

void BLOOM_levelOpen();
void BLOOM_levelClose();
