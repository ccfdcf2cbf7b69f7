#include "animation/database.h"

#include <algorithm>
#include <cstdio>
#include <iterator>
#include <vector>

#include "animation/characters.h"
#include "animation/morphs.h"
#include "base/containers/database.h"
#include "base/files/files.h"
#include "base/ini/ini.h"
#include "base/strings/strings.h"
#include "developer/dbg.h"
#include "levels/level.h"
#include "levels/levelini.h"
#include "skeletons/animationfile.h"

namespace {

constexpr char LIST_FILE[] = "chars/anim_db.ini", MAPS_FILE[] = "chars/morph_maps.ini";

struct ENTRY : ANIM_DB_ENTRY {
    MEM_PTR<void> image;  ///< Null also when an earlier line has loaded the file.
};

/// While a level is open.
struct ANIM_DB {
    std::vector<ENTRY> entries;  ///< By their places in the file.
    HASHNAME_TABLE labels;       ///< Their numbers plus 1. Of several of a name the first counts.
};
constinit ANIM_DB* s_db = nullptr;
constinit char s_folder[FILE_MAX_FILENAME] = "";

constexpr struct {
    HASHNAME word;
    ANIM_DB_FLAG flag;
} FLAG_WORDS[] = {
    {"LOOP", ANIM_DB_LOOP},
    {"CRIBS", ANIM_DB_CRIBS},
    {"STORE_MATRIX", ANIM_DB_STORE_MATRIX},
    {"ANGLE_HALT", ANIM_DB_ANGLE_HALT},
    {"FRAME_HALT", ANIM_DB_FRAME_HALT},
    {"WAIT", ANIM_DB_WAIT},
    {"ABSOLUTE", ANIM_DB_ABSOLUTE},
    {"ZERO", ANIM_DB_ZERO},
    {"REACTION", ANIM_DB_REACTION},
    {"STANCE_BENT", ANIM_DB_STANCE_BENT},
    {"STANCE_KNEEL", ANIM_DB_STANCE_KNEEL},
    {"STANCE_PRONE", ANIM_DB_STANCE_PRONE},
};

// ---- The list -------------------------------------------------------------------------------------------------------

/// Loads the animations of one class. The first reader of a level also learns all labels.
class CLASS_READER : public INIFILE_READER
{
public:
    explicit CLASS_READER(HASHNAME wanted) : m_wanted(wanted), m_isFirst(s_db->entries.empty()) {}

    void OnSection(INIFILE_LINE_DATA* line) override
    {
        const HASHNAME word = line->GetKeyword();
        if (word == "animroot"_name && line->HasValues(1))
            STRING_copyBounded(m_root, line->GetString(0), sizeof m_root);
        else if (word == "animclass"_name && line->HasValues(1))
            m_class = line->GetString(0);
        else
            STRING_copyBounded(m_subFolder, line->GetKeyword(), sizeof m_subFolder);
    }

    void OnLine(INIFILE_LINE_DATA* line) override
    {
        const int32_t number = m_count++;
        if (m_isFirst)
            s_db->entries.emplace_back().label = line->GetKeyword();
        // Bind poses are everybody's, whatever the line says. The file may have grown since the level opened.
        const char* const pose = m_isFirst ? CHARS_GetBindPoseFile(number) : nullptr;
        if ((m_class != m_wanted && !pose) || number >= std::ssize(s_db->entries))
            return;
        m_first = m_first < 0 ? number : m_first;
        m_last = number;
        ENTRY& entry = s_db->entries[number];
        if (entry.file)
            return;
        ReadOptions(*line, entry);
        char path[FILE_MAX_FILENAME] = "";
        if (pose)
            std::snprintf(path, sizeof path, "%s.ani", pose);
        else if (line->HasValues(1))
            std::snprintf(path, sizeof path, "%s/%s/%s.ani", m_root, m_subFolder, line->GetString(0));
        Load(path, entry);
    }

