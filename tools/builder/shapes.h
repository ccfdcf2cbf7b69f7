/// Where a model is solid, and its marked places. They stand in the model's text, beside its meshes:
///
///     box     -0.3 -0.3 0   0.3 0.3 0.6     ; low corner, high corner, and perhaps turned by so many degrees
///     sphere  0 0 1.2  0.2                  ; middle, radius
///     capsule 0 0 0    0 0 0.9  0.3         ; one end, the other one, radius
///     point   :cog  0 0 0.45                ; its name and place, and perhaps its turns about x, y and z
#pragma once
#include <filesystem>
#include <span>
#include <string>

#include "tools/builder/model.h"

bool BUILD_isShape(const std::string& keyword);
/// The shape file of a model's text; empty when there is no such line.
bool BUILD_shapes(const std::filesystem::path& source, std::string& image);
/// The same of boxes; the material is a number of collis.ini.
std::string BUILD_boxShapes(std::span<const MODEL_BOX> boxes, int32_t material);
