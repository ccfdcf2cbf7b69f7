/*
 * Checks that a module's operations come in order: configure, open, close. The functions compare
 * the flags they are given with what the operation needs and change nothing; the caller updates
 * its own flags after a true answer. A failed check goes to DEBUG_fail() with a condition and a
 * message built from the module's names, and what that returns decides whether the operation goes
 * on.
 */
#include "base/startup/module.h"

#include <cstdio>

#include "base/debug/debug.h"

namespace {

struct CHECK {
    uint32_t flag;
    bool wanted;
    // Serves as a printf format, so it must hold no stray percent sign. With a single %s the
    // second prefix is ignored.
    const char* message;  ///< Its words: the module's prefix, twice.
};

bool holds(const MODULE_NAMES& module, uint32_t flags, const CHECK& check)
{
    if (((flags & check.flag) != 0) == check.wanted)
        return true;
    char expression[80], message[200];
    // For ENV when it should be open but is not, this gives "env.flags & ENVFLAG_OPENED"; a flag
    // that should be clear gets the negated form.
    std::snprintf(expression, sizeof expression, check.wanted ? "%s & %s%s" : "!(%s & %s%s)", module.flags,
                  module.flagPrefix, check.flag == MODULE_OPENED ? "OPENED" : "CONFIGURED");
    std::snprintf(message, sizeof message, check.message, module.prefix, module.prefix);
    return DEBUG_fail(expression, __FILE__, __LINE__, "%s", message);
}

bool isSet(const MODULE_NAMES& module, uint32_t flags, uint32_t flag, const char* operation)
{
    // Tested before the text is built, so only a failure pays for it; holds() then meets the same
    // unset flag and reports it.
    if (flags & flag)
        return true;
    char message[200];
    std::snprintf(message, sizeof message, "%s() called when module %s %s\n", operation, module.missing,
                  flag == MODULE_OPENED ? "opened" : "configured");
    return holds(module, flags, {flag, true, message});
}

}  // namespace

bool MODULE_mayConfig(const MODULE_NAMES& module, uint32_t flags)
{
    return holds(module, flags, {MODULE_CONFIGURED, false, "%s_config() called when module already configured\n"}) &&
           holds(module, flags, {MODULE_OPENED, false, "%s_config() called when module already opened\n"});
}

bool MODULE_mayOpen(const MODULE_NAMES& module, uint32_t flags)
{
    return holds(module, flags,
                 {MODULE_CONFIGURED, true, "%s_open() called when module not configured (must call %s_config())\n"}) &&
           holds(module, flags,
                 {MODULE_OPENED, false, "%s_open() called when module already opened (must call %s_close() first)\n"});
}

bool MODULE_mayClose(const MODULE_NAMES& module, uint32_t flags)
{
    char operation[40];
    // For ENV this makes "ENV_close", the operation that both reports below would name.
    std::snprintf(operation, sizeof operation, "%s_close", module.prefix);
    return MODULE_isConfigured(module, flags, operation) && MODULE_isOpened(module, flags, operation);
}

bool MODULE_isConfigured(const MODULE_NAMES& module, uint32_t flags, const char* operation)
{
    return isSet(module, flags, MODULE_CONFIGURED, operation);
}

bool MODULE_isOpened(const MODULE_NAMES& module, uint32_t flags, const char* operation)
{
    return isSet(module, flags, MODULE_OPENED, operation);
}
