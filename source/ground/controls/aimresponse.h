/// How the view answers to a stick: a curve of five straight parts, and faster the longer it is held at its end. A mouse
/// turns the view by as much as it moves. F1 shows the curve, and keys change it while one plays.
#pragma once
#include "controls/control.h"

/// How long something has gone on without a break.
struct HOLD_TIMER {
    float seconds = 0;
    bool wasActive = false;

    bool Update(bool isActive, float frameTime)
    {
        seconds = isActive && wasActive ? seconds + frameTime : 0;
        return wasActive = isActive;
    }
};

class AIM_RESPONSE
{
public:
    void LoadResponse(const CONTROL_RECORD& record) { m_response = record.response; }
    float ResponseCurve(float deflection) const;

    /// Makes degrees of what the look controls read. `kind` is that of the first input of "look_left".
    void ApplyAimResponse(CONTROL_KIND kind, float* horizontal, float* vertical, float seconds);
    void TuningDisplay();  ///< Each frame.

private:
    void Tune();
    void DrawCurve() const;

    CONTROL_RESPONSE m_response = {};
    float m_acceleration = 0, m_graphScale = 0.75f;
    bool m_isTuning = false;
};
