// Each object costs a draw for each of its materials, however small it is: a stair is drawn as one, and not step by step.
#include <algorithm>
#include <span>

#include "tools/builder/mesh.h"

namespace {

/// What lies farther apart stays apart, so that what nobody sees is not drawn.
constexpr size_t MOST_INDICES = 3 * 1000;
constexpr float WIDEST = 7;

/// A draw takes as long as some hundred triangles, so less than that may lie farther apart: the floors of large places.
constexpr size_t FEW_INDICES = 3 * 100;
constexpr float WIDEST_OF_FEW = 16;

size_t countIndices(const MODEL_OBJECT& object)
{
    size_t count = 0;
    for (const MODEL_BATCH& batch : object.batches)
        count += batch.indices.size();
    return count;
}

void addBatch(MODEL_OBJECT& object, const MODEL_BATCH& batch)
{
    MODEL_BATCH& own = BUILD_findBatch(object, batch.material);
    const size_t first = own.vertices.size();
    own.vertices.insert(own.vertices.end(), batch.vertices.begin(), batch.vertices.end());
    for (const uint32_t index : batch.indices)
        own.indices.push_back(static_cast<uint32_t>(first + index));
}

/// Halves them until each part may be one object.
void gather(std::span<MODEL_OBJECT> objects, std::vector<MODEL_OBJECT>& gathered)
{
    MODEL_BOX box = BUILD_getBox(objects[0]);
    size_t indices = 0;
    for (const MODEL_OBJECT& object : objects) {
        box.Add(BUILD_getBox(object));
        indices += countIndices(object);
    }
    const AXIS axis = box.FindLongestSide();
    const float widest = indices > FEW_INDICES ? WIDEST : WIDEST_OF_FEW;
    if (objects.size() > 1 && (indices > MOST_INDICES || box.maximum.*axis - box.minimum.*axis > widest)) {
        const size_t half = objects.size() / 2;
        std::ranges::nth_element(objects, objects.begin() + half, {},
                                 [=](const MODEL_OBJECT& object) { return BUILD_getBox(object).GetCentre().*axis; });
        gather(objects.first(half), gathered);
        gather(objects.subspan(half), gathered);
        return;
    }
    MODEL_OBJECT& all = gathered.emplace_back(std::move(objects[0]));
    for (const MODEL_OBJECT& object : objects.subspan(1))
        for (const MODEL_BATCH& batch : object.batches)
            addBatch(all, batch);
}

}  // namespace

void BUILD_gather(std::vector<MODEL_OBJECT>& objects)
{
    std::vector<MODEL_OBJECT> gathered;
    if (!objects.empty())
        gather(objects, gathered);
    objects = std::move(gathered);
}
