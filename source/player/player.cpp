/// Stands in until the real thing is there.
#include "player/player.h"

#include "base/debug/debug.h"
#include "cameras/camera.h"
#include "levels/level.h"
#include "levels/levelini.h"
#include "player/playersave.h"
#include "program/state.h"
#include "world/cell.h"
#include "world/cell_section.h"

namespace {

constexpr VEC3 EYES = {0, 0, 0.7f};  ///< Above the hips.
constinit ENTITY_MANAGER* s_players = nullptr;

struct START {
    float position[3], angle;
};
constexpr INIFILE_KEYWORD START_KEYS[] = {
    {"position", INI_TYPE::Float, 3, offsetof(START, position)},
    {"angle",    INI_TYPE::Float, 1, offsetof(START, angle)},
    {},
};

class START_READER : public INIFILE_READER
{
public:
    void OnSection(INIFILE_LINE_DATA*) override
    {
        if (!MAIN_getPlayer())
            LEVEL::AddGlobalEntity(s_players->CreateEntity<PLAYER>("player1", 0));
    }
    void OnLine(INIFILE_LINE_DATA* line) override
    {
        line->TryProcess(&m_start, START_KEYS);
        const auto& [x, y, z] = m_start.position;
        MAIN_getPlayer()->SetPosition({x, y, z}, m_start.angle);
    }

private:
    START m_start = {};
};

/// Without triggers, a section begins at its main cell.
void enterCell(const CELL& cell)
{
    for (int32_t number = 1; const CELL_SECTION* section = CELL_SECTION::FindSection(number); ++number)
        if (HASHNAME(section->GetMainCell()) == cell.nameHash)
            CELL_SECTION::ChangeSection(number, true, true);
}

}  // namespace

PLAYER::PLAYER(ENTITY_MANAGER& manager, const char* name, int32_t) : CELLENTITY(manager, name)
{
    type = CELLENTITY_PLAYER;
}

PLAYER::~PLAYER()
{
    LEVEL::RemoveGlobalEntity(this);
}

void PLAYER::LevelOpen()
{
    s_players = new ENTITY_MANAGER("Players", sizeof(PLAYER), 1, 32);
    LEVEL::GetIni()->AddSectionHandler("player", std::make_unique<START_READER>(), true);
}

void PLAYER::LevelClose()
{
    MAIN_forgetPlayer();
    delete s_players;
    s_players = nullptr;
}

PLAYER* PLAYER::Find(const char* name)
{
    return s_players ? static_cast<PLAYER*>(s_players->FindEntity(name)) : nullptr;
}

void PLAYER::LevelStart() {}

void PLAYER::PlaceAtStart(const CELL_SECTION& section)
{
    SetPosition(section.GetStartPosition(), section.GetStartAngle());
}

void PLAYER::ResetArsenal() {}
void PLAYER::StartTint(const TINT&) {}

void PLAYER::Update(float seconds)
{
    const CAMERA& camera = *CAMERAS::GetPlayerCamera();
    const VEC3 position = camera.GetPosition() - EYES;
    m_velocity = seconds > 0 ? (position - m_position) * (1 / seconds) : VEC3{};
    m_position = position;
    m_heading = ANGLE_wrap(camera.GetHeading() + 180);
    const CELL* const oldCell = cell;
    UpdateCell(position);
    if (cell && cell != oldCell)
        enterCell(*cell);
    health.Update(seconds, m_secondsSinceHit);
    m_secondsSinceHit += seconds;
}

void PLAYER::SetPosition(const VEC3& position, float heading)
{
    m_position = position;
    if (heading != ANGLE_NO_HEADING)
        m_heading = ANGLE_wrap(heading);
    CAMERAS::GetPlayerCamera()->Place(position + EYES, m_heading + 180);
    SetCell(CELL::FindByPosition(position));
}

void PLAYER::MoveToEntity(const NPC&) {}
void PLAYER::Freeze() {}
bool PLAYER::IsFrozen() const { return false; }
void PLAYER::SetCollisionEnabled(bool) {}
void PLAYER::SetMode(PLAYER_MODE mode) { m_mode = mode; }

bool PLAYER::IsControllable()
{
    const PLAYER* player = MAIN_getPlayer();
    return player && !player->IsFrozen() && player->m_mode != PLAYER_MODE::SCRIPTED;
}

void PLAYER::StopMoving() {}
void PLAYER::ClearActionState() {}
void PLAYER::EnterCover() {}
void PLAYER::LeaveCover() {}

void PLAYER::ClaimScript()
{
    if (m_scriptClaims++ == 0)
        m_modeBeforeScript = m_mode;
    SetMode(PLAYER_MODE::SCRIPTED);
}

void PLAYER::ReleaseScript()
{
    if (m_scriptClaims > 0 && --m_scriptClaims == 0)
        SetMode(m_modeBeforeScript);
}

void PLAYER::ClearScript() {}
void PLAYER::ScriptWalkTo(const VEC3& target) { SetPosition(target); }
void PLAYER::ScriptRunTo(const VEC3& target) { SetPosition(target); }
void PLAYER::ScriptTurnTo(const VEC3& target, bool)
{
    SetPosition(m_position, ANGLE_headingFromVector(m_position.x - target.x, m_position.y - target.y));
}
void PLAYER::ScriptPlayAnim(int32_t) {}
bool PLAYER::IsScriptDone() const { return true; }
void PLAYER::DisableCombat() {}
void PLAYER::SnapToIdle() {}

bool PLAYER::HitTest(const VEC3&, const VEC3&, bool, HIT_RESULT*) { return false; }
void PLAYER::ApplyHit(const HIT&, ENTITY*) { m_secondsSinceHit = 0; }
void PLAYER::TakeDamage(const PLAYER_BLOW& blow) { health.TakeDamage(blow.amount); }
void PLAYER::BulletNearMiss(const VEC3&) {}

bool PLAYER::IsNearPoint(const VEC3& point, float squaredRadius) const
{
    const VEC3 way = m_position - point;
    return way.z > 0 && way.z < 1.5f && way.x * way.x + way.y * way.y <= squaredRadius;
}

void PLAYER::Die(bool) { DEBUG_printf("PLAYER -> dies\n"); }
void PLAYER::KnockDown() { DEBUG_printf("PLAYER -> is knocked down\n"); }
void PLAYER::SetFade(float) {}
void PLAYER::SetInfiniteAmmo(bool) {}

void PLAYER_SAVE::Track(uint32_t, float) {}
void PLAYER_SAVE::Snapshot() {}
bool PLAYER_SAVE::Restore() { return false; }
