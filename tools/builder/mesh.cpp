/*
 * Turns flat faces into triangles, splits triangles whose sides are too long, and cuts large
 * objects apart until they are small or can't be parted. Dividing changes one batch in place;
 * cutting works on the whole list of objects, which grows while it is walked. Triangles refer to
 * their vertices by number, so whatever moves or adds vertices has to keep these numbers right.
 */
#include "tools/builder/mesh.h"

#include <algorithm>
#include <array>
#include <map>
#include <numeric>

namespace {

using TRIANGLE = std::array<uint32_t, 3>;

// Side 0 runs from corner 0 to 1, side 1 from 1 to 2 and side 2 from 2 back to 0.
float getLength(const MODEL_BATCH& batch, const TRIANGLE& triangle, size_t side)
{
    const VEC3 &a = batch.vertices[triangle[side]].position, &b = batch.vertices[triangle[(side + 1) % 3]].position;
    return std::sqrt(VEC3_distanceSq(&a, &b));
}

/// The triangles whose middles lie beyond the place leave the batch for the result.
MODEL_BATCH takeBeyond(MODEL_BATCH& batch, AXIS axis, float place)
{
    MODEL_BATCH parts[2] = {{.material = batch.material}, {.material = batch.material}};
    // From a vertex's old number to its new one in each part; -1 is not copied yet. A vertex used
    // on both sides of the cut goes into both parts.
    std::vector<int32_t> numbers[2] = {std::vector<int32_t>(batch.vertices.size(), -1),
                                       std::vector<int32_t>(batch.vertices.size(), -1)};
    for (size_t i = 0; i < batch.indices.size(); i += 3) {
        float sum = 0;
        for (size_t corner = i; corner < i + 3; ++corner)
            sum += batch.vertices[batch.indices[corner]].position.*axis;
        // Compares the middle without dividing: corners at 1, 2 and 6 add up to 9, which is not
        // beyond a place of 3.
        const bool isBeyond = sum > 3 * place;
        for (size_t corner = i; corner < i + 3; ++corner) {
            int32_t& number = numbers[isBeyond][batch.indices[corner]];
            if (number < 0) {
                number = static_cast<int32_t>(parts[isBeyond].vertices.size());
                parts[isBeyond].vertices.push_back(batch.vertices[batch.indices[corner]]);
            }
            parts[isBeyond].indices.push_back(static_cast<uint32_t>(number));
        }
    }
    batch = std::move(parts[false]);
    return std::move(parts[true]);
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

void BUILD_divide(MODEL_BATCH& batch, float longestSide)
{
    // Triangles that share a side get the same new vertex here, whichever way they run along it,
    // so no gap opens between them.
    std::map<std::pair<uint32_t, uint32_t>, uint32_t> middles;  // by the ends of the side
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
        // Both halves keep the turning direction of the whole, and so its front. They are tested
        // again: with a limit of 4, a side of 10 becomes 5 and then 2.5.
        const uint32_t a = triangle[side], b = triangle[(side + 1) % 3], c = triangle[(side + 2) % 3];
        const auto [middle, isNew] =
            middles.try_emplace(std::minmax(a, b), static_cast<uint32_t>(batch.vertices.size()));
        if (isNew)
            batch.vertices.push_back(BUILD_findMiddle(batch.vertices[a], batch.vertices[b]));
        left.push_back({a, middle->second, c});
        left.push_back({middle->second, b, c});
    }
}

/// Cuts off one corner after the other where the triangle lies in the face: an arch or a doorway has corners inside.
void BUILD_addFace(MODEL_BATCH& batch, const std::vector<MODEL_VERTEX>& corners)
{
    const size_t first = batch.vertices.size();
    batch.vertices.insert(batch.vertices.end(), corners.begin(), corners.end());
    // Where the face bends inwards, some of these triangles count backwards and are subtracted, so
    // the sum still points to the front.
    VEC3 normal{};
    for (size_t i = 2; i < corners.size(); ++i)
        normal += cross(corners[i - 1].position - corners[0].position, corners[i].position - corners[0].position);
    std::vector<size_t> left(corners.size());
    std::iota(left.begin(), left.end(), size_t{0});
    const auto getArea = [&](size_t a, size_t b, size_t c) {
        const VEC3& start = corners[a].position;
        return dot(cross(corners[b].position - start, corners[c].position - start), normal);
    };
    // Corner i can go if it bends outwards and no other corner lies within its triangle. Corners
    // on the edge do not count as within.
    const auto isInFace = [&](size_t i) {
        const size_t a = left[i - 1], b = left[i], c = left[(i + 1) % left.size()];
        return getArea(a, b, c) >= 0 && std::ranges::none_of(left, [&](size_t other) {
                   return other != a && other != b && other != c && getArea(a, b, other) > 0 &&
                          getArea(b, c, other) > 0 && getArea(c, a, other) > 0;
               });
    };
    while (left.size() >= 3) {
        size_t i = 1;
        while (i < left.size() && !isInFace(i))
            ++i;
        // If no corner qualifies, the second one goes anyway, so the loop ends: n corners give n -
        // 2 triangles.
        i = i < left.size() ? i : 1;
        for (const size_t corner : {left[i - 1], left[i], left[(i + 1) % left.size()]})
            batch.indices.push_back(static_cast<uint32_t>(first + corner));
        left.erase(left.begin() + static_cast<ptrdiff_t>(i));
    }
}

void BUILD_cut(std::vector<MODEL_OBJECT>& objects)
{
    constexpr float LARGEST = 8;
    const auto isEmpty = [](const MODEL_BATCH& batch) { return batch.indices.empty(); };
    const size_t count = objects.size();
    // Steps on only when nothing was cut, so the near half is tested again; the far halves are
    // reached at the end of the list.
    for (size_t i = 0; i < objects.size();) {
        const MODEL_BOX box = BUILD_getBox(objects[i]);
        const AXIS axis = box.FindLongestSide();
        // No word in a text has a blank, so nothing else has this name.
        MODEL_OBJECT beyond = {.name = objects[i].name + " " + std::to_string(objects.size() - count)};
        if (box.maximum.*axis - box.minimum.*axis > LARGEST)
            for (MODEL_BATCH& batch : objects[i].batches)
                beyond.batches.push_back(takeBeyond(batch, axis, box.GetCentre().*axis));
        // BUILD_getBox reads the first vertex of each batch, so none may stay behind empty.
        std::erase_if(objects[i].batches, isEmpty);
        std::erase_if(beyond.batches, isEmpty);
        // All triangles lay beyond the place. They go back, and the object counts as finished,
        // however large it is.
        if (objects[i].batches.empty())
            objects[i].batches.swap(beyond.batches);
        if (beyond.batches.empty())
            ++i;
        else
            objects.push_back(std::move(beyond));
    }
}
