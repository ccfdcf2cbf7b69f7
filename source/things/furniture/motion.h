/// Things that swing, bob or spin for ever: up to six movements on top of a place. Plain data: it needs nothing to be
/// open.
#pragma once
#include <cstdint>

#include "base/maths/maths.h"

class INIFILE_LINE_DATA;

class PROC_MOTION
{
public:
    void Init(const MTX* base);  ///< Null: the identity. All movements end.
    void SetBaseMatrix(const MTX* base);
    /// From the item on: rx, ry, rz (degrees), tx, ty or tz; how far; half the time of one cycle; the time to begin at.
    /// Without the third it goes on and on, so far a second. What is wrong in the line is logged, and adds nothing.
    void ReadChannel(const INIFILE_LINE_DATA& line, uint32_t item);
    bool Update(float seconds, MTX* out);                    ///< False, and nothing written: there is no movement.
    void UpdateAt(const PROC_MOTION& other, float seconds);  ///< Takes over the other's time, and then stands still.

private:
    static constexpr uint32_t CHANNELS = 6;
    struct CHANNEL {
        float amplitude, frequency, travelled;
    };

    float Advance(CHANNEL& channel) const;

    MTX m_base = {{{1, 0, 0, 0}, {0, 1, 0, 0}, {0, 0, 1, 0}, {0, 0, 0, 1}}};
    uint32_t m_used = 0;  ///< A bit for each channel.
    bool m_isFrozen = false;
    float m_time = 0, m_step = 0;
    CHANNEL m_channels[CHANNELS] = {};
};
