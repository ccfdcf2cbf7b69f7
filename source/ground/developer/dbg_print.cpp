#include <algorithm>
#include <atomic>
#include <iterator>

#include "developer/dbg.h"
#include "developer/dbg_local.h"

namespace {

/// Channel 0 is nobody's.
constexpr HASHNAME CHANNELS[] = {
    {},                "FURN_LOG",        "FURN_MODEL_INFO", "FURN_INSTANCE_INFO", "CELL_LOG",
    "CELL_MEM",        "WAYPOINT_DEBUG",  "PARTICLES",       "ANIM_DB",            "AI_SPEECH",
    "AI_STATE_MENTAL", "AI_STATE_ATTACK", "AI_STATE_DEFEND", "PREPROCESS",
};
constinit std::atomic<bool> s_isChannelOn[std::size(CHANNELS)] = {};

}  // namespace

void DBG_printf(const char* format, ...)
{
    FORMAT_TEXT(format);
    DEBUG_printf("%s", text.characters);
}

void DBG_channelPrintf(DBG_CHANNEL channel, const char* format, ...)
{
    if (!s_isChannelOn[static_cast<uint32_t>(channel)])
        return;
    FORMAT_TEXT(format);
    DEBUG_printf("%s", text.characters);
}

void DBG_setChannelFromDefine(int32_t value, HASHNAME label)
{
    const HASHNAME* channel = std::ranges::find(CHANNELS, label);
    if (label && channel != std::end(CHANNELS))
        s_isChannelOn[channel - CHANNELS] = value != 0;
}

void DBG_verify(bool condition)
{
    if (!condition)
        DEBUG_halt();
}

void DBG_assertf(bool condition, const char* format, ...)
{
    if (condition)
        return;
    FORMAT_TEXT(format);
    DEBUG_fail("", __FILE__, __LINE__, "%s", text.characters);
}

void DBG_abortf(const char* format, ...)
{
    FORMAT_TEXT(format);
    DEBUG_abortPrintf("%s", text.characters);
}
