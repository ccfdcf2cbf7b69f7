/// A level's own ini file and "places\global\setup.ini", which all levels share. The lists of files and folders are
/// read at once. Every other section goes to the handler that a module registered for it while the level opened; the
/// shared file fills only sections that the level's file lacks.
///
///     level->ini = new LEVELINI("places/test/setup.ini", 16, 20);
///     level->ini->AddSectionHandler("fog", FOG_readLine, true);
///     level->ini->ReadSections();
///
/// The loading thread reads; then the lists stay as they are until the level closes.
#pragma once
#include "base/files/files.h"
#include "base/ini/ini.h"

/// Called with the line of the section's head first, and then with each of its lines.
using LEVELINI_HANDLER = void (*)(bool isHead, INIFILE_LINE_DATA* line);
enum LEVELINI_LIST : int32_t { LEVELINI_FILES, LEVELINI_FOLDERS, LEVELINI_LISTS, LEVELINI_NO_LIST = -1 };

/// A section of an ini file whose lines are stored in a record. A null name ends a table.
struct LEVELINI_KEYWORDS {
    const char* section;
    const INIFILE_KEYWORD* rows;
};

class LEVELINI
{
public:
    LEVELINI(const char* levelFile, uint32_t maximumHandlers, uint32_t maximumEntries);

    void AddSectionHandler(const char* name, LEVELINI_HANDLER handler, bool useGlobal);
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
        char name[20];
        LEVELINI_HANDLER function;
        bool useGlobal;
    };
    struct ENTRY {
        char key[20];
        char value[FILE_MAX_FILENAME];
    };

    void Process(bool isGlobalFile, INIFILE_CALLBACK section, INIFILE_CALLBACK line);
    const char* GetFileName() const;  ///< Of the file that is being processed.
    void AddEntry(LEVELINI_LIST list, const char* key, const char* value);
    HANDLER* FindHandler(const char* name);
    static void SelectList(INIFILE_LINE_DATA* line);
    static void ReadEntry(INIFILE_LINE_DATA* line);
    static void SelectHandler(INIFILE_LINE_DATA* line);
    static void CallHandler(INIFILE_LINE_DATA* line);

    char m_levelFile[FILE_MAX_FILENAME];
    uint32_t m_maximumHandlers, m_maximumEntries;
    uint32_t m_handlerCount = 0, m_entryCounts[LEVELINI_LISTS] = {};
    MEM_PTR<HANDLER[]> m_handlers;
    MEM_PTR<ENTRY[]> m_lists[LEVELINI_LISTS];
    bool m_isGlobalFile = false;
    LEVELINI_LIST m_list = LEVELINI_NO_LIST;
    HANDLER* m_handler = nullptr;
};
