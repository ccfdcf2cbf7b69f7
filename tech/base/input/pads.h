/// Up to four game pads. Stick values go from -1 to 1, y upwards. A pad that is pulled out reads as let go.
#pragma once
#include <cstdint>

constexpr int32_t INPUT_PAD_MAX_PADS = 4, INPUT_PAD_NUM_STICKS = 2;
constexpr int32_t INPUT_PAD_ALL = -1;  ///< For a pad, and for a stick where both can be meant.

enum PAD_BUTTON : uint32_t {
    PAD_LEFT = 1, PAD_RIGHT = 2, PAD_UP = 4, PAD_DOWN = 8,  ///< The direction pad.
    PAD_START = 0x10, PAD_SELECT = 0x20,
    PAD_L1 = 0x40, PAD_R1 = 0x80,  ///< The shoulder buttons, and behind them L2 and R2.
    PAD_O = 0x100, PAD_X = 0x200, PAD_S = 0x400, PAD_T = 0x800,  ///< Right, down, left and up of the four.
    PAD_L2 = 0x1000, PAD_R2 = 0x2000,
    PAD_LTHUMB = 0x4000, PAD_RTHUMB = 0x8000  ///< The sticks, pressed down.
};

struct PAD_EVENT {
    int32_t pad;
    uint32_t word;  ///< The buttons, or for PAD_STICK the stick.
    float x, y;
};

// Mind the names of these two: the first gives the CHANGES, the second what IS DOWN.
uint32_t INPUT_padGetButtons(int32_t pad);        ///< Only the buttons that went down in this frame.
uint32_t INPUT_padGetButtonChanges(int32_t pad);  ///< All buttons that are held.
bool INPUT_padGetStickXY(int32_t pad, int32_t stick, float* x, float* y);
float INPUT_padGetAnalogueButton(int32_t pad, uint32_t button);  ///< Of the lowest bit.

/// A stick reads as 0 up to `inner` and as 1 from `outer` on.
void INPUT_padSetDeadZone(int32_t pad, int32_t stick, float inner, float outer);
void INPUT_padSetStickThreshold(int32_t pad, int32_t stick, float threshold);  ///< For a stick that serves as direction pad.
void INPUT_padAnalogueScale(int32_t pad, int32_t stick, float* x, float* y);

void INPUT_padRumble(int32_t pad, int32_t motor, float strength);  ///< Motor 0 is either on or off; others do nothing.
float INPUT_padGetRumbleLevel(int32_t pad, int32_t motor);         ///< Not known: 0.
bool INPUT_padIsRumble(int32_t pad);                               ///< The pad can and may rumble.
void INPUT_padEnableRumble(bool on);
bool INPUT_padIsRumbleEnabled();

/// Not supported: both only report that.
void INPUT_padSetReserved(bool on);
void PLATFORM_padUnsupported();
