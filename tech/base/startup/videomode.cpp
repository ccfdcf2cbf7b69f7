/*
 * Keeps the current display mode as a front buffer, a back buffer and a depth format.
 * VIDMODE_setCurrent fills all of them from one VIDMODE record, and VIDMODE_change does the same
 * around a call to the renderer. Most getters go through openedState, which checks the module and
 * then answers in any case. Configuring sets a default mode, so there is one to read before the
 * settings arrive.
 */
#include "base/startup/videomode.h"

#include "base/debug/debug.h"
#include "base/startup/module.h"
#include "base/startup/rendersystem.h"

namespace {

constexpr MODULE_NAMES VIDSYS = {"VIDMODE", "vidsys.flags", "VIDMODE_FLAG_"};
constexpr uint32_t DEFAULT_FLAGS = 4;

// Kept apart from the mode, so VIDMODE_setState can replace that without opening or closing the
// module.
constinit uint32_t s_flags = 0;
constinit VIDMODE_STATE s_state{};

// Takes the getter's own name, so a failed check can name the caller. The state is returned even
// then, and is all zero after VIDMODE_close.
const VIDMODE_STATE& openedState(const char* operation)
{
    MODULE_isOpened(VIDSYS, s_flags, operation);
    return s_state;
}

}  // namespace

void VIDMODE_config()
{
    if (!MODULE_mayConfig(VIDSYS, s_flags))
        return;
    // Has to be set first, since VIDMODE_setCurrent refuses to work on a module that is not
    // configured.
    s_flags = MODULE_CONFIGURED;
    const VIDMODE mode = {.width = 640, .height = 480, .bpp = 32, .flags = DEFAULT_FLAGS};
    VIDMODE_setCurrent(&mode);
}

void VIDMODE_open()
{
    if (MODULE_mayOpen(VIDSYS, s_flags))
        s_flags |= MODULE_OPENED;
}

void VIDMODE_close()
{
    if (!MODULE_mayClose(VIDSYS, s_flags))
        return;
    s_flags = 0;
    s_state = {};
}

uint32_t VIDMODE_setCurrent(const VIDMODE* mode)
{
    if (!DEBUG_require(mode, "mode", "VIDMODE_setCurrent() NULL argument passed\n") ||
        !MODULE_isConfigured(VIDSYS, s_flags, __func__))
        return 0;
    const auto width = static_cast<int16_t>(mode->width), height = static_cast<int16_t>(mode->height);
    // Width and height are stored in 16 bits, so they must not exceed 32767. The rate is not named
    // here and goes back to zero with each new mode.
    s_state = {.x = mode->x,
               .y = mode->y,
               .flags = mode->flags,
               .frontWidth = width,
               .frontHeight = height,
               .frontFormat = mode->bpp,
               .backWidth = width,
               .backHeight = height,
               .backFormat = mode->bpp,
               .depthFormat = mode->bpp};
    // The depth doubles as the sign of success: a mode with bpp 0 is stored, yet looks refused to
    // PLATFORM_changeVideoMode.
    return mode->bpp;
}

void VIDMODE_getCurrent(VIDMODE* mode)
{
    if (!DEBUG_require(mode, "mode", "VIDMODE_getCurrent() NULL argument passed\n"))
        return;
    const VIDMODE_STATE& state = openedState(__func__);
    *mode = {state.x, state.y, state.frontWidth, state.frontHeight, state.frontFormat, state.flags};
}

/// The mode stays, even when the renderer refuses it.
intptr_t VIDMODE_change(VIDMODE* mode)
{
    if (!DEBUG_require(mode, "mode", "VIDMODE_change() NULL argument passed\n") ||
        !MODULE_isOpened(VIDSYS, s_flags, __func__))
        return 0;
    // Stored before the call, so the getters already give the new mode while the renderer works on
    // it.
    VIDMODE_setCurrent(mode);
    const intptr_t answer = RENDSYS_call(RENDSYS_VIDEO_MODE, mode);
    // Stored again because the renderer may have changed the flags in the record.
    if (answer)
        VIDMODE_setCurrent(mode);
    return answer;
}

void VIDMODE_getState(VIDMODE_STATE* state)
{
    *state = s_state;
}

// Copies the whole state unchecked, including the rate and a back buffer that differs from the
// front, which a VIDMODE cannot express.
void VIDMODE_setState(const VIDMODE_STATE* state)
{
    s_state = *state;
}

bool VIDMODE_isWindowed()
{
    return s_flags & MODULE_OPENED && s_state.flags & VIDMODE_WINDOWED;
}

uint32_t VIDMODE_getFlags() { return openedState(__func__).flags; }
int32_t VIDMODE_getWidth() { return openedState(__func__).frontWidth; }
int32_t VIDMODE_getHeight() { return openedState(__func__).frontHeight; }
uint32_t VIDMODE_getBpp() { return openedState(__func__).frontFormat; }
// The names with F read the same front buffer as the plain ones above.
int32_t VIDMODE_getFWidth() { return openedState(__func__).frontWidth; }
int32_t VIDMODE_getFHeight() { return openedState(__func__).frontHeight; }
uint32_t VIDMODE_getFColorFormat() { return openedState(__func__).frontFormat; }
int32_t VIDMODE_getBWidth() { return openedState(__func__).backWidth; }
int32_t VIDMODE_getBHeight() { return openedState(__func__).backHeight; }
uint32_t VIDMODE_getBColorFormat() { return openedState(__func__).backFormat; }
uint32_t VIDMODE_getBDepthFormat() { return openedState(__func__).depthFormat; }
float VIDMODE_getRate() { return openedState(__func__).rate; }
