/// Flashes of the whole picture, when the player is hit or a script asks: they show the world as it was in the frame
/// before, drawn a little larger. The newest one shows; older ones wait for its end. There are four: a fifth one takes
/// the place of the oldest.
///
///     m_flash = FEEDBACK::Alloc({.intensity = 0.3f, .fadeIn = 0.1f, .hold = 0, .fadeOut = 1});
///     FEEDBACK::Free(m_flash);   // earlier than by itself; does nothing when it is over
#pragma once
#include <cstdint>

struct FEEDBACK_FLASH {
    float intensity;              ///< From 0 to 1.
    float fadeIn, hold, fadeOut;  ///< Seconds.
};
struct FEEDBACK_HANDLE {
    uint32_t serial = 0;  ///< 0: none.
};

namespace FEEDBACK {
FEEDBACK_HANDLE Alloc(const FEEDBACK_FLASH& flash);
void Init(FEEDBACK_HANDLE flash, const FEEDBACK_FLASH& values);  ///< It begins anew.
void Free(FEEDBACK_HANDLE flash);
}  // namespace FEEDBACK

void FEEDBACK_open();
void FEEDBACK_update(float seconds);  ///< Once a frame.
void FEEDBACK_freeAll();
void FEEDBACK_close();
