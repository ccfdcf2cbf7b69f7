// In water the player wades, and it splashes.
#include "collision/collismaterial.h"
#include "player/player.h"

// UpdateWater makes its particles from these two, so they must be loaded before he first steps
// into water.
void PLAYER::LoadWaterEffects()
{
    m_water.splash = PARTICLESYS::GetEffectReference("effects\\weapons\\Body-splash.pea");
    m_water.rippling = PARTICLESYS::GetEffectReference("effects\\m26\\bodyripple.pea");
}

void PLAYER::UpdateWater()
{
    if (portal)
        return;
    // A negative index means that he stands on nothing, and no material is looked up.
    const bool hasGround = m_ground.material >= 0;
    const HASHNAME material = hasGround ? COLLISMATERIAL::GetByIndex(m_ground.material)->name : HASHNAME();
    if (material == "MOVING"_name)
        m_idle.Interrupt();
    const VEC3 position = GetPosition(), surface = {position.x, position.y, waterLevel};
    const bool isWading = material == "WATER"_name;
    // Only the step in or out gets here, so one splash is made for each time he enters.
    if (isWading != m_water.isWading) {
        constexpr VEC3 UPWARDS = {0, 0, 0.01f};
        m_water.isWading = isWading;
        SelectAnimations();
        if (isWading)
            PARTICLESYS::Create(m_water.splash, {.position = surface});
        // The ripple is kept as long as he wades; the null on leaving lets go of it.
        m_water.ripple.Keep(isWading ? PARTICLESYS::Create(m_water.rippling, {.position = surface, .direction = UPWARDS})
                                     : nullptr);
    }
    // It follows him at the height of the water, not of his feet.
    if (PARTICLESYS* ripple = m_water.ripple.Get())
        ripple->SetPosition(surface);
}
