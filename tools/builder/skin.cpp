#include "tools/builder/skin.h"

#include <algorithm>
#include <cmath>
#include <iterator>

namespace {

constexpr size_t BONES_IN_A_BATCH = 13;

float getDistance(const BUILD_BONE& bone, const VEC3& point)
{
    const VEC3 along = bone.end - bone.joint, way = point - bone.joint;
    const float length = std::max(VEC3_length(&along), 0.001f), place = dot(way, along) / length;
    const VEC3 rest = way - along * (std::clamp(place, 0.0f, length) / length);
    // What lies behind its joint moves with the bone that it hangs on.
    return std::max(VEC3_length(&rest) - bone.thickness, 0.0f) + std::max(-place, 0.0f);
}

struct INFLUENCE {
    int32_t bones[2];
    float weights[2];
};

bool areJoined(std::span<const BUILD_BONE> bones, int32_t a, int32_t b)
{
    const bool hasParents = std::ranges::any_of(bones, [](const BUILD_BONE& bone) { return bone.parent >= 0; });
    return !hasParents || bones[a].parent == b || bones[b].parent == a;
}

INFLUENCE findInfluence(std::span<const BUILD_BONE> bones, const VEC3& point)
{
    const auto findNearest = [&](auto isAllowed) {
        int32_t nearest = -1;
        for (int32_t i = 0; i < static_cast<int32_t>(bones.size()); ++i)
            if (isAllowed(i) && (nearest < 0 || getDistance(bones[i], point) < getDistance(bones[nearest], point)))
                nearest = i;
        return nearest;
    };
    const int32_t first = findNearest([](int32_t) { return true; });
    const int32_t second = findNearest([&](int32_t i) { return i != first && areJoined(bones, first, i); });
    if (second < 0)
        return {{first, first}, {1, 0}};
    // Only near a joint do both count.
    const float a = std::pow(getDistance(bones[first], point) + 0.01f, -4.0f);
    const float b = std::pow(getDistance(bones[second], point) + 0.01f, -4.0f);
    return {{first, second}, {a / (a + b), b / (a + b)}};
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

/// Batches of one material. Corners that several triangles share stay shared.
class SKINNED_BATCHES
{
public:
    SKINNED_BATCHES(std::span<const BUILD_BONE> bones, const MODEL_BATCH& source) : m_bones(bones), m_source(source)
    {
        Begin();
        for (size_t i = 0; i + 2 < source.indices.size(); i += 3) {
            const std::span<const uint16_t, 3> corners(&source.indices[i], 3);
            if (!AddTriangle(corners)) {
                Begin();
                AddTriangle(corners);
            }
        }
    }
    std::vector<MODEL_BATCH> batches;

private:
    void Begin()
    {
        batches.push_back({.material = m_source.material});
        m_places.assign(m_source.vertices.size(), -1);
    }
    bool AddTriangle(std::span<const uint16_t, 3> corners)
    {
        MODEL_BATCH& batch = batches.back();
        const std::vector<int32_t> before = batch.bones;
        for (const uint16_t corner : corners) {
            for (const int32_t bone : findInfluence(m_bones, m_source.vertices[corner].position).bones) {
                if (findPlace(batch, bone) < 0) {
                    batch.bones = before;
                    return false;
                }
            }
        }
        for (const uint16_t corner : corners)
            batch.indices.push_back(AddVertex(batch, corner));
        return true;
    }
    uint16_t AddVertex(MODEL_BATCH& batch, uint16_t corner)
    {
        int32_t& place = m_places[corner];
        if (place < 0) {
            place = static_cast<int32_t>(batch.vertices.size());
            const MODEL_VERTEX& vertex = m_source.vertices[corner];
            const INFLUENCE influence = findInfluence(m_bones, vertex.position);
            MODEL_VERTEX_BONES& own = batch.vertexBones.emplace_back();
            for (int i = 0; i < 2; ++i) {
                own.indices[i] = static_cast<float>(findPlace(batch, influence.bones[i]));
                own.weights[i] = influence.weights[i];
            }
            batch.vertices.push_back(vertex);
        }
        return static_cast<uint16_t>(place);
    }

    std::span<const BUILD_BONE> m_bones;
    const MODEL_BATCH& m_source;
    std::vector<int32_t> m_places;  ///< Of the source's vertices in the last batch; -1: not there.
};

}  // namespace

void BUILD_skin(BUILD_MODEL& model, std::span<const BUILD_BONE> bones)
{
    for (MODEL_OBJECT& object : model.objects) {
        std::vector<MODEL_BATCH> skinned;
        for (const MODEL_BATCH& batch : object.batches)
            std::ranges::move(SKINNED_BATCHES(bones, batch).batches, std::back_inserter(skinned));
        object.batches = std::move(skinned);
    }
}
