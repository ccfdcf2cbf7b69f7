/// The primitive batches that a camera sees, gathered by material and put into the order in which they are drawn:
/// opaque materials by priority, then blended ones from far to near. For render contexts; the memory stays from frame to
/// frame.
#pragma once
#include <cstdint>
#include <span>
#include <vector>

struct VQ_Camera;
struct VQ_CONTEXT_ELEMENT_LINK;
struct VQ_MATERIAL;
struct VQ_PBATCH;

struct VQ_BUCKET_ITEM {
    VQ_PBATCH* batch;
    uint32_t bucket;
    float depth;
};
struct VQ_BUCKET {
    VQ_MATERIAL* material;
    std::span<VQ_BUCKET_ITEM> items;
    uint32_t itemCount;  ///< While they are gathered.
    uint32_t number;     ///< In the order in which the materials were met.
    bool isDepthSorted;
    float depth;
};

/// How many bytes the buckets of a camera should need, and the report when they need more.
struct VQ_BUCKET_BUDGET {
    size_t bytes;
    const char *expression, *message;
};

class VQ_BUCKETS
{
public:
    explicit VQ_BUCKETS(const VQ_BUCKET_BUDGET& budget) : m_budget(budget) {}
    /// Of what the scene managers listed for the camera. The result is valid until the next call.
    std::span<const VQ_BUCKET> Gather(const VQ_CONTEXT_ELEMENT_LINK* cameraLink, bool sortByDepth);

private:
    void Add(VQ_PBATCH* batch);
    void DistributeItems();
    void CheckLimits();

    VQ_BUCKET_BUDGET m_budget;
    std::vector<VQ_BUCKET> m_buckets;
    std::vector<VQ_BUCKET_ITEM> m_found, m_items;
};
