#include "tools/builder/mesh.h"

#include <algorithm>
#include <array>
#include <map>

namespace {

using TRIANGLE = std::array<uint16_t, 3>;

float getLength(const MODEL_BATCH& batch, const TRIANGLE& triangle, size_t side)
{
    const VEC3 &a = batch.vertices[triangle[side]].position, &b = batch.vertices[triangle[(side + 1) % 3]].position;
    return std::sqrt(VEC3_distanceSq(&a, &b));
}

}  // namespace

MODEL_VERTEX BUILD_findMiddle(const MODEL_VERTEX& a, const MODEL_VERTEX& b)
{
    MODEL_VERTEX middle = a;
    middle.position = (a.position + b.position) * 0.5f;
    middle.normal = a.normal + b.normal;
    VEC3_normalise(&middle.normal, &middle.normal);
    // Without the lowest bits, each channel takes half of both.
    middle.colour = (a.colour >> 1 & 0x7F7F7F7F) + (b.colour >> 1 & 0x7F7F7F7F);
    middle.u = (a.u + b.u) / 2;
    middle.v = (a.v + b.v) / 2;
    return middle;
}

bool BUILD_divide(MODEL_BATCH& batch, float longestSide)
{
    std::map<std::pair<uint16_t, uint16_t>, uint16_t> middles;  // by the ends of the side
    std::vector<TRIANGLE> left;
    for (size_t i = 0; i < batch.indices.size(); i += 3)
        left.push_back({batch.indices[i], batch.indices[i + 1], batch.indices[i + 2]});
    batch.indices.clear();
    while (!left.empty()) {
        const TRIANGLE triangle = left.back();
        left.pop_back();
        size_t side = 0;
        for (const size_t other : {1, 2})
            if (getLength(batch, triangle, other) > getLength(batch, triangle, side))
                side = other;
        if (getLength(batch, triangle, side) <= longestSide) {
            batch.indices.insert(batch.indices.end(), triangle.begin(), triangle.end());
            continue;
        }
        const uint16_t a = triangle[side], b = triangle[(side + 1) % 3], c = triangle[(side + 2) % 3];
        const auto [middle, isNew] =
            middles.try_emplace(std::minmax(a, b), static_cast<uint16_t>(batch.vertices.size()));
        if (isNew && batch.vertices.size() > UINT16_MAX)
            return false;
        if (isNew)
            batch.vertices.push_back(BUILD_findMiddle(batch.vertices[a], batch.vertices[b]));
        left.push_back({a, middle->second, c});
        left.push_back({middle->second, b, c});
    }
    return true;
}

void BUILD_addFace(MODEL_BATCH& batch, const std::vector<MODEL_VERTEX>& corners)
{
    const size_t first = batch.vertices.size();
    batch.vertices.insert(batch.vertices.end(), corners.begin(), corners.end());
    for (size_t i = 2; i < corners.size(); ++i)
        for (const size_t corner : {size_t{0}, i - 1, i})
            batch.indices.push_back(static_cast<uint16_t>(first + corner));
}
