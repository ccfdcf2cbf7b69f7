/// Stands in until the real thing is there.
// The hero, who looks out over the sea and warms his hands.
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
#include "world/heading.h"

namespace {

constexpr VEC3 FIRE = {2.2f, 0.2f, 0.9f};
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

/// What he does, one after the other. He walks to where he isn't yet.
constexpr struct {
    VEC3 place;
    float heading;
    const char* label;
    float seconds;
} STAYS[] = {
    {{-0.95f, 2.65f, 0}, 163, "STAND", 16},   {{-0.95f, 2.65f, 0}, 163, "FIDGET_B", 5},
    {{-0.95f, 2.65f, 0}, 163, "STAND", 6},    {{1.6f, 0.7f, 0}, 310, "WARM_HANDS", 18},
    {{1.6f, 0.7f, 0}, 310, "FIDGET_A", 4.3f},
};

struct SAILOR {
    std::unique_ptr<ANIM_LAYERED> anim;
    VQ_DirectionalLight* lights[std::size(LIGHTS)];
    VQ_SHADOWMAP sunShadow, fireShadow;
    float seconds, stayed;
    size_t stay;
};
constinit SAILOR s_sailor{};

void openShadow(VQ_SHADOWMAP& shadow, const VEC3& direction, float strength)
{
    VQ_SHADOWMAP_init(&shadow);
    shadow.models[shadow.m_num_models++] = s_sailor.anim->model.GetRenderModel();
    shadow.blur = 1;
    shadow.flags |= VQ_SHADOWMAP_ALWAYS;
    shadow.direction = direction;
    shadow.radius = 1.05f;
    shadow.distance = 4;
    shadow.nearDistance = 4;
    shadow.farDistance = 13;
    shadow.strengthA = strength;
    shadow.strengthB = 1;
}

/// Its light comes from the fire, and its shadow dances on the wall.
void moveLight(float seconds)
{
    const VEC3 centre = s_sailor.anim->GetPosition(), way = centre - FIRE;
    VEC3 direction;
    VEC3_normalise(&way, &direction);
    s_sailor.lights[2]->direction = direction;
    s_sailor.sunShadow.centre = s_sailor.fireShadow.centre = centre;
    VQ_SHADOWMAP& shadow = s_sailor.fireShadow;
    shadow.direction = direction + VEC3{0, 0.03f * std::sin(seconds * 7), 0.02f * std::sin(seconds * 11)};
    shadow.strengthA = 0.6f + 0.08f * std::sin(seconds * 9);
}

void turnTo(float heading, float seconds)
{
    constexpr float SPEED = 200;  // degrees a second
    float& own = s_sailor.anim->angles.z;
    const float rest = std::remainder(heading - own, 360.0f);
    own += std::clamp(rest, -SPEED * seconds, SPEED * seconds);
}

void act(float seconds)
{
    constexpr float NEAR = 0.15f;
    ANIM_LAYERED& anim = *s_sailor.anim;
    const auto& stay = STAYS[s_sailor.stay];
    const VEC3 way = stay.place - anim.GetPosition();
    const bool isThere = s_sailor.stayed > 0 || std::hypot(way.x, way.y) < NEAR;
    anim.Play(ANIM_DB_findLabel(isThere ? stay.label : "WALK"), {.blendSeconds = 0.3f});
    turnTo(isThere ? stay.heading : ANGLE_headingFromVector(-way.x, -way.y), seconds);
    s_sailor.stayed += isThere ? seconds : 0;
    if (s_sailor.stayed > stay.seconds) {
        s_sailor.stay = (s_sailor.stay + 1) % std::size(STAYS);
        s_sailor.stayed = 0;
    }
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
    anim.SetPosition(STAYS[0].place);
    anim.angles.z = STAYS[0].heading;
}

void SAILOR_update(float seconds)
{
    ANIM_LAYERED& anim = *s_sailor.anim;
    const float step = seconds - std::exchange(s_sailor.seconds, seconds);
    const ANM_TIME_SCOPE time(step);
    act(step);
    anim.Update(nullptr);
    VEC3 place = anim.GetPosition();
    place.z = anim.GetHipHeight();
    anim.SetPosition(place);
    VQ_MODEL_setObjectsFromSkeleton(anim.model.GetRenderModel());
    anim.model.Update(anim, true);
    moveLight(seconds);
    VQ_SHADOWMAP_add(&s_sailor.sunShadow);
    VQ_SHADOWMAP_add(&s_sailor.fireShadow);
}

void SAILOR_close()
{
    VQ_SHADOWMAP_delete(&s_sailor.sunShadow);
    VQ_SHADOWMAP_delete(&s_sailor.fireShadow);
    for (VQ_DirectionalLight* light : s_sailor.lights) {
        VQ_MODEL_removeLight(s_sailor.anim->model.GetRenderModel(), light);
        vqResources.directionalLights.freeResource(light);
    }
    s_sailor.anim.reset();
    ANIM_DB_LevelClose();
    s_sailor = {};
}
