/*
 * Stores variables as pairs of texts in one block of equal entries and finds them through a hash
 * table whose values point into that block. ENV_open() takes the limits from the boot settings, if
 * there are some, and sizes both by them. Adding checks the texts, writes them into a free entry
 * and only then enters the name in the table; a name that is there already is moved to the new
 * entry. Names are stored and looked up in capitals, which makes letter case irrelevant.
 */
#include "base/startup/environment.h"

#include <algorithm>
#include <cstring>

#include "base/containers/hashtable.h"
#include "base/debug/debug.h"
#include "base/memory/memory.h"
#include "base/startup/boot.h"
#include "base/startup/module.h"
#include "base/strings/strings.h"

namespace {

constexpr MODULE_NAMES ENV = {"ENV", "env.flags", "ENVFLAG_", "isn't"};
// Upper limit for maximumName, which keeps every accepted name within the buffer of ENV_getVar().
constexpr uint32_t LONGEST_NAME = 256;

struct ENV_STATE {
    uint32_t flags;
    uint32_t maximumCount, maximumName, maximumValue;  ///< Lengths with terminator.
    uint32_t count;
    HASH_TABLE* names;  ///< To the values in `strings`.
    char* strings;      ///< Entries of a name and a value; a free one begins with 0.
};
constinit ENV_STATE s_env{};

uint32_t entrySize()
{
    // With the defaults an entry takes 32 + 128 = 160 bytes: entry 3 begins at byte 480 and its
    // value at 512.
    return s_env.maximumName + s_env.maximumValue;
}

char* findFreeEntry()
{
    // Without a block, as after an opening with a zero limit, the loop ends at once and the answer
    // is null.
    for (uint32_t i = 0; s_env.strings && i < s_env.maximumCount; ++i)
        if (char* entry = s_env.strings + i * entrySize(); !*entry)
            return entry;
    return nullptr;
}

bool fits(const char* operation, const char* name)
{
    const size_t length = std::strlen(name);
    // Strictly less, to leave room for the terminator: with a limit of 32, 31 characters pass and
    // 32 are refused.
    if (length < s_env.maximumName)
        return true;
    DEBUG_printf("%s(): Variable name is too long, it is %d chars, the max is %d (including the terminator)\n",
                 operation, static_cast<int>(length + 1), s_env.maximumName);
    return false;
}

/// Whether a variable may be added; every refusal is logged.
ENV_STATUS check(const char* name, const char* value)
{
    if (s_env.count >= s_env.maximumCount) {
        DEBUG_printf("ENV_addVar(): Maximum number of environment variables reached '%d'\n", s_env.maximumCount);
        DEBUG_printf("ENV_addVar(): Call BOOTUP_setEnvCount() in BASE_config() to increase it\n");
        return ENV_FULL;
    }
    if (!fits("ENV_addVar", name))
        return ENV_NAME_TOO_LONG;
    // An empty name would leave the entry's first byte 0, and findFreeEntry() would take it for a
    // free one.
    if (!*name) {
        DEBUG_printf("ENV_addVar(): Variable name is zero length\n");
        return ENV_NO_NAME;
    }
    const size_t length = std::strlen(value);
    if (length >= s_env.maximumValue) {
        DEBUG_printf(
            "ENV_addVar(): Value string is too long, it is %d chars, the max is %d (including the terminator)\n",
            static_cast<int>(length + 1), s_env.maximumValue);
        return ENV_VALUE_TOO_LONG;
    }
    return ENV_OK;
}

// Gives the entry back. The first byte is all that findFreeEntry() looks at, so the rest may stay.
ENV_STATUS refuse(char* entry, ENV_STATUS status, const char* reason)
{
    *entry = 0;
    DEBUG_printf("ENV_addVar(): %s\n", reason);
    return status;
}

// Swaps the name's bucket for one on the new entry. The old entry is found by stepping back
// maximumName bytes from the stored value, and is freed only after the new one is in the table.
// The count stays, as one entry takes the place of another.
ENV_STATUS replace(char* entry)
{
    HASH_BUCKET* old = HASH_find(s_env.names, entry);
    char* oldEntry = old ? static_cast<char*>(old->value) - s_env.maximumName : nullptr;
    if (!old || HASH_removeBucket(s_env.names, old) != HASH_OK ||
        HASH_insert(s_env.names, entry, entry + s_env.maximumName) != HASH_OK)
        return refuse(entry, ENV_NOT_REPLACED, "Environment variable already exists");
    *oldEntry = 0;
    return ENV_OK;
}

/// Puts an entry's name into the table.
ENV_STATUS enter(char* entry)
{
    switch (HASH_insert(s_env.names, entry, entry + s_env.maximumName)) {
    case HASH_OK:
        ++s_env.count;
        return ENV_OK;
    case HASH_EXISTS:
        return replace(entry);
    case HASH_FULL:
        return refuse(entry, ENV_FULL, "Hash table is full");
    default:
        return refuse(entry, ENV_TABLE_ERROR, "Unknown Hash Error");
    }
}

}  // namespace

