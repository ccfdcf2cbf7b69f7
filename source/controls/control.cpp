/// Stands in until the real thing is there.
#include "controls/control.h"

#include "base/debug/debug.h"
#include "base/input/keyboard.h"
#include "base/input/mouse.h"
#include "base/input/pads.h"
#include "program/settings.h"

namespace {

// A button of 0 means that no pad button serves the action, as the test of its bit then fails.
struct INPUTS { CONTROL_ACTION action; uint32_t key, button; };
// Escape stands here twice, for PAUSE and for CANCEL, so one press answers to both. An action that
// is missing here reads as 0, apart from the mouse's share in ACCEPT.
constexpr INPUTS INPUTS_OF_ACTIONS[] = {
    {CONTROL_ACTION::PAUSE,        KEY_ESCAPE, PAD_START}, {CONTROL_ACTION::SCREENSHOT,  KEY_F9,    0},
    {CONTROL_ACTION::CURSOR_UP,    KEY_UP,     PAD_UP},    {CONTROL_ACTION::CURSOR_DOWN, KEY_DOWN,  PAD_DOWN},
    {CONTROL_ACTION::CURSOR_LEFT,  KEY_LEFT,   PAD_LEFT},  {CONTROL_ACTION::CURSOR_RIGHT, KEY_RIGHT, PAD_RIGHT},
    {CONTROL_ACTION::ACCEPT,       KEY_ENTER,  PAD_X},     {CONTROL_ACTION::CANCEL,      KEY_ESCAPE, PAD_O},
    {CONTROL_ACTION::REMOVE,       KEY_DELETE, PAD_S},
};

struct CONTROL_STATE {
    CONTROL_RECORD record;
    float sensitivity;
    bool invertsY;
};
constinit CONTROL_STATE s_control{};

}  // namespace

void CONTROL_mainOpen(const char*) { s_control = {.record = {}, .sensitivity = 0.39f, .invertsY = false}; }
void CONTROL_mainClose() {}
void CONTROL_levelOpen() {}
void CONTROL_levelClose() {}

// Once a frame, before anybody reads the mouse: a second call with the button still down would
// wipe out the press.
void CONTROL_update()
{
    const uint32_t held = PLATFORM_mouseGetButton(0);
    // Pressed are the bits that are down now and were not before, so this must come before
    // mouseHeld is overwritten. Held 1 and then 3 gives pressed 2.
    s_control.record.mousePressed = held & ~s_control.record.mouseHeld;
    s_control.record.mouseHeld = held;
}

CONTROL_RECORD& CONTROL_getCurrent() { return s_control.record; }
void CONTROL_setCurrent(int32_t) {}
// One record serves all indices, so a change through one reference is seen through the others.
CONTROL_RECORD& CONTROL_getRecord(int32_t) { return s_control.record; }

float CONTROL_readAction(const CONTROL_RECORD& record, CONTROL_ACTION action, CONTROL_MODE mode)
{
    const bool isPressed = mode == CONTROL_PRESSED;
    const uint32_t buttons = isPressed ? INPUT_padGetButtons(INPUT_PAD_ALL) : INPUT_padGetButtonChanges(INPUT_PAD_ALL);
    // The mouse's lowest bit accepts too, wherever the cursor is. If it is not set, the table
    // still decides.
    if (action == CONTROL_ACTION::ACCEPT && (isPressed ? record.mousePressed : record.mouseHeld) & 1)
        return 1;
    for (const INPUTS& inputs : INPUTS_OF_ACTIONS)
        if (inputs.action == action)
            return buttons & inputs.button ||
                   (isPressed ? KEYBOARD_isKeyPressed(inputs.key) : KEYBOARD_isKeyDown(inputs.key));
    // Reached only by actions without an entry; the others return 1 or 0 from the loop.
    return 0;
}

float CONTROL_readActionAny(CONTROL_ACTION action, CONTROL_MODE mode)
{
    return CONTROL_readAction(s_control.record, action, mode);
}

float CONTROL_readInput(const CONTROL_RECORD&, int32_t, CONTROL_KIND, CONTROL_MODE) { return 0; }
void CONTROL_clearPads() {}
void CONTROL_enablePad(int32_t) {}
void CONTROL_disablePad(int32_t) {}
bool CONTROL_isKeyboardPlay() { return g_settings.keyboard; }
void CONTROL_setMouseSensitivity(float sensitivity) { s_control.sensitivity = sensitivity; }
float CONTROL_getMouseSensitivity() { return s_control.sensitivity; }
void CONTROL_setInvertY(bool on) { s_control.invertsY = on; }
bool CONTROL_getInvertY() { return s_control.invertsY; }
void CONTROL_toggleInvertY() { s_control.invertsY = !s_control.invertsY; }
const char16_t* CONTROL_bindingToText(const CONTROL_BINDING&) { return u""; }
void CONTROL_enableCursor(bool) {}
void CONTROL_drawCursor() {}
