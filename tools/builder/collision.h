/// World collision files (.wcd): the triangles that bodies, shots and sight meet in a cell.
#pragma once
#include <filesystem>
#include <span>
#include <string>
#include <vector>

#include "tools/builder/model.h"

/// `materials` are the names of the collision materials, in the order of collis.ini. Triangles of any other material
/// collide as "DEFAULT".
bool BUILD_collision(std::span<const MODEL_OBJECT> objects, std::span<const std::string> materials, std::string& image);

/// Those of the sample game that the source belongs to: none without a collis.ini.
std::vector<std::string> BUILD_findCollisionMaterials(const std::filesystem::path& source);
