/*
 * Keeps the state of the pads and reports what changes. INPUT_padPoll reads each pad and hands the
 * reading to INPUT_padSendChanges, which scales the sticks, compares with the state in s_pads and
 * sends an event for each difference. INPUT_padEvent passes an event either to the hook or on as
 * messages. INPUT_padOpen has to come first, since the sticks read as 0 until their dead zones are
 * set. Settings and button queries take one pad or INPUT_PAD_ALL.
 */
#include "base/input/pads.h"

#include <algorithm>
#include <cmath>

#include "base/debug/debug.h"
#include "base/input/input_local.h"
#include "base/messages/messages.h"

namespace {

// x and y are values after scaling; the dead zone and the threshold belong to each stick
// separately.
struct STICK {
    float x, y;
    float inner, outer, scale;
    float threshold;      ///< From here on it counts as pressed, where it serves as direction pad.
    bool isDirectionPad;  ///< Off: nothing turns it on.
};

struct INPUT_PAD {
    uint32_t held;
    uint32_t pressed;  ///< Went down in this frame.
    STICK sticks[INPUT_PAD_NUM_STICKS];
};

struct PAD_STATE {
    INPUT_PAD pads[INPUT_PAD_MAX_PADS];
    INPUT_HANDLER hook;
    bool rumbleEnabled;
    bool polling;
};
constinit PAD_STATE s_pads{};

bool isPad(int32_t pad, const char* operation)
{
    return DEBUG_require(pad >= 0 && pad < INPUT_PAD_MAX_PADS, "pad_index >= 0 && pad_index < INPUT_PAD_MAX_PADS",
                         "%s(): pad index out of range", operation);
}

bool isStick(int32_t pad, int32_t stick, const char* operation)
{
    return isPad(pad, operation) && DEBUG_require(stick >= 0 && stick < INPUT_PAD_NUM_STICKS,
                                                  "stick_index >= 0 && stick_index < INPUT_PAD_NUM_STICKS",
                                                  "%s(): stick index out of range", operation);
}

/// The buttons of one pad or of all together; none for a pad that cannot exist.
uint32_t collect(int32_t pad, uint32_t INPUT_PAD::*buttons)
{
    uint32_t result = 0;
    // Comparing each index, instead of using `pad` as one, is what makes a wrong pad number
    // harmless: it matches nothing and gives 0.
    for (int32_t index = 0; index < INPUT_PAD_MAX_PADS; ++index)
        result |= pad == index || pad == INPUT_PAD_ALL ? s_pads.pads[index].*buttons : 0;
    return result;
}

// Calls `change` for each stick that matches; INPUT_PAD_ALL matches in either place, and a number
// out of range changes nothing.
template<class CHANGE>
void forEachStick(int32_t pad, int32_t stick, CHANGE change)
{
    for (int32_t padIndex = 0; padIndex < INPUT_PAD_MAX_PADS; ++padIndex)
        for (int32_t stickIndex = 0; stickIndex < INPUT_PAD_NUM_STICKS; ++stickIndex)
            if ((pad == INPUT_PAD_ALL || pad == padIndex) && (stick == INPUT_PAD_ALL || stick == stickIndex))
                change(s_pads.pads[padIndex].sticks[stickIndex]);
}

float scaleAxis(const STICK& stick, float value)
{
    // Stretches the range from inner to outer to 0 to 1. With 0.1 and 0.9 the scale is 1.25: a
    // value of 0.3 gives 0.2 * 1.25 = 0.25, 0.05 gives 0, and 0.95 is first cut to 0.9 and gives
    // 1.
    const float size = std::max(std::min(std::abs(value), stick.outer) - stick.inner, 0.0f) * stick.scale;
    // The sign comes back last. A small negative value becomes -0.0, which compares equal to 0 and
    // so causes no event.
    return std::copysign(std::min(size, 1.0f), value);
}

// ---- What changed since the last frame ----

void send(uint32_t type, int32_t pad, uint32_t word, float x = 0, float y = 0)
{
    PAD_EVENT event = {pad, word, x, y};
    INPUT_messageHandler(type, &event);
}

void updateStick(int32_t pad, int32_t index, float x, float y)
{
    // Scaling comes before the comparison, so trembling inside the dead zone stays 0 and sends
    // nothing.
    INPUT_padAnalogueScale(pad, index, &x, &y);
    STICK& stick = s_pads.pads[pad].sticks[index];
    if (x == stick.x && y == stick.y)
        return;
    // Stored before the event goes out, so that a handler that asks for the stick gets the new
    // values.
    stick.x = x;
    stick.y = y;
    send(PAD_STICK, pad, index, x, y);
}

uint32_t getDirections(const STICK& stick)
{
    if (!stick.isDirectionPad)
        return 0;
    // Each comparison gives 0 or 1 and so keeps or drops its bit; x = 0.7 with y = -0.7 at a
    // threshold of 0.6 gives PAD_RIGHT | PAD_DOWN. The threshold must be above 0, or a centred
    // stick would press all four.
    return (stick.x <= -stick.threshold) * PAD_LEFT | (stick.x >= stick.threshold) * PAD_RIGHT |
           (stick.y <= -stick.threshold) * PAD_DOWN | (stick.y >= stick.threshold) * PAD_UP;
}

void updateButtons(int32_t pad, uint32_t buttons)
{
    INPUT_PAD& state = s_pads.pads[pad];
    // Held 0x240 and now 0x300 differ in 0x140: 0x100 was pressed, 0x40 released, and 0x200 stays
    // held without an event.
    const uint32_t changed = state.held ^ buttons;
    state.held = buttons;
    // Written even when it is 0, so a press lasts only until the next update of the same pad.
    state.pressed = changed & buttons;
    if (state.pressed)
        send(PAD_PRESSED, pad, state.pressed);
    if (const uint32_t released = changed & ~buttons)
        send(PAD_RELEASED, pad, released);
}

}  // namespace

