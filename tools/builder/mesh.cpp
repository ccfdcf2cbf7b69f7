#include "tools/builder/mesh.h"

void BUILD_addFace(MODEL_BATCH& batch, const std::vector<MODEL_VERTEX>& corners)
{
    const size_t first = batch.vertices.size();
    batch.vertices.insert(batch.vertices.end(), corners.begin(), corners.end());
    for (size_t i = 2; i < corners.size(); ++i)
        for (const size_t corner : {size_t{0}, i - 1, i})
            batch.indices.push_back(static_cast<uint16_t>(first + corner));
}
