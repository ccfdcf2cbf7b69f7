/// Stands in for what of the player is still to come.
#include "player/player.h"

#include "base/debug/debug.h"
#include "player/playersave.h"
#include "world/cell_section.h"
#include "world/portal.h"

/// Until levels have triggers for it, a section begins at its main cell.
void PLAYER::EnterCell()
{
    if (!cell || cell == m_lastCell)
        return;
    m_lastCell = cell;
    for (int32_t number = 1; const CELL_SECTION* section = CELL_SECTION::FindSection(number); ++number)
        if (HASHNAME(section->GetMainCell()) == cell->nameHash)
            CELL_SECTION::ChangeSection(number, true, true);
}

void PLAYER::ResetArsenal() {}
void PLAYER::StartTint(const TINT&) {}
void PLAYER::MoveToEntity(const NPC&) {}
void PLAYER::Freeze() {}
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
void PLAYER::ScriptTurnTo(const VEC3&, bool) {}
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
    const VEC3 way = GetPosition() - point;
    return way.z > 0 && way.z < 1.5f && way.x * way.x + way.y * way.y <= squaredRadius;
}

void PLAYER::Die(bool) { DEBUG_printf("PLAYER -> dies\n"); }
void PLAYER::KnockDown() { DEBUG_printf("PLAYER -> is knocked down\n"); }
void PLAYER::SetFade(float) {}
void PLAYER::SetInfiniteAmmo(bool) {}

void PLAYER::PushDoor() {}
void PLAYER::KickDoor() {}
void PLAYER::BurstDoor(PORTAL&) {}
void PLAYER::SetCoverAnimSet(int32_t) {}

void PLAYER_SAVE::Track(uint32_t, float) {}
void PLAYER_SAVE::Snapshot() {}
bool PLAYER_SAVE::Restore() { return false; }
