/*
 * Keeps the hooks of a single renderer and forwards calls to them by slot number.
 * RENDSYS_register() needs the module opened and refuses a second renderer while one is in place.
 * Only RENDSYS_close() removes it, after which the module must be configured and opened again.
 */
#include "base/startup/rendersystem.h"

#include <algorithm>
#include <cstdio>

#include "base/debug/debug.h"
#include "base/startup/module.h"

namespace {

constexpr MODULE_NAMES RENDSYS = {"RENDSYS", "rendsys.flags", "RENDSYSFLAG_"};
// Shares the flags word with MODULE_CONFIGURED (1) and MODULE_OPENED (2), so it needs a bit of its
// own; with a renderer the word is 7.
constexpr uint32_t RENDSYSFLAG_REGISTERED = 4;

struct RENDSYS_STATE {
    uint32_t flags;
    char name[256];
    RENDSYS_HOOK hooks[RENDSYS_SLOTS];
};
constinit RENDSYS_STATE s_rendsys{};

}  // namespace

void RENDSYS_config()
{
    if (MODULE_mayConfig(RENDSYS, s_rendsys.flags))
        s_rendsys = {.flags = MODULE_CONFIGURED};
}

void RENDSYS_open()
{
    if (MODULE_mayOpen(RENDSYS, s_rendsys.flags))
        s_rendsys.flags |= MODULE_OPENED;
}

void RENDSYS_close()
{
    if (MODULE_mayClose(RENDSYS, s_rendsys.flags))
        s_rendsys = {};
}

bool RENDSYS_register(const char* name, const RENDSYS_HOOK hooks[RENDSYS_SLOTS])
{
    const bool valid =
        MODULE_isOpened(RENDSYS, s_rendsys.flags, __func__) &&
        DEBUG_require(!(s_rendsys.flags & RENDSYSFLAG_REGISTERED), "!(rendsys.flags & RENDSYSFLAG_REGISTERED)",
                      "RENDSYS_register() A renderer is already active, you need to close it first\n") &&
        DEBUG_require(name, "name", "RENDERSYS: No name passed to RENDERSYS_register()\n") &&
        DEBUG_require(hooks, "hooks", "RENDERSYS: No hook functions passed to RENDERSYS_register()\n");
    if (!valid)
        return false;
    // Name and hooks are copied, so the caller's may go away afterwards. A name over 255
    // characters is cut.
    std::snprintf(s_rendsys.name, sizeof s_rendsys.name, "%s", name);
    std::copy_n(hooks, RENDSYS_SLOTS, s_rendsys.hooks);
    s_rendsys.flags |= RENDSYSFLAG_REGISTERED;
    return true;
}

intptr_t RENDSYS_call(uint32_t slot, void* argument)
{
    // A missing renderer gives 0 in silence, while a module that is not open is reported.
    if (!MODULE_isOpened(RENDSYS, s_rendsys.flags, __func__) || !(s_rendsys.flags & RENDSYSFLAG_REGISTERED))
        return 0;
    // The bound is tested before the index is used: slot 7 or above is treated like a null hook,
    // logged and answered with 0.
    if (slot < RENDSYS_SLOTS && s_rendsys.hooks[slot])
        return s_rendsys.hooks[slot](argument);
    DEBUG_printf("RENDERSYS_call: Tried to call a NULL function\n");
    return 0;
}
