/*
 * Gives each vertex of a model one or two bones with weights, and splits batches so that none
 * needs more than 13 bones. BUILD_skin replaces the batches of each object: SKINNED_BATCHES deals
 * the triangles of a source batch out to new ones, and findInfluence picks the bones by distance.
 * Bones go by their place in the span until AddVertex turns them into places in the batch's own
 * list. The influence is worked out once to choose the batch and again to write the vertex, so it
 * must depend on nothing but bones and position.
 */
#include "tools/builder/skin.h"

#include <algorithm>
#include <iterator>

namespace {

constexpr size_t BONES_IN_A_BATCH = 13;

/// Where a point lies as a bone sees it.
struct SIGHT {
    SIGHT(const BUILD_BONE& bone, const VEC3& point)
    {
        const VEC3 along = bone.end - bone.joint, way = point - bone.joint;
        // A bone that ends at its joint would otherwise lead to a division by zero.
        const float length = std::max(VEC3_length(&along), 0.001f);
        place = dot(way, along) / length;
        // Beyond an end of the bone the distance is measured to that end. For a bone from 0 to 1
        // along z with thickness 0.1 and the point (0.3, 0, 1.5), place is 1.5, rest is (0.3, 0,
        // 0.5) and the distance 0.58 - 0.1 = 0.48.
        const VEC3 rest = way - along * (std::clamp(place, 0.0f, length) / length);
        distance = std::max(VEC3_length(&rest) - bone.thickness, 0.0f);
    }
    float place;  ///< Behind its joint, along it.
    float distance;
};

// The weights add up to 1. Both bones may be the same one, with the weights 1 and 0.
struct INFLUENCE {
    int32_t bones[2];
    float weights[2];
};

bool areJoined(std::span<const BUILD_BONE> bones, int32_t a, int32_t b)
{
    const bool hasParents = std::ranges::any_of(bones, [](const BUILD_BONE& bone) { return bone.parent >= 0; });
    return !hasParents || bones[a].parent == b || bones[b].parent == a;
}

/// From 0 to 1.
float rise(float share)
{
    const float x = std::clamp(share, 0.0f, 1.0f);
    return x * x * (3 - 2 * x);
}

/// Of a bone and the one that hangs on it. Round the joint both count.
float getChildsWeight(const BUILD_BONE& parent, const BUILD_BONE& child, const VEC3& point)
{
    constexpr float NEAR = 0.05f;
    const SIGHT own(child, point), other(parent, point);
    // Along the child the weight grows from 0 at one reach before the joint to 1 at one reach past
    // it. The second factor lowers it where the parent is nearer, to nothing at a lead of 0.05.
    // With thickness 0.08 the reach is 0.1, and a point 0.05 past the joint gets rise(0.75) = 0.84
    // if the parent is no nearer.
    const float reach = child.thickness + 0.02f;
    return rise(0.5f + own.place / reach / 2) * rise(1 - (own.distance - other.distance) / NEAR);
}

INFLUENCE findInfluence(std::span<const BUILD_BONE> bones, const VEC3& point)
{
    const auto findNearest = [&](auto isAllowed) {
        int32_t nearest = -1;
        float distance = 0;
        for (int32_t i = 0; i < static_cast<int32_t>(bones.size()); ++i) {
            const SIGHT sight(bones[i], point);
            const float behind = std::max(-sight.place, 0.0f);  // of two that hang together the first is nearer there
            if (isAllowed(i) && (nearest < 0 || sight.distance + behind < distance)) {
                nearest = i;
                distance = sight.distance + behind;
            }
        }
        return nearest;
    };
    const int32_t first = findNearest([](int32_t) { return true; });
    const int32_t second = findNearest([&](int32_t i) { return i != first && areJoined(bones, first, i); });
    if (second < 0)
        return {{first, first}, {1, 0}};
    // Without parents this is false, and the nearest bone takes the parent's role.
    const bool isChild = bones[first].parent == second;
    const int32_t parent = isChild ? second : first, child = isChild ? first : second;
    const float weight = getChildsWeight(bones[parent], bones[child], point);
    return {{child, parent}, {weight, 1 - weight}};
}

/// The bone's number in the batch, or -1 when the batch is full.
int32_t findPlace(MODEL_BATCH& batch, int32_t bone)
{
    const auto found = std::ranges::find(batch.bones, bone);
    if (found == batch.bones.end() && batch.bones.size() == BONES_IN_A_BATCH)
        return -1;
    // Taken before push_back, which may move the list and make found invalid.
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
        for (size_t i = 0; i + 2 < source.indices.size(); i += 3) {
            const std::span<const uint32_t, 3> corners(&source.indices[i], 3);
            size_t batch = 0;
            // A triangle goes to the first batch that can hold its bones; a new one is opened when
            // none can.
            while (batch < batches.size() && !AddTriangle(batch, corners))
                ++batch;
            if (batch == batches.size()) {
                batches.push_back({.material = source.material});
                m_places.emplace_back(source.vertices.size(), -1);
                // This cannot fail: three corners with two bones each need at most 6 places, and a
                // new batch has 13.
                AddTriangle(batch, corners);
            }
        }
    }
    std::vector<MODEL_BATCH> batches;

private:
    /// False when its bones do not fit in any more.
    bool AddTriangle(size_t number, std::span<const uint32_t, 3> corners)
    {
        MODEL_BATCH& batch = batches[number];
        // A refused triangle must leave nothing behind. The bones go back to this copy, and
        // vertices are added after all three corners have found room.
        const std::vector<int32_t> before = batch.bones;
        for (const uint32_t corner : corners) {
            for (const int32_t bone : findInfluence(m_bones, m_source.vertices[corner].position).bones) {
                if (findPlace(batch, bone) < 0) {
                    batch.bones = before;
                    return false;
                }
            }
        }
        for (const uint32_t corner : corners)
            batch.indices.push_back(AddVertex(batch, m_places[number][corner], corner));
        return true;
    }
    uint32_t AddVertex(MODEL_BATCH& batch, int32_t& place, uint32_t corner)
    {
        if (place < 0) {
            place = static_cast<int32_t>(batch.vertices.size());
            const MODEL_VERTEX& vertex = m_source.vertices[corner];
            const INFLUENCE influence = findInfluence(m_bones, vertex.position);
            MODEL_VERTEX_BONES& own = batch.vertexBones.emplace_back();
            for (int i = 0; i < 2; ++i) {
                // AddTriangle has entered these bones already, so findPlace does not return -1
                // here.
                own.indices[i] = static_cast<float>(findPlace(batch, influence.bones[i]));
                own.weights[i] = influence.weights[i];
            }
            batch.vertices.push_back(vertex);
        }
        return static_cast<uint32_t>(place);
    }

    std::span<const BUILD_BONE> m_bones;
    // The source must outlive this object, which is why BUILD_skin replaces object.batches after
    // its loop.
    const MODEL_BATCH& m_source;
    std::vector<std::vector<int32_t>> m_places;  ///< Of the source's vertices in each batch; -1: not there.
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
