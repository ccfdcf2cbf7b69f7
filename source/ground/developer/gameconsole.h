/// The game's side of the console: labels, which switch things on and off by name, and commands.
///
///     if (GAMECONSOLE_isDefinedHash("SHOW_FPS"_name)) ...
///     GAMECONSOLE_addCommand("level", changeLevel);     // "level reset" calls changeLevel with the line "reset"
///
/// Both can be made, and lines executed, before GAMECONSOLE_open; they stay until GAMECONSOLE_close. Labels change on
/// the main thread only, and never while a level loads: other threads read them without a lock.
#pragma once
#include "base/containers/hashname.h"
#include "base/ini/ini.h"

void GAMECONSOLE_open();
void GAMECONSOLE_close();

/// The value 0 removes a label. Without `redefine`, one that is there keeps its value.
void GAMECONSOLE_define(const char* name, int32_t value, bool redefine);
int32_t GAMECONSOLE_isDefinedHash(HASHNAME name);  ///< The label's value, 0 when there is none.
inline int32_t GAMECONSOLE_isDefined(const char* name) { return GAMECONSOLE_isDefinedHash(HASHNAME(name)); }
inline bool GAMECONSOLE_isNotDefinedHash(HASHNAME name) { return !GAMECONSOLE_isDefinedHash(name); }
inline bool GAMECONSOLE_isNotDefined(const char* name) { return !GAMECONSOLE_isDefined(name); }

/// Receives the words after the command's name. For "?" it prints its usage, the last line first: the console shows the
/// newest line at the top.
using GAMECONSOLE_COMMAND = void (*)(INIFILE_LINE_DATA* line);
void GAMECONSOLE_addCommand(const char* name, GAMECONSOLE_COMMAND command);  ///< The first one of a name stays.
void GAMECONSOLE_execute(const char* line);  ///< While a level loads, the line waits:
void GAMECONSOLE_executeKept();              ///< the loading thread uses what it may change.
bool GAMECONSOLE_isUsageWanted(const INIFILE_LINE_DATA* line);  ///< "?" or nothing at all.
