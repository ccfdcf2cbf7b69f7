#include "scripts/warbubble.h"

#include <algorithm>
#include <cmath>

#include "base/ini/ini.h"
#include "base/maths/random.h"
#include "base/strings/strings.h"
#include "cameras/camera.h"
#include "collision/constraints.h"
#include "developer/dbg.h"
#include "developer/gameconsole.h"
#include "furniture/furniture.h"
#include "npcs/corpse.h"
#include "npcs/npc.h"
#include "player/player.h"
#include "scenery/effects.h"
#include "weapons/trails.h"
#include "world/cell.h"
#include "world/iterate.h"

// ---- Settings -------------------------------------------------------------------------------------------------------

static void readEffect(std::vector<WarBubbleEffect>& effects, const INIFILE_LINE_DATA& line)
{
    const uint32_t count = line.GetCount();
    if (count != 4 && count != 6)
        return line.Report("an effect has 4 or 6 values");
    if (effects.size() == WarBubbleSettings::MAXIMUM)
        return line.Report("too many effects");
    WarBubbleEffect effect = {line.GetFloat(0), PARTICLESYS::GetEffectReference(line.GetArg(1), line.GetInt(3)), {}};
    if (!effect.effect)
        line.Report("there is no such effect");
    if (count == 6 && !effect.sound.Set(line.GetArg(4), line.GetArg(5)))
        line.Report("there is no such sound");
    effects.push_back(effect);
}

void WarBubbleSettings::ReadLine(INIFILE_LINE_DATA* line)
{
    using SETTINGS = WarBubbleSettings;
    constexpr struct { const char* key; bool SETTINGS::*value; } SWITCHES[] = {
        {"active", &SETTINGS::isActive}, {"flak_active", nullptr}, {"tracer_active", &SETTINGS::hasTracers}};
    constexpr struct { const char* key; float SETTINGS::*value; const char* least; } NUMBERS[] = {
        {"fixed_interval", &SETTINGS::fixedInterval, ">="},
        {"rand_interval", &SETTINGS::randomInterval, ">="},
        {"exclude_radius", &SETTINGS::excludeRadius, ">"}};
    constexpr struct { const char* key; std::vector<HASHNAME> SETTINGS::*list; bool SETTINGS::*all; const char* name; }
        LISTS[] = {{"exclude_npc", &SETTINGS::people, &SETTINGS::sparesAllPeople, "npcs in exclude list"},
                   {"exclude_furn", &SETTINGS::furniture, &SETTINGS::sparesAllFurniture, "furniture in exclude list"},
                   {"include_cell", &SETTINGS::cells, nullptr, "cells in cell include list"}};

    const auto is = [key = line->GetKeyword()](const char* word) { return STRING_isSame(key, word); };
    const uint32_t count = line->GetCount();
    const bool isEffect = STRING_compareNoCase(line->GetKeyword(), "effect", 6) == 0;
    const auto isKey = [&](const auto& row) { return is(row.key); };
    if (!is("id_tag") && !is("pos") && !isEffect && std::ranges::none_of(SWITCHES, isKey) &&
        std::ranges::none_of(NUMBERS, isKey) && std::ranges::none_of(LISTS, isKey))
        return line->ReportUnknown();
    if (is("id_tag") && line->HasValues(1))
        STRING_copyBounded(name, line->GetArg(0), sizeof name);
    if (is("pos") && DEBUG_expect(count == 3, "", "WarBubble position requires 3 floats"))
        position = {line->GetFloat(0), line->GetFloat(1), line->GetFloat(2)};
    if (isEffect)
        readEffect(effects, *line);
    for (const auto& [key, value] : SWITCHES)
        if (is(key) && DEBUG_expect(count == 1, "", "WarBubble %s requires 1 bool", key) && value)
            this->*value = line->GetBool(0);
    for (const auto& [key, value, least] : NUMBERS)
        if (is(key) && DEBUG_expect(count == 1, "", "WarBubble %s requires 1 float", key) &&
            DEBUG_expect(line->GetFloat(0) >= 0, "", "WarBubble %s should be %s0", key, least))
            this->*value = line->GetFloat(0);
    for (const auto& [key, list, all, what] : LISTS) {
        if (!is(key) || !line->HasValues(1))
            continue;
        for (uint32_t i = 0; i < count; ++i) {
            if (!DEBUG_expect((this->*list).size() < MAXIMUM, "", "WarBubble too many %s", what))
                return;
            if (!all && !CELL::FindByNameHash(line->GetArg(i)))
                line->Log("there is no cell '%s'", line->GetArg(i));
            (this->*list).push_back(HASHNAME(line->GetArg(i)));
            if (all && i == 0 && STRING_isSame(line->GetArg(0), "all"))
                this->*all = true;
        }
    }
}

// ---- All ------------------------------------------------------------------------------------------------------------

static constinit ENTITY_MANAGER* s_bubbles = nullptr;  ///< While a level is open.

