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

// A key that a section leaves out keeps what the emptied record holds: health 100, and zero for
// the other numbers and flags.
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

class READER : public INIFILE_READER
{
public:
    explicit READER(bool isSingle) : m_isSingle(isSingle) {}
    void OnSection(INIFILE_LINE_DATA* line) override;
    void OnLine(INIFILE_LINE_DATA* line) override
    {
        if (m_isOpen)
            line->TryProcess(&m_record, KEYS);
    }
    void CreatePending();

private:
    const bool m_isSingle;
    bool m_isOpen = false;  ///< A section of a man is being read.
    int32_t m_count = 0;
    NPC_INIT_RECORD m_record = {};
};

// Closing the section and asking whether it was open are one step, so a second call in a row
// creates nobody. Only a reader for a single man counts: his first section finds 0 and is created,
// a second one finds 1 and is dropped.
void READER::CreatePending()
{
    if (std::exchange(m_isOpen, false) && !(m_isSingle && m_count++ > 0))
        ENTITY_MANAGER::FindManager("NPCS"_name)->CreateEntity<NPC>(m_record);
}

void READER::OnSection(INIFILE_LINE_DATA* line)
{
    // A section has no end of its own, so the next heading, of whatever kind, ends the last man.
    // This must come before the record is emptied for the new one.
    CreatePending();
    m_isOpen = STRING_isSame(line->GetKeyword(), "npc");
    m_record = {};
    if (const char* name = line->GetArg(0))
        STRING_copyBounded(m_record.name, name, sizeof m_record.name);
}

void process(INIFILE&& file, bool isSingle)
{
    READER reader(isSingle);
    file.Process(reader);
    // No heading follows the last section, so its man is still waiting here.
    reader.CreatePending();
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
    process(INIFILE(text, "entities"), true);
}