    int32_t Finish(const char* title) const
    {
        if (m_first >= 0)
            DEBUG_printf("[ANIM_DB] Loaded %s%d bytes of anim data (%dk)\n", title, m_size, m_size / 1024);
        return m_last + 1;
    }
    int32_t GetCount() const { return m_first < 0 ? 0 : m_last - m_first + 1; }

private:
    struct LOADED_FILE {
        HASHNAME path;
        const void* image;
        uint32_t size;
        bool isZero;  ///< For the line that loaded it, and so for all.
    };

    static void ReadOptions(INIFILE_LINE_DATA& line, ENTRY& entry)
    {
        entry.speed = 1;
        for (uint32_t i = 1; i < line.GetCount(); ++i) {
            const HASHNAME word = line.GetString(i);
            const auto flag = std::ranges::find(FLAG_WORDS, word, [](const auto& row) { return row.word; });
            if (flag != std::end(FLAG_WORDS)) {
                entry.flags |= flag->flag;
            } else if (word == "speed"_name && i + 1 < line.GetCount()) {
                entry.speed = line.GetFloat(++i);
            } else if (word == "orientation"_name && i + 4 < line.GetCount()) {
                entry.orientation = {line.GetFloat(i + 1), line.GetFloat(i + 2), line.GetFloat(i + 3)};
                entry.orientationMode = line.GetInt(i + 4);
                i += 4;
            } else {
                entry.morphMap = MORPH_MAP_TABLE::Find(line.GetString(i));
                DEBUG_expect(entry.morphMap, "map", "ERROR: Animation database entry %s not parseable\n",
                             line.GetKeyword());
            }
        }
    }

    void Load(const char* path, ENTRY& entry)
    {
        const auto known = std::ranges::find(m_files, HASHNAME(path), &LOADED_FILE::path);
        if (known == m_files.end()) {
            uint32_t size = 0;
            entry.image.reset(FILE_loadEx2(path, FILEFLAG_IGNOREASSERTS, nullptr, &size, 0));
            if (!entry.image) {
                DEBUG_printf("[ANIM_DB] WARNING: Cannot load anim %s\n", path);
                return;
            }
            DEBUG_printf("[ANIM_DB] Loading %s (%d bytes)\n", path, size);
            m_size += size;
            m_files.push_back({path, entry.image.get(), size, (entry.flags & ANIM_DB_ZERO) != 0});
            Bind(path, entry, m_files.back());
            if (entry.file && entry.file->GetRootBone() != ANIM_BONE_SKEL_HIPS)
                DEBUG_printf("[ANIM_DB] WARNING: %s has another root than the hips and moves nobody\n", path);
        } else {
            DEBUG_printf("[ANIM_DB] Duplicating %s\n", path);
            Bind(path, entry, *known);
        }
    }

    /// Each line has a file animation of its own: one of them may go on the spot, and the others not.
    static void Bind(const char* path, ENTRY& entry, const LOADED_FILE& file)
    {
        anm_System* const system = anm_System::Instance();
        entry.file = system->CreateFileController(file.image, file.size, path);
        if (entry.file && !entry.file->CheckBoneMaps(path)) {
            system->FreeFileController(entry.file);
            entry.file = nullptr;
        }
        if (!entry.file || !(file.isZero || entry.flags & ANIM_DB_ZERO))
            return;
        if (entry.file->IsPacked())
            entry.file->reference = {};
        else
            DEBUG_printf("[ANIM_DB] Warning cannot zero translation in %s\n", path);
    }

