/// Stands in until the real thing is there.
// What moves around the sailor: a fire, the light that the waves throw on the ceiling, dust, and all that one hears.
#include <cmath>
#include <iterator>

#include "audio/sound.h"
#include "program/showcase/showcase_local.h"
#include "program/state.h"
#include "render/cameras/cameras.h"
#include "render/lights/lights.h"
#include "render/particles/particles.h"
#include "render/textures/textures.h"
#include "scenery/bloom.h"
#include "scenery/effects.h"
#include "scenery/gamecontext.h"

namespace {

constexpr VEC3 FIRE = {2.2f, 0.2f, 0.58f};

constexpr struct { const char* file; VEC3 place; } EFFECTS[] = {
    {"effects/fire.pea",  FIRE},
    {"effects/motes.pea", {0, 0.8f, 0.2f}},
};

/// Two patterns of light that wander across each other.
constexpr struct { float speed, phase; } WAVES[] = {{0.11f, 0}, {-0.083f, 2}};

struct HARBOUR {
    PARTICLESYS_OWNER effects[std::size(EFFECTS)];
    GAMECONTEXT_LIGHT waves[std::size(WAVES)];
};
constinit HARBOUR* s_harbour = nullptr;

GAMECONTEXT_LIGHT openWaveLight()
{
    constexpr float WIDTH = 7, HEIGHT = 5;
    VQ_LIGHT* light = VQ_LIGHT_init(vqResources.lights.New<VQ_LIGHT>());
    light->flags |= VQ_LIGHT_IN_USE;
    light->projectorFlags |= VQ_LIGHT_PROJECTS | VQ_LIGHT_BORDER;
    light->nearDistance = 2.5f;  // the ceiling alone gets it
    light->farDistance = 6;
    light->map = VQ_DB_getTexture("$(GLOBAL)/quay/waves");
    light->attenuationMap = VQ_DB_getTexture("$(VQ)/attenuation");
    VQ_LIGHT_setOrthoProjector(light, WIDTH, HEIGHT);
    GAMECONTEXT_addLight(GAMECONTEXT_WORLD, light);
    return GAMECONTEXT_LIGHT(light);
}

/// From below, onto the ceiling behind the gate.
void moveWaveLight(VQ_LIGHT& light, float angle, float strength)
{
    float sine, cosine;
    MATH_sinCos(angle, &sine, &cosine);
    const VEC3 place = {0.4f * cosine, 1.6f + 0.3f * sine, 0};
    light.link.local = {{{cosine, sine, 0, 0}, {sine, -cosine, 0, 0}, {0, 0, -1, 0}, {place.x, place.y, place.z, 1}}};
    VQ_MTXLINK_updateHierarchy(&light.link);
    light.diffuse[0] = 0.85f * strength;
    light.diffuse[1] = 0.5f * strength;
    light.diffuse[2] = 0.28f * strength;
}

void startSounds()
{
    if (SOUND_BANK* streams = SOUND_FindBank("STREAMS")) {
        SOUND_PlayStereoSound(streams, SOUND_GetIndexFromName(streams, "HARBOUR"));
        SOUND_Play3DSound(streams, SOUND_GetIndexFromName(streams, "FIRE"), &FIRE, false);
    }
    if (SOUND_BANK* music = SOUND_FindBank("MUSICBANK"))
        SOUND_PlayStereoSound(music, SOUND_GetIndexFromName(music, "CONCERTINA"));
}

}  // namespace

void HARBOUR_open()
{
    constexpr float WHILE_IT_IS_OPEN = -1;
    const PARTICLESYS_GLOBAL_LOAD mayLoad;
    s_harbour = new HARBOUR;
    for (size_t i = 0; i < std::size(EFFECTS); ++i)
        s_harbour->effects[i].Keep(PARTICLESYS::Create(EFFECTS[i].file, {.position = EFFECTS[i].place}));
    for (GAMECONTEXT_LIGHT& light : s_harbour->waves)
        light = openWaveLight();
    MAIN_getBloom()->Force({0.34f, 0.18f, 0.14f}, WHILE_IT_IS_OPEN);
    startSounds();
}

void HARBOUR_update(float seconds, float step, VQ_Camera* camera)
{
    constexpr float EFFECT_TIME = 30;
    for (size_t i = 0; i < std::size(WAVES); ++i)
        moveWaveLight(*s_harbour->waves[i], seconds * WAVES[i].speed + WAVES[i].phase,
                      0.8f + 0.2f * std::sin(seconds * 0.9f + WAVES[i].phase));
    SOUND_SetListenerFromCamera(&camera->matrix);
    VQPE_setCamera(camera);
    VQPE_update(step * EFFECT_TIME);
}

void HARBOUR_close()
{
    SOUND_StopSound(SOUND_ALL);
    MAIN_getBloom()->Force({}, 0);
    delete s_harbour;
    s_harbour = nullptr;
}
