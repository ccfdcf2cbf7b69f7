// How the menus call the inputs of an action.
#include <algorithm>
#include <iterator>

#include "controls/control_local.h"

const CONTROL_INPUT_NAME CONTROL_PAD_NAMES[CONTROL_PAD_INPUTS] = {
    {"DL", "DPad Left"}, {"DR", "DPad Right"}, {"DU", "DPad Up"}, {"DD", "DPad Down"}, {"START", "START"},
    {"SELECT", "SELECT"}, {"L1", "L1"}, {"R1", "R1"}, {"O", "O"}, {"X", "X"}, {"S", "S"}, {"T", "T"}, {"L2", "L2"},
    {"R2", "R2"}, {"LTHUMB", "LTHUMB"}, {"RTHUMB", "RTHUMB"}, {"LAL", "Left stick left"}, {"LAR", "Left stick right"},
    {"LAU", "Left stick up"}, {"LAD", "Left stick down"}, {"RAL", "Right stick left"}, {"RAR", "Right stick right"},
    {"RAU", "Right stick up"}, {"RAD", "Right stick down"},
};
const CONTROL_INPUT_NAME CONTROL_KEY_NAMES[CONTROL_NAMED_KEYS] = {
    {"KEY_ESC", "<ESC>"}, {"KEY_F1", "<F1>"}, {"KEY_F2", "<F2>"}, {"KEY_F3", "<F3>"}, {"KEY_F4", "<F4>"},
    {"KEY_F5", "<F5>"}, {"KEY_F6", "<F6>"}, {"KEY_F7", "<F7>"}, {"KEY_F8", "<F8>"}, {"KEY_F9", "<F9>"},
    {"KEY_F10", "<F10>"}, {"KEY_F11", "<F11>"}, {"KEY_F12", "<F12>"}, {"KEY_INS", "<INS>"}, {"KEY_DEL", "<DEL>"},
    {"KEY_HOME", "<HOME>"}, {"KEY_END", "<END>"}, {"KEY_PGUP", "<PAGE UP>"}, {"KEY_PGDN", "<PAGE DOWN>"},
    {"KEY_UP", "<CURSOR UP>"}, {"KEY_DOWN", "<CURSOR DOWN>"}, {"KEY_LEFT", "<CURSOR LEFT>"},
    {"KEY_RIGHT", "<CURSOR RIGHT>"}, {"KEY_PAD0", "<NUM PAD 0>"}, {"KEY_PAD1", "<NUM PAD 1>"},
    {"KEY_PAD2", "<NUM PAD 2>"}, {"KEY_PAD3", "<NUM PAD 3>"}, {"KEY_PAD4", "<NUM PAD 4>"}, {"KEY_PAD5", "<NUM PAD 5>"},
    {"KEY_PAD6", "<NUM PAD 6"}, {"KEY_PAD7", "<NUM PAD 7>"}, {"KEY_PAD8", "<NUM PAD 8>"}, {"KEY_PAD9", "<NUM PAD 9>"},
    {"KEY_PADDOT", "<NUM PAD DOT>"}, {"KEY_NUMLOCK", "<NUMLOCK>"}, {"KEY_DIVIDE", "</>"}, {"KEY_TIMES", "<*>"},
    {"KEY_MINUS", "<->"}, {"KEY_PLUS", "<+>"}, {"KEY_PADENTER", "<ENTER>"}, {"KEY_BACKSP", "<BACKSPACE>"},
    {"KEY_TAB", "<TAB>"}, {"KEY_CAPSLK", "<CAPS LOCK>"}, {"KEY_ENTER", "<RETURN>"}, {"KEY_LSHIFT", "<LEFT SHIFT>"},
    {"KEY_RSHIFT", "<RIGHT SHIFT>"}, {"KEY_LCTRL", "<LEFT CTRL>"}, {"KEY_RCTRL", "<RIGHT CTRL>"},
    {"KEY_LALT", "<LEFT ALT>"}, {"KEY_RALT", "<RIGHT ALT>"}, {"KEY_NULL", ""},
};
const CONTROL_INPUT_NAME CONTROL_MOUSE_NAMES[CONTROL_MOUSE_INPUTS] = {
    {"MOUSE_LEFT", "Mouse left"}, {"MOUSE_RIGHT", "Mouse right"}, {"MOUSE_UP", "Mouse up"},
    {"MOUSE_DOWN", "Mouse down"}, {"MOUSE_WHEEL_UP", "Mouse wheel up"}, {"MOUSE_WHEEL_DOWN", "Mouse wheel down"},
    {"MOUSE_LBUTTON", "Left mouse button"}, {"MOUSE_RBUTTON", "Right mouse button"},
    {"MOUSE_MBUTTON", "Middle mouse button"},
};

namespace {

constinit char16_t s_text[256]{};

/// Appends what fits.
struct TEXT_WRITER {
    size_t length = 0;

    void Append(const char* text)
    {
        while (*text && length + 1 < std::size(s_text))
            s_text[length++] = static_cast<char16_t>(*text++);
        s_text[length] = 0;
    }
};

void appendKey(TEXT_WRITER& writer, int32_t code)
{
    if (code >= CONTROL_FIRST_NAMED_KEY)
        return writer.Append(CONTROL_KEY_NAMES[code - CONTROL_FIRST_NAMED_KEY].text);
    if (code == ' ')
        return writer.Append("<SPACE>");
    const char text[] = {'<', static_cast<char>(code), '>', 0};
    writer.Append(text);
}

void appendInput(TEXT_WRITER& writer, CONTROL_KIND kind, int32_t code)
{
    // Codes may come from a file that somebody has changed.
    constexpr int32_t COUNTS[] = {CONTROL_PAD_INPUTS, CONTROL_FIRST_NAMED_KEY + CONTROL_NAMED_KEYS, CONTROL_MOUSE_INPUTS};
    const auto index = static_cast<size_t>(kind);
    if (index >= std::size(COUNTS) || code < 0 || code >= COUNTS[index])
        return;
    if (kind == CONTROL_KIND::KEY)
        appendKey(writer, code);
    else
        writer.Append((kind == CONTROL_KIND::PAD ? CONTROL_PAD_NAMES : CONTROL_MOUSE_NAMES)[code].text);
}

}  // namespace

const char16_t* CONTROL_bindingToText(const CONTROL_BINDING& binding)
{
    TEXT_WRITER writer;
    writer.Append("");
    const int32_t count = binding.rule == CONTROL_RULE::ALL ? binding.count : std::min(binding.count, 1);
    for (int32_t i = 0; i < std::min(count, CONTROL_BINDING::INPUTS); ++i) {
        if (i > 0)
            writer.Append(" and ");
        appendInput(writer, binding.kinds[i], binding.codes[i]);
    }
    return s_text;
}
