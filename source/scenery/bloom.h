/// Stands in for the control of the glow over the picture: it stays as it was opened.
/// The glow's colour: that of the cell that the camera looks at, or one that is forced for a time. It changes slowly.
#pragma once
#include "base/maths/maths.h"
#include "render/bloom/bloom.h"

class CELL;

class BLOOM
{
public:
    BLOOM() { VQ_FSBLOOM_open(); }
    void Update(float /*seconds*/) {}
    /// Black ends it. Time 0: until the camera comes to another cell; below 0 the same, and the colour is there at
    /// once.
    void Force(const VEC3& /*colour*/, float /*seconds*/) {}
    void SetZone(const CELL* /*cell*/) {}  ///< Null: no glow.
};

inline void BLOOM_levelOpen() {}
inline void BLOOM_levelClose() {}
