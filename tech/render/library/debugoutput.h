/// What the platform's debug output draws, on a screen of 640 x 480. See base/startup/rendersystem.h.
#pragma once
#include <cstdint>

intptr_t VQ_CFG_debugRectangle(void* argument);  ///< RENDSYS_RECT_ARGUMENT
