#include "tools/builder/skin.h"

#include <algorithm>
#include <cmath>
#include <iterator>

namespace {

constexpr size_t BONES_IN_A_BATCH = 13;

float getDistance(const BUILD_BONE& bone, const VEC3& point)
{
    const VEC3 along = bone.end - bone.joint, way = point - bone.joint;
    const float share = std::clamp(dot(way, along) / std::max(VEC3_lengthSq(&along), 1e-6f), 0.0f, 1.0f);
    const VEC3 rest = way - along * share;
    return VEC3_length(&rest);
}

struct INFLUENCE { int32_t bones[2]; float weights[2]; };

INFLUENCE findInfluence(std::span<const BUILD_BONE> bones, const VEC3& point)
{
    INFLUENCE nearest = {{0, 0}, {}};
    float distances[2] = {1e9f, 1e9f};
    for (size_t i = 0; i < bones.size(); ++i) {
        const float distance = getDistance(bones[i], point);
        const int place = distance < distances[0] ? 0 : 1;
        if (distance >= distances[place])
            continue;
        if (place == 0) {
            distances[1] = distances[0];
            nearest.bones[1] = nearest.bones[0];
        }
        distances[place] = distance;
        nearest.bones[place] = static_cast<int32_t>(i);
    }
    // Only near a joint do both count.
    const float a = std::pow(distances[0] + 0.01f, -4.0f), b = std::pow(distances[1] + 0.01f, -4.0f);
    nearest.weights[0] = a / (a + b);
    nearest.weights[1] = b / (a + b);
    return nearest;
}

/// The bone's number in the batch, or -1 when the batch is full.
int32_t findPlace(MODEL_BATCH& batch, int32_t bone)
{
    const auto found = std::ranges::find(batch.bones, bone);
    if (found == batch.bones.end() && batch.bones.size() == BONES_IN_A_BATCH)
        return -1;
    const auto place = static_cast<int32_t>(found - batch.bones.begin());
    if (found == batch.bones.end())
        batch.bones.push_back(bone);
    return place;
}

bool addTriangle(MODEL_BATCH& batch, std::span<const BUILD_BONE> bones, const MODEL_VERTEX* const (&corners)[3])
{
    const std::vector<int32_t> before = batch.bones;
    MODEL_VERTEX_BONES vertexBones[3];
    for (int corner = 0; corner < 3; ++corner) {
        const INFLUENCE influence = findInfluence(bones, corners[corner]->position);
        for (int i = 0; i < 2; ++i) {
            const int32_t place = findPlace(batch, influence.bones[i]);
            if (place < 0) {
                batch.bones = before;
                return false;
            }
            vertexBones[corner].indices[i] = static_cast<float>(place);
            vertexBones[corner].weights[i] = influence.weights[i];
        }
    }
    for (int corner = 0; corner < 3; ++corner) {
        batch.indices.push_back(static_cast<uint16_t>(batch.vertices.size()));
        batch.vertices.push_back(*corners[corner]);
        batch.vertexBones.push_back(vertexBones[corner]);
    }
    return true;
}

}  // namespace

void BUILD_skin(BUILD_MODEL& model, std::span<const BUILD_BONE> bones)
{
    for (const BUILD_BONE& bone : bones) {
        const auto& [x, y, z] = bone.joint;
        model.bones.push_back({{{1, 0, 0, 0}, {0, 1, 0, 0}, {0, 0, 1, 0}, {-x, -y, -z, 1}}});
    }
    for (MODEL_OBJECT& object : model.objects) {
        std::vector<MODEL_BATCH> skinned;
        for (const MODEL_BATCH& batch : object.batches) {
            skinned.push_back({.material = batch.material});
            for (size_t i = 0; i < batch.indices.size(); i += 3) {
                const MODEL_VERTEX* const corners[] = {&batch.vertices[batch.indices[i]],
                                                       &batch.vertices[batch.indices[i + 1]],
                                                       &batch.vertices[batch.indices[i + 2]]};
                if (!addTriangle(skinned.back(), bones, corners)) {
                    skinned.push_back({.material = batch.material});
                    addTriangle(skinned.back(), bones, corners);
                }
            }
        }
        object.batches = std::move(skinned);
    }
}
