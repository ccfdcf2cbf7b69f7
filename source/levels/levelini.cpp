#include "levels/levelini.h"

#include <cstdio>
#include <cstring>

#include "base/debug/debug.h"
#include "base/strings/strings.h"

namespace {

constexpr char GLOBAL_FILE[] = "places\\global\\setup.ini";
constexpr const char* LIST_NAMES[LEVELINI_LISTS] = {"FILES", "FOLDERS"};

constinit LEVELINI* s_reading = nullptr;  ///< Whose file is being processed.

}  // namespace

LEVELINI::LEVELINI(const char* levelFile, uint32_t maximumHandlers, uint32_t maximumEntries)
    : m_maximumHandlers(maximumHandlers),
      m_maximumEntries(maximumEntries),
      m_handlers(static_cast<HANDLER*>(MEM_doAlloc(maximumHandlers * sizeof(HANDLER), 0)))
{
    STRING_copyBounded(m_levelFile, levelFile, sizeof m_levelFile);
    if (!DEBUG_require(m_handlers, "m_sections", "LEVELINI: Cannot allocate memory for section definitions\n"))
        m_maximumHandlers = 0;
    Process(true, SelectList, ReadEntry);
    Process(false, SelectList, ReadEntry);
}

const char* LEVELINI::GetFileName() const
{
    return m_isGlobalFile ? GLOBAL_FILE : m_levelFile;
}

void LEVELINI::Process(bool isGlobalFile, INIFILE_CALLBACK section, INIFILE_CALLBACK line)
{
    if (!DEBUG_require(!s_reading, "!s_levelini", "LEVELINI: Cannot nest level ini processing\n"))
        return;
    m_isGlobalFile = isGlobalFile;
    if (!FILE_exists(GetFileName()))
        return;
    s_reading = this;
    INIFILE(GetFileName(), MEM_TOPDOWN).Process(section, line);
    s_reading = nullptr;
}

// ---- The lists ------------------------------------------------------------------------------------------------------

void LEVELINI::SelectList(INIFILE_LINE_DATA* line)
{
    s_reading->m_list = LEVELINI_NO_LIST;
    for (const LEVELINI_LIST list : {LEVELINI_FILES, LEVELINI_FOLDERS})
        if (STRING_isSame(line->GetKeyword(), LIST_NAMES[list]))
            s_reading->m_list = list;
}

void LEVELINI::ReadEntry(INIFILE_LINE_DATA* line)
{
    const LEVELINI_LIST list = s_reading->m_list;
    if (list == LEVELINI_NO_LIST)
        return;
    const char* value = line->GetArg(0);
    if (!value || std::strlen(value) >= sizeof ENTRY::value)
        DEBUG_printf("%s: %s has no name, or one that is too long\n", s_reading->GetFileName(), line->GetKeyword());
    else
        s_reading->AddEntry(list, line->GetKeyword(), value);
}

void LEVELINI::AddEntry(LEVELINI_LIST list, const char* key, const char* value)
{
    // Both files may name the same one.
    for (uint32_t n = 0; const char* listed = Lookup(key, n, list); ++n)
        if (STRING_isSame(listed, value))
            return;
    MEM_PTR<ENTRY[]>& entries = m_lists[list];
    uint32_t& count = m_entryCounts[list];
    if (!entries)
        entries.reset(static_cast<ENTRY*>(MEM_doAlloc(m_maximumEntries * sizeof(ENTRY), 0)));
    if (!entries || !DEBUG_require(count < m_maximumEntries, "m_count<m_max_files", "LEVELINI: Too many files\n"))
        return;
    ENTRY& entry = entries[count++];
    STRING_copyBounded(entry.key, key, sizeof entry.key);
    STRING_copyBounded(entry.value, value, sizeof entry.value);
}

const char* LEVELINI::Lookup(const char* key, uint32_t n, LEVELINI_LIST list) const
{
    for (uint32_t i = 0; i < m_entryCounts[list]; ++i)
        if (STRING_isSame(m_lists[list][i].key, key) && n-- == 0)
            return m_lists[list][i].value;
    return nullptr;
}

uint32_t LEVELINI::Count(const char* key, LEVELINI_LIST list) const
{
    uint32_t count = 0;
    while (Lookup(key, count, list))
        ++count;
    return count;
}

