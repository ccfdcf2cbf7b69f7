/// Where the geometry of models comes from.
///
/// Of an OBJ file, every "o" and "g" begins an object, "usemtl" names its material, and a "v" may end in a colour.
/// Described rooms are boxes, one object each. z points up and y north:
///
///     room   hall    -6 -6 0  6 6 4    ; seen from inside: low corner, high corner
///     walls  stone 1.5                 ; the materials of its sides, and how many metres the texture is long, or 1
///     top    plaster
///     bottom wood
///     block  column  1 1 0  2 2 4      ; seen from outside
///     north  marble                    ; a side without a material is left out
///     again  3  2 0 0                  ; three more of the block above, each so much farther than the last one
#pragma once
#include <filesystem>

#include "tools/builder/model.h"

bool BUILD_readObj(const std::filesystem::path& source, std::vector<MODEL_OBJECT>& objects);
bool BUILD_readRooms(const std::filesystem::path& source, std::vector<MODEL_OBJECT>& objects);

constexpr float BUILD_LONGEST_SIDE = 10'000;  ///< Light is refused to what is longer.

/// Splits triangles until no side is longer. Neighbours stay closed.
void BUILD_divide(MODEL_BATCH& batch, float longestSide);

MODEL_VERTEX BUILD_findMiddle(const MODEL_VERTEX& a, const MODEL_VERTEX& b);

/// Joins triangles of flat surfaces again where their colours are even.
void BUILD_join(MODEL_OBJECT& object);

/// Makes several objects of large ones, so that only what is in view, or near a shadow, is drawn.
void BUILD_cut(std::vector<MODEL_OBJECT>& objects);

/// Makes one object of small ones that lie side by side, all in the same place of the world.
void BUILD_gather(std::vector<MODEL_OBJECT>& objects);

MODEL_BATCH& BUILD_findBatch(MODEL_OBJECT& object, const std::string& material);  ///< Makes it if it has none.

/// Appends a flat face; its corners run counter-clockwise, seen from its front.
void BUILD_addFace(MODEL_BATCH& batch, const std::vector<MODEL_VERTEX>& corners);
