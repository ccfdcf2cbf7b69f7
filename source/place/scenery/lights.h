/// What models are lit by (see modellights.cpp): the level's directional and ambient lights, which a cell may replace
/// by its own; and point lights, which take the place of those that the level allows. Flashes of shots are point lights
/// that go out by themselves.
///
/// While a level opens: MODEL_resetLevelLights, MODEL_openPointLights; the cells bring their lights;
/// MODEL_fillMissingLights. Each frame MODEL_updateLights. At the end MODEL_closePointLights.
#pragma once
#include "world/entity.h"

/// What the name of a cell's light stands for: 0 to 7 are "light1" to "light8".
enum LIGHT_NAME : int32_t { LIGHT_AMBIENT = -1, LIGHT_POINT = -2, LIGHT_AMBIENT2 = -3, LIGHT_OTHER = -99999 };
int32_t LIGHTS_parseLightName(const char* name, bool* isLocked);

constexpr int32_t MODEL_MAX_LIGHTS = 4;

struct MODEL_LIGHT_DIR {
    VEC3 colour = {}, direction = {0, 0, 1};
    /// How much of its own colour reaches a model, how much goes through the vertex colour of the model's place, and
    /// how much of that place's diffuse light is added.
    float directionFactor = 0, radiusFactor = 1, reflectionFactor = 0;
    bool isLocked = false;  ///< To the camera.
    bool isValid = false;

    VEC3 Evaluate(const VEC3& vertexColour, const VEC3& diffuseColour) const;
};

void MODEL_resetLevelLights();
void MODEL_setLevelLight(int32_t index, const MODEL_LIGHT_DIR& light);
const MODEL_LIGHT_DIR& MODEL_getLevelLight(int32_t index);
/// Point lights may take the place of this level light, 0 to 3. Those that were claimed first go first.
void MODEL_claimOverrideSlot(int32_t index);
void MODEL_fillMissingLights();  ///< The second set of lights takes from the first one what it lacks.

class MODEL_LIGHT_PNT : public ENTITY
{
public:
    explicit MODEL_LIGHT_PNT(ENTITY_MANAGER& manager) : ENTITY(manager, HASHNAME()) {}
    ~MODEL_LIGHT_PNT() override;
    /// A number behind the name's last ":" is the radius.
    void SetFromCellLight(const VEC3& itsColour, const VEC3& position, const char* name);
    void SetFlash(float growTime, float fadeTime);  ///< Seconds. It shines into all cells, and ends by itself.
    float GetRadiusSq() const { return m_squaredRadius * GetTimedFactor(); }
    bool Age(float seconds);  ///< Of a flash. False when it is over.

    void Update(float) override {}
    VEC3 GetPosition() const override { return m_position; }

    VEC3 colour = {};

private:
    float GetTimedFactor() const;

    VEC3 m_position = {};
    float m_squaredRadius = 0;
    float m_elapsed = 0, m_growTime = 0, m_fadeTime = 0;
    LINKEDLIST<MODEL_LIGHT_PNT>::LINK m_flashLink;  ///< In no list: it is no flash.
};
void MODEL_openPointLights();
MODEL_LIGHT_PNT* MODEL_createPointLight(const char* name, const VEC3& colour, const VEC3& position);
void MODEL_closePointLights();
void MODEL_updateLights(float seconds);
