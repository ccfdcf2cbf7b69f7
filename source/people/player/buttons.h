/// What the user's controls tell the player in this frame. Each press, hold and tap is handed out once, to whoever takes it
/// first, so that one button never does two things.
#pragma once
#include "controls/control.h"
#include "world/heading.h"

/// How far the movement controls are pushed.
struct PLAYER_STICK {
    float x = 0, y = 0;  ///< To the right, and back.
    /// The sum of squares, not its root: thresholds compare with this.
    float deflection = 0;
    float heading = ANGLE_NO_HEADING;  ///< 0 forward, 90 to the right.
};

class PLAYER_BUTTONS
{
public:
    void Update(float seconds);  ///< Once a frame, before anybody asks.
    void Forget();               ///< What is down counts only when it is pressed again.

    bool TakePress(CONTROL_ACTION action);
    bool DetectHold(CONTROL_ACTION action);  ///< It has been down for a quarter of a second,
    bool DetectTap(CONTROL_ACTION action);   ///< or was let go before that.
    float GetPull(CONTROL_ACTION action) const;  ///< From 0 to 1, as long as it is down.
    bool IsDown(CONTROL_ACTION action) const { return GetPull(action) != 0; }
    PLAYER_STICK ReadStick() const;
    CONTROL_KIND GetLookKind() const;  ///< Of the first input that turns the view.

private:
    struct BUTTON {
        float secondsDown = 0;
        bool isCounted = false;  ///< As a hold; or it was forgotten.
        bool isPressed = false, isHeld = false, isTapped = false;  ///< In this frame.
    };
    BUTTON& Get(CONTROL_ACTION action) { return m_buttons[static_cast<int32_t>(action)]; }

    BUTTON m_buttons[static_cast<int32_t>(CONTROL_ACTION::COUNT)];
};
