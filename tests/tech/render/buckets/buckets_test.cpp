/*
 * Builds a small scene by hand, a camera link holding an object link holding batch links, and
 * checks how batches are grouped into buckets by material and in which order they come out.
 * AddMaterial() and AddBatch() fill the scene, and Gather() turns the result into one line of text
 * to compare. Limits are tested by adding more batches than the sorter and the bucket memory take
 * without complaint.
 */
#include "render/buckets/buckets.h"

#include <cstring>
#include <deque>

#include "render/cameras/cameras.h"
#include "render/contexts/contexts.h"
#include "render/materials/materials.h"
#include "render/models/models.h"
#include "tests/support/platform_test.h"

class BucketsTest : public PlatformTest
{
protected:
    /// The camera looks along z.
    BucketsTest() { m_camera.frustum.SetPlane(VQ_PLANE_NEAR, {0, 0, 1}, {0, 0, -1}); }

    VQ_MATERIAL& AddMaterial(const char* name, int32_t priority, uint32_t flags = 0)
    {
        VQ_MATERIAL& material = m_materials.emplace_back();
        material.priority = priority;
        material.flags = flags;
        std::strcpy(material.name, name);
        return material;
    }
    void AddBatch(VQ_MATERIAL& material, float z)
    {
        VQ_PBATCH& batch = m_batches.emplace_back();
        batch.material = &material;
        batch.m_parentObject = &m_object;
        // With all corners in one point, the batch has a single depth, z.
        std::ranges::fill(batch.corners, VEC3{0, 0, z});
        // Each link goes to the front, so the list runs from the newest batch to the oldest.
        // Unsorted buckets are still expected in the order of adding.
        m_links.push_back({.item = &batch, .next = m_objectLink.list});
        m_objectLink.list = &m_links.back();
    }
    /// The depths of the batches in the order in which they are drawn, below their materials' names.
    std::string Gather(bool sortByDepth = true)
    {
        std::string text;
        for (const VQ_BUCKET& bucket : m_buckets.Gather(&m_cameraLink, sortByDepth)) {
            text += bucket.material->name;
            for (const VQ_BUCKET_ITEM& item : bucket.items)
                text += ' ' + std::to_string(static_cast<int>(item.batch->corners[0].z));
            text += "; ";
        }
        return text;
    }

    // Deques, because links and batches keep pointers to earlier elements, and adding at the end
    // of a deque never moves those.
    std::deque<VQ_MATERIAL> m_materials;
    std::deque<VQ_PBATCH> m_batches;
    std::deque<VQ_CONTEXT_ELEMENT_LINK> m_links;
    VQ_OBJECT m_object{};
    VQ_Camera m_camera{};
    VQ_CONTEXT_ELEMENT_LINK m_objectLink{}, m_cameraLink = {.item = &m_camera, .list = &m_objectLink};
    VQ_BUCKETS m_buckets{{10'000, "bytes < limit", "Out of memory for buckets!"}};
};

TEST_F(BucketsTest, DrawsOpaqueMaterialsByPriorityAndBlendedOnesFromFarToNear)
{
    VQ_MATERIAL& glass = AddMaterial("glass", 1, VQ_MATERIAL_DEPTH_SORTED);
    VQ_MATERIAL& smoke = AddMaterial("smoke", 0, VQ_MATERIAL_DEPTH_SORTED);
    VQ_MATERIAL& stone = AddMaterial("stone", 5);
    VQ_MATERIAL& wood = AddMaterial("wood", 3);
    for (const float z : {30, 90, 60})
        AddBatch(glass, z);
    AddBatch(stone, 10);
    AddBatch(smoke, 40);
    AddBatch(wood, 20);
    AddBatch(stone, 70);
    EXPECT_EQ(Gather(), "wood 20; stone 10 70; smoke 40; glass 90 60 30; ");
    // A second gathering must start afresh and not add to the buckets of the first.
    EXPECT_EQ(Gather(), "wood 20; stone 10 70; smoke 40; glass 90 60 30; ") << "again";
    // Without depth sorting, priority alone orders the materials, blended or not: 0, 1, 3, 5.
    EXPECT_EQ(Gather(false), "smoke 40; glass 30 90 60; wood 20; stone 10 70; ");

    smoke.sortPriority = -1;  // in place of its depth: behind what is nearer than one metre
    EXPECT_EQ(Gather(), "wood 20; stone 10 70; glass 90 60 30; smoke 40; ");
    m_object.flags = VQ_OBJECT_FLAG_IS_DYNAMIC;
    // Depths 30, 60 and 90 become -0.3, -0.6 and -0.9. The order of the glass turns round, so the
    // sign of the depth counts and not just its size.
    MTX_scaling(&m_object.link.world, 1, 1, -0.01f);  // less than a metre apart
    EXPECT_EQ(Gather(), "wood 20; stone 10 70; smoke 40; glass 30 60 90; ");
}

TEST_F(BucketsTest, DrawsAllBeyondItsLimits)
{
    VQ_MATERIAL& glass = AddMaterial("glass", 1, VQ_MATERIAL_DEPTH_SORTED);
    for (int i = 0; i < 258; ++i)
        AddBatch(glass, static_cast<float>(i));
    // One complaint for each of the two gatherings below, which must still return the batches
    // sorted.
    expectAssert("_VQ_CONTEXT_STD_depthSort()", 2);
    EXPECT_THAT(Gather(), testing::StartsWith("glass 257 256 255"));
    EXPECT_THAT(Gather(), testing::EndsWith(" 2 1 0; "));

    for (int i = 0; i < 400; ++i)
        AddBatch(glass, 0);
    expectAssert("Out of memory for buckets!");
    // 258 and 400 batches make 658: running out of the memory given to m_buckets is reported, but
    // no batch is dropped.
    EXPECT_EQ(m_buckets.Gather(&m_cameraLink, false).front().items.size(), 658u);
}
