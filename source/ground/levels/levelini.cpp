#include "levels/levelini.h"

#include <algorithm>
#include <cstdio>
#include <cstring>
#include <string>

#include "base/debug/debug.h"
#include "base/strings/strings.h"

namespace {

constexpr char GLOBAL_FILE[] = "places\\global\\setup.ini";
constexpr struct {
    const char* name;
    std::initializer_list<const char*> keys;  ///< That somebody looks up.
} LISTS[LEVELINI_LISTS] = {
    {"FILES", {"video", "video2", "visible", "timers", "objectives", "speech"}},
    {"FOLDERS", {"furn", "cutscene", "pips"}},
};

void process(const char* fileName, INIFILE_READER& reader)
{
    if (FILE_exists(fileName))
        INIFILE(fileName, MEM_TOPDOWN).Process(reader);
    else
        DEBUG_printf("LEVELINI: There is no '%s'\n", fileName);
}

}  // namespace

// ---- The lists ------------------------------------------------------------------------------------------------------

class LEVELINI::LIST_READER : public INIFILE_READER
{
public:
    explicit LIST_READER(LEVELINI& ini) : m_ini(ini) {}
    void OnSection(INIFILE_LINE_DATA* line) override;
    void OnLine(INIFILE_LINE_DATA* line) override;

private:
    LEVELINI& m_ini;
    LEVELINI_LIST m_list = LEVELINI_NO_LIST;
};

void LEVELINI::LIST_READER::OnSection(INIFILE_LINE_DATA* line)
{
    m_list = LEVELINI_NO_LIST;
    for (const LEVELINI_LIST list : {LEVELINI_FILES, LEVELINI_FOLDERS})
        if (STRING_isSame(line->GetKeyword(), LISTS[list].name))
            m_list = list;
}

void LEVELINI::LIST_READER::OnLine(INIFILE_LINE_DATA* line)
{
    if (m_list == LEVELINI_NO_LIST || !line->HasValues(1))
        return;
    if (std::ranges::none_of(LISTS[m_list].keys, [&](const char* key) { return STRING_isSame(key, line->GetKeyword()); }))
        line->ReportUnknown();
    if (std::strlen(line->GetArg(0)) >= sizeof ENTRY::value)
        return line->Report("The name is too long");
    m_ini.AddEntry(m_list, line->GetKeyword(), line->GetArg(0));
    // Those of the shared file fit levels that lie at one depth.
    if (m_list == LEVELINI_FOLDERS && line->GetPlace().file == m_ini.m_levelFile && !m_ini.HasFolder(line->GetArg(0)))
        line->Report("there is no such folder");
}

bool LEVELINI::HasFolder(const char* name) const
{
    char folder[FILE_MAX_FILENAME];
    FILE_stripFilename(m_levelFile, folder);
    return DIR_exists((std::string(folder) + "/" + name).c_str());
}

LEVELINI::LEVELINI(const char* levelFile, uint32_t maximumHandlers, uint32_t maximumEntries)
    : m_maximumHandlers(maximumHandlers), m_maximumEntries(maximumEntries)
{
    STRING_copyBounded(m_levelFile, levelFile, sizeof m_levelFile);
    LIST_READER reader(*this);
    process(GLOBAL_FILE, reader);
    process(m_levelFile, reader);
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
    if (!entries || !DEBUG_expect(count < m_maximumEntries, "m_count<m_max_files", "LEVELINI: Too many files\n"))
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

void LEVELINI::FreeLists()
{
    for (auto& list : m_lists)
        list.reset();
    std::ranges::fill(m_entryCounts, 0);
    m_handlers.clear();
}

void LEVELINI::AddSectionHandler(const char* name, std::unique_ptr<INIFILE_READER> reader, bool useGlobal)
{
    constexpr size_t MAXIMUM_LENGTH = 18;
    if (DEBUG_require(std::strlen(name) <= MAXIMUM_LENGTH, "strlen(name)<=18",
                      "LEVELINI: Section name is too long '%s'.\n", name) &&
        DEBUG_require(m_handlers.size() < m_maximumHandlers, "m_count<m_max_sections", "LEVELINI: Too many handlers!\n"))
        m_handlers.push_back({name, std::move(reader), useGlobal});
}

class LEVELINI::SECTION_READER : public INIFILE_READER
{
public:
    explicit SECTION_READER(LEVELINI& ini) : m_ini(ini) {}
    void OnSection(INIFILE_LINE_DATA* line) override;
    void OnLine(INIFILE_LINE_DATA* line) override
    {
        if (m_reader)
            m_reader->OnLine(line);
    }

    bool isGlobalFile = false;

private:
    LEVELINI& m_ini;
    INIFILE_READER* m_reader = nullptr;  ///< Of the section that is being read; null when nobody wants it.
};

void LEVELINI::SECTION_READER::OnSection(INIFILE_LINE_DATA* line)
{
    m_reader = nullptr;
    const auto handler = std::ranges::find_if(
        m_ini.m_handlers, [&](const HANDLER& row) { return STRING_isSame(row.name, line->GetKeyword()); });
    if (handler == m_ini.m_handlers.end()) {
        line->Log("LEVELINI: Unknown section found '%s'", line->GetKeyword());
        return;
    }
    if (!isGlobalFile)
        handler->useGlobal = false;
    else if (!handler->useGlobal)
        return;
    m_reader = handler->reader.get();
    m_reader->OnSection(line);
}

void LEVELINI::ReadSections()
{
    SECTION_READER reader(*this);
    process(m_levelFile, reader);
    reader.isGlobalFile = true;
    process(GLOBAL_FILE, reader);
}

// ---- Records --------------------------------------------------------------------------------------------------------

void LEVELINI::ProcessIni(const char* fileName, const LEVELINI_KEYWORDS* sections, void* record)
{
    struct RECORD_READER : INIFILE_READER {
        const LEVELINI_KEYWORDS* sections;
        void* record;
        const INIFILE_KEYWORD* rows = nullptr;  ///< Of the section that is being read, or null.

        void OnSection(INIFILE_LINE_DATA* line) override
        {
            const LEVELINI_KEYWORDS* row = sections;
            while (row->section && !STRING_isSame(row->section, line->GetKeyword()))
                ++row;
            if (!row->section)
                line->ReportUnknown();
            rows = row->rows;
        }
        void OnLine(INIFILE_LINE_DATA* line) override
        {
            if (rows)
                line->TryProcess(record, rows);
        }
    } reader;
    reader.sections = sections;
    reader.record = record;
    if (FILE_exists(fileName))
        process(fileName, reader);
    else
        DEBUG_printf("LEVELINI::ProcessIni -> Warning .INI file not found %s\n", fileName);
}
