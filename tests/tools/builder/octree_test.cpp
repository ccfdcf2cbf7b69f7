/*
 * Sorts a crowd of boxes into an octree with BUILD_octree, loads the image with the renderer's own
 * scene manager, and compares what that lists for a camera with a plain test of every box. The
 * image and the model are made apart from each other and meet only in the manager. Scenes that
 * cannot be sorted must be refused by BUILD_octree itself.
 */
#include "tools/builder/octree.h"

#include <random>
#include <set>

#include "base/containers/hashname.h"
#include "render/cameras/cameras.h"
#include "render/contexts/contexts.h"
#include "render/materials/materials.h"
#include "render/scenes/scenes.h"
#include "tests/support/render_test.h"

class OctreeWriterTest : public RenderTest
{
protected:
    OctreeWriterTest() { VQ_CONTEXT_openChain(); }
    ~OctreeWriterTest() override { VQ_CONTEXT_closeAll(); }
};

/// Small boxes in a large hall, each an object whose vertices are two corners.
static std::vector<MODEL_OBJECT> makeCrowd(int count)
{
    // The fixed seed gives the same crowd on every run, so a failure can be repeated.
    std::minstd_rand random(1);
    std::uniform_real_distribution<float> place(-100, 100), size(0.1f, 4);
    std::vector<MODEL_OBJECT> crowd;
    for (int i = 0; i < count; ++i) {
        const VEC3 low = {place(random), place(random), place(random)};
        const VEC3 high = low + VEC3{size(random), size(random), size(random)};
        crowd.push_back({.name = "box" + std::to_string(i), .batches = {{.vertices = {{low}, {high}}}}});
    }
    return crowd;
}

TEST_F(OctreeWriterTest, TheProgramFindsExactlyWhatIsInView)
{
    const std::vector<MODEL_OBJECT> crowd = makeCrowd(500);
    std::string image;
    ASSERT_TRUE(BUILD_octree(crowd, image));

    VQ_MATERIAL material{};
    // Both vectors get their full size at once, because objects point into batches and the model
    // points into objects; growing either would leave those pointers dangling.
    std::vector<VQ_PBATCH> batches(crowd.size());
    std::vector<VQ_OBJECT> objects(crowd.size());
    std::vector<VQ_OBJECT*> pointers;
    for (size_t i = 0; i < crowd.size(); ++i) {
        BUILD_getBox(crowd[i]).GetCorners(batches[i].corners);
        batches[i].material = &material;
        // The hash is all that the model holds of a name, so it must come from the very name that
        // BUILD_octree was given.
        objects[i] = {.nameHash = HASHNAME(crowd[i].name.c_str()), .batchCount = 1, .batches = &batches[i]};
        pointers.push_back(&objects[i]);
    }
    VQ_MODEL model = {.objectCount = static_cast<uint32_t>(crowd.size()), .objects = pointers.data()};
    VQ_SM* manager = VQ_SM_OCTREE_create();
    ASSERT_TRUE(VQ_SM_OCTREE_load(manager, &model, writeFile("crowd.smd", image)));

    VQ_Camera camera{};
    VQ_CAMERA_init(&camera, 1, 0, 1, 80, false);
    // This has to precede VQ_FRUSTUM_build, which takes the projection.
    camera.projection.m[0][0] = camera.projection.m[1][1] = 2;
    for (int turn = 0; turn < 12; ++turn) {
        MTX_fromEuler(&camera.matrix, static_cast<float>(turn) * 0.7f, static_cast<float>(turn), 0);
        VQ_FRUSTUM_build(&camera.matrix, &camera, &camera.projection, &camera.frustum);
        // A new link for each view, so that its list begins empty.
        VQ_CONTEXT_ELEMENT_LINK cameraLink = {.item = &camera};
        manager->process(manager, nullptr, &cameraLink);
        std::set<const void*> listed, inView;
        for (const auto* object = cameraLink.list; object; object = object->next)
            for (const auto* batch = object->list; batch; batch = batch->next)
                listed.insert(batch->item);
        VQ_CONTEXT_emptyLinks();
        // The plain answer, without a tree. A box that is partly in view counts as well.
        for (const VQ_PBATCH& batch : batches)
            if (VQ_SM_testBox(batch.corners, &camera) != VQ_OUTSIDE)
                inView.insert(&batch);
        EXPECT_EQ(listed, inView);
        // Two empty sets would be equal too, so each view must show something.
        EXPECT_FALSE(listed.empty());
    }
    VQ_SM_destroy(manager);
}

TEST_F(OctreeWriterTest, RefusesScenesThatItCannotSort)
{
    std::string image;
    EXPECT_FALSE(BUILD_octree({}, image));
    std::vector<MODEL_OBJECT> twins = makeCrowd(2);
    // The first name differs from 'box0' only in case, and the second is 64 letters long.
    for (const std::string& name : {std::string("BOX0"), std::string(64, 'x')}) {
        twins[1].name = name;
        EXPECT_FALSE(BUILD_octree(twins, image)) << name;
    }
}