void INPUT_padOpen()
{
    // This also removes the hook and clears dead zones and thresholds, so the two calls below must
    // follow it.
    s_pads = {.rumbleEnabled = true};
    INPUT_padSetDeadZone(INPUT_PAD_ALL, INPUT_PAD_ALL, 0.1f, 0.9f);
    INPUT_padSetStickThreshold(INPUT_PAD_ALL, INPUT_PAD_ALL, 0.6f);
}

void INPUT_padClose()
{
    PLATFORM_padClose();
}

void INPUT_padSetHook(INPUT_HANDLER hook)
{
    s_pads.hook = hook;
}

void INPUT_padPoll()
{
    // A handler may run frames of its own.
    if (s_pads.polling)
        return;
    s_pads.polling = true;
    // Called in every poll, so that a pad can be found while the program is running.
    PLATFORM_padOpen();
    for (int32_t pad = 0; pad < INPUT_PAD_MAX_PADS; ++pad)
        INPUT_padSendChanges(pad, PLATFORM_padRead(pad));
    s_pads.polling = false;
}

// The sticks go first, because getDirections works on the values that updateStick has just stored.
// Their directions are merged into the buttons before the comparison, so a direction held by both
// hat and stick is pressed only once.
void INPUT_padSendChanges(int32_t pad, const PAD_READING& reading)
{
    uint32_t buttons = reading.buttons;
    for (int32_t stick = 0; stick < INPUT_PAD_NUM_STICKS; ++stick) {
        updateStick(pad, stick, reading.sticks[stick].x, reading.sticks[stick].y);
        buttons |= getDirections(s_pads.pads[pad].sticks[stick]);
    }
    updateButtons(pad, buttons);
}

uint32_t INPUT_padEvent(uint32_t type, PAD_EVENT* event)
{
    // A hook takes the place of all the messages below, and its result is returned.
    if (s_pads.hook)
        return s_pads.hook(MSG_find("PAD_INPUT"), type, event);
    // The same event goes out twice, as a pointer and then as plain values; only the result of the
    // first counts.
    const uint32_t result = MSG_send("PAD_INPUT", type, event);
    if (type == PAD_STICK)
        MSG_send("PAD_STICK_INPUT", event->pad, event->word, event->x, event->y);
    else
        MSG_send("PAD_BUTTON_INPUT", event->pad, event->word);
    return result;
}

