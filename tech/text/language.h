/// The game's texts, by number, from the ".tdb" files of a language. One database is current; those chained behind it
/// are searched after it. Main thread.
/// Life cycle: LANGUAGE_config, LANGUAGE_open, LANGUAGE_loadDatabase as often as needed, LANGUAGE_close.
#pragma once
#include <cstdint>

struct TEXT_DATABASE;

void LANGUAGE_config();
void LANGUAGE_open();
void LANGUAGE_close();

/// Loads a database in place of the current one and all behind it, or chains it. Null, and nothing changes, when the file is
/// missing or damaged.
TEXT_DATABASE* LANGUAGE_loadDatabase(const char* name, bool replace);

uint32_t LANGUAGE_getLoadCount();  ///< Whoever keeps a text asks for it again when this has changed.
const char16_t* LANGUAGE_getString(int32_t identifier);   ///< Never null. A text that no database has is reported.
/// In one database, or for null in all. Null when there is none.
const char16_t* LANGUAGE_findString(int32_t identifier, const TEXT_DATABASE* database = nullptr);
