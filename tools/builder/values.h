/// Reads the values of a line: words, numbers, points and boxes.
#pragma once
#include <sstream>

#include "tools/builder/model.h"

template<class VALUE>
bool BUILD_readOne(std::istringstream& line, VALUE& value)
{
    return static_cast<bool>(line >> value);
}

inline bool BUILD_readOne(std::istringstream& line, VEC3& point)
{
    return static_cast<bool>(line >> point.x >> point.y >> point.z);
}

/// Its low corner and its high one.
inline bool BUILD_readOne(std::istringstream& line, MODEL_BOX& box)
{
    const auto& [low, high] = box;
    return BUILD_readOne(line, box.minimum) && BUILD_readOne(line, box.maximum) && low.x < high.x && low.y < high.y &&
           low.z < high.z;
}

/// One after the other. False when something is missing.
template<class... VALUE>
bool BUILD_read(std::istringstream& line, VALUE&... values)
{
    return (BUILD_readOne(line, values) && ...);
}