    const HASHNAME m_wanted;
    const bool m_isFirst;
    HASHNAME m_class;
    char m_root[FILE_MAX_FILENAME] = "", m_subFolder[FILE_MAX_FILENAME] = "";
    int32_t m_count = 0, m_first = -1, m_last = -1;
    uint32_t m_size = 0;
    std::vector<LOADED_FILE> m_files;  ///< In this pass.
};

/// The section of levels that need more than everybody's animations.
class LEVEL_READER : public INIFILE_READER
{
    void OnLine(INIFILE_LINE_DATA* line) override
    {
        if (!STRING_isSame(line->GetKeyword(), "load"))
            line->ReportUnknown();
        else if (line->HasValues(1) && ANIM_DB_LoadClass(line->GetString(0)) == 0)
            line->Report("this class brings no animations");
    }
};

}  // namespace

// ---- Life cycle -----------------------------------------------------------------------------------------------------

void ANIM_DB_Open()
{
    MORPH_MAP_TABLE::Load(MAPS_FILE);
}

void ANIM_DB_Close()
{
    ANIM_DB_LevelClose();
    MORPH_MAP_TABLE::Close();
}

void ANIM_DB_LevelOpen()
{
    LEVEL::GetIni()->AddSectionHandler("animclass", std::make_unique<LEVEL_READER>(), true);
    ANIM_DB_Load();
}

void ANIM_DB_Load()
{
    ANIM_DB_LevelClose();
    s_db = new ANIM_DB;
    CLASS_READER reader("global");
    INIFILE(LIST_FILE, MEM_TOPDOWN).Process(reader);
    reader.Finish("");
    for (size_t i = 0; i < s_db->entries.size(); ++i)
        s_db->labels.Add(s_db->entries[i].label, reinterpret_cast<void*>(i + 1));
}

void ANIM_DB_LevelClose()
{
    if (!s_db)
        return;
    for (const ENTRY& entry : s_db->entries)
        if (entry.file)
            anm_System::Instance()->FreeFileController(entry.file);
    delete s_db;
    s_db = nullptr;
}

int32_t ANIM_DB_LoadClass(const char* name)
{
    if (!s_db)
        return 0;
    CLASS_READER reader(name);
    INIFILE(LIST_FILE, MEM_TOPDOWN).Process(reader);
    char title[32];
    std::snprintf(title, sizeof title, "class with %d anims ", reader.GetCount());
    return reader.Finish(title);
}

// ---- Look-ups -------------------------------------------------------------------------------------------------------

int32_t ANIM_DB_findIndex(HASHNAME label)
{
    return s_db ? static_cast<int32_t>(reinterpret_cast<uintptr_t>(s_db->labels.Locate(label))) - 1 : -1;
}

int32_t ANIM_DB_findLabel(const char* label)
{
    const int32_t animation = ANIM_DB_findIndex(label);
    if (animation < 0)
        DBG_channelPrintf(DBG_CHANNEL::ANIM_DB, "[ANIM_DB] WARNING : Failed to find animation label '%s'\n", label);
    return animation;
}

const ANIM_DB_ENTRY* ANIM_DB_getEntry(int32_t animation)
{
    const bool exists = s_db && animation >= 0 && animation < std::ssize(s_db->entries);
    return exists ? &s_db->entries[animation] : nullptr;
}

float ANIM_DB_getLength(int32_t animation)
{
    const ANIM_DB_ENTRY* entry = ANIM_DB_getEntry(animation);
    return entry && entry->file ? entry->file->GetLength() : 1;
}

// ---- Files that are not in the list ---------------------------------------------------------------------------------

void ANIM_SetFolder(const char* folder)
{
    STRING_copyBounded(s_folder, folder, sizeof s_folder);
}

DATABASE_ASSET* ANIM_LoadFile(const char* name)
{
    char path[FILE_MAX_FILENAME];
    std::snprintf(path, sizeof path, "%s/%s.ANI", s_folder, name);
    if (!FILE_exists(path))
        std::snprintf(path, sizeof path, "%s.ANI", name);
    if (FILE_exists(path))
        return DATABASE_load(DATABASE_get(), path, DATABASE_ASSET_PERMANENT, 0, nullptr, 0);
    DEBUG_printf("ANIM:WARNING: Animation file %s not found\n", name);
    return nullptr;
}
