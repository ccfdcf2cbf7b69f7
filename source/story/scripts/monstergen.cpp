#include "scripts/monstergen.h"

#include <algorithm>
#include <cstddef>
#include <cstdio>
#include <utility>

#include "base/maths/random.h"
#include "developer/dbg.h"
#include "developer/editor.h"
#include "developer/gameconsole.h"
#include "npcs/npc.h"
#include "world/cell.h"

namespace {

struct GENERATORS {
    ENTITY_MANAGER* manager;  ///< While a level is open.
    uint32_t count;           ///< So that names are the same in every run.
};
constinit GENERATORS s_generators{};

void readTemplates(void* field, INIFILE_LINE_DATA* line)
{
    const bool isRoom = static_cast<ENTITY_NAMES*>(field)->Add(*line);
    DEBUG_expect(isRoom, "count<MONSTERGEN_MAX_NPC", "Too many npcs\n");
}

}  // namespace

constexpr INIFILE_KEYWORD MONSTERGEN_LINES::KEYS[] = {
    {"pos",           INI_TYPE::Float,    3,             offsetof(MONSTERGEN_LINES, position)},
    {"active",        INI_TYPE::Bool,     1,             offsetof(MONSTERGEN_LINES, isActive)},
    {"onscreen",      INI_TYPE::Bool,     1,             offsetof(MONSTERGEN_LINES, isOnScreen)},
    {"random_order",  INI_TYPE::Bool,     1,             offsetof(MONSTERGEN_LINES, isRandom)},
    {"num_spawns",    INI_TYPE::Int,      1,             offsetof(MONSTERGEN_LINES, waves)},
    {"num_per_spawn", INI_TYPE::Int,      1,             offsetof(MONSTERGEN_LINES, countPerWave)},
    {"spawn_delay",   INI_TYPE::Float,    1,             offsetof(MONSTERGEN_LINES, delay)},
    {"npc",           INI_TYPE::Function, readTemplates, offsetof(MONSTERGEN_LINES, templates)},
    {},
};

void MONSTERGEN::LevelOpen()
{
    s_generators = {.manager = new ENTITY_MANAGER("MONSTERGEN", sizeof(MONSTERGEN), 8, 8)};
}

void MONSTERGEN::LevelClose()
{
    delete std::exchange(s_generators.manager, nullptr);
}

void MONSTERGEN::Create(const MONSTERGEN_LINES& lines)
{
    if (s_generators.manager)
        s_generators.manager->CreateEntity<MONSTERGEN>(lines);
}

MONSTERGEN* MONSTERGEN::Find(HASHNAME name)
{
    ENTITY_MANAGER* const manager = s_generators.manager;
    return manager ? static_cast<MONSTERGEN*>(manager->FindEntityByHash(name)) : nullptr;
}

bool MONSTERGEN::SetActiveByName(HASHNAME name, bool on)
{
    MONSTERGEN* const generator = Find(name);
    if (generator)
        generator->SetActive(on);
    return generator;
}

MONSTERGEN::MONSTERGEN(ENTITY_MANAGER& manager, const MONSTERGEN_LINES& lines)
    : CELLENTITY(manager, lines.name),
      m_number(++s_generators.count),
      m_position(lines.position),
      m_isActive(lines.isActive),
      m_wavesLeft(lines.waves),
      m_countPerWave(lines.countPerWave),
      m_delay(lines.delay),
      m_templates(lines.templates)
{
    char group[ENTITY::NAME_SIZE];
    std::snprintf(group, sizeof group, "MG%08x", m_number);
    m_group = group;
    SetCell(CELL::FindAtFloor(m_position));
    const char* const fault = !cell                   ? "is outside all rooms"
                              : m_templates.count == 0 ? "names no npc"
                              : m_wavesLeft <= 0       ? "has no num_spawns"
                              : m_countPerWave <= 0    ? "has no num_per_spawn"
                                                       : nullptr;
    if (fault)
        DEBUG_printf("MONSTERGEN %s %s: nobody comes from it\n", GetName(), fault);
    constexpr int32_t MOST = 255;  // whom memory holds, and names with two digits
    if (m_countPerWave > MOST)
        DEBUG_printf("MONSTERGEN %s: at most %d come at once\n", GetName(), MOST);
    m_countPerWave = std::min(m_countPerWave, MOST);
    constexpr int SWAPS = 16;
    for (int i = 0; lines.isRandom && m_templates.count > 1 && i < SWAPS; ++i) {
        HASHNAME& first = m_templates.list[RAND_getInt() % m_templates.count];
        std::swap(first, m_templates.list[RAND_getInt() % m_templates.count]);
    }
}

void MONSTERGEN::Update(float seconds)
{
    if (QVN_EDITOR::IsActive())
        DBG_drawSphere(m_isActive ? DBG_COLOUR{0, 255, 0} : DBG_COLOUR{255, 0, 0}, m_position, 1);
    const ENTITY_GROUP* const group = GetGroup();
    if (!m_isActive || (group && group->GetMemberCount() > 0) || GAMECONSOLE_isDefinedHash("AI_PAUSE"_name))
        return;
    if (m_wavesLeft <= 0) {
        m_isFinished = true;
        return;
    }
    m_waited += seconds;
    if (m_waited < m_delay)
        return;
    m_waited = 0;
    ReleaseWave();
    --m_wavesLeft;
}

/// The next one who stands in the level. Null: nobody does.
NPC* MONSTERGEN::FindTemplate()
{
    for (uint32_t i = 0; i < m_templates.count; ++i) {
        NPC* const npc = NPC::Find(m_templates.list[m_next]);
        m_next = (m_next + 1) % m_templates.count;
        if (npc)
            return npc;
    }
    return nullptr;
}

void MONSTERGEN::ReleaseWave()
{
    for (uint32_t i = 0; !m_wasReleased && i < m_templates.count; ++i)
        if (!NPC::Find(m_templates.list[i]))
            DEBUG_printf("MONSTERGEN %s: the npc that it names as number %u is not there\n", GetName(), i + 1);
    m_wasReleased = true;
    for (int32_t i = 0; i < m_countPerWave; ++i) {
        char name[ENTITY::NAME_SIZE];
        std::snprintf(name, sizeof name, "MG%08x_%02x", m_number, i);
        const NPC* const pattern = FindTemplate();
        NPC* const npc = pattern ? NPC::CreateFromGenerator(name, m_group, *pattern) : nullptr;
        if (npc)
            npc->SetActive(true);
    }
}
