/*
 * Collects the version records of libraries in a fixed table that can be searched by name and
 * logged. Constructing a BLib appends a record to the shared table, and the object itself holds
 * nothing, so records stay when it goes. The table keeps the pointers it is given, so the strings
 * must live as long as the table is used.
 */
#include "base/debug/versions.h"

#include "base/debug/debug.h"
#include "base/strings/strings.h"

namespace {
struct BLIB_RECORD {
    const char *name, *version;
    uint32_t number;
    const char* note;
};

// Filled before any static initialiser runs: other libraries add their records from theirs.
constinit BLIB_RECORD s_records[BLIB_MAX_LIBS] = {
    {"Base",  "1.2.10.14 - 17th-AUGUST-2004", 0x01021014, "Platform services"},
    {"Video", "1.1.5.2 - 12-AUG-2004",        0x01010502, "Display modes"},
};
// The next free index. It has to match the number of records filled in above, or the first
// constructor would overwrite one or leave a gap.
constinit int32_t s_recordCount = 2;

constexpr char SEPARATOR[] =
    "\n//=----------------------------------------------------------------------------------------"
    "--------------------------=\\\\\n";
// Line feed, //=, 114 dashes, = with two backslashes, line feed: 122 characters without the
// closing zero.
static_assert(sizeof SEPARATOR - 1 == 1 + 3 + 114 + 3 + 1);
}  // namespace

BLib::BLib(const char* name, const char* version, uint32_t number, const char* note)
{
    // The table's limit is tested before the write below; a refused record leaves the count as it
    // was.
    if (!DEBUG_require(s_recordCount < BLIB_MAX_LIBS, "_numLibs < BLIB_MAX_LIBS",
                       "BLib::BLib Max libs reached, you need to define BLIB_MAX_LIBS in your global settings file to "
                       "override the internal default, currently set to %d",
                       BLIB_MAX_LIBS) ||
        !DEBUG_require(name, "name != NULL", "BLib::BLib NULL name passed") ||
        !DEBUG_require(version, "ver != NULL", "BLib::BLib NULL version string passed"))
        return;
    s_records[s_recordCount++] = {name, version, number, note};
}

// Ignores case and returns the first match, so an earlier record hides a later one of the same
// name. An unknown name gives null without an assertion.
const char* BLib::GetVersion(const char* name)
{
    if (!DEBUG_require(name, "name != NULL", "BLib::GetVersion - NULL name passed"))
        return nullptr;
    for (int32_t index = 0; index < s_recordCount; ++index) {
        if (STRING_compareNoCase(s_records[index].name, name) == 0)
            return s_records[index].version;
    }
    return nullptr;
}

void BLib::log()
{
    DEBUG_printf("%s Library versions: built on %s at %s\n\n", SEPARATOR, __DATE__, __TIME__);
    for (int32_t index = 0; index < s_recordCount; ++index) {
        const BLIB_RECORD& record = s_records[index];
        // Names are padded on the left to 10 characters and cut after 15. Without a note the comma
        // goes too.
        DEBUG_printf(" %10.15s : '%s', 0x%08x%s%s\n", record.name, record.version, record.number,
                     record.note ? ", " : "", record.note ? record.note : "");
    }
    DEBUG_printf("%s\n", SEPARATOR);
}
