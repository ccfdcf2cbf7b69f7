/// The octree (.smd) of a scene, by which the program finds what a camera sees.
#pragma once
#include <span>
#include <string>

#include "tools/builder/model.h"

bool BUILD_octree(std::span<const MODEL_OBJECT> objects, std::string& image);  ///< The model keeps their names.
