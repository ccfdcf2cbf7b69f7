#include "controls/aimresponse.h"

#include <algorithm>
#include <cmath>
#include <iterator>

#include "base/input/keyboard.h"
#include "developer/dbg.h"
#include "render/debugdraw/plot.h"

float AIM_RESPONSE::ResponseCurve(float deflection) const
{
    float value = 0, start = 0;
    for (size_t part = 0; part < std::size(m_response.slopes); ++part) {
        const bool isLast = part == std::size(m_response.breakpoints);
        const float end = isLast ? deflection : std::min(deflection, m_response.breakpoints[part]);
        value += m_response.slopes[part] * std::max(end - start, 0.0f);
        start = std::max(start, end);
    }
    return value;
}

void AIM_RESPONSE::ApplyAimResponse(CONTROL_KIND kind, float* horizontal, float* vertical, float seconds)
{
    constexpr float DEAD = 0.13f, FULL = 0.88f, DEGREES_A_SECOND = 60;
    if (kind == CONTROL_KIND::MOUSE)
        return;
    for (float* axis : {horizontal, vertical})
        if (std::abs(*axis) < DEAD)
            *axis = 0;
    const bool isFull = *horizontal * *horizontal + *vertical * *vertical > FULL;
    const float growth = isFull ? m_response.acceleration : -0.5f * m_response.acceleration;
    m_acceleration = std::clamp(m_acceleration + growth * seconds, 0.0f, std::max(m_response.time, 0.0f));
    const float boost = m_response.time > 0 ? m_response.speed * m_acceleration / m_response.time : 0;
    const auto turn = [&](float value, float factor) {
        return std::copysign((factor + 2) * DEGREES_A_SECOND * seconds * ResponseCurve(std::abs(value)), value);
    };
    *horizontal = turn(*horizontal, boost);
    *vertical = turn(*vertical, boost * m_response.verticalScale);
}

// ---- Tuning ---------------------------------------------------------------------------------------------------------

void AIM_RESPONSE::TuningDisplay()
{
    m_isTuning ^= KEYBOARD_isKeyPressed(KEY_F1);
    if (!m_isTuning)
        return;
    Tune();
    const auto& [x, c, speed, time, acceleration, scale] = m_response;
    const auto print = [](float y, const char* format, auto... values) {
        DBG_printAt(40, y, format, static_cast<double>(values)...);
    };
    print(20, "C:-   %.2f   %.2f   %.2f   %.2f   %.2f", c[0], c[1], c[2], c[3], c[4]);
    print(36, "X:-   %.2f   %.2f   %.2f   %.2f", x[0], x[1], x[2], x[3]);
    print(52, "Speed: %.1f    Time: %.1f    Acc: %.1f    Y-Scale %.1f", speed, time, acceleration, scale);
    DrawCurve();
}

void AIM_RESPONSE::Tune()
{
    constexpr float STEP = 0.01f, WIDE_STEP = 0.02f, BREAK_STEP = 0.002f, GAP = 0.001f;
    const auto change = [](float& value, uint32_t less, uint32_t more, float step) {
        value += step * (static_cast<float>(KEYBOARD_isKeyDown(more)) - static_cast<float>(KEYBOARD_isKeyDown(less)));
    };
    change(m_response.speed, 'a', 'q', STEP);
    change(m_response.time, 's', 'w', STEP);
    change(m_response.acceleration, 'd', 'e', STEP);
    change(m_response.verticalScale, 'f', 'r', STEP);
    change(m_graphScale, '-', '=', STEP);
    float* const breakpoints = m_response.breakpoints;
    for (int32_t part = 0; part < 5; ++part) {
        if (!KEYBOARD_isKeyDown('1' + part))
            continue;
        change(m_response.slopes[part], KEY_DOWN, KEY_UP, part == 4 ? WIDE_STEP : STEP);
        if (part == 4)
            continue;
        const float lowest = part ? breakpoints[part - 1] + GAP : 0, highest = part < 3 ? breakpoints[part + 1] - GAP : 1;
        change(breakpoints[part], KEY_LEFT, KEY_RIGHT, BREAK_STEP);
        breakpoints[part] = std::clamp(breakpoints[part], std::min(lowest, highest), highest);
    }
}

/// With a cross where the stick is now.
void AIM_RESPONSE::DrawCurve() const
{
    constexpr float STEP = 0.005f, CROSS = 0.04f, TOP = 1.4f;
    const auto getPlace = [&](float deflection, float value) {
        return VEC2{-0.95f + deflection * 0.75f * m_graphScale, -0.45f + value * m_graphScale};
    };
    VQ_PLOT_setColour(1, 1, 1);
    VQ_PLOT_line2D(getPlace(0, 0), getPlace(1, 0));
    VQ_PLOT_line2D(getPlace(0, 0), getPlace(0, TOP));
    for (const float breakpoint : m_response.breakpoints)
        VQ_PLOT_line2D(getPlace(breakpoint, 0), getPlace(breakpoint, TOP));
    for (float x = 0; x <= 1; x += STEP)
        VQ_PLOT_line2D(getPlace(x, ResponseCurve(x)), getPlace(x + STEP, ResponseCurve(x + STEP)));
    const CONTROL_RECORD& record = CONTROL_getCurrent();
    const float left = CONTROL_readAction(record, CONTROL_ACTION::LOOK_LEFT, CONTROL_HELD);
    const float input = left != 0 ? left : CONTROL_readAction(record, CONTROL_ACTION::LOOK_RIGHT, CONTROL_HELD);
    const VEC2 place = getPlace(input, ResponseCurve(input));
    VQ_PLOT_line2D({place.x - CROSS, place.y}, {place.x + CROSS, place.y});
    VQ_PLOT_line2D({place.x, place.y - CROSS}, {place.x, place.y + CROSS});
}
