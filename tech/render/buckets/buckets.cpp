/*
 * Turns the batches listed for a camera into buckets in drawing order. One pass files each batch
 * under its material and counts, a second lays the items of each bucket side by side, and after
 * that they can be sorted by depth. Items refer to their bucket by index until then, so the
 * buckets themselves are sorted last.
 */
#include "render/buckets/buckets.h"

#include <algorithm>
#include <limits>
#include <tuple>

#include "base/debug/debug.h"
#include "render/cameras/cameras.h"
#include "render/contexts/contexts.h"
#include "render/drawing/drawing.h"
#include "render/materials/materials.h"
#include "render/models/models.h"

namespace {

/// How far the farthest corner of its box lies beyond the near plane, negated: what is far comes first.
float measureDepth(const VQ_PBATCH& batch, const VEC4& nearPlane)
{
    const VQ_OBJECT* object = batch.m_parentObject;
    const bool isMoved = object->flags & VQ_OBJECT_FLAG_IS_DYNAMIC;
    float depth = std::numeric_limits<float>::max();
    for (VEC3 corner : batch.corners) {
        if (isMoved)
            VQ_transformPoint(&object->link.world, &corner, &corner);
        // The plane's normal points back at the camera, so corners 4 and 9 beyond the plane give
        // -4 and -9, and -9 is returned.
        depth = std::min(depth, dot({nearPlane.x, nearPlane.y, nearPlane.z}, corner) + nearPlane.w);
    }
    return depth;
}

void sortItems(VQ_BUCKET& bucket, const VEC4& nearPlane)
{
    bucket.depth = std::numeric_limits<float>::lowest();
    for (VQ_BUCKET_ITEM& item : bucket.items) {
        item.depth = measureDepth(*item.batch, nearPlane);
        // The bucket stands where its nearest item does: items at -9 and -4 make it -4, so it is
        // drawn after a bucket at -6.
        bucket.depth = std::max(bucket.depth, item.depth);
    }
    // A priority other than 0 replaces the depth. A positive one comes after all negative depths;
    // -10 counts like an item 10 beyond the near plane.
    if (bucket.material->sortPriority != 0)
        bucket.depth = static_cast<float>(bucket.material->sortPriority);

    // At equal depths, the same batch is in front in every frame.
    std::ranges::sort(bucket.items, {}, [](const VQ_BUCKET_ITEM& item) { return std::pair(item.depth, item.batch); });
}

/// Among equals, the opaque material that was met last comes first, and of blended ones the opposite.
bool isDrawnBefore(const VQ_BUCKET& a, const VQ_BUCKET& b)
{
    const int32_t priorityA = a.material->priority, priorityB = b.material->priority;
    if (a.isDepthSorted != b.isDepthSorted)
        return b.isDepthSorted;
    if (a.isDepthSorted && a.depth != b.depth)
        return a.depth < b.depth;
    // Blended priorities 1 and 5 at equal depth are drawn as 5, then 1; opaque ones as 1, then 5.
    // Numbers are unique, so no two buckets tie.
    if (a.isDepthSorted)
        return std::tie(priorityB, a.number) < std::tie(priorityA, b.number);
    return std::tie(priorityA, b.number) < std::tie(priorityB, a.number);
}

}  // namespace

void VQ_BUCKETS::Add(VQ_PBATCH* batch)
{
    VQ_MATERIAL* material = batch->material;
    // The material holds the bucket's index plus 1, so that 0 can mean none yet: the first
    // material gets number 0 and bucket 1.
    if (!material->bucket) {
        m_buckets.push_back({.material = material, .number = static_cast<uint32_t>(m_buckets.size())});
        material->bucket = static_cast<uint32_t>(m_buckets.size());
    }
    const uint32_t bucket = material->bucket - 1;
    m_buckets[bucket].itemCount++;
    m_found.push_back({.batch = batch, .bucket = bucket});
}

/// What a level shows may go beyond the limits. It is all drawn.
void VQ_BUCKETS::CheckLimits()
{
    constexpr uint32_t _VQ_CONTEXT_STD_DEPTH_NUM = 256;
    const size_t bytes = m_buckets.size() * sizeof(VQ_BUCKET) + m_found.size() * sizeof(VQ_BUCKET_ITEM);
    DEBUG_expect(bytes < m_budget.bytes, m_budget.expression, "%s", m_budget.message);
    for (const VQ_BUCKET& bucket : m_buckets)
        DEBUG_expect(!bucket.isDepthSorted || bucket.items.size() < _VQ_CONTEXT_STD_DEPTH_NUM,
                     "bufferID < _VQ_CONTEXT_STD_DEPTH_NUM", "_VQ_CONTEXT_STD_depthSort()");
}

/// Gives each bucket its items side by side; those that were met last come first.
void VQ_BUCKETS::DistributeItems()
{
    // The size must be final before the spans below point into this memory.
    m_items.resize(m_found.size());
    VQ_BUCKET_ITEM* next = m_items.data();
    for (VQ_BUCKET& bucket : m_buckets) {
        bucket.items = {next, bucket.itemCount};
        next += bucket.itemCount;
    }
    // Each count now runs down as the write position and ends at 0. Batches found as A1, B1, A2 of
    // materials A and B end up as A2, A1, B1.
    for (const VQ_BUCKET_ITEM& item : m_found) {
        VQ_BUCKET& bucket = m_buckets[item.bucket];
        bucket.items[--bucket.itemCount] = item;
    }
}

std::span<const VQ_BUCKET> VQ_BUCKETS::Gather(const VQ_CONTEXT_ELEMENT_LINK* cameraLink, bool sortByDepth)
{
    m_buckets.clear();
    m_found.clear();
    for (const auto* object = cameraLink->list; object; object = object->next)
        for (const auto* batch = object->list; batch; batch = batch->next)
            Add(static_cast<VQ_PBATCH*>(batch->item));
    DistributeItems();

    const VEC4 nearPlane = static_cast<const VQ_Camera*>(cameraLink->item)->frustum.GetPlane(VQ_PLANE_NEAR);
    for (VQ_BUCKET& bucket : m_buckets) {
        // Otherwise the next call would take this old index for one of its own buckets.
        bucket.material->bucket = 0;
        bucket.isDepthSorted = sortByDepth && bucket.material->flags & VQ_MATERIAL_DEPTH_SORTED;
        if (bucket.isDepthSorted)
            sortItems(bucket, nearPlane);
    }
    CheckLimits();
    std::ranges::sort(m_buckets, isDrawnBefore);
    return m_buckets;
}
