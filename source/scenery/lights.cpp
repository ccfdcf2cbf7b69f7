/// Stands in until the real thing is there.
#include "scenery/lights.h"

#include <cstdlib>

#include "base/strings/strings.h"

// Sorts light names into kinds, keeps one point light setting for the level, and creates point
// light entities in a manager of their own. MODEL_openPointLights must precede
// MODEL_createPointLight, and both opening and closing clear the setting.
static constinit struct {
    MODEL_LIGHT_DIR point;
    ENTITY_MANAGER* points;
} s_lights{};

int32_t LIGHTS_parseLightName(const char* name, bool* isLocked)
{
    const auto begins = [&](const char* word) { return STRING_compareNoCase(name, word, std::strlen(word)) == 0; };
    *isLocked = false;
    if (begins("light")) {
        // "light3:lock" gives '3' - '1' = 2 and is locked, while "light" and "light9" count as
        // ambient.
        if (name[5] < '1' || name[5] > '8')
            return LIGHT_AMBIENT;
        const char* suffix = std::strrchr(name, ':');
        *isLocked = suffix && STRING_isSame(suffix, ":lock");
        return name[5] - '1';
    }
    if (begins("point") && (name[5] == '\0' || name[5] == ' '))
        return LIGHT_POINT;
    // "ambient2" is tested first, because it begins with "ambient" as well.
    return begins("ambient2") ? LIGHT_AMBIENT2 : begins("ambient") ? LIGHT_AMBIENT : LIGHT_OTHER;
}

void MODEL_setLevelLight(int32_t index, const MODEL_LIGHT_DIR& light)
{
    // Settings for other indices are dropped.
    if (index == LIGHT_POINT)
        s_lights.point = light;
}

const MODEL_LIGHT_DIR& MODEL_getLevelPointLight()
{
    return s_lights.point;
}

MODEL_LIGHT_PNT::MODEL_LIGHT_PNT(ENTITY_MANAGER& manager, const char* name, const VEC3& itsColour, const VEC3& position)
    : ENTITY(manager, name), colour(itsColour), m_position(position)
{
    constexpr float USUAL_RADIUS = 5;
    const char* number = std::strrchr(name, ':');
    const bool isNumber = number && number[1] >= '0' && number[1] <= '9';
    // "lamp:3" gets radius 3, stored as 9; "lamp" and "lamp:x" get 5, stored as 25.
    const float radius = isNumber ? std::strtof(number + 1, nullptr) : USUAL_RADIUS;
    squaredRadius = radius * radius;
}

void MODEL_openPointLights()
{
    s_lights = {.point = {}, .points = new ENTITY_MANAGER("POINT LIGHTS", sizeof(MODEL_LIGHT_PNT), 50, 20)};
}

MODEL_LIGHT_PNT* MODEL_createPointLight(const char* name, const VEC3& colour, const VEC3& position)
{
    return s_lights.points->CreateEntity<MODEL_LIGHT_PNT>(name, colour, position);
}

void MODEL_closePointLights()
{
    delete s_lights.points;
    s_lights = {};
}
