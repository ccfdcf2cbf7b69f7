/// Things that swing, bob or spin for ever: up to six movements on top of a place.
#pragma once
#include "base/maths/maths.h"

class INIFILE_LINE_DATA;

struct PROC_MOTION {
    void Init(const MTX* base);           ///< Null: the identity. All movements end.
    void SetBaseMatrix(const MTX* base);
    /// From the item on: rx, ry, rz (degrees), tx, ty or tz, how far, half the time of one cycle, and the time at which
    /// it begins. Without a time it turns or moves on and on, so far a second.
    void ReadChannel(const INIFILE_LINE_DATA& line, uint32_t item);
    bool Update(float seconds, MTX* out);  ///< False, and nothing written: there is no movement.
    void UpdateAt(const PROC_MOTION& other, float seconds);  ///< Takes over the other's time, and stands still.
};
