/// A level's own ini file and "places\global\setup.ini", which all levels share. The lists of files and folders are
/// read at once. Every other section goes to the handler that a module registered for it while the level opened; the
/// shared file fills only sections that the level's file lacks.
///
///     level->ini = new LEVELINI("places/test/setup.ini", 16, 20);
///     level->ini->AddSectionHandler("fog", std::make_unique<FOG_READER>(), true);
///     level->ini->ReadSections();
///
/// The loading thread reads; then the lists stay as they are until the level closes.
#pragma once
#include <memory>
#include <vector>

#include "base/files/files.h"
#include "base/ini/ini.h"

enum LEVELINI_LIST : int32_t { LEVELINI_FILES, LEVELINI_FOLDERS, LEVELINI_LISTS, LEVELINI_NO_LIST = -1 };

/// A section of an ini file whose lines are stored in a record; null rows skip it. A null name ends a table.
struct LEVELINI_KEYWORDS {
    const char* section;
    const INIFILE_KEYWORD* rows;
};

class LEVELINI
{
public:
    LEVELINI(const char* levelFile, uint32_t maximumHandlers, uint32_t maximumEntries);
    ~LEVELINI() { FreeLists(); }
    void FreeLists();

    /// The handler gets the sections of that name, the line of each section's head first.
    void AddSectionHandler(const char* name, std::unique_ptr<INIFILE_READER> handler, bool useGlobal);
    void ReadSections();

    /// The value of the n-th entry with that key, or null. The shared file's entries come first.
    const char* Lookup(const char* key, uint32_t n, LEVELINI_LIST list) const;
    uint32_t Count(const char* key, LEVELINI_LIST list) const;
    /// Looks for "BASE/FOLDER/NAME.EXTENSION" in every folder of a kind. `path` receives "BASE/FOLDER/" and holds
    /// FILE_MAX_FILENAME characters.
    bool FindInFolders(const char* kind, const char* base, const char* name, const char* extension, char* path) const;

    /// Reads any ini file into a record. What is wrong in it is logged, and keeps the record's values.
    static void ProcessIni(const char* fileName, const LEVELINI_KEYWORDS* sections, void* record);

private:
    struct HANDLER {
        const char* name;
        std::unique_ptr<INIFILE_READER> reader;
        bool useGlobal;
    };
    struct ENTRY {
        char key[20];
        char value[FILE_MAX_FILENAME];
    };

    class LIST_READER;
    class SECTION_READER;
    void AddEntry(LEVELINI_LIST list, const char* key, const char* value);
    bool HasFolder(const char* name) const;  ///< In the level's own.

    char m_levelFile[FILE_MAX_FILENAME];
    uint32_t m_maximumHandlers, m_maximumEntries;
    uint32_t m_entryCounts[LEVELINI_LISTS] = {};
    std::vector<HANDLER> m_handlers;
    MEM_PTR<ENTRY[]> m_lists[LEVELINI_LISTS];
};
