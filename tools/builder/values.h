/// Values that are more than one word of a line. False when something is missing.
#pragma once
#include <sstream>

#include "tools/builder/model.h"

inline bool BUILD_read(std::istringstream& values, VEC3& vector)
{
    return static_cast<bool>(values >> vector.x >> vector.y >> vector.z);
}

/// Its low corner and its high one.
inline bool BUILD_read(std::istringstream& values, MODEL_BOX& box)
{
    const auto& [low, high] = box;
    return BUILD_read(values, box.minimum) && BUILD_read(values, box.maximum) && low.x < high.x && low.y < high.y &&
           low.z < high.z;
}
