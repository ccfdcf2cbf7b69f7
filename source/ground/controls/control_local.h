#pragma once
#include "controls/control.h"

constexpr int32_t CONTROL_PAD_INPUTS = 24, CONTROL_NAMED_KEYS = 51, CONTROL_MOUSE_INPUTS = 9;
constexpr int32_t CONTROL_FIRST_NAMED_KEY = 128;  ///< Lower codes are those of characters.

/// A physical input: how the control file calls it and how the menus do.
struct CONTROL_INPUT_NAME { const char *word, *text; };
extern const CONTROL_INPUT_NAME CONTROL_PAD_NAMES[CONTROL_PAD_INPUTS], CONTROL_KEY_NAMES[CONTROL_NAMED_KEYS],
    CONTROL_MOUSE_NAMES[CONTROL_MOUSE_INPUTS];

void CONTROL_readFile(const char* file, CONTROL_RECORD& record);