void WarBubble::LevelOpen()
{
    s_bubbles = new ENTITY_MANAGER("WarBubble", sizeof(WarBubble), 1, 2);
}

void WarBubble::LevelClose()
{
    delete s_bubbles;
    s_bubbles = nullptr;
}

void WarBubble::CreateFromSettings(const WarBubbleSettings& settings)
{
    if (s_bubbles)
        s_bubbles->CreateEntity<WarBubble>(settings);
}

WarBubble* WarBubble::Find(HASHNAME name)
{
    return s_bubbles ? static_cast<WarBubble*>(s_bubbles->FindEntityByHash(name)) : nullptr;
}

// ---- One ------------------------------------------------------------------------------------------------------------

WarBubble::WarBubble(ENTITY_MANAGER& manager, const WarBubbleSettings& settings)
    : CELLENTITY(manager, settings.name), m_settings(settings)
{
    DEBUG_expect(!settings.effects.empty(), "", "WarBubble %s has no effect, so nothing explodes", settings.name);
    for (const HASHNAME itsName : settings.cells)
        if (CELL* const included = CELL::FindByNameHash(itsName))
            m_cells.push_back(included);
    SetCell(CELL::FindByPosition(settings.position));
    if (!DEBUG_expect(cell, "", "WarBubble %s is off world", settings.name))
        return;
    if (std::ranges::find(m_cells, cell) == m_cells.end() && m_cells.size() < WarBubbleSettings::MAXIMUM)
        m_cells.push_back(cell);
}

void WarBubble::Update(float seconds)
{
    // Out of sight it was not updated, and who was near may be gone.
    const int32_t lastStamp = std::exchange(m_stamp, ENTITY_getStamp());
    if (m_stamp != lastStamp + 1) {
        m_affected.clear();
        m_state = IDLE;
    }
    if (IsActive()) {
        m_timer = std::max(m_timer - seconds, 0.0f);  // what could not explode in time is not made up for
        if (m_timer == 0 && StartExplosion())
            m_timer = m_settings.fixedInterval + RAND_getFloat(0, m_settings.randomInterval);
    }
    if (!m_settings.effects.empty() && GAMECONSOLE_isDefinedHash("SHOW_WARBUBBLE"_name))
        DBG_drawSphere({255, 128, 0}, m_spot, m_settings.effects[m_lastEffect].radius);
    switch (m_state) {
    case STARTING:
        m_state = GROWING;
        m_radius = 0;
        m_hasKilled = false;
        m_affected.clear();
        Gather(false);
        break;
    case GROWING:
        Grow(seconds);
        break;
    case FINISHED:
        m_state = IDLE;
        break;
    case IDLE:
        break;
    }
}

// ---- An explosion ---------------------------------------------------------------------------------------------------

/// Any but the last one, if there are others.
static size_t pickOther(size_t count, size_t last)
{
    const size_t picked = RAND_getInt() % count;
    return picked == last ? (picked + 1) % count : picked;
}

bool WarBubble::StartExplosion()
{
    if (m_state != IDLE || m_cells.empty() || m_settings.effects.empty())
        return false;
    m_lastCell = pickOther(m_cells.size(), m_lastCell);
    m_cell = m_cells[m_lastCell];
    if (!(m_cell->flags & CELL_DRAWN))
        return false;
    m_lastEffect = pickOther(m_settings.effects.size(), m_lastEffect);
    const WarBubbleEffect& effect = m_settings.effects[m_lastEffect];
    if (!FindSpot(*m_cell, effect.radius, &m_spot))
        return false;
    m_state = STARTING;
    Show(effect);
    return true;
}

/// On the ground, away from the player and from all that is spared.
bool WarBubble::FindSpot(const CELL& where, float radius, VEC3* spot) const
{
    constexpr int TRIES = 4;
    const float clearance = radius + m_settings.excludeRadius;
    const VEC3 &low = where.box.minimum, &high = where.box.maximum;
    for (int i = 0; i < TRIES; ++i) {
        const VEC3 above = {RAND_getFloat(low.x, high.x), RAND_getFloat(low.y, high.y), high.z};
        const auto isTooNear = [&](const ENTITY* entity) {
            const VEC3 way = entity->GetPosition() - above;
            return std::hypot(way.x, way.y) <= clearance;
        };
        bool isFree = true;
        CELLENTITY_ITERATE entities(m_cell, 0);
        while (const CELLENTITY* entity = m_settings.excludeRadius > 0 ? entities.Next() : nullptr)
            isFree = isFree && (entity->IsDying() || !IsSpared(*entity) || !isTooNear(entity));
        HitFace ground;
        constexpr float BELOW = 0.1f;  // a level floor lies just at the lower end
        const RAY down = {above, {0, 0, -1}};
        if (!isFree || !g_pConstraints->FindTriangle(down, high.z - low.z + BELOW, where, &ground))
            continue;
        *spot = {above.x, above.y, above.z - ground.distance};
        return true;
    }
    return false;
}

