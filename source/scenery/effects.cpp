/// Stands in until the real thing is there.
#include "scenery/effects.h"

// Makes particle effects that are real entities but show nothing: Create puts one into s_manager,
// and its own Update marks it for deletion. PARTICLESYS_open must run before the others, as they
// use the manager unchecked.
static constinit ENTITY_MANAGER* s_manager = nullptr;

void PARTICLESYS_open(const char* /*iniFile*/)
{
    s_manager = new ENTITY_MANAGER("PARTICLESYS", sizeof(PARTICLESYS), 50, 25);
}

void PARTICLESYS_close()
{
    delete s_manager;
    s_manager = nullptr;
}

void PARTICLESYS_levelOpen() {}

void PARTICLESYS_levelClose()
{
    // Asks for the first entity each time instead of walking the list, and relies on Destroy to
    // take it out.
    while (ENTITY* effect = s_manager->GetEntities().GetFirst())
        effect->Destroy();
}

void PARTICLESYS_update(float seconds)
{
    s_manager->Update(seconds, ENTITY_getStamp());
}

PARTICLE_EFFECT* PARTICLESYS::GetEffectReference(const char* /*path*/, int32_t /*copies*/)
{
    return nullptr;
}

PARTICLESYS* PARTICLESYS::Create(PARTICLE_EFFECT* /*effect*/, const PARTICLE_PLACE& /*place*/)
{
    return s_manager->CreateEntity<PARTICLESYS>("PARTICLESYS");
}

PARTICLESYS* PARTICLESYS::Create(const char* path, const PARTICLE_PLACE& place)
{
    // The reference is null here, which the other Create ignores.
    return Create(GetEffectReference(path), place);
}

void PARTICLESYS::Update(float /*seconds*/)
{
    flags |= ENTITY_FLAG_DELETE;
}

void PARTICLESYS::SetPosition(const VEC3& /*position*/) {}
void PARTICLESYS::SetParentLink(VQ_MTXLINK* /*parent*/) {}
void PARTICLESYS::Stop() {}
void PARTICLESYS::SetDestroyCallback(void (*)(void*), void*) {}
