#include "sounds/soundentity.h"

#include <algorithm>
#include <cstddef>
#include <cstring>

#include "base/maths/bits.h"
#include "base/strings/strings.h"
#include "cameras/camera.h"
#include "cameras/viewport.h"
#include "developer/dbg.h"
#include "developer/editor.h"
#include "session/state.h"
#include "world/cell.h"
#include "world/portal.h"

namespace {

constinit ENTITY_MANAGER* s_sounds = nullptr;  ///< While a level is open.

bool isClosed(const PORTAL* portal)
{
    return portal->doorCount > 0 && !(portal->flags & PORTAL_OPEN);
}

void readName(void* field, INIFILE_LINE_DATA* line)
{
    if (line->HasValues(1) &&
        DEBUG_expect(std::strlen(line->GetArg(0)) < SOUND_LINES::NAME_SIZE, "(strlen(line->GetString(0))<32)"))
        STRING_copyBounded(static_cast<char*>(field), line->GetArg(0), SOUND_LINES::NAME_SIZE);
}

constexpr INIFILE_ENUM TYPES[] = {{"cell", SOUND_LINES::CELL},
                                  {"cell+", SOUND_LINES::CELL_PLUS},
                                  {"cell-", SOUND_LINES::CELL_MINUS},
                                  {"world", SOUND_LINES::WORLD},
                                  {}};

}  // namespace

constexpr INIFILE_KEYWORD SOUND_LINES::KEYS[] = {
    {"pos",        INI_TYPE::Float,    3,        offsetof(SOUND_LINES, position)},
    {"bank",       INI_TYPE::Function, readName, offsetof(SOUND_LINES, bank)},
    {"sound_name", INI_TYPE::Function, readName, offsetof(SOUND_LINES, sound)},
    {"active",     INI_TYPE::Bool,     1,        offsetof(SOUND_LINES, isActive)},
    {"distance",   INI_TYPE::Float,    1,        offsetof(SOUND_LINES, distance)},
    {"type",       INI_TYPE::Enum,     TYPES,    offsetof(SOUND_LINES, type)},
    {},
};

void SOUND_LINES::ReadCell(const INIFILE_LINE_DATA* line)
{
    if (STRING_compareNoCase(line->GetKeyword(), "cell", 4) != 0)
        return line->ReportUnknown();
    const auto group = std::ranges::find(groups, HASHNAME(), &GROUP::cell);
    if (!line->HasValues(1))
        return;
    if (group == std::end(groups))
        return line->Report("nothing reads more than four cells");
    group->cell = line->GetArg(0);
    if (!CELL::FindByNameHash(group->cell))
        line->Report("there is no such cell");
    for (uint32_t i = 0; i < PORTALS && line->GetArg(i + 1); ++i) {
        group->portals[i] = line->GetArg(i + 1);
        if (!PORTAL::FindByHash(group->portals[i]))
            line->Report("there is no such portal");
    }
}

void SOUND_ENTITY::LevelOpen()
{
    s_sounds = new ENTITY_MANAGER("Sound Entity", sizeof(SOUND_ENTITY), 32, 32);
}

void SOUND_ENTITY::LevelClose()
{
    delete s_sounds;
    s_sounds = nullptr;
}

void SOUND_ENTITY::UpdateAll(float seconds)
{
    s_sounds->Update(seconds, ENTITY_getStamp());
}

void SOUND_ENTITY::SilenceAll()
{
    if (!s_sounds)
        return;
    for (LINKEDLIST<ENTITY>::PASS pass(s_sounds->GetEntities()); auto* sound = static_cast<SOUND_ENTITY*>(pass.Next());)
        sound->m_isSilenced |= sound->m_sound.IsPlaying();  // what has ended before stays so
}

void SOUND_ENTITY::Create(const SOUND_LINES& lines)
{
    if (s_sounds)
        s_sounds->CreateEntity<SOUND_ENTITY>(lines);
}