void ENV_config()
{
    if (MODULE_mayConfig(ENV, s_env.flags))
        s_env = {.flags = MODULE_CONFIGURED, .maximumCount = 50, .maximumName = 32, .maximumValue = 128};
}

void ENV_open()
{
    if (!MODULE_mayOpen(ENV, s_env.flags))
        return;
    // Overwrites the three defaults only if the game called BOOTUP_setEnvCount(). BOOTUP must be
    // configured by now, or the call is reported.
    BOOTUP_getEnvConfig(&s_env.maximumCount, &s_env.maximumName, &s_env.maximumValue);
    s_env.flags |= MODULE_OPENED;
    // The module counts as opened even so, but has neither table nor block: additions are refused
    // and lookups find nothing.
    if (!s_env.maximumCount || !s_env.maximumName || !s_env.maximumValue) {
        DEBUG_printf("ENV_open(): Zero passed to one of the defaults: count %d, name len %d value len %d\n",
                     s_env.maximumCount, s_env.maximumName, s_env.maximumValue);
        return;
    }
    // Must precede the size below, as entrySize() uses the cut value; a limit of 300 becomes 256.
    s_env.maximumName = std::min(s_env.maximumName, LONGEST_NAME);
    s_env.names = HASH_create(s_env.maximumCount, 0);
    const uint32_t size = s_env.maximumCount * entrySize();
    // The zero fill makes every entry a free one. The defaults need 50 * 160 = 8000 bytes.
    s_env.strings = static_cast<char*>(MEM_doAlloc(size, MEM_ZEROFILL));
    if (!s_env.strings)
        DEBUG_abortPrintf("ENV_open(): Unable to alloc %d bytes of memory for the string table\n", size);
}

void ENV_close()
{
    if (!MODULE_mayClose(ENV, s_env.flags))
        return;
    // Null after an opening with a zero limit, when there is no table to destroy either.
    if (s_env.strings) {
        MEM_free(s_env.strings);
        HASH_destroy(s_env.names);
    }
    s_env = {};
}

ENV_STATUS ENV_addVar(const char* name, const char* value)
{
    if (!MODULE_isOpened(ENV, s_env.flags, __func__) ||
        !DEBUG_require(name, "name", "ENV_addVar() NULL environment variable passed\n"))
        return ENV_NO_NAME;
    if (!value)
        value = "";
    if (const ENV_STATUS status = check(name, value); status != ENV_OK)
        return status;
    char* entry = findFreeEntry();
    if (!entry) {
        DEBUG_printf("ENV_addVar(): Unable to find a free string entry\n");
        return ENV_FULL;
    }
    // Both texts are in place before enter(), which hands the table pointers into the entry.
    STRING_toUpper(std::strcpy(entry, name));
    std::strcpy(entry + s_env.maximumName, value);
    return enter(entry);
}

const char* ENV_getVar(const char* name)
{
    if (!MODULE_isOpened(ENV, s_env.flags, __func__) || !DEBUG_require(name, "name") || !fits(__func__, name))
        return nullptr;
    // Large enough, since fits() passes only names shorter than maximumName, which ENV_open() caps
    // at this size.
    char upper[LONGEST_NAME];  // Threads that load expand names at the same time.
    STRING_toUpper(std::strcpy(upper, name));
    // The result points into the block. Replacing the variable frees its entry for a later
    // addition, so the text must not be kept beyond that or ENV_close().
    if (const HASH_BUCKET* bucket = s_env.names ? HASH_find(s_env.names, upper) : nullptr)
        return static_cast<const char*>(bucket->value);
    DEBUG_printf("ENV_getVar(): Can't find the Environment variable '%s'\n", upper);
    return nullptr;
}
