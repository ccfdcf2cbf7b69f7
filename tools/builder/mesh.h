/// Where the geometry of models comes from.
///
/// Of an OBJ file, every "o" and "g" begins an object, "usemtl" names its material, and a "v" may end in a colour.
/// Described rooms are boxes, one object each, with a texture for each metre:
///
///     room   hall    -6 0 -6  6 4 6    ; seen from inside: low corner, high corner
///     walls  stone                     ; the materials of its sides
///     top    plaster
///     bottom wood
///     block  column  1 0 1  2 4 2      ; seen from outside
///     walls  marble                    ; a side without a material is left out
#pragma once
#include <filesystem>

#include "tools/builder/model.h"

bool BUILD_readObj(const std::filesystem::path& source, std::vector<MODEL_OBJECT>& objects);
bool BUILD_readRooms(const std::filesystem::path& source, std::vector<MODEL_OBJECT>& objects);

/// Appends a flat face; its corners run counter-clockwise, seen from its front.
void BUILD_addFace(MODEL_BATCH& batch, const std::vector<MODEL_VERTEX>& corners);