// ---- Queries and settings ----

uint32_t INPUT_padGetButtons(int32_t pad)
{
    return collect(pad, &INPUT_PAD::pressed);
}

uint32_t INPUT_padGetButtonChanges(int32_t pad)
{
    return collect(pad, &INPUT_PAD::held);
}

// On false, x and y are left as they were. INPUT_PAD_ALL is refused here, since it names no single
// stick.
bool INPUT_padGetStickXY(int32_t pad, int32_t stick, float* x, float* y)
{
    if (!DEBUG_require(x, "xpos", "INPUT_padGetStickXY(): NULL xpos pointer passed\n") ||
        !DEBUG_require(y, "ypos", "INPUT_padGetStickXY(): NULL ypos pointer passed\n") ||
        !isStick(pad, stick, __func__))
        return false;
    *x = s_pads.pads[pad].sticks[stick].x;
    *y = s_pads.pads[pad].sticks[stick].y;
    return true;
}

float INPUT_padGetAnalogueButton(int32_t pad, uint32_t button)
{
    // Isolates the lowest bit: 0x300 gives 0x100. For 0 nothing remains, and the result is 0.
    const uint32_t lowest = button & -button;
    return collect(pad, &INPUT_PAD::held) & lowest ? 1.0f : 0.0f;
}

void INPUT_padSetDeadZone(int32_t pad, int32_t stick, float inner, float outer)
{
    // With outer not above inner the scale is 0, which avoids the division and makes the stick
    // read as 0 throughout.
    const float scale = outer > inner ? 1 / (outer - inner) : 0;
    forEachStick(pad, stick, [=](STICK& chosen) {
        chosen.inner = inner;
        chosen.outer = outer;
        chosen.scale = scale;
    });
}

void INPUT_padSetStickThreshold(int32_t pad, int32_t stick, float threshold)
{
    forEachStick(pad, stick, [=](STICK& chosen) { chosen.threshold = threshold; });
}

void INPUT_padAnalogueScale(int32_t pad, int32_t stick, float* x, float* y)
{
    if (!isStick(pad, stick, __func__))
        return;
    *x = scaleAxis(s_pads.pads[pad].sticks[stick], *x);
    *y = scaleAxis(s_pads.pads[pad].sticks[stick], *y);
}

// ---- Rumble ----

void INPUT_padRumble(int32_t pad, int32_t motor, float strength)
{
    // A strength of 0 gets past this test, since it only stops the motor.
    if (strength > 0 && !s_pads.rumbleEnabled)
        return;
    if (pad == INPUT_PAD_ALL) {
        for (int32_t index = 0; index < INPUT_PAD_MAX_PADS; ++index)
            INPUT_padRumble(index, motor, strength);
    } else if (INPUT_padIsRumble(pad) && motor == 0) {
        PLATFORM_padStartEffect(pad, strength > 0);
    }
}

float INPUT_padGetRumbleLevel(int32_t pad, int32_t)
{
    // Called only for its check of the pad index; the answer is not used.
    INPUT_padIsRumble(pad);
    return 0;
}

bool INPUT_padIsRumble(int32_t pad)
{
    // The index check comes first, because PLATFORM_padHasRumble uses the number without one.
    return isPad(pad, __func__) && s_pads.rumbleEnabled && PLATFORM_padHasRumble(pad);
}

void INPUT_padEnableRumble(bool on)
{
    // The motors must stop before the flag is cleared: afterwards INPUT_padIsRumble is false, and
    // the stop would not reach them.
    if (!on)
        INPUT_padRumble(INPUT_PAD_ALL, 0, 0);
    s_pads.rumbleEnabled = on;
}

bool INPUT_padIsRumbleEnabled()
{
    return s_pads.rumbleEnabled;
}

void INPUT_padSetReserved(bool on)
{
    if (on)
        PLATFORM_padUnsupported();
}

void PLATFORM_padUnsupported()
{
    DEBUG_require(false, "0");
}