/// The player is always kept in mind.
bool WarBubble::IsSpared(const CELLENTITY& entity) const
{
    const auto contains = [&](const std::vector<HASHNAME>& list) {
        return std::ranges::find(list, entity.GetNameHash()) != list.end();
    };
    switch (entity.type) {
    case CELLENTITY_PLAYER:
        return true;
    case CELLENTITY_FURNITURE:
        return m_settings.sparesAllFurniture || contains(m_settings.furniture);
    case CELLENTITY_NPC:
        return m_settings.sparesAllPeople || contains(m_settings.people);
    default:
        return false;
    }
}

void WarBubble::Show(const WarBubbleEffect& effect) const
{
    constexpr float TRACER_SPREAD = 10, TRACER_SPEED = 300;
    if (effect.effect)
        PARTICLESYS::Create(effect.effect, {.position = m_spot});
    effect.sound.Play3D(m_spot);
    if (BULLET_TRAIL* const trail = m_settings.hasTracers ? BULLET_TRAIL::Alloc() : nullptr) {
        const VEC3 start = m_spot + VEC3{RAND_getFloat(-TRACER_SPREAD, TRACER_SPREAD),
                                         RAND_getFloat(-TRACER_SPREAD, TRACER_SPREAD), m_cell->box.maximum.z - m_spot.z};
        const VEC3 way = m_spot - start;
        const float length = VEC3_length(&way);
        trail->Init(start, way * (1 / std::max(length, 0.001f)), TRACER_SPEED);
        trail->SetLength(length);
    }
    const PLAYER* const player = MAIN_getPlayer();
    if (!player || player->cell != m_cell || m_settings.excludeRadius <= 0)
        return;
    const VEC3 place = player->GetPosition();
    const float share = 1 - std::sqrt(VEC3_distanceSq(&place, &m_spot)) / effect.radius;
    if (CAMERA* const camera = share > 0 ? CAMERAS::GetPlayerCamera() : nullptr)
        camera->Shake(share, 1);
}

// ---- Its blast ------------------------------------------------------------------------------------------------------

float WarBubble::GetDistance(const CELLENTITY& entity) const
{
    const VEC3 way = entity.GetPosition() - m_spot;
    return std::hypot(way.x, way.y);
}

void WarBubble::Gather(bool onlyCorpses)
{
    constexpr size_t MAXIMUM = 64;
    CELLENTITY_ITERATE entities(m_cell, 0);
    while (CELLENTITY* entity = entities.Next()) {
        const bool isCorpse = entity->type == CELLENTITY_CORPSE;
        const bool isHit = isCorpse || (!onlyCorpses && (entity->type == CELLENTITY_PLAYER || !IsSpared(*entity)));
        if (entity->type == CELLENTITY_OTHER || entity->type > CELLENTITY_CORPSE || entity->IsDying() || !isHit ||
            GetDistance(*entity) > m_settings.effects[m_lastEffect].radius || m_affected.size() == MAXIMUM)
            continue;
        if (std::ranges::find(m_affected, entity) == m_affected.end())
            m_affected.push_back(entity);
    }
}

void WarBubble::Grow(float seconds)
{
    constexpr float SPEED = 300;
    const float maximum = m_settings.effects[m_lastEffect].radius;
    m_radius += seconds * SPEED;
    if (m_radius >= maximum) {
        m_radius = maximum;
        m_state = FINISHED;
    }
    if (std::exchange(m_hasKilled, false))
        Gather(true);
    std::erase_if(m_affected, [&](CELLENTITY* entity) {
        return entity->IsDying() || (GetDistance(*entity) <= m_radius && !Hit(*entity, seconds));
    });
}

/// False when it has had its share.
bool WarBubble::Hit(CELLENTITY& entity, float seconds)
{
    constexpr float FURNITURE_DAMAGE = 60, DEADLY = 50000, PUSH = 100;
    VEC3 way = entity.GetPosition() - m_spot;
    if (entity.type == CELLENTITY_CORPSE) {
        way.z = 1;
        Cribs::ApplyImpulse(static_cast<CORPSE&>(entity).rig, {m_spot, way}, seconds * PUSH, seconds * PUSH);
        return true;
    }
    if (entity.type == CELLENTITY_NPC && !static_cast<NPC&>(entity).IsActive())
        return true;
    if (entity.type != CELLENTITY_FURNITURE) {
        entity.TakeDamage(DEADLY);
        m_hasKilled = true;
        return false;
    }
    auto& piece = static_cast<FURNITURE&>(entity);
    if (piece.ApplyDamage(FURNITURE_DAMAGE, FURNITURE_DAMAGE_IMPACT)) {
        piece.TakeAway();
        return false;
    }
    const float distance = VEC3_length(&way);
    if (piece.body && distance > 0) {
        piece.Activate();
        piece.body->AddContinuousForce(way * (PUSH * seconds / distance));
    }
    return true;
}
