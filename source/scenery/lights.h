/// Stands in for the light of models: this keeps what cells say of theirs, and nobody asks for it.
#pragma once
#include "world/entity.h"

/// What the name of a cell's light stands for: 0 to 7 are "light1" to "light8".
enum LIGHT_NAME : int32_t { LIGHT_AMBIENT = -1, LIGHT_POINT = -2, LIGHT_AMBIENT2 = -3, LIGHT_OTHER = -99999 };
int32_t LIGHTS_parseLightName(const char* name, bool* isLocked);

struct MODEL_LIGHT_DIR {
    VEC3 colour, direction;
    float directionFactor, radiusFactor, reflectionFactor;
    bool isLocked;  ///< To the camera.
    bool isValid;
};
void MODEL_setLevelLight(int32_t index, const MODEL_LIGHT_DIR& light);
const MODEL_LIGHT_DIR& MODEL_getLevelPointLight();
inline void MODEL_claimOverrideSlot(int32_t /*index*/) {}
inline void MODEL_fillMissingLights() {}
inline void MODEL_resetLevelLights() {}
inline void MODEL_updateLights(float /*seconds*/) {}  ///< Once a frame.

class MODEL_LIGHT_PNT : public ENTITY
{
public:
    /// A number behind the name's last ":" is the radius.
    MODEL_LIGHT_PNT(ENTITY_MANAGER& manager, const char* name, const VEC3& itsColour, const VEC3& position);
    void SetFlash(float /*growTime*/, float /*fadeTime*/) {}  ///< It ends by itself.
    void Update(float) override {}
    VEC3 GetPosition() const override { return m_position; }

    VEC3 colour;
    float squaredRadius;

private:
    VEC3 m_position;
};
void MODEL_openPointLights();
MODEL_LIGHT_PNT* MODEL_createPointLight(const char* name, const VEC3& colour, const VEC3& position);
void MODEL_closePointLights();
