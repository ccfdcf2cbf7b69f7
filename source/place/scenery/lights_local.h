/// What the models' lighting needs of the lights.
#pragma once
#include "scenery/lights.h"

struct MODEL_LIGHT_STATE {
    MODEL_LIGHT_DIR level[2][MODEL_MAX_LIGHTS];  ///< "light1" to "light4", and "light5" to "light8".
    MODEL_LIGHT_DIR point, ambient, ambient2;
    int32_t claimCount, claimed[MODEL_MAX_LIGHTS];  ///< Level lights that point lights may take over.
    uint32_t changes;                               ///< Grows with each change of a level light or a point light.

    ENTITY_MANAGER* points;
    LINKEDLIST<MODEL_LIGHT_PNT> flashes;
    float frameTime;
    bool showsPoints;  ///< As lines to the models that they shine on.
};
extern constinit MODEL_LIGHT_STATE g_modelLights;
