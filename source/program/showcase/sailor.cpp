/// Stands in until the real thing is there.
// The hero, who looks out over the sea.
#include <algorithm>
#include <cmath>
#include <iterator>
#include <memory>
#include <utility>

#include "animation/anim.h"
#include "animation/characters.h"
#include "program/showcase/showcase_local.h"
#include "render/lights/lights.h"
#include "render/shadows/shadows.h"
#include "scenery/gamecontext.h"

namespace {

// Poses one looping animated figure in the world context, with three directional lights of its own
// and two shadows. SAILOR_open builds all of it in s_sailor, SAILOR_update advances the pose and
// adds both shadows again, and SAILOR_close takes it down. Update and close dereference the
// animation unchecked, so SAILOR_open must come first.
constexpr VEC3 PLACE = {-0.95f, 2.65f, 0}, CENTRE = PLACE + VEC3{0, 0, 0.92f};
constexpr float HEADING = 163;
// Each of these serves a light and a shadow alike, so that a change here keeps the two in step.
constexpr VEC3 SUNLIGHT = {0.4f, -0.9f, -0.18f}, FIRELIGHT = {-0.79f, 0.61f, 0.02f};

/// The light of the hall around him, as it falls on him.
constexpr struct {
    VEC3 direction;
    float colour[4];
} LIGHTS[] = {
    {SUNLIGHT, {1.0f, 0.62f, 0.34f, 1}},               // the sun
    {{0.7f, 0.6f, -0.25f}, {0.34f, 0.24f, 0.14f, 1}},  // the lamp
    {FIRELIGHT, {0.32f, 0.15f, 0.05f, 1}},             // the fire
};

struct SAILOR {
    std::unique_ptr<ANIM_LAYERED> anim;
    // Made in SAILOR_open and freed in SAILOR_close, at the same index as their entry in LIGHTS.
    VQ_DirectionalLight* lights[std::size(LIGHTS)];
    VQ_SHADOWMAP sunShadow, fireShadow;
    // Time of the last update, from which the next one works out its step.
    float seconds;
};
constinit SAILOR s_sailor{};

// The animation must have its model by now, as the shadow takes the render model from it.
void openShadow(VQ_SHADOWMAP& shadow, const VEC3& direction, float strength)
{
    VQ_SHADOWMAP_init(&shadow);
    shadow.models[shadow.m_num_models++] = s_sailor.anim->model.GetRenderModel();
    shadow.blur = 1;
    shadow.flags |= VQ_SHADOWMAP_ALWAYS;
    shadow.direction = direction;
    shadow.centre = CENTRE;
    shadow.radius = 1.05f;
    shadow.distance = 4;
    shadow.nearDistance = 4;
    shadow.farDistance = 13;
    shadow.strengthA = strength;
    shadow.strengthB = 1;
}

/// It dances on the wall beside the gate.
void moveFireShadow(float seconds)
{
    VQ_SHADOWMAP& shadow = s_sailor.fireShadow;
    // The rates 7, 11 and 9 meet again only after 2 pi seconds, about 6.3, so the flicker looks
    // irregular. The strength stays between 0.52 and 0.68.
    shadow.direction = FIRELIGHT + VEC3{0, 0.03f * std::sin(seconds * 7), 0.02f * std::sin(seconds * 11)};
    shadow.strengthA = 0.6f + 0.08f * std::sin(seconds * 9);
}

}  // namespace

void SAILOR_open()
{
    ANIM_DB_Load();
    s_sailor.anim = std::make_unique<ANIM_LAYERED>();
    ANIM_LAYERED& anim = *s_sailor.anim;
    CHARS_LoadModel(nullptr, anim, nullptr, "DACE");
    VQ_MODEL* const model = anim.model.GetRenderModel();
    for (VQ_BaseLight* light : model->lights)
        VQ_MODEL_removeLight(model, light);  // the hall has its own
    VQ_MODEL_setColour(model, 0.16f, 0.13f, 0.15f, 1);
    for (size_t i = 0; i < std::size(LIGHTS); ++i) {
        auto* light = vqResources.directionalLights.New<VQ_DirectionalLight>();
        std::ranges::copy(LIGHTS[i].colour, light->colour);
        light->direction = LIGHTS[i].direction;
        VQ_MODEL_addLight(model, light);
        s_sailor.lights[i] = light;
    }
    VQ_MODEL_enable(model);
    GAMECONTEXT_addModel(GAMECONTEXT_WORLD, model);
    openShadow(s_sailor.sunShadow, SUNLIGHT, 0.8f);
    openShadow(s_sailor.fireShadow, FIRELIGHT, 0.6f);
    anim.PlayLooped(ANIM_DB_findLabel("STAND"));
    anim.SetPosition(PLACE);
    anim.angles.z = HEADING;
}

void SAILOR_update(float seconds)
{
    ANIM_LAYERED& anim = *s_sailor.anim;
    // The exchange stores the new time and yields the old one: 2.00 after 1.98 gives a step of
    // 0.02.
    const ANM_TIME_SCOPE time(seconds - std::exchange(s_sailor.seconds, seconds));
    anim.Update(nullptr);
    VEC3 place = anim.GetPosition();
    // Read after the animation's update, so that the height belongs to the new pose; x and y stay.
    place.z = anim.GetHipHeight();
    anim.SetPosition(place);
    VQ_MODEL_setObjectsFromSkeleton(anim.model.GetRenderModel());
    anim.model.Update(anim, true);
    moveFireShadow(seconds);
    VQ_SHADOWMAP_add(&s_sailor.sunShadow);
    VQ_SHADOWMAP_add(&s_sailor.fireShadow);
}

void SAILOR_close()
{
    VQ_SHADOWMAP_delete(&s_sailor.sunShadow);
    VQ_SHADOWMAP_delete(&s_sailor.fireShadow);
    // The lights leave the model before they are freed, and the animation that holds the model
    // goes last.
    for (VQ_DirectionalLight* light : s_sailor.lights) {
        VQ_MODEL_removeLight(s_sailor.anim->model.GetRenderModel(), light);
        vqResources.directionalLights.freeResource(light);
    }
    s_sailor.anim.reset();
    ANIM_DB_LevelClose();
    // The next opening counts its time from 0 again, so the first step must too.
    s_sailor.seconds = 0;
}
