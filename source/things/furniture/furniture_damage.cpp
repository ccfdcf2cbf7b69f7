// How furniture is damaged, what is seen and heard of it, and what hangs on it: effects and marks.

#include "base/maths/random.h"
#include "collision/collismaterial.h"
#include "furniture/furniture.h"
#include "furniture/furniture_model.h"
#include "render/models/models.h"
#include "weapons/armoury.h"
#include "weapons/projectile.h"
#include "world/cell.h"
#include "world/hit.h"
#include "world/portal.h"

namespace {

constexpr float DESTROYED = 100;

/// One time in eight, for what happens often.
bool isOneInEight()
{
    return (RAND_getInt() & 7) == 3;
}

}  // namespace

float FURNITURE::GetResistance() const
{
    return (Armoury::GetFurnitureUnit() - 0.1f) * 0.01f * GetDefinition().damage;
}

bool FURNITURE::IsFastened() const
{
    return GetDefinition().simulateOnDamage > m_damage;
}

bool FURNITURE::ApplyDamage(float amount, int32_t damageType)
{
    if (m_damage >= DESTROYED)
        return false;
    const FURNITURE_DEF& definition = GetDefinition();
    const bool isWhole = damageType == FURNITURE_DAMAGE_IMPACT || damageType == FURNITURE_DAMAGE_BLAST;
    const int32_t oldFrame = m_furnitureModel->GetDamageFrame(m_damage);
    if (amount != 0)
        m_damage += isWhole ? amount : GetResistance() != 0 ? amount / GetResistance() : DESTROYED;
    if (m_damage >= definition.fixedEffectLimit)
        DetachFixedParticles();

    const int32_t frame = m_furnitureModel->GetDamageFrame(m_damage);
    const bool isChanged = frame != oldFrame;
    const bool hasShown = isChanged && ShowFrameChange(frame, damageType);
    if (m_damage >= DESTROYED) {
        if (definition.effects[FURNITURE_DEF::EXPLODE].effect)
            return Explode(damageType);
        if (definition.hasExplosion)
            GoOff(false);
    }
    const bool isHeard = damageType != FURNITURE_DAMAGE_SILENT && (damageType != FURNITURE_DAMAGE_HIT || isOneInEight());
    if (!hasShown && isHeard)
        material->PickEntry().Play3D(GetPosition());
    return false;
}

/// False: there is no effect for it.
bool FURNITURE::ShowFrameChange(int32_t frame, int32_t damageType)
{
    const FURNITURE_DEF& definition = GetDefinition();
    const bool isLast = frame == m_furnitureModel->base->frameCount - 1;
    const auto* slot = &definition.effects[FURNITURE_DEF::DEGRADE];
    if (isLast && definition.effects[FURNITURE_DEF::DEGRADE_FINAL].effect)
        slot = &definition.effects[FURNITURE_DEF::DEGRADE_FINAL];
    const bool bursts = m_damage >= DESTROYED && definition.effects[FURNITURE_DEF::EXPLODE].effect;
    if (slot->effect && !bursts)
        PlayEffect(*slot, damageType != FURNITURE_DAMAGE_SILENT &&
                              (damageType != FURNITURE_DAMAGE_IMPACT || isOneInEight()));
    SetFrame(frame);
    if (cell)
        ++cell->furnitureChanged;
    m_hasChangedFrame = true;
    return slot->effect;
}

/// True when nothing is left of it.
bool FURNITURE::Explode(int32_t damageType)
{
    const FURNITURE_DEF& definition = GetDefinition();
    PlayEffect(definition.effects[FURNITURE_DEF::EXPLODE], damageType != FURNITURE_DAMAGE_IMPACT);
    if (cell)
        ++cell->furnitureChanged;
    if (!definition.hasExplosion)
        return true;
    GoOff(true);
    return false;
}

/// A door, which belongs to no cell, does so in one beside it.
void FURNITURE::GoOff(bool hidesModel)
{
    if (m_door && !cell)
        cell = m_door->portal->cells[m_door->portal->cells[0] ? 0 : 1];
    Projectile::Attach(*this, GetDefinition().explosion, hidesModel);
}

bool FURNITURE::SetFrame(int32_t frame)
{
    FURNITURE_MODEL& base = *m_furnitureModel->base;
    FURNITURE_MODEL* const target = frame >= 0 && frame < base.frameCount ? base.frames[frame] : nullptr;
    if (!target || target == m_furnitureModel)
        return target;
    if (!ShowModel(*target))
        return false;
    DECAL::FreeList(decals);
    for (const PARTICLESYS_OWNER* effect : {&m_fixedEffect, &m_attachedEffect})
        if (effect->Get())
            effect->Get()->SetParentLink(&m_renderModel->link);
    RebuildPhysics();
    model.Update(cell, nullptr, true);
    return true;
}

void FURNITURE::ApplyHit(const HIT& hit, ENTITY* source)
{
    constexpr float HIT_IMPULSE = 3;
    if (source == this)
        return;
    if (IsDynamicObject() && !m_door) {
        body->AddForceAtPoint(hit.normal * -HIT_IMPULSE, hit.point);
        RequestWake();
    }
    const FURNITURE_DEF& definition = GetDefinition();
    const bool harms = !definition.projectile || definition.projectile == hit.projectile->nameHash;
    if (ApplyDamage(harms ? hit.projectile->damage : 0, FURNITURE_DAMAGE_HIT))
        TakeAway();
}

// ---- Marks ----------------------------------------------------------------------------------------------------------

bool FURNITURE::IsDamageable() const
{
    const FURNITURE_DEF& definition = GetDefinition();
    const int32_t frame = m_furnitureModel->GetDamageFrame(m_damage);
    return !m_hasChangedFrame && (definition.frameTakesDecals[frame] || definition.frameTakesDecals[0]);
}

void FURNITURE::RenderDecals()
{
    if (IsDamageable())
        DECAL::RenderList(decals, &m_renderModel->link.world);
    else
        DECAL::FreeList(decals);
}

// ---- Effects --------------------------------------------------------------------------------------------------------

void FURNITURE::PlayEffect(const FURNITURE_DEF::EFFECT_SLOT& slot, bool isHeard)
{
    const VEC3 place = GetPosition();
    AttachEffect(PARTICLESYS::Create(slot.effect, {.position = place}));
    if (isHeard)
        slot.sound.Play3D(place);
}

/// In place of the one before, if it goes along with such pieces.
void FURNITURE::AttachEffect(PARTICLESYS* effect)
{
    if (!GetDefinition().Is(DEF_PARTICLES_PARENTED))
        return;
    if (effect) {
        effect->SetParentLink(&m_renderModel->link);
        effect->SetPosition({});
    }
    m_attachedEffect.Keep(effect);
}

/// A fire or a drip, as long as the piece is whole enough.
void FURNITURE::AttachFixedParticles()
{
    const FURNITURE_DEF& definition = GetDefinition();
    if (!m_fixedEffect.Get() && definition.Is(DEF_PARTICLES_FIXED) && m_damage < definition.fixedEffectLimit)
        m_fixedEffect.Keep(PARTICLESYS::Create(definition.fixedEffect, {.position = {}, .parent = &m_renderModel->link}));
}

void FURNITURE::DetachFixedParticles()
{
    m_fixedEffect.Keep(nullptr);
}
