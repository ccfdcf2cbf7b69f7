/// Tests of the player derive from PlayerTest: the game runs a level without being drawn, and the test presses keys.
///
///     Hold(CONTROL_ACTION::FORWARD);
///     Step(0.5f);                       // seconds
///     Release(CONTROL_ACTION::FORWARD);
///     Tap(CONTROL_ACTION::RELOAD);      // one frame
///
/// With Device::PAD the same calls press its buttons and push its sticks.
#pragma once
#include <set>
#include <utility>

#include "base/input/input.h"
#include "base/input/keyboard.h"
#include "base/input/mouse.h"
#include "base/input/pads.h"
#include "cameras/camera.h"
#include "controls/control.h"
#include "player/game.h"
#include "player/player.h"
#include "session/settings.h"
#include "session/state.h"
#include "tests/support/whole_game_test.h"
#include "world/heading.h"

class PlayerTest : public WholeGameTest
{
protected:
    enum class Device { KEYBOARD, PAD };
    explicit PlayerTest(const char* level = "places/test", Device device = Device::KEYBOARD, int32_t section = 1)
    {
        CONTROL_mainClose();
        g_settings.keyboard = device == Device::KEYBOARD;
        CONTROL_mainOpen("$(INIS)/control.ini");
        EXPECT_TRUE(LEVEL::SetLevel(level, section, LEVEL_NORMAL));
        WaitForLevel();
    }
    ~PlayerTest() override
    {
        while (!m_down.empty())  // the keyboard outlives the test
            Release(*m_down.begin());
    }
    /// Also after a failure: tests go on, and need their player.
    void WaitForLevel()
    {
        constexpr int ENOUGH = 60;  // frames; a level that is not there never opens
        for (int frame = 0; frame == 0 || (frame < ENOUGH && !LEVEL::IsOpen()); ++frame)
            StepFrame();
    }
    static PLAYER& GetPlayer() { return *MAIN_getPlayer(); }

    // ---- Keys ----
    void Hold(CONTROL_ACTION action)
    {
        const INPUT input = GetInput(action);
        m_down.insert(action);
        if (input.first == CONTROL_KIND::KEY)
            m_held.insert(input);
        else
            Send(input, true);
    }
    void Release(CONTROL_ACTION action)
    {
        const INPUT input = GetInput(action);
        m_held.erase(input);
        m_down.erase(action);
        Send(input, false);
    }
    void Tap(CONTROL_ACTION action)
    {
        Hold(action);
        StepFrame();
        Release(action);
        StepFrame();
    }
    /// Of the pad; also between its ends.
    void PushStick(int32_t stick, float x, float y) { m_sticks[stick] = {x, y}; }
    static void MoveMouse(int32_t x, int32_t y)
    {
        MOUSE_EVENT event = {.dx = x, .dy = y};
        INPUT_messageHandler(MOUSE_MOVE, &event);
    }

    /// Turns the view until the crosshair is on the point.
    void LookAt(const VEC3& point, float seconds = 1)
    {
        for (float left = seconds; left > frameTime / 2; left -= frameTime) {
            TurnTowards(point);
            StepFrame();
        }
    }
    /// What a hand does with the mouse in one frame.
    static void TurnTowards(const VEC3& point)
    {
        constexpr float PACE = 200, BEHIND = 0.2f;
        const CAMERA& camera = *CAMERAS::GetPlayerCamera();
        const VEC3 way = Unit(point - camera.GetPosition());
        const MTX& view = camera.GetMatrix();
        const float ahead = std::max(dot(way, MTX_getRow(view, 2)), BEHIND);
        MoveMouse(static_cast<int32_t>(-dot(way, MTX_getRow(view, 0)) / ahead * PACE),
                  static_cast<int32_t>(-dot(way, MTX_getRow(view, 1)) / ahead * PACE));
    }

    // ---- Time ----
    void StepFrame()
    {
        for (const INPUT& key : m_held)  // the keyboard says in each frame what is down
            Send(key, true);
        CONTROL_update();
        if (!CONTROL_isKeyboardPlay())
            ReadPad(CONTROL_getRecord(0));
        SYS_frameSync();
        MAIN_getGame()->Update(frameTime);
    }
    void Step(float seconds)
    {
        for (float left = seconds; left > frameTime / 2; left -= frameTime)
            StepFrame();
    }
    /// Whether it comes true within the time.
    template<class CONDITION>
    bool StepUntil(float seconds, CONDITION condition)
    {
        for (float left = seconds; left > 0 && !condition(); left -= frameTime)
            StepFrame();
        return condition();
    }

    float frameTime = 1 / 60.0f;

private:
    using INPUT = std::pair<CONTROL_KIND, int32_t>;
    struct STICK { float x, y; };

    static INPUT GetInput(CONTROL_ACTION action)
    {
        const CONTROL_BINDING& binding = CONTROL_getCurrent().bindings[static_cast<int32_t>(action)];
        EXPECT_GT(binding.count, 0) << "no key for action " << static_cast<int32_t>(action);
        return {binding.kinds[0], binding.codes[0]};
    }
    void ReadPad(CONTROL_RECORD& record)
    {
        record.padPressed = m_buttons & ~std::exchange(m_buttonsBefore, m_buttons);
        record.padHeld = m_buttons;
        for (int32_t stick = 0; stick < INPUT_PAD_NUM_STICKS; ++stick) {
            record.sticks[stick].x = m_sticks[stick].x;
            record.sticks[stick].y = m_sticks[stick].y;
        }
    }
    void SendToPad(int32_t code, bool isDown)
    {
        constexpr int32_t BUTTONS = 16, DIRECTIONS = 4;
        constexpr STICK WAYS[] = {{-1, 0}, {1, 0}, {0, 1}, {0, -1}};
        if (code >= BUTTONS)
            m_sticks[(code - BUTTONS) / DIRECTIONS] = isDown ? WAYS[code % DIRECTIONS] : STICK{};
        else
            m_buttons = isDown ? m_buttons | 1u << code : m_buttons & ~(1u << code);
    }
    void Send(const INPUT& input, bool isDown)
    {
        if (input.first == CONTROL_KIND::PAD)
            return SendToPad(input.second, isDown);
        constexpr uint32_t BUTTONS[][2] = {
            {MOUSE_LEFT_UP, MOUSE_LEFT_DOWN}, {MOUSE_RIGHT_UP, MOUSE_RIGHT_DOWN}, {MOUSE_MIDDLE_UP, MOUSE_MIDDLE_DOWN}};
        constexpr int32_t FIRST_BUTTON = 6, WHEEL_UP = 4;
        KEYBOARD_EVENT key = {static_cast<uint32_t>(input.second), 0};
        MOUSE_EVENT mouse = {};
        if (input.first == CONTROL_KIND::KEY) {
            INPUT_messageHandler(isDown ? KEYBOARD_DOWN : KEYBOARD_UP, &key);
        } else if (input.second >= FIRST_BUTTON) {
            INPUT_messageHandler(BUTTONS[input.second - FIRST_BUTTON][isDown], &mouse);
        } else if (isDown) {
            mouse.wheel = input.second == WHEEL_UP ? 1 : -1;
            INPUT_messageHandler(MOUSE_WHEEL, &mouse);
        }
    }

    std::set<INPUT> m_held;
    std::set<CONTROL_ACTION> m_down;
    uint32_t m_buttons = 0, m_buttonsBefore = 0;
    STICK m_sticks[INPUT_PAD_NUM_STICKS] = {};
};