bool LEVELINI::FindInFolders(const char* kind, const char* base, const char* name, const char* extension,
                             char* path) const
{
    for (uint32_t n = 0; const char* folder = Lookup(kind, n, LEVELINI_FOLDERS); ++n) {
        char file[FILE_MAX_FILENAME];
        const int length = std::snprintf(file, sizeof file, "%s/%s/%s%s", base, folder, name, extension);
        if (length >= static_cast<int>(sizeof file) || !FILE_exists(file))
            continue;
        std::snprintf(path, FILE_MAX_FILENAME, "%s/%s/", base, folder);
        return true;
    }
    return false;
}

// ---- The other sections ---------------------------------------------------------------------------------------------

void LEVELINI::AddSectionHandler(const char* name, LEVELINI_HANDLER function, bool useGlobal)
{
    constexpr size_t MAXIMUM_LENGTH = 18;
    if (!DEBUG_require(std::strlen(name) <= MAXIMUM_LENGTH, "strlen(name)<=18",
                       "LEVELINI: Section name is too long '%s'.\n", name) ||
        !DEBUG_require(m_handlerCount < m_maximumHandlers, "m_count<m_max_sections", "LEVELINI: Too many handlers!\n"))
        return;
    HANDLER& handler = m_handlers[m_handlerCount++];
    STRING_copyBounded(handler.name, name, sizeof handler.name);
    handler.function = function;
    handler.useGlobal = useGlobal;
}

void LEVELINI::ReadSections()
{
    Process(false, SelectHandler, CallHandler);
    Process(true, SelectHandler, CallHandler);
}

LEVELINI::HANDLER* LEVELINI::FindHandler(const char* name)
{
    for (uint32_t i = 0; i < m_handlerCount; ++i)
        if (STRING_isSame(m_handlers[i].name, name))
            return &m_handlers[i];
    return nullptr;
}

void LEVELINI::SelectHandler(INIFILE_LINE_DATA* line)
{
    LEVELINI& ini = *s_reading;
    HANDLER* const handler = ini.FindHandler(line->GetKeyword());
    ini.m_handler = nullptr;
    if (!handler) {
        DEBUG_printf("LEVELINI: Unknown section found '%s'\n", line->GetKeyword());
        return;
    }
    if (!ini.m_isGlobalFile)
        handler->useGlobal = false;
    else if (!handler->useGlobal)
        return;
    ini.m_handler = handler;
    handler->function(true, line);
}

void LEVELINI::CallHandler(INIFILE_LINE_DATA* line)
{
    if (const HANDLER* handler = s_reading->m_handler)
        handler->function(false, line);
}

// ---- Records --------------------------------------------------------------------------------------------------------

namespace {

/// What LEVELINI::ProcessIni is reading; without a file name, nothing.
struct RECORD_READER {
    const char* fileName;
    const LEVELINI_KEYWORDS* sections;
    void* record;
    const INIFILE_KEYWORD* rows;  ///< Of the section that is being read, or null.
};
constinit RECORD_READER s_reader{};

void selectRows(INIFILE_LINE_DATA* line)
{
    s_reader.rows = nullptr;
    for (const LEVELINI_KEYWORDS* row = s_reader.sections; row->section && !s_reader.rows; ++row)
        if (STRING_isSame(row->section, line->GetKeyword()))
            s_reader.rows = row->rows;
}

void storeLine(INIFILE_LINE_DATA* line)
{
    if (s_reader.rows)
        line->TryProcess(s_reader.record, s_reader.rows, s_reader.fileName);
}

}  // namespace

void LEVELINI::ProcessIni(const char* fileName, const LEVELINI_KEYWORDS* sections, void* record)
{
    if (!FILE_exists(fileName)) {
        DEBUG_printf("LEVELINI::ProcessIni -> Warning .INI file not found %s\n", fileName);
        return;
    }
    if (!DEBUG_require(!s_reader.fileName, "!s_sections", "ProcessIni -> Being called recursively\n"))
        return;
    s_reader = {fileName, sections, record, nullptr};
    INIFILE(fileName, MEM_TOPDOWN).Process(selectRows, storeLine);
    s_reader = {};
}
