#include "player/buttons.h"

#include <utility>

void PLAYER_BUTTONS::Update(float seconds)
{
    constexpr float LONG = 0.25f;
    for (int32_t i = 0; i < static_cast<int32_t>(CONTROL_ACTION::COUNT); ++i) {
        const auto action = static_cast<CONTROL_ACTION>(i);
        BUTTON& button = m_buttons[i];
        const bool wasDown = button.secondsDown > 0;
        button.isPressed = CONTROL_readAction(CONTROL_getCurrent(), action, CONTROL_PRESSED) != 0;
        button.isHeld = button.isTapped = false;
        if (button.isPressed)
            button = {.isPressed = true};
        if (IsDown(action)) {
            button.secondsDown += seconds;
            if (button.secondsDown > LONG && !button.isCounted)
                button.isHeld = button.isCounted = true;
        } else {
            button.isTapped = wasDown && !button.isCounted;
            button.secondsDown = 0;
            button.isCounted = false;
        }
    }
}

void PLAYER_BUTTONS::Forget()
{
    for (BUTTON& button : m_buttons)
        button = {.secondsDown = button.secondsDown, .isCounted = true};
}

bool PLAYER_BUTTONS::TakePress(CONTROL_ACTION action)
{
    return std::exchange(Get(action).isPressed, false);
}

bool PLAYER_BUTTONS::DetectHold(CONTROL_ACTION action)
{
    return std::exchange(Get(action).isHeld, false);
}

bool PLAYER_BUTTONS::DetectTap(CONTROL_ACTION action)
{
    return std::exchange(Get(action).isTapped, false);
}

float PLAYER_BUTTONS::GetPull(CONTROL_ACTION action) const
{
    return CONTROL_readAction(CONTROL_getCurrent(), action, CONTROL_HELD);
}

CONTROL_KIND PLAYER_BUTTONS::GetLookKind() const
{
    return CONTROL_getCurrent().bindings[static_cast<int32_t>(CONTROL_ACTION::LOOK_LEFT)].kinds[0];
}

PLAYER_STICK PLAYER_BUTTONS::ReadStick() const
{
    const auto read = [this](CONTROL_ACTION first, CONTROL_ACTION second) {
        const float pull = GetPull(first);
        return pull != 0 ? -pull : GetPull(second);
    };
    return {.x = read(CONTROL_ACTION::LEFT, CONTROL_ACTION::RIGHT), .y = read(CONTROL_ACTION::FORWARD, CONTROL_ACTION::BACKWARD)};
}