bool SOUND_ENTITY::SetOnByName(HASHNAME name, bool on)
{
    ENTITY* const sound = s_sounds ? s_sounds->FindEntityByHash(name) : nullptr;
    if (sound)
        static_cast<SOUND_ENTITY*>(sound)->SetOn(on);
    return sound;
}

SOUND_ENTITY::SOUND_ENTITY(ENTITY_MANAGER& manager, const SOUND_LINES& lines)
    : ENTITY(manager, lines.name),
      m_cell(CELL::FindByPosition(lines.position)),
      m_position(lines.position),
      m_type(static_cast<SOUND_LINES::TYPE>(lines.type))
{
    constexpr float USUAL_RANGE = 5;
    const float range = lines.distance > 0 ? lines.distance : USUAL_RANGE;
    m_squaredRange = range * range;
    m_sound.SetUpper(lines.bank, lines.sound);
    for (uint32_t i = 0; i < SOUND_LINES::GROUPS; ++i) {
        m_groups[i].cell = CELL::FindByNameHash(lines.groups[i].cell);
        std::ranges::transform(lines.groups[i].portals, m_groups[i].portals, PORTAL::FindByHash);
    }
    if (!m_cell && m_type == SOUND_LINES::CELL)
        DEBUG_printf("[SOUND] '%s' stands outside of all rooms, where nobody hears it\n", GetName());
    SetOn(lines.isActive);
}

SOUND_ENTITY::~SOUND_ENTITY()
{
    SetOn(false);
}

void SOUND_ENTITY::SetOn(bool on)
{
    setBits(flags, ENTITY_FLAG_STILL, !on);
    Apply();
}

/// The portals up to the first one that is missing.
bool SOUND_ENTITY::GROUP::IsOpen() const
{
    return std::none_of(portals, std::ranges::find(portals, nullptr), isClosed);
}

bool SOUND_ENTITY::GROUP::IsShut() const
{
    return std::all_of(portals, std::ranges::find(portals, nullptr), isClosed);
}

bool SOUND_ENTITY::IsHeardFrom(const CELL* listener) const
{
    const auto isThere = [=](const GROUP& group) { return group.cell && group.cell == listener; };
    switch (m_type) {
    case SOUND_LINES::CELL_PLUS:
        if (std::ranges::any_of(m_groups, [&](const GROUP& group) { return isThere(group) && group.IsOpen(); }))
            return true;
        [[fallthrough]];
    case SOUND_LINES::CELL:
        return listener == m_cell;
    case SOUND_LINES::CELL_MINUS:
        return std::ranges::none_of(m_groups, [&](const GROUP& group) { return isThere(group) && group.IsShut(); });
    case SOUND_LINES::WORLD:
        break;
    }
    return true;
}

void SOUND_ENTITY::Update(float seconds)
{
    const CAMERA* const camera = VIEWPORT_find("player1"_name)->GetCamera();
    if (!camera)
        return;
    constexpr float SECONDS_AWAY = 1;  // the camera may turn back
    const VEC3 ears = camera->GetPosition();
    const bool isAway = VEC3_distanceSq(&ears, &m_position) > m_squaredRange;
    m_secondsAway = isAway ? m_secondsAway + seconds : 0;
    m_isAudible = m_secondsAway <= SECONDS_AWAY && IsHeardFrom(camera->GetCell());
    if (m_isSilenced && !MAIN_isScenePlaying())
        m_isPlaying = false;
    Apply();
    if (QVN_EDITOR::IsActive())
        DBG_drawSphere(m_isAudible ? DBG_COLOUR{0, 255, 0} : DBG_COLOUR{255, 0, 0}, m_position, 0.25f);
}

/// A sound that has ended starts again only after it could not be heard, or was switched off and on.
void SOUND_ENTITY::Apply()
{
    const bool isWanted = m_isAudible && !(flags & ENTITY_FLAG_STILL);
    if (isWanted == m_isPlaying)
        return;
    m_isPlaying = isWanted;
    m_isSilenced = false;
    if (isWanted)
        m_sound.Play3DKeep(m_position);
    else
        m_sound.Stop();
}
