/// Stands in for the reader of the level's people: it knows where they stand and how much they bear.
#include "npcs/npcinit.h"

#include "base/ini/ini.h"
#include "base/strings/strings.h"
#include "levels/level.h"
#include "npcs/npc.h"

namespace {

void readName(void* field, INIFILE_LINE_DATA* line)
{
    *static_cast<HASHNAME*>(field) = HASHNAME(line->GetArg(0));
}

constexpr INIFILE_KEYWORD KEYS[] = {
    {"group",       INI_TYPE::Function, readName, offsetof(NPC_INIT_RECORD, group)},
    {"affiliation", INI_TYPE::Function, readName, offsetof(NPC_INIT_RECORD, affiliation)},
    {"navnodes",    INI_TYPE::Function, readName, offsetof(NPC_INIT_RECORD, navNodes)},
    {"pos",         INI_TYPE::Float,    3,        offsetof(NPC_INIT_RECORD, position)},
    {"rot",         INI_TYPE::Float,    1,        offsetof(NPC_INIT_RECORD, heading)},
    {"health",      INI_TYPE::Float,    1,        offsetof(NPC_INIT_RECORD, health)},
    {"visible",     INI_TYPE::Bool,     1,        offsetof(NPC_INIT_RECORD, isVisible)},
    {"take_damage", INI_TYPE::Bool,     1,        offsetof(NPC_INIT_RECORD, takesDamage)},
    {},
};

struct READER {
    bool isOpen;  ///< A section of a man is being read.
    bool isSingle;
    int32_t count;
    NPC_INIT_RECORD record;
};
constinit READER s_reader{};

void createPending()
{
    if (std::exchange(s_reader.isOpen, false) && !(s_reader.isSingle && s_reader.count++ > 0))
        ENTITY_MANAGER::FindManager("NPCS"_name)->CreateEntity<NPC>(s_reader.record);
}

void onSection(INIFILE_LINE_DATA* line)
{
    createPending();
    s_reader.isOpen = STRING_isSame(line->GetKeyword(), "npc");
    s_reader.record = {};
    if (const char* name = line->GetArg(0))
        STRING_copyBounded(s_reader.record.name, name, sizeof s_reader.record.name);
}

void onLine(INIFILE_LINE_DATA* line)
{
    if (s_reader.isOpen)
        line->TryProcess(&s_reader.record, KEYS, "entities.ini");
}

void process(INIFILE&& file, bool isSingle)
{
    s_reader = {.isOpen = false, .isSingle = isSingle, .count = 0, .record = {}};
    file.Process(onSection, onLine, createPending);
}

}  // namespace

void NPC_INIT::LevelOpen()
{
    const LEVEL_FILE file("entities.ini");
    if (FILE_exists(file.path))
        process(INIFILE(file.path), false);
}

void NPC_INIT::LevelClose() {}

void NPC_INIT::CreateFromIni(std::string_view text)
{
    process(INIFILE(text), true);
}
