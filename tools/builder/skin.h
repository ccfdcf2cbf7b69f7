/// Bones that move a model's vertices.
#pragma once
#include <span>
#include <string>

#include "tools/builder/model.h"

/// In the pose of the mesh: it turns around its joint and reaches to its end.
struct BUILD_BONE {
    std::string name;
    VEC3 joint, end;
    float thickness = 0;  ///< What lies so near is in it.
    int32_t parent = -1;  ///< Only bones that hang together share a vertex. Without any parents all may.
};
constexpr size_t BUILD_MAX_BONES = 19;  ///< The program's skeletons have 20, and the first is the model itself.

/// Each vertex follows the bone that is nearest, and near a joint a second one. Splits batches that would need too
/// many.
void BUILD_skin(BUILD_MODEL& model, std::span<const BUILD_BONE> bones);
