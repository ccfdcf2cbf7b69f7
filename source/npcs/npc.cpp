/// Stands in for people: bodies without a figure.
#include "npcs/npc.h"

#include <algorithm>

#include "levels/level.h"
#include "npcs/npcinit.h"
#include "world/hit.h"
#include "world/cell.h"

static constinit ENTITY_MANAGER* s_manager = nullptr;

void NPC::LevelOpen()
{
    s_manager = new ENTITY_MANAGER("NPCS", sizeof(NPC), 50, 10);
}

void NPC::LevelClose()
{
    delete s_manager;
    s_manager = nullptr;
}

NPC* NPC::Find(HASHNAME name)
{
    return s_manager ? static_cast<NPC*>(s_manager->FindEntityByHash(name)) : nullptr;
}

NPC* NPC::CreateFromGenerator(const char* name, HASHNAME group, const NPC& pattern)
{
    return s_manager->CreateEntity<NPC>(name, group, pattern);
}

NPC* NPC::CreatePlayerDouble(PLAYER&)
{
    return s_manager->CreateEntity<NPC>(NPC_INIT_RECORD{.name = "PLAYER", .isVisible = true});
}

NPC::NPC(ENTITY_MANAGER& manager, const NPC_INIT_RECORD& record)
    : CELLENTITY(manager, record.name),
      affiliation(record.affiliation ? AI::AffiliationFromHash(record.affiliation) : 0),
      health(record.health),
      maximumHealth(record.health),
      navNodes(record.navNodes),
      takesDamage(record.takesDamage),
      m_heading(record.heading),
      m_isActive(record.isVisible)
{
    type = CELLENTITY_NPC;
    MoveTo(record.position);
    JoinGroup(record.group);
}

NPC::NPC(ENTITY_MANAGER& manager, const char* name, HASHNAME group, const NPC& pattern)
    : CELLENTITY(manager, name),
      affiliation(pattern.affiliation),
      health(pattern.maximumHealth),
      maximumHealth(pattern.maximumHealth),
      navNodes(pattern.navNodes),
      takesDamage(pattern.takesDamage),
      m_heading(pattern.m_heading),
      m_isActive(pattern.m_isActive)
{
    type = CELLENTITY_NPC;
    MoveTo(pattern.m_position);
    JoinGroup(group);
}

NPC::~NPC()
{
    ENTITY_GROUP::Leave(m_groupLink);
}

void NPC::JoinGroup(HASHNAME group)
{
    if (group)
        ENTITY_GROUP::Join(m_groupLink, this, group);
}

void NPC::Update(float) {}

/// A ball as large as a man's chest.
bool NPC::HitTest(const VEC3& start, const VEC3& end, bool, HIT_RESULT* result)
{
    constexpr float RADIUS = 0.35f;
    const VEC3 way = end - start;
    const float length = dot(way, way);
    if (!m_isActive || m_isDead || length == 0)
        return false;
    const VEC3 nearest = start + way * std::clamp(dot(m_position - start, way) / length, 0.0f, 1.0f);
    const VEC3 outward = nearest - m_position;
    if (dot(outward, outward) > RADIUS * RADIUS)
        return false;
    *result = {nearest, {}};
    VEC3_normalise(&outward, &result->normal);
    return true;
}

void NPC::ApplyHit(const HIT& hit, ENTITY*)
{
    if (!hit.isHarmless)
        ApplyDamage(maximumHealth / 3);
}

bool NPC::ApplyDamage(float amount)
{
    if (!takesDamage || m_isDead)
        return false;
    health -= amount;
    if (health >= 0)
        return true;
    m_isDead = true;
    Delete();
    return false;
}

bool NPC::SetActive(bool on)
{
    m_isActive = on;
    return on;
}

void NPC::Delete()
{
    flags |= ENTITY_FLAG_DELETE;
}

void NPC::MoveTo(const VEC3& position)
{
    m_position = position;
    SetCell(CELL::FindByPosition(position));
    DEBUG_require(cell, "cell", "ERROR: Moving NPC %s to position not in a cell %f,%f,%f\n", GetName(),
                  static_cast<double>(position.x), static_cast<double>(position.y), static_cast<double>(position.z));
}
